/*
 * Keeps feet from sliding where one clip blends into another. MeasureFootSlide poses the record
 * frame by frame, compares a planted foot's path with what the clips' own feet do, and returns an
 * offset on the ground for each frame of the transition. FixLegsAcrossClipTransitions works on the
 * leg keys instead: it pins them while a foot stands and thins out those that follow. Times are in
 * ticks and advance by KavGetTicksPerFrame; a plant time of -1 means that none is given.
 */
#include "kavel/engine/editing/transition_feet.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limb_pivots.h"
#include "kavel/engine/posture/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/transition_search.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Works on the pose the record has at the moment, so it must be posed for the wanted time first.
// Height is dropped: only sliding along the ground counts.
void GetFootOnGround(SkeletonRecord& record, int foot, float position[4]) {
    RunForwardKinematics(record, true);
    GetFootPivotPosition(record.legs[foot], 0, 0, 0, true, position);
    position[1] = 0;
}

// What a foot does by itself in the frame before, on the ground: one that stands still rolls a little.
void GetFootWay(const ClipMoment& moment, int foot, float way[4]) {
    float before[2][4], now[2][4];
    GetFootPivotPositions(*moment.clip, moment.before, before);
    GetFootPivotPositions(*moment.clip, moment.time, now);
    VecSubtract(now[foot], before[foot], way);
    way[1] = way[3] = 0;
    TurnWay(moment.heading, way);
}

// From the first to the last frame in which a foot stands.
struct Slide {
    int start = 0;
    float offset[3] = {0, 0, 0};  // back to where it stood first
    std::vector<Point> ofBlend;   // what of it comes from the blend, frame by frame
};

class SlideMeter {
  public:
    SlideMeter(SkeletonRecord& record, const std::function<void(int)>& pose,
               const std::function<BlendedClips(int)>& clipsAt)
        : record(record), pose(pose), clipsAt(clipsAt) {}

    // Entry k of ofBlend belongs to the time from + k frames. The list starts with a zero, so it
    // has an entry even if the foot stands for a single frame; the offset is zero then.
    Slide Measure(int foot, int from, int to) const {
        const int frame = KavGetTicksPerFrame();
        Slide slide = {.start = from, .ofBlend = {Point()}};
        float first[4], before[4], now[4];
        GetFoot(foot, from, first);
        VecCopy(first, before);
        VecCopy(first, now);
        for (int t = from + frame; t <= to; t += frame) {
            GetFoot(foot, t, now);
            const BlendedClips clips = clipsAt(t);
            float source[4], destination[4];
            GetFootWay(clips.from, foot, source);
            GetFootWay(clips.to, foot, destination);
            Point sum = slide.ofBlend.back();
            // Adds how far the foot missed the way that the clips' feet would have gone. If it
            // moves from 10 to 12 while the clips move theirs by 0 and 1 at weight 0.5, the
            // blend's share is 10 + 0.5 - 12 = -1.5. The whole offset is -2, and the other -0.5 is
            // the foot's own way.
            for (int i : {0, 2})
                sum[i] += before[i] + std::lerp(source[i], destination[i], clips.weight) - now[i];
            slide.ofBlend.push_back(sum);
            VecCopy(now, before);
        }
        VecSubtract(first, now, slide.offset);
        return slide;
    }

  private:
    void GetFoot(int foot, int t, float position[4]) const {
        pose(t);
        GetFootOnGround(record, foot, position);
    }

    SkeletonRecord& record;
    // References, like the record: the caller's functions have to outlive the meter. Each
    // measurement leaves the record posed at the last frame measured.
    const std::function<void(int)>& pose;
    const std::function<BlendedClips(int)>& clipsAt;
};

// The last time up to which the foot keeps its place. It is known to do so before the given one.
int FindPlantEnd(SkeletonRecord& record, int foot, int from) {
    const float threshold = GetStandingFootThreshold(record);
    const int frame = KavGetTicksPerFrame();
    // A foot that moves at the first comparison already gives the frame before from. One that
    // keeps still is followed up to the record's last key.
    int first = 0, last = 0, end = from - frame;
    GetKeyRange(record, &first, &last);
    for (int t = from; t <= last; t += frame) {
        float before[2][4], now[2][4];
        GetFootPivotPositions(record, t - frame, before);
        GetFootPivotPositions(record, t, now);
        if (VecDistance(before[foot], now[foot]) >= threshold) break;
        end = t;
    }
    return end;
}

