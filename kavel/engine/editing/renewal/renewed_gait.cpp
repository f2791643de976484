/*
 * Renews the gait around footsteps that were changed in time or place. GetRetimedStrides compares
 * the saved transitions with the present ones, and Landings remembers where the feet came down and
 * later finds neighbours that moved apart; both describe the change as ChangedStrides. RenewGait
 * widens that to the strides around it, limits it to the feet's ways in the air where the motion
 * is recorded, and has it generated anew. The former transitions and landings must be taken before
 * the footsteps change, as there is nothing to compare with afterwards.
 */
#include "kavel/engine/editing/renewal/renewed_gait.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <optional>
#include <vector>

#include "kavel/engine/editing/renewal/regenerated_motion.h"
#include "kavel/engine/gait/body/body_key_lists.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/generated_angles.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/settled_motion.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr int kStep = 10 * kGaitFrame;  // the shortest one

// One locked part is enough to keep RenewGait from doing anything.
bool IsPartLocked() {
    return std::ranges::any_of(std::array{AdaptLockHorizontal, AdaptLockVertical, AdaptLockTurn,
                                          AdaptLockLeftLeg, AdaptLockRightLeg},
                               [](AdaptLock lock) { return adaptLocks[lock] != 0; });
}

bool HasRecordedKeys(const KeyTrack& track, const FootstepSpan& span) {
    return std::ranges::any_of(track.keys, [&span](const Key& key) {
        return span.start <= key.time && key.time <= span.end && IsNobodys(key);
    });
}

// Only the path and the legs decide; recorded arms or a recorded head don't make the strides a
// recording.
bool HasRecordedKeys(const SkeletonRecord& record, const FootstepSpan& span) {
    return HasRecordedKeys(*record.horizontalKeys.track, span) ||
           HasRecordedKeys(*record.legs[0].keys.track, span) ||
           HasRecordedKeys(*record.legs[1].keys.track, span);
}

bool HasLegKeysOfGait(const SkeletonRecord& record, int from, int to) {
    return std::ranges::any_of(record.legs, [=](const LimbRecord& leg) {
        return std::ranges::any_of(leg.keys.track->keys, [=](const Key& key) {
            return from <= key.time && key.time <= to && key.posedBy == PosedBy::Gait;
        });
    });
}

// Up to a transition. A walk does so only over footsteps that were deleted.
bool FliesInWalk(const std::vector<GaitTransition>& transitions, std::size_t i) {
    constexpr int kBothFeet = 3;
    // With supports 3, 1, 0, 2, 3 it holds for i = 3: nothing supports at 2, both feet do at 0 and
    // 4. A jump from both feet to both, 3, 0, 3, doesn't match. The bounds let callers pass an
    // index one past the end.
    return i >= 3 && i + 1 < transitions.size() && transitions[i - 1].support == 0 &&
           transitions[i - 3].support == kBothFeet && transitions[i + 1].support == kBothFeet;
}

// With the strides that lead to the changed ones, and back, but not over what is posed freely beside them,
// nor over the ways of both feet to and from that.
FootstepSpan GetSpanOfGait(const SkeletonRecord& record, const FootstepSpan& changed) {
    // Goes at most three footsteps beyond the change on each side, and stops early beside a
    // free-form period. Changed footsteps 5 to 6 of 20 become 2 to 9; if footstep 2 is marked as
    // free-form, the start stops at 4.
    constexpr int kBeside = 3;
    const FootprintTrack& track = record.footsteps;
    int first = changed.first, last = changed.last;
    const auto isPosedBehind = [&track](int footstep) {
        return footstep >= 0 && footstep < track.count && track.freeFormSteps.Test(footstep);
    };
    const auto beginsPosed = [&](int footstep) {
        return isPosedBehind(footstep - 1) || isPosedBehind(footstep - 2);
    };
    const auto endsPosed = [&](int footstep) {
        return isPosedBehind(footstep) || isPosedBehind(footstep + 1);
    };
    while (first > std::max(changed.first - kBeside, 0) && !beginsPosed(first)) --first;
    while (last < std::min(changed.last + kBeside, track.count - 1) && !endsPosed(last)) ++last;
    // GetSpanToRenew may reach beyond these footsteps, so next to a free pose the times are cut
    // back to the footsteps' own.
    FootstepSpan span = GetSpanToRenew(record, first, last);
    if (beginsPosed(first)) span.start = std::max(span.start, track.EntryOf(first).start);
    if (endsPosed(last)) span.end = std::min(span.end, track.EntryOf(last).End());
    return span;
}

