#include "kavel/engine/editing/poses_between_footsteps.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "kavel/engine/gait/body/body_key_lists.h"
#include "kavel/engine/gait/body/walks_in_air.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/upper_body_generation.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// When the figure is posed freely, from the last footstep there to the next one.
std::vector<Interval> FindPosedTimes(const FootprintTrack& footsteps) {
    std::vector<Interval> times;
    VisitFreeFormPeriods(footsteps, [&times](const FreeFormPeriod& period) {
        const Interval time(period.start, period.end + KavGetTicksPerFrame());
        if (times.empty() || !(times.back() == time)) times.push_back(time);  // both feet may leave together
        return false;
    });
    return times;
}

constexpr int kShortestPose = 10 * kGaitFrame;

// Who is posed to lie, or to sit, can't stand on footsteps that come there. He may be bending down as one
// begins, or land on it from above.
bool LiesOnFootsteps(SkeletonRecord& record, const Interval& posed) {
    constexpr float kUpright = 0.5f;  // cosine
    constexpr float kSitting = 0.6f;  // in leg lengths
    const FootprintTrack& track = record.footsteps;
    for (const StepList& steps : track.sideLists)
        for (const StepEntry& step : steps) {
            const int middle = step.start + step.duration / 2;
            const float ground =
                std::min(track.positions[step.step].y, track.positions[std::max(step.step - 1, 0)].y);
            for (const int time : {step.start, middle, step.End()}) {
                if (time <= posed.Start() || time >= posed.End()) continue;
                EvaluatePosture(record, time, 1);
                RunForwardKinematics(record, true);
                const float height = record.comMatrix.origin.y - ground;
                if (record.comMatrix.y.y < kUpright) return true;
                if (time == middle && height < kSitting * GetLegLength(record)) return true;
            }
        }
    return false;
}

bool LiesWithin(const TurnKeyList& turns, const Interval& posed) {
    constexpr float kUpright = 0.5f;
    for (int k = 0; k < int(turns.records.size()); ++k) {
        const int time = turns.track->keys[k].time;
        if (posed.Start() < time && time < posed.End() &&
            QuatToMatrix(turns.records[k].rotation).y.y < kUpright)
            return true;
    }
    return false;
}

// Whether a foot comes from other poses without having stood, or goes on to them. Any other foot gets its
// swing anew where it walked in the air.
bool IsPosedElsewhereInSwing(const LimbKeyList& leg, const Interval& posed) {
    const SharedList<Key>& keys = leg.track->keys;
    const auto isPosed = [&](int k) {
        return keys[k].footstepPeriodKind == InFreeFormPeriod && keys[k].footstepPeriodStart != posed.Start();
    };
    const auto isInAir = [&](int k) {
        return k >= 0 && k < int(keys.size()) && leg.records[k].footstepPhase == InAir;
    };
    int before = leg.track->FindKeyAtOrBeforeTime(posed.Start()), behind = before + 1;
    while (isInAir(before) && !isPosed(before)) --before;
    while (isInAir(behind) && !isPosed(behind)) ++behind;
    return isInAir(before) || isInAir(behind);
}

// How long it takes somebody to lie down, or to get up.
int GetTimeToLieDown(const Interval& posed) {
    constexpr int kLongest = 40 * kGaitFrame;
    return std::min(kLongest, (posed.End() - posed.Start()) / 2);
}

bool IsInAir(const FootprintTrack& footsteps, int time) {
    return footsteps.GetPhaseAt(0, time) >= InAir && footsteps.GetPhaseAt(1, time) >= InAir;
}

