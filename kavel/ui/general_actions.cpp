// Keys, menus and toolbars run these commands on the rig of the selection, by way of the buttons' own
// operations.
#include "kavel/ui/general_actions.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/copying.h"
#include "kavel/copypaste/layers_page.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_buttons.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/display_settings.h"
#include "kavel/figure/motion_panel.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/keytools/chain_twist.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/keytools/key_availability.h"
#include "kavel/keytools/key_info_page.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/main_page.h"
#include "kavel/ui/mode_rules.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/mode_switches.h"
#include "kavel/ui/move_all_collapse.h"
#include "kavel/ui/pivot_floater.h"
#include "kavel/ui/pivot_selection.h"
#include "kavel/ui/playback.h"
#include "platform/host/base/cstr.h"
#include "platform/windows/resources.h"

namespace kavel {
namespace {

using Command = void (*)(KavMaster& master, int id);
using Question = bool (*)(KavMaster& master, int id);

struct GeneralAction {
    int id, text;
    Command run;
    Question isEnabled = nullptr;  // null: always
    Question isChecked = nullptr;  // null: never
    bool needsOwnMotion = false;   // refused while motion flow drives the rig
};

template <int Button>
void PressMain(KavMaster& master, int) {
    MainRolloutCommand(master, Button);
}

template <int Control>
void PressLayers(KavMaster& master, int) {
    LayersRolloutCommand(master, Control);
}

template <int Mode>
bool IsOn(KavMaster& master, int) {
    return master.GetActiveModes() & Mode;
}

template <int Mode>
void SwitchMode(KavMaster& master, int) {
    master.GetActiveModes() & Mode ? master.ExitMode(Mode, 1) : master.EnterMode(Mode, 1);
}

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

void LeaveAllModes(KavMaster& master, int) {
    if (const int modes = master.GetActiveModes()) master.ExitMode(modes, 1);
}

void SwitchTrajectories(KavMaster& master, int) {
    displayOptions.trajectoriesShown = !displayOptions.trajectoriesShown;
    RefreshKeyInfoUI(master);
    RefreshAllKeyInfo(master);
    RefreshDisplayButtons(master);
    TellCentreOfMassChanged(master);
}

void SwitchNonUniformScale(KavMaster& master, int) {
    removeNonUniformScale = !removeNonUniformScale;
    TellCentreOfMassChanged(master);
    RedrawNow();
}

void CheckMotion(KavMaster& master, int) {
    constexpr int WHAT = 4, NO_MOTION = 393;
    if (!master.records.record || CheckFootstepsAndKeys(master, WHAT, 1)) {
        ShowResourceMessage(NO_MOTION, 1);
        return;
    }
    NotifyAllControllersChanged(master);
    RedrawNow();
}

void ShowWholeMotion(KavMaster& master, int) {
    Interval range;
    master.GetCurrentRange(range);
    if (range.Start() != range.End()) GetCOREInterface()->SetAnimRange(range);
}

void SwitchPivotSelection(KavMaster& master, int) {
    if (IsPivotSelectionActive())
        EndPivotSelection();
    else
        StartPivotSelection(master);
    RefreshKeyInfoUI(master);
}

template <int Button>
void SelectFootstepEdges(KavMaster& master, int) {
    auto* control = static_cast<FootprintControl*>(GetNodeControl(master, part::Footprints, 0));
    if (control) control->SetFootstepEditFlags(Button);
}

void ResetLimbKeys(KavMaster& master, int) {
    constexpr int DONE = 177, MILLISECONDS = 2000;
    master.ResetAllLimbKeys();
    GetCOREInterface()->ShowPrompt(LoadResourceCStr(DONE).Data(), MILLISECONDS);
}

void CollapseMoveAll(KavMaster& master, int) {
    constexpr int DONE = 178, MILLISECONDS = 2000;
    if (master.CollapseMoveAllMode(1))
        GetCOREInterface()->ShowPrompt(LoadResourceCStr(DONE).Data(), MILLISECONDS);
}

bool HasFootstepsToShow(KavMaster& master, int) {
    return master.records.record && (!master.records.record->freeForm || master.records.record->layerBelow);
}

bool IsPanelOpen(KavMaster&, int) {
    return GetMotionPanel().panelInterface != nullptr;
}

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

constexpr GeneralAction ACTIONS[] = {
    {40144, 472, PressMain<1079>, IsModeActionEnabled, IsOn<ModeFigure>},
    {40145, 473, PressMain<2027>, IsModeActionEnabled, IsOn<ModeFootstep>},
    {40161, 614, LeaveAllModes, [](KavMaster& master, int) { return master.GetActiveModes() != 0; }},
    {40146, 335, PressMain<2075>, IsModeActionEnabled, IsOn<ModeMotionFlow>},
    {40147, 474, PressMain<1081>, IsModeActionEnabled, IsOn<ModeBuffer>},
    {40149, 476, PressMain<2057>, IsModeActionEnabled, IsOn<ModeRubberBand>},
    {40150, 29, PressMain<1080>, nullptr, IsOn<ModeScaleStride>},
    {40151, 338, SwitchMode<ModeInPlace>, IsModeActionEnabled, IsOn<ModeInPlace>},
    {40152, 339, SwitchMode<ModeInPlaceX>, IsModeActionEnabled, IsOn<ModeInPlaceX>},
    {40153, 340, SwitchMode<ModeInPlaceY>, IsModeActionEnabled, IsOn<ModeInPlaceY>},
    {40154, 40154, PressMain<2153>, IsModeActionEnabled, IsOn<ModeMixer>},
    {40155, 40314, PressMain<2171>, nullptr, IsOn<ModeMoveAll>},
    {40163, 478, PressMain<2014>, IsModeActionEnabled},
    {40164, 479, PressMain<2015>, IsModeActionEnabled},

    {40156, 610, ShowBody<2>},
    {40157, 611, ShowBody<1>},
    {40187, 591, ShowBody<3>},
    {40158, 612, [](KavMaster& master, int) { SetDisplayFootsteps(master, !master.display.showFootsteps); },
     HasFootstepsToShow, [](KavMaster& master, int) { return master.display.showFootsteps != 0; }},
    {40159, 477,
     [](KavMaster& master, int) { SetDisplayFootstepNumbers(master, !master.display.showFootstepNumbers); },
     HasFootstepsToShow, [](KavMaster& master, int) { return master.display.showFootstepNumbers != 0; }},
    {40160, 613, SwitchTrajectories, nullptr,
     [](KavMaster&, int) { return displayOptions.trajectoriesShown != 0; }},
    {40016, 465, SwitchNonUniformScale, nullptr, [](KavMaster&, int) { return removeNonUniformScale; }},
    {40135, 233,
     [](KavMaster& master, int) { master.SetShowKavelInTrackBar(!master.GetShowKavelInTrackBar()); }, nullptr,
     [](KavMaster& master, int) { return master.GetShowKavelInTrackBar(); }},

    {40019, 609, ToggleTrack<COMHorizontal>, nullptr, IsTrackChosen},
    {40021, 616, ToggleTrack<COMTurn>, nullptr, IsTrackChosen},
    {40020, 615, ToggleTrack<COMVertical>, nullptr, IsTrackChosen},
    {40188, 597, [](KavMaster& master, int) { SelectSymmetricalParts(master); }},
    {40189, 598, [](KavMaster& master, int) { SelectOppositeParts(master); }},
    {40185, 617, [](KavMaster& master, int) { master.SetLockCom(!comTrackSelection.lock); }, nullptr,
     IsTrackChosen},
    {40148, 605, PressTwist<2190>, nullptr, IsOn<ModeBendLinks>},
    {40179, 608, PressTwist<2191>, nullptr, IsOn<ModeTwistLinks>},
    {40181, 607, PressTwist<2192>, nullptr, IsOn<ModeTwistIndividual>},
    {40180, 606, PressTwist<2193>, nullptr, IsOn<ModeSmoothTwist>},
    {40190, 604, PressTwist<2194>},
    {40191, 603, PressTwist<2195>},

    {40015, 35, [](KavMaster& master, int) { SetPartKeyNow(master, false, true, true, -1, -1); }, MayKey,
     nullptr, true},
    {40138, 426, SetIKKey<PlantedKey>, MayKey},
    {40142, 428, SetIKKey<FreeKey>, MayKey},
    {40141, 427, SetIKKey<SlidingKey>, MayKey},
    {40201, 625, [](KavMaster& master, int) { PivotFloater::OpenFor(master); }, IsPanelOpen},
    {40198, 429, SwitchPivotSelection, MayKey, [](KavMaster&, int) { return IsPivotSelectionActive(); },
     true},
    {40008, 124, SelectFootstepEdges<2059>, nullptr, nullptr, true},
    {40009, 125, SelectFootstepEdges<2060>, nullptr, nullptr, true},
    {40010, 126, SelectFootstepEdges<2061>, nullptr, nullptr, true},
    {40005, 463, [](KavMaster& master, int) { CopyIntoActiveCollection(master); }, MayCopyOrPaste, nullptr,
     true},
    {40006, 618, [](KavMaster& master, int) { PasteCurrentCopy(master, false); }, MayCopyOrPaste, nullptr,
     true},
    {40011, 619, [](KavMaster& master, int) { PasteCurrentCopy(master, true); }, MayCopyOrPaste, nullptr,
     true},
    {40203, 643, [](KavMaster& master, int) { PasteCurrentCopyToSelectedXtras(master); }, MayCopyOrPaste,
     nullptr, true},
    {40017, 466, CheckMotion},
    {40007, 20, PressMain<2055>, nullptr, [](KavMaster&, int) { return IsRealTimePlaybackRunning(); }},
    {40012, 599, ShowWholeMotion},
    {40131, 176, ResetLimbKeys, nullptr, nullptr, true},
    {40133, 179, CollapseMoveAll, [](KavMaster& master, int) { return CanCollapseMoveAll(master); }, nullptr,
     true},

    {40165, 40328, [](KavMaster& master, int) { master.SetEnableSubAnims(!master.GetEnableSubAnims()); },
     MayUseTool, [](KavMaster& master, int) { return master.GetEnableSubAnims(); }},
    {40166, 40329, [](KavMaster& master, int) { master.SetManipSubAnims(!master.GetManipSubAnims()); },
     [](KavMaster& master, int id) { return IsPanelOpen(master, id) && MayUseTool(master, id); },
     [](KavMaster& master, int) { return master.GetManipSubAnims(); }},
    {40167, 284, [](KavMaster& master, int) { master.DoSetMultipleKeysDlg(); }, MayUseTool},
    {40168, 343, [](KavMaster& master, int) { master.Mirror(); }, MayUseTool},
    {40208, 654, [](KavMaster& master, int) { master.MirrorInPlace(); }},
    {40169, 40310, [](KavMaster& master, int) { master.ClearSelectedAnimation(); }, MayUseTool},
    {40170, 40311, [](KavMaster& master, int) { master.ClearAllAnimation(); }, MayUseTool},

    {40171, 358, PressLayers<2114>, MayUseLayers},
    {40172, 359, PressLayers<2115>, MayUseLayers},
    {40173, 482, PressLayers<2120>, MayUseLayers},
    {40174, 481, PressLayers<2119>, MayUseLayers},
    {40175, 601, PressLayers<2112>, MayUseLayers},
    {40176, 602, PressLayers<2113>, MayUseLayers},
    {40177, 480, PressLayers<1349>, MayUseLayers,
     [](KavMaster& master, int) { return master.records.record && master.records.record->layerActive; }},
    {40192, 592, PressLayers<1065>, MayUseLayers, IsRetargeted<part::RightArm>},
    {40193, 593, PressLayers<1064>, MayUseLayers, IsRetargeted<part::LeftArm>},
    {40194, 594, PressLayers<1136>, MayUseLayers, IsRetargeted<part::RightLeg>},
    {40195, 595, PressLayers<1135>, MayUseLayers, IsRetargeted<part::LeftLeg>},
    {40197, 596, PressLayers<1559>, MayUseLayers},
    {40205, 644, PressLayers<2014>, MayUseLayers},
    {40206, 645, PressLayers<2015>, MayUseLayers}};

const GeneralAction* FindAction(int id) {
    const GeneralAction* found = std::ranges::find(ACTIONS, id, &GeneralAction::id);
    return found == std::end(ACTIONS) ? nullptr : found;
}

class GeneralTable : public ActionTable {
  public:
    using ActionTable::ActionTable;
    bool IsItemVisible(int) override { return GetSelectedMaster() != nullptr; }
    bool IsChecked(int id) override {
        KavMaster* master = GetSelectedMaster();
        const GeneralAction* action = FindAction(id);
        return master && action && action->isChecked && action->isChecked(*master, id);
    }
    bool IsEnabled(int id) override {
        KavMaster* master = GetSelectedMaster();
        const GeneralAction* action = FindAction(id);
        return master && master->records.record && action &&
               (!action->isEnabled || action->isEnabled(*master, id));
    }
};

}  // namespace

ActionTable* GeneralActionTable() {
    constexpr uint32_t CONTEXT = GENERAL_ACTION_TABLE + 1;
    constexpr int NAME = 12, KEYS = 165;
    static ActionTable* const table = [] {
        std::vector<ActionDescription> descriptions;
        for (const GeneralAction& action : ACTIONS)
            descriptions.push_back({action.id, action.text, action.text, NAME});
        return new GeneralTable(GENERAL_ACTION_TABLE, CONTEXT, LoadResourceCStr(NAME).Data(),
                                LoadAccelerators(resourceLibrary, KEYS), int(descriptions.size()),
                                descriptions.data(), resourceLibrary);
    }();
    GetCOREInterface()->Actions()->RegisterContext(CONTEXT, table->Name());
    return table;
}

int KavActionCB::ExecuteAction(int id) {
    master = GetSelectedMaster();
    const GeneralAction* action = FindAction(id);
    if (!master || !master->records.record || !action) return 0;
    if (action->needsOwnMotion && IsDrivenByMotionFlow(*master)) return 0;
    action->run(*master, id);
    return 1;
}

}  // namespace kavel
