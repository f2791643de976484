/*
 * Brings a motion back in line with its footsteps: the body's keys are reapplied first, then its
 * heights, and the legs last, since they have to reach the ground from wherever the body went. A
 * change to some footsteps takes the partial path, which measures how far the body's keys moved,
 * widens the time span by that and settles only this stretch. The full path runs over the whole
 * motion and measures nothing. Both leave the record alone unless it follows its footsteps. The
 * global adaptLocks decide whether the body's heights follow as well.
 */
#include "kavel/engine/gait/footstep_update.h"

#include <algorithm>
#include <optional>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/legs/feet_between_poses.h"
#include "kavel/engine/gait/legs/feet_on_footsteps.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_footstep_fitting.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/legs/swinging_foot_lift.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/own_figure.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/rotation_mode.h"

namespace kavel {

namespace {

void PrepareFootsteps(SkeletonRecord& record) {
    record.footsteps.StoreEndTime(record);
    record.footsteps.UnwrapHeadings();
}

void StoreVerticalKeyHeightsBetween(SkeletonRecord& record, int from, int to) {
    // Without vertical keys there is no range to look up, and the 0 to 0 below would name a key
    // that isn't there.
    if (record.verticalKeys.records.empty()) return;
    int first = 0, last = 0;
    record.verticalKeys.track->GetKeyRangeForTimes(from, to, &first, &last);
    StoreVerticalKeyHeights(record, first, last);
}

// A footstep also turns the body on its way there: wherever that goes otherwise now, the feet have to follow.
class MovedBody {
  public:
    // By so much at least: in leg lengths, or of a turn.
    static constexpr float kAtAll = 1e-3f, kToTheEye = 1e-2f;

    // Has to be made before the body's keys are reapplied, as Include compares these former
    // records with those in the record by then.
    explicit MovedBody(const SkeletonRecord& record)
        : places(record.horizontalKeys.records), turns(record.turnKeys.records) {}

    // Only widens the span, so the caller has to set from and to beforehand. With legs 100 long,
    // kAtAll counts a key that moved more than 0.1 and kToTheEye one that moved more than 1.
    void Include(const SkeletonRecord& record, float atLeast, int* from, int* to) const {
        const float near = atLeast * GetLegLength(record);
        const auto include = [=](const KeyTrack& track, const auto& former, const auto& now,
                                 const auto& isMoved) {
            // Keys are paired by index, so none may be inserted or removed between the constructor
            // and this call.
            for (size_t k = 0; k < std::min(former.size(), now.size()); ++k) {
                if (!isMoved(former[k], now[k])) continue;
                *from = std::min(*from, track.keys[k].time);
                *to = std::max(*to, track.keys[k].time);
            }
        };
        include(*record.horizontalKeys.track, places, record.horizontalKeys.records,
                [near](const auto& a, const auto& b) { return Distance(a.position, b.position) > near; });
        include(*record.turnKeys.track, turns, record.turnKeys.records,
                [atLeast](const auto& a, const auto& b) {
                    // The limit is squared for turns, 1e-2 becoming 1e-4, while places are held
                    // against it times the leg length.
                    return QuatDifference(a.rotation, b.rotation) > atLeast * atLeast;
                });
    }

