#include "kavel/engine/gait/legs/leg_key_timing.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr int kRoll = 4 * kGaitFrame;  // in which a foot comes down, or is lifted
constexpr int kShortestSwing = 10 * kGaitFrame;

float FractionOf(int part, int whole) {
    return whole == 0 ? 0 : float(part) / float(whole);
}

// Where something lies in a time that lasts longer or shorter now, of which the first and the last moments
// last as long as they did.
float OffsetBetweenEnds(float before, float former, float now, float first, float last) {
    if (before <= first) return before;
    if (before >= former - last) return now - (former - before);
    return first + (before - first) * (now - first - last) / (former - first - last);
}

// How far behind the start of a footstep a key lies that now lasts longer or shorter. A foot comes down and
// is lifted as fast as before: stretched with a long stand, its toes would hang above the ground.
float OffsetOnFootstep(const Key& key, int length) {
    const float former = float(key.footstepPeriodLength), before = key.footstepFraction * former;
    const float now = float(length), longest = kRoll;
    const float roll = std::min(longest, former / 2);
    if (now < 3 * longest || (former < 3 * longest && now < former)) return key.footstepFraction * now;
    return OffsetBetweenEnds(before, former, now, roll, roll);
}

constexpr float kAlmostHalf = 0.45f;

// Whether there was a gap in a swing, as deleted footsteps leave it: both feet were in the air for longer
// than in a flight.
bool HadGap(const FootprintTrack& track, const Key& key) {
    constexpr int kLongestFlight = 18 * kGaitFrame;
    const int start = key.footstepPeriodStart, end = start + key.footstepPeriodLength;
    return std::ranges::any_of(track.savedTransitions, [=](const GaitTransition& transition) {
        return transition.support == 0 && transition.length > kLongestFlight && transition.time < end &&
               transition.time + transition.length > start;
    });
}

// How far behind the lift-off an animator's pose lies in a swing that now lasts longer or shorter. Beside one
// of its footsteps the foot would kick with less time for the way there: that lasts as long as it did. Where
// a gap closes that footsteps left, all poses stay as far from the nearer one that is still there.
float OffsetOfPose(const FootprintTrack& track, const Key& pose, int length) {
    constexpr float kWay = 6 * kGaitFrame;
    const float former = float(pose.footstepPeriodLength), now = float(length);
    const float before = pose.footstepFraction * former;
    if (pose.footstepPeriodKind == AfterFootstep && former - now > std::max<float>(now, kShortestSwing) &&
        HadGap(track, pose))
        return 2 * before <= former ? before : now - (former - before);
    const float way = std::clamp(kAlmostHalf * std::min(former, now), 0.0f, kWay);
    const float wayOn = pose.footstepPeriodKind == AfterFootstep ? way : 0;  // or it lands nowhere
    return OffsetBetweenEnds(before, former, now, way, wayOn);
}

// The keys of the gait keep their part of the swing, and before and behind an animator's pose their part of
// the way there, the last moment of which lasts as long as it did: else they would pass the pose, or the foot
// would kick from one to the other. Poses far from the middle of the swing change nothing in its other half.
float OffsetInSwing(const FootprintTrack& track, const SharedList<Key>& keys, const Key& key, int length) {
    constexpr float kMoment = kGaitFrame;
    constexpr float kFar = 2.8f * kGaitFrame;  // between frames: rounding mustn't decide on the way back
    if (key.posedBy == PosedBy::Animator) return OffsetOfPose(track, key, length);
    const float former = float(key.footstepPeriodLength), now = float(length);
    const float before = key.footstepFraction * former;
    if (former == now) return before;
    struct Place {
        float former, now;
        bool isPose = false;
    };
    Place last{0, 0}, next{former, now};
    const Place middle{former / 2, now / 2};
    const auto goAlongWith = [&](const Place& place) {
        if (place.former <= before && place.former >= last.former) last = place;
        if (place.former > before && place.former < next.former) next = place;
    };
    bool isMiddleFree = true;
    for (const Key& pose : keys) {
        if (pose.posedBy != PosedBy::Animator || pose.footstepPeriodKind != key.footstepPeriodKind ||
            pose.footstepIndex != key.footstepIndex)
            continue;
        const Place place{pose.footstepFraction * former, OffsetOfPose(track, pose, length), true};
        isMiddleFree &= std::abs(place.former - middle.former) >= kFar;
        isMiddleFree &= std::abs(place.now - middle.now) >= kFar;
        goAlongWith(place);
    }
    if (isMiddleFree) goAlongWith(middle);
    const float wayBefore = next.former - last.former, way = next.now - last.now;
    const float moment = std::clamp(kAlmostHalf * std::min(wayBefore, way), 0.0f, kMoment);
    return last.now + OffsetBetweenEnds(before - last.former, wayBefore, way, last.isPose ? moment : 0,
                                        next.isPose ? moment : 0);
}

