/*
 * Rewrites each key of the arms or legs with the full pose that the rig takes at that key's time.
 * The limb's current pose serves as the workspace and is left at the last key.
 */
#include "kavel/engine/structure/resolved_limb_keys.h"

#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"

namespace kavel {

static void ResolveLimbKeys(SkeletonRecord& record, LimbRecord& limb) {
    LimbKeyList& list = limb.keys;
    const bool isLeg = IsLegLimb(limb);
    for (int k = 0; k < int(list.records.size()); ++k) {
        const int time = list.track->keys[k].time;
        EvaluatePostureFor(limb, record, time);
        if (!isLeg) RunForwardKinematics(record, true);
        const LimbKeyRecord& key = list.records[k];
        // The key's own orientation and rotation replace the evaluated ones, and must be read
        // before SetKey overwrites that key.
        if (HoldsPlace(key)) {
            ComputeLimbPivotAtTime(record, limb, time);
            limb.current.pose.orientation = key.pose.orientation;
            limb.current.pose.rotation = key.pose.rotation;
        }
        // Angles follow the final rotations, so this comes after them and before the pose is
        // stored.
        RefreshLimbEulerValues(limb, limb.current, time);
        list.SetKey(limb.current, k, list.track->GetAllLinkTracksMask(), isLeg, limb.hasExtraLink);
    }
    // Continuity compares neighbouring keys, so it waits until all are rewritten.
    list.EnforceQuatContinuity();
    list.EnforceLinkQuatContinuity();
    UpdateLimbKeyTypes(list);
}

void ResolveLegKeys(SkeletonRecord& record) {
    for (LimbRecord& leg : record.legs) ResolveLimbKeys(record, leg);
}

void ResolveArmKeys(SkeletonRecord& record) {
    for (LimbRecord& arm : record.arms) ResolveLimbKeys(record, arm);
}

}  // namespace kavel
