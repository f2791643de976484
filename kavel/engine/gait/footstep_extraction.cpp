#include "kavel/engine/gait/footstep_extraction.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/gait/footstep_slopes.h"
#include "kavel/engine/gait/legs/foot_contact_search.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/footstep_search.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr float kHeld = 0.99f;  // IK blend
constexpr float kRadians = 0.017453292f;
constexpr float kSteepest = 0.25f;  // cosine of a sole that something can stand on

// Where a foot is at one time.
struct FootSample {
    Vec ground = {0, 0, 0};  // the point of the footstep that it would stand on
    float heading = 0;
    bool lies = false;   // its sole doesn't face the ground
    bool held = false;   // by keys
    bool hangs = false;  // from a leg that doesn't take it to where they hold it
    bool planted = false;
    bool mayStand = false;  // held in part, or keyed in each frame since the sample before
};
using FootSamples = std::vector<FootSample>;

FootSample SampleFoot(const SkeletonRecord& record, LimbRecord& leg, int time) {
    FootSample sample;
    Matrix& foot = leg.hand.worldMatrix;
    sample.heading = float(SafeAtan2(foot.z.x, foot.z.z));
    sample.lies = foot.x.y > -kSteepest;
    Point toAnkle, contactOffset;
    const Vec ankle = foot.origin;
    HandFootPose& pose = leg.current.pose;
    pose.orientation = MatrixMultiplyQuat(record.comMatrix, pose.rotation);
    UpdateAnglesFromQuat(pose);
    FootContact contact;
    FindFootContactPoint(leg, toAnkle, contactOffset, contact, time);
    sample.ground = ankle - toAnkle;
    return sample;
}

// Keys hold a foot in place; of a leg that follows an object they hold it there alone, and it stands on the
// ground where its keys were on footsteps.
bool IsOnGroundByKeys(const LimbRecord& leg, int time) {
    // Before the first key the leg is as posed there, but hangs on the body.
    if (!leg.keys.records.empty() && time < leg.keys.track->keys[0].time) return false;
    if (leg.current.ikBlend > kHeld && leg.current.ikSpace == kObjectSpace) return true;
    if (leg.keys.records.empty() || !HasLimbIKObjectMatrix(leg)) return false;
    const int k = leg.keys.track->FindKeyAtOrBeforeTime(time);
    return FootstepStateAtTime(leg.keys.records[k].footstepPhase, leg.keys.track->keys[k].time, time) < InAir;
}

bool HangsOverItsPlace(const SkeletonRecord& record, LimbRecord& leg) {
    constexpr float kOver = 0.015f;  // in leg lengths
    const LimbKeyRecord& pose = leg.current;
    if (pose.ikSpace != kObjectSpace || HasLimbIKObjectMatrix(leg)) return false;
    const Point place = LimbPointFromLocal(leg, record.rootMatrix, pose.firstPivot);
    return GetPivotOf(leg, pose).y - place.y > kOver * leg.totalLength;
}

// Whether a key was set in every frame of that time, also of a scene that had another frame rate then.
bool HasKeyInEveryFrame(const KeyTrack& keys, int start, int end) {
    constexpr int kFilmFrame = 200;  // ticks: 24 frames a second
    const int longest = std::max(GetTicksPerFrame(), kFilmFrame);
    int k = keys.FindKeyAtOrBeforeTime(start);
    if (k < 0 || keys.keys[k].time > start) return false;
    for (; keys.keys[k].time < end; ++k)
        if (k + 1 == keys.GetNumKeys() || keys.keys[k + 1].time - keys.keys[k].time > longest) return false;
    return true;
}

// Two keys beside each other in a walk were only set so; a few in a row were baked.
bool IsBaked(const KeyTrack& keys, int start, int end) {
    constexpr int kFewest = 3;  // frames
    const int frame = GetTicksPerFrame(), around = kFewest * frame - (end - start);
    for (int before = 0; before <= std::max(around, 0); before += frame)
        if (HasKeyInEveryFrame(keys, start - before, end + around - before)) return true;
    return false;
}

