/*
 * Makes the motion of changed footsteps anew and joins it with the keys that were there. Footstep
 * motion is generated in a second, emptied record; a third one gathers its key lists from the
 * former and the new motion, and replaces the record at the end. The change range of that third
 * record tells the merging functions which times are new. RenewMotion runs the whole course: it
 * regenerates, rebuilds the footsteps, marks the phases of the keys, and only then corrects the
 * poses that depend on these. The second and third record are shared work records, so each call
 * overwrites what the one before left there.
 */
#include "kavel/engine/editing/renewal/regenerated_motion.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/editing/renewal/merged_keys.h"
#include "kavel/engine/editing/renewal/merged_leg_keys.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/work_records.h"

namespace kavel {
namespace {

// The body's keys. Beside a moment in which it was posed freely, or recorded, it goes on from there, or comes
// to it: a new key over the feet would take it to them within a frame.
template <typename List>
void MergeBodyKeys(List& out, const List& former, const List& regenerated, const NewRange& range) {
    MergeKeys(out, former, regenerated, range);
    const SharedList<Key>& keys = former.track->keys;
    // A recorded key counts only outside the range, where it stays. One in a free-form period
    // counts wherever it lies.
    const auto isPosed = [&](const Key& key) {
        return range.footsteps.IsInFreeFormPeriod(key.time) || (IsNobodys(key) && !range.Contains(key.time));
    };
    const auto isPosedBeside = [&](int time) {
        // Searches the former list, since the merge may already have replaced these keys in out.
        // Both ends count: a posed key exactly kBeside away still drives the new one out.
        for (int k = former.track->FindKeyAtOrAfterTime(time - kBeside);
             k < int(keys.size()) && keys[k].time <= time + kBeside; ++k)
            if (isPosed(keys[k])) return true;
        return false;
    };
    // Runs from the back, so that a deletion shifts only keys that were already looked at.
    for (int i = int(out.records.size()) - 1; i >= 0; --i)
        if (range.Contains(out.track->keys[i].time) && isPosedBeside(out.track->keys[i].time))
            out.DeleteKey(i);
}

// Poses of the body that an animator keyed over footsteps, also where these are gone meanwhile.
template <typename List, typename Stays>
std::vector<KeyRow> FindPosesOfBody(const List& list, const Stays& stays) {
    // The rows hold indexes into this very list, so KeepRows must get the same one as its source.
    std::vector<KeyRow> rows;
    for (int k = 0; k < int(list.records.size()); ++k)
        if (list.track->keys[k].posedBy == PosedBy::Animator && stays(k)) AddToRows(rows, k, kOneBetween);
    return rows;
}

// New keys between the former ones keep to their heights. Before and behind these nobody was as high as
// anywhere yet.
void AddMissingHeights(VerticalKeyList& out, const VerticalKeyList& former,
                       const VerticalKeyList& regenerated, const NewRange& range) {
    // All former keys stay untouched; the new motion only adds to them.
    out.Assign(former);
    for (int i = 0; i < int(regenerated.records.size()); ++i) {
        const int place = TakeKey(out, regenerated, i, range);
        // Without a neighbour on both sides there is nothing to blend between, so a first or last
        // key keeps the heights it was generated with. A negative place means that no key was
        // taken.
        if (place <= 0 || place + 1 >= int(out.records.size())) continue;
        const auto getTime = [&out](int k) { return out.track->keys[k].time; };
        const VerticalKeyRecord &from = out.records[place - 1], &to = out.records[place + 1];
        // Between keys at 100 and 140, a new one at 110 gets part 0.25, and so a quarter of the
        // way from the earlier height to the later one.
        const float part =
            float(getTime(place) - getTime(place - 1)) / float(getTime(place + 1) - getTime(place - 1));
        VerticalKeyRecord& key = out.records.Edit(place);
        for (const auto height :
             {&VerticalKeyRecord::comHeight, &VerticalKeyRecord::height, &VerticalKeyRecord::legFraction})
            key.*height = std::lerp(from.*height, to.*height, part);
    }
}

// What the feet do is new everywhere.
void MergeVerticalKeys(VerticalKeyList& out, const VerticalKeyList& former,
                       const VerticalKeyList& regenerated, const FormerWalk& walk, const NewRange& range,
                       TakenKeys taken) {
    // With all keys taken, the animator's poses inside the range have to be put back after the
    // merge. Otherwise the former list is the base and still has them.
    if (taken == TakenKeys::All) {
        MergeBodyKeys(out, former, regenerated, range);
        const auto isWithin = [&](int k) { return range.Contains(former.track->keys[k].time); };
        KeepRows(out, former, FindPosesOfBody(former, isWithin), walk, range);
    } else {
        AddMissingHeights(out, former, regenerated, range);
    }
    // The loop below looks up a regenerated key for every key in out, which an empty list can't
    // give.
    if (regenerated.records.empty()) return;
    for (std::size_t i = 0; i < out.records.size(); ++i) {
        // Runs over all keys, not just those in the range. The phase is read from the footsteps at
        // the key's own time, while spare8 is carried on from the last regenerated key at or
        // before it.
        const int time = out.track->keys[i].time, k = regenerated.track->FindKeyAtOrBeforeTime(time);
        for (int side = 0; side < 2; ++side) {
            out.records.Edit(i).spare8[side] = regenerated.records[k].spare8[side];
            out.records.Edit(i).phase[side] = range.footsteps.GetPhaseAt(side, time);
        }
    }
}

// A body that was posed beside its way stays as far beside it, also where that leads elsewhere now.
void KeepPlaces(HorizontalKeyList& out, const SkeletonRecord& record, const SkeletonRecord& regenerated,
                const FormerWalk& walk, const NewRange& range) {
    // Works on a copy, because the places are restated relative to the regenerated path, and the
    // record must keep its own until all lists are merged.
    HorizontalKeyList former;
    former.Assign(record.horizontalKeys);
    StoreHorizontalKeyPolars(former, regenerated.horizontalKeys, GetLegLength(record), regenerated.turnKeys);
    TakePosesAlongPath(former);
    const auto isWithin = [&](int k) { return range.Contains(former.track->keys[k].time); };
    KeepRows(out, former, FindPosesOfBody(former, isWithin), walk, range);
    // The way to new footsteps begins before them. Who was beside the one that they change stays where he is,
    // and so does a recording.
    constexpr float kOnWay = 0.01f;  // in leg lengths
    // Here it is about keys outside the range, which the merge left as they were. Their distance
    // from the path is measured again, against the new path, so that they stay in place although
    // the path beside them moved. With a leg length of 40, an animator's key up to 0.4 beside the
    // path counts as on it and is left alone.
    for (int k = 0; k < int(out.records.size()); ++k) {
        const Key& key = out.track->keys[k];
        if (range.range.Contains(key.time) || key.posedBy == PosedBy::Gait) continue;
        if (IsNobodys(key) || out.records[k].polarDistance > kOnWay)
            StoreHorizontalKeyPolar(out.records.Edit(k), key.time, regenerated.horizontalKeys,
                                    GetLegLength(record), regenerated.turnKeys);
    }
}

// A recorded body turns as it did, also where the way to new footsteps leads elsewhere.
void KeepRecordedTurns(TurnKeyList& out, const TurnKeyList& regenerated) {
    for (int k = 0; k < int(out.records.size()); ++k)
        if (const Key& key = out.track->keys[k]; IsNobodys(key))
            StoreTurnKeyOffset(out.records.Edit(k), key.time, regenerated);
}

// Gathers centre of mass, pelvis, legs, turn and tail. The path is merged in two steps, first like
// the other lists and then with single keys of the new motion where it has gaps; places and
// recorded turns are corrected last, as they need the finished lists.
void MergeBodyAndLegsInRange(SkeletonRecord& out, const SkeletonRecord& record,
                             const SkeletonRecord& regenerated, TakenKeys taken) {
    const bool takesAll = taken == TakenKeys::All;
    // Up to its last frame a recorded body is where it was, and goes on from there.
    FootstepChangeRange ofBody = out.changeRange;
    const KeyTrack& path = *record.horizontalKeys.track;
    // The comparison adds 0 or 1: with a recorded key exactly at 120, the body's range starts at
    // 121, and that key stays. The legs' range still starts at 120.
    ofBody.start +=
        path.HasKeyAtTime(ofBody.start) && IsNobodys(path.keys[path.FindKeyAtOrBeforeTime(ofBody.start)]);
    const NewRange range{ofBody, record.footsteps}, ofLegs{out.changeRange, record.footsteps};
    const FormerWalk walk(record);
    const auto merge = [&](auto& list, const auto& former, const auto& other) {
        if (takesAll)
            MergeBodyKeys(list, former, other, range);
        else
            list.Assign(former);
    };
    // Own keys need putting back only where the merge could have replaced them.
    const auto mergePosed = [&](auto& list, const auto& former, const auto& other) {
        merge(list, former, other);
        if (takesAll) KeepOwnKeys(list, former, walk, range);
    };
    MergeVerticalKeys(out.verticalKeys, record.verticalKeys, regenerated.verticalKeys, walk, range, taken);
    mergePosed(out.pelvisKeys, record.pelvisKeys, regenerated.pelvisKeys);
    for (int i = 0; i < 2; ++i) {
        LimbKeyList& keys = out.legs[i].keys;
        if (takesAll) {
            MergeLegKeys(keys, record.legs[i].keys, regenerated.legs[i].keys, ofLegs, walk.footsteps, i);
        } else {
            keys.Assign(record.legs[i].keys);
        }
    }
    // Merged without KeepOwnKeys, since poses on the path are kept relative to it, which
    // KeepPlaces does below.
    merge(out.horizontalKeys, record.horizontalKeys, regenerated.horizontalKeys);
    // Where the former keys stay, the body still has to be over its feet as these come down and are lifted
    // now.
    const SharedList<Key> formerPath = out.horizontalKeys.track->keys;
    // Compares with the path as it was before this loop, so that new keys don't keep each other
    // out. A new key exactly kBeside away from a former one is still taken. This happens for both
    // kinds of TakenKeys.
    for (int i = 0; i < int(regenerated.horizontalKeys.records.size()); ++i) {
        const int time = regenerated.horizontalKeys.track->keys[i].time;
        const auto isBeside = [time](const Key& key) { return std::abs(key.time - time) < kBeside; };
        if (std::ranges::any_of(formerPath, isBeside)) continue;
        // TakeKey may decline a key and returns a negative place then.
        const int place = TakeKey(out.horizontalKeys, regenerated.horizontalKeys, i, range);
        if (place >= 0) PutBesidePath(out.horizontalKeys, place);
    }
    mergePosed(out.turnKeys, record.turnKeys, regenerated.turnKeys);
    if (record.tailExists > 0) mergePosed(out.tail.keys, record.tail.keys, regenerated.tail.keys);
    if (takesAll) {
        KeepPlaces(out.horizontalKeys, record, regenerated, walk, range);
        KeepRecordedTurns(out.turnKeys, regenerated.turnKeys);
    }
}

// Arms, head and spine are merged with the same range and walk, and get their own keys back with a
// limit on the way to them. Props, ponytails and the like have no part in the gait and are kept
// from the record.
void MergeUpperBodyInRange(SkeletonRecord& out, const SkeletonRecord& record,
                           const SkeletonRecord& regenerated) {
    constexpr int kLongestWay = 10 * kGaitFrame;  // a raised arm comes down without haste
    const NewRange range{out.changeRange, record.footsteps};
    const FormerWalk walk(record);
    const auto merge = [&](auto& list, const auto& former, const auto& other) {
        MergeKeys(list, former, other, range);
        KeepOwnKeys(list, former, walk, range, kLongestWay);
    };
    for (int i = 0; i < out.armCount && record.armCount == regenerated.armCount; ++i) {
        merge(out.arms[i].keys, record.arms[i].keys, regenerated.arms[i].keys);
    }
    merge(out.headKeys, record.headKeys, regenerated.headKeys);
    merge(out.spine.keys, record.spine.keys, regenerated.spine.keys);
    KeepAppendages(out, record);
}

// A foot that the animator posed in the air is as far from the body as it was, wherever the footsteps are.
void KeepFeetBesideBody(SkeletonRecord& record, const FootstepSpan& span) {
    // Must run after the footstep phases were recorded, as it picks keys by their InAir phase.
    // Both ends of the span belong to it.
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        for (int k = 0; k < int(leg.keys.records.size()); ++k) {
            const Key& key = leg.keys.track->keys[k];
            if (key.posedBy != PosedBy::Animator || key.time < span.start || key.time > span.end ||
                leg.keys.records[k].footstepPhase != InAir)
                continue;
            LimbKeyRecord& pose = leg.keys.records.Edit(k);
            // The keyed position is in leg lengths: 0.5 with a total length of 40 becomes 20.
            pose.endPosition = pose.keyedPosition * leg.totalLength;
            StoreLegKeyOnFootsteps(record, side, k);
        }
    }
}

}  // namespace