// How far behind the start of its period, which lasts longer or shorter now, a key lies.
int OffsetInPeriod(const FootprintTrack& track, const SharedList<Key>& keys, const Key& key, int length) {
    if (key.footstepPeriodKind == OnFootstep) return int(OffsetOnFootstep(key, length) + 0.5f);
    if (key.footstepPeriodKind == AfterFootstep || key.footstepPeriodKind == AfterLastOfSide)
        return int(OffsetInSwing(track, keys, key, length) + 0.5f);
    if (key.footstepPeriodKind != InFreeFormPeriod || length == 0)
        return int(key.footstepFraction * float(length) + 0.5f);
    // Whole bodies are posed there. The leg's key stays with those of the other parts, whose places count up
    // to a frame behind the next footstep's start.
    const double former = key.footstepPeriodLength, beyond = GetTicksPerFrame() + kGaitFrame;
    return int(key.footstepFraction * former * (length + beyond) / (former + beyond) + kRoundingError);
}

// Where a key has its place, after the edit. False when the footstep is gone.
bool FindInterval(const FootprintTrack& track, int side, const Key& key, int* start, int* length) {
    const int index = key.footstepIndex;
    if (key.footstepPeriodKind == InFreeFormPeriod) {
        // It began where a foot was lifted. Footsteps of both feet may have changed their order since.
        const auto begins = [&key](const GaitTransition& transition) {
            return transition.liftOff && transition.time == key.footstepPeriodStart;
        };
        const auto lifted = std::ranges::find_if(track.savedTransitions, begins);
        if (lifted == track.savedTransitions.end()) return false;
        const StepList& steps = track.sideLists[lifted->eventSide];
        const size_t slot = lifted->eventSide ? lifted->slot1 : lifted->slot0, following = slot + 1;
        if (slot >= steps.size()) return false;
        const int stepEnd = steps[slot].End();
        // It ended with the next footstep. Where that one comes at once now, a period behind it is another
        // one.
        const auto landed = std::next(lifted);
        const bool isLast = landed == track.savedTransitions.end() || landed->liftOff;
        const StepList& next = track.sideLists[isLast ? lifted->eventSide : landed->eventSide];
        const size_t nextSlot = isLast ? following : landed->eventSide ? landed->slot1 : landed->slot0;
        const auto isBehind = [](const FreeFormPeriod& period, const StepList& list, size_t i) {
            return i < list.size() && period.start >= list[i].start;
        };
        // The other foot may be the last to leave the ground now.
        *start = stepEnd;
        *length = 0;
        VisitFreeFormPeriods(track, [&](const FreeFormPeriod& period) {
            if (period.start < stepEnd || isBehind(period, steps, following) ||
                isBehind(period, next, nextSlot))
                return false;
            *start = period.start;
            *length = period.end - period.start;
            return true;
        });
        return true;
    }
    const int trackStart = track.GetStartTime();
    const int trackEnd = track.GetEndTime();
    if (key.footstepPeriodKind == SideWithoutFootsteps) {
        *start = trackStart;
        *length = trackEnd - trackStart;
        return true;
    }

    const StepList& steps = track.sideLists[side];
    if (index < 0 || index >= int(steps.size())) return false;
    const StepEntry& entry = steps[index];
    const int next = index + 1 < int(steps.size()) ? steps[index + 1].start : entry.End();
    switch (key.footstepPeriodKind) {
        case OnFootstep:
            *start = entry.start;
            *length = entry.duration;
            return true;
        case AfterFootstep:
            *start = entry.End();
            *length = next - entry.End();
            return true;
        case AfterLastOfSide:
            *start = entry.End();
            *length = trackEnd - entry.End();
            return true;
        case BeforeFirstOfSide:
            *start = trackStart;
            *length = entry.start - trackStart;
            return true;
        default: return false;
    }
}

double FormerTimeOf(const Key& key) {
    return key.footstepPeriodStart + double(key.footstepFraction) * key.footstepPeriodLength;
}

