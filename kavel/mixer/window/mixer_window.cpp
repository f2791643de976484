// The mixer window: toolbars above, then names, tracks and weights, the ruler below. It floats, or lies in a
// viewport of the host.
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/keytools/resources.h"
#include "kavel/mixer/commands/balance_dialog.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/commands/mixer_option_dialogs.h"
#include "kavel/mixer/commands/transition_editor.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/reservoir_window.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/dragged_pane.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_painting.h"
#include "kavel/mixer/window/named_selections.h"
#include "kavel/mixer/window/pane_editor.h"
#include "kavel/mixer/window/time_view.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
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

constexpr COLORREF kCurveColour = RGB(232, 82, 82);

// ---- Toolbars

struct ToolbarButton {
    int id;  // 0: a gap
    // For a gap, this is the number handed to AddSeparator instead of a button type.
    int kind;
    ButtonImages images;
    int tooltip;
};
constexpr ButtonImages Same(int image) {
    return {image, image, image, image};
}
constexpr ToolbarButton kSelectionButtons[] = {
    {mixer_window::NewMixerOfObjects, BUTTON_PUSH, Same(19), text::AddObjects},
    {mixer_window::AddRigs, BUTTON_PUSH, Same(0), text::AddRigs},
    {mixer_window::Delete, BUTTON_PUSH, {1, 1, 2, 2}, text::DeleteMixerTrack},
    {0, 20, {}, 0},
    {mixer_window::Select, BUTTON_CHECK, Same(3), text::Select},
    {mixer_window::MoveClips, BUTTON_CHECK, Same(4), text::MoveClips},
    {mixer_window::SlideClips, BUTTON_CHECK, Same(5), text::SlideClips},
};
constexpr ToolbarButton kEditButtons[] = {
    {mixer_window::TrimClips, BUTTON_CHECK, Same(6), text::TrimClips},
    {mixer_window::EditTimeWarps, BUTTON_CHECK, Same(7), text::EditTimeWarps},
    {mixer_window::DragTracks, BUTTON_CHECK, Same(8), text::DragTracks},
    {mixer_window::LockTransitions, BUTTON_CHECK, Same(9), text::LockTransitions},
    {0, 20, {}, 0},
    {mixer_window::SetAnimationRange, BUTTON_PUSH, Same(10), text::SetAnimationRange},
    {mixer_window::Pan, BUTTON_CHECK, Same(11), text::Pan},
    {mixer_window::ZoomToAll, BUTTON_PUSH, Same(12), text::ZoomToAll},
    {mixer_window::Zoom, BUTTON_CHECK, Same(13), text::Zoom},
    {mixer_window::ZoomToRectangle, BUTTON_CHECK, Same(14), text::ZoomToRectangle},
    {0, 20, {}, 0},
    {mixer_window::SnapToFrames, BUTTON_CHECK, Same(15), text::SnapToFrames},
    {mixer_window::SnapToClips, BUTTON_CHECK, Same(16), text::SnapToClips},
    {mixer_window::Options, BUTTON_PUSH, Same(17), text::MixerOptions},
    {mixer_window::Reservoir, BUTTON_PUSH, Same(18), text::Reservoir},
};
// These image numbers refer to the small strip, not to the one the other two toolbars share.
// AllCurves has to stay last, since FillToolbar takes the image list away before adding it.
constexpr ToolbarButton kKeyButtons[] = {
    {mixer_window::KeysInTime, BUTTON_CHECK, {0, 0, 1, 1}, text::Horizontal},
    {mixer_window::KeysInValue, BUTTON_CHECK, {2, 2, 3, 3}, text::Vertical},
    {mixer_window::KeysBothWays, BUTTON_CHECK, {4, 4, 5, 5}, text::DragWeightKeysBothWays},
    {0, 6, {}, 0},
    {mixer_window::AllCurves, BUTTON_CHECK, Same(0), text::ShowWeightCurve},
};

struct ToolbarLook {
    int imageSize, width, height;
};

