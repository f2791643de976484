#include "kavel/engine/editing/regenerated_motion.h"

#include <algorithm>
#include <cstdlib>

#include "kavel/engine/editing/paired_key_lists.h"
#include "kavel/engine/gait/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footstep_leg_keys.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/leg_generation.h"
#include "kavel/engine/gait/swinging_foot_lift.h"
#include "kavel/engine/gait/upper_body_generation.h"
#include "kavel/engine/gait/vertical_key_heights.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/airborne_dynamics.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/work_records.h"

namespace kavel {
namespace {

// A moment: keys so near would make the body jump from one to the other.
constexpr int kBeside = 3 * kGaitFrame;

// Footsteps move none of these.
void KeepAppendages(SkeletonRecord& to, const SkeletonRecord& from) {
    ForEachAppendage(to, from, from, [](auto& keys, const auto& former) { keys.Assign(former); });
}

// The source's keys take the place of the list's from a time on. A key of the list at the time itself stays
// when the source has none there, or when it is posed freely up to then or has a key in every frame: the part
// would jump in one. So it would to one a moment behind such a pose. Where the list leaves a gap from an
// earlier time on, the source's keys fill that, too.
template <typename List>
void ReplaceKeysFromTime(List& list, const List& source, int time, int earliest, bool isPosed = false) {
    int kept = list.track->FindKeyAtOrAfterTime(time);
    const bool isDense = kept > 0 && time - list.track->keys[kept - 1].time <= KavGetTicksPerFrame();
    if (list.track->HasKeyAtTime(time) && (isPosed || isDense || !source.track->HasKeyAtTime(time))) ++kept;
    list.TruncateKeys(kept);
    const int beside = isPosed ? kBeside : 1;
    const int from = kept > 0 ? std::max(earliest, list.track->keys[kept - 1].time + beside) : time;
    for (int i = source.track->FindKeyAtOrAfterTime(from); i < source.track->GetNumKeys(); ++i)
        list.AppendKey(source, i, source.track->keys[i].time);
}

// Merging. Keys are new where the footsteps changed, but for what the animator poses freely between them.
struct NewRange {
    bool Contains(int time) const { return range.Contains(time) && !footsteps.IsInFreeFormPeriod(time); }

    const FootstepChangeRange& range;
    const FootprintTrack& footsteps;
};

// With its interpolation and link tracks. Returns its place.
template <typename List>
int InsertKeyOf(List& out, const List& regenerated, int i) {
    const int time = regenerated.track->keys[i].time, place = out.track->FindKeyAtOrAfterTime(time);
    out.InsertKey(regenerated.records[i], place, time);
    out.track->CopyKeyFrom(*regenerated.track, place, i);
    return place;
}

// A new key, unless there is one at its time. Returns its place, -1: none.
template <typename List>
int TakeKey(List& out, const List& regenerated, int i, const NewRange& range) {
    const int time = regenerated.track->keys[i].time;
    return range.Contains(time) && !out.track->HasKeyAtTime(time) ? InsertKeyOf(out, regenerated, i) : -1;
}

template <typename List>
void MergeKeys(List& out, const List& former, const List& regenerated, const NewRange& range) {
    out.Assign(former);
    for (int i = int(out.records.size()) - 1; i >= 0; --i)
        if (range.Contains(out.track->keys[i].time)) out.DeleteKey(i);
    for (int i = 0; i < int(regenerated.records.size()); ++i) TakeKey(out, regenerated, i, range);
}

// The motion before new footsteps got theirs. Tells what the animator keyed on the way from what was made for
// the footsteps.
struct FormerWalk {
    explicit FormerWalk(const SkeletonRecord& record)
        : gait(record),
          footsteps(GetKeyedFootsteps(record)),
          span(footsteps.GetStartTime(), footsteps.GetEndTime()),
          end(record.verticalKeys.track->GetLastKeyTime()) {}

    // Where somebody fell or lay, also behind the last footstep. Who walks there now does nothing of that.
    bool IsPosedFreely(int time) const {
        return footsteps.IsInFreeFormPeriod(time) || (time > span.End() && end > span.End());
    }

