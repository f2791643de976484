/*
 * Runs the main page of the motion panel: its mode, file, conversion and in-place buttons, the
 * rig's name and the section that folds away. Page messages reach MainRolloutProc, which passes
 * commands to MainRolloutCommand; that splits them and RunButton carries them out, for the general
 * actions as well. UpdateModeButtons goes the other way and shows the state of the rig and of
 * modeSwitches on the page. The record must exist before RunButton or MayConvert is called, and
 * both public entry points test for it.
 */
#include "kavel/ui/main_page.h"

#include <algorithm>
#include <optional>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_buttons.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/mixer/resources.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/buffer_mode.h"
#include "kavel/plugin/modes/editing_aids.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_rules.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/motion_conversions.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/playback.h"
#include "kavel/ui/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/command_panel.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

// The number before the text is the button's first image in the strip. A check button takes two
// images, so these four at 0, 2, 4 and 6 use up the strip of eight.
constexpr PageButton MODE_BUTTONS[] = {{main_page::FigureMode, BUTTON_CHECK, 0, text::FigureMode},
                                       {main_page::FootstepMode, BUTTON_CHECK, 2, text::FootstepTrack},
                                       {main_page::MotionFlowMode, BUTTON_CHECK, 4, text::MotionFlowMode},
                                       {main_page::MixerMode, BUTTON_CHECK, 6, text::MixerMode}};
constexpr PageButton TOOL_BUTTONS[] = {{main_page::Play, BUTTON_CHECK, 0, text::PlayInRealTime},
                                       {main_page::LoadFile, BUTTON_PUSH, 4, text::LoadFile},
                                       {main_page::SaveFile, BUTTON_PUSH, 6, text::SaveFile},
                                       {main_page::Convert, BUTTON_PUSH, 10, text::Convert},
                                       {main_page::MoveAllMode, BUTTON_CHECK, 28, text::MoveAllMode}};
constexpr PageButton AID_BUTTONS[] = {{main_page::BufferMode, BUTTON_CHECK, 12, text::BufferMode},
                                      {main_page::RubberBand, BUTTON_CHECK, 16, text::RubberBand},
                                      {main_page::ScaleStrides, BUTTON_PUSH, 18, text::ScaleStrides},
                                      {main_page::InPlace, BUTTON_CHECK, 22, text::InPlace}};
constexpr int IN_PLACE_TIPS[] = {text::InPlace, text::InPlaceX, text::InPlaceY};  // both axes, x, y

bool isExpanded = true;  // else the page shows its first rows only

// Loaded on the first call and kept for later ones, so reopening the page does not load the strip
// again.
HIMAGELIST ModeImages() {
    static const HIMAGELIST images = LoadButtonImages(20, 15, 8, strip::Modes, strip::ModesMask);
    return images;
}

HIMAGELIST ToolImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 30, strip::General, strip::GeneralMask);
    return images;
}

void ShowMode(int toolbar, int button, bool isOn, bool isEnabled) {
    ShowToolbarCheck(PageMain, toolbar, button, isOn);
    EnableToolbarButton(PageMain, toolbar, button, isEnabled);
}

// The setting is read from the rig's own base record, so it is the same whichever layer is being
// edited.
void ShowInPlace(KavMaster& master) {
    const SkeletonRecord& base = GetOwnBase(master);
    WithToolbarButton(PageMain, main_page::AidToolbar, main_page::InPlace, [&](ICustButton& button) {
        // The kind indexes both the flyoff and IN_PLACE_TIPS, so a stored value out of range has
        // to be limited: 7 is shown as 2.
        const int kind = std::clamp(base.inPlaceKind, 0, 2);
        // The flyoff is added only to a button that has none yet; later updates just choose an
        // entry. Kind 1 shows images 24 and 25, as each entry uses a pair starting at 22.
        if (button.FlyoffEntryCount() == 0)
            button.SetFlyoff({{{22, 22, 23, 23}}, {{24, 24, 25, 25}}, {{26, 26, 27, 27}}},
                             GetCOREInterface()->FlyoffTime(), kind);
        button.SetFlyoffEntry(kind);
        button.SetTooltip(LoadResourceCStr(IN_PLACE_TIPS[kind]).Data());
        button.SetChecked(base.inPlace != 0);
    });
    EnableToolbarButton(PageMain, main_page::AidToolbar, main_page::InPlace,
                        IsModeActionEnabled(master, rig_actions::InPlace));
}

