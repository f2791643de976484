// The mixer window: toolbars above, then names, tracks and weights, the ruler below. It floats, or lies in a
// viewport of the host.
#include <algorithm>

#include "kavel/figure/page_controls.h"
#include "kavel/mixer/balance_dialog.h"
#include "kavel/mixer/displayed_rigs.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_commands.h"
#include "kavel/mixer/mixer_layout.h"
#include "kavel/mixer/mixer_main.h"
#include "kavel/mixer/mixer_menus.h"
#include "kavel/mixer/mixer_option_dialogs.h"
#include "kavel/mixer/mixer_painting.h"
#include "kavel/mixer/mixer_window.h"
#include "kavel/mixer/named_selections.h"
#include "kavel/mixer/pane_editor.h"
#include "kavel/mixer/reservoir_window.h"
#include "kavel/mixer/time_view.h"
#include "kavel/mixer/track_pane.h"
#include "kavel/mixer/transition_editor.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/scroll_bars.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/host/views/view_window.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"
#include "platform/windows/menu.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

HWND CreateInViewport(MixerMain& editor, HWND parent, int x, int y, int width, int height);
LRESULT OnWindowMessage(MixerMain& editor, HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
void OnWindowCreated(MixerMain& editor, HWND window);
void OnWindowDestroyed(MixerMain& editor);
LRESULT OnWindowCommand(MixerMain& editor, int command, int notification);
void ShowOptionsMenu(MixerMain& editor);
void ShowAllCurves(MixerMain& editor);

enum Template { FloatingWindow = 425, WindowInViewport = 578, OutlinePane = 432, TrackPaneHost = 497 };
enum PaneTemplate { TrackPane = 427, RightPane = 495, LeftPane = 434, HScrollHost = 496, TimeRuler = 498 };
enum Menu { MenuBar = 504, OptionsMenu = 584 };
enum Control {
    SelectionToolbar = 1529,
    EditToolbar = 1530,
    KeyToolbar = 1541,
    AllCurvesButton = 1540,
    OptionsButton = 2180,
    FirstStatus = 1008,
    SecondStatus = 1593,
    NamesCombo = 1661,
    StoreNameButton = 1206
};
constexpr int kViewName = 40287, kCurveText = 40214;
constexpr COLORREF kCurveColour = RGB(232, 82, 82);

// ---- Toolbars

struct ToolbarButton {
    int id;  // 0: a gap
    // The type of the button or, for a gap, the width given to AddSeparator, such as 20 or 6.
    int kind;
    ButtonImages images;
    int tooltip;
};
// For a button that shows the same image in all four states, pressed or not, enabled or not.
constexpr ButtonImages Same(int image) {
    return {image, image, image, image};
}
constexpr ToolbarButton kSelectionButtons[] = {
    {2204, BUTTON_PUSH, Same(19), 502},       {2179, BUTTON_PUSH, Same(0), 40217},
    {2160, BUTTON_PUSH, {1, 1, 2, 2}, 40415}, {0, 20, {}, 0},
    {2155, BUTTON_CHECK, Same(3), 40060},     {2156, BUTTON_CHECK, Same(4), 40218},
    {2157, BUTTON_CHECK, Same(5), 40219},
};
constexpr ToolbarButton kEditButtons[] = {
    {2163, BUTTON_CHECK, Same(6), 40220},
    {2167, BUTTON_CHECK, Same(7), 40223},
    {2161, BUTTON_CHECK, Same(8), 40221},
    {2184, BUTTON_CHECK, Same(9), 40222},
    {0, 20, {}, 0},
    {2168, BUTTON_PUSH, Same(10), 469},
    {2183, BUTTON_CHECK, Same(11), 40224},
    {2162, BUTTON_PUSH, Same(12), 40226},
    {2159, BUTTON_CHECK, Same(13), 40225},
    {2182, BUTTON_CHECK, Same(14), 40227},
    {0, 20, {}, 0},
    {2169, BUTTON_CHECK, Same(15), 40228},
    {2181, BUTTON_CHECK, Same(16), 40229},
    {2180, BUTTON_PUSH, Same(17), 40230},
    {2174, BUTTON_PUSH, Same(18), 40231},
};
constexpr ToolbarButton kKeyButtons[] = {
    {2164, BUTTON_CHECK, {0, 0, 1, 1}, 204},         {2165, BUTTON_CHECK, {2, 2, 3, 3}, 203},
    {2166, BUTTON_CHECK, {4, 4, 5, 5}, 40216},       {0, 6, {}, 0},
    {AllCurvesButton, BUTTON_CHECK, Same(0), 40456},
};

// The side of the square image, then the size of the button around it: {16, 24, 23} puts a 16 by
// 16 image on a button of 24 by 23.
struct ToolbarLook {
    int imageSize, width, height;
};

void FillToolbar(HWND window, std::span<const ToolbarButton> buttons, HIMAGELIST images, ToolbarLook look) {
    ICustToolbar* toolbar = GetICustToolbar(window);
    if (!toolbar) return;
    toolbar->SetImageList(images);
    for (const ToolbarButton& entry : buttons) {
        if (entry.id == 0) {
            toolbar->AddSeparator(entry.kind);
            continue;
        }
        const ButtonImages& image = entry.images;
        // This button shows text, so the images are taken away before it is added. They are not
        // given back, so it has to stay last in its table: a button after it would be added
        // without an image list.
        if (entry.id == AllCurvesButton) toolbar->SetImageList(nullptr);
        toolbar->AddButton(entry.kind, entry.id, image.outEnabled, image.inEnabled, image.outDisabled,
                           image.inDisabled, look.imageSize, look.imageSize, look.width, look.height);
        ICustButton* button = toolbar->Button(entry.id);
        button->SetTooltip(LoadResourceCStr(entry.tooltip).Data());
        button->SetHighlight(GetColorManager()->Colour(COLOUR_HIGHLIGHT));
        if (entry.id == AllCurvesButton) {
            button->SetText(LoadResourceCStr(kCurveText).Data());
            button->SetHighlight(kCurveColour);
        }
        // Only the options button reports its release and right clicks. OnWindowCommand tells the
        // two apart to open either the dialog or the menu.
        button->ReportRelease(entry.id == OptionsButton);
        button->ReportRightClick(entry.id == OptionsButton);
        ReleaseICustButton(button);
    }
    ReleaseICustToolbar(toolbar);
}

void FillToolbars(HWND window) {
    // Loaded at the first call and kept for windows opened later. The tables use images 0 to 19 of
    // this list and 0 to 5 of the small one.
    static const HIMAGELIST images = LoadButtonImages(16, 16, 20, 2204, 2205);
    static const HIMAGELIST smallImages = LoadButtonImages(9, 9, 6, 2164, 2165);
    FillToolbar(GetDlgItem(window, SelectionToolbar), kSelectionButtons, images, {16, 24, 23});
    FillToolbar(GetDlgItem(window, EditToolbar), kEditButtons, images, {16, 24, 23});
    FillToolbar(GetDlgItem(window, KeyToolbar), kKeyButtons, smallImages, {9, 15, 15});
}

// ---- The field for names of selections. Its keys are its own, and Enter goes back to the tracks

WNDPROC comboEditProcedure = nullptr;

LRESULT ComboEditProc(HWND edit, unsigned message, WPARAM wParam, LPARAM lParam) {
    // The dialog manager sends this to ask whether the field wants a key, with the key's message
    // in lParam, which may be null. Enter is caught at this point and moves the focus to the track
    // pane.
    if (message == WM_GETDLGCODE) {
        const auto* key = reinterpret_cast<const MSG*>(lParam);
        if (key && key->message == WM_KEYDOWN && key->wParam == VK_RETURN) {
            SetFocus(GetMixerMain().windows.trackPane);
            return 0;
        }
    }
    // While a name is typed, its letters must not run the host's keyboard shortcuts, so these are
    // off for as long as the field has the focus.
    if (message == WM_SETFOCUS) DisableAccelerators();
    if (message == WM_KILLFOCUS) EnableAccelerators();
    return CallWindowProc(comboEditProcedure, edit, message, wParam, lParam);
}

// The first child of the combo box is its edit field. The procedure it had is kept in
// comboEditProcedure, to which ComboEditProc passes messages on. Taking the same field twice would
// store ComboEditProc there as its own successor, and it would call itself without end.
void TakeComboKeys(HWND combo) {
    const HWND edit = GetWindow(combo, GW_CHILD);
    if (edit) comboEditProcedure = WNDPROC(SetWindowLong(edit, GWL_WNDPROC, std::intptr_t(&ComboEditProc)));
}

// ---- Panes that only carry others, and the ruler

LRESULT OutlinePaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    constexpr int kLast = 1000;
    MixerMain* editor = PaneEditor(window, message, lParam, &MixerWindows::outlinePane);
    if (!editor) return 0;
    if (message == WM_INITDIALOG) {
        SetScrollRange(window, SB_VERT, 0, kLast, 0);
        SetScrollPos(window, SB_VERT, editor->view.vScrollPos, 0);
    }
    if (message != WM_VSCROLL) return message == WM_INITDIALOG;
    const int position = ScrolledTo(editor->view.vScrollPos, kLast, wParam);
    if (position != editor->view.vScrollPos) ApplyVerticalScroll(*editor, position);
    return 1;
}