void PlantKey(SkeletonRecord& record, int foot, int time) {
    LimbRecord& leg = record.legs[foot];
    // The pose at this time has to be evaluated first, since the fields below are changed in that
    // current pose and the key is set from it.
    EvaluateLegsAndComHeight(record, time, 1);
    RunForwardKinematics(record, true);
    TakeEndOrientation(leg);
    LimbKeyRecord& pose = leg.current;
    // The pivot is chosen before it is computed, so that the computation is for the ball of the
    // foot.
    pose.solePivot = kBallPivot;
    pose.pivotDigit = pose.pivotLink = pose.digitPivot = 0;
    ComputeLimbPivotAtTime(record, leg, time);
    pose.ikBlend = 1;
    pose.ikSpace = kObjectSpace;
    pose.ikJoinedPivot = 1;
    SetPartKeyAtTime(record, kLegOfSide[foot], time, SetKeyOnly,
                     GetPartAllLinkTracksMask(record, kLegOfSide[foot]));
}

void ThinKeysBehind(LimbKeyList& keys, int key, int window) {
    constexpr int kFrames = 5;
    const int start = keys.track->keys[key].time;
    // The last key within the window stays even when it is close. With keys 2, 4 and 7 frames
    // behind and a window of 7 frames, those at 2 and 4 go; with a window of 4 frames only the one
    // at 2 does.
    const int end = keys.track->FindKeyAtOrBeforeTime(start + window);
    for (int i = end - 1; i > key; --i)
        if (keys.track->keys[i].time - start < kFrames * KavGetTicksPerFrame()) keys.DeleteKey(i);
}

void HoldPlantedFeet(SkeletonRecord& record, const TransitionFeet& feet, int window) {
    for (int foot = 0; foot < 2; ++foot) {
        const int start = feet.plantStart[foot];
        if (start == -1) continue;
        const int end =
            FindPlantEnd(record, foot, feet.plantEnd[foot] == -1 ? feet.end : feet.plantEnd[foot]);
        LimbKeyList& keys = record.legs[foot].keys;
        // The key before the plant is pinned too when none lies exactly on its start.
        const int first = keys.track->FindKeyAtOrBeforeTime(start),
                  last = keys.track->FindKeyAtOrBeforeTime(end);
        if (start >= end || first < 0 || last < 0) continue;
        // Keys are set only at times that have one already, so the indices up to last hold through
        // the loop. Thinning deletes keys and has to wait until it is done.
        for (int key = first; key <= last; ++key) PlantKey(record, foot, keys.track->keys[key].time);
        ThinKeysBehind(keys, last, window);
    }
}

// A foot that is lifted lets go of the body little by little. The last offset stays: what lies behind has it.
std::vector<Point> SoftenOffsets(const std::vector<Point>& offsets) {
    // A mean over five frames, with the ends repeated beyond the list. Offsets of 0, 0, 0, 5, 5,
    // 5, 5 become 0, 1, 2, 3, 4, 5, 5. The list must not be empty.
    constexpr int kSoftFrames = 2;
    const int last = int(offsets.size()) - 1;
    std::vector<Point> soft(offsets.size());
    for (int k = 0; k < last; ++k)
        for (int j = -kSoftFrames; j <= kSoftFrames; ++j)
            for (int i : {0, 2})
                soft[k][i] += offsets[std::clamp(k + j, 0, last)][i] / float(2 * kSoftFrames + 1);
    soft[last] = offsets[last];
    return soft;
}

}  // namespace

// Takes the times at which the feet are first planted, where end stands for a foot that isn't. The
// order of the tests counts: two early feet are both planted, whichever came first. Later on,
// equal times before the end go to the left foot.
TransitionKind GetTransitionKind(int start, int end, int right, int left) {
    constexpr int kEarlyFrames = 3;
    const int early = start + kEarlyFrames * KavGetTicksPerFrame();
    if (right <= early && left <= early) return BothFeetPlant;
    if (right == end && left == end) return NoFootPlants;
    return right < left ? RightFootPlantsFirst : LeftFootPlantsFirst;
}