// Side 0 is the right foot.
void SampleFeet(SkeletonRecord& source, int start, int spacing, int count, bool byIK, FootSamples feet[2]) {
    for (int i = 0; i < count; ++i) {
        const int time = start + i * spacing;
        EvaluatePosture(source, time);
        bool held[2], heldInPart[2];
        for (int side = 0; side < 2; ++side) {
            const LimbKeyRecord& pose = source.legs[side].current;
            held[side] = byIK && IsOnGroundByKeys(source.legs[side], time);
            heldInPart[side] = pose.ikBlend > 0 && pose.ikSpace == kObjectSpace;
        }
        RunForwardKinematics(source, true);
        for (int side = 0; side < 2; ++side) {
            const bool hangs = held[side] && HangsOverItsPlace(source, source.legs[side]);
            feet[side].push_back(SampleFoot(source, source.legs[side], time));
            feet[side].back().planted = feet[side].back().held = held[side];
            feet[side].back().hangs = hangs;
            feet[side].back().mayStand =
                heldInPart[side] || IsBaked(*source.legs[side].keys.track, time - spacing, time);
        }
    }
}

// Behind its last key nothing holds a foot any more: it goes with the body, and stands as long as that stays.
// So does one that its last keys only reach for.
void ReleaseBehindLastKey(FootSamples& foot, const KeyTrack& keys, int start, int spacing, float legLength) {
    constexpr float kGone = 0.05f, kLifted = 0.015f;
    if (keys.keys.empty()) return;
    int last = std::max((keys.GetLastKeyTime() - start) / spacing, 0);
    int reached = std::min(last, int(foot.size()) - 1);
    while (reached > 0 && foot[reached].hangs) --reached;
    if (reached >= 0 && foot[reached].held) last = reached;
    const auto isGone = [&](int i) {
        const Vec way = foot[i].ground - foot[last].ground;
        return Length(way) > kGone * legLength || way.y > kLifted * legLength;
    };
    int i = last + 1;
    while (i < int(foot.size()) && !isGone(i)) ++i;
    for (; i < int(foot.size()); ++i) foot[i].planted = foot[i].held = foot[i].mayStand = false;
}

// A leg that stays stretched for long to where its keys hold the foot doesn't take it there any more.
void ReleaseWhereItHangs(FootSamples& foot) {
    constexpr int kLong = 30 * kGaitFrame;  // a foot may be planted for a swing that it would have to take
    for (int end = int(foot.size()); end > 0; --end) {
        if (!foot[end - 1].planted || (end < int(foot.size()) && foot[end].planted)) continue;
        int reached = end - 1;
        while (reached > 0 && foot[reached].planted && foot[reached].hangs) --reached;
        if (!foot[reached].planted || (end - 1 - reached) * GetTicksPerFrame() < kLong) continue;
        for (int i = reached + 1; i < end; ++i) foot[i].planted = foot[i].held = false;
    }
}

// Who takes a last step may have one frame left for it.
void ReleaseBeforeLastKey(FootSamples& foot, SkeletonRecord& source, int side, int end) {
    constexpr float kGone = 0.05f;  // in leg lengths
    if (foot.empty() || !foot.back().held) return;
    EvaluatePosture(source, end);
    if (IsOnGroundByKeys(source.legs[side], end)) return;
    RunForwardKinematics(source, true);
    const FootSample last = SampleFoot(source, source.legs[side], end);
    if (Distance(last.ground, foot.back().ground) > kGone * GetLegLength(source)) foot.back().planted = false;
}

// Feet that hardly move between two frames are planted in both.
void FindStillFrames(FootSamples& foot, const FootstepSearchSettings& search, float footLength) {
    const int count = int(foot.size());
    const float tolerance = search.fsExtractionTol * footLength;
    for (int i = 1; i < count; ++i) {
        foot[i].planted = Distance(foot[i].ground, foot[i - 1].ground) <= tolerance;
        if (foot[i].planted) foot[i - 1].planted = true;
    }
    const float verticalTolerance = search.fsVerticalTol * footLength;
    for (int i = 1; i < count && search.fsUseVerticalTol; ++i)
        if (std::abs(foot[i].ground.y - search.fsZLevel) > verticalTolerance) foot[i].planted = false;
}

