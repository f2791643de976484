#include "kavel/copypaste/feet_under_pose.h"

#include <algorithm>
#include <iterator>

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
    : record(record), time(time) {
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
        TakeEndOrientation(leg);
        stands.push_back({side, leg.current, leg.baseWorld * leg.current.endPosition});
    }
}

// There is time to lift the foot and put it down again.
bool FeetUnderPose::IsKicked(int side) const {
    constexpr float kLifted = 0.15f;  // in leg lengths
    const LimbRecord &leg = record.legs[side], &other = record.legs[!side];
    const int footstep = record.footsteps.GetFootstepIndexAt(side, time);
    return record.footsteps.EntryOf(footstep).duration > TicksPerSecond &&
           leg.hand.worldMatrix.origin.y - other.hand.worldMatrix.origin.y > kLifted * leg.totalLength;
}

void FeetUnderPose::StandOnFootsteps() const {
    std::vector<Stand> standing;
    std::ranges::copy_if(stands, std::back_inserter(standing),
                         [this](const Stand& foot) { return !IsKicked(foot.side); });
    if (standing.empty()) return;
    const Matrix toBody = InverseRigid(record.comMatrix);
    for (const auto& [side, pose, ankle] : standing) {
        LimbRecord& leg = record.legs[side];
        leg.current = pose;
        leg.current.endPosition = InverseRigid(leg.baseWorld) * ankle;
        leg.current.pose.rotation = MatrixMultiplyQuat(toBody, pose.pose.orientation);
        SolveLimbIK(leg);
    }
    RunForwardKinematics(record, true);
}

}  // namespace kavel