// Over footsteps that were deleted arms go on swinging, and the back goes on turning, as long as there is
// time for it. What an animator had them and the body do there goes with the gap, unless that is a single
// pose with time for the ways from his last one and on to the next; in a jump that gets quicker it stays.
// Where the gait's keys around a pose have no time left to swing from one to the next, those go that it lies
// beside: the arm still swings on from it to the other. Nor is there time to swing back between two landings
// that became one.
void DropSwingsWithoutTime(SkeletonRecord& record, const Interval& flight, int length, bool isPosed) {
    constexpr int kShortestSwing = 7 * kGaitFrame;
    const bool wasGap = isPosed || (length == 0 && flight.Length() >= 2 * kShortestPose);
    const bool isClosed = wasGap && length < kShortestPose;
    const GaitPoses gait(record);
    const RetimedFootsteps retimed(record.footsteps);
    const auto drop = [&](auto& list, bool swings, const auto& isOwn) {
        const int first = list.track->FindKeyAfterTime(flight.Start());
        const int next = list.track->FindKeyAtOrAfterTime(flight.End());
        if ((next - first + 1) * kShortestSwing <= length) return;
        const SharedList<Key>& keys = list.track->keys;
        int poses = 0;
        for (int k = first; k < next; ++k) poses += isOwn(k);
        // The gait's keys around poses in the flight and beside it.
        int last = first - 1, behind = next;
        while (last >= 0 && isOwn(last)) --last;
        while (behind < int(keys.size()) && isOwn(behind)) ++behind;
        const auto getTimeLeft = [&](int from, int to) {
            return retimed.TimeOf(keys[to].time) - retimed.TimeOf(keys[from].time);
        };
        const auto loseTime = [&](int from, int to) {
            return from >= 0 && to < int(keys.size()) && keys[to].time - keys[from].time >= kShortestSwing &&
                   getTimeLeft(from, to) < kShortestSwing;
        };
        const bool areOwnAround = last < first - 1 && behind > next;
        const bool losePoses = isClosed && (poses > 1 || (areOwnAround && loseTime(first - 1, next)));
        const auto isBeside = [&](int k, int pose) {
            return 2 * std::abs(getTimeLeft(pose, k)) < kShortestSwing;
        };
        bool losesLast = false, losesNext = false;
        for (int k = last + 1; k < behind && swings && loseTime(last, behind); ++k) {
            if (!isOwn(k) || (losePoses && first <= k && k < next)) continue;
            losesLast |= last > 0 && isBeside(last, k);
            losesNext |= behind + 1 < int(keys.size()) && isBeside(behind, k);
        }
        const bool isBetweenSwings =
            swings && last == first - 1 && last > 0 && behind == next && behind + 1 < int(keys.size());
        if (isBetweenSwings && length == 0 && getTimeLeft(last - 1, behind + 1) < 3 * kShortestSwing)
            losesLast = losesNext = true;
        if (losesNext) list.DeleteKey(behind);
        for (int k = next - 1; k >= first; --k)
            if (isOwn(k) ? losePoses : swings || isClosed) list.DeleteKey(k);
        if (losesLast) list.DeleteKey(last);
    };
    const auto dropSwings = [&](auto& list) {
        drop(list, true, [&](int k) {
            return IsOwn(list.track->keys[k], [&] { return !gait.Include(list.records[k]); });
        });
    };
    for (LimbRecord& arm : record.Arms()) VisitIfKeyed(arm.keys, dropSwings);
    VisitIfKeyed(record.spine.keys, dropSwings);
    VisitIfKeyed(record.headKeys, dropSwings);
    // The body needs its other keys until the gap is closed.
    const auto dropPoses = [&](auto& list) {
        drop(list, false, [&](int k) { return list.track->keys[k].posedBy == PosedBy::Animator; });
    };
    VisitIfKeyed(record.horizontalKeys, dropPoses);
    VisitIfKeyed(record.verticalKeys, dropPoses);
}

// When the body is highest between two keys, each time that it comes down and rises again.
std::vector<int> FindPeaks(const VerticalKeyList& heights, int first, int last, float least) {
    std::vector<int> peaks;
    bool falls = true;
    float turn = -INFINITY;  // the height where it last began to rise, or to fall
    for (int k = first; k <= last; ++k) {
        const float height = heights.records[k].comHeight;
        const int time = heights.track->keys[k].time;
        if (falls && height > turn + least) {
            peaks.push_back(time);
            falls = false;
        } else if (!falls && height < turn - least) {
            falls = true;
        } else if (falls ? height >= turn : height <= turn) {
            continue;
        }
        turn = height;
        if (!falls) peaks.back() = time;
    }
    return peaks;
}

// Which part of gravity shapes his flights beside a time, however their heights are keyed: who runs on level
// hardly rises. All of it where he has none.
float GetOwnDynamics(SkeletonRecord& record, const Interval& time) {
    const VerticalKeyList& heights = record.verticalKeys;
    const auto evaluate = [&](int t) {
        VerticalKeyRecord key = heights.records[0];
        EvaluateVerticalAtTime(record, heights, key, t);
        return key;
    };
    float rises = 0, falls = 0;  // as he does, and as one who only falls
    const auto add = [&](const AirbornePeriod& flight) {
        const VerticalKeyRecord middle = evaluate((flight.liftOffTime + flight.landingTime) / 2);
        const float duration = float(flight.landingTime - flight.liftOffTime);
        const float fall = GravityPerTick(record) * duration * duration / 8;
        const float keyed = middle.comHeight - (heights.records[flight.firstAirKey].comHeight +
                                                heights.records[flight.landingKey].comHeight) /
                                                   2;
        rises += std::lerp(keyed, fall, middle.dynamicsBlend);
        falls += fall;
    };
    const std::vector<AirbornePeriod> flights = FindAirbornePeriods(record);
    const auto next = std::ranges::lower_bound(flights, time.End(), {}, &AirbornePeriod::liftOffTime);
    const auto behind = std::ranges::upper_bound(flights, time.Start(), {}, &AirbornePeriod::landingTime);
    if (behind != flights.begin()) add(*std::prev(behind));
    if (next != flights.end()) add(*next);
    return falls > 0 ? std::clamp(rises / falls, 0.0f, 1.0f) : 1;
}

