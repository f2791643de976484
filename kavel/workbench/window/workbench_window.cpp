/*
 * Creates, runs and takes down the workbench window, which either floats or is embedded in one of
 * the host's viewports. Both ways lead through Open(), which makes the rigs known, stores the mode
 * and creates the dialog. InitWorkbenchWindow() then builds the panes and registers for the host's
 * notifications, and OnWorkbenchDestroyed() takes that back. The window's state is shared through
 * workbenchWindow, whose pane handles are set and cleared by the child dialogs' procedures.
 * Changes of rigs, marks and modes arrive through its three function pointers.
 */
#include "kavel/workbench/window/workbench_window.h"

#include <string>

#include "kavel/curves/curve_handler.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/shown_tracks.h"
#include "kavel/workbench/window/analyse_panel.h"
#include "kavel/workbench/window/filter_panel.h"
#include "kavel/workbench/window/fix_panel.h"
#include "kavel/workbench/window/panel_layout.h"
#include "kavel/workbench/window/sub_panels.h"
#include "kavel/workbench/window/track_panel.h"
#include "kavel/workbench/window/workbench_toolbar.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/host/track_view/track_sets.h"
#include "platform/host/views/view_window.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// In the order of the tabs, whose index is kept in currentTab. WORKBENCH_PAGE_COUNT of them are
// read, so another page needs its text here.
constexpr int kTabTexts[] = {text::Select, text::Analyse, text::Fix, text::Filter};

LRESULT CurvePaneProc(HWND pane, unsigned message, WPARAM, LPARAM) {
    if (message == WM_INITDIALOG) workbenchWindow.curvePane = pane;
    if (message == WM_DESTROY) workbenchWindow.curvePane = nullptr;
    return message == WM_INITDIALOG;
}

LRESULT CollapsedStripProc(HWND strip, unsigned message, WPARAM, LPARAM) {
    if (message == WM_INITDIALOG) workbenchWindow.collapsedStrip = strip;
    if (message == WM_DESTROY) workbenchWindow.collapsedStrip = nullptr;
    return message == WM_INITDIALOG;
}

// Collects the bits of the three components into two masks. With X and Z shown and Y hidden, Y is
// cleared with false and then X and Z are set with true. The flag is true just for the last call
// made, which is the clearing one when all three are hidden.
void ApplyComponentFilter() {
    TrackView* view = workbenchWindow.trackView;
    if (!view) return;
    const struct {
        bool isShown;
        unsigned bits;
    } components[] = {{curveDisplay.showX, TrackView::FILTER_X},
                      {curveDisplay.showY, TrackView::FILTER_Y},
                      {curveDisplay.showZ, TrackView::FILTER_Z}};
    unsigned shown = 0, hidden = 0;
    for (const auto& component : components) (component.isShown ? shown : hidden) |= component.bits;
    if (hidden) view->ClearFilter(hidden, shown == 0);
    if (shown) view->SetFilter(shown, true);
}

void OnModesChanged() {
    CollectSelectedRigTracks();
    SyncCentreOfMassTracks();
    // The curves are ensured before the display modes are applied to the same tracks. The toolbar
    // comes last, because it reads the first shown track's handler.
    for (KavSlaveControl* track : GetShownTracks()) track->curveHandler->EnsureCurve();
    ApplyComponentFilter();
    ApplyDisplayModesToShownTracks();
    RefreshWorkbenchToolbar();
}

void OnRigsChanged() {
    // Without a holder the rigs' scene is gone. A floating window then closes itself, and nothing
    // after DestroyWindow() may touch its lists. An embedded one stays and is filled again.
    const bool isSceneReplaced = !GetWorkbenchRigs().holder;
    if (isSceneReplaced && workbenchWindow.floating) {
        DestroyWindow(workbenchWindow.window);
        return;
    }
    if (trackListOptions.followsScene) {
        FollowSceneSelection();
    } else {
        // Filling has to come first: it marks the rows of the present tracks, and applying then
        // reads those rows.
        FillTrackList();
        ApplyTrackListSelection();
    }
}