// How much of a period in free form lies between its start, or its end, and the leg's next pose within it.
// What only lifts the foot on its way there is none.
int GetRoomBesidePoses(const FootprintTrack& track, const SharedList<Key>& keys, const Key& posed, int length,
                       bool isAtStart) {
    int room = length;
    for (const Key& key : keys) {
        if (key.footstepPeriodKind != InFreeFormPeriod ||
            key.footstepPeriodStart != posed.footstepPeriodStart || key.posedBy == PosedBy::Gait)
            continue;
        const int behind = OffsetInPeriod(track, keys, key, length);
        room = std::min(room, isAtStart ? behind : length - behind);
    }
    return std::max(room, 0);
}

// A foot may still be in the air when the animator's poses begin, or be so behind them. These have times of
// their own, and a key of the swing around them keeps to its part of it. Where most of its time is gone, the
// foot only goes the end of its way that lies next to them: nothing for a key that belonged to the rest. It
// doesn't dash there, but arrives a moment later. With more time an animator's pose of the foot stays as far
// from its own footsteps: these may follow.
std::optional<int> KeepBesidePoses(const FootprintTrack& track, int side, const SharedList<Key>& keys,
                                   const Key& key, const Interval& swing, int time) {
    constexpr double kMost = 0.6;
    constexpr int kNear = 4 * kGaitFrame;
    const double former = FormerTimeOf(key);
    for (const Key& posed : keys) {
        int start = 0, length = 0;
        if (posed.footstepPeriodKind != InFreeFormPeriod || posed.footstepPeriodLength == 0 ||
            !FindInterval(track, side, posed, &start, &length) || length == 0)
            continue;
        const int formerStart = key.footstepPeriodStart, formerEnd = formerStart + key.footstepPeriodLength;
        const int posedStart = posed.footstepPeriodStart, posedEnd = posedStart + posed.footstepPeriodLength;
        if (posedStart >= formerEnd || posedEnd <= formerStart) continue;  // it isn't in this swing
        const bool isBefore = former < FormerTimeOf(posed);
        const Interval was = isBefore ? Interval(formerStart, posedStart) : Interval(posedEnd, formerEnd);
        const Interval is = isBefore ? Interval(swing.Start(), start) : Interval(start + length, swing.End());
        const int wasLong = was.End() - was.Start(), isLong = is.End() - is.Start();
        if (isLong <= 0) return {};
        if (isLong >= kMost * wasLong && isLong <= wasLong / kMost) {
            const double part = (former - was.Start()) / std::max(wasLong, 1);
            return is.Start() + int(std::clamp(part, 0.0, 1.0) * isLong + 0.5);
        }
        if (isLong > wasLong && key.posedBy == PosedBy::Animator) return time;
        const int lacking = std::clamp(std::min(wasLong, kShortestSwing) - isLong, 0,
                                       GetRoomBesidePoses(track, keys, posed, length, isBefore) / 2);
        const int beside = int(std::abs(former - (isBefore ? was.End() : was.Start())) + 0.5);
        const int own = isLong + lacking;
        if (beside > own - std::min(kNear, own / 3)) return {};
        return isBefore ? is.End() + lacking - beside : is.Start() - lacking + beside;
    }
    if (time <= swing.Start() || swing.End() <= time) return {};  // posed in a swing that is gone
    return time;
}

bool HasLiftOffAt(const StepList& steps, const LimbKeyList& list, int time) {
    return std::ranges::any_of(list.track->keys, [&](const Key& key) {
        return key.footstepPeriodKind == OnFootstep && key.footstepFraction >= 1 &&
               key.footstepIndex < int(steps.size()) && steps[key.footstepIndex].End() == time;
    });
}

// A foot that stood only for a moment has no key between coming down and being lifted. On a footstep that
// lasts much longer now it would roll all the time.
void StandBeforeLiftOffs(LimbKeyList& list) {
    const int longest = 2 * kRoll;
    for (int i = list.track->GetNumKeys() - 1; i > 0; --i) {
        const Key &down = list.track->keys[i - 1], &lifted = list.track->keys[i];
        if (down.footstepPeriodKind != OnFootstep || lifted.footstepPeriodKind != OnFootstep ||
            down.footstepIndex != lifted.footstepIndex || lifted.footstepFraction < 1)
            continue;
        const int former = int((1 - down.footstepFraction) * float(down.footstepPeriodLength) + 0.5f);
        if (former <= 0 || former > longest || lifted.time - down.time <= former + longest) continue;
        LimbKeyRecord stands = list.records[i - 1];
        stands.footstepPhase = OnGround;
        list.InsertKeyAtTime(stands, lifted.time - former);
    }
}

