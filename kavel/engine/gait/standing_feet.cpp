/*
 * Carries the turn that an edit gave to a standing foot over to the later keys of the same stand,
 * so that the foot doesn't twist back on the ground. A StandingFeet must be built before the edit,
 * when it stores both headings, and TurnUntilLifted called after it, when the new headings are
 * compared with them. Both evaluate the posture at that time, so the record's current posture
 * changes.
 */
#include "kavel/engine/gait/standing_feet.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/footstep_leg_keys.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limb_pivots.h"
#include "kavel/engine/posture/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Where the toes of each foot point on the ground.
std::array<float, 2> GetHeadings(SkeletonRecord& record, int time) {
    EvaluatePosture(record, time, 1);
    RunForwardKinematics(record, true);
    const auto headingOf = [](const LimbRecord& leg) {
        // Only the horizontal part is used, so tilting a foot up or down alone isn't a turn.
        const Vec toes = leg.hand.worldMatrix.y;
        return float(SafeAtan2(toes.x, toes.z));
    };
    return {headingOf(record.legs[0]), headingOf(record.legs[1])};
}

// One foot on the ground is enough. Phases ordered before InAir count as contact, so this relies
// on the order of that enum.
bool Stands(const SkeletonRecord& record, int time) {
    return !record.layerBelow && record.footsteps.count > 0 && !IsFreeFormAtTime(record, time) &&
           (record.footsteps.GetPhaseAt(0, time) < InAir || record.footsteps.GetPhaseAt(1, time) < InAir);
}

}  // namespace

StandingFeet::StandingFeet(SkeletonRecord& record, int time) : time(time), stands(Stands(record, time)) {
    if (stands) headings = GetHeadings(record, time);
}

void StandingFeet::TurnUntilLifted(SkeletonRecord& record) const {
    // In radians, nearly 3 degrees.
    constexpr float kNoticeable = 0.05f;
    if (!stands) return;
    const std::array<float, 2> now = GetHeadings(record, time);
    const float turns[] = {ShortestAngleBetween(now[0], headings[0]),
                           ShortestAngleBetween(now[1], headings[1])};
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        LimbKeyList& list = leg.keys;
        if (std::abs(turns[side]) < kNoticeable || !list.track->HasKeyAtTime(time) ||
            HasLimbIKObjectMatrix(leg))
            continue;
        const Matrix turned = AffineRotationY(turns[side]);
        const int first = list.track->FindKeyAtOrBeforeTime(time);
        // The key at the edited time already has the turn, so the loop starts behind it. With
        // phases OnGround, LiftOff, InAir after it, the first two are turned and the third ends
        // the loop.
        for (int k = first + 1; k < int(list.records.size()) && StaysPlanted(leg, k); ++k) {
            const int phase = list.records[k].footstepPhase;
            if (phase != OnGround && phase != LiftOff) break;
            const int keyed = list.track->keys[k].time;
            EvaluatePostureFor(leg, record, keyed);
            HandFootPose& foot = leg.current.pose;
            // The key's own world orientation is turned, and its rotation relative to the body is
            // derived from that. The body's matrix must be the one at this key's time, hence the
            // evaluation above.
            foot.orientation = MatrixMultiplyQuat(turned, list.records[k].pose.orientation);
            foot.rotation = MatrixMultiplyQuat(InverseRigid(record.comMatrix), foot.orientation);
            // Pivot and Euler values are renewed from the turned pose before SetKey stores it.
            ComputeLimbPivotAtTime(record, leg, keyed);
            RefreshLimbEulerValues(leg, leg.current, keyed);
            list.SetKey(leg.current, k, list.track->keys[k].linkTracks, true, leg.hasExtraLink == 1);
            StoreLegKeyOnFootsteps(record, side, k);
        }
    }
}

}  // namespace kavel
