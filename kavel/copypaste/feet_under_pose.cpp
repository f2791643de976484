/*
 * Keeps feet in place while a paste moves the body above them. The constructor runs before the
 * paste and notes the pose and world position of each ankle that is to stay; StandOnFootsteps runs
 * after it and bends the legs back to those places. Without a noted leg the second step does
 * nothing.
 */
#include "kavel/copypaste/feet_under_pose.h"

#include <algorithm>

#include "kavel/copypaste/pasted_part.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

FeetUnderPose::FeetUnderPose(SkeletonRecord& record, const std::vector<PastedPart>& parts, int time)
    : record(record) {
    const auto isPasted = [&parts](int part) {
        return std::ranges::any_of(parts, [part](const PastedPart& pasted) { return pasted.target == part; });
    };
    if (record.figureMode || record.layerBelow || IsFreeFormAtTime(record, time) || !isPasted(part::Spine))
        return;
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        if (!isPasted(side ? part::LeftLeg : part::RightLeg) ||
            record.footsteps.GetPhaseAt(side, time) >= InAir || HasLimbIKObjectMatrix(leg))
            continue;
        // Has to come before the pose is kept, because StandOnFootsteps reads the orientation from
        // it.
        TakeEndOrientation(leg);
        stands.push_back({side, leg.current, leg.baseWorld * leg.current.endPosition});
    }
}

void FeetUnderPose::StandOnFootsteps() const {
    if (stands.empty()) return;
    const Matrix toBody = InverseRigid(record.comMatrix);
    for (const auto& [side, pose, ankle] : stands) {
        LimbRecord& leg = record.legs[side];
        leg.current = pose;
        // The base has moved with the body, the ankle hasn't: if an upright base rose by 5, the
        // end position lies 5 lower relative to it.
        leg.current.endPosition = InverseRigid(leg.baseWorld) * ankle;
        leg.current.pose.rotation = MatrixMultiplyQuat(toBody, pose.pose.orientation);
        SolveLimbIK(leg);
    }
    RunForwardKinematics(record, true);
}

}  // namespace kavel
