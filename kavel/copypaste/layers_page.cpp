#include "kavel/copypaste/layers_page.h"

#include <algorithm>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/copypaste/layer_display.h"
#include "kavel/copypaste/layer_files.h"
#include "kavel/copypaste/retargeting.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/page_controls.h"
#include "kavel/files/motion_open_dialogs.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

enum Control : int {
    LeftArmButton = 1064,
    RightArmButton = 1065,
    PickReference = 1072,  // the toolbar too
    LeftLegButton = 1135,
    RightLegButton = 1136,
    LayerName = 1212,
    Progress = 1229,
    VisibleAfter = 1336,
    VisibleAfterEdit = 1337,
    IsActive = 1349,
    StepButtons = 1350,
    LayerNumber = 1351,
    LayerButtons = 1352,
    KeyHighlight = 1353,
    VisibleBeforeEdit = 1354,
    VisibleBefore = 1355,
    FileButtons = 1356,
    FromLayerBelow = 1387,
    FromReference = 1388,
    RetargetNow = 1559,
    LimbButtons = 1651,
    KeysOnly = 1652,
    ReferenceName = 1653,
    LoadLayer = 2014,
    SaveLayer = 2015,
    NextLayer = 2112,
    PreviousLayer = 2113,
    InsertButton = 2114,
    DeleteButton = 2115,
    OnlyCurrent = 2116,
    AllActive = 2117,
    CollapseButton = 2119,
    ResetButton = 2120,
};

// Actions of the host's menus that do the same as a control.
enum Action : int {
    InsertAction = 40171,
    DeleteAction = 40172,
    ResetAction = 40173,
    CollapseAction = 40174,
    NextAction = 40175,
    PreviousAction = 40176,
    ActiveAction = 40177,
    RightArmAction = 40192,
    LeftArmAction = 40193,
    RightLegAction = 40194,
    LeftLegAction = 40195,
    RetargetAction = 40197,
};

constexpr PageButton LAYER_BUTTONS[] = {
    {InsertButton, BUTTON_PUSH, 4, 260},    {DeleteButton, BUTTON_PUSH, 6, 263},
    {CollapseButton, BUTTON_PUSH, 12, 305}, {ResetButton, BUTTON_PUSH, 14, 364},
    {OnlyCurrent, BUTTON_PUSH, 8, 360},     {AllActive, BUTTON_PUSH, 10, 361},
};
constexpr PageButton FILE_BUTTONS[] = {{LoadLayer, BUTTON_PUSH, 4, 646}, {SaveLayer, BUTTON_PUSH, 6, 647}};
constexpr PageButton STEP_BUTTONS[] = {{PreviousLayer, BUTTON_PUSH, 2, 363},
                                       {NextLayer, BUTTON_PUSH, 0, 362}};
constexpr PageButton LIMB_TOOLBAR[] = {
    {LeftArmButton, BUTTON_CHECK, 16, 536},
    {RightArmButton, BUTTON_CHECK, 18, 537, true},
    {LeftLegButton, BUTTON_CHECK, 20, 538, true},
    {RightLegButton, BUTTON_CHECK, 22, 539, true},
};
constexpr PageButton PICK_TOOLBAR[] = {{PickReference, BUTTON_CHECK, 0, 540}};

constexpr struct {
    int limb, button, action;
} LIMBS[] = {
    {part::RightArm, RightArmButton, RightArmAction},
    {part::LeftArm, LeftArmButton, LeftArmAction},
    {part::RightLeg, RightLegButton, RightLegAction},
    {part::LeftLeg, LeftLegButton, LeftLegAction},
};

constexpr std::size_t LONGEST_NAME = 150;

HWND Page() {
    return GetMotionPanel().pages[PageLayers].window;
}

bool HasNoMode(const KavMaster& master) {
    const SkeletonRecord& record = *master.records.record;
    return !master.modes.motionFlowMode && !master.modes.mixerMode && !record.figureMode &&
           !record.talentFigMode;
}

bool AnyLimbMarked(KavMaster& master) {
    return std::any_of(std::begin(LIMBS), std::end(LIMBS),
                       [&](const auto& entry) { return master.GetLimbRetargetState(entry.limb); });
}

// A layer that is switched off can't go into the one below it.
bool MayCollapse(KavMaster& master) {
    const SkeletonRecord* layer = master.records.record;
    if (!layer->layerBelow) return false;
    const bool isBaseLocked = master.xref.xrefState && master.xref.xrefLocked;
    if (isBaseLocked && !layer->layerBelow->layerBelow) return false;
    for (; layer; layer = layer->layerBelow)
        if (!layer->layerActive) return false;
    return true;
}

// Other layers would lose what an object holds.
bool MayMarkLimb(KavMaster& master, int limb) {
    const int layers = master.NumLayers();
    return layers == 0 || (layers == 1 && !GetIKObject(master, limb));
}

