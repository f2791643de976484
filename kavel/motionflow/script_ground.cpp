#include "kavel/motionflow/script_ground.h"

#include <cmath>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/script_path.h"
#include "kavel/motionflow/script_timeline.h"
#include "kavel/motionflow/snippet.h"
#include "kavel/motionflow/transition.h"

namespace kavel {
namespace {

// How much higher the ground is in the clip that is left, halfway through the transition. Only who walks on
// footsteps climbs: the floor of a recording drifts.
float MeasureStairsUp(const ScriptItem& item, const TranInfo& way, const ScriptItem& next) {
    constexpr float kLowestStair = 0.05f;  // of a leg
    const int halfway = way.length / 2;
    SkeletonRecord &left = *item.snippet->motion, &entered = *next.snippet->motion;
    const float leg = ComputeLegLengths(left);
    const float step = GetLowerFootstepHeightAt(left.footsteps, GetOutgoingTime(way, halfway), leg) -
                       GetLowerFootstepHeightAt(entered.footsteps, GetIncomingTime(way, halfway), leg);
    return std::abs(step) > kLowestStair * leg ? step : 0;
}

}  // namespace

void LayNextItemOnGround(const Script& script, const ScriptItem& item, const TranInfo& way,
                         ScriptItem& next) {
    next.startPos.y = item.startPos.y + MeasureStairsUp(item, way, next);
}

void LayItemsOnGround(Script& script) {
    for (ScriptWalk walk(script); walk.Next() && walk.Segment().next;) {
        const ScriptSegment& segment = walk.Segment();
        LayNextItemOnGround(script, script.items[segment.item], *segment.next,
                            script.items[segment.item + 1]);
    }
}

float GetGroundAt(const Script& script, const ScriptMoment& at) {
    const float left = script.items[at.item].startPos.y;
    return at.transition ? std::lerp(left, script.items[at.nextItem].startPos.y, GetTransitionWeight(at))
                         : left;
}

bool StaysOnStairs(const Script& script) {
    for (ScriptWalk walk(script); walk.Next() && walk.Segment().next;) {
        const ScriptSegment& segment = walk.Segment();
        if (MeasureStairsUp(script.items[segment.item], *segment.next, script.items[segment.item + 1]) != 0)
            return true;
    }
    return false;
}

}  // namespace kavel