    const GaitPoses gait;
    const FootprintTrack footsteps;
    const Interval span;  // from the first footstep to the end of the last one
    const int end;
};

struct KeyRow {
    int first, last;
};

// Who is posed up to a footstep lands in the pose that he had there. A gait that keys none then would have
// him get up, or unbend, on his way to its next key.
template <typename List>
void KeepLandings(List& out, const List& former, const NewRange& range) {
    for (int i = 0; i < int(former.records.size()); ++i) {
        const int time = former.track->keys[i].time;
        if (range.Contains(time) && range.footsteps.IsInFreeFormPeriod(time - KavGetTicksPerFrame()) &&
            !out.track->HasKeyAtTime(time))
            InsertKeyOf(out, former, i);
    }
}

// The animator's keys in and beside the range, in rows: poses that no gait goes through. The way from one of
// his keys to the next is his, too: he may have taken away all others, for an arm that carries something. So
// is a single key of the gait on it.
//
// A recorded walk has such a key in nearly every frame. Where they lie farther apart, time was made for more
// footsteps: who carries nothing walks on there.
template <typename List>
std::vector<KeyRow> FindOwnKeys(const List& list, const FormerWalk& walk, const FootstepChangeRange& range) {
    constexpr int kKeysBeside = 2, kNewTime = 10 * kGaitFrame;
    const SharedList<Key>& keys = list.track->keys;
    const int count = int(list.records.size());
    const int begin = std::max(list.track->FindKeyAtOrAfterTime(range.start) - kKeysBeside, 0);
    const int end = std::min(list.track->FindKeyAfterTime(range.end) + kKeysBeside, count);
    const auto isDense = [&](int k) {
        for (int first = std::max(k - 2, 0); first <= k && first + 2 < count; ++first)
            if (keys[first + 2].time - keys[first].time < 4 * kGaitFrame) return true;
        return false;
    };
    bool isRecorded = false;
    for (int k = begin; k < end && !isRecorded; ++k) isRecorded = isDense(k);
    const auto walksOn = [&](int k) { return isRecorded && walk.gait.Include(list.records[k], Gaits::All); };

    std::vector<KeyRow> rows;
    for (int k = begin; k < end; ++k) {
        if (walk.gait.Include(list.records[k]) || walk.IsPosedFreely(keys[k].time)) continue;
        if (walksOn(k) && !isDense(k)) continue;
        const int last = rows.empty() ? -1 : rows.back().last;
        const bool isNewTime =
            last >= 0 && keys[k].time - keys[last].time > kNewTime && walksOn(last) && walksOn(k);
        if (last >= 0 && k - last <= 2 && !isNewTime)
            rows.back().last = k;
        else
            rows.push_back({k, k});
    }
    return rows;
}

// What the animator keyed where the motion is made anew stays, and a moment leads over to keys at new times.
template <typename List>
void KeepOwnKeys(List& out, const List& former, const FormerWalk& walk, const NewRange& range) {
    constexpr int kLeadOver = 5 * kGaitFrame;
    const SharedList<Key>& keys = former.track->keys;
    for (const auto [first, last] : FindOwnKeys(former, walk, range.range)) {
        const bool isLast = last + 1 == int(former.records.size());
        const int since = first == 0 ? std::min(keys[first].time, walk.span.Start()) : keys[first].time;
        const int until = isLast ? std::max(keys[last].time, walk.span.End()) : keys[last].time;
        for (int i = int(out.records.size()) - 1; i >= 0; --i) {
            const int time = out.track->keys[i].time;
            const bool isWithin = since <= time && time <= until;
            const bool isBeside = since - kLeadOver < time && time < until + kLeadOver;
            if (range.Contains(time) && (isWithin || (isBeside && !former.track->HasKeyAtTime(time))))
                out.DeleteKey(i);
        }
        for (int k = first; k <= last; ++k)
            if (range.Contains(keys[k].time)) InsertKeyOf(out, former, k);
    }
}

// The body's keys. Where it was posed freely up to a moment before a footstep, it goes on from there: a new
// key over the feet would take it to them within a frame.
template <typename List>
void MergeBodyKeys(List& out, const List& former, const List& regenerated, const NewRange& range) {
    MergeKeys(out, former, regenerated, range);
    const SharedList<Key>& keys = former.track->keys;
    const auto isPosedBeside = [&](int time) {
        for (int k = former.track->FindKeyAfterTime(time - kBeside);
             k < int(keys.size()) && keys[k].time < time + kBeside; ++k)
            if (range.footsteps.IsInFreeFormPeriod(keys[k].time)) return true;
        return false;
    };
    for (int i = int(out.records.size()) - 1; i >= 0; --i)
        if (range.Contains(out.track->keys[i].time) && isPosedBeside(out.track->keys[i].time))
            out.DeleteKey(i);
    // It also lands where it was posed to.
    const int landing = range.range.start;
    if (!former.track->HasKeyAtTime(landing) ||
        !range.footsteps.IsInFreeFormPeriod(landing - KavGetTicksPerFrame()))
        return;
    if (out.track->HasKeyAtTime(landing)) out.DeleteKey(out.track->FindKeyAtOrBeforeTime(landing));
    InsertKeyOf(out, former, former.track->FindKeyAtOrBeforeTime(landing));
}

// The keys of a leg from a lift-off to the next touch-down, and when it swings.
struct Swing {
    Swing(const LimbKeyList& list, int key) : first(key), last(key) {
        const auto isInAir = [&](int k) { return list.records[k].footstepPhase == InAir; };
        const int count = int(list.records.size());
        while (first > 0 && isInAir(first - 1)) --first;
        while (last + 1 < count && isInAir(last + 1)) ++last;
        start = list.track->keys[std::max(first - 1, 0)].time;
        end = list.track->keys[std::min(last + 1, count - 1)].time;
    }
    float PartAt(int time) const { return float(time - start) / float(std::max(end - start, 1)); }

