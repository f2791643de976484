/*
 * Keeps the command panel: the current task, the pages stacked under their titles and the scroll
 * offset, held together in one shared PanelState. ShowPanelTask closes what the old task had open
 * before it opens the new one. For the motion task this goes through Edit, which pairs
 * BeginEditParams with EndEditParams on the controller of the first selected node. Operations that
 * change the page list, a page's size or the scroll end in Arrange, which moves the page windows
 * and has the titles painted again. Pages are addressed by index, and indexes shift when a page
 * goes.
 */
#include "platform/host/panels/command_panel.h"

#include <algorithm>
#include <string>
#include <vector>

#include "platform/host/controllers/control.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/edit/mode_state.h"
#include "platform/host/edit/selection.h"
#include "platform/host/scene/node.h"
#include "platform/windows/control_procedures.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"

namespace {

// The panel spans 1440 to 1920 in the main window. PANEL_HEIGHT is also the visible height from
// which ScrollBy derives its limit.
constexpr int PANEL_LEFT = 1440;
constexpr int PANEL_WIDTH = 480;
constexpr int PANEL_HEIGHT = 1080;
constexpr int TITLE_HEIGHT = 20;

// The two values go to different calls: EDIT_MOTION to BeginEditParams, EDIT_REMOVE_PAGES to
// EndEditParams.
enum EditFlags : unsigned { EDIT_MOTION = 2, EDIT_REMOVE_PAGES = 1 };

struct PanelPage {
    HWND window;
    std::string title;
    int height;
    bool open;
};

struct PanelState {
    int task = TASK_NONE;
    ClassDesc* createClass = nullptr;
    WeakReference edited;  // a controller, from its BeginEditParams to its EndEditParams
    bool editing = false;
    HWND window = nullptr;
    std::vector<PanelPage> pages;
    int scroll = 0;
    HWND dragged = nullptr;  // the page on which a drag of the panel began
    int dragY = 0;
};

// Allocated once and never deleted, so it stays usable while static objects are destroyed at exit.
PanelState& State() {
    static PanelState* state = new PanelState;
    return *state;
}

// Drops entries whose window is gone before handing out the list, so destroying a page window is
// enough to remove its entry. Pointers and indexes from an earlier call may no longer fit.
std::vector<PanelPage>& Pages() {
    std::vector<PanelPage>& pages = State().pages;
    std::erase_if(pages, [](const PanelPage& page) { return !IsWindow(page.window); });
    return pages;
}

// Each page under its title.
LRESULT PanelProcedure(HWND panel, unsigned message, WPARAM, LPARAM) {
    if (message != WM_PAINT) return 0;
    ControlPaint paint(panel);
    // The same walk as in Arrange, so each title lands in the gap left above its page. Unscrolled,
    // an open first page of height 100 puts the second title at 20 + 100 = 120.
    int y = -State().scroll;
    for (const PanelPage& page : Pages()) {
        paint.Box({2, y + 2, paint.area.right - 2, y + TITLE_HEIGHT - 2}, buttonColour);
        paint.Text(8, y + (TITLE_HEIGHT - textHeight) / 2, (page.open ? "-  " : "+  ") + page.title);
        y += TITLE_HEIGHT + (page.open ? page.height : 0);
    }
    return 1;
}

HWND PanelWindow() {
    PanelState& state = State();
    // Made on first use, and made anew if the window has been destroyed since.
    if (!IsWindow(state.window)) {
        RegisterClass("HostPanel", PanelProcedure);
        state.window = CreateWindow("HostPanel", "", WS_CHILD | WS_VISIBLE, PANEL_LEFT, 0, PANEL_WIDTH,
                                    PANEL_HEIGHT, GetCOREInterface()->MainWindow(), 0, nullptr);
    }
    return state.window;
}

void Arrange() {
    PanelState& state = State();
    int y = -state.scroll;
    for (const PanelPage& page : Pages()) {
        y += TITLE_HEIGHT;
        MoveWindow(page.window, 0, y, PANEL_WIDTH, page.height, 1);
        // A closed page is hidden and takes up no more than its title.
        ShowWindow(page.window, page.open ? SW_SHOW : SW_HIDE);
        if (page.open) y += page.height;
    }
    InvalidateRect(state.window, nullptr, 1);
}

void ScrollBy(int pixels) {
    PanelState& state = State();
    int whole = 0;
    for (const PanelPage& page : Pages()) whole += TITLE_HEIGHT + (page.open ? page.height : 0);
    // Three open pages of height 500 make 3 * 520 = 1560, so the scroll ends at 1560 - 1080 = 480.
    // If everything fits, the limit is 0.
    int scroll = std::clamp(state.scroll + pixels, 0, std::max(whole - PANEL_HEIGHT, 0));
    if (scroll == state.scroll) return;
    state.scroll = scroll;
    Arrange();
}

// Null for an index out of range. The pointer leads into the vector, so it must not be kept across
// an added or removed page.
PanelPage* PageAt(int i) {
    std::vector<PanelPage>& pages = Pages();
    return i >= 0 && i < int(pages.size()) ? &pages[i] : nullptr;
}

// Leaves the object that the motion task edits and opens the next one. Both calls run also when the two are
// the same object.
void Edit(Control* next) {
    PanelState& state = State();
    Interface* core = GetCOREInterface();
    PluginCall call;
    Control* old = static_cast<Control*>(state.edited.Get());
    if (state.editing && old) {
        // When the next object has the same class, the old one gets flags of 0 and so is not told
        // to remove its pages. With another class, or no next object, it is.
        bool pagesServeOn = next && next->ClassID() == old->ClassID();
        // Cleared before the call, so that an Edit reached from inside EndEditParams does not end
        // the same object twice.
        state.editing = false;
        old->EndEditParams(core, pagesServeOn ? 0u : unsigned(EDIT_REMOVE_PAGES), next);
    }
    state.editing = false;
    ClearLevels();
    state.edited = WeakReference(next);
    if (!next) return;
    // The state names the new object before the object runs, so an Edit from inside
    // BeginEditParams ends it properly.
    state.editing = true;
    next->BeginEditParams(core, EDIT_MOTION, old);
}

void LeaveCreateClass() {
    PanelState& state = State();
    ClassDesc* left = state.createClass;
    // Forgotten before EndCreate runs, so a nested call finds no class to end again.
    state.createClass = nullptr;
    PluginCall call;
    if (left) left->EndCreate(GetCOREInterface());
}

Control* ControllerToEdit() {
    const std::vector<INode*>& selected = SelectedNodes();
    return selected.empty() ? nullptr : selected.front()->Controller();
}

}  // namespace