LRESULT HScrollHostProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    constexpr int kLast = 500;
    MixerMain* editor = PaneEditor(window, message, lParam, &MixerWindows::hScrollHost);
    if (!editor) return 0;
    if (message == WM_INITDIALOG) {
        SetScrollRange(window, SB_HORZ, 0, kLast, 0);
        SetScrollPos(window, SB_HORZ, editor->view.hScrollPos, 0);
    }
    if (message != WM_HSCROLL) return message == WM_INITDIALOG;
    const int position = ScrolledTo(editor->view.hScrollPos, kLast, wParam);
    if (position != editor->view.hScrollPos) {
        // Stored before the call, because ApplyHorizontalScroll is given no position, unlike
        // ApplyVerticalScroll, which is passed the new one.
        editor->view.hScrollPos = position;
        ApplyHorizontalScroll(*editor);
    }
    return 1;
}

LRESULT TrackPaneHostProc(HWND window, unsigned message, WPARAM, LPARAM lParam) {
    return PaneEditor(window, message, lParam, &MixerWindows::trackPaneHost) && message == WM_INITDIALOG;
}

LRESULT TimeRulerProc(HWND window, unsigned message, WPARAM, LPARAM lParam) {
    MixerMain* editor = PaneEditor(window, message, lParam, &MixerWindows::timeRuler);
    if (editor && message == WM_PAINT) PaintRuler(*editor);
    // A result other than 0 for WM_PAINT tells the dialog manager that the painting has been done.
    return editor && (message == WM_INITDIALOG || message == WM_PAINT);
}