// Among recorded strides only the feet's ways over gaps that closed are the gait's, and the body meanwhile.
// Nothing where it has none.
std::optional<FootstepSpan> TakeWaysFromRecording(SkeletonRecord& record, const ChangedStrides& changed) {
    const auto take = [&record](KeyTrack& track, const FootstepSpan& span) {
        for (Key& key : track.keys.EditAll())
            if (span.start <= key.time && key.time <= span.end &&
                !record.footsteps.IsInFreeFormPeriod(key.time))
                key.posedBy = std::max(key.posedBy, PosedBy::Gait);
    };
    std::optional<FootstepSpan> span;
    for (int side = 0; side < 2; ++side) {
        const StepList& steps = record.footsteps.sideLists[side];
        KeyTrack& leg = *record.legs[side].keys.track;
        // One round more than there are steps: the way before the first, those between, and the
        // one behind the last.
        for (std::size_t i = 0; i <= steps.size() && !steps.empty(); ++i) {
            FootstepSpan way = changed.span;
            // The moments of leaving and landing don't belong to the way: between a step that ends
            // at 100 and one that starts at 130 it is 101 to 129. Where the next one starts at 101
            // or earlier, the way is empty and is skipped below.
            way.start = (i > 0 ? steps[i - 1].End() : record.footsteps.GetStartTime()) + 1;
            way.end = (i < steps.size() ? steps[i].start : record.motionEndFrame) - 1;
            // The extra 1 makes up for that inset, so a way that just touches the changed span
            // counts too.
            const bool isChanged = way.start <= changed.span.end + 1 && way.end >= changed.span.start - 1;
            if (!isChanged || way.start > way.end) continue;
            const int since = std::max(way.start, changed.span.start) + 1;
            const bool isPosed = record.footsteps.IsInFreeFormPeriod(since) || HasRecordedKeys(leg, way);
            // A closed gap takes the way even from a recording or a free pose.
            if (!changed.closesGap && isPosed) continue;
            take(leg, way);
            // The result spans all ways taken on both sides, and the body's keys are taken over
            // this whole time once both feet are known.
            if (span) way.start = std::min(way.start, span->start), way.end = std::max(way.end, span->end);
            span = way;
        }
    }
    if (span) ForEachGaitKeyList(record, [&](auto& list) { take(*list.track, *span); });
    return span;
}

// Holds copies of the arms, spine and head from before the renewal. Restore puts back whole lists,
// not just the renewed span, and relies on the arm count being unchanged, and at most two.
class UpperBody {
  public:
    explicit UpperBody(const SkeletonRecord& record) {
        for (int i = 0; i < record.armCount; ++i) arms[i].Assign(record.arms[i].keys);
        spine.Assign(record.spine.keys);
        head.Assign(record.headKeys);
    }
    void Restore(SkeletonRecord& record) const {
        for (int i = 0; i < record.armCount; ++i) record.arms[i].keys.Assign(arms[i]);
        record.spine.keys.Assign(spine);
        record.headKeys.Assign(head);
    }

  private:
    std::array<LimbKeyList, 2> arms;
    ChainKeyList spine;
    HeadKeyList head;
};

}  // namespace

