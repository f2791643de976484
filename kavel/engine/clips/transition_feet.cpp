#include "kavel/engine/clips/transition_feet.h"

#include <climits>
#include <utility>

#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/clips/transition_search.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Where a foot is, frame after frame.
class FootWay {
  public:
    FootWay(SkeletonRecord& record, int foot) : record(record), foot(foot) {}

    Point At(int time) {
        for (const auto& [known, place] : last)
            if (known == time) return place;
        Point feet[2];
        GetFootPivotPositions(record, time, feet);
        last[next ^= 1] = {time, feet[foot]};
        return feet[foot];
    }
    double StepAt(int time) {  // from the frame before
        const Point before = At(time - GetTicksPerFrame());
        return Distance(before, At(time));
    }

  private:
    SkeletonRecord& record;
    const int foot;
    std::pair<int, Point> last[2] = {{INT_MIN, {}}, {INT_MIN, {}}};
    int next = 0;
};

// The last time up to which the foot keeps its place. It is known to do so before the given one.
int FindPlantEnd(SkeletonRecord& record, int foot, int from) {
    const float threshold = GetStandingFootThreshold(record);
    const int frame = GetTicksPerFrame();
    int first = 0, last = 0, end = from - frame;
    GetKeyRange(record, &first, &last);
    FootWay way(record, foot);
    for (int t = from; t <= last && way.StepAt(t) < threshold; t += frame) end = t;
    return end;
}

// Where the key before holds it, or at that place: the body may be a little beside where it was, and a
// stretched leg would bend a lot for that.
void PlantKey(SkeletonRecord& record, int foot, int index, const Point* place) {
    LimbRecord& leg = record.legs[foot];
    const int time = leg.keys.track->keys[index].time;
    Point feet[2];
    if (place) GetFootPivotPositions(record, time, feet);
    EvaluateLegsAndComHeight(record, time);
    RunForwardKinematics(record, true);
    if (place) {
        Point way = *place - feet[foot];
        way.w = 0;
        MoveFoot(way, leg, record);
    }
    TakeEndOrientation(leg);
    for (LimbKeyRecord* pose : {&leg.keys.records.Edit(index), &leg.current}) {
        pose->solePivot = kBallPivot;
        pose->pivotDigit = pose->pivotLink = pose->digitPivot = 0;
        pose->ikBlend = 1;
        pose->ikSpace = kObjectSpace;
        pose->ikJoinedPivot = !place;
    }
    ComputeLimbPivotAtTime(record, leg, time);
    SetPartKeyAtTime(record, kLegOfSide[foot], time, SetKeyOnly,
                     GetPartAllLinkTracksMask(record, kLegOfSide[foot]));
}

void ThinKeysBehind(LimbKeyList& keys, int key, int window) {
    constexpr int kFrames = 5;
    const int start = keys.track->keys[key].time;
    const int end = keys.track->FindKeyAtOrBeforeTime(start + window);
    for (int i = end - 1; i > key; --i)
        if (keys.track->keys[i].time - start < kFrames * GetTicksPerFrame()) keys.DeleteKey(i);
}

// Without the frames in which a foot that stands still otherwise comes down or is lifted. False: it never
// does.
bool LeaveOutRolling(SkeletonRecord& record, int foot, int& start, int& end) {
    constexpr float kShareOfStanding = 0.1f;
    const int frame = GetTicksPerFrame();
    const double gone = GetStandingFootThreshold(record), still = kShareOfStanding * gone;
    FootWay way(record, foot);
    int first = start + frame;
    while (first <= end && way.StepAt(first) > still) first += frame;
    if (first > end) return false;
    const Point there = way.At(first);
    start = first - frame;
    int last = first;
    for (int t = first + frame; t <= end; t += frame) {
        const double away = Distance(there, way.At(t));
        if (away > gone) break;
        if (away <= still) last = t;
    }
    end = last;
    return true;
}