// Messages that arrive before WM_INITDIALOG has stored the editor, or after OnWindowDestroyed has
// cleared it, find a null pointer and are left to the dialog manager.
LRESULT MixerWindowProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(window, GWL_USERDATA, lParam);
    auto* editor = reinterpret_cast<MixerMain*>(GetWindowLong(window, GWL_USERDATA));
    return editor ? OnWindowMessage(*editor, window, message, wParam, lParam) : 0;
}

// ---- The window in a viewport

class MixerViewWindow : public ViewWindow {
  public:
    MixerViewWindow() { GetCOREInterface()->AddViewWindow(this); }
    const char* Name() override {
        // Kept in a member so that the pointer returned stays valid after the call, until Name is
        // called again.
        name = LoadResourceCStr(kViewName).Data();
        return name.c_str();
    }
    HWND Create(HWND parent, int x, int y, int width, int height) override {
        return CreateInViewport(GetMixerMain(), parent, x, y, width, height);
    }
    void Destroy(HWND window) override { DestroyWindow(window); }

  private:
    std::string name;
};

// Called by EnumChildWindows for one child window after another: 1 goes on to the next, 0 stops at
// the first of class ViewPanel, whose handle is left in found.
int FindViewPanel(HWND window, LPARAM found) {
    char name[64] = "";
    GetClassName(window, name, sizeof name);
    if (std::string(name) != "ViewPanel") return 1;
    *reinterpret_cast<HWND*>(found) = window;
    return 0;
}