// Scale strides is a push button, which does not stay down, so the mode is shown by other images:
// 18 and 19 while it is on, 20 and 21 while it is off.
void ShowScaleStride() {
    WithToolbarButton(PageMain, main_page::AidToolbar, main_page::ScaleStrides, [](ICustButton& button) {
        const int image = modeSwitches.ScaleStrideMode ? 18 : 20;
        button.SetImages(ToolImages(), image, image, image + 1, image + 1, 16, 15);
    });
}

// A free-form rig always counts as having motion. A footstep rig needs at least one footstep and
// none inactive. Both are refused on an upper layer and during the modes listed here. The record
// is dereferenced without a test, so callers must have made sure of it.
bool MayConvert(KavMaster& master) {
    const SkeletonRecord& record = *master.records.record;
    const bool hasMotion = record.freeForm || record.footsteps.count > 0;
    return hasMotion && (record.freeForm || !record.footsteps.HasInactiveFootsteps()) && !record.layerBelow &&
           !master.modes.footstepMode && !record.figureMode && !record.talentFigMode &&
           !modeSwitches.bufferMode && !IsDrivenByMotionFlow(master) && !master.modes.mixerMode;
}

void ShowMore(HWND page) {
    // Flipped first, because SetMainRolloutExpanded and the drawing of the header both read it.
    isExpanded = !isExpanded;
    SetMainRolloutExpanded(page);
    InvalidateRect(GetDlgItem(page, main_page::SectionHeader), nullptr, 1);
}

// The button has two gestures. A plain press turns in-place on or off; choosing from the flyoff
// changes only the axes and leaves the mode on or off as it was.
void SwitchInPlace(KavMaster& master, int notification) {
    SkeletonRecord& base = GetOwnBase(master);
    PoseRigNow(master);  // what has no keys stays as it is now
    // Lives to the end of the function, so the change of the record and the messages about it fall
    // within the same edit.
    const RigEdit step(master, text::InPlace);
    if (notification == BUTTON_FLYOFF_CHOSEN)
        WithToolbarButton(PageMain, main_page::AidToolbar, main_page::InPlace,
                          [&base](ICustButton& button) { base.inPlaceKind = button.FlyoffEntry(); });
    else
        base.inPlace = !base.inPlace;
    // While the mode is off, another kind does not alter how the rig moves, so only the button is
    // brought up to date.
    if (!base.inPlace && notification == BUTTON_FLYOFF_CHOSEN) return ShowInPlace(master);
    TellInPlaceModeChanged(master);
    RedrawNow();
}

// Serves both conversion dialogs. Only the one for footsteps has the Flatten box, so finding that
// control tells which dialog is open and keeps the other from overwriting flattenToZ.
LRESULT ConversionDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM) {
    const bool findsFootsteps = GetDlgItem(dialog, to_footsteps_dialog::Flatten) != nullptr;
    switch (message) {
        case WM_INITDIALOG:
            PlaceWindowNearCursor(dialog);
            SetDlgFont(dialog);
            CheckDlgButton(dialog, to_free_form_dialog::KeyPerFrame, modeSwitches.keyPerFrame != 0);
            if (findsFootsteps)
                CheckDlgButton(dialog, to_footsteps_dialog::Flatten, modeSwitches.flattenToZ != 0);
            return 1;
        case WM_CLOSE: return EndDialog(dialog, 0);
        case WM_COMMAND: break;
        default: return 0;
    }
    const int id = LOWORD(wParam);
    // The choices are stored on OK alone, so cancelling or closing leaves the former ones for next
    // time.
    if (id == IDOK) {
        modeSwitches.keyPerFrame = IsDlgButtonChecked(dialog, to_free_form_dialog::KeyPerFrame);
        if (findsFootsteps)
            modeSwitches.flattenToZ = IsDlgButtonChecked(dialog, to_footsteps_dialog::Flatten);
    }
    // The dialog's result is 1 for OK and 0 for Cancel, and Convert goes on only with 1.
    if (id == IDOK || id == IDCANCEL) EndDialog(dialog, id == IDOK);
    return 1;
}