// The record's side index is rebuilt first, because both other records copy its footsteps. The key
// lists of the second record are emptied before generating, so that no key in it stems from
// elsewhere. The caller has to have set the change range of out and emptied its lists.
void MergeRegeneratedMotion(SkeletonRecord& record, SkeletonRecord& regenerated, SkeletonRecord& out,
                            TakenKeys taken) {
    constexpr int kFarBeyond = 10000000;
    record.footsteps.RebuildSideIndex();
    regenerated.footsteps.CopyFrom(record.footsteps);
    out.footsteps.CopyFrom(record.footsteps);
    ClearAllKeyLists(regenerated);
    GenerateFootstepAnimation(regenerated);

    FootstepChangeRange& range = out.changeRange;
    // A change up to the end of the motion has no former motion behind it to join, so keys behind
    // the end are renewed as well. The range is changed in out itself, and both merging functions
    // below see it.
    if (range.end == record.motionEndFrame && taken == TakenKeys::All) range.end = kFarBeyond;
    MergeBodyAndLegsInRange(out, record, regenerated, taken);
    if (taken == TakenKeys::All)
        MergeUpperBodyInRange(out, record, regenerated);
    else
        CopyUpperBodyKeyLists(record, out);
    out.footsteps.RebuildSideIndex();
}

