// Buffer mode shows the copied footsteps with their motion on the rig, in place of its own, to be edited. One
// rig at a time does so, as there is one buffer.
#include "kavel/plugin/modes/buffer_mode.h"
#include "kavel/engine/editing/footstep_changes.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/resources.h"

namespace kavel {
namespace {

// The copy stands apart from the record, so later edits to one don't show in the other.
std::shared_ptr<SkeletonRecord> WholeCopyOf(const SkeletonRecord& record) {
    auto copy = std::make_shared<SkeletonRecord>(true, false);
    CopyFigureWithMotion(*copy, record);
    return copy;
}

// Keys and footsteps of the buffer on the rig's own figure.
void TakeMotion(SkeletonRecord& record, const SkeletonRecord& buffer) {
    FootprintTrack& track = record.footsteps;
    // The rig's own reach is set aside, since the record is about to take over the buffer's data,
    // and is put back before the measures and footstep matrices are made.
    const float reach = track.refReach;
    CopySkeletonRecord(record, buffer);
    CopyXtraTracks(record, buffer);
    if (!record.tailExists) record.tail.keys.Clear();  // the buffer's tail has no place here
    record.freeForm = buffer.freeForm;
    track.allFreeForm = buffer.footsteps.allFreeForm;
    // The copied tracks come from another figure, so they are fitted to the links that this one
    // has.
    ResizeAllTracksToStructure(record);
    SyncLinkTrackCounts(record);

    track.StoreEndTime(record);
    NoteKeyTimes(record);
    // The turn keys are put in order first, because the facing of the horizontal keys is worked
    // out from them.
    record.turnKeys.EnforceQuatContinuity();
    UpdateHorizontalKeyFacing(record.horizontalKeys, record.turnKeys, GetLegLength(record));
    track.Rebuild();

    track.refReach = reach;
    StoreMeasures(record);
    RebuildFootstepMatrices(track);
}

void ShowMotion(KavMaster& master) {
    TellRigChanged(master, RigChange::Motion);
    RedrawNow();
}

KavMaster* FindRigOfBuffer() {
    for (KavMaster* rig : CollectSceneRigs()) {
        // A kept own motion is what marks the rig that shows the buffer.
        if (rig->modes.ownMotion) return rig;
    }
    return nullptr;
}

}  // namespace

// While this object lives, the layer holds the rig's own motion instead of the buffer's. For a rig
// that isn't showing the buffer, nothing is copied either way.
OwnMotionInBufferMode::OwnMotionInBufferMode(KavMaster& master) {
    if (!master.modes.ownMotion) return;
    // The layer that shows the buffer, whichever is current by now.
    layer = &GetNearestLayer(*GetOwnRecord(master), master.modes.ownMotion->layerNumber);
    // The buffer's motion must be saved before the layer is overwritten. The destructor copies it
    // back over whatever the layer holds by then.
    buffer = std::make_unique<SkeletonRecord>(true, false);
    CopyFigureWithMotion(*buffer, *layer);
    CopyFigureWithMotion(*layer, *master.modes.ownMotion);
}

OwnMotionInBufferMode::~OwnMotionInBufferMode() {
    if (layer) CopyFigureWithMotion(*layer, *buffer);
}

SkeletonRecord* EditOwnMotionInBufferMode(KavMaster& master) {
    if (!master.modes.ownMotion) return nullptr;
    // A fresh copy takes the place of the kept motion, so whoever still shares the former one sees
    // no edits. The pointer returned is good as long as the copy is held.
    const std::shared_ptr<SkeletonRecord> own = WholeCopyOf(*master.modes.ownMotion);
    master.modes.ownMotion = own;
    return own.get();
}

void EnterBufferMode(KavMaster& rig) {
    const SkeletonRecord* buffer = GetFootstepCopy().buffer.get();
    if (modeSwitches.bufferMode || !rig.records.record || !buffer) return;
    const RigEdit step(rig, text::BufferModeUndo);
    SkeletonRecord& shown = *GetOwnRecord(rig);
    // Has to come before TakeMotion, which overwrites the shown record.
    rig.modes.ownMotion = WholeCopyOf(shown);
    TakeMotion(shown, *buffer);
    modeSwitches.bufferMode = 1;
    ShowMotion(rig);
}

void ExitBufferMode(KavMaster& master) {
    if (!modeSwitches.bufferMode) return;
    // The rig is looked up, as the one that shows the buffer may be another than the one passed
    // in.
    KavMaster* rig = FindRigOfBuffer();
    if (!rig) {  // it was deleted
        modeSwitches.bufferMode = 0;
        return UpdateModeButtons();
    }
    const RigEdit step(*rig, text::LeaveBufferMode);
    // Clearing the member ends the rig's mark, while this pointer keeps the motion alive until it
    // has been copied back.
    const std::shared_ptr<const SkeletonRecord> own = std::exchange(rig->modes.ownMotion, nullptr);
    // The layer number kept with the motion finds the layer it came from, even if another is
    // current now.
    SkeletonRecord& shown = GetNearestLayer(*GetOwnRecord(*rig), own->layerNumber);
    // Edits go back to the buffer first, because the next line replaces them on the rig. If there
    // is no buffer any more, they are dropped.
    if (SkeletonRecord* buffer = GetFootstepCopy().buffer.get()) CopyFigureWithMotion(*buffer, shown);
    CopyFigureWithMotion(shown, *own);
    modeSwitches.bufferMode = 0;
    ShowMotion(*rig);
}

}  // namespace kavel