// Its rigs were made known one by one while it was not yet whole.
void OnSceneLoaded(void*, NotifyRecord*) {
    OnRigsChanged();
}

void OnMarksChanged() {
    RefreshAnalysisLists(true);
}

// Rigs are cloned, renamed or taken back by undo, whether the motion panel is open or not.
class WorkbenchRedraws : public RedrawViewsCallback {
  public:
    // This runs whenever the views are redrawn, so it only asks. The window procedure answers when
    // REFRESH_PANEL arrives.
    void proc(Interface*) override { AskPanelRefresh(); }
};

WorkbenchRedraws workbenchRedraws;

void ArrangeToolbars(TrackView& view) {
    for (const char* name : {"Track Selection", "Keys", "Navigation", "Key Stats", "Curves", "Key Tangents"})
        view.ShowToolbar((std::string(name) + " : Track View").c_str(), true);
    for (const char* name : {"Tools", "Name", "Controllers", "Mode", "Time", "Ranges", "Extras"})
        view.ShowToolbar((std::string(name) + " : Track View").c_str(), false);
    // Isn't reset when the window is destroyed, so the toolbars aren't arranged again for a later
    // view.
    workbenchWindow.areToolbarsArranged = true;
}

void OpenTrackView() {
    Interface* host = GetCOREInterface();
    workbenchWindow.trackView = host->CreateTrackView(workbenchWindow.curvePane, host->TrackViewRoot());
    TrackView* view = workbenchWindow.trackView;
    // The window works on without a track view; ApplyComponentFilter() tests for it as well.
    if (!view) return;
    if (!workbenchWindow.areToolbarsArranged) ArrangeToolbars(*view);
    view->Call(TrackView::USE_TRACK_SETS);
    view->SetMode(TrackView::MODE_CURVES);
    ApplyComponentFilter();
}

void InitWorkbenchWindow(HWND window) {
    Interface* host = GetCOREInterface();
    workbenchWindow.window = window;
    workbenchWindow.minimised = false;
    // This sets the icon of the window class, and so of every window of that class.
    SetClassLong(window, GCL_HICONSM, GetClassLong(host->MainWindow(), GCL_HICONSM));
    // True when no reference node was chosen yet or the chosen one is gone. Positions then start
    // from the rig's root, with the scene's root as the node on offer.
    if (!curveDisplay.ReferenceNode()) {
        curveDisplay.referenceNode = WeakReference(host->Root());
        curveDisplay.positionSpace = SPACE_RIG_ROOT;
    }
    const HWND tabs = GetDlgItem(window, workbench_window::Tabs);
    for (int i = 0; i < WORKBENCH_PAGE_COUNT; ++i) {
        const CStr text = LoadResourceCStr(kTabTexts[i]);
        const TCITEM tab{TCIF_TEXT, text.Data()};
        SendMessage(tabs, TCM_INSERTITEM, WPARAM(i), reinterpret_cast<LPARAM>(&tab));
    }
    SendMessage(tabs, TCM_SETCURSEL, WPARAM(workbenchWindow.currentTab), 0);
    // The handles that CreateDialogParam() returns aren't needed, because each procedure handles
    // WM_INITDIALOG before the call returns and can store its own.
    const auto create = [window](int dialog, WNDPROC procedure) {
        CreateDialogParam(resourceLibrary, dialog, window, procedure, 0);
    };
    create(curve_pane::Dialog, CurvePaneProc);
    // Has to follow the curve pane, which becomes the track view's parent.
    OpenTrackView();
    ResetPanelScroll();
    create(filter_page::Dialog, FilterPaneProc);
    create(analyse_page::Dialog, AnalysePaneProc);
    create(fix_page::Dialog, FixPaneProc);
    create(track_choice_page::Dialog, TrackPanelProc);
    create(workbench_side::Dialog, CollapsedStripProc);
    create(curve_toolbar::Dialog, WorkbenchToolbarProc);
    CreateWorkbenchSubPanels();
    ListenToSceneSelection(true);
    host->AddRedrawCallback(&workbenchRedraws);
    RegisterNotification(OnSceneLoaded, nullptr, NOTIFY_AFTER_OPEN);
    RegisterNotification(OnSceneLoaded, nullptr, NOTIFY_AFTER_MERGE);
    // Set after the pages exist, because the three functions fill and refresh those pages.
    workbenchWindow.rigsChanged = OnRigsChanged;
    workbenchWindow.marksChanged = OnMarksChanged;
    workbenchWindow.modesChanged = OnModesChanged;
    // Comes last: it fills the lists, refreshes the toolbar and lays out the panels created above.
    ListTracksOfSelectedNodes();
}