// Keyed heights come down to footsteps that are gone. With no time left for that one jump leads over them, as
// his others do: the body would bob in the air.
void JumpOverStands(SkeletonRecord& record, const Interval& flight, int length) {
    constexpr float kBobs = 0.02f;  // in leg lengths
    VerticalKeyList& heights = record.verticalKeys;
    const KeyTrack& track = *heights.track;
    if (!track.HasKeyAtTime(flight.Start()) || !track.HasKeyAtTime(flight.End())) return;
    const int first = track.FindKeyAtOrAfterTime(flight.Start()),
              last = track.FindKeyAtOrAfterTime(flight.End());
    bool isKeyed = false;
    for (int k = first; k <= last; ++k) {
        if (track.keys[k].posedBy == PosedBy::Animator) return;
        isKeyed |= heights.records[k].dynamicsBlend < 1;
    }
    if (!isKeyed) return;
    const std::vector<int> peaks = FindPeaks(heights, first, last, kBobs * GetLegLength(record));
    const auto isTooNear = [&](int peak, int next) {
        return double(next - peak) * length < double(kShortestPose) * double(flight.Length());
    };
    if (std::ranges::adjacent_find(peaks, isTooNear) == peaks.end()) return;
    const float dynamics = record.dynamicsType == 0 ? GetOwnDynamics(record, flight) : 0;
    for (const int k : {first, last}) heights.records.Edit(k).dynamicsBlend = dynamics;
    for (int k = last - 1; k > first; --k) heights.DeleteKey(k);
}

// All that is posed in a time is played in each part that is left of it. It begins and ends as fast as it did
// as far as there is time for that; of keys that would come to lie side by side then the first one stays, or
// somebody who gets up and walks on would leap to where the last one has him.
template <typename List>
void PlayWithin(List& list, const Interval& was, const std::vector<Interval>& left) {
    List former;
    former.Assign(list);
    const SharedList<Key>& keys = former.track->keys;
    const int first = former.track->FindKeyAtOrAfterTime(was.Start() + 1);
    const int next = former.track->FindKeyAtOrAfterTime(was.End());
    list.TruncateKeys(first);
    constexpr int kNearestKeys = 4 * kGaitFrame;
    const int length = was.End() - was.Start(), end = GetTimeToLieDown(was);
    for (const Interval& part : left) {
        const int partLength = part.End() - part.Start();
        const int lying = std::min(length - 2 * end, partLength / 3);  // at least
        const int partEnd = std::min(end, (partLength - lying) / 2);
        const auto fit = [=](int time) {
            const auto scaled = [](int t, int from, int to) { return int(double(t) * to / from); };
            if (time <= end) return scaled(time, end, partEnd);
            if (time >= length - end) return partLength - scaled(length - time, end, partEnd);
            return partEnd + scaled(time - end, length - 2 * end, partLength - 2 * partEnd);
        };
        int lastKey = std::max(first - 1, 0);
        for (int i = first; i < next; ++i) {
            const int time = part.Start() + fit(keys[i].time - was.Start());
            const int formerGap = keys[i].time - keys[lastKey].time;
            const int before = std::max(list.track->GetLastKeyTime(), part.Start());
            if (time - before < std::clamp(formerGap, 1, kNearestKeys)) continue;
            list.AppendKey(former, i, time);
            lastKey = i;
        }
    }
    for (int i = next; i < int(keys.size()); ++i) list.AppendKey(former, i, keys[i].time);
}

void DeleteKeysWithin(LimbKeyList& leg, int from, int to) {
    for (int k = int(leg.records.size()) - 1; k >= 0; --k) {
        const int time = leg.track->keys[k].time;
        if (from < time && time < to) leg.DeleteKey(k);
    }
}

constexpr int kSwing = 8 * kGaitFrame;

// A foot that comes down behind poses which are over sooner leaves them in time for its way there.
void LeaveTimeToLand(SkeletonRecord& record, int side, int landing) {
    const StepList& steps = record.footsteps.sideLists[side];
    if (std::ranges::any_of(steps, [=](const StepEntry& step) { return step.start == landing; }))
        DeleteKeysWithin(record.legs[side].keys, landing - kSwing, landing);
}