// To its place between these footsteps. Without any time left there it goes.
void RetimeKey(LimbKeyList& list, int i, const FootprintTrack& footsteps, int side) {
    const Key& key = list.track->keys[i];
    if (key.footstepPeriodLength == 0) return;  // it had no place between footsteps
    if (key.footstepPeriodKind == AfterAllFootsteps)
        return list.track->SetKeyTime(i, footsteps.GetEndTime() + key.footstepPeriodLength);
    int start, length;
    if (!FindInterval(footsteps, side, key, &start, &length)) return;
    // Coming down and being lifted belong to the footstep, whatever is locked.
    const bool mayStay = !IsFootstepEdge(key) && start < key.time && key.time < start + length;
    if (mayStay && adaptLocks[AdaptLockTime] && length != key.footstepPeriodLength && key.footstepLocked == 0)
        return;
    std::optional<int> time = start + OffsetInPeriod(footsteps, list.track->keys, key, length);
    if (key.footstepPeriodKind == AfterFootstep)
        time = KeepBesidePoses(footsteps, side, list.track->keys, key, {start, start + length}, *time);
    // Lifted before its first footstep or after its last one, the foot now stands all the time. Posed
    // freely until then, it leaves the ground as it was keyed to there, and stays down where it stands now.
    const StepList& steps = footsteps.sideLists[side];
    const bool hasPlace = key.footstepPeriodKind == InFreeFormPeriod
                              ? !StandsAt(steps, *time) && (length > 0 || !HasLiftOffAt(steps, list, start))
                              : time && length > 0;
    if (hasPlace)
        list.track->SetKeyTime(i, *time);
    else
        list.DeleteKey(i);
}

}  // namespace

KeyTiming FootprintTrack::GetKeyTiming(int side, int time, int lastKeyTime) const {
    const auto timing = [time](TimingKind kind, int index, int start, int end) {
        return KeyTiming{index, kind, FractionOf(time - start, end - start), start, end - start};
    };
    const int trackStart = GetStartTime();
    const int trackEnd = GetEndTime();
    const StepList& steps = sideLists[side];
    if (steps.empty()) return timing(SideWithoutFootsteps, -1, trackStart, trackEnd);

    int start, end, footstep, next;
    if (FindFreeFormPeriodAt(time, &start, &end, &footstep, &next))
        return timing(InFreeFormPeriod, footstep, start, end);

    for (int i = 0; i < int(steps.size()); ++i) {
        if (time < steps[i].start)
            return i == 0 ? timing(BeforeFirstOfSide, 0, trackStart, steps[0].start)
                          : timing(AfterFootstep, i - 1, steps[i - 1].End(), steps[i].start);
        if (time <= steps[i].End()) return timing(OnFootstep, i, steps[i].start, steps[i].End());
    }
    const int last = int(steps.size()) - 1;
    const int lastEnd = steps[last].End();
    if (time <= trackEnd) return timing(AfterLastOfSide, last, lastEnd, trackEnd);
    return {last, AfterAllFootsteps, FractionOf(time - lastEnd, lastKeyTime - lastEnd), lastEnd,
            time - trackEnd};
}

void RecordLegKeyTiming(const FootprintTrack& footsteps, int side, Key& key, int lastKeyTime) {
    const KeyTiming timing = footsteps.GetKeyTiming(side, key.time, lastKeyTime);
    key.footstepFraction = timing.fraction;
    key.footstepIndex = timing.index;
    key.footstepPeriodKind = timing.kind;
    key.footstepPeriodStart = timing.start;
    key.footstepPeriodLength = timing.length;
}

void RecordLegKeyTiming(SkeletonRecord& record) {
    for (int side = 0; side < 2; ++side) {
        KeyTrack* track = record.legs[side].keys.track.get();
        if (!track) continue;
        const int last = track->GetLastKeyTime();
        for (Key& key : track->keys.EditAll()) RecordLegKeyTiming(record.footsteps, side, key, last);
    }
}

bool IsFootstepEdge(const Key& key) {
    return key.footstepPeriodKind == OnFootstep && (key.footstepFraction <= 0 || key.footstepFraction >= 1);
}

int GetFormerTime(const Key& key) {
    return int(FormerTimeOf(key) + 0.5);
}

bool IsMovedInTime(const Key& key) {
    constexpr double kRounding = 1;  // ticks
    return std::abs(FormerTimeOf(key) - key.time) > kRounding;
}

void RetimeLegKeysToFootsteps(SkeletonRecord& record) {
    const FootprintTrack& footsteps = record.footsteps;
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& list = record.legs[side].keys;
        if (!list.track) continue;
        for (int i = list.track->GetNumKeys() - 1; i >= 0; --i) RetimeKey(list, i, footsteps, side);
        list.PutKeysInOrder();
        StandBeforeLiftOffs(list);
    }
}

}  // namespace kavel
