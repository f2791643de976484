#include "kavel/engine/clips/transition_feet.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>

#include "kavel/engine/clips/transition_search.h"
#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limb_pivots.h"
#include "kavel/engine/posture/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"

namespace kavel {
namespace {

// On the ground.
struct FeetPlaces {
    Point places[2];
};

FeetPlaces GetFeet(SkeletonRecord& record) {
    FeetPlaces feet;
    RunForwardKinematics(record, true);
    for (int foot = 0; foot < 2; ++foot) {
        feet.places[foot] = GetFootPivotPosition(record.legs[foot], 0, 0, 0, true);
        feet.places[foot].y = 0;
    }
    return feet;
}

// What the feet do by themselves in the frame before, on the ground: one that stands still rolls a little.
FeetPlaces GetFeetWays(const ClipMoment& moment) {
    Point before[2], now[2];
    GetFootPivotPositions(*moment.clip, moment.before, before);
    GetFootPivotPositions(*moment.clip, moment.time, now);
    FeetPlaces ways;
    for (int foot = 0; foot < 2; ++foot) {
        Point& way = ways.places[foot];
        way = now[foot] - before[foot];
        way.y = way.w = 0;
        LayOnPath(moment, way);
    }
    return ways;
}

// How far a foot that stands in both clips has to go back in a frame, since the blend took it along.
struct FrameSlide {
    float rest[2] = {0, 0};  // 1: it stands still; 0: it doesn't stand
    Point back[2];
};

std::vector<FrameSlide> MeasureSlides(SkeletonRecord& record, int start, int frames,
                                      const std::function<void(int)>& pose,
                                      const std::function<BlendedClips(int)>& clipsAt) {
    const float threshold = GetStandingFootThreshold(record);
    const auto feetAt = [&](int t) {
        pose(t);
        return GetFeet(record);
    };
    std::vector<FrameSlide> slides(frames + 1);
    FeetPlaces now;
    int posed = -1;  // the frame that now is of
    bool isOver = false;  // the first clip was gone in the frame before: a held one may follow alone
    for (int k = 1; k <= frames; ++k) {
        const int t = start + k * KavGetTicksPerFrame();
        const BlendedClips clips = clipsAt(t);
        const FeetPlaces to = GetFeetWays(clips.to), from = isOver ? to : GetFeetWays(clips.from);
        isOver = clips.weight >= 1;
        FrameSlide& slide = slides[k];
        for (int foot = 0; foot < 2; ++foot) {
            const double way = std::max(Length(from.places[foot]), Length(to.places[foot]));
            slide.rest[foot] = std::max(1 - float(way) / threshold, 0.0f);
        }
        if (slide.rest[0] <= 0 && slide.rest[1] <= 0) continue;
        const FeetPlaces before = posed == k - 1 ? now : feetAt(t - KavGetTicksPerFrame());
        now = feetAt(t);
        posed = k;
        // A clip that stands until it begins lets go of feet while it takes over: the body gets going.
        const float hold = clips.to.before == clips.to.time ? std::min(2 * (1 - clips.weight), 1.0f) : 1;
        for (int foot = 0; foot < 2; ++foot)
            for (int i : {0, 2})
                slide.back[foot][i] =
                    hold * (before.places[foot][i] - now.places[foot][i] +
                            std::lerp(from.places[foot][i], to.places[foot][i], clips.weight));
    }
    return slides;
}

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
        const Point before = At(time - KavGetTicksPerFrame());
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
    const int frame = KavGetTicksPerFrame();
    int first = 0, last = 0, end = from - frame;
    GetKeyRange(record, &first, &last);
    FootWay way(record, foot);
    for (int t = from; t <= last && way.StepAt(t) < threshold; t += frame) end = t;
    return end;
}

// Where the key before holds it, or where it is.
void PlantKey(SkeletonRecord& record, int foot, int index, bool isHeldBefore) {
    LimbRecord& leg = record.legs[foot];
    const int time = leg.keys.track->keys[index].time;
    EvaluateLegsAndComHeight(record, time, 1);
    RunForwardKinematics(record, true);
    TakeEndOrientation(leg);
    for (LimbKeyRecord* pose : {&leg.keys.records.Edit(index), &leg.current}) {
        pose->solePivot = kBallPivot;
        pose->pivotDigit = pose->pivotLink = pose->digitPivot = 0;
        pose->ikBlend = 1;
        pose->ikSpace = kObjectSpace;
        pose->ikJoinedPivot = isHeldBefore;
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
        if (keys.track->keys[i].time - start < kFrames * KavGetTicksPerFrame()) keys.DeleteKey(i);
}

// Without the frames in which a foot that stands still otherwise comes down or is lifted. False: it never
// does.
bool LeaveOutRolling(SkeletonRecord& record, int foot, int& start, int& end) {
    constexpr float kShareOfStanding = 0.1f;
    const int frame = KavGetTicksPerFrame();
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
        // Feet that the path doesn't keep in place slide, and are held all the same.
        if (!LeaveOutRolling(motion, foot, start, end) && feet.focus != NoFootPlants) continue;
        LimbKeyList& keys = record.legs[foot].keys;
        const int first = keys.track->FindKeyAtOrBeforeTime(start - 1) + 1,
                  last = keys.track->FindKeyAtOrBeforeTime(end);
        if (first >= last) continue;
        Point there[2], here[2];
        GetFootPivotPositions(motion, keys.track->keys[first].time, there);
        GetFootPivotPositions(motion, keys.track->keys[last].time, here);
        const double slide = Distance(there[foot], here[foot]);
        if (slide > kLongestSlide * record.legs[foot].totalLength) continue;  // no leg would reach back
        for (int key = first; key <= last; ++key) PlantKey(record, foot, key, key > first);
        const int frame = KavGetTicksPerFrame(), before = keys.track->keys[first].time - frame,
                  after = keys.track->keys[last].time + frame;
        // Only a foot that is pulled to its place has a way to go from there.
        if (slide > GetStandingFootThreshold(record))
            ThinKeysBehind(keys, last, window);
        else
            KeyFreeFootAt(after, keys, motion.legs[foot].keys, record.legs[foot].totalLength);
        KeyFreeFootAt(before, keys, motion.legs[foot].keys, record.legs[foot].totalLength);
    }
}

// While the leading foot rolls before it is lifted, the other one takes over.
Point GetStep(const FrameSlide& slide, int leading, bool otherCounts) {
    const int other = 1 - leading;
    const float share = otherCounts ? slide.rest[other] * (1 - slide.rest[leading]) : 0;
    return Lerp(slide.back[leading], slide.back[other], share / (share + slide.rest[leading]));
}

// The foot that the body follows in each frame, or -1: the one that stands first, until it is lifted. Of two
// that begin at once it is the given one.
std::vector<int> FollowFeet(const std::vector<FrameSlide>& slides, const bool (&counts)[2], int first) {
    std::vector<int> leading(slides.size(), -1);
    for (std::size_t k = 1; k < slides.size(); ++k) {
        const auto stands = [&](int foot) { return foot >= 0 && counts[foot] && slides[k].rest[foot] > 0; };
        for (int foot : {1 - first, first, leading[k - 1]})
            if (stands(foot)) leading[k] = foot;
    }
    return leading;
}

// How far standing feet still slide, all together.
double GetSlideLeft(const std::vector<FrameSlide>& slides, const bool (&counts)[2],
                    const std::vector<int>& leading) {
    double slide = 0;
    for (std::size_t k = 1; k < slides.size(); ++k) {
        if (leading[k] < 0) continue;
        const Point step = GetStep(slides[k], leading[k], counts[1 - leading[k]]);
        for (int foot = 0; foot < 2; ++foot)
            slide += slides[k].rest[foot] * Distance(slides[k].back[foot], step);
    }
    return slide;
}

std::vector<int> ChooseLeadingFeet(const std::vector<FrameSlide>& slides, const bool (&counts)[2]) {
    const std::vector<int> right = FollowFeet(slides, counts, 0), left = FollowFeet(slides, counts, 1);
    return GetSlideLeft(slides, counts, right) < GetSlideLeft(slides, counts, left) ? right : left;
}

// The body goes over from one foot to the next little by little, while none stands.
void FadeSteps(std::vector<Point>& steps, const std::vector<int>& leading) {
    constexpr int kFadeTime = 3 * kGaitFrame;
    const int count = int(steps.size()), frame = KavGetTicksPerFrame();
    const std::vector<Point> ofFeet = steps;
    for (int k = 1; k < count; ++k)
        for (int side : {-1, 1})
            for (int away = 1; leading[k] < 0 && away * frame < kFadeTime; ++away) {
                const int near = k + side * away;
                if (near < 1 || near >= count) break;
                if (leading[near] < 0) continue;
                for (int i : {0, 2}) steps[k][i] += ofFeet[near][i] * (1 - float(away * frame) / kFadeTime);
                break;
            }
}

}  // namespace