HWND CreateInViewport(MixerMain& editor, HWND parent, int x, int y, int width, int height) {
    // Only one mixer can lie in a viewport, so a second is refused; a floating one is closed and
    // replaced instead.
    if (editor.windows.window && !editor.windows.floating) return nullptr;
    // Has to be set before DestroyWindow, which clears windows.window. It is true only when no
    // floating window is being replaced.
    editor.windows.zoomExtentsPending = !editor.windows.window;
    // OnWindowDestroyed runs inside this call and must still see floating as true. Otherwise the
    // place of the floating window would not be saved, and the host would not be told to remove it
    // as a dialog window.
    DestroyWindow(editor.windows.window);
    // The place and the flag are set before CreateDialogParam, because OnWindowCreated runs within
    // that call and reads both.
    editor.windows.viewportRect = {x, y, x + width, y + height};
    editor.windows.floating = false;
    const HWND window = CreateDialogParam(resourceLibrary, WindowInViewport, parent, MixerWindowProc,
                                          reinterpret_cast<LPARAM>(&editor));
    ShowWindow(window, SW_HIDE);
    SetParent(window, parent);
    SetWindowLong(window, GWL_STYLE, std::intptr_t(WS_POPUP));
    MoveWindow(window, x, y, width, height, 1);
    ShowWindow(window, SW_SHOW);
    return window;
}