void Convert(KavMaster& master) {
    if (!MayConvert(master)) return;
    Interface* host = GetCOREInterface();
    const bool isFree = master.records.record->freeForm != 0;
    // Asked before the dialog opens, so the user is not made to choose settings for a conversion
    // that cannot take place.
    if (isFree && !HasRoomForFootsteps(master)) return;
    if (host->ModalDialog(resourceLibrary, isFree ? to_footsteps_dialog::Dialog : to_free_form_dialog::Dialog,
                          host->MainWindow(), ConversionDlgProc, 0) != 1)
        return;
    // The cast to void gives both branches the same type, which the conditional operator needs.
    isFree ? void(ConvertToFootSteps(master)) : ConvertToFreeForm(master);
}

// Carries out one button and returns 1, or 0 for an id it does not know, so that the caller can
// report the command as not handled. Most cases are switches that read the current state and go to
// the opposite one.
int RunButton(KavMaster& master, int button, int notification) {
    // Filled only for the four large modes. Being declared outside the switch, it lasts until the
    // function returns and so spans the whole change of mode.
    std::optional<OneStep> step;
    if (button == main_page::FigureMode || button == main_page::FootstepMode ||
        button == main_page::MotionFlowMode || button == main_page::MixerMode)
        step.emplace();
    switch (button) {
        case main_page::FigureMode:
            master.records.record->figureMode ? ExitFigureMode(master, true) : EnterFigureMode(master);
            return 1;
        case main_page::ScaleStrides:
            modeSwitches.ScaleStrideMode ? ExitScaleStrideMode(master) : EnterScaleStrideMode(master);
            return 1;
        case main_page::BufferMode:
            modeSwitches.bufferMode ? ExitBufferMode(master) : EnterBufferMode(master);
            return 1;
        case main_page::SectionHeader: ShowMore(GetMotionPanel().pages[PageMain].window); return 1;
        case main_page::LoadFile: master.LoadFileDlg(); return 1;
        case main_page::SaveFile: master.SaveFileDlg(); return 1;
        case main_page::FootstepMode: ToggleFootstepMode(master); return 1;
        case main_page::Play:
            IsRealTimePlaybackRunning() ? StopRealTimePlayback() : RunRealTimePlayback();
            return 1;
        case main_page::RubberBand: SwitchRubberBandMode(!modeSwitches.rubberBandMode); return 1;
        case main_page::MotionFlowMode:
            master.modes.motionFlowMode ? ExitMotionFlowMode(master) : EnterMotionFlowMode(master);
            return 1;
        case main_page::InPlace: SwitchInPlace(master, notification); return 1;
        case main_page::Convert: Convert(master); return 1;
        case main_page::MixerMode:
            master.modes.mixerMode ? ExitMixerMode(master, true) : EnterMixerMode(master, true);
            return 1;
        case main_page::MoveAllMode:
            modeSwitches.moveAllMode ? ExitMoveAllMode(master) : EnterMoveAllMode(master);
            return 1;
        default: return 0;
    }
}