TransitionKind GetTransitionKind(int start, int end, int right, int left) {
    constexpr int kEarlyFrames = 3;
    const int early = start + kEarlyFrames * KavGetTicksPerFrame();
    if (right <= early && left <= early) return BothFeetPlant;
    if (right == end && left == end) return NoFootPlants;
    return right < left ? RightFootPlantsFirst : LeftFootPlantsFirst;
}

std::vector<Point> MeasureFootSlide(SkeletonRecord& record, const TransitionFeet& feet,
                                    const std::function<void(int)>& pose,
                                    const std::function<BlendedClips(int)>& clipsAt) {
    if (feet.focus == NoFootPlants || (feet.plantStart[0] == -1 && feet.plantStart[1] == -1)) return {};
    const int frames = std::max(feet.end - feet.start, 0) / KavGetTicksPerFrame();
    const std::vector<FrameSlide> slides = MeasureSlides(record, feet.start, frames, pose, clipsAt);
    const bool counts[2] = {feet.focus != LeftFootPlantsFirst, feet.focus != RightFootPlantsFirst};
    const std::vector<int> leading = ChooseLeadingFeet(slides, counts);
    std::vector<Point> offsets(frames + 1);
    for (int k = 1; k <= frames; ++k)
        if (leading[k] >= 0) offsets[k] = GetStep(slides[k], leading[k], counts[1 - leading[k]]);
    FadeSteps(offsets, leading);
    for (int k = 1; k <= frames; ++k) offsets[k] += offsets[k - 1];
    return offsets;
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
