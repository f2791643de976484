#include "kavel/engine/clips/whole_motion.h"

#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

// Between two keys the parents disagree about where a prop is. Who blends it into one that has another parent
// would turn it over at the end.
static void PlacePropsInAllParents(SkeletonRecord& posed) {
    for (int i = 0; i < 3; ++i)
        if (posed.propExists[i]) ComputePropParentOffsets(posed, posed.props[i].current);
}

SkeletonRecord& PoseWholeMotion(SkeletonRecord& motion, int time) {
    SkeletonRecord& sum = GetTopLayer(motion);
    EvaluatePosture(sum, time);
    PlacePropsInAllParents(sum);
    if (&sum == &motion) return motion;
    // Its body is balanced as the base has it. Who blends it balances it anew, with the spine of the sum.
    sum.balanceFactor = sum.horizontalCurrent.balanceFactor = motion.balanceFactor;
    UpdateBalanceOffset(sum);
    for (int i : {0, 2}) sum.horizontalCurrent.position[i] = sum.comMatrix.origin[i] + sum.comOffset[i];
    return sum;
}

bool IsOverBody(SkeletonRecord& motion, const Point& foot) {
    constexpr float kShareOfLeg = 0.4f;  // in a seat it may rest on a table
    return foot.y > GetTopLayer(motion).comMatrix.origin.y + kShareOfLeg * ComputeLegLengths(motion);
}

}  // namespace kavel
