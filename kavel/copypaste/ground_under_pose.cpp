/*
 * Measures in leg lengths how high a body is above the footsteps, and turns such a measure into a
 * height again for the rig that a posture is pasted onto, so that legs of another length still fit
 * the ground. Both directions do nothing unless footsteps carry the rig at that time.
 */
#include "kavel/copypaste/ground_under_pose.h"

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/fitted_copy.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"

namespace kavel {
namespace {

bool IsCarriedByFootsteps(const KavMaster& rig, int time) {
    const SkeletonRecord& base = GetBaseLayer(*rig.records.record);
    return !base.figureMode && base.footsteps.count > 0 && !IsFreeFormAtTime(base, time) &&
           !rig.modes.mixerMode && !rig.modes.motionFlowMode;
}

float GetFootstepHeight(const SkeletonRecord& record, int time) {
    return GetLowerFootstepHeightAt(GetBaseLayer(record).footsteps, time, GetLegLength(record));
}

}  // namespace

std::optional<float> GetHeightOverFootsteps(const KavMaster& rig, const SkeletonRecord& posture, int time) {
    if (!IsCarriedByFootsteps(rig, time)) return {};
    const float ground = GetFootstepHeight(*rig.records.record, time);
    // A body at 95 over ground at 5, with legs of 90, gives 1.
    return (posture.comMatrix.origin.y - ground) / GetLegLength(posture);
}

void PutOnGround(SkeletonRecord& posture, const CopyInfo* copy, KavMaster& rig, int time, bool takesPlace) {
    SkeletonRecord& record = *rig.records.record;
    if (!IsCarriedByFootsteps(rig, time) || (takesPlace && StandOnSameFoot(posture, record))) return;
    float& height = posture.comMatrix.origin.y;
    // A kept ratio of 1, on ground at 20 and with legs of 45, puts the body at 65.
    if (copy && copy->heightOverFootsteps)
        height = GetFootstepHeight(record, time) + *copy->heightOverFootsteps * GetLegLength(record);
    else  // files only tell how the feet stand
        height += GetGroundUnderFeet(record) - posture.comScaleMatrix.origin.z;
    // The links follow the changed height of the centre only through this.
    RunForwardKinematics(posture, false);
}

}  // namespace kavel