void Initialise(HWND page) {
    static const HIMAGELIST layerImages = LoadButtonImages(16, 15, 24, 304, 305);
    static const HIMAGELIST fileImages = LoadButtonImages(16, 15, 8, 175, 177);
    static const HIMAGELIST pickImages = LoadButtonImages(12, 12, 2, 207, 208);
    FillPageToolbar(GetDlgItem(page, LayerButtons), layerImages, LAYER_BUTTONS);
    FillPageToolbar(GetDlgItem(page, FileButtons), fileImages, FILE_BUTTONS);
    FillPageToolbar(GetDlgItem(page, StepButtons), layerImages, STEP_BUTTONS);
    FillPageToolbar(GetDlgItem(page, LimbButtons), layerImages, LIMB_TOOLBAR);
    FillPageToolbar(GetDlgItem(page, PickReference), pickImages, PICK_TOOLBAR);
    constexpr double MOST = 999999999;
    SetUpSpinner(page, VisibleBefore, VisibleBeforeEdit, 0, MOST, 0.1f, SPINNER_POSITIVE_INT);
    SetUpSpinner(page, VisibleAfter, VisibleAfterEdit, 0, MOST, 0.1f, SPINNER_POSITIVE_INT);
    ShowText(page, ReferenceName, "");
}

void ShowLayerDisplay(KavMaster& master) {
    master.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    RedrawNow();
}

void OnSpinner(KavMaster& master, HWND page, unsigned message, int spinner, bool isAccepted) {
    static bool isDragged = false;
    if (message == SPINNER_BUTTON_DOWN) isDragged = true;
    if (message == SPINNER_CHANGED) {
        int& count = spinner == VisibleAfter ? layerDisplay.visibleAfter : layerDisplay.visibleBefore;
        count = int(ReadSpinner(page, spinner));
        if (!isDragged) ShowLayerDisplay(master);
    }
    if (message == SPINNER_BUTTON_UP) {
        isDragged = false;
        if (isAccepted) ShowLayerDisplay(master);
    }
}

void TakeName(KavMaster& master, HWND page) {
    char name[LONGEST_NAME + 1] = "";
    GetWindowText(GetDlgItem(page, LayerName), name, sizeof name);
    SkeletonRecord& record = *master.records.record;
    CopyText(record.layerName, sizeof record.layerName, name);
}

}  // namespace

void ShowLimbRetargeted(int limb, bool on) {
    for (const auto& entry : LIMBS)
        if (entry.limb == limb) ShowToolbarCheck(PageLayers, LimbButtons, entry.button, on);
}

void ShowReferencePick(bool on) {
    ShowToolbarCheck(PageLayers, PickReference, PickReference, on);
}

RetargetProgress::RetargetProgress(int steps)
    : bar(Page() ? GetDlgItem(Page(), Progress) : nullptr), steps(steps) {
    if (bar) start = int(SendMessage(bar, PBM_GETPOS, 0, 0));
}

void RetargetProgress::Advance() {
    constexpr int WHOLE = 100;
    if (bar && steps > 0) SendMessage(bar, PBM_SETPOS, WPARAM(start + done * (WHOLE - start) / steps), 0);
    ++done;
}

bool IsLayerActionEnabled(KavMaster& rig, int action) {
    if (!rig.records.record || !HasNoMode(rig)) return false;
    const SkeletonRecord& record = *rig.records.record;
    for (const auto& entry : LIMBS)
        if (entry.action == action) return MayMarkLimb(rig, entry.limb);
    switch (action) {
        case DeleteAction:
        case ResetAction:
        case PreviousAction:
        case ActiveAction:
            return record.layerBelow != nullptr;
        case NextAction:
            return record.layerAbove != nullptr;
        case CollapseAction:
            return MayCollapse(rig);
        case InsertAction:
            return !AnyLimbMarked(rig) || rig.NumLayers() == 0;
        default:
            return true;
    }
}

