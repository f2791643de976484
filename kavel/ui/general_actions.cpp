// Keys, menus and toolbars run these commands on the rig of the selection, by way of the buttons' own
// operations.
#include "kavel/ui/general_actions.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/copying.h"
#include "kavel/copypaste/layers_page.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/copypaste/resources.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_buttons.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/display_settings.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/chain_twist.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/keytools/key_availability.h"
#include "kavel/keytools/pages/key_info_page.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/modes/mode_rules.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/main_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/move_all_collapse.h"
#include "kavel/ui/pivot_floater.h"
#include "kavel/ui/pivot_selection.h"
#include "kavel/ui/playback.h"
#include "kavel/ui/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/resources.h"

namespace kavel {
namespace {

using namespace main_page;

using Command = void (*)(KavMaster& master, int id);
using Question = bool (*)(KavMaster& master, int id);

// A row of ACTIONS, filled by position, so a row with a check but no enabling test has to write
// nullptr between them. Each function receives the action id, which lets one function such as
// IsModeActionEnabled or IsTrackChosen answer for several rows.
struct GeneralAction {
    int id, text;
    Command run;
    Question isEnabled = nullptr;  // null: always
    Question isChecked = nullptr;  // null: never
    bool needsOwnMotion = false;   // refused while motion flow drives the rig
};

// Presses a button of the main page without the page. The button is a template argument because a
// plain function pointer can carry no data of its own. MainRolloutCommand reads a notification
// from the upper 16 bits of the command; a bare button id leaves them 0, which counts as an
// ordinary press.
template <int Button>
void PressMain(KavMaster& master, int) {
    MainRolloutCommand(master, Button);
}

template <int Control>
void PressLayers(KavMaster& master, int) {
    LayersRolloutCommand(master, Control);
}

// Mode is a bit mask; the bits left by the test turn into true when at least one is set.
template <int Mode>
bool IsOn(KavMaster& master, int) {
    return master.GetActiveModes() & Mode;
}

// Goes to the master directly and not through PressMain: the main page has a single in-place
// button for three kinds, so pressing it could not say which axis is meant.
template <int Mode>
void SwitchMode(KavMaster& master, int) {
    master.GetActiveModes() & Mode ? master.ExitMode(Mode, 1) : master.EnterMode(Mode, 1);
}

// Display is made of two bits, as the table shows: 1 for objects, 2 for bones, and 3 for both. The
// value has to be stored before the calls that follow, which bring the objects, the buttons and
// the rest of the program in line with it.
template <int Display>
void ShowBody(KavMaster& master, int) {
    master.display.boneDisplay = Display;
    ApplyBoneObjectDisplay(master);
    RefreshDisplayButtons(master);
    TellCentreOfMassChanged(master);
}

template <int Track>
void ToggleTrack(KavMaster& master, int) {
    ToggleCOMTrack(master, Track);
}

template <int Button>
void PressTwist(KavMaster& master, int) {
    ChainTwistCommand(master, Button);
}

template <int Kind>
void SetIKKey(KavMaster& master, int) {
    KeySelectionAs(master, Kind);
}

template <int Limb>
bool IsRetargeted(KavMaster& master, int) {
    return master.GetLimbRetargetState(Limb);
}

// The mask is read once and handed over whole, so all active modes end in one ExitMode call, and
// the hold makes that one undo step. With no mode on, ExitMode is not called.
void LeaveAllModes(KavMaster& master, int) {
    theHold.Begin();
    if (const int modes = master.GetActiveModes()) master.ExitMode(modes, 1);
    AcceptUndo(text::LeaveAllModes);
}

void SwitchTrajectories(KavMaster& master, int) {
    ShowTrajectories(master, !displayOptions.trajectoriesShown);
}

// The flag belongs to no single rig, so switching it changes nothing in the master; the rig has to
// be told separately.
void SwitchNonUniformScale(KavMaster& master, int) {
    removeNonUniformScale = !removeNonUniformScale;
    TellCentreOfMassChanged(master);
}

// Looks for faults in the motion, which may also delete keys. Undo is therefore saved before the
// check, and the number of keys before and after decides whether there is anything to undo: 40
// then 38 keeps a step for the deletion, 40 then 40 cancels it. The fault result is separate from
// that count and only chooses the message.
void CheckMotion(KavMaster& master, int) {
    constexpr int WHAT = 4;
    if (!master.records.record) return;
    theHold.Begin();
    SaveUndo(master, 0);
    const int keys = CountKeys(*master.records.record);
    const bool hasFaults = CheckFootstepsAndKeys(master, WHAT, 1) != 0;
    // The hold is closed on both branches before a message can appear, so it does not stay open
    // while the user reads.
    if (CountKeys(*master.records.record) == keys)
        theHold.Cancel();
    else
        AcceptUndo(text::DeleteKeyUndo);
    if (hasFaults) {
        ShowResourceMessage(text::MotionHasFaults, 1);
        return;
    }
    TellOnPromptLine(text::MotionHasNoFaults);
    NotifyAllControllersChanged(master);
}

void ShowWholeMotion(KavMaster& master, int) {
    Interval range;
    master.GetCurrentRange(range);
    // A range that starts and ends at the same time has no length to show, so the host's range is
    // left as it was.
    if (range.Start() != range.End()) GetCOREInterface()->SetAnimRange(range);
}

// One command both starts and ends the choosing of a pivot. The key info page is refreshed
// afterwards in either case, because its state depends on whether choosing is active.
void SwitchPivotSelection(KavMaster& master, int) {
    if (IsPivotSelectionActive())
        EndPivotSelection();
    else
        StartPivotSelection(master);
    RefreshKeyInfoUI(master);
}

// Button tells the footprint control which edges to select. The cast relies on the Footprints part
// being driven by a FootprintControl; a null controller stays null through the cast and the
// command then does nothing.
template <int Button>
void SelectFootstepEdges(KavMaster& master, int) {
    auto* control = static_cast<FootprintControl*>(GetNodeControl(master, part::Footprints, 0));
    if (control) control->SetFootstepEditFlags(Button);
}

void ResetLimbKeys(KavMaster& master, int) {
    master.ResetAllLimbKeys();
    // Tested after the call, as no result of ResetAllLimbKeys is used here; the mode shows that
    // nothing was reset, so success must not be announced.
    if (master.GetActiveModes() & ModeFigure) return;  // the user was told why not
    TellOnPromptLine(text::LimbKeysReset);
}

void CollapseMoveAll(KavMaster& master, int) {
    // The prompt appears only when the collapse reports success.
    if (master.CollapseMoveAllMode(1)) TellOnPromptLine(text::PlacementWentIntoKeys);
}

// A rig that is not free-form passes at once. A free-form one passes only when its record lies on
// top of another layer; on its own it gives false, which greys out both footstep display commands.
bool HasFootstepsToShow(KavMaster& master, int) {
    return master.records.record && (!master.records.record->freeForm || master.records.record->layerBelow);
}

bool IsPanelOpen(KavMaster&, int) {
    return GetMotionPanel().panelInterface != nullptr;
}

// Keying needs an open motion panel as well as the rules for the single action. The panel is
// tested first, so IsKeyActionEnabled is not asked while it is closed.
bool MayKey(KavMaster& master, int id) {
    return GetMotionPanel().panelInterface && IsKeyActionEnabled(master, id);
}

bool MayUseTool(KavMaster& master, int id) {
    return IsKeyToolActionEnabled(master, id);
}

bool MayUseLayers(KavMaster& master, int id) {
    return IsLayerActionEnabled(master, id);
}

bool MayCopyOrPaste(KavMaster& master, int id) {
    return IsCopyPasteActionEnabled(master, id);
}

bool IsTrackChosen(KavMaster& master, int id) {
    return IsCOMTrackActionChecked(master, id) != 0;
}

// Everything a command needs stands in its row, and FindAction, GeneralTable and KavActionCB all
// work from it. To add a command, add a row with an id not used yet, since a search stops at the
// first match. Lambdas here must capture nothing, or they would not convert to the function
// pointers of GeneralAction. Row order does not affect the search, only the order in which the
// host receives the descriptions.
constexpr GeneralAction ACTIONS[] = {
    {rig_actions::FigureMode, text::FigureModeAction, PressMain<FigureMode>, IsModeActionEnabled,
     IsOn<ModeFigure>},
    {rig_actions::FootstepMode, text::FootstepMode, PressMain<FootstepMode>, IsModeActionEnabled,
     IsOn<ModeFootstep>},
    {rig_actions::LeaveAllModes, text::LeaveAllModes, LeaveAllModes,
     [](KavMaster& master, int) { return master.GetActiveModes() != 0; }},
    {rig_actions::MotionFlowMode, text::MotionFlowMode, PressMain<MotionFlowMode>, IsModeActionEnabled,
     IsOn<ModeMotionFlow>},
    {rig_actions::BufferMode, text::BufferModeAction, PressMain<BufferMode>, IsModeActionEnabled,
     IsOn<ModeBuffer>},
    {rig_actions::RubberBand, text::RubberBandAction, PressMain<RubberBand>, IsModeActionEnabled,
     IsOn<ModeRubberBand>},
    {rig_actions::ScaleStrides, text::ScaleStrides, PressMain<ScaleStrides>, nullptr, IsOn<ModeScaleStride>},
    {rig_actions::InPlace, text::InPlace, SwitchMode<ModeInPlace>, IsModeActionEnabled, IsOn<ModeInPlace>},
    {rig_actions::InPlaceX, text::InPlaceX, SwitchMode<ModeInPlaceX>, IsModeActionEnabled,
     IsOn<ModeInPlaceX>},
    {rig_actions::InPlaceY, text::InPlaceY, SwitchMode<ModeInPlaceY>, IsModeActionEnabled,
     IsOn<ModeInPlaceY>},
    {rig_actions::MixerMode, text::MixerMode, PressMain<MixerMode>, IsModeActionEnabled, IsOn<ModeMixer>},
    {rig_actions::MoveAllMode, text::MoveAllMode, PressMain<MoveAllMode>, nullptr, IsOn<ModeMoveAll>},
    {rig_actions::LoadFile, text::LoadFileAction, PressMain<LoadFile>, IsModeActionEnabled},
    {rig_actions::SaveFile, text::SaveFileAction, PressMain<SaveFile>, IsModeActionEnabled},

    {rig_actions::Bones, text::BonesAction, ShowBody<2>},
    {rig_actions::Objects, text::ObjectsAction, ShowBody<1>},
    {rig_actions::BonesAndObjects, text::BonesAndObjectsAction, ShowBody<3>},
    {rig_actions::ShowFootsteps, text::ShowFootsteps,
     [](KavMaster& master, int) { SetDisplayFootsteps(master, !master.display.showFootsteps); },
     HasFootstepsToShow, [](KavMaster& master, int) { return master.display.showFootsteps != 0; }},
    {rig_actions::ShowFootstepNumbers, text::ShowFootstepNumbers,
     [](KavMaster& master, int) { SetDisplayFootstepNumbers(master, !AreFootstepNumbersShown(master)); },
     HasFootstepsToShow, [](KavMaster& master, int) { return AreFootstepNumbersShown(master); }},
    {rig_actions::Trajectories, text::TrajectoriesAction, SwitchTrajectories, nullptr,
     [](KavMaster&, int) { return displayOptions.trajectoriesShown != 0; }},
    {rig_actions::RemoveUnevenScale, text::RemoveUnevenScale, SwitchNonUniformScale, nullptr,
     [](KavMaster&, int) { return removeNonUniformScale; }},
    {rig_actions::ShowKeysInTrackBar, text::ShowKeysInTrackBar,
     [](KavMaster& master, int) { master.SetShowKavelInTrackBar(!master.GetShowKavelInTrackBar()); }, nullptr,
     [](KavMaster& master, int) { return master.GetShowKavelInTrackBar(); }},

    {rig_actions::HorizontalTrack, text::HorizontalTrack, ToggleTrack<COMHorizontal>, nullptr, IsTrackChosen},
    {rig_actions::TurnTrack, text::TurnTrack, ToggleTrack<COMTurn>, nullptr, IsTrackChosen},
    {rig_actions::VerticalTrack, text::VerticalTrack, ToggleTrack<COMVertical>, nullptr, IsTrackChosen},
    {rig_actions::SymmetricalParts, text::SymmetricalPartsAction,
     [](KavMaster& master, int) { SelectSymmetricalParts(master); }},
    {rig_actions::OppositeParts, text::OppositePartsAction,
     [](KavMaster& master, int) { SelectOppositeParts(master); }},
    {rig_actions::CombineTracks, text::CombineTracksAction,
     [](KavMaster& master, int) { master.SetLockCom(!comTrackSelection.lock); }, nullptr, IsTrackChosen},
    {rig_actions::BendLinks, text::BendLinks, PressTwist<chains_page::BendLinks>, nullptr,
     IsOn<ModeBendLinks>},
    {rig_actions::TwistLinks, text::TwistLinksAction, PressTwist<chains_page::TwistLinks>, nullptr,
     IsOn<ModeTwistLinks>},
    {rig_actions::TwistSingleLinks, text::TwistSingleLinks, PressTwist<chains_page::TwistSingleLinks>,
     nullptr, IsOn<ModeTwistIndividual>},
    {rig_actions::SmoothTwist, text::SmoothTwistAction, PressTwist<chains_page::SmoothTwist>, nullptr,
     IsOn<ModeSmoothTwist>},
    {rig_actions::ZeroTwist, text::ZeroTwistAction, PressTwist<chains_page::ZeroTwist>},
    {rig_actions::ZeroAll, text::ZeroAllAction, PressTwist<chains_page::ZeroAll>},

    {rig_actions::SetKey, text::SetKey,
     [](KavMaster& master, int) { SetPartKeyNow(master, {.withUndo = true}); }, MayKey, nullptr, true},
    {rig_actions::SetPlantedKey, text::SetPlantedKey, SetIKKey<PlantedKey>, MayKey},
    {rig_actions::SetFreeKey, text::SetFreeKey, SetIKKey<FreeKey>, MayKey},
    {rig_actions::SetSlidingKey, text::SetSlidingKey, SetIKKey<SlidingKey>, MayKey},
    {rig_actions::Pivots, text::PivotsAction, [](KavMaster& master, int) { PivotFloater::OpenFor(master); },
     IsPanelOpen},
    {rig_actions::ChoosePivot, text::ChoosePivot, SwitchPivotSelection, MayKey,
     [](KavMaster&, int) { return IsPivotSelectionActive(); }, true},
    {rig_actions::SelectStartOfFootsteps, text::SelectStartOfFootsteps,
     SelectFootstepEdges<footstep_track_dialog::StartEdges>, nullptr, nullptr, true},
    {rig_actions::SelectWholeFootsteps, text::SelectWholeFootsteps,
     SelectFootstepEdges<footstep_track_dialog::WholeFootsteps>, nullptr, nullptr, true},
    {rig_actions::SelectEndOfFootsteps, text::SelectEndOfFootsteps,
     SelectFootstepEdges<footstep_track_dialog::EndEdges>, nullptr, nullptr, true},
    {rig_actions::Copy, text::Copy,
     [](KavMaster& master, int) { CopyIntoActiveCollection(master, GetCopyCollections().currentCopyType); },
     MayCopyOrPaste, nullptr, true},
    {rig_actions::Paste, text::Paste, [](KavMaster& master, int) { PasteCurrentCopy(master, false); },
     MayCopyOrPaste, nullptr, true},
    {rig_actions::PasteOpposite, text::PasteOpposite,
     [](KavMaster& master, int) { PasteCurrentCopy(master, true); }, MayCopyOrPaste, nullptr, true},
    {rig_actions::PasteOntoXtras, text::PasteOntoXtras,
     [](KavMaster& master, int) { PasteCurrentCopyToSelectedXtras(master); }, MayCopyOrPaste, nullptr, true},
    {rig_actions::CheckMotion, text::CheckMotion, CheckMotion},
    {rig_actions::PlayInRealTime, text::PlayInRealTime, PressMain<Play>, nullptr,
     [](KavMaster&, int) { return IsRealTimePlaybackRunning(); }},
    {rig_actions::ShowWholeMotion, text::ShowWholeMotion, ShowWholeMotion},
    {rig_actions::ResetLimbKeys, text::ResetLimbKeys, ResetLimbKeys, nullptr, nullptr, true},
    {rig_actions::CollapseMoveAll, text::CollapseMoveAll, CollapseMoveAll,
     [](KavMaster& master, int) { return CanCollapseMoveAll(master); }, nullptr, true},

    {rig_actions::ExtraTracks, text::ExtraTracksButton,
     [](KavMaster& master, int) { master.SetEnableSubAnims(!master.GetEnableSubAnims()); }, MayUseTool,
     [](KavMaster& master, int) { return master.GetEnableSubAnims(); }},
    {rig_actions::EditExtraTracks, text::EditExtraTracks,
     [](KavMaster& master, int) { master.SetManipSubAnims(!master.GetManipSubAnims()); },
     [](KavMaster& master, int id) { return IsPanelOpen(master, id) && MayUseTool(master, id); },
     [](KavMaster& master, int) { return master.GetManipSubAnims(); }},
    {rig_actions::SetMultipleKeys, text::SetMultipleKeys,
     [](KavMaster& master, int) { master.DoSetMultipleKeysDlg(); }, MayUseTool},
    {rig_actions::Mirror, text::Mirror, [](KavMaster& master, int) { master.Mirror(); }, MayUseTool},
    {rig_actions::MirrorInPlace, text::MirrorInPlace, [](KavMaster& master, int) { master.MirrorInPlace(); },
     MayUseTool},
    {rig_actions::ClearSelected, text::ClearSelectedAnimation,
     [](KavMaster& master, int) { master.ClearSelectedAnimation(); }, MayUseTool},
    {rig_actions::ClearAll, text::ClearAllAnimation,
     [](KavMaster& master, int) { master.ClearAllAnimation(); }, MayUseTool},

    {rig_actions::InsertLayer, text::InsertLayer, PressLayers<layers_page::InsertLayer>, MayUseLayers},
    {rig_actions::DeleteLayer, text::DeleteLayer, PressLayers<layers_page::DeleteLayer>, MayUseLayers},
    {rig_actions::ResetLayerPosture, text::ResetLayerPosture, PressLayers<layers_page::ResetPosture>,
     MayUseLayers},
    {rig_actions::CollapseLayer, text::CollapseLayer, PressLayers<layers_page::CollapseLayer>, MayUseLayers},
    {rig_actions::NextLayer, text::NextLayerAction, PressLayers<layers_page::NextLayer>, MayUseLayers},
    {rig_actions::PreviousLayer, text::PreviousLayerAction, PressLayers<layers_page::PreviousLayer>,
     MayUseLayers},
    {rig_actions::LayerActive, text::LayerActive, PressLayers<layers_page::IsActive>, MayUseLayers,
     [](KavMaster& master, int) { return master.records.record && master.records.record->layerActive; }},
    {rig_actions::RetargetRightArm, text::RetargetRightArmAction, PressLayers<layers_page::RightArm>,
     MayUseLayers, IsRetargeted<part::RightArm>},
    {rig_actions::RetargetLeftArm, text::RetargetLeftArmAction, PressLayers<layers_page::LeftArm>,
     MayUseLayers, IsRetargeted<part::LeftArm>},
    {rig_actions::RetargetRightLeg, text::RetargetRightLegAction, PressLayers<layers_page::RightLeg>,
     MayUseLayers, IsRetargeted<part::RightLeg>},
    {rig_actions::RetargetLeftLeg, text::RetargetLeftLegAction, PressLayers<layers_page::LeftLeg>,
     MayUseLayers, IsRetargeted<part::LeftLeg>},
    {rig_actions::Retarget, text::RetargetAction, PressLayers<layers_page::RetargetNow>, MayUseLayers},
    {rig_actions::LoadLayer, text::LoadLayer, PressLayers<layers_page::LoadLayer>, MayUseLayers},
    {rig_actions::SaveLayer, text::SaveLayer, PressLayers<layers_page::SaveLayer>, MayUseLayers}};

// A linear search by id. The end of the table becomes null, so callers have to test the result
// before using it.
const GeneralAction* FindAction(int id) {
    const GeneralAction* found = std::ranges::find(ACTIONS, id, &GeneralAction::id);
    return found == std::end(ACTIONS) ? nullptr : found;
}

// Answers the host's questions about how each command looks. The selected rig is looked up anew
// for every question, so menus and toolbars follow the selection without being told of a change.
class GeneralTable : public ActionTable {
  public:
    using ActionTable::ActionTable;
    bool IsItemVisible(int) override { return GetSelectedMaster() != nullptr; }
    // Unlike IsEnabled, this does not test the record. An isChecked function can thus be called
    // for a rig without one and has to cope by itself, as the LayerActive row does.
    bool IsChecked(int id) override {
        KavMaster* master = GetSelectedMaster();
        const GeneralAction* action = FindAction(id);
        return master && action && action->isChecked && action->isChecked(*master, id);
    }
    // The record is tested before the row's own question, so an isEnabled function may rely on
    // having one. needsOwnMotion is not considered here: such a command can look enabled while
    // motion flow drives the rig, and ExecuteAction then refuses it.
    bool IsEnabled(int id) override {
        KavMaster* master = GetSelectedMaster();
        const GeneralAction* action = FindAction(id);
        return master && master->records.record && action &&
               (!action->isEnabled || action->isEnabled(*master, id));
    }
};

}  // namespace

// Builds the table on the first call and returns the same one afterwards. The static initialiser
// runs once; the registration of the context below it runs on every call. The context id is the
// table id plus one, 0x39F804F7, so changing the table id moves both.
ActionTable* GeneralActionTable() {
    constexpr uint32_t CONTEXT = GENERAL_ACTION_TABLE + 1;
    static ActionTable* const table = [] {
        std::vector<ActionDescription> descriptions;
        // Each action's text is given twice, so its description and its menu entry read the same.
        for (const GeneralAction& action : ACTIONS)
            descriptions.push_back({action.id, action.text, action.text, text::Title});
        return new GeneralTable(GENERAL_ACTION_TABLE, CONTEXT, LoadResourceCStr(text::Title).Data(),
                                LoadAccelerators(resourceLibrary, rig_actions::Keys),
                                int(descriptions.size()), descriptions.data(), resourceLibrary);
    }();
    GetCOREInterface()->Actions()->RegisterContext(CONTEXT, table->Name());
    return table;
}

// Returns 1 when the command ran and 0 when it was refused. The enabling test of the row is not
// repeated here, so a run function can count on a rig with a record and, where needsOwnMotion is
// set, on motion flow not driving it; whatever else it needs it must test itself, as CheckMotion
// and ShowWholeMotion do.
int KavActionCB::ExecuteAction(int id) {
    // Stored before the tests, so it becomes null when no rig is selected.
    master = GetSelectedMaster();
    const GeneralAction* action = FindAction(id);
    if (!master || !master->records.record || !action) return 0;
    if (action->needsOwnMotion && IsDrivenByMotionFlow(*master)) return 0;
    action->run(*master, id);
    // Done once for all commands, so the functions in the table need not redraw.
    RedrawNow();
    return 1;
}

}  // namespace kavel