  private:
    SharedList<HorizontalKeyRecord> places;
    SharedList<TurnKeyRecord> turns;
};

}  // namespace

bool FollowsFootsteps(const SkeletonRecord& record) {
    return !record.freeForm && !record.figureMode && !record.footsteps.HasInactiveFootsteps();
}

// Legs that follow their footsteps between two times, and don't swing through the ground.
static void KeepSwingingFeetUp(SkeletonRecord& record, int from, int to, const Interval& edited) {
    // A key that lifts a foot changes the swing around it, so that others may be lifted too far.
    constexpr int kMostTimes = 3;
    // Taken once, before the first pass, so that each pass is given the same state from before any
    // lift.
    const LiftedFeet lifted(record);
    for (int i = 0; i < kMostTimes; ++i) {
        AdaptMotionToFootsteps(record, from, to);
        // A lift changes leg keys, so the legs are adapted again before the next look, until
        // nothing was lifted or three passes are done.
        if (!LiftSwingingFeet(record, from, to, Swings::Edited, edited, lifted)) break;
    }
}

// The span from..to is widened here and may grow further to whole keys, while edited stays as
// given and limits which swings are lifted.
static void SettleMotion(SkeletonRecord& record, int from, int to, const Interval& edited) {
    constexpr int kBeside = 30 * kGaitFrame;  // where the body comes down step by step, and legs follow
    from = std::max(from - kBeside, 0);
    // Adds kBeside but stops at the motion's end, without a sum that could overflow. In a motion
    // of 60 frames, 10 to 50 becomes 0 to 60.
    to = std::min(to, record.motionEndFrame - kBeside) + kBeside;
    {
        const SolvedLegs legs(record);
        const QuaternionsOnly quaternions(record);
        // With the vertical lock off the body takes its heights from the vertical keys. With it on
        // the body stays, and the keys take their heights from it further down.
        const bool followsHeights = !adaptLocks[AdaptLockVertical];
        if (followsHeights) ReapplyVerticalKeyHeights(record, from, to, HeightOf::LegLengthsWithinReach);
        MakeRotationsContinuous(record);
        GetWidenedKeyRange(record, from, to, &from, &to);
        if (!followsHeights) StoreVerticalKeyHeightsBetween(record, from, to);
        KeepSwingingFeetUp(record, from, to, edited);
    }
    RefreshTurnAngles(record, from, to);
    // Only in Euler mode did the refresh above fit heights and legs anew, which may have brought
    // swinging feet down again.
    if (!record.turnKeys.eulerMode) return;
    const SolvedLegs legs(record);
    LiftSwingingFeet(record, from, to, Swings::Edited, edited, {});  // again, on the body's new way
}

// Treats the whole span as edited, and leaves it to the caller to ask FollowsFootsteps.
void SettleFootstepMotion(SkeletonRecord& record, int from, int to) {
    SettleMotion(record, from, to, {from, to});
}

void UpdateFootstepMotion(SkeletonRecord& record, int firstFootstep, int lastFootstep, PosedHeights posed) {
    if (!FollowsFootsteps(record)) return;
    if (firstFootstep < 0) return UpdateFootstepMotion(record);
    // Declared out here so that the lock, once taken, lasts through SettleMotion until the return.
    std::optional<AdaptLockScope> freeForm;
    const OnOwnFigure own(record);
    int start = 0, end = 0, from = 0, to = 0;
    {
        const SolvedLegs legs(record);
        const QuaternionsOnly quaternions(record);
        PrepareFootsteps(record);
        GetFootstepSpanTimes(record, firstFootstep, lastFootstep, &start, &end);
        const MovedBody moved(record);
        ReapplyComKeysToFootsteps(record);
        from = start, to = end;
        // Two spans come from one comparison: from..to takes in each key that moved at all and is
        // what gets settled, start..end only those that moved visibly and bounds the swings to
        // lift. With legs 100 long, a key moved by 0.5 widens the first but not the second.
        moved.Include(record, MovedBody::kAtAll, &from, &to);
        moved.Include(record, MovedBody::kToTheEye, &start, &end);
        from = std::min(from, start), to = std::max(to, end);
    }
    // Taken only now, after the body's keys were reapplied without it.
    if (posed == PosedHeights::Own) freeForm.emplace(AdaptLockFreeForm);
    // Poses beside the footsteps at both ends stay as they are.
    SettleMotion(record, from, to, {start + 1, end - 1});
}

void UpdateFootstepMotion(SkeletonRecord& record) {
    // With no footsteps this passes 0 and -1, which is no valid range, so the span becomes the
    // whole motion.
    UpdateFootstepMotion(record, 0, record.footsteps.count - 1);
}

void RefreshTurnAngles(SkeletonRecord& record, int from, int to) {
    RefreshEulerPart(record, part::Turn, kNoNewKeys);
    if (record.turnKeys.eulerMode) FollowBodysAngles(record, from, to);
}

void FollowBodysAngles(SkeletonRecord& record, int from, int to) {
    // Asks for Euler mode itself, as it can be called without RefreshTurnAngles. The legs are
    // adapted in either case.
    const bool followsHeights =
        record.turnKeys.eulerMode && !record.freeForm && !adaptLocks[AdaptLockVertical];
    const SolvedLegs legs(record);
    if (followsHeights) {
        ReapplyVerticalKeyHeights(record, from, to, HeightOf::LegLengthsWithinReach);
    }
    AdaptLegKeysToFootsteps(record, from, to);
}

void UpdateAllFootstepMotion(SkeletonRecord& record) {
    if (!FollowsFootsteps(record)) return;
    PrepareFootsteps(record);
    const int end = record.motionEndFrame;
    // The body goes first here too: headings, heights and leg keys below are all worked out
    // against its new places.
    ReapplyComKeysToFootsteps(record);
    UpdatePlantedFootHeadings(record, 0, end);
    SampleLegsOverTransitions(record, record.footsteps.GetStartTime());
    if (!adaptLocks[AdaptLockVertical])
        ReapplyVerticalKeyHeights(record, 0, end, HeightOf::LegLengthsWithinReach);
    MakeRotationsContinuous(record);
    FixLegFootstepKeys(record);
    FitLegKeysToFootsteps(record, true, false, false);
    RefitComKeysToFootsteps(record);
    RecomputeFootstepMotion(record, false, 0, end);
}

}  // namespace kavel
