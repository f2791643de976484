/*
 * Runs the page for layers, retargeting and layer files. LayersRolloutProc finds the rig for a
 * message and hands buttons to LayersRolloutCommand, spinners to OnSpinner and the finished name
 * to TakeName. UpdateLayersRollout goes the other way and writes the rig's state into the
 * controls, with IsLayerActionEnabled deciding for most buttons whether they can be pressed.
 * Retarget settings belong to each rig, but layerDisplay is one for all of them.
 */
#include "kavel/copypaste/layers_page.h"

#include <cstring>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/copypaste/layer_display.h"
#include "kavel/copypaste/layer_files.h"
#include "kavel/copypaste/resources.h"
#include "kavel/copypaste/retargeting.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/motion_open_dialogs.h"
#include "kavel/keytools/followed_node_picks.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/resources.h"
#include "kavel/ui/spinner_edit.h"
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

constexpr PageButton LAYER_BUTTONS[] = {
    {layers_page::InsertLayer, BUTTON_PUSH, 4, text::InsertNewLayer},
    {layers_page::DeleteLayer, BUTTON_PUSH, 6, text::DeleteThisLayer},
    {layers_page::CollapseLayer, BUTTON_PUSH, 12, text::Collapse},
    {layers_page::ResetPosture, BUTTON_PUSH, 14, text::SelectedPartsAddNothing},
    {layers_page::OnlyThisActive, BUTTON_PUSH, 8, text::OnlyThisLayerActive},
    {layers_page::AllActive, BUTTON_PUSH, 10, text::AllLayersActive},
};
constexpr PageButton FILE_BUTTONS[] = {{layers_page::LoadLayer, BUTTON_PUSH, 4, text::LoadLayerFromFile},
                                       {layers_page::SaveLayer, BUTTON_PUSH, 6, text::SaveLayerInFile}};
constexpr PageButton STEP_BUTTONS[] = {{layers_page::PreviousLayer, BUTTON_PUSH, 2, text::PreviousLayer},
                                       {layers_page::NextLayer, BUTTON_PUSH, 0, text::NextLayer}};
constexpr PageButton LIMB_TOOLBAR[] = {
    {layers_page::LeftArm, BUTTON_CHECK, 16, text::RetargetLeftArm},
    {layers_page::RightArm, BUTTON_CHECK, 18, text::RetargetRightArm, true},
    {layers_page::LeftLeg, BUTTON_CHECK, 20, text::RetargetLeftLeg, true},
    {layers_page::RightLeg, BUTTON_CHECK, 22, text::RetargetRightLeg, true},
};
constexpr PageButton PICK_TOOLBAR[] = {{layers_page::PickReference, BUTTON_CHECK, 0, text::PickReferenceRig}};

// Ties a limb to its button and its action. Showing, enabling and pressing all search this table,
// so a limb left out of it would have a dead button.
constexpr struct {
    int limb, button, action;
} LIMBS[] = {
    {part::RightArm, layers_page::RightArm, rig_actions::RetargetRightArm},
    {part::LeftArm, layers_page::LeftArm, rig_actions::RetargetLeftArm},
    {part::RightLeg, layers_page::RightLeg, rig_actions::RetargetRightLeg},
    {part::LeftLeg, layers_page::LeftLeg, rig_actions::RetargetLeftLeg},
};

// Doesn't count the terminating null, for which TakeName adds one. Windows cuts a longer name to
// fit.
constexpr std::size_t LONGEST_NAME = 150;

// Can be null; UpdateLayersRollout and RetargetProgress then leave the page alone.
HWND Page() {
    return GetMotionPanel().pages[PageLayers].window;
}

// Needs a record: callers test for one first.
bool HasNoMode(const KavMaster& master) {
    const SkeletonRecord& record = *master.records.record;
    return !master.modes.motionFlowMode && !master.modes.mixerMode && !record.figureMode &&
           !record.talentFigMode;
}

// Other layers would lose what an object holds.
bool MayMarkLimb(KavMaster& master, int limb) {
    // With the base alone a limb can be marked; with one layer above it, only if the limb has no
    // IK object; with two or more, not at all.
    const int layers = master.NumLayers();
    return layers == 0 || (layers == 1 && !GetIKObject(master, limb));
}