// Closes gaps of one or two frames, but not those between the ground and the top of a flight or, where frames
// are long, between two footsteps, and takes away what lasts for three frames or fewer.
void SmoothPlantedFrames(FootSamples& foot, float tolerance, float footLength) {
    constexpr float kElsewhere = 0.5f;  // of the foot's length
    const int count = int(foot.size());
    const auto fill = [&](int gap, int end, bool planted) {
        for (int i = 0; i < end; ++i) {
            if (foot[i].planted == !planted || foot[i + gap + 1].planted == !planted) continue;
            const Vec way = foot[i + gap + 1].ground - foot[i].ground;
            const bool isElsewhere = std::abs(way.y) > float(gap + 1) * tolerance ||
                                     std::hypot(way.x, way.z) > kElsewhere * footLength;
            if (planted && isElsewhere) continue;
            for (int k = 1; k <= gap; ++k) foot[i + k].planted = planted;
        }
    };
    fill(1, count - 2, true);
    fill(2, count - 3, true);
    fill(3, count - 4, false);
}

// Nearly still at the top of a flight, a foot came from below and goes back there.
void LeaveOutSummits(FootSamples& foot, float tolerance) {
    constexpr int kAround = 3;  // frames
    const int count = int(foot.size());
    for (int first = 1, end; first < count; first = end) {
        end = first + 1;
        if (!foot[first].planted || foot[first - 1].planted) continue;
        while (end < count && foot[end].planted) ++end;
        if (end == count) break;
        const float before = foot[std::max(first - kAround, 0)].ground.y;
        const float after = foot[std::min(end + kAround - 1, count - 1)].ground.y;
        const float lowest = std::min(foot[first].ground.y, foot[end - 1].ground.y);
        if (std::max(before, after) + tolerance > lowest) continue;
        for (int i = first; i < end; ++i) foot[i].planted = false;
    }
}

void FindCapturedStands(FootSamples& foot, const FootstepSearchSettings& search, float footLength) {
    FindStillFrames(foot, search, footLength);
    const float tolerance = search.fsExtractionTol * footLength;
    SmoothPlantedFrames(foot, tolerance, footLength);
    LeaveOutSummits(foot, tolerance);
}

// Free keys may leave a foot for a long time where others hold it: it stands there as well.
void AddStandsBesideHeldOnes(FootSamples& foot, const std::vector<bool>& keepsPlace, float footLength) {
    constexpr float kSamePlace = 0.1f;  // of the foot's length
    constexpr int kLong = 10 * kGaitFrame;
    const int count = int(foot.size());
    const FootSamples held = foot;  // what is added leads no further: a foot may leave slowly
    const auto add = [&](int from, int way) {
        int i = from + way;
        while (i >= 0 && i < count && !foot[i].planted && keepsPlace[i] &&
               Distance(foot[i].ground, foot[from].ground) < kSamePlace * footLength)
            i += way;
        if (std::abs(i - from) * GetTicksPerFrame() <= kLong) return;
        while ((i -= way) != from) foot[i].planted = true;
    };
    for (int i = 0; i < count; ++i)
        if (held[i].planted) add(i, 1);
    for (int i = count - 1; i >= 0; --i)
        if (held[i].planted) add(i, -1);
}

// A foot that its keys lift from where they held it doesn't stand up there, however still it is kept.
void LeaveOutLiftedFeet(FootSamples& foot, float footLength) {
    constexpr float kLifted = 0.1f;  // of the foot's length
    float highest = INFINITY;
    for (FootSample& sample : foot) {
        if (!sample.planted)
            highest = INFINITY;
        else if (sample.held)
            highest = sample.ground.y + kLifted * footLength;
        else if (sample.ground.y > highest)
            sample.planted = false;
    }
}