void UpdateLayersRollout(KavMaster& rig) {
    if (!rig.life.panelOpen || !Page() || !rig.records.record) return;
    const HWND page = Page();
    MarkIKObjectLimbsRetargeted(rig);
    const SkeletonRecord& record = *rig.records.record;
    const bool hasNoMode = HasNoMode(rig), isOwnMotion = !rig.modes.motionFlowMode && !rig.modes.mixerMode;

    ShowText(page, LayerNumber, std::to_string(record.layerNumber).c_str());
    ShowText(page, LayerName, record.layerName);
    EnableControl(page, LayerName, isOwnMotion);
    ShowCheck(page, IsActive, record.layerActive != 0);
    EnableControl(page, IsActive, IsLayerActionEnabled(rig, ActiveAction));
    ShowCheck(page, KeyHighlight, layerDisplay.keyHighlight != 0);
    ShowSpinner(page, VisibleBefore, layerDisplay.visibleBefore);
    ShowSpinner(page, VisibleAfter, layerDisplay.visibleAfter);

    for (const auto& entry : LIMBS) {
        ShowLimbRetargeted(entry.limb, rig.GetLimbRetargetState(entry.limb));
        EnableToolbarButton(page, LimbButtons, entry.button, IsLayerActionEnabled(rig, entry.action));
    }
    ShowCheck(page, KeysOnly, rig.retarget.retargetOption != 0);
    ShowText(page, ReferenceName,
             rig.retarget.retargetMaster ? rig.retarget.retargetMaster->GetRootName() : "");
    ShowCheck(page, FromLayerBelow, rig.retarget.retargetMode == RetargetToLayerBelow);
    ShowCheck(page, FromReference, rig.retarget.retargetMode == RetargetToReference);
    EnableControl(page, FromReference, rig.retarget.retargetMaster != nullptr);
    EnableControl(page, RetargetNow, hasNoMode);
    SendMessage(GetDlgItem(page, Progress), PBM_SETPOS, 0, 0);

    const struct {
        int button, action;
    } buttons[] = {{InsertButton, InsertAction},
                   {DeleteButton, DeleteAction},
                   {CollapseButton, CollapseAction},
                   {ResetButton, ResetAction}};
    for (const auto& [button, action] : buttons)
        EnableToolbarButton(page, LayerButtons, button, IsLayerActionEnabled(rig, action));
    for (int button : {OnlyCurrent, AllActive})
        EnableToolbarButton(page, LayerButtons, button, isOwnMotion && HasOtherLayers(record));
    EnableToolbarButton(page, StepButtons, NextLayer, IsLayerActionEnabled(rig, NextAction));
    EnableToolbarButton(page, StepButtons, PreviousLayer, IsLayerActionEnabled(rig, PreviousAction));
    for (int button : {LoadLayer, SaveLayer}) EnableToolbarButton(page, FileButtons, button, hasNoMode);
}

void LayersRolloutCommand(KavMaster& rig, int control) {
    if (!rig.records.record) return;
    for (const auto& entry : LIMBS)
        if (entry.button == control) return ToggleLimbRetarget(rig, entry.limb);
    switch (control) {
        case KeysOnly:
            rig.retarget.retargetOption = IsDlgButtonChecked(Page(), KeysOnly) != 0;
            break;
        case IsActive:
            return ToggleLayerActive(rig);
        case KeyHighlight:
            layerDisplay.keyHighlight = !layerDisplay.keyHighlight;
            return TellLayersChanged(rig);
        case PickReference:
            if (IsToolbarChecked(PageLayers, PickReference, PickReference)) return StartReferencePick(rig);
            GetCOREInterface()->SetTool(Interface::TOOL_MOVE);
            break;
        case FromLayerBelow:
        case FromReference:
            rig.retarget.retargetMode = control == FromReference ? RetargetToReference : RetargetToLayerBelow;
            ShowCheck(PageLayers, FromLayerBelow, control == FromLayerBelow);
            ShowCheck(PageLayers, FromReference, control == FromReference);
            break;
        case RetargetNow: {
            constexpr int UNDO = 543;
            theHold.Begin();
            Retarget(rig);
            AcceptUndo(UNDO);
            return TellLayersChanged(rig);
        }
        case LoadLayer:
            return LoadLayerFileDlg(rig, rig.records.record->layerNumber);
        case SaveLayer:
            return SaveLayerFileDlg(rig, rig.records.record->layerNumber);
        case NextLayer:
            return GoToNextLayer(rig);
        case PreviousLayer:
            return GoToPreviousLayer(rig);
        case InsertButton:
            return InsertLayer(rig);
        case DeleteButton:
            return kavel::DeleteLayer(rig);
        case OnlyCurrent:
            return ActivateOnlyCurrentLayer(rig);
        case AllActive:
            return ActivateAllLayers(rig);
        case CollapseButton:
            return CollapseLayer(rig);
        case ResetButton:
            return ResetLayerPosture(rig);
        default:
            break;
    }
}

LRESULT LayersRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        KavMaster& master = OpenMotionPage(PageLayers, page, lParam);
        Initialise(page);
        UpdateLayersRollout(master);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageLayers, page, message, wParam, lParam);
    if (!master) return 0;
    switch (message) {
        case WM_COMMAND:
            if (LOWORD(wParam) != LayerName) LayersRolloutCommand(*master, LOWORD(wParam));
            break;
        case EDIT_RETURN:
            if (LOWORD(wParam) == LayerName) TakeName(*master, page);
            break;
        case SPINNER_BUTTON_DOWN:
        case SPINNER_CHANGED:
        case SPINNER_BUTTON_UP:
            OnSpinner(*master, page, message, LOWORD(wParam), HIWORD(wParam) != 0);
            break;
        default:
            break;
    }
    return 0;
}

}  // namespace kavel