// One that stands up to the poses has time to come into them, unless it did so from the ground before.
void LeaveTimeToSetOff(SkeletonRecord& record, int side, int liftOff, const StepList& former, int was) {
    const auto stands = [](const StepList& steps, int time) {
        return std::ranges::any_of(steps, [=](const StepEntry& step) { return step.End() == time; });
    };
    if (stands(record.footsteps.sideLists[side], liftOff) && !stands(former, was))
        DeleteKeysWithin(record.legs[side].keys, liftOff, liftOff + kSwing);
}

}  // namespace

void FitPosesBetweenFootsteps(SkeletonRecord& record, const FootprintTrack& former) {
    if (adaptLocks[AdaptLockTime]) return;
    const auto length = [](const Interval& time) { return time.End() - time.Start(); };
    const std::vector<Interval> now = FindPosedTimes(record.footsteps);
    for (const Interval& was : FindPosedTimes(former)) {
        std::vector<Interval> left;
        bool isWhole = false;  // or longer
        int longest = 0;
        for (const Interval& time : now) {
            if (time.End() <= was.Start() || was.End() <= time.Start()) continue;
            left.push_back(time);
            longest = std::max(longest, length(time));
            isWhole |= time == was || time.Start() < was.Start() || was.End() < time.End();
        }
        if (isWhole) continue;
        const bool isLie = LiesOnFootsteps(record, was);
        if (!isLie && (left.size() != 1 || GoesOnAsInGait(record, was.Start(), was.End()))) continue;
        // In so short a time nobody goes through all of them. A lie that hurries is better than none.
        const int whole = GetTimeToLieDown(was);
        const int shortest = isLie ? std::max(whole / 2, std::min(whole, longest)) : kShortestPose;
        std::erase_if(left, [=](const Interval& time) { return length(time) < shortest; });
        const auto play = [&](auto& list) { PlayWithin(list, was, left); };
        if (!left.empty())
            ForEachBodyKeyList(record, play);
        else if (isLie)
            ForEachGaitKeyList(record, play);  // what he carries goes on as it did
        else
            continue;
        for (int side = 0; side < 2; ++side) {
            play(record.legs[side].keys);
            for (const Interval& time : left) {
                LeaveTimeToLand(record, side, time.End());
                LeaveTimeToSetOff(record, side, time.Start(), former.sideLists[side], was.Start());
            }
        }
    }
}

void DropPosesWithoutTime(SkeletonRecord& record) {
    if (adaptLocks[AdaptLockTime]) return;
    const std::vector<GaitTransition>& former = record.footsteps.savedTransitions;
    const std::vector<int> times = GetTransitionTimes(record.footsteps);
    for (int i = 0; i + 1 < int(former.size()); ++i) {
        if (former[i].support != 0 || times[i] == kGoneTransition || times[i + 1] == kGoneTransition)
            continue;
        const Interval posed(former[i].time, former[i + 1].time);
        const int length = times[i + 1] - times[i];
        const auto isPosed = [&posed](const LimbRecord& leg) {
            return std::ranges::any_of(leg.keys.track->keys, [&posed](const Key& key) {
                return key.footstepPeriodKind == InFreeFormPeriod && key.footstepPeriodStart == posed.Start();
            });
        };
        const int timeInAir = IsInAir(record.footsteps, times[i] + length / 2) ? length : 0;
        const bool isGap = std::ranges::any_of(record.legs, isPosed);
        if (timeInAir < posed.End() - posed.Start()) {
            if (timeInAir > 0 && IsLeap(record, timeInAir) && WalksInAir(record, posed.Start(), posed.End()))
                JumpOverStands(record, posed, timeInAir);
            DropSwingsWithoutTime(record, posed, timeInAir, isGap);
        }
        if (2 * length >= posed.End() - posed.Start() || !isGap) continue;
        const int shortest = LiesWithin(record.turnKeys, posed) ? GetTimeToLieDown(posed) / 2 : kShortestPose;
        const auto drop = [&posed](auto& list) {
            for (int k = int(list.records.size()) - 1; k >= 0; --k) {
                const int time = list.track->keys[k].time;
                if (posed.Start() < time && time < posed.End()) list.DeleteKey(k);
            }
        };
        if (WalksUprightInAir(record, posed.Start(), posed.End())) {
            for (LimbRecord& leg : record.legs)
                if (IsPosedElsewhereInSwing(leg.keys, posed)) drop(leg.keys);
            continue;
        }
        if (length >= shortest) continue;
        ForEachGaitKeyList(record, drop);  // what he carries goes on as it did
        for (LimbRecord& leg : record.legs) drop(leg.keys);
    }
}

}  // namespace kavel