void Initialise(HWND page) {
    // Static, so the images are loaded when the page first opens and used again by later ones.
    // Three of the toolbars share the layer strip.
    static const HIMAGELIST layerImages = LoadButtonImages(16, 15, 24, strip::Layers, strip::LayersMask);
    static const HIMAGELIST fileImages = LoadButtonImages(16, 15, 8, strip::General, strip::GeneralMask);
    static const HIMAGELIST pickImages = LoadButtonImages(12, 12, 2, strip::PickNode, strip::PickNodeMask);
    FillPageToolbar(GetDlgItem(page, layers_page::LayerToolbar), layerImages, LAYER_BUTTONS);
    FillPageToolbar(GetDlgItem(page, layers_page::FileToolbar), fileImages, FILE_BUTTONS);
    FillPageToolbar(GetDlgItem(page, layers_page::StepToolbar), layerImages, STEP_BUTTONS);
    FillPageToolbar(GetDlgItem(page, layers_page::LimbToolbar), layerImages, LIMB_TOOLBAR);
    FillPageToolbar(GetDlgItem(page, layers_page::PickReference), pickImages, PICK_TOOLBAR,
                    {.imageWidth = 12, .imageHeight = 12, .width = 20, .height = 18});
    constexpr double MOST = 999999999;
    SetUpSpinner(page, layers_page::VisibleBefore, layers_page::VisibleBeforeEdit, 0, MOST, 0.1f,
                 SPINNER_POSITIVE_INT);
    SetUpSpinner(page, layers_page::VisibleAfter, layers_page::VisibleAfterEdit, 0, MOST, 0.1f,
                 SPINNER_POSITIVE_INT);
    ShowText(page, layers_page::ReferenceName, "");
}

// Makes no undo step, because what changed is layerDisplay, which lies outside the rig. The
// message covers all times and parts, and the redraw follows it.
void ShowLayerDisplay(KavMaster& master) {
    master.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    RedrawNow();
}

void OnSpinner(KavMaster& master, HWND page, unsigned message, WPARAM wParam) {
    const int spinner = LOWORD(wParam);
    // A spinner other than VisibleAfter means VisibleBefore, so a third one on the page would need
    // a case here. The reference lets both lambdas work on the chosen count: take stores what the
    // spinner reads, show writes the count into it.
    int& count =
        spinner == layers_page::VisibleAfter ? layerDisplay.visibleAfter : layerDisplay.visibleBefore;
    const auto take = [&] {
        count = ReadWholeSpinner(page, spinner);
        ShowLayerDisplay(master);
    };
    EditBySpinner(message, wParam, {.finish = take, .show = [&] { ShowSpinner(page, spinner, count); }});
}

void TakeName(KavMaster& master, HWND page) {
    // Starts as an empty string, so it is terminated even if no text is read.
    char name[LONGEST_NAME + 1] = "";
    GetWindowText(GetDlgItem(page, layers_page::LayerName), name, sizeof name);
    SkeletonRecord& record = *master.records.record;
    // Return on an unchanged name ends here, before RigEdit, and leaves no undo step.
    if (std::strcmp(name, record.layerName) == 0) return;
    const RigEdit step(master, text::ChangeLayer);
    CopyText(record.layerName, sizeof record.layerName, name);
}

}  // namespace

void ShowLimbRetargeted(int limb, bool on) {
    for (const auto& entry : LIMBS)
        if (entry.limb == limb) ShowToolbarCheck(PageLayers, layers_page::LimbToolbar, entry.button, on);
}

void ShowReferencePick(bool on) {
    // The toolbar and its one button share an id, hence it appears twice.
    ShowToolbarCheck(PageLayers, layers_page::PickReference, layers_page::PickReference, on);
}

// Reads where the bar stands, so a second run fills what the first left over. Without a page the
// bar stays null and Advance merely counts.
RetargetProgress::RetargetProgress(int steps)
    : bar(Page() ? GetDlgItem(Page(), layers_page::Progress) : nullptr), steps(steps) {
    if (bar) start = int(SendMessage(bar, PBM_GETPOS, 0, 0));
}

// Call it as a step begins: it shows the steps before this one and then counts. From 20 with 4
// steps the bar goes to 20, 40, 60 and 80, and 100 would take a fifth call. The test of steps
// keeps the division from meeting a zero.
void RetargetProgress::Advance() {
    constexpr int WHOLE = 100;
    if (bar && steps > 0) SendMessage(bar, PBM_SETPOS, WPARAM(start + done * (WHOLE - start) / steps), 0);
    ++done;
}

