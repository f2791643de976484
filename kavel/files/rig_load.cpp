/*
 * Prepares a rig for reading a file into it and restores its surroundings afterwards. Two guard
 * objects do this in their constructors and destructors: RigLoad handles undo, global switches,
 * mixer mode and the flow, and LoadIntoBase handles the current layer. AfterLoadRefresh then
 * updates what shows the rig. A load that went well must call Succeed before its RigLoad ends, or
 * the undo step, if there is one, is cancelled.
 */
#include "kavel/files/rig_load.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/files/resources.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/keytools/pages/multiple_keys_dialog.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The selection stays, but for footsteps that are being edited: they are gone.
void LeaveFormerFootsteps(KavMaster& master) {
    const INode* steps = master.GetNode(part::Footprints, 0);
    if (steps && steps->Selected()) SetCOMTrackLevel(master, PRESENT_TRACKS);
}

// The clip that is edited in place now plays the loaded file.
void UpdateEditedClip(KavMaster& master) {
    // Outside motion flow, or with no clip being edited, nothing is touched.
    if (!master.modes.motionFlowMode || !master.sources.moflow->editing) return;
    // Comes first, while the clip still has its former file and motion id.
    master.sources.moflow->PutUndo(0, 0);
    master.sources.moflow->SetEditedClipFile(GetFileDialogs().CurrentFilePath);
    master.records.record->clipEdited = 0;
    master.sources.moflow->editClip->motionId = NewRecordId();
}

}  // namespace

// Undo is saved before anything else is changed. The flow is copied last, when the rig's own
// motion is already in place.
RigLoad::RigLoad(KavMaster& master, bool waitCursor, bool undo, unsigned undoFlags)
    : master(master), undo(undo), cursor(waitCursor) {
    if (undo) {
        theHold.Begin();
        SaveUndo(master, undoFlags);
    }
    std::copy(std::begin(adaptLocks), std::end(adaptLocks), formerLocks);
    std::fill(std::begin(adaptLocks), std::end(adaptLocks), 0);
    ResetLimbHoldButtons(master);
    formerExtraTracks = std::exchange(master.evaluation.extraTrackEnable, 0);
    // The former value is remembered instead of assuming 0, so a load within another one leaves
    // the switch on for the outer one.
    formerReading = std::exchange(fileReading.readingFile, 1);
    ShowOwnMotion();
    if (const SkeletonRecord* own = GetOwnRecord(master); own && master.sources.moflow->activeScript)
        flow = std::make_unique<const FlowState>(GetBaseLayer(*own));
}

// Undoes the constructor's changes. KeepFlow does something only if Succeed was not called, since
// that drops the copy of the flow.
RigLoad::~RigLoad() {
    KeepFlow();
    ShowMixAgain();
    fileReading.readingFile = formerReading;
    // Set to the newest version, not to a remembered one: the constructor does not keep it.
    fileReading.FileVersion = kNewestFileVersion;
    master.evaluation.extraTrackEnable = formerExtraTracks;
    ForgetPose(master);
    // Both steps run before the undo step is closed below.
    if (succeeded) {
        if (HasExtraTracks(master)) LetHeldKeysWait(master);  // those of the file know no tracks
        UpdateDependentIKObjectKeys(master);
    }
    if (undo && succeeded) {
        AcceptUndo(text::LoadFileUndo);
    } else if (undo) {
        theHold.Cancel();
    }
    // The locks close again last, so cancelling or accepting the undo still runs with them open.
    std::copy(std::begin(formerLocks), std::end(formerLocks), adaptLocks);
}

// Writes the flow back once and drops the copy; otherwise the destructor would overwrite what
// changes in the flow from here on.
void RigLoad::Succeed() {
    KeepFlow();
    flow.reset();
    succeeded = true;
}

void RigLoad::KeepFlow() {
    SkeletonRecord* own = GetOwnRecord(master);
    if (!flow || !own) return;
    SkeletonRecord& base = GetBaseLayer(*own);  // layers of the file go when it is undone
    base.flowPath = flow->flowPath;
    base.flowPathSource = flow->flowPathSource;
    base.clipPath = flow->clipPath;
    base.redirectedPath = flow->redirectedPath;
    base.keepEditedFlowKeys = flow->keepEditedFlowKeys;
}

// Outside mixer mode formerMixerMode stays 0, which tells ShowMixAgain that there is nothing to
// put back.
void RigLoad::ShowOwnMotion() {
    RigRecords& records = master.records;
    if (!master.modes.mixerMode || !records.ownRecord) return;
    formerMixerMode = std::exchange(master.modes.mixerMode, 0);
    // Stays null if the own record was the one shown, and then ShowMixAgain leaves it shown.
    if (records.record != records.ownRecord) mix = records.record;
    records.record = std::exchange(records.ownRecord, nullptr);
}

// It takes the rig's figure, which may be another one now.
void RigLoad::ShowMixAgain() {
    RigRecords& records = master.records;
    if (!formerMixerMode) return;
    master.modes.mixerMode = formerMixerMode;
    // Taken from the current record and not from a remembered pointer, because the load may have
    // put another record there.
    records.ownRecord = records.record;
    if (mix) records.record = mix;
    master.sources.mixer->CopyFigureFrom(*records.ownRecord);
    ResyncMixerRecord(master);
}

// Layer number and layer count are read before the body makes the base layer current; afterwards
// the former layer could not be told.
LoadIntoBase::LoadIntoBase(KavMaster& master)
    : master(master),
      formerLayer(master.records.record->layerNumber),
      formerCount(CountLayers(*master.records.record)) {
    master.records.record = &GetBaseLayer(*master.records.record);
}

LoadIntoBase::~LoadIntoBase() {
    // A reference to the master's pointer, so the assignment below changes the layer that the rig
    // shows.
    SkeletonRecord*& record = master.records.record;
    if (master.records.ownRecord) return;  // a clip is edited, always on its base
    record =
        CountLayers(*record) == formerCount ? &GetNearestLayer(*record, formerLayer) : &GetTopLayer(*record);
    // Footsteps belong to the base.
    if (record->layerBelow && master.modes.footstepMode) master.ExitMode(ModeFootstep, 0);
}

void AfterLoadRefresh(KavMaster& master, SkeletonRecord& record, bool quiet) {
    {
        // Its block ends before the tables are cleared and the view is redrawn. A quiet refresh
        // returns from inside and skips those two as well.
        const FollowingNothing following(master);
        UpdateEditedClip(master);
        NotifyAllControllersChanged(master);
        if (quiet) return;

        LeaveFormerFootsteps(master);
        UpdateTailKeySpinners(master);
        ExtendAnimRangeToMotion(master);
        // In figure mode the posture is not evaluated for the current time, but forward kinematics
        // runs either way.
        if (!record.figureMode) EvaluatePosture(record, GetCOREInterface()->GetTime());
        RunForwardKinematics(record, true);
    }
    HostObjectAnims& table = *master.sources.hostObjects;
    if (table.applyFlag) table.ClearTables();
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

}  // namespace kavel