// Captured and baked motions have a key in every frame, or only those that they need, and none holds the
// foot: it stands while it keeps its place. Shorter frames are looked at two or more at a time, since keys of
// a former frame rate may lie farther apart, and feet stray between them.
void AddStandsBetweenKeys(FootSamples& foot, bool neverHeld, FootstepSearchSettings search,
                          float footLength) {
    const int frame = GetTicksPerFrame(), step = std::max((kGaitFrame + frame / 2) / frame, 1);
    search.fsExtractionTol *= float(step * frame) / kGaitFrame;
    FootSamples seen;
    for (size_t i = 0; i < foot.size(); i += step) seen.push_back(foot[i]);
    FindCapturedStands(seen, search, footLength);
    std::vector<bool> keepsPlace;
    for (size_t i = 0; i < foot.size(); ++i) {
        const size_t before = i / step, after = std::min((i + step - 1) / step, seen.size() - 1);
        keepsPlace.push_back(!foot[i].lies && seen[before].planted && seen[after].planted);
        foot[i].planted |= (neverHeld || foot[i].mayStand) && keepsPlace[i];
    }
    AddStandsBesideHeldOnes(foot, keepsPlace, footLength);
    LeaveOutLiftedFeet(foot, footLength);
}

// The foot leaves the ground with the last key that holds it.
void LeaveOutLastFrames(FootSamples& foot) {
    for (size_t i = 1; i < foot.size(); ++i)
        if (!foot[i].planted) foot[i - 1].planted = false;
}

struct Stand {
    int side;
    int first;
    int frames;
    bool slides;
    Point position;
    float heading;
};

bool Slides(const FootSamples& foot, int first, int end, const FootstepSearchSettings& search,
            float legLength) {
    const float angle = search.fsSlidingAngle * kRadians, distance = search.fsSlidingDist * 0.02f * legLength;
    const FootSample& start = foot[first];
    return std::any_of(foot.begin() + first, foot.begin() + end, [&](const FootSample& sample) {
        return std::abs(ShortestAngleBetween(sample.heading, start.heading)) > angle ||
               std::hypot(sample.ground.x - start.ground.x, sample.ground.z - start.ground.z) > distance;
    });
}

// Recorded feet shake, and one that drags along is a little above the ground when its stand begins or ends.
float GetUsualHeight(const FootSamples& foot, int first, int end) {
    std::vector<float> heights;
    for (int i = first; i < end; ++i) heights.push_back(foot[i].ground.y);
    const auto middle = heights.begin() + (end - first) / 2;
    std::ranges::nth_element(heights, middle);
    return *middle;
}

// A foot may be keyed in the air for most of the time in which it is held.
float GetHeightOfGround(const FootSamples& foot, int first, int end, float lifted) {
    const float usual = GetUsualHeight(foot, first, end);
    float lowest = usual;
    for (int i = first; i < end; ++i) lowest = std::min(lowest, foot[i].ground.y);
    return usual - lowest > lifted ? lowest : usual;
}

// Keys hold a foot where it came down. One that slides goes on from where it comes to rest, but may be pulled
// off the ground there by a body that went too far. Others still sink a little at first.
void FindStands(const FootSamples& foot, int side, bool byIK, const FootstepSearchSettings& search,
                float legLength, std::vector<Stand>& stands) {
    constexpr float kSlid = 0.05f, kLifted = 0.05f;
    constexpr int kFewestFrames = 2;  // of a footstep
    const int count = int(foot.size());
    for (int first = 0, end; first < count; first = end) {
        end = first + 1;
        if (!foot[first].planted) continue;
        while (end < count && foot[end].planted) ++end;
        if (end - first < kFewestFrames) continue;
        const bool isHeld = std::any_of(foot.begin() + first, foot.begin() + end,
                                        [](const FootSample& sample) { return sample.held; });
        const Vec way = foot[end - 1].ground - foot[first].ground;
        const bool slid = std::hypot(way.x, way.z) > kSlid * legLength;
        const FootSample& chosen = foot[!byIK ? first + (end - first - 1) / 2 : slid ? end - 1 : first];
        const float usual = isHeld ? GetHeightOfGround(foot, first, end, kLifted * legLength)
                                   : GetUsualHeight(foot, first, end);
        const float height = isHeld && !slid ? chosen.ground.y
                             : byIK          ? std::min(chosen.ground.y, usual)
                                             : usual;
        const bool slides = (!byIK && !search.reduceKeys) || Slides(foot, first, end, search, legLength);
        stands.push_back({side,
                          first,
                          end - first,
                          slides,
                          {chosen.ground.x, height, chosen.ground.z, 1},
                          chosen.heading});
    }
}