// The upper body is copied before RenewMotion replaces the record's keys, and put back after the
// last step that may write to them. Where a gap closed, the newly made upper body stays.
void RenewGait(SkeletonRecord& record, const ChangedStrides& changed) {
    if (IsPartLocked() || !FollowsFootsteps(record)) return;
    FootstepSpan span = GetSpanOfGait(record, changed.span);
    if (HasRecordedKeys(record, span)) {
        const std::optional<FootstepSpan> own = TakeWaysFromRecording(record, changed);
        // No way to take means that the recording stays as it is.
        if (!own) return;
        span = *own;
    }
    const UpperBody upperBody(record);
    {
        const QuaternionsOnly quaternions(record);
        RenewMotion(record, span, changed.isOtherGait);
    }
    SettleFootstepMotion(record, span.start, span.end);
    TakeGeneratedAngles(record, {span.start, span.end});
    if (!changed.closesGap) upperBody.Restore(record);
}

// Compares how long each stretch between transitions lasts, not when it happens, so strides that
// were merely shifted don't count. Transitions at 0, 40, 80 that are now at 0, 25, 65 give a span
// from 0 to 25. It needs at least as many saved transitions as there are present ones. If nothing
// changed, the span starts at INT_MAX and ends at 0.
ChangedStrides GetRetimedStrides(const SkeletonRecord& record) {
    const FootprintTrack& footsteps = record.footsteps;
    const std::vector<GaitTransition>& former = footsteps.savedTransitions;
    const std::vector<int> times = GetTransitionTimes(footsteps);
    ChangedStrides changed = {{footsteps.count - 1, 0, INT_MAX, 0}};
    auto& [first, last, from, to] = changed.span;
    for (std::size_t i = 1; i < times.size(); ++i) {
        // Positive where the stretch became shorter: 40 before and 25 now lose 15. Only such a
        // loss can close a gap, while a change of more than kStep either way makes another gait.
        const int lost = former[i].time - former[i - 1].time - (times[i] - times[i - 1]);
        if (lost == 0) continue;
        from = std::min(from, times[i - 1]), to = std::max(to, times[i]);
        changed.closesGap |= lost > kStep && HasLegKeysOfGait(record, former[i - 1].time, former[i].time);
        changed.isOtherGait |= std::abs(lost) > kStep;
        for (const std::size_t k : {i - 1, i, i + 1}) changed.isOtherGait |= FliesInWalk(former, k);
    }
    for (int i = 0; i < footsteps.count; ++i) {
        const StepEntry& step = footsteps.EntryOf(i);
        if (step.End() >= from) first = std::min(first, i);
        if (step.start <= to) last = std::max(last, i);
    }
    return changed;
}

Landings::Landings(const SkeletonRecord& record) {
    for (int side = 0; side < 2; ++side) {
        const LimbKeyList& leg = record.legs[side].keys;
        // If several keys touch down on the same footstep, the last one counts.
        for (int k = 0; k < int(leg.records.size()); ++k)
            if (leg.records[k].footstepPhase == TouchDown)
                places[record.footsteps.GetFootstepIndexAt(side, leg.track->keys[k].time)] =
                    leg.records[k].ikTarget;
    }
}

// Compares the moves of successive landings rather than the places, so footsteps that moved
// together aren't apart. With a leg length of 10, a foot that moved by 10 beside one that stayed
// differs by more than 9 and is reported.
std::optional<ChangedStrides> Landings::FindMovedApart(const SkeletonRecord& record) const {
    const float far = 0.9f * GetLegLength(record);
    const Landings now(record);
    std::optional<ChangedStrides> apart;
    std::optional<Vec> before;
    for (const auto& [footstep, place] : now.places) {
        const auto former = places.find(footstep);
        // A footstep without a former landing is passed over, and the next is compared with the
        // last one that had both.
        if (former == places.end()) continue;
        const Vec moved = place - former->second;
        if (before && Distance(moved, *before) > far) {
            // In a walk the one foot lands before the other leaves, in a run after it. The smaller
            // time begins the span and the larger ends it, so both orders work.
            const int lifted = record.footsteps.EntryOf(footstep - 1).End(),
                      landed = record.footsteps.EntryOf(footstep).start;
            if (!apart)
                apart = {.span = {footstep - 1, footstep, std::min(lifted, landed), 0}, .isOtherGait = true};
            // Further pairs only move the end; the start stays with the first.
            apart->span.last = footstep;
            apart->span.end = std::max(lifted, landed);
        }
        before = moved;
    }
    return apart;
}

}  // namespace kavel