void FillToolbar(HWND window, std::span<const ToolbarButton> buttons, HIMAGELIST images, ToolbarLook look) {
    const HeldControl<ICustToolbar> toolbar(window);
    // A window without this toolbar is passed over quietly.
    if (!toolbar) return;
    toolbar->SetImageList(images);
    for (const ToolbarButton& entry : buttons) {
        if (entry.id == 0) {
            toolbar->AddSeparator(entry.kind);
            continue;
        }
        const ButtonImages& image = entry.images;
        // This button shows a letter instead of an image. The toolbar's list is not put back, so a
        // button added after it would have no image.
        if (entry.id == mixer_window::AllCurves) toolbar->SetImageList(nullptr);
        toolbar->AddButton(entry.kind, entry.id, image.outEnabled, image.inEnabled, image.outDisabled,
                           image.inDisabled, look.imageSize, look.imageSize, look.width, look.height);
        // The button exists only once AddButton has run, so its tooltip, highlight and text have
        // to be set afterwards.
        const HeldControl<ICustButton> button(toolbar->Button(entry.id));
        button->SetTooltip(LoadResourceCStr(entry.tooltip).Data());
        button->SetHighlight(GetColorManager()->Colour(COLOUR_HIGHLIGHT));
        if (entry.id == mixer_window::AllCurves) {
            button->SetText(LoadResourceCStr(text::WeightLetter).Data());
            button->SetHighlight(kCurveColour);
        }
        // Options alone reports release and right click, which OnWindowCommand tells apart: one
        // opens the dialog, the other the menu.
        button->ReportRelease(entry.id == mixer_window::Options);
        button->ReportRightClick(entry.id == mixer_window::Options);
    }
}

void FillToolbars(HWND window) {
    // Static, so both strips are loaded by the first window and used again by those opened later.
    // They must not be freed along with a window.
    static const HIMAGELIST images = LoadButtonImages(16, 16, 20, strip::Mixer, strip::MixerMask);
    static const HIMAGELIST smallImages = LoadButtonImages(9, 9, 6, strip::MixerKeys, strip::MixerKeysMask);
    FillToolbar(GetDlgItem(window, mixer_window::SelectionToolbar), kSelectionButtons, images, {16, 24, 23});
    FillToolbar(GetDlgItem(window, mixer_window::EditToolbar), kEditButtons, images, {16, 24, 23});
    FillToolbar(GetDlgItem(window, mixer_window::KeyToolbar), kKeyButtons, smallImages, {9, 15, 15});
}

// ---- The field for names of selections. Its keys are its own, and Enter goes back to the tracks

WNDPROC comboEditProcedure = nullptr;

// Stands in front of the edit field's own procedure. What it does not answer itself goes on
// through CallWindowProc to the procedure that TakeComboKeys saved.
LRESULT ComboEditProc(HWND edit, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_GETDLGCODE) {
        // The dialog manager sends this before it handles a key, with the key's message in lParam;
        // lParam can also be null, when no key is involved.
        const auto* key = reinterpret_cast<const MSG*>(lParam);
        if (key && key->message == WM_KEYDOWN && key->wParam == VK_RETURN) {
            SetFocus(GetMixerMain().windows.trackPane);
            return 0;
        }
    }
    // While the field has the focus, the host's shortcuts are off, so that typed letters end up in
    // the name. Each switching off needs the switching on at WM_KILLFOCUS, or the shortcuts would
    // stay dead.
    if (message == WM_SETFOCUS) DisableAccelerators();
    if (message == WM_KILLFOCUS) EnableAccelerators();
    return CallWindowProc(comboEditProcedure, edit, message, wParam, lParam);
}