    int first, last;
    int start, end;
};

int CountSwings(const LimbKeyList& list) {
    int swings = 0;
    for (std::size_t k = 0; k < list.records.size(); ++k)
        swings +=
            list.records[k].footstepPhase == InAir && (k == 0 || list.records[k - 1].footstepPhase != InAir);
    return swings;
}

// A foot that is held until a moment before a footstep, as the animator posed it, leaves the ground behind
// that. The footsteps alone know of no such swing: it keeps its keys, or the foot would be held on.
void KeepWayFromPosedFoot(LimbKeyList& out, const LimbKeyList& former, const NewRange& range) {
    for (int next = int(out.records.size()) - 1; next > 0; --next) {
        const int held = out.track->keys[next - 1].time, landing = out.track->keys[next].time;
        if (out.records[next].footstepPhase != TouchDown || out.records[next - 1].ikBlend == 0 ||
            !range.footsteps.IsInFreeFormPeriod(held))
            continue;
        const int first = former.track->FindKeyAfterTime(held);
        int i = first;
        for (; i < int(former.records.size()) && former.records[i].footstepPhase == InAir; ++i) {
            if (former.track->keys[i].time >= landing) break;
            InsertKeyOf(out, former, i);
        }
        // It now comes down before the only one.
        const int middle = RoundToFrame((held + landing) / 2);
        if (i == first && i < int(former.records.size()) && former.records[i].footstepPhase == InAir &&
            held < middle && middle < landing)
            out.InsertKey(former.records[i], next, middle);
    }
}

// A leg that leaves the ground and comes down when it did swings as it did, with all keys.
void KeepUnchangedSwings(LimbKeyList& out, const LimbKeyList& former, const NewRange& range) {
    for (int k = 0; k < int(former.records.size()); ++k) {
        if (former.records[k].footstepPhase != InAir) continue;
        const Swing swing(former, k);
        k = swing.last;
        const int next = out.track->FindKeyAfterTime(swing.start);
        if (next >= int(out.records.size()) || out.records[next].footstepPhase != InAir) continue;
        const Swing now(out, next);
        if (now.start != swing.start || now.end != swing.end) continue;
        for (int i = now.last; i >= now.first; --i)
            if (range.Contains(out.track->keys[i].time)) out.DeleteKey(i);
        for (int i = swing.first; i <= swing.last; ++i)
            if (range.Contains(former.track->keys[i].time)) InsertKeyOf(out, former, i);
    }
}

// Where the leg swings, the animator's pose stays: the one that it had as far on its way. Swings that a new
// footstep made of one lead elsewhere, and are new.
void MergeLegKeys(LimbKeyList& out, const LimbKeyList& former, const LimbKeyList& regenerated,
                  const NewRange& range) {
    constexpr float kAsFar = 0.3f;  // of the way
    MergeKeys(out, former, regenerated, range);
    // With no key on its way, also in free form, a foot would stay on the footstep that it leaves.
    for (int i = 0; i < int(regenerated.records.size()); ++i) {
        const int next = out.track->FindKeyAfterTime(regenerated.track->keys[i].time);
        if (regenerated.records[i].footstepPhase == InAir && next > 0 && next < int(out.records.size()) &&
            out.records[next - 1].footstepPhase == LiftOff && out.records[next].footstepPhase == TouchDown)
            InsertKeyOf(out, regenerated, i);
    }
    if (former.records.empty()) return;
    KeepWayFromPosedFoot(out, former, range);
    KeepUnchangedSwings(out, former, range);
    const bool hasMoreSwings = CountSwings(out) > CountSwings(former);
    for (int i = 0; i < int(out.records.size()); ++i) {
        const int time = out.track->keys[i].time;
        if (!range.Contains(time) || out.records[i].footstepPhase != InAir) continue;
        int same = former.track->FindKeyAtOrBeforeTime(time);
        if (former.records[same].footstepPhase != InAir)
            same = std::min(former.track->FindKeyAfterTime(time), int(former.records.size()) - 1);
        if (former.records[same].footstepPhase != InAir) continue;
        const Swing swing(former, same), next(out, i);
        if (hasMoreSwings && (next.start != swing.start || next.end != swing.end)) continue;
        const float part = next.PartAt(time);
        const auto distance = [&](int k) {
            return std::abs(swing.PartAt(former.track->keys[k].time) - part);
        };
        same = -1;  // of those that are gone: the others stay where they are
        for (int k = swing.first; k <= swing.last; ++k)
            if (range.Contains(former.track->keys[k].time) && (same < 0 || distance(k) < distance(same)))
                same = k;
        if (same >= 0 && distance(same) < kAsFar) out.records.Edit(i) = former.records[same];
    }
}

// Which keys belong to a flight that a footstep parts now. Their heights are those of the longer one.
std::vector<bool> FindPartedFlights(const VerticalKeyList& list, const FootprintTrack& footsteps) {
    const int count = int(list.records.size());
    std::vector<bool> isParted(count);
    if (adaptLocks[AdaptLockVertical]) return isParted;
    for (int first = 0, end = 0; first < count; first = end + 1) {
        for (end = first; end < count && IsInFlight(list.records[end]);) ++end;
        if (first == 0 || end == first || end == count) continue;
        const int liftOff = list.track->keys[first - 1].time, landing = list.track->keys[end].time;
        const auto isWithin = [=](const StepEntry& step) {
            return liftOff < step.start && step.start < landing;
        };
        for (const StepList& steps : footsteps.sideLists)
            if (std::ranges::any_of(steps, isWithin))
                std::fill(isParted.begin() + first, isParted.begin() + end, true);
    }
    return isParted;
}

// All former keys stay; new ones between them keep to the former heights. What the feet do is new everywhere.
// Only the heights of a flight are none to stand at: where a foot is down now, they are new, too, and in what
// is left of that flight.
void MergeVerticalKeys(VerticalKeyList& out, const VerticalKeyList& former,
                       const VerticalKeyList& regenerated, const FootprintTrack& footsteps,
                       const NewRange& range) {
    out.Assign(former);
    if (regenerated.records.empty()) return;
    const std::vector<bool> isParted = FindPartedFlights(former, footsteps);
    const auto endsFlight = [&](int time) {
        return !adaptLocks[AdaptLockVertical] &&
               (footsteps.GetPhaseAt(0, time) < InAir || footsteps.GetPhaseAt(1, time) < InAir);
    };
    for (int i = int(out.records.size()) - 1; i >= 0; --i) {
        const int time = out.track->keys[i].time;
        if (range.Contains(time) && IsInFlight(out.records[i]) && (isParted[i] || endsFlight(time)))
            out.DeleteKey(i);
    }
    for (int i = 0; i < int(regenerated.records.size()); ++i) {
        const int place = TakeKey(out, regenerated, i, range);
        if (place < 0 || former.records.empty()) continue;
        const int time = regenerated.track->keys[i].time;
        const int before = former.track->FindKeyAtOrBeforeTime(time);
        const int after = std::min(former.track->FindKeyAfterTime(time), int(former.records.size()) - 1);
        const int start = former.track->keys[before].time, length = former.track->keys[after].time - start;
        const float fraction = length < 1 ? 0 : float(time - start) / float(length);
        const VerticalKeyRecord &from = former.records[before], &to = former.records[after];
        if (isParted[before] || isParted[after]) continue;
        if (endsFlight(time) && (IsInFlight(from) || IsInFlight(to))) continue;
        VerticalKeyRecord& key = out.records.Edit(place);
        for (const auto height :
             {&VerticalKeyRecord::comHeight, &VerticalKeyRecord::height, &VerticalKeyRecord::legFraction})
            key.*height = from.*height + (to.*height - from.*height) * fraction;
    }
    // Events that changed their order may leave a former key less than a frame beside a new one: the body
    // would jump.
    constexpr float kPosed = 0.03f;  // in leg lengths over or under the gait
    for (int i = int(out.records.size()) - 1; i >= 0; --i) {
        const int time = out.track->keys[i].time;
        if (!range.Contains(time) || regenerated.track->HasKeyAtTime(time)) continue;
        const auto isNear = [&](int k) {
            return k >= 0 && k < int(out.records.size()) &&
                   std::abs(out.track->keys[k].time - time) < KavGetTicksPerFrame();
        };
        if (!isNear(i - 1) && !isNear(i + 1)) continue;
        // Where the body was posed there, it is so at the new key.
        const int next = isNear(i - 1) ? i - 1 : i + 1;
        const VerticalKeyRecord own = out.records[i];
        VerticalKeyRecord& key = out.records.Edit(next);
        const int gait = regenerated.track->FindKeyAtOrBeforeTime(out.track->keys[next].time);
        const auto awayFromGait = [&](const VerticalKeyRecord& pose) {
            return std::abs(pose.legFraction - regenerated.records[std::max(gait, 0)].legFraction);
        };
        if (!IsInFlight(own) && !IsInFlight(key) && awayFromGait(own) > awayFromGait(key) + kPosed)
            for (const auto height : {&VerticalKeyRecord::comHeight, &VerticalKeyRecord::height,
                                      &VerticalKeyRecord::legFraction, &VerticalKeyRecord::heightFraction})
                key.*height = own.*height;
        out.DeleteKey(i);
    }
    for (std::size_t i = 0; i < out.records.size(); ++i) {
        const int time = out.track->keys[i].time, k = regenerated.track->FindKeyAtOrBeforeTime(time);
        for (int side = 0; side < 2; ++side) {
            out.records.Edit(i).spare8[side] = regenerated.records[k].spare8[side];
            out.records.Edit(i).phase[side] = footsteps.GetPhaseAt(side, time);
        }
    }
}

bool StandsAtEnd(const std::vector<GaitTransition>& transitions, int side) {
    constexpr int kEnds = 2;  // the last one has no foot on the ground any more
    const std::size_t count = transitions.size();
    return count >= kEnds && transitions[count - kEnds].support & (1 << side);
}

// A foot that went on at the end and stands there now doesn't roll up over its toes any more.
void StandStill(LimbKeyList& out, const LimbKeyList& regenerated, const FootprintTrack& footsteps, int side) {
    if (!StandsAtEnd(footsteps.transitions, side) || StandsAtEnd(footsteps.savedTransitions, side)) return;
    const StepEntry& last = footsteps.sideLists[side].back();
    const FootstepChangeRange stand{.start = last.start, .end = last.End(), .active = 1};
    MergeKeys(out, LimbKeyList(out), regenerated, {stand, footsteps});
}

// Between the keys of two stands a foot would roll at other times, or not at all: one that came down before
// the range stands as it did until it leaves, and one that came down within it is new until then.
FootstepChangeRange WithWholeStands(const FootstepChangeRange& range, const StepList& steps) {
    FootstepChangeRange own = range;
    for (const StepEntry& step : steps) {
        if (step.start < range.start && range.start <= step.End()) own.start = step.End() + 1;
        if (range.start <= step.start && step.start < range.end) own.end = std::max(own.end, step.End());
    }
    return own;
}

void MergeBodyAndLegsInRange(SkeletonRecord& out, const SkeletonRecord& record,
                             const SkeletonRecord& regenerated, bool mergeLegs, bool mergeBody) {
    const NewRange range{out.changeRange, record.footsteps};
    const FormerWalk walk(record);
    const auto merge = [&](auto& list, const auto& former, const auto& other) {
        if (mergeLegs && mergeBody)
            MergeBodyKeys(list, former, other, range);
        else
            list.Assign(former);
    };
    const auto mergePosed = [&](auto& list, const auto& former, const auto& other) {
        merge(list, former, other);
        if (mergeLegs && mergeBody) KeepOwnKeys(list, former, walk, range);
    };
    MergeVerticalKeys(out.verticalKeys, record.verticalKeys, regenerated.verticalKeys, record.footsteps,
                      range);
    mergePosed(out.pelvisKeys, record.pelvisKeys, regenerated.pelvisKeys);
    for (int i = 0; i < 2; ++i) {
        LimbKeyList& keys = out.legs[i].keys;
        if (mergeLegs) {
            const FootstepChangeRange own = WithWholeStands(out.changeRange, record.footsteps.sideLists[i]);
            MergeLegKeys(keys, record.legs[i].keys, regenerated.legs[i].keys, {own, record.footsteps});
        } else {
            keys.Assign(record.legs[i].keys);
            StandStill(keys, regenerated.legs[i].keys, record.footsteps, i);
        }
    }
    merge(out.horizontalKeys, record.horizontalKeys, regenerated.horizontalKeys);
    // Where the former keys stay, the body still has to be over its feet as these come down and are lifted
    // now.
    const SharedList<Key> formerPath = out.horizontalKeys.track->keys;
    for (int i = 0; i < int(regenerated.horizontalKeys.records.size()); ++i) {
        const int time = regenerated.horizontalKeys.track->keys[i].time;
        const auto isBeside = [time](const Key& key) { return std::abs(key.time - time) < kBeside; };
        if (std::ranges::any_of(formerPath, isBeside)) continue;
        const int place = TakeKey(out.horizontalKeys, regenerated.horizontalKeys, i, range);
        if (place >= 0) PutBesidePath(out.horizontalKeys, place);
    }
    if (mergeLegs && mergeBody) {
        const int start = out.changeRange.start;  // where somebody lands as he was posed to
        const bool isPosed = record.footsteps.IsInFreeFormPeriod(start - KavGetTicksPerFrame());
        JoinBesidePoses(out.horizontalKeys, record.footsteps, isPosed ? start + 1 : start,
                        out.changeRange.end);
    }
    mergePosed(out.turnKeys, record.turnKeys, regenerated.turnKeys);
    if (record.tailExists > 0) merge(out.tail.keys, record.tail.keys, regenerated.tail.keys);
}

void MergeUpperBodyInRange(SkeletonRecord& out, const SkeletonRecord& record,
                           const SkeletonRecord& regenerated) {
    const NewRange range{out.changeRange, record.footsteps};
    const FormerWalk walk(record);
    const auto merge = [&](auto& list, const auto& former, const auto& other) {
        MergeKeys(list, former, other, range);
        KeepOwnKeys(list, former, walk, range);
    };
    for (int i = 0; i < out.armCount && record.armCount == regenerated.armCount; ++i)
        merge(out.arms[i].keys, record.arms[i].keys, regenerated.arms[i].keys);
    merge(out.headKeys, record.headKeys, regenerated.headKeys);
    merge(out.spine.keys, record.spine.keys, regenerated.spine.keys);
    KeepAppendages(out, record);
}

// A foot in the air at that time ends its swing when it comes to a footstep that had motion before.
int GetLandingOnFormerStep(const FootprintTrack& footsteps, int side, int time) {
    for (const StepEntry& step : footsteps.sideLists[side])
        if (step.start > time && footsteps.activeSteps.Test(step.step)) return step.start;
    return time;
}

// A foot that stands at that time does so since then.
int GetTouchDown(const FootprintTrack& footsteps, int side, int time) {
    for (const StepEntry& step : footsteps.sideLists[side])
        if (step.start <= time && time <= step.End()) return step.start;
    return time;
}

// Somebody who is posed up to a footstep lands there as he was. Without a key on the ground he would fly on
// to the next one.
void LandAsPosed(VerticalKeyList& list, const VerticalKeyList& source, int landing) {
    const int posed = list.track->FindKeyAtOrBeforeTime(landing);
    if (posed < 0 || list.track->keys[posed].time == landing || !source.track->HasKeyAtTime(landing)) return;
    VerticalKeyRecord key = source.records[source.track->FindKeyAtOrBeforeTime(landing)];
    for (const auto height : {&VerticalKeyRecord::comHeight, &VerticalKeyRecord::height,
                              &VerticalKeyRecord::legFraction, &VerticalKeyRecord::heightFraction})
        key.*height = list.records[posed].*height;
    list.InsertKeyAtTime(key, landing);
}

void ReplaceMotionFromTime(SkeletonRecord& destination, const SkeletonRecord& source, int time) {
    const bool isPosed = destination.footsteps.IsInFreeFormPeriod(time - KavGetTicksPerFrame());
    const auto replace = [=](auto& list, const auto& keys) {
        ReplaceKeysFromTime(list, keys, time, time, isPosed);
    };
    replace(destination.horizontalKeys, source.horizontalKeys);
    ClearHorizontalKeyMarks(destination.horizontalKeys);
    replace(destination.verticalKeys, source.verticalKeys);
    if (isPosed) LandAsPosed(destination.verticalKeys, source.verticalKeys, time);
    for (int i = 0; i < 2; ++i) {
        const int landing = GetLandingOnFormerStep(destination.footsteps, i, time);
        // At another frame rate a foot is flat a little earlier or later. Neither of these keys may be lost.
        const int touchDown = std::min(GetTouchDown(destination.footsteps, i, time), landing);
        ReplaceKeysFromTime(destination.legs[i].keys, source.legs[i].keys, landing, touchDown);
    }
    for (int i = 0; i < destination.armCount; ++i) replace(destination.arms[i].keys, source.arms[i].keys);
    ForEachBodyList(destination, source, source, replace);
}

// The last key that holds the hand while the rig walks on footsteps that have motion; -1: none does from that
// time on.
int GetEndOfHold(const FootprintTrack& footsteps, const LimbKeyList& arm, int time) {
    int formerEnd = -1, end = -1;
    for (int i = 0; i < footsteps.count; ++i)
        if (footsteps.activeSteps.Test(i)) formerEnd = std::max(formerEnd, footsteps.EntryOf(i).End());
    for (int k = 0; k < int(arm.records.size()); ++k) {
        const int keyed = arm.track->keys[k].time;
        if (keyed >= time && keyed <= formerEnd && arm.records[k].ikBlend > 0) end = keyed;
    }
    return end;
}

// The arms go over from where they were into their new swing. Hands hold on first for as long as they were
// keyed to.
template <typename KeepOwn>
void BeginWithFormerArms(SkeletonRecord& former, SkeletonRecord& next, const KeepOwn& keepOwn, int time) {
    EvaluatePosture(former, time, 1);
    for (int i = 0; i < former.armCount; ++i) {
        const LimbRecord& arm = former.arms[i];
        LimbKeyList& keys = next.arms[i].keys;
        if (const int end = GetEndOfHold(former.footsteps, arm.keys, time); end >= 0) {
            LimbKeyList kept;
            kept.Assign(arm.keys);
            ReplaceKeysFromTime(kept, keys, end + 1, end + 1);
            keys.Assign(kept);
            keepOwn(keys, arm.keys, end + 1);
            continue;
        }
        if (!arm.keys.records.empty() && arm.keys.track->keys[0].time < time &&
            keys.track->HasKeyAtTime(time)) {
            LimbKeyRecord pose = arm.current;
            FreeLimbKey(pose);
            keys.records.Edit(keys.track->FindKeyAtOrBeforeTime(time)) = pose;
        }
        keepOwn(keys, arm.keys, time);
    }
}

// A foot that no footstep awaited was keyed as far as it went. It goes on from there to the new one.
void KeepUnfinishedSwings(SkeletonRecord& record, int formerEnd) {
    const FootprintTrack& footsteps = record.footsteps;
    for (int side = 0; side < 2; ++side) {
        const SharedList<Key>& keys = record.legs[side].keys.track->keys;
        for (int k = 0; k < int(keys.size()) && keys[k].time <= formerEnd; ++k) {
            if (footsteps.GetPhaseAt(side, keys[k].time) < InAir) continue;
            int liftOff = 0, touchDown = 0, previous = 0, next = 0;
            footsteps.GetSurroundingSteps(side, keys[k].time, &liftOff, &touchDown, &previous, &next);
            if (touchDown > formerEnd) StoreLegKeyOnFootsteps(record, side, k);
        }
    }
}

// A foot that was in the air at the end may now stand there until the other one goes on.
void ForgetSwingsOfStandingFeet(SkeletonRecord& record) {
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& keys = record.legs[side].keys;
        const FootprintTrack& footsteps = record.footsteps;
        if (footsteps.sideLists[side].empty()) continue;
        const auto stands = [&](int k) {
            return footsteps.GetPhaseAt(side, keys.track->keys[k].time) < InAir;
        };
        for (int k = int(keys.records.size()) - 1; k > 0; --k) {
            if (keys.records[k].footstepPhase != InAir || !stands(k)) continue;
            const bool wasLifted = keys.records[k - 1].footstepPhase == LiftOff;
            keys.DeleteKey(k);
            if (wasLifted && k > 1) keys.DeleteKey(--k);
        }
    }
}

// Whether the animator poses the body freely between footsteps after a time.
bool HasPosesBehind(const SkeletonRecord& record, int time) {
    return std::ranges::any_of(record.verticalKeys.track->keys, [&](const Key& key) {
        return key.time > time && record.footsteps.IsInFreeFormPeriod(key.time);
    });
}

}  // namespace