// The toolbars have to be filled first, since the new images and the highlight colour go to
// buttons that must already exist.
void Initialise(HWND page) {
    FillPageToolbar(GetDlgItem(page, main_page::ModeToolbar), ModeImages(), MODE_BUTTONS, {20, 15, 38, 23});
    FillPageToolbar(GetDlgItem(page, main_page::CommandToolbar), ToolImages(), TOOL_BUTTONS,
                    {16, 15, 28, 23});
    FillPageToolbar(GetDlgItem(page, main_page::AidToolbar), ToolImages(), AID_BUTTONS, {16, 15, 28, 23});
    // Play replaces the images given by its table entry with the first four of the strip, in the
    // order 0, 2, 1, 3.
    WithToolbarButton(PageMain, main_page::CommandToolbar, main_page::Play,
                      [](ICustButton& button) { button.SetImages(ToolImages(), 0, 2, 1, 3, 16, 15); });
    const COLORREF highlight = GetColorManager()->Colour(COLOUR_HIGHLIGHT_3);
    // Taking the table by auto reference keeps its length, so the loop fits tables of four and of
    // five buttons.
    const auto light = [&](int toolbar, auto& buttons) {
        for (const PageButton& button : buttons) HighlightToolbarButton(page, toolbar, button.id, highlight);
    };
    light(main_page::ModeToolbar, MODE_BUTTONS);
    light(main_page::CommandToolbar, TOOL_BUTTONS);
    light(main_page::AidToolbar, AID_BUTTONS);
    FillDisplayToolbar(page);
}

void TakeName(KavMaster& master, HWND page) {
    // Room for 149 characters and the closing zero; GetWindowText cuts off a longer name.
    char name[150] = "";
    GetWindowText(GetDlgItem(page, main_page::NameField), name, sizeof name);
    // An empty field is refused before an edit is begun, and the update writes the present name
    // back into it.
    if (!*name) return UpdateModeButtons();  // a rig has a name
    const RigEdit step(master, text::Rename);
    master.SetRootName(name, true);
}

}  // namespace

// Safe to call at any time: without an open page, a master or a record it returns at once.
// TakeName also uses it to restore the name field.
void UpdateModeButtons() {
    const MotionPanel& panel = GetMotionPanel();
    auto* master = static_cast<KavMaster*>(panel.panelMaster);
    if (!panel.pages[PageMain].window || !master || !master->records.record) return;
    const auto mayUse = [master](int action) { return IsModeActionEnabled(*master, action); };
    const SkeletonRecord& record = *master->records.record;
    ShowMode(main_page::ModeToolbar, main_page::FigureMode, record.figureMode,
             mayUse(rig_actions::FigureMode));
    ShowMode(main_page::ModeToolbar, main_page::FootstepMode, master->modes.footstepMode,
             mayUse(rig_actions::FootstepMode));
    ShowMode(main_page::ModeToolbar, main_page::MotionFlowMode, master->modes.motionFlowMode,
             mayUse(rig_actions::MotionFlowMode));
    ShowMode(main_page::ModeToolbar, main_page::MixerMode, master->modes.mixerMode,
             mayUse(rig_actions::MixerMode));
    ShowMode(main_page::CommandToolbar, main_page::Play, IsRealTimePlaybackRunning(), true);
    ShowMode(main_page::CommandToolbar, main_page::MoveAllMode, modeSwitches.moveAllMode, true);
    ShowMode(main_page::AidToolbar, main_page::BufferMode, modeSwitches.bufferMode,
             mayUse(rig_actions::BufferMode));
    ShowMode(main_page::AidToolbar, main_page::RubberBand, modeSwitches.rubberBandMode,
             mayUse(rig_actions::RubberBand));
    ShowInPlace(*master);
    ShowScaleStride();
    EnableToolbarButton(PageMain, main_page::CommandToolbar, main_page::LoadFile,
                        mayUse(rig_actions::LoadFile));
    EnableToolbarButton(PageMain, main_page::CommandToolbar, main_page::SaveFile,
                        mayUse(rig_actions::SaveFile));
    EnableToolbarButton(PageMain, main_page::CommandToolbar, main_page::Convert, MayConvert(*master));
    const char* name = master->GetRootName();
    ShowText(PageMain, main_page::NameField, name ? name : "");
    RefreshDisplayButtons(*master);
}