FootstepSpan GetSpanToRenew(const SkeletonRecord& record, int first, int last) {
    FootstepSpan span{first, last, 0, 0};
    GetFootstepRangeTimes(record, first, last, &span.start, &span.end);
    // The loop below compares with this fixed moment and not with the growing end; otherwise each
    // added footstep could draw in the next. With the joint at 200, a footstep from 190 to 230
    // moves the end to 230, but one that starts at 220 stays out.
    const int joint = span.end;
    const KeyTrack& path = *record.horizontalKeys.track;
    // Whoever was recorded as he hopped on one foot does so up to his last hop: the other one comes down only
    // then.
    if (first > 1 && IsRecorded(path, path.FindKeyAtOrBeforeTime(span.start)))
        span.start = std::max(span.start, std::min(record.footsteps.EntryOf(first - 2).End(),
                                                   record.footsteps.EntryOf(first - 1).start));
    // In a recording the end stays at the joint.
    if (IsRecorded(path, path.FindKeyAtOrBeforeTime(joint))) return span;
    for (int i = 0; i < record.footsteps.count; ++i) {
        if (record.footsteps.EntryOf(i).start > joint) continue;
        span.end = std::max(span.end, record.footsteps.EntryOf(i).End());
        span.last = std::max(span.last, i);
    }
    return span;
}