// A foot that is held comes down and leaves the ground with a key. One that was set at another frame rate
// lies between two frames.
int GetTimeOfKeyBesideFrame(const KeyTrack& keys, int time) {
    int nearest = time, distance = GetTicksPerFrame();
    for (const Key& key : keys.keys) {
        if (std::abs(key.time - time) >= distance) continue;
        nearest = key.time;
        distance = std::abs(key.time - time);
    }
    return nearest;
}

// A body that leaves the ground flies. Where it hardly rises, for a time in which it would have to, something
// else carries it: it lies, sits or swims until its next footstep, and its feet are where they were posed.
void FindPeriodsWithoutFlight(FootprintTrack& track, SkeletonRecord& motion) {
    constexpr int kShortest = 15 * kGaitFrame;
    constexpr float kHardly = 0.3f;  // of the height that it would fly to
    const auto heightAt = [&motion](int time) {
        EvaluatePosture(motion, time);
        return motion.comMatrix.origin.y;
    };
    for (int i = 0; i < track.count; ++i) {
        int start, end, next;
        if (!track.GetFreeFormPeriod(i, &start, &end, &next)) continue;
        const int landing = track.EntryOf(next).start, duration = landing - start;
        if (duration < kShortest) continue;
        const float flight = GravityPerTick(motion) * float(duration) * float(duration) / 8;
        const float rise = heightAt(start + duration / 2) - (heightAt(start) + heightAt(landing)) / 2;
        if (rise < kHardly * flight) track.freeFormSteps.Set(i);
    }
    track.StoreFreeFormPeriods();
}

}  // namespace

bool ExtractFootstepsFromMotion(SkeletonRecord& target, SkeletonRecord& source,
                                const FootstepSearchSettings& search, FootstepOrigin standing, int frames) {
    const bool byIK = standing != FootstepOrigin::Capture;
    // How far feet move from frame to frame, and for how long, tells the same footsteps at every rate.
    const int frame = GetTicksPerFrame(), spacing = byIK ? frame : kGaitFrame;
    FootprintTrack& track = target.footsteps;
    track.Clear();
    int start = 0, end = (frames - 1) * frame;
    if (byIK) {
        int first = 0, last = 0;
        if (!GetKeyRange(target, &first, &last)) return false;
        target.motionStartFrame = first;
        start = first / frame * frame;
        end = last / frame * frame;
    }
    FootSamples feet[2];
    SampleFeet(source, start, spacing, (end - start) / spacing, byIK, feet);
    for (int side = 0; side < 2 && byIK; ++side)
        ReleaseBehindLastKey(feet[side], *source.legs[side].keys.track, start, spacing, GetLegLength(source));

    const LimbRecord& measures = target.legs[1];
    const float footLength = measures.hand.size[FrontLength];
    const auto isHeld = [](const FootSample& sample) { return sample.planted; };
    const bool neverHeld = std::ranges::none_of(feet[0], isHeld) && std::ranges::none_of(feet[1], isHeld);
    std::vector<Stand> stands;
    for (int side : {1, 0}) {
        FootSamples& foot = feet[side];
        if (byIK) {
            if (standing == FootstepOrigin::Motion) AddStandsBetweenKeys(foot, neverHeld, search, footLength);
            ReleaseWhereItHangs(foot);
            LeaveOutLastFrames(foot);
            ReleaseBeforeLastKey(foot, source, side, end);
        } else {
            if (!foot.empty()) foot[0].planted = false;
            FindCapturedStands(foot, search, footLength);
        }
        // A foot that stands in the second frame stood in the first; one frame alone makes no footstep there.
        if (start == 0 && foot.size() > 1) foot[0].planted = foot[1].planted;
        FindStands(foot, side, byIK, search, measures.linkLength[side], stands);
    }
    if (stands.empty()) return false;
    // One footstep that no key holds, or that is left of others, makes no walk: the rest of the motion would
    // go for it.
    if ((neverHeld || standing == FootstepOrigin::EditedKeys) && stands.size() == 1 &&
        stands[0].frames < int(feet[0].size()))
        return false;

    std::stable_sort(stands.begin(), stands.end(),
                     [](const Stand& a, const Stand& b) { return a.first < b.first; });
    const auto timeOf = [&](const Stand& stand, int sample) {
        const int time = RoundToFrame(start + sample * spacing);
        return byIK ? GetTimeOfKeyBesideFrame(*target.legs[stand.side].keys.track, time) : time;
    };
    for (const Stand& stand : stands) {
        const int i = track.count, time = timeOf(stand, stand.first);
        track.InsertStep(i, stand.side, time, timeOf(stand, stand.first + stand.frames) - time,
                         stand.position, stand.heading);
        if (stand.slides) track.keyedSteps.Set(i);
    }
    track.StoreEndTime(target);
    track.UnwrapHeadings();
    SetFootstepMatrices(track);
    track.Rebuild();
    if (byIK) TiltFootstepsToFeet(track, source);
    if (standing == FootstepOrigin::Motion) FindPeriodsWithoutFlight(track, source);
    return true;
}

