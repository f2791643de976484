/*
 * Works out the height at which each clip of a script lies, so that a climb in one clip carries
 * over to the next. Heights add up from item to item in startPos.y, hence LayItemsOnGround has to
 * run before GetGroundAt is asked. StaysOnStairs measures the climbs itself and needs no such run.
 */
#include "kavel/motionflow/script_ground.h"

#include <cmath>

#include "kavel/engine/clips/path_steps.h"
#include "kavel/motionflow/script_path.h"
#include "kavel/motionflow/script_timeline.h"
#include "kavel/motionflow/snippet.h"
#include "kavel/motionflow/transition.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

float GetStairsUp(const ScriptItem& item, const TranInfo& way, const ScriptItem& next) {
    // Both clips are compared at the same moment, the middle of the transition: 800 ticks in for a
    // length of 1600.
    const int halfway = way.length / 2;
    const bool isCut = way.length <= GetTicksPerFrame();  // a recording that climbed would fall in one frame
    return MeasureStairsUp(*item.snippet->motion, GetOutgoingTime(way, halfway), *next.snippet->motion,
                           GetIncomingTime(way, halfway), isCut);
}

}  // namespace

void LayNextItemOnGround(const Script& script, const ScriptItem& item, const TranInfo& way,
                         ScriptItem& next) {
    next.startPos.y = item.startPos.y + GetStairsUp(item, way, next);
}

void LayItemsOnGround(Script& script) {
    // Each height builds on the one before, so the order matters. The first item keeps its height,
    // and the walk ends where no transition leads on.
    for (ScriptWalk walk(script); walk.Next() && walk.Segment().next;) {
        const ScriptSegment& segment = walk.Segment();
        LayNextItemOnGround(script, script.items[segment.item], *segment.next,
                            script.items[segment.item + 1]);
    }
}

float GetGroundAt(const Script& script, const ScriptMoment& at) {
    const float left = script.items[at.item].startPos.y;
    // Between heights 0 and 30, a weight of 0.25 gives 7.5.
    return at.transition ? std::lerp(left, script.items[at.nextItem].startPos.y, GetTransitionWeight(at))
                         : left;
}

bool StaysOnStairs(const Script& script) {
    for (ScriptWalk walk(script); walk.Next() && walk.Segment().next;) {
        const ScriptSegment& segment = walk.Segment();
        // One climb is enough, even if a later one leads back down.
        if (GetStairsUp(script.items[segment.item], *segment.next, script.items[segment.item + 1]) != 0)
            return true;
    }
    return false;
}

}  // namespace kavel