LRESULT OnWindowMessage(MixerMain& editor, HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    Interface* host = GetCOREInterface();
    switch (message) {
        case WM_INITDIALOG:
            OnWindowCreated(editor, window);
            return 1;
        case WM_DESTROY:
            OnWindowDestroyed(editor);
            return 1;
        case WM_CLOSE:
            DestroyWindow(window);
            return 1;
        case WM_SYSCOMMAND:
            if (wParam != SC_CLOSE) return 0;
            DestroyWindow(window);
            return 1;
        case WM_COMMAND:
            return OnWindowCommand(editor, LOWORD(wParam), HIWORD(wParam));
        case WM_ACTIVATE:
            // The editor is registered with the host only while this window is active.
            // OnWindowDestroyed removes it as well, for a window that is closed while active.
            if (LOWORD(wParam) == WA_INACTIVE) {
                host->RemoveDeleteUser(&editor);
            } else {
                if (!editor.windows.floating) host->ActivateViewWindow(window);
                host->AddDeleteUser(&editor);
            }
            return 0;
        case WM_SIZE:
            // True while the window is minimised or maximised. OnWindowDestroyed then keeps the
            // earlier floatingRect instead of saving a place that belongs to that state.
            editor.windows.windowSizedSpecially = wParam != SIZE_RESTORED;
            UpdateLayout(editor, true);
            return 0;
        case WM_RBUTTONDOWN:
            if (editor.windows.floating) return 0;
            host->ShowViewMenu(window, {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
            return 1;
        case WM_MOUSEWHEEL:
            ZoomByWheel(editor, GET_WHEEL_DELTA_WPARAM(wParam));
            return 1;
        default:
            return 0;
    }
}

void OnWindowCreated(MixerMain& editor, HWND window) {
    editor.windows.window = window;
    SetClassLong(window, GCL_HICONSM, GetClassLong(GetCOREInterface()->MainWindow(), GCL_HICONSM));
    const LPARAM self = reinterpret_cast<LPARAM>(&editor);
    const auto make = [&](int pane, HWND parent, DLGPROC procedure) {
        CreateDialogParam(resourceLibrary, pane, parent, procedure, self);
    };
    // The order matters: each pane's procedure stores its handle through PaneEditor while
    // CreateDialogParam runs, and later lines use these handles as parents. The track pane, for
    // instance, needs trackPaneHost, which in turn needs outlinePane.
    make(OutlinePane, window, OutlinePaneProc);
    make(TrackPaneHost, editor.windows.outlinePane, TrackPaneHostProc);
    make(TrackPane, editor.windows.trackPaneHost, TrackPaneProc);
    make(RightPane, editor.windows.outlinePane, RightPaneProc);
    make(LeftPane, editor.windows.outlinePane, LeftPaneProc);
    make(HScrollHost, window, HScrollHostProc);
    make(TimeRuler, editor.windows.hScrollHost, TimeRulerProc);
    editor.windows.menuBar = LoadMenu(resourceLibrary, MenuBar);
    SetMenu(window, editor.windows.menuBar);
    editor.windows.optionsMenu = LoadMenu(resourceLibrary, OptionsMenu);
    FillToolbars(window);
    TakeComboKeys(GetDlgItem(window, NamesCombo));

    RECT place = editor.windows.floating ? editor.windows.floatingRect : editor.windows.viewportRect;
    // A floating window whose saved left edge is negative goes to the upper half of the view panel
    // instead.
    if (editor.windows.floating && place.left < 0) place = GetViewPanelUpperHalfRect();
    MoveWindow(window, place.left, place.top, place.right - place.left, place.bottom - place.top, 1);
    UpdateLayout(editor, true);
    UpdateToolbar(editor);
    RefillSelectionCombo(editor);
    if (editor.windows.floating) GetCOREInterface()->AddDialogWindow(window);
}

void OnWindowDestroyed(MixerMain& editor) {
    GetCOREInterface()->RemoveDeleteUser(&editor);
    if (editor.windows.floating) GetCOREInterface()->RemoveDialogWindow(editor.windows.window);
    // The place is read now because the handle is still valid during WM_DESTROY; the next floating
    // window opens there.
    if (editor.windows.floating && !editor.windows.windowSizedSpecially)
        GetWindowRect(editor.windows.window, &editor.windows.floatingRect);
    // With post false this closes only the dialogs. The window itself is already being destroyed
    // and needs no WM_CLOSE.
    CloseMixerWindow(editor, false);
    DestroyMenu(editor.windows.optionsMenu);
    DestroyMenu(editor.windows.menuBar);
    editor.windows.optionsMenu = editor.windows.menuBar = nullptr;
    // Messages that still come after WM_DESTROY, such as WM_NCDESTROY, then find no editor in
    // MixerWindowProc.
    SetWindowLong(editor.windows.window, GWL_USERDATA, 0);
    editor.windows.window = nullptr;
}

LRESULT OnWindowCommand(MixerMain& editor, int command, int notification) {
    switch (command) {
        case 2155:
        case 2156:
        case 2157:
        case 2159:
        case 2182:
        case 2183:
            SelectTool(editor, command);
            return 1;
        case OptionsButton:
            if (notification == BUTTON_RELEASED) ShowOptionsDialog(editor);
            if (notification == BUTTON_RIGHT_CLICKED) ShowOptionsMenu(editor);
            return 1;
        case AllCurvesButton:
            ShowAllCurves(editor);
            return 1;
        case NamesCombo:
            HandleSelectionCombo(editor, notification);
            return 1;
        case StoreNameButton: {
            // Holds 63 characters and the closing null; a longer name is cut.
            char name[64];
            GetDlgItemText(editor.windows.window, NamesCombo, name, sizeof name);
            StoreSelectionUnder(editor, name);
            return 1;
        }
        default:
            return HandleCommand(editor, command);
    }
}

void ShowOptionsMenu(MixerMain& editor) {
    UpdateMenuChecks(editor);
    POINT cursor;
    GetCursorPos(&cursor);
    // TrackPopupMenu needs a popup and not a menu bar, hence the first submenu. It returns once
    // the menu is closed, and the choice arrives as a WM_COMMAND in OnWindowCommand. The checks
    // are brought up to date before it opens.
    TrackPopupMenu(GetSubMenu(editor.windows.optionsMenu, 0), 0, cursor.x, cursor.y, editor.windows.window);
    UpdateModeMenu(editor);
}

void ShowAllCurves(MixerMain& editor) {
    // The button has already changed its own state by the time of the command, so the state is
    // read here and not flipped.
    editor.tools.allCurves = IsToolbarChecked(editor.windows.window, KeyToolbar, AllCurvesButton);
    editor.ForEachMixer([&](BaseMixer& mixer) {
        mixer.weightMode = editor.tools.allCurves;
        mixer.ForEachTrack([&](MXtrack& track) { track.weightMode = editor.tools.allCurves; });
    });
    InvalidateTrackPane(editor);
    UpdateToolbar(editor);
}

}  // namespace

// The common start of the pane procedures. WM_INITDIALOG ties the window to the editor and stores
// its handle in the member that pane points to; WM_DESTROY sets that member back to null. Messages
// that come before WM_INITDIALOG give null, and the caller must then leave the editor alone.
MixerMain* PaneEditor(HWND window, unsigned message, LPARAM lParam, HWND MixerWindows::*pane) {
    if (message == WM_INITDIALOG) SetWindowLong(window, GWL_USERDATA, lParam);
    auto* editor = reinterpret_cast<MixerMain*>(GetWindowLong(window, GWL_USERDATA));
    if (!editor) return nullptr;
    if (message == WM_INITDIALOG) editor->windows.*pane = window;
    if (message == WM_DESTROY) {
        // A drag in progress is ended while the handle of the pane is still stored.
        EndDrag(*editor);
        editor->windows.*pane = nullptr;
    }
    // Has the whole pane painted again, since a change of size can move content that was already
    // visible and not just uncover more.
    if (message == WM_SIZE) InvalidateRect(window, nullptr, 0);
    if (message == WM_CLOSE) DestroyWindow(window);
    return editor;
}

void RegisterMixerView() {
    // The constructor registers the view with the host at the first call, and later calls do
    // nothing. It is static because the host goes on using the object after this function returns.
    static MixerViewWindow view;
}

// In screen coordinates. A panel that reaches from 100 down to 900 gives 100 to 500. If there is
// no view panel, a fixed area of 830 by 300 at the corner of the screen is returned.
RECT GetViewPanelUpperHalfRect() {
    HWND panel = nullptr;
    EnumChildWindows(GetCOREInterface()->MainWindow(), FindViewPanel, reinterpret_cast<LPARAM>(&panel));
    if (!panel) return {0, 0, 830, 300};
    RECT area;
    GetWindowRect(panel, &area);
    area.bottom = (area.top + area.bottom) / 2;
    return area;
}

// ---- Opening and closing

void OpenWindow(MixerMain& editor, HWND parent, KavMaster* master) {
    // A mixer that is already open, floating or in a viewport, is left as it is, and master is
    // then not shown in it.
    if (editor.windows.window) return;
    if (master) ShowKavelInMixer(editor, *master);
    // The view and the flags are set before the window is made: the panes read the scroll
    // positions, and OnWindowCreated reads floating, while CreateDialogParam is still running.
    editor.view.vScrollPos = editor.view.hScrollPos = 0;
    editor.view.scrollOriginX = 0;
    editor.windows.floating = editor.windows.zoomExtentsPending = true;
    CreateDialogParam(resourceLibrary, FloatingWindow, parent, MixerWindowProc,
                      reinterpret_cast<LPARAM>(&editor));
}

// With post, the window is asked to close by a queued message, so it is not destroyed until
// messages are processed again. Without it the window is left alone and only the dialogs are
// closed, which is what OnWindowDestroyed needs.
void CloseMixerWindow(MixerMain& editor, bool post) {
    if (post && editor.windows.window) PostMessage(editor.windows.window, WM_CLOSE, 0, 0);
    CloseDialogs(editor, post);
}

void CloseDialogs(MixerMain& editor, bool post) {
    CloseBalanceDialog(editor, post);
    CloseTransitionEditors(editor, post);
    CloseReservoirWindow(editor, post);
}

// ---- Messages

void SetStatus(MixerMain& editor, const char* first, const char* second) {
    for (const auto& [id, text] : {std::pair(FirstStatus, first), std::pair(SecondStatus, second)}) {
        ICustStatus* status = Take<ICustStatus>(GetDlgItem(editor.windows.window, id));
        if (!status) continue;
        if (status->Text() != text) status->SetText(text);
        Release(status);
    }
}

}  // namespace kavel
