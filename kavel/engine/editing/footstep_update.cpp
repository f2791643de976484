/*
 * Puts a motion's keys back onto its footsteps and settles the stretch that this disturbs. The
 * ranged update copies the body's keys, reapplies the centre-of-mass keys, compares the two
 * states, and hands SettleFootstepMotion an outer span and an inner one. The whole-motion update
 * needs no comparison: it works from frame 0 to the end in a fixed order of steps, finishing with
 * RecomputeFootstepMotion. Both return at once when FollowsFootsteps is false.
 */
#include "kavel/engine/editing/footstep_update.h"

#include <algorithm>
#include <optional>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/legs/feet_on_footsteps.h"
#include "kavel/engine/gait/legs/leg_footstep_fitting.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/settled_motion.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/own_figure.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/rotation_mode.h"

namespace kavel {
namespace {

void PrepareFootsteps(SkeletonRecord& record) {
    record.footsteps.StoreEndTime(record);
    record.footsteps.UnwrapHeadings();
}

// A footstep also turns the body on its way there: wherever that goes otherwise now, the feet have to follow.
class MovedBody {
  public:
    // By so much at least: in leg lengths, or of a turn.
    static constexpr float kAtAll = 1e-3f, kToTheEye = 1e-2f;

    // Must be taken before the keys are reapplied: afterwards former and present keys would be
    // equal and no span would widen.
    explicit MovedBody(const SkeletonRecord& record)
        : places(record.horizontalKeys.records), turns(record.turnKeys.records) {}

    // Only widens the span passed in, so both ends must be set beforehand. Keys are matched by
    // index and timed by the present track.
    void Include(const SkeletonRecord& record, float atLeast, int* from, int* to) const {
        // Places are judged relative to the figure: with legs of 50 units, kToTheEye lets a key
        // move 0.5 units before it counts.
        const float near = atLeast * GetLegLength(record);
        const auto include = [=](const KeyTrack& track, const auto& former, const auto& now,
                                 const auto& isMoved) {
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
                    // The limit for turns is squared, unlike the one for places: kToTheEye
                    // compares against 1e-4.
                    return QuatDifference(a.rotation, b.rotation) > atLeast * atLeast;
                });
    }

  private:
    SharedList<HorizontalKeyRecord> places;
    SharedList<TurnKeyRecord> turns;
};

}  // namespace

void UpdateFootstepMotion(SkeletonRecord& record, int firstFootstep, int lastFootstep, PosedHeights posed) {
    if (!FollowsFootsteps(record)) return;
    // Declared out here but filled only after the block, so that the lock is off while keys are
    // reapplied and on while the motion is settled.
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
        // Both spans start as that of the footsteps. If it is 100 to 200, and one key at 230 moved
        // by 0.02 leg lengths and another at 260 by 0.005, the inner span becomes 100 to 230 and
        // the outer 100 to 260.
        from = start, to = end;
        moved.Include(record, MovedBody::kAtAll, &from, &to);
        moved.Include(record, MovedBody::kToTheEye, &start, &end);
        from = std::min(from, start), to = std::max(to, end);
    }
    if (posed == PosedHeights::Own) freeForm.emplace(AdaptLockFreeForm);
    // Poses beside the footsteps at both ends stay as they are.
    SettleFootstepMotion(record, from, to, {start + 1, end - 1});
}

void UpdateFootstepMotion(SkeletonRecord& record) {
    constexpr int kAll = -1;  // also what comes before the first one
    UpdateFootstepMotion(record, kAll, kAll);
}

void UpdateAllFootstepMotion(SkeletonRecord& record) {
    if (!FollowsFootsteps(record)) return;
    PrepareFootsteps(record);
    // Read before the keys are reapplied, so the later steps share this end.
    const int end = record.motionEndFrame;
    ReapplyComKeysToFootsteps(record);
    UpdatePlantedFootHeadings(record, 0, end);
    SampleLegsOverTransitions(record, record.footsteps.GetStartTime());
    // The vertical lock skips this step alone; the ones after it still run.
    if (!adaptLocks[AdaptLockVertical])
        ReapplyVerticalKeyHeights(record, 0, end, HeightOf::LegLengthsWithinReach);
    MakeRotationsContinuous(record);
    FixLegFootstepKeys(record);
    FitLegKeysToFootsteps(record, true, false, false);
    RefitComKeysToFootsteps(record);
    RecomputeFootstepMotion(record, false, 0, end);
}

}  // namespace kavel