// Without a record, or in one of the modes, nothing is enabled. Limb actions follow MayMarkLimb,
// the others the switch; an action without a case there is enabled.
bool IsLayerActionEnabled(KavMaster& rig, int action) {
    if (!rig.records.record || !HasNoMode(rig)) return false;
    const SkeletonRecord& record = *rig.records.record;
    for (const auto& entry : LIMBS)
        if (entry.action == action) return MayMarkLimb(rig, entry.limb);
    switch (action) {
        // These four need a layer below, so they are disabled on the base.
        case rig_actions::DeleteLayer:
        case rig_actions::ResetLayerPosture:
        case rig_actions::PreviousLayer:
        case rig_actions::LayerActive: return record.layerBelow != nullptr;
        case rig_actions::NextLayer: return record.layerAbove != nullptr;
        case rig_actions::CollapseLayer: return MayCollapse(rig, record);
        // Marked limbs forbid a new layer once there is one above the base; NumLayers is 0 with
        // the base alone.
        case rig_actions::InsertLayer: return !AnyLimbRetargeted(rig) || rig.NumLayers() == 0;
        default: return true;
    }
}

void UpdateLayersRollout(KavMaster& rig) {
    // Another rig than the one in the panel must not write into the page.
    if (!IsInPanel(rig) || !Page() || !rig.records.record) return;
    const HWND page = Page();
    const SkeletonRecord& record = *rig.records.record;
    // isOwnMotion is the looser test: it lets figure mode pass. There the name and the buttons for
    // active layers can stay usable, while load, save and retargeting are disabled.
    const bool hasNoMode = HasNoMode(rig), isOwnMotion = !rig.modes.motionFlowMode && !rig.modes.mixerMode;

    ShowText(page, layers_page::LayerNumber, std::to_string(record.layerNumber).c_str());
    ShowText(page, layers_page::LayerName, record.layerName);
    EnableControl(page, layers_page::LayerName, isOwnMotion);
    ShowCheck(page, layers_page::IsActive, record.layerActive != 0);
    EnableControl(page, layers_page::IsActive, IsLayerActionEnabled(rig, rig_actions::LayerActive));
    ShowCheck(page, layers_page::KeyHighlight, layerDisplay.keyHighlight != 0);
    ShowSpinner(page, layers_page::VisibleBefore, layerDisplay.visibleBefore);
    ShowSpinner(page, layers_page::VisibleAfter, layerDisplay.visibleAfter);

    for (const auto& entry : LIMBS) {
        ShowLimbRetargeted(entry.limb, rig.GetLimbRetargetState(entry.limb));
        EnableToolbarButton(page, layers_page::LimbToolbar, entry.button,
                            IsLayerActionEnabled(rig, entry.action));
    }
    ShowCheck(page, layers_page::KeysOnly, rig.retarget.retargetOption != 0);
    ShowText(page, layers_page::ReferenceName,
             rig.retarget.retargetMaster ? rig.retarget.retargetMaster->GetRootName() : "");
    ShowCheck(page, layers_page::FromLayerBelow, rig.retarget.retargetMode == RetargetToLayerBelow);
    ShowCheck(page, layers_page::FromReference, rig.retarget.retargetMode == RetargetToReference);
    // Can't be chosen while the rig has no reference.
    EnableControl(page, layers_page::FromReference, rig.retarget.retargetMaster != nullptr);
    EnableControl(page, layers_page::RetargetNow, hasNoMode);
    // Back to 0, as the next RetargetProgress starts from what the bar shows.
    SendMessage(GetDlgItem(page, layers_page::Progress), PBM_SETPOS, 0, 0);

    const struct {
        int button, action;
    } buttons[] = {{layers_page::InsertLayer, rig_actions::InsertLayer},
                   {layers_page::DeleteLayer, rig_actions::DeleteLayer},
                   {layers_page::CollapseLayer, rig_actions::CollapseLayer},
                   {layers_page::ResetPosture, rig_actions::ResetLayerPosture}};
    for (const auto& [button, action] : buttons)
        EnableToolbarButton(page, layers_page::LayerToolbar, button, IsLayerActionEnabled(rig, action));
    for (int button : {layers_page::OnlyThisActive, layers_page::AllActive})
        EnableToolbarButton(page, layers_page::LayerToolbar, button, isOwnMotion && HasOtherLayers(record));
    EnableToolbarButton(page, layers_page::StepToolbar, layers_page::NextLayer,
                        IsLayerActionEnabled(rig, rig_actions::NextLayer));
    EnableToolbarButton(page, layers_page::StepToolbar, layers_page::PreviousLayer,
                        IsLayerActionEnabled(rig, rig_actions::PreviousLayer));
    for (int button : {layers_page::LoadLayer, layers_page::SaveLayer})
        EnableToolbarButton(page, layers_page::FileToolbar, button, hasNoMode);
}