// Splits a command as Windows packs it: 0x00050012 is button 0x12 with notification 5. Callers
// with a bare button id thus pass notification 0.
int MainRolloutCommand(KavMaster& master, int command) {
    if (!master.records.record) return 0;
    return RunButton(master, command & 0xFFFF, command >> 16 & 0xFFFF);
}

void SetMainRolloutExpanded(HWND page) {
    constexpr int WHOLE = 191, FIRST_ROWS = 75;
    RollupPages* pages = GetCOREInterface()->RollupWindow();
    // The page is looked up by its window each time, so its place among the other pages does not
    // matter.
    pages->SetPageHeight(pages->PageIndex(page), isExpanded ? WHOLE : FIRST_ROWS);
}

// Draws a plus or minus sign, the title and a line that fills the rest of the row. The state and
// the title are parameters, so the function does not depend on this page.
void DrawRolloutSectionHeader(const DRAWITEMSTRUCT& item, bool expanded, int titleText) {
    constexpr int TITLE_LEFT = 10, GAP = 4, RIGHT = 10;
    const RECT& area = item.rcItem;
    FillRect(item.hDC, &area, GetColorManager()->Brush(COLOUR_PANEL));
    SetBkMode(item.hDC, TRANSPARENT);
    SetTextColor(item.hDC, GetColorManager()->Colour(COLOUR_TEXT));
    DLTextOut(item.hDC, area.left, area.top, expanded ? "-" : "+");
    const CStr title = LoadResourceCStr(titleText);
    const SIZE size = DLGetTextExtent(item.hDC, title.Data());
    DLTextOut(item.hDC, area.left + TITLE_LEFT, area.top, title.Data());
    const HPEN pen = CreatePen(PS_SOLID, 2, RGB(128, 128, 128));
    const HGDIOBJ former = SelectObject(item.hDC, pen);
    // Puts the line near the middle of the text: a height of 13 gives 7 + 1, so 8 below the top.
    const int y = area.top + (size.cy + 2) / 2 + 1;
    MoveToEx(item.hDC, area.left + TITLE_LEFT + size.cx + GAP, y, nullptr);
    LineTo(item.hDC, area.right - RIGHT, y);
    // The pen has to be out of the device context before it is deleted, so the former one is
    // selected back first.
    SelectObject(item.hDC, former);
    DeleteObject(pen);
}

LRESULT MainRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    // Handled before the master is looked up, because OpenMotionPage has to make the page known
    // first. UpdateModeButtons comes last, as it needs both the open page and the filled toolbars.
    if (message == WM_INITDIALOG) {
        OpenMotionPage(PageMain, page);
        Initialise(page);
        UpdateModeButtons();
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageMain, page, message, wParam, lParam);
    if (!master) return 0;
    switch (message) {
        case WM_DRAWITEM:
            DrawRolloutSectionHeader(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam), isExpanded,
                                     text::ModesAndDisplay);
            return 1;
        case WM_COMMAND:
            // Notifications of the name field are not commands; the name is taken when Return
            // arrives as EDIT_RETURN.
            if (LOWORD(wParam) == main_page::NameField) return 0;
            // The display toolbar is asked first, and the main page gets the command only if that
            // returned 0.
            return DisplayToolbarCommand(*master, int(wParam)) || MainRolloutCommand(*master, int(wParam));
        case EDIT_RETURN:
            if (LOWORD(wParam) == main_page::NameField) TakeName(*master, page);
            return 0;
        default: return 0;
    }
}

}  // namespace kavel