// Empty when no foot is planted or the slide is too long to make good, so the caller must allow
// for that.
std::vector<Point> MeasureFootSlide(SkeletonRecord& record, const TransitionFeet& feet,
                                    const std::function<void(int)>& pose,
                                    const std::function<BlendedClips(int)>& clipsAt) {
    constexpr float kLargestInLegs = 2.5f;
    const int frame = KavGetTicksPerFrame();
    int from[2], to[2];
    for (int i = 0; i < 2; ++i) {
        from[i] = feet.plantStart[i] == -1 ? feet.end : feet.plantStart[i];
        // The last frame of a plant is the one before its end. The line below keeps it from
        // falling before the start.
        to[i] = feet.plantEnd[i] == -1 ? feet.end : feet.plantEnd[i] - frame;
        to[i] = std::max(from[i], to[i]);
    }
    // A focus other than zero overrides what the plant times say.
    const int kind = feet.focus ? feet.focus : GetTransitionKind(feet.start, feet.end, from[0], from[1]);
    if (kind == NoFootPlants) return {};
    const SlideMeter meter(record, pose, clipsAt);
    int foot = kind == RightFootPlantsFirst ? 0 : 1;
    Slide slide = meter.Measure(foot, from[foot], to[foot]);
    if (kind == BothFeetPlant) {
        const Slide right = meter.Measure(0, from[0], to[0]);
        // With both feet down the one that slides less is followed, which moves the body less.
        if (VecLength(right.offset) < VecLength(slide.offset)) {
            foot = 0;
            slide = right;
        }
    }
    if (VecLength(slide.offset) > kLargestInLegs * ComputeLegLengths(record)) return {};

    // The blend's share goes where it arises. The foot's own little way is made good over the whole
    // transition.
    const int frames = std::max((feet.end - feet.start + frame - 1) / frame, 1);
    // Frames are rounded up and both ends have an entry: 10 ticks at 4 a frame make 3 frames and 4
    // offsets.
    std::vector<Point> offsets(frames + 1);
    // Before the plant the clamp picks the zero entry, behind it the full sum, so the body doesn't
    // jump back when the foot lifts. For a slide that starts 4 frames into the transition, k = 6
    // reads entry 2.
    const auto follow = [&](const Slide& followed) {
        for (int k = 0; k <= frames; ++k) {
            const int at =
                std::clamp((feet.start - followed.start) / frame + k, 0, int(followed.ofBlend.size()) - 1);
            VecAdd(offsets[k], followed.ofBlend[at], offsets[k]);
        }
    };
    follow(slide);
    // The remainder grows from nothing to its whole: a foot's own -0.5 over 10 frames is -0.25 at
    // the fifth.
    for (int k = 0; k <= frames; ++k)
        for (int i : {0, 2})
            offsets[k][i] += (slide.offset[i] - slide.ofBlend.back()[i]) * float(k) / float(frames);
    // The other foot takes over only once the first has finished, so that no frame is corrected
    // for both. Of its slide just the blend's share is added.
    const int other = 1 - foot, next = std::max(from[other], to[foot]);
    if (!feet.focus && next < to[other]) follow(meter.Measure(other, next, to[other]));
    return SoftenOffsets(offsets);
}

void FixLegsAcrossClipTransitions(SkeletonRecord& record, const std::vector<TransitionFeet>& transitions,
                                  int window) {
    for (const TransitionFeet& feet : transitions) HoldPlantedFeet(record, feet, window);
    for (LimbRecord& leg : record.legs) {
        // A quaternion and its negative are the same rotation, but interpolating between opposite
        // signs takes the long way round. This runs after all transitions, because pinning and
        // thinning change which keys are neighbours.
        leg.keys.EnforceQuatContinuity();
        leg.keys.EnforceLinkQuatContinuity();
    }
}

}  // namespace kavel