static FootSample FootOfStep(const FootprintTrack& footsteps, int step, SkeletonRecord& motion, float part) {
    const StepEntry& entry = footsteps.EntryOf(step);
    const int time = entry.start + int((entry.End() - entry.start) * part);
    EvaluatePosture(motion, time);
    RunForwardKinematics(motion, true);
    return SampleFoot(motion, motion.legs[footsteps.sides[step]], time);
}

bool StandsOnFootsteps(const FootprintTrack& footsteps, SkeletonRecord& motion) {
    constexpr float kRolls = 0.25f;  // in leg lengths; one that swings goes farther
    for (int i = 0; i < footsteps.count; ++i) {
        Point way =
            FootOfStep(footsteps, i, motion, 0.75f).ground - FootOfStep(footsteps, i, motion, 0.25f).ground;
        way.y = 0;
        if (Length(way) > kRolls * GetLegLength(motion)) return false;
    }
    return true;
}

void PutFootstepsUnderFeet(FootprintTrack& footsteps, SkeletonRecord& motion) {
    for (int i = 0; i < footsteps.count; ++i) {
        const FootSample foot = FootOfStep(footsteps, i, motion, 0.5f);
        footsteps.positions[i] = {foot.ground.x, foot.ground.y, foot.ground.z, 1};
        footsteps.headings[i] = foot.heading;
    }
    footsteps.UnwrapHeadings();
    SetFootstepMatrices(footsteps);
}

void StampFootstepPhasesIntoKeys(SkeletonRecord& record, FootprintTrack& footsteps, bool legKeysToo) {
    const int start = footsteps.GetStartTime(), end = footsteps.GetEndTime();
    const auto stamp = [&](auto& list, auto store) {
        for (int k = 0; k < list.track->GetNumKeys(); ++k) {
            const int time = list.track->keys[k].time;
            if (time < start || time > end) continue;
            const int phases[2] = {footsteps.GetPhaseAt(0, time), footsteps.GetPhaseAt(1, time)};
            store(list.records.Edit(k), phases, phases[0] == phases[1] ? phases[0] : int(OnGround));
        }
    };
    for (int side = 0; legKeysToo && side < 2; ++side)
        stamp(record.legs[side].keys, [side](LimbKeyRecord& key, const int* phases, int) {
            key.footstepPhase = phases[side];
            key.ikBlend = 0;
            key.ikSpace = 0;
        });
    stamp(record.horizontalKeys, [](HorizontalKeyRecord& key, const int* phases, int both) {
        std::copy_n(phases, 2, key.legStates);
        key.supportState = both;
    });
    stamp(record.verticalKeys,
          [](VerticalKeyRecord& key, const int* phases, int) { std::copy_n(phases, 2, key.phase); });
    stamp(record.turnKeys, [](TurnKeyRecord& key, const int*, int both) { key.support = both; });
    footsteps.activeSteps.SetAll();
}

}  // namespace kavel