void TakeComboKeys(HWND combo) {
    // The edit field is the child window of the combo box, and it is the one that gets the keys;
    // replacing the combo's own procedure would not catch them.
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
    // In a dialog procedure 1 means handled. Everything except the two messages dealt with here is
    // left to the dialog manager.
    if (message != WM_VSCROLL) return message == WM_INITDIALOG;
    const int position = ScrolledTo(editor->view.vScrollPos, kLast, wParam);
    // ApplyVerticalScroll is given the new position, and vScrollPos is not set here. The
    // horizontal bar does it the other way round.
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
        // Has to be stored before the call, as ApplyHorizontalScroll takes no position and gets
        // just the editor.
        editor->view.hScrollPos = position;
        ApplyHorizontalScroll(*editor);
    }
    return 1;
}

LRESULT TrackPaneHostProc(HWND window, unsigned message, WPARAM, LPARAM lParam) {
    // PaneEditor stands first so that it runs for each message: it records and clears the pane's
    // handle. Swapping the two operands would cut it off from all but WM_INITDIALOG.
    return PaneEditor(window, message, lParam, &MixerWindows::trackPaneHost) && message == WM_INITDIALOG;
}

LRESULT TimeRulerProc(HWND window, unsigned message, WPARAM, LPARAM lParam) {
    MixerMain* editor = PaneEditor(window, message, lParam, &MixerWindows::timeRuler);
    if (editor && message == WM_PAINT) PaintRuler(*editor);
    // Answering 1 to WM_PAINT keeps the dialog manager from handling it again after PaintRuler.
    return editor && (message == WM_INITDIALOG || message == WM_PAINT);
}

// Serves the floating window and the one in a viewport. The editor comes as the parameter of
// CreateDialogParam and is kept in the window's user data. Messages that arrive before
// WM_INITDIALOG, or after OnWindowDestroyed has cleared it, find null and are left alone.
LRESULT MixerWindowProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(window, GWL_USERDATA, lParam);
    auto* editor = reinterpret_cast<MixerMain*>(GetWindowLong(window, GWL_USERDATA));
    return editor ? OnWindowMessage(*editor, window, message, wParam, lParam) : 0;
}

// ---- The window in a viewport

class MixerViewWindow : public ViewWindow {
  public:
    // The host is given this pointer, so the object has to live as long as the host may use it;
    // RegisterMixerView keeps it in a static.
    MixerViewWindow() { GetCOREInterface()->AddViewWindow(this); }
    const char* Name() override {
        // Kept in a member because the caller gets a bare pointer, which a local string would
        // leave dangling.
        name = LoadResourceCStr(text::MotionMixer).Data();
        return name.c_str();
    }
    HWND Create(HWND parent, int x, int y, int width, int height) override {
        return CreateInViewport(GetMixerMain(), parent, x, y, width, height);
    }
    void Destroy(HWND window) override { DestroyWindow(window); }

  private:
    std::string name;
};

// Callback for EnumChildWindows: 1 goes on to the next window, 0 ends the search. The first match
// is written to the handle that found points to.
int FindViewPanel(HWND window, LPARAM found) {
    char name[64] = "";
    GetClassName(window, name, sizeof name);
    if (std::string(name) != "ViewPanel") return 1;
    *reinterpret_cast<HWND*>(found) = window;
    return 0;
}

