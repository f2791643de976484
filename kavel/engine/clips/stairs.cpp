/*
 * Tells for each foot and time of a clip how far the ground under it lies above the lowest point
 * of the body. Foot positions are sampled at every frame, cut into runs in which the foot stands,
 * and the heights of these runs are joined into a ground line. GetRises keeps the table of all
 * frames and measures it again when the motion id, the ticks per frame or the leg length differs
 * from the last call.
 */
#include "kavel/engine/clips/stairs.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/clips/transition_search.h"
#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/part_accessors.h"

namespace kavel {
namespace {

using Feet = std::array<Point, 2>;

// Both ends belong to the stand and count frames from the start of the motion, not ticks.
struct Stand {
    int first, last;  // frames
    float height;
};

// Where the foot carries the body at least for a moment: one that is only held up stands on nothing.
std::vector<Stand> FindStands(const std::vector<Feet>& feet, int foot, double still, float leg) {
    constexpr int kShortest = 4 * kGaitFrame;
    constexpr float kLevel = 0.01f;  // of a leg
    std::vector<Stand> stands;
    const int count = int(feet.size());
    // Each run starts right after the one before, so stands come out in order and never overlap,
    // which the binary search in GetGround relies on.
    for (int first = 0, last = 0; first < count; first = last + 1) {
        last = first;
        float height = feet[first][foot].y;
        bool carries = false;
        const auto see = [&](int i) {
            height = std::min(height, feet[i][foot].y);
            // One frame in which the foot is no more than 1% of a leg above the other is enough
            // for the whole run.
            carries = carries || feet[i][foot].y <= feet[i][1 - foot].y + kLevel * leg;
        };
        see(first);
        while (last + 1 < count && Distance(feet[last][foot], feet[last + 1][foot]) < still) see(++last);
        // Steps are counted, not frames: where a frame is kGaitFrame ticks long, a stand needs
        // five frames.
        if (carries && (last - first) * KavGetTicksPerFrame() >= kShortest)
            stands.push_back({first, last, height});
    }
    return stands;
}

// Between two stands the ground rises or falls little by little.
float GetGround(const std::vector<Stand>& stands, int frame) {
    // Minus infinity loses against the zero in MeasureRises, so a foot that never stands gets no
    // rise.
    if (stands.empty()) return -std::numeric_limits<float>::infinity();
    const auto next = std::ranges::lower_bound(stands, frame, {}, &Stand::last);
    if (next == stands.end()) return stands.back().height;
    if (next == stands.begin() || frame >= next->first) return next->height;
    const float share = float(frame - next[-1].last) / float(next->first - next[-1].last);
    // Eases in and out: from height 0 at frame 10 to 0.2 at frame 20, frame 12 gets about 0.02 and
    // frame 15 gets 0.1.
    return std::lerp(next[-1].height, next->height, share * share * (3 - 2 * share));
}

std::vector<std::array<float, 2>> MeasureRises(SkeletonRecord& clip) {
    const int frame = KavGetTicksPerFrame(), start = GetMotionStartTime(clip);
    // At least one frame, even for an empty motion, so that GetRises has an entry to clamp to.
    std::vector<Feet> feet(std::max(GetMotionEndTime(clip) - start, 0) / frame + 1);
    for (std::size_t i = 0; i < feet.size(); ++i)
        GetFootPivotPositions(clip, start + int(i) * frame, feet[i].data());
    const double still = GetStandingFootThreshold(clip);
    const float leg = ComputeLegLengths(clip);
    const std::vector<Stand> stands[] = {FindStands(feet, 0, still, leg), FindStands(feet, 1, still, leg)};
    std::vector<std::array<float, 2>> rises(feet.size());
    for (std::size_t i = 0; i < feet.size(); ++i) {
        const float lowest = MeasureStance(PoseWholeMotion(clip, start + int(i) * frame), true).lowest;
        for (int foot = 0; foot < 2; ++foot)
            rises[i][foot] = std::max(GetGround(stands[foot], int(i)) - lowest, 0.0f);
    }
    return rises;
}

}  // namespace

std::array<float, 2> Stairs::GetRises(SkeletonRecord& clip, int motionId, int time) {
    const Source now = {motionId, KavGetTicksPerFrame(), float(ComputeLegLengths(clip))};
    if (source != now) rises = MeasureRises(clip);
    source = now;
    // Times before or after the motion take its first or last frame.
    const int i = (time - GetMotionStartTime(clip)) / now.ticksPerFrame;
    return rises[std::clamp(i, 0, int(rises.size()) - 1)];
}

}  // namespace kavel
