#include "kavel/ui/main_page.h"

#include <algorithm>
#include <iterator>
#include <optional>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_buttons.h"
#include "kavel/figure/page_controls.h"
#include "kavel/figure/panel_refresh.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/buffer_mode.h"
#include "kavel/ui/editing_aids.h"
#include "kavel/ui/figure_mode.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/mode_rules.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/mode_switches.h"
#include "kavel/ui/motion_conversions.h"
#include "kavel/ui/motion_modes.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/playback.h"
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

constexpr int NAME_FIELD = 1114, TITLE = 12;
constexpr int MODE_BAR = 3042, TOOL_BAR = 3040, AID_BAR = 3041;
enum Button : int {
    FigureMode = 1079,
    StrideButton = 1080,
    BufferButton = 1081,
    SectionHeader = 1514,
    LoadButton = 2014,
    SaveButton = 2015,
    FootstepMode = 2027,
    PlayButton = 2055,
    RubberButton = 2057,
    MotionFlowMode = 2075,
    InPlaceButton = 2076,
    ConvertButton = 2124,
    MixerMode = 2153,
    MoveAllButton = 2171,
};

constexpr PageButton MODE_BUTTONS[] = {{FigureMode, BUTTON_CHECK, 0, 28},
                                       {FootstepMode, BUTTON_CHECK, 2, 24},
                                       {MotionFlowMode, BUTTON_CHECK, 4, 335},
                                       {MixerMode, BUTTON_CHECK, 6, 40154}};
constexpr PageButton TOOL_BUTTONS[] = {{PlayButton, BUTTON_CHECK, 0, 20},
                                       {LoadButton, BUTTON_PUSH, 4, 31},
                                       {SaveButton, BUTTON_PUSH, 6, 32},
                                       {ConvertButton, BUTTON_PUSH, 10, 337},
                                       {MoveAllButton, BUTTON_CHECK, 28, 40314}};
constexpr PageButton AID_BUTTONS[] = {{BufferButton, BUTTON_CHECK, 12, 27},
                                      {RubberButton, BUTTON_CHECK, 16, 120},
                                      {StrideButton, BUTTON_PUSH, 18, 29},
                                      {InPlaceButton, BUTTON_CHECK, 22, 338}};
constexpr int IN_PLACE_TIPS[] = {338, 339, 340};  // both axes, x, y

bool isExpanded = true;  // else the page shows its first rows only

HIMAGELIST ModeImages() {
    static const HIMAGELIST images = LoadButtonImages(20, 15, 8, 428, 429);
    return images;
}

HIMAGELIST ToolImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 30, 175, 177);
    return images;
}

void ShowMode(int toolbar, int button, bool isOn, bool isEnabled) {
    ShowToolbarCheck(PageMain, toolbar, button, isOn);
    EnableToolbarButton(PageMain, toolbar, button, isEnabled);
}

void ShowInPlace(KavMaster& master) {
    const SkeletonRecord& base = GetBaseLayer(*master.records.record);
    WithToolbarButton(PageMain, AID_BAR, InPlaceButton, [&](ICustButton& button) {
        const int kind = std::clamp(base.inPlaceKind, 0, 2);
        if (button.FlyoffEntryCount() == 0)
            button.SetFlyoff({{{22, 22, 23, 23}}, {{24, 24, 25, 25}}, {{26, 26, 27, 27}}},
                             GetCOREInterface()->FlyoffTime(), kind);
        button.SetFlyoffEntry(kind);
        button.SetTooltip(LoadResourceCStr(IN_PLACE_TIPS[kind]).Data());
        button.SetChecked(base.inPlace != 0);
    });
    EnableToolbarButton(PageMain, AID_BAR, InPlaceButton, IsModeActionEnabled(master, ActionInPlace));
}

void ShowScaleStride() {
    WithToolbarButton(PageMain, AID_BAR, StrideButton, [](ICustButton& button) {
        const int image = modeSwitches.ScaleStrideMode ? 18 : 20;
        button.SetImages(ToolImages(), image, image, image + 1, image + 1, 16, 15);
    });
}

bool MayConvert(KavMaster& master) {
    const SkeletonRecord& record = *master.records.record;
    const bool hasMotion = record.freeForm || record.footsteps.count > 0;
    return hasMotion && (record.freeForm || !record.footsteps.HasInactiveFootsteps()) && !record.layerBelow &&
           !master.modes.footstepMode && !record.figureMode && !record.talentFigMode &&
           !modeSwitches.bufferMode && !IsDrivenByMotionFlow(master) && !master.modes.mixerMode;
}

void ShowMore(HWND page) {
    isExpanded = !isExpanded;
    SetMainRolloutExpanded(page);
    InvalidateRect(GetDlgItem(page, SectionHeader), nullptr, 1);
}