HWND CreateInViewport(MixerMain& editor, HWND parent, int x, int y, int width, int height) {
    // There is one mixer window at a time. If it already lies in a viewport, a second viewport
    // gets nothing; a floating one is closed and made anew here.
    if (editor.windows.window && !editor.windows.floating) return nullptr;
    // Read before DestroyWindow, which clears windows.window through OnWindowDestroyed. A window
    // that merely moves from floating into a viewport does not ask for a new zoom.
    editor.windows.zoomExtentsPending = !editor.windows.window;
    // floating must still be true here, because OnWindowDestroyed goes by it to save the rectangle
    // and to sign off from the host. It must be false before CreateDialogParam, as OnWindowCreated
    // goes by it as well.
    DestroyWindow(editor.windows.window);
    editor.windows.viewportRect = {x, y, x + width, y + height};
    editor.windows.floating = false;
    const HWND window = CreateDialogParam(resourceLibrary, mixer_view::Dialog, parent, MixerWindowProc,
                                          reinterpret_cast<LPARAM>(&editor));
    // Hidden while parent and style change. WS_POPUP alone drops the dialog's frame and caption,
    // and the rectangle set during creation is then set again for the new state.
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
        case WM_INITDIALOG: OnWindowCreated(editor, window); return 1;
        case WM_DESTROY: OnWindowDestroyed(editor); return 1;
        case WM_CLOSE: DestroyWindow(window); return 1;
        case WM_SYSCOMMAND:
            if (wParam != SC_CLOSE) return 0;
            DestroyWindow(window);
            return 1;
        case WM_COMMAND: return OnWindowCommand(editor, LOWORD(wParam), HIWORD(wParam));
        case WM_ACTIVATE:
            // The editor is the host's delete user only while its window is active.
            // OnWindowDestroyed signs it off too, in case no deactivation came first.
            if (LOWORD(wParam) == WA_INACTIVE) {
                host->RemoveDeleteUser(&editor);
            } else {
                if (!editor.windows.floating) host->ActivateViewWindow(window);
                host->AddDeleteUser(&editor);
            }
            return 0;
        case WM_SIZE:
            // True while maximized or minimized. OnWindowDestroyed then does not store the
            // rectangle, so the next window opens at the last normal place that was stored.
            editor.windows.windowSizedSpecially = wParam != SIZE_RESTORED;
            UpdateLayout(editor, true);
            return 0;
        case WM_RBUTTONDOWN:
            // The view menu belongs to viewports; a floating window leaves the click to the dialog
            // manager.
            if (editor.windows.floating) return 0;
            host->ShowViewMenu(window, {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
            return 1;
        case WM_MOUSEWHEEL: ZoomByWheel(editor, GET_WHEEL_DELTA_WPARAM(wParam)); return 1;
        default: return 0;
    }
}

// Runs inside CreateDialogParam, before the caller has the handle. So floating, the rectangles and
// the scroll positions must be set before the dialog is created.
void OnWindowCreated(MixerMain& editor, HWND window) {
    editor.windows.window = window;
    SetClassLong(window, GCL_HICONSM, GetClassLong(GetCOREInterface()->MainWindow(), GCL_HICONSM));
    const LPARAM self = reinterpret_cast<LPARAM>(&editor);
    // The returned handle is not needed: each pane's procedure stores it through PaneEditor during
    // WM_INITDIALOG.
    const auto make = [&](int pane, HWND parent, DLGPROC procedure) {
        CreateDialogParam(resourceLibrary, pane, parent, procedure, self);
    };
    // Parents come before their children. CreateDialogParam sends WM_INITDIALOG before it returns,
    // so outlinePane is filled in when the next line uses it as a parent, and the same goes for
    // trackPaneHost and hScrollHost.
    make(mixer_outline::Dialog, window, OutlinePaneProc);
    make(mixer_track_host::Dialog, editor.windows.outlinePane, TrackPaneHostProc);
    make(mixer_track_pane::Dialog, editor.windows.trackPaneHost, TrackPaneProc);
    make(mixer_right_pane::Dialog, editor.windows.outlinePane, RightPaneProc);
    make(mixer_left_pane::Dialog, editor.windows.outlinePane, LeftPaneProc);
    make(mixer_scroll_host::Dialog, window, HScrollHostProc);
    make(mixer_time_ruler::Dialog, editor.windows.hScrollHost, TimeRulerProc);
    editor.windows.menuBar = LoadMenu(resourceLibrary, mixer_menu::Menu);
    SetMenu(window, editor.windows.menuBar);
    editor.windows.optionsMenu = LoadMenu(resourceLibrary, mixer_options_menu::Menu);
    FillToolbars(window);
    TakeComboKeys(GetDlgItem(window, mixer_window::Names));

    RECT place = editor.windows.floating ? editor.windows.floatingRect : editor.windows.viewportRect;
    // A negative left edge counts as no stored place, and the window goes over the upper half of
    // the view panel.
    if (editor.windows.floating && place.left < 0) place = GetViewPanelUpperHalfRect();
    MoveWindow(window, place.left, place.top, place.right - place.left, place.bottom - place.top, 1);
    // MoveWindow brings a WM_SIZE only if the size changes, so the layout is made here in any
    // case.
    UpdateLayout(editor, true);
    UpdateToolbar(editor);
    RefillSelectionCombo(editor);
    if (editor.windows.floating) GetCOREInterface()->AddDialogWindow(window);
}

// Undoes OnWindowCreated. The handle is still needed for most steps, so it is cleared near the
// end. Windows destroys child windows after their parent has handled WM_DESTROY, so PaneEditor
// still runs for the panes when windows.window is already null.
void OnWindowDestroyed(MixerMain& editor) {
    GetCOREInterface()->RemoveDeleteUser(&editor);
    if (editor.windows.floating) GetCOREInterface()->RemoveDialogWindow(editor.windows.window);
    if (editor.windows.floating && !editor.windows.windowSizedSpecially)
        GetWindowRect(editor.windows.window, &editor.windows.floatingRect);
    // With false this closes the dialogs at once and does not touch the mixer window, which is
    // already going.
    CloseMixerWindow(editor, false);
    DestroyMenu(editor.windows.optionsMenu);
    DestroyMenu(editor.windows.menuBar);
    editor.windows.optionsMenu = editor.windows.menuBar = nullptr;
    // Cuts the window off from the editor: MixerWindowProc ignores whatever still arrives for it.
    SetWindowLong(editor.windows.window, GWL_USERDATA, 0);
    editor.windows.window = nullptr;
    // Cleared last, so that OpenWindow and CloseMixerWindow start afresh with the next window.
    editor.windows.closing = false;
}

LRESULT OnWindowCommand(MixerMain& editor, int command, int notification) {
    switch (command) {
        case mixer_window::Select:
        case mixer_window::MoveClips:
        case mixer_window::SlideClips:
        case mixer_window::Zoom:
        case mixer_window::ZoomToRectangle:
        case mixer_window::Pan: SelectTool(editor, command); return 1;
        // The button reports more than one kind of event. Those other than release and right click
        // are answered without doing anything.
        case mixer_window::Options:
            if (notification == BUTTON_RELEASED) ShowOptionsDialog(editor);
            if (notification == BUTTON_RIGHT_CLICKED) ShowOptionsMenu(editor);
            return 1;
        case mixer_window::AllCurves: ShowAllCurves(editor); return 1;
        case mixer_window::Names: HandleSelectionCombo(editor, notification); return 1;
        case mixer_window::StoreName: {
            // One more than the longest name, for the closing zero. GetDlgItemText cuts off a
            // longer text.
            char name[kLongestSelectionName + 1] = "";
            GetDlgItemText(editor.windows.window, mixer_window::Names, name, sizeof name);
            StoreSelectionUnder(editor, name);
            return 1;
        }
        default: return HandleCommand(editor, command);
    }
}

void ShowOptionsMenu(MixerMain& editor) {
    UpdateMenuChecks(editor);
    POINT cursor;
    GetCursorPos(&cursor);
    // LoadMenu gives a menu bar, while a popup needs the submenu inside it. The choice is not
    // returned here but comes to the window as WM_COMMAND.
    TrackPopupMenu(GetSubMenu(editor.windows.optionsMenu, 0), 0, cursor.x, cursor.y, editor.windows.window);
    UpdateModeMenu(editor);
}

void ShowAllCurves(MixerMain& editor) {
    // The check button has already changed its state when the command arrives, so the state is
    // read from it and not flipped here.
    editor.tools.allCurves =
        IsToolbarChecked(editor.windows.window, mixer_window::KeyToolbar, mixer_window::AllCurves);
    editor.ForEachMixer([&](BaseMixer& mixer) {
        // Overwrites the weight mode of each mixer and track, including those that were switched
        // one by one.
        mixer.weightMode = editor.tools.allCurves;
        mixer.ForEachTrack([&](MXtrack& track) { track.weightMode = editor.tools.allCurves; });
    });
    InvalidateTrackPane(editor);
    UpdateToolbar(editor);
}

}  // namespace