// Limb buttons are looked up first, as they have no case in the switch. Cases that break have just
// stored a setting or ended a pick; those that return hand over to a command or have told the
// views themselves where needed.
void LayersRolloutCommand(KavMaster& rig, int control) {
    if (!rig.records.record) return;
    for (const auto& entry : LIMBS)
        if (entry.button == control) return ToggleLimbRetarget(rig, entry.limb);
    switch (control) {
        case layers_page::KeysOnly:
            // Read from the box as it stands after the click, whereas KeyHighlight turns over its
            // stored value.
            rig.retarget.retargetOption = IsDlgButtonChecked(Page(), layers_page::KeysOnly) != 0;
            break;
        case layers_page::IsActive: return ToggleLayerActive(rig);
        case layers_page::KeyHighlight:
            layerDisplay.keyHighlight = !layerDisplay.keyHighlight;
            return ShowLayerDisplay(rig);
        case layers_page::PickReference:
            // The button has changed already when its command arrives: checked now means start a
            // pick, unchecked means give it up.
            if (IsToolbarChecked(PageLayers, layers_page::PickReference, layers_page::PickReference))
                return StartReferencePick(rig);
            EndNodePick();
            break;
        case layers_page::FromLayerBelow:
        case layers_page::FromReference:
            // The two boxes exclude each other. Both are set here, so a click on the one that is
            // on leaves it on.
            rig.retarget.retargetMode =
                control == layers_page::FromReference ? RetargetToReference : RetargetToLayerBelow;
            ShowCheck(PageLayers, layers_page::FromLayerBelow, control == layers_page::FromLayerBelow);
            ShowCheck(PageLayers, layers_page::FromReference, control == layers_page::FromReference);
            break;
        case layers_page::RetargetNow: {
            theHold.Begin();
            const bool isDone = Retarget(rig);
            // Accepted whether or not anything was retargeted, since Begin needs its counterpart.
            // The views are told only if something was.
            AcceptUndo(text::RetargetUndo);
            if (!isDone) return TellOnPromptLine(text::NothingToRetarget);  // the shown pose stays
            TellLayersChanged(rig);
            return;
        }
        case layers_page::LoadLayer: return LoadLayerFileDlg(rig, rig.records.record->layerNumber);
        case layers_page::SaveLayer: return SaveLayerFileDlg(rig, rig.records.record->layerNumber);
        case layers_page::NextLayer: return GoToNextLayer(rig);
        case layers_page::PreviousLayer: return GoToPreviousLayer(rig);
        case layers_page::InsertLayer: return InsertLayer(rig);
        case layers_page::DeleteLayer: return kavel::DeleteLayer(rig);
        case layers_page::OnlyThisActive: return ActivateOnlyCurrentLayer(rig);
        case layers_page::AllActive: return ActivateAllLayers(rig);
        case layers_page::CollapseLayer: return CollapseLayer(rig);
        case layers_page::ResetPosture: return rig.SetSnapKey(0, nullptr);  // of the selected parts
        default: break;
    }
}

LRESULT LayersRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    // Handled before a rig is looked up for the page, as OpenMotionPage supplies it here. Toolbars
    // are filled before UpdateLayersRollout, which checks and enables their buttons. The 1 lets
    // Windows set the keyboard focus.
    if (message == WM_INITDIALOG) {
        KavMaster& master = OpenMotionPage(PageLayers, page);
        Initialise(page);
        UpdateLayersRollout(master);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageLayers, page, message, wParam, lParam);
    if (!master) return 0;
    switch (message) {
        case WM_COMMAND:
            // The name field also sends commands, for instance while its text changes; the name is
            // taken only at EDIT_RETURN.
            if (LOWORD(wParam) != layers_page::LayerName) LayersRolloutCommand(*master, LOWORD(wParam));
            break;
        case EDIT_RETURN:
            if (LOWORD(wParam) == layers_page::LayerName) TakeName(*master, page);
            break;
        default:
            if (IsSpinnerMessage(message)) OnSpinner(*master, page, message, wParam);
            break;
    }
    return 0;
}

}  // namespace kavel