void RebuildMotionFromFootsteps(SkeletonRecord& record, SkeletonRecord& scratch, int time) {
    FootprintTrack& footsteps = record.footsteps;
    footsteps.StoreEndTime(record);
    scratch.footsteps.CopyFrom(footsteps);
    ClearAllKeyLists(scratch);
    GenerateFootstepAnimation(scratch);

    // A figure that was posed freely until now gets all of its motion from the footsteps.
    const bool hadMotion = footsteps.activeSteps.AnySet();
    const FormerWalk walk(record);
    const auto keepOwn = [&](auto& next, const auto& keys, int from) {
        const FootstepChangeRange range{.start = from, .end = INT_MAX, .active = 1};
        if (hadMotion) KeepOwnKeys(next, keys, walk, {range, footsteps});
    };
    // What the animator poses freely between footsteps stays.
    const FootstepChangeRange range{.start = time, .end = INT_MAX, .active = 1};
    const auto keepPosed = [&](auto& next, const auto& keys) {
        std::decay_t<decltype(next)> merged;
        MergeKeys(merged, keys, next, {range, footsteps});
        next.Assign(merged);
    };
    const auto keepPoses = [&](auto& next, const auto& keys) {
        keepPosed(next, keys);
        KeepLandings(next, keys, {range, footsteps});
    };
    if (hadMotion && HasPosesBehind(record, time)) {
        for (int i = 0; i < 2; ++i) keepPosed(scratch.legs[i].keys, record.legs[i].keys);
        keepPosed(scratch.horizontalKeys, record.horizontalKeys);
        keepPosed(scratch.verticalKeys, record.verticalKeys);
        keepPoses(scratch.turnKeys, record.turnKeys);
        keepPoses(scratch.pelvisKeys, record.pelvisKeys);
        keepPoses(scratch.headKeys, record.headKeys);
        keepPoses(scratch.spine.keys, record.spine.keys);
        for (int i = 0; i < record.armCount; ++i) keepPoses(scratch.arms[i].keys, record.arms[i].keys);
    }
    keepOwn(scratch.turnKeys, record.turnKeys, time);
    keepOwn(scratch.pelvisKeys, record.pelvisKeys, time);
    keepOwn(scratch.headKeys, record.headKeys, time);
    keepOwn(scratch.spine.keys, record.spine.keys, time);
    KeepAppendages(scratch, record);
    BeginWithFormerArms(record, scratch, keepOwn, time);
    ForgetSwingsOfStandingFeet(record);
    ReplaceMotionFromTime(record, scratch, time);
    footsteps.Rebuild();
    UpdateKeyFootstepPhases(record);  // the foot may stand longer than it did when they were set
    KeepUnfinishedSwings(record, time);
    BuildAirbornePeriods(record);
    int first = footsteps.count;
    for (int side = 0; side < 2; ++side) {
        int slot = 0, step = 0, support = 0;
        footsteps.FindSegmentAt(time, side, &slot, &step, &support);
        first = std::min(first, step);
    }
    footsteps.activeSteps.SetAll();
    JoinBesidePoses(record.horizontalKeys, footsteps, time, INT_MAX);
    UpdateFootstepMotion(record, first, footsteps.count - 1);
    RenewLostSwings(record);
    RefreshEulerParts(record, {time});
    StandStillBesideFreeForm(record, time);
    BuildAirbornePeriods(record);
    AdaptMotionToFootsteps(record, 0, footsteps.GetEndTime());
    LiftSwingingFeet(record, 0, footsteps.GetEndTime(), Swings::Edited);
}