// Windows sends WM_DESTROY to a parent before its children, so the panes still exist here and the
// track view is released before the pane that holds it.
void OnWorkbenchDestroyed(HWND window) {
    // The empty list is applied while the track view is still there.
    GetWorkbenchRigs().tracks.clear();
    ApplyTrackSet();
    if (workbenchWindow.floating) {
        // A minimised window reports a place off the screen, so the one saved before is kept.
        if (!workbenchWindow.minimised) GetWindowRect(window, &workbenchWindow.savedPlace);
        GetCOREInterface()->RemoveDialogWindow(window);
    }
    ListenToSceneSelection(false);
    GetCOREInterface()->RemoveRedrawCallback(&workbenchRedraws);
    // Given without a code, this takes back the registrations for opening and for merging
    // together.
    UnRegisterNotification(OnSceneLoaded, nullptr);
    workbenchWindow.rigsChanged = workbenchWindow.marksChanged = workbenchWindow.modesChanged = nullptr;
    if (workbenchWindow.trackView) GetCOREInterface()->ReleaseTrackView(workbenchWindow.trackView);
    workbenchWindow.trackView = nullptr;
    workbenchWindow.window = nullptr;
}

LRESULT WorkbenchWindowProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    Interface* host = GetCOREInterface();
    const bool isEmbedded = !workbenchWindow.floating;
    switch (message) {
        case WM_INITDIALOG: InitWorkbenchWindow(window); return 1;
        case REFRESH_PANEL: AnswerPanelRefresh(); return 1;
        case WM_DESTROY: OnWorkbenchDestroyed(window); return 0;
        case WM_SIZE:
            // Stored before the layout and kept for OnWorkbenchDestroyed(), which needs it to
            // decide whether to save the window's place.
            workbenchWindow.minimised = wParam == SIZE_MINIMIZED;
            LayoutWorkbenchPanels();
            return 0;
        case WM_ACTIVATE:
            if (isEmbedded && LOWORD(wParam) != WA_INACTIVE) host->ActivateViewWindow(window);
            return 0;
        case WM_SYSCOMMAND:
            // Other system commands, such as moving or minimising, are left to the default
            // handling. Closing goes on to WM_CLOSE.
            if (wParam != SC_CLOSE) return 0;
            [[fallthrough]];
        // The dialog is modeless, so it is ended with DestroyWindow() and not with EndDialog().
        case WM_CLOSE: DestroyWindow(window); return 1;
        case WM_NOTIFY: {
            const auto* header = reinterpret_cast<const NMHDR*>(lParam);
            // Other controls and other notifications of the tabs arrive here too; only a changed
            // tab needs a new layout.
            if (header->idFrom != workbench_window::Tabs || header->code != TCN_SELCHANGE) return 0;
            workbenchWindow.currentTab = int(SendMessage(header->hwndFrom, TCM_GETCURSEL, 0, 0));
            LayoutWorkbenchPanels();
            return 0;
        }
        case WM_VSCROLL: ScrollWorkbenchPanels(LOWORD(wParam), HIWORD(wParam)); return 0;
        case WM_RBUTTONDOWN:
            if (isEmbedded) host->ShowViewMenu(window, {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
            return 0;
        default: return 0;
    }
}

// Null without a rig to work on.
HWND Open(HWND parent, bool floating) {
    // Lives to the end of the function, so it also covers what WM_INITDIALOG does while the dialog
    // is being created.
    const SuspendedHold unrecorded;
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    if (rigs.empty()) return nullptr;
    for (KavMaster* rig : rigs) AddRigToWorkbench(*rig, true);
    // Has to be set before the dialog is created, because the window procedure reads it from its
    // first message on.
    workbenchWindow.floating = floating;
    return CreateDialogParam(resourceLibrary, floating ? workbench_window::Dialog : workbench_view::Dialog,
                             parent, WorkbenchWindowProc, 0);
}

HWND CreateEmbeddedWorkbench(HWND parent, int x, int y, int width, int height) {
    constexpr int kLeastWidth = 40;
    // A second embedded workbench is refused, while a floating one gives way to the embedded one.
    if (IsWorkbenchOpen() && !workbenchWindow.floating) return nullptr;
    // Has to happen before Open(): destroying the old window clears the shared handles, which
    // would otherwise be those of the new one. With no window open the handle is null, and the
    // call merely fails.
    DestroyWindow(workbenchWindow.window);
    const HWND window = Open(parent, false);
    // A width of 40 or less leaves the dialog at its own size.
    if (window && width > kLeastWidth) MoveWindow(window, x, y, width, height, 1);
    return window;
}

// The workbench as the host lists it for its viewport.
class AnalyzeViewWindow : public ViewWindow {
  public:
    const char* Name() override {
        // Static, because the host gets a bare pointer that has to stay valid after the return.
        // The next call may replace the text.
        static std::string name;
        return (name = LoadResourceCStr(text::Workbench).Data()).c_str();
    }
    HWND Create(HWND parent, int x, int y, int width, int height) override {
        return CreateEmbeddedWorkbench(parent, x, y, width, height);
    }
    void Destroy(HWND window) override { DestroyWindow(window); }
};
AnalyzeViewWindow embeddedWorkbench;

// Their own range of frames stays: it belongs to the open window.
template <class Options>
void PutBack(Options& options) {
    const int first = options.choice.firstFrame, last = options.choice.lastFrame;
    options = {};
    options.choice.firstFrame = first;
    options.choice.lastFrame = last;
}

void ResetWorkbenchParameters(void*, NotifyRecord*) {
    PutBack(analyseOptions);
    PutBack(filterOptions);
    fixOptions = {};
    trackListOptions = {};
    // Of the curve display only the rotation order goes back to its default; the kind of curve,
    // the components and the position space stay.
    curveDisplay.rotationOrder = CurveDisplay().rotationOrder;
    // The options are reset even while the workbench is closed, and only showing them needs its
    // pages.
    if (!IsWorkbenchOpen()) return;
    ShowTrackListOptions(workbenchWindow.pages[PAGE_TRACKS]);
    ShowAnalyseOptions(workbenchWindow.pages[PAGE_ANALYSE]);
    ShowFixOptions(workbenchWindow.pages[PAGE_FIX]);
    ShowFilterOptions(workbenchWindow.pages[PAGE_FILTER]);
    LayoutWorkbenchPanels();
}

}  // namespace

void OpenWorkbenchWindow() {
    // An embedded workbench counts as open too, so no floating one is created beside it.
    if (IsWorkbenchOpen()) return;
    Interface* host = GetCOREInterface();
    const HWND window = Open(host->MainWindow(), true);
    if (!window) return;
    host->AddDialogWindow(window);
    const RECT& place = workbenchWindow.savedPlace;
    // A saved place from 100, 50 to 900, 650 gives a window of 800 by 600. With a negative left
    // edge the dialog stays where it was created.
    if (place.left >= 0)
        MoveWindow(window, place.left, place.top, place.right - place.left, place.bottom - place.top, 1);
    LayoutWorkbenchPanels();
}

void StartWorkbench() {
    GetCOREInterface()->AddViewWindow(&embeddedWorkbench);
    RegisterNotification(ResetWorkbenchParameters, nullptr, NOTIFY_BEFORE_RESET);
}

void EndWorkbench() {
    // The window goes first: its WM_DESTROY takes back the callbacks and notifications that were
    // added when it opened.
    DestroyWindow(workbenchWindow.window);
    UnRegisterNotification(ResetWorkbenchParameters, nullptr);
    GetCOREInterface()->RemoveViewWindow(&embeddedWorkbench);
}

}  // namespace kavel