// Common part of the pane procedures. On WM_INITDIALOG it ties the window to the editor and stores
// its handle in the member that pane points to; on WM_DESTROY it clears that member. Null comes
// back for messages before WM_INITDIALOG, and the callers then leave the message alone.
MixerMain* PaneEditor(HWND window, unsigned message, LPARAM lParam, HWND MixerWindows::*pane) {
    if (message == WM_INITDIALOG) SetWindowLong(window, GWL_USERDATA, lParam);
    auto* editor = reinterpret_cast<MixerMain*>(GetWindowLong(window, GWL_USERDATA));
    if (!editor) return nullptr;
    if (message == WM_INITDIALOG) editor->windows.*pane = window;
    if (message == WM_DESTROY) {
        // A drag must not outlive the pane it runs in, so it is ended while the handle is still
        // stored.
        EndDrag(*editor);
        editor->windows.*pane = nullptr;
    }
    if (message == WM_SIZE) InvalidateRect(window, nullptr, 0);
    if (message == WM_CLOSE) DestroyWindow(window);
    return editor;
}

void RegisterMixerView() {
    // Made on the first call, whose constructor signs it up with the host; further calls do
    // nothing.
    static MixerViewWindow view;
}

RECT GetViewPanelUpperHalfRect() {
    HWND panel = nullptr;
    EnumChildWindows(GetCOREInterface()->MainWindow(), FindViewPanel, reinterpret_cast<LPARAM>(&panel));
    // No panel was found, so a fixed place is given.
    if (!panel) return {0, 0, 830, 300};
    RECT area;
    GetWindowRect(panel, &area);
    // In screen coordinates: a panel from 100 to 700 gives an area from 100 to 400.
    area.bottom = (area.top + area.bottom) / 2;
    return area;
}