void SwitchInPlace(KavMaster& master, int notification) {
    constexpr int UNDO = 338;
    SkeletonRecord& base = GetBaseLayer(*master.records.record);
    const RigEdit step(master, UNDO);
    if (notification == BUTTON_FLYOFF_CHOSEN)
        WithToolbarButton(PageMain, AID_BAR, InPlaceButton,
                          [&base](ICustButton& button) { base.inPlaceKind = button.FlyoffEntry(); });
    else
        base.inPlace = !base.inPlace;
    if (!base.inPlace && notification == BUTTON_FLYOFF_CHOSEN) return;
    TellCentreOfMassChanged(master);
    ShowOtherMotion(master);
    RedrawNow();
    RefreshRollouts(master, false, true);
}

constexpr int KEY_PER_FRAME = 1359, FLATTEN = 1169;

LRESULT ConversionDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM) {
    static int formerFlatten = 0;
    switch (message) {
        case WM_INITDIALOG:
            PlaceWindowNearCursor(dialog);
            SetDlgFont(dialog);
            formerFlatten = modeSwitches.flattenToZ;
            CheckDlgButton(dialog, KEY_PER_FRAME, modeSwitches.keyPerFrame != 0);
            if (GetDlgItem(dialog, FLATTEN)) CheckDlgButton(dialog, FLATTEN, formerFlatten != 0);
            return 1;
        case WM_CLOSE:
            modeSwitches.flattenToZ = formerFlatten;
            return EndDialog(dialog, 0);
        case WM_COMMAND:
            break;
        default:
            return 0;
    }
    const int id = LOWORD(wParam);
    if (id == KEY_PER_FRAME) modeSwitches.keyPerFrame = IsDlgButtonChecked(dialog, id);
    if (id == FLATTEN) modeSwitches.flattenToZ = IsDlgButtonChecked(dialog, id);
    if (id == IDCANCEL) modeSwitches.flattenToZ = formerFlatten;
    if (id == IDOK || id == IDCANCEL) EndDialog(dialog, id == IDOK);
    return 1;
}

void Convert(KavMaster& master) {
    constexpr int TO_FREE_FORM = 308, TO_FOOTSTEPS = 309, KEYS_BEFORE_START = 578, NO_FOOTSTEPS = 666;
    if (!MayConvert(master)) return;
    Interface* host = GetCOREInterface();
    const bool isFree = master.records.record->freeForm != 0;
    if (isFree && HasKeyBeforeZero(master)) {
        MessageBox(host->MainWindow(), LoadResourceCStr(KEYS_BEFORE_START).Data(),
                   LoadResourceCStr(TITLE).Data(), MB_ICONEXCLAMATION);
        return;
    }
    if (host->ModalDialog(resourceLibrary, isFree ? TO_FOOTSTEPS : TO_FREE_FORM, host->MainWindow(),
                          ConversionDlgProc, 0) != 1)
        return;
    if (!isFree) return ConvertToFreeForm(master);
    ConvertToFootSteps(master);
    if (master.records.record->footsteps.count == 0) ShowResourceMessage(NO_FOOTSTEPS, AS_INFORMATION);
}

int RunButton(KavMaster& master, int button, int notification) {
    std::optional<OneStep> step;
    if (button == FigureMode || button == FootstepMode || button == MotionFlowMode || button == MixerMode)
        step.emplace();
    switch (button) {
        case FigureMode:
            master.records.record->figureMode ? ExitFigureMode(master, true) : EnterFigureMode(master);
            return 1;
        case StrideButton:
            modeSwitches.ScaleStrideMode ? ExitScaleStrideMode(master) : EnterScaleStrideMode(master);
            return 1;
        case BufferButton:
            modeSwitches.bufferMode ? ExitBufferMode(master) : EnterBufferMode(master);
            return 1;
        case SectionHeader:
            ShowMore(GetMotionPanel().pages[PageMain].window);
            return 1;
        case LoadButton:
            master.LoadFileDlg();
            return 1;
        case SaveButton:
            master.SaveFileDlg();
            return 1;
        case FootstepMode:
            ToggleFootstepMode(master);
            return 1;
        case PlayButton:
            IsRealTimePlaybackRunning() ? StopRealTimePlayback() : RunRealTimePlayback();
            return 1;
        case RubberButton:
            modeSwitches.rubberBandMode = !modeSwitches.rubberBandMode;
            return 1;
        case MotionFlowMode:
            master.modes.motionFlowMode ? ExitMotionFlowMode(master) : EnterMotionFlowMode(master);
            return 1;
        case InPlaceButton:
            SwitchInPlace(master, notification);
            return 1;
        case ConvertButton:
            Convert(master);
            return 1;
        case MixerMode:
            master.modes.mixerMode ? ExitMixerMode(master, true) : EnterMixerMode(master, true);
            return 1;
        case MoveAllButton:
            modeSwitches.moveAllMode ? ExitMoveAllMode(master) : EnterMoveAllMode(master);
            return 1;
        default:
            return 0;
    }
}