void MergeRegeneratedMotion(SkeletonRecord& record, SkeletonRecord& regenerated, SkeletonRecord& out,
                            bool mergeLegs, bool mergeBody) {
    constexpr int kFarBeyond = 10000000;
    record.footsteps.RebuildSideIndex();
    regenerated.footsteps.CopyFrom(record.footsteps);
    out.footsteps.CopyFrom(record.footsteps);
    ClearAllKeyLists(regenerated);
    GenerateFootstepAnimation(regenerated);

    FootstepChangeRange& range = out.changeRange;
    const int firstStep = record.footsteps.GetStartTime();
    if (range.end == record.motionEndFrame && mergeBody) range.end = kFarBeyond;
    if (range.start < firstStep) range.start = 0;
    MergeBodyAndLegsInRange(out, record, regenerated, mergeLegs, mergeBody);

    // The upper body is only new where there was no motion yet.
    if (mergeLegs && mergeBody) {
        if (range.end > record.motionEndFrame) range.start = record.motionEndFrame;
        if (range.start < firstStep) range.end = firstStep;
        MergeUpperBodyInRange(out, record, regenerated);
    } else {
        CopyUpperBodyKeyLists(record, out);
    }
    BuildAirbornePeriods(out);
    out.footsteps.RebuildSideIndex();
}

