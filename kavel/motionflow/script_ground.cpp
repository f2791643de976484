#include "kavel/motionflow/script_ground.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "kavel/engine/clips/path_steps.h"
#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/motionflow/script_path.h"
#include "kavel/motionflow/script_timeline.h"
#include "kavel/motionflow/snippet.h"
#include "kavel/motionflow/transition.h"

namespace kavel {
namespace {

using FootHeights = std::array<std::optional<float>, 2>;  // the right one first

// The lowest points of those that keys or footsteps hold at that time: they may stand on heels or toes.
FootHeights GetHeldFeet(SkeletonRecord& clip, int time) {
    FootHeights heights;
    if (time < GetMotionStartTime(clip) || time > GetMotionEndTime(clip)) return heights;
    const Stance stance = MeasureStance(PoseWholeMotion(clip, time));
    for (int foot = 0; foot < 2; ++foot)
        if (HoldsPlace(clip.legs[foot].current)) heights[foot] = stance.feet[foot];
    return heights;
}

// The lower one of them, or of those held nearest to that time: the body may be in the air.
std::optional<float> GetHeldFootHeight(SkeletonRecord& clip, int time) {
    constexpr int kFlight = 15 * kGaitFrame;
    std::optional<float> height;
    for (int away = 0; away <= kFlight && !height; away += kGaitFrame)
        for (int t : {time - away, time + away})
            for (const auto& foot : GetHeldFeet(clip, t))
                if (foot) height = std::min(height.value_or(*foot), *foot);
    return height;
}

struct BlendedItems {
    const ScriptItem& left;
    const TranInfo& way;
    const ScriptItem& entered;

    SkeletonRecord& LeftClip() const { return *left.snippet->motion; }
    SkeletonRecord& EnteredClip() const { return *entered.snippet->motion; }

    // How much higher the feet are in the clip that is left, of those that stand in both.
    std::optional<float> GetStep(int elapsed) const {
        const FootHeights from = GetHeldFeet(LeftClip(), GetOutgoingTime(way, elapsed)),
                          to = GetHeldFeet(EnteredClip(), GetIncomingTime(way, elapsed));
        float sum = 0;
        int count = 0;
        for (int foot = 0; foot < 2; ++foot)
            if (from[foot] && to[foot]) sum += *from[foot] - *to[foot], ++count;
        return count ? std::optional(sum / float(count)) : std::nullopt;
    }

    // Where none stands in both. Nothing holds the feet of a recording, or of a clip that hangs from a bar:
    // the ground lies between them and that of its file, as near to the other clip's as may be.
    float GetStepOfOtherFeet() const {
        const int halfway = RoundToFrame(way.length / 2), leftAt = GetOutgoingTime(way, halfway),
                  enteredAt = GetIncomingTime(way, halfway);
        const std::optional<float> from = GetHeldFootHeight(LeftClip(), leftAt),
                                   to = GetHeldFootHeight(EnteredClip(), enteredAt);
        const auto groundOf = [](SkeletonRecord& clip, int time, float other) {
            const float feet = GetWholeComHeight(clip, time) - BodyOverGround().At(clip, time);
            return std::clamp(other, std::min(feet, 0.0f), feet);
        };
        if (!from && !to) return 0;
        return (from ? *from : groundOf(LeftClip(), leftAt, *to)) -
               (to ? *to : groundOf(EnteredClip(), enteredAt, *from));
    }
};

// A foot that stands in both clips stays at its height while the one goes over into the other. Between two of
// them, and where none stands, the way up is that of the foot before.
std::vector<GroundRise> MeasureStairsUp(const BlendedItems& items) {
    constexpr float kLowestStair = 0.05f;  // of a leg
    const int frame = KavGetTicksPerFrame();
    std::vector<std::optional<float>> steps;
    for (int elapsed = 0; elapsed <= items.way.length; elapsed += frame)
        steps.push_back(items.GetStep(elapsed));
    const auto first = std::ranges::find_if(steps, [](const auto& step) { return step.has_value(); });
    float step = first != steps.end() ? **first : items.GetStepOfOtherFeet();
    float highest = 0;
    GroundRise ground;
    std::vector<GroundRise> rises;
    for (std::size_t k = 0; k < steps.size(); ++k) {
        step = steps[k].value_or(step);
        highest = std::max(highest, std::abs(step));
        ScriptMoment at;
        at.transition = &items.way;
        at.elapsed = int(k) * frame;
        const float weight = GetTransitionWeight(at);
        ground = {weight, ground.height + (weight - ground.weight) * step};
        rises.push_back(ground);
    }
    if (highest <= kLowestStair * ComputeLegLengths(items.LeftClip())) rises = {{}};
    return rises;
}

}  // namespace

// Where the path has no heights of its own, each clip keeps those that it has, from where it lies.
void LayNextItemOnGround(const Script& script, const ScriptItem& item, const TranInfo& way,
                         ScriptItem& next) {
    next.startPos.y = item.startPos.y;
    if (!script.pathHasHeights) next.startPos.y += MeasureStairsUp({item, way, next}).back().height;
}

void LayItemsOnGround(Script& script) {
    for (ScriptWalk walk(script); walk.Next() && walk.Segment().next;) {
        const ScriptSegment& segment = walk.Segment();
        LayNextItemOnGround(script, script.items[segment.item], *segment.next,
                            script.items[segment.item + 1]);
    }
}

float GroundOfScript::At(const ScriptMoment& at) {
    const float left = script.items[at.item].startPos.y;
    if (!at.transition) return left;
    if (item != at.item) {
        item = at.item;
        rises = MeasureStairsUp({script.items[item], *at.transition, script.items[at.nextItem]});
    }
    // One that was made at another frame rate may begin between two frames.
    const std::size_t last = rises.size() - 1,
                      k = std::min(std::size_t(at.elapsed / KavGetTicksPerFrame()), last);
    const GroundRise &before = rises[k], &next = rises[std::min(k + 1, last)];
    const float share = next.weight > before.weight
                            ? (GetTransitionWeight(at) - before.weight) / (next.weight - before.weight)
                            : 0;
    return left + std::lerp(before.height, next.height, share);
}

bool StaysOnStairs(const Script& script) {
    for (ScriptWalk walk(script); walk.Next() && walk.Segment().next;) {
        const ScriptSegment& segment = walk.Segment();
        if (MeasureStairsUp({script.items[segment.item], *segment.next, script.items[segment.item + 1]})
                .back()
                .height != 0)
            return true;
    }
    return false;
}

}  // namespace kavel