void Initialise(HWND page) {
    FillPageToolbar(GetDlgItem(page, MODE_BAR), ModeImages(), MODE_BUTTONS, {20, 15, 38, 23});
    FillPageToolbar(GetDlgItem(page, TOOL_BAR), ToolImages(), TOOL_BUTTONS, {16, 15, 28, 23});
    FillPageToolbar(GetDlgItem(page, AID_BAR), ToolImages(), AID_BUTTONS, {16, 15, 28, 23});
    WithToolbarButton(PageMain, TOOL_BAR, PlayButton,
                      [](ICustButton& button) { button.SetImages(ToolImages(), 0, 2, 1, 3, 16, 15); });
    const COLORREF highlight = GetColorManager()->Colour(COLOUR_HIGHLIGHT_3);
    const auto light = [&](int toolbar, auto& buttons) {
        for (const PageButton& button : buttons) HighlightToolbarButton(page, toolbar, button.id, highlight);
    };
    light(MODE_BAR, MODE_BUTTONS);
    light(TOOL_BAR, TOOL_BUTTONS);
    light(AID_BAR, AID_BUTTONS);
    FillDisplayToolbar(page);
}

void TakeName(KavMaster& master, HWND page) {
    constexpr int RENAME_UNDO = 650;
    char name[150] = "";
    GetWindowText(GetDlgItem(page, NAME_FIELD), name, sizeof name);
    if (!*name) return UpdateModeButtons();  // a rig has a name
    const RigEdit step(master, RENAME_UNDO);
    master.SetRootName(name, true);
}

}  // namespace

void UpdateModeButtons() {
    const MotionPanel& panel = GetMotionPanel();
    auto* master = static_cast<KavMaster*>(panel.panelMaster);
    if (!panel.pages[PageMain].window || !master || !master->records.record) return;
    const auto mayUse = [master](ModeAction action) { return IsModeActionEnabled(*master, action); };
    const SkeletonRecord& record = *master->records.record;
    ShowMode(MODE_BAR, FigureMode, record.figureMode, mayUse(ActionFigureMode));
    ShowMode(MODE_BAR, FootstepMode, master->modes.footstepMode, mayUse(ActionFootstepMode));
    ShowMode(MODE_BAR, MotionFlowMode, master->modes.motionFlowMode, mayUse(ActionMotionFlowMode));
    ShowMode(MODE_BAR, MixerMode, master->modes.mixerMode, mayUse(ActionMixerMode));
    ShowMode(TOOL_BAR, PlayButton, IsRealTimePlaybackRunning(), true);
    ShowMode(TOOL_BAR, MoveAllButton, modeSwitches.moveAllMode, true);
    ShowMode(AID_BAR, BufferButton, modeSwitches.bufferMode, mayUse(ActionBufferMode));
    ShowMode(AID_BAR, RubberButton, modeSwitches.rubberBandMode, mayUse(ActionRubberBand));
    ShowInPlace(*master);
    ShowScaleStride();
    EnableToolbarButton(PageMain, TOOL_BAR, LoadButton, mayUse(ActionLoadFile));
    EnableToolbarButton(PageMain, TOOL_BAR, SaveButton, mayUse(ActionSaveFile));
    EnableToolbarButton(PageMain, TOOL_BAR, ConvertButton, MayConvert(*master));
    const char* name = master->GetRootName();
    ShowText(PageMain, NAME_FIELD, name ? name : "");
    RefreshDisplayButtons(*master);
}

int MainRolloutCommand(KavMaster& master, int command) {
    if (!master.records.record) return 0;
    const int handled = RunButton(master, command & 0xFFFF, command >> 16 & 0xFFFF);
    UpdateModeButtons();  // a refused command leaves the button as it was
    return handled;
}

void SetMainRolloutExpanded(HWND page) {
    constexpr int WHOLE = 191, FIRST_ROWS = 75;
    RollupPages* pages = GetCOREInterface()->RollupWindow();
    pages->SetPageHeight(pages->PageIndex(page), isExpanded ? WHOLE : FIRST_ROWS);
}

void DrawRolloutSectionHeader(const DRAWITEMSTRUCT& item, bool expanded, int titleText) {
    constexpr int TITLE_LEFT = 7, GAP = 4, RIGHT = 10;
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
    const int y = area.top + (size.cy + 2) / 2 + 1;
    MoveToEx(item.hDC, area.left + TITLE_LEFT + size.cx + GAP, y, nullptr);
    LineTo(item.hDC, area.right - RIGHT, y);
    SelectObject(item.hDC, former);
    DeleteObject(pen);
}

LRESULT MainRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    constexpr int SECTION_TITLE = 545;
    if (message == WM_INITDIALOG) {
        OpenMotionPage(PageMain, page, lParam);
        Initialise(page);
        UpdateModeButtons();
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageMain, page, message, wParam, lParam);
    if (!master) return 0;
    switch (message) {
        case WM_DRAWITEM:
            DrawRolloutSectionHeader(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam), isExpanded,
                                     SECTION_TITLE);
            return 1;
        case WM_COMMAND:
            if (LOWORD(wParam) == NAME_FIELD) return 0;
            return DisplayToolbarCommand(*master, int(wParam)) || MainRolloutCommand(*master, int(wParam));
        case EDIT_RETURN:
            if (LOWORD(wParam) == NAME_FIELD) TakeName(*master, page);
            return 0;
        default:
            return 0;
    }
}

}  // namespace kavel