bool StandsWithin(SkeletonRecord& record, int foot, int start, int end) {
    const float threshold = GetStandingFootThreshold(record);
    FootWay way(record, foot);
    for (int t = start + GetTicksPerFrame(); t <= end; t += GetTicksPerFrame())
        if (way.StepAt(t) > threshold) return false;
    return true;
}

// Few keys: from a free one to one that is held now, a foot would go another way than it did.
void KeyFreeFootAt(int time, LimbKeyList& keys, const LimbKeyList& everyFrame, float legLength) {
    constexpr float kSamePlace = 0.2f;  // of the leg's length: a foot that stands rolls
    const KeyTrack& track = *keys.track;
    const int i = track.FindKeyAtOrBeforeTime(time);
    if (time <= track.keys[i].time || i + 1 == track.GetNumKeys() || !everyFrame.track->HasKeyAtTime(time))
        return;
    const LimbKeyRecord &before = keys.records[i], &after = keys.records[i + 1];
    const bool stands = HoldsPlace(before) && HoldsPlace(after) &&
                        Distance(before.ikTarget, after.ikTarget) < kSamePlace * legLength;
    if (stands) return;
    keys.InsertKeyAtTime(everyFrame.records[everyFrame.track->FindKeyAtOrBeforeTime(time)], time);
}

void HoldPlantedFeet(SkeletonRecord& record, SkeletonRecord& motion, const TransitionFeet& feet, int window) {
    constexpr float kLongestSlide = 0.5f;
    for (int foot = 0; foot < 2; ++foot) {
        int start = feet.plantStart[foot];
        if (start == -1) continue;
        int end = FindPlantEnd(motion, foot, feet.plantEnd[foot] == -1 ? feet.end : feet.plantEnd[foot]);
        // Feet that the path doesn't keep in place slide, and are held all the same: but not those that the
        // body takes along, while a clip waits for its turn with a foot in the air.
        if (!LeaveOutRolling(motion, foot, start, end) &&
            (feet.focus != NoFootPlants || !StandsWithin(motion, foot, start, end)))
            continue;
        LimbKeyList& keys = record.legs[foot].keys;
        const int first = keys.track->FindKeyAtOrBeforeTime(start - 1) + 1,
                  last = keys.track->FindKeyAtOrBeforeTime(end);
        if (first >= last) continue;
        Point there[2], here[2];
        GetFootPivotPositions(motion, keys.track->keys[first].time, there);
        GetFootPivotPositions(motion, keys.track->keys[last].time, here);
        const double slide = Distance(there[foot], here[foot]);
        if (slide > kLongestSlide * record.legs[foot].totalLength) continue;  // no leg would reach back
        for (int key = first; key <= last; ++key)
            PlantKey(record, foot, key, key > first ? nullptr : &there[foot]);
        const int frame = GetTicksPerFrame(), before = keys.track->keys[first].time - frame,
                  after = keys.track->keys[last].time + frame;
        // Only a foot that is pulled to its place has a way to go from there.
        if (slide > GetStandingFootThreshold(record))
            ThinKeysBehind(keys, last, window);
        else
            KeyFreeFootAt(after, keys, motion.legs[foot].keys, record.legs[foot].totalLength);
        KeyFreeFootAt(before, keys, motion.legs[foot].keys, record.legs[foot].totalLength);
    }
}

}  // namespace

TransitionKind GetTransitionKind(int start, int end, int right, int left) {
    constexpr int kEarlyFrames = 3;
    const int early = start + kEarlyFrames * GetTicksPerFrame();
    if (right <= early && left <= early) return BothFeetPlant;
    if (right == end && left == end) return NoFootPlants;
    return right < left ? RightFootPlantsFirst : LeftFootPlantsFirst;
}

void FixLegsAcrossClipTransitions(SkeletonRecord& record, SkeletonRecord& motion,
                                  const std::vector<TransitionFeet>& transitions, int window) {
    for (const TransitionFeet& feet : transitions) HoldPlantedFeet(record, motion, feet, window);
    for (LimbRecord& leg : record.legs) {
        leg.keys.EnforceQuatContinuity();
        leg.keys.EnforceLinkQuatContinuity();
    }
}

}  // namespace kavel