FootstepSpan GetSpanToRenew(const SkeletonRecord& record, int first, int last) {
    FootstepSpan span{first, last, 0, 0};
    GetFootstepRangeTimes(record, first, last, &span.start, &span.end);
    const int joint = span.end;
    for (int i = 0; i < record.footsteps.count; ++i) {
        if (record.footsteps.EntryOf(i).start > joint) continue;
        span.end = std::max(span.end, record.footsteps.EntryOf(i).End());
        span.last = std::max(span.last, i);
    }
    return span;
}

void RenewMotion(SkeletonRecord& record, const FootstepSpan& span, const std::array<bool, 2>& legs) {
    SkeletonRecord& merged = GetWorkRecord(WorkRecord::FootstepMerge);
    SkeletonRecord& regenerated = GetWorkRecord(WorkRecord::FootstepKeys);
    CopyStructureAndPosture(merged, record, true);
    CopyStructureAndPosture(regenerated, record, true);
    ClearAllKeyLists(merged);
    merged.changeRange = {.start = span.start, .end = span.end, .active = 1};
    MergeRegeneratedMotion(record, regenerated, merged, true, true);
    for (int side = 0; side < 2; ++side)
        if (!legs[side]) merged.legs[side].keys.Assign(record.legs[side].keys);
    CopySkeletonRecord(record, merged);
    record.footsteps.activeSteps.SetAll();
    record.footsteps.Rebuild();
    RecordKeyFootstepPhases(record);
    FlyEvenly(record, [&span](const AirbornePeriod& flight) {
        return flight.liftOffTime <= span.end && span.start < flight.landingTime;
    });
    UpdateFootstepMotion(record, span.first, span.last, PosedHeights::Own);
    StandStillBesideFreeForm(record, span.start, span.end);
}

void FlyEvenly(SkeletonRecord& record, const std::function<bool(const AirbornePeriod&)>& isChanged) {
    SharedList<VerticalKeyRecord>& keys = record.verticalKeys.records;
    for (const AirbornePeriod& flight : BuildAirbornePeriods(record)) {
        if (!isChanged(flight)) continue;
        float blend = 0;
        for (int k = flight.firstAirKey; k < flight.landingKey; ++k)
            blend = std::max(blend, keys[k].dynamicsBlend);
        for (int k = flight.firstAirKey; k < flight.landingKey; ++k) keys.Edit(k).dynamicsBlend = blend;
    }
}

}  // namespace kavel