// The merged record replaces the whole one at the end, so each list that should survive must have
// been put into it. Copying back comes last, as the record is the source of the former keys until
// then.
const SkeletonRecord& RegenerateMotion(SkeletonRecord& record, int from, int to, TakenKeys taken) {
    SkeletonRecord& merged = GetWorkRecord(WorkRecord::FootstepMerge);
    SkeletonRecord& regenerated = GetWorkRecord(WorkRecord::FootstepKeys);
    CopyStructureAndPosture(merged, record, true);
    CopyStructureAndPosture(regenerated, record, true);
    ClearAllKeyLists(merged);
    merged.changeRange = {.start = from, .end = to, .active = 1};
    MergeRegeneratedMotion(record, regenerated, merged, taken);
    CopySkeletonRecord(record, merged);
    return regenerated;
}

void RenewMotion(SkeletonRecord& record, const FootstepSpan& span, bool goesElsewhere) {
    RegenerateMotion(record, span.start, span.end, TakenKeys::All);
    record.footsteps.activeSteps.SetAll();
    record.footsteps.Rebuild();
    // The keys were replaced and the footsteps rebuilt, so the phases stored with the keys are set
    // again before KeepFeetBesideBody reads them.
    RecordKeyFootstepPhases(record);
    for (const Key& key : record.horizontalKeys.track->keys)
        if (key.posedBy == PosedBy::Animator && span.start <= key.time && key.time <= span.end)
            FollowPosesAside(record, {key.time, key.time});
    if (goesElsewhere) KeepFeetBesideBody(record, span);
    // Goes by footstep indexes, while the steps above went by times; the span holds both, and they
    // have to match.
    UpdateFootstepMotion(record, span.first, span.last, PosedHeights::Own);
}

}  // namespace kavel
