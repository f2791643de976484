/*
 * Holds steps that modes share when they begin and end: switching footstep mode with undo, closing
 * pivots and clip editing, and turning the options for extra tracks off and on. UnwantedBy tells
 * what one rig's modes rule out; SwitchSubAnimsForModes joins the answers of the scene's rigs and
 * notes in modeSwitches what it has to turn on again. It reads the mode flags, so callers set
 * these first. KeptSubAnimOptions saves and restores both the options and those notes.
 */
#include "kavel/plugin/modes/mode_steps.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_pages.h"
#include "kavel/footsteps/footstep_activation.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/ui/pivot_floater.h"
#include "kavel/ui/pivot_selection.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

struct Unwanted {
    bool subAnims = false;
    bool manipulation = false;
};

// Figure mode and motion flow rule out extra tracks and their manipulation; the mixer rules out
// manipulation alone.
Unwanted UnwantedBy(const KavMaster& master) {
    if (!master.life.beingCreated && !master.nodes.partNodes[part::Horizontal][0])
        return {};  // it was deleted
    const SkeletonRecord* record = master.records.record;
    const bool both = (record && record->figureMode) || master.modes.motionFlowMode;
    return {both, both || master.modes.mixerMode};
}

// With an open panel the selection, which comes back too, tells the mode. Scripts have it without a panel.
class FootstepModeRest : public RestoreObj {
  public:
    explicit FootstepModeRest(KavMaster& master) : master(&master), before(master.modes.footstepMode) {}

    void Restore(int) override { Set(before); }
    void Redo() override { Set(!before); }

  private:
    void Set(bool on) {
        // The rig is held weakly and may be gone by the time of an undo; then nothing is set.
        if (auto* rig = static_cast<KavMaster*>(master.Get())) SetFootstepMode(*rig, on);
    }

    WeakReference master;
    bool before;
};

}  // namespace

// The rig stands elsewhere. Where it holds on to others its keys say another pose there; an edited one stays.
void TellInPlaceModeChanged(KavMaster& master) {
    ForgetPoseOfKeys(master);
    TellPosedRigChanged(master, RigChange::Motion);
}

void SetFootstepMode(KavMaster& master, bool on) {
    // Recorded when the value really changes, which is why Redo may simply set the opposite of
    // what was before.
    if (theHold.Holding() && (master.modes.footstepMode != 0) != on)
        theHold.Put(new FootstepModeRest(master));
    master.modes.footstepMode = on;
}

void LeaveFootsteps(KavMaster& master) {
    LeaveFootstepCreation(master);
    Interface* host = GetCOREInterface();
    if (host->SelectionLocked()) host->LockSelection(false);
    host->SetLevel(0);
    SetFootstepMode(master, false);
    FootprintTrack& footsteps = master.records.record->footsteps;
    footsteps.startSelected.ClearAll();
    footsteps.endSelected.ClearAll();
    if (master.footsteps.footstepsChanged) ApplyPendingFootstepChanges(master);
}

void LeaveTalentFigureMode(KavMaster& master) {
    if (master.records.record) master.records.record->talentFigMode = 0;
}

void LeavePivots() {
    EndPivotSelection();
    PivotFloater::Close(true);
}

void EndClipEditing(KavMaster& master) {
    MoFlow& flow = *master.sources.moflow;
    if (!flow.editing) return;
    if (flow.graphEdit) {
        flow.EndGraphClipEdit(false, false);
    } else {
        flow.EndClipEdit(false, false);
    }
}

void SwitchSubAnimsForModes(KavMaster& master) {
    const Unwanted own = UnwantedBy(master);
    Unwanted any = own;
    for (const KavMaster* rig : CollectSceneRigs()) {
        const Unwanted others = UnwantedBy(*rig);
        any.subAnims |= others.subAnims;
        any.manipulation |= others.manipulation;
    }
    // With two rigs in figure mode, the first to leave finds any.subAnims still true and the
    // option stays off. The second finds it false, takes resumeSubAnims from 1 to 0 and turns the
    // option on. One that was off before the modes leaves no note, and so stays off.
    if (any.subAnims && master.GetEnableSubAnims()) {
        modeSwitches.resumeSubAnims = 1;
        master.SetEnableSubAnims(false);
    }
    // Looks at this rig's own modes, not at those of the others, so a rig without such a mode
    // doesn't turn manipulation off.
    if (own.manipulation && master.GetManipSubAnims()) {
        modeSwitches.resumeManipulation = 1;
        master.SetManipSubAnims(false);
    }
    if (!any.subAnims && std::exchange(modeSwitches.resumeSubAnims, 0)) master.SetEnableSubAnims(true);
    if (!any.manipulation && std::exchange(modeSwitches.resumeManipulation, 0)) master.SetManipSubAnims(true);
}

bool IsAnyRigInModeWithoutSubAnims() {
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    return std::any_of(rigs.begin(), rigs.end(),
                       [](const KavMaster* rig) { return UnwantedBy(*rig).subAnims; });
}

KeptSubAnimOptions::KeptSubAnimOptions(KavMaster& master)
    : master(master),
      subAnims(master.GetEnableSubAnims()),
      manipulation(master.GetManipSubAnims()),
      resumeSubAnims(modeSwitches.resumeSubAnims),
      resumeManipulation(modeSwitches.resumeManipulation) {}

// The notes go back with the options: leaving and entering a mode in between may have used them
// up, and the last mode to end would then not know what to turn on.
KeptSubAnimOptions::~KeptSubAnimOptions() {
    master.SetEnableSubAnims(subAnims);
    if (manipulation != master.GetManipSubAnims()) master.SetManipSubAnims(manipulation);
    modeSwitches.resumeSubAnims = resumeSubAnims;
    modeSwitches.resumeManipulation = resumeManipulation;
}

}  // namespace kavel