// ---- Opening and closing

void OpenWindow(MixerMain& editor, HWND parent, KavMaster* master) {
    // A posted WM_CLOSE has not been handled yet. Destroying the window now clears both window and
    // closing, so the test below lets a new one be made; otherwise the old window would count as
    // open and close soon after.
    if (editor.windows.closing)
        DestroyWindow(editor.windows.window);  // the same script closed it, or the scene
    if (editor.windows.window) return;
    if (master) ShowKavelInMixer(editor, *master);
    // Reset before the dialog is created, because the panes set their scroll bars from these
    // values in WM_INITDIALOG.
    editor.view.vScrollPos = editor.view.hScrollPos = 0;
    editor.view.scrollOriginX = 0;
    editor.windows.floating = editor.windows.zoomExtentsPending = true;
    CreateDialogParam(resourceLibrary, mixer_window::Dialog, parent, MixerWindowProc,
                      reinterpret_cast<LPARAM>(&editor));
}

void CloseMixerWindow(MixerMain& editor, bool post) {
    // closing is set only if the message was really posted, so a failed attempt can be repeated.
    // While it is set, no second WM_CLOSE is sent.
    if (post && editor.windows.window && !editor.windows.closing)
        editor.windows.closing = PostMessage(editor.windows.window, WM_CLOSE, 0, 0) != 0;
    CloseDialogs(editor, post);
}

void CloseDialogs(MixerMain& editor, bool post) {
    CloseBalanceDialog(editor, post);
    CloseTransitionEditors(editor, post);
    CloseReservoirWindow(editor, post);
}

// ---- Messages

void SetStatus(MixerMain& editor, const char* first, const char* second) {
    for (const auto& [id, text] :
         {std::pair(mixer_window::FirstStatus, first), std::pair(mixer_window::SecondStatus, second)}) {
        const HeldControl<ICustStatus> status(editor.windows.window, id);
        // Without the control, as when the window is closed, that part of the status is dropped.
        if (!status) continue;
        if (status->Text() != text) status->SetText(text);
    }
}

}  // namespace kavel