// The old task is left while PanelTask still reports it, and the new one is opened when PanelTask
// already reports the new one. Listeners are notified last, when the pages have settled.
void ShowPanelTask(int task) {
    PanelState& state = State();
    if (task == state.task) return;
    if (state.task == TASK_CREATE) LeaveCreateClass();
    if (state.task == TASK_MOTION) Edit(nullptr);
    state.task = task;
    if (task == TASK_MOTION) Edit(ControllerToEdit());
    BroadcastNotification(NOTIFY_PANEL_SELECTION);
    BroadcastNotification(NOTIFY_PANEL_TASK);
}

// Null ends the current class but still brings up the create task. Choosing the class already in
// use does nothing, so it is not restarted.
void ChooseCreateClass(ClassDesc* description) {
    PanelState& state = State();
    if (state.task != TASK_CREATE) ShowPanelTask(TASK_CREATE);
    if (description == state.createClass) return;
    LeaveCreateClass();
    state.createClass = description;
    PluginCall call;
    if (description) description->BeginCreate(GetCOREInterface());
}

void PanelFollowsSelection() {
    if (State().task == TASK_MOTION) Edit(ControllerToEdit());
}

void ClosePanel() {
    // Leaving through ShowPanelTask runs the pending EndCreate or EndEditParams. A second call
    // returns at once.
    ShowPanelTask(TASK_NONE);
}

int Interface::PanelTask() {
    return State().task;
}

int Interface::MotionShown() {
    return State().task == TASK_MOTION ? 1 : 0;
}

HWND Interface::AddPage(HMODULE module, int dialogTemplate, DLGPROC procedure, const char* title,
                        LPARAM parameter, int closed, int) {
    // The dialog's own initialisation runs inside this call, before the page is listed, so
    // PageIndex still gives -1 for it there.
    HWND window = CreateDialogParam(module, dialogTemplate, PanelWindow(), procedure, parameter);
    if (!window) return nullptr;
    RECT area;
    GetClientRect(window, &area);
    // The height comes from the dialog's client area as created; SetPageHeight can change it
    // later. A nonzero "closed" adds the page folded up.
    State().pages.push_back({window, title ? title : "", area.bottom - area.top, closed == 0});
    Arrange();
    return window;
}

void Interface::RemovePage(HWND page) {
    // A window that is not a page is left alone. For a page, the entry itself disappears when
    // Arrange next calls Pages.
    if (RollupWindow()->PageIndex(page) < 0) return;
    DestroyWindow(page);
    Arrange();
}

void Interface::PageMouse(HWND page, unsigned message, WPARAM, LPARAM lParam) {
    PanelState& state = State();
    POINT place{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
    ClientToScreen(page, &place);  // the page itself moves while it is dragged
    if (message == WM_LBUTTONDOWN) {
        state.dragged = page;
        state.dragY = place.y;
    } else if (message == WM_LBUTTONUP) {
        state.dragged = nullptr;
    } else if (message == WM_MOUSEMOVE && state.dragged == page && page) {
        // Moving the mouse up from 300 to 280 scrolls by 20, so the pages follow the pointer.
        ScrollBy(state.dragY - place.y);
        state.dragY = place.y;
    }
}

void Interface::RefreshPanel() {}  // pages keep themselves up to date

RollupPages* Interface::RollupWindow() {
    // RollupPages has no data of its own; its methods work on the shared page list.
    static RollupPages pages;
    return &pages;
}

int RollupPages::PageIndex(HWND page) {
    const std::vector<PanelPage>& pages = Pages();
    auto found =
        std::find_if(pages.begin(), pages.end(), [&](const PanelPage& p) { return p.window == page; });
    return found == pages.end() ? -1 : int(found - pages.begin());
}

bool RollupPages::IsRollupPanelOpen(int i) {
    return PageAt(i) && PageAt(i)->open;
}

void RollupPages::SetPanelOpen(int i, bool open, bool) {
    if (!PageAt(i)) return;
    PageAt(i)->open = open;
    Arrange();
}

void RollupPages::SetPageHeight(int i, int pixels) {
    if (!PageAt(i)) return;
    // A negative height counts as 0.
    PageAt(i)->height = std::max(pixels, 0);
    Arrange();
}

int RollupPages::PageCount() {
    return int(Pages().size());
}

HWND RollupPages::Page(int i) {
    return PageAt(i) ? PageAt(i)->window : nullptr;
}

const char* RollupPages::PageTitle(int i) {
    // Points into the stored title, so copy it before pages are added or removed.
    return PageAt(i) ? PageAt(i)->title.c_str() : "";
}

int RollupPages::PageHeight(int i) {
    return PageAt(i) ? PageAt(i)->height : 0;
}
