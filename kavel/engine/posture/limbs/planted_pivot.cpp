/*
 * Picks the point on which a hand or foot rests: the lowest in the world, with some points
 * favoured. Forward kinematics runs first, then the palm or sole is searched, and after it the
 * digits. Choice and place are left in the current posture, the place in world space.
 */
#include "kavel/engine/posture/limbs/planted_pivot.h"

#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

namespace {

void ChoosePivot(SkeletonRecord& record, LimbRecord& limb, float middlePreference, float digitPreference) {
    RunForwardKinematics(record, true);
    LimbKeyRecord& current = limb.current;
    const HandFootRecord& hand = limb.hand;
    current.pivotLink = hand.digitCount > 0 ? hand.digits[0].linkCount : 0;
    current.pivotDigit = current.digitPivot = 0;
    float lowest = 1e7f;
    // A lower point also replaces the best height and firstPivot. With an ankle height of 10, a
    // preference of 0.02 lets a middle point count 0.2 lower, so at 1.1 it beats a corner at 1.0.
    // On a tie the earlier point stays.
    const auto isLower = [&](int solePivot, int digit, bool onDigit, float preference) {
        const Point point = GetFootPivotPosition(limb, solePivot, digit, current.pivotLink, onDigit);
        const float height = point.y - preference * hand.size[AnkleHeight];
        if (height >= lowest) return false;
        lowest = height;
        current.firstPivot = point;
        return true;
    };
    for (int corner = 1; corner <= 6; ++corner)
        if (isLower(corner, 0, false, corner == 2 || corner == 5 ? middlePreference : 0))
            current.solePivot = corner;
    // A digit has to beat the best point of the sole. If it does, solePivot still keeps that
    // point.
    for (int digit = 0; digit < hand.digitCount; ++digit)
        if (isLower(current.solePivot, digit, true, digitPreference)) {
            current.pivotDigit = digit;
            current.digitPivot = 1;
        }
}

}  // namespace

void ChoosePlantedPivot(SkeletonRecord& record, LimbRecord& limb) {
    ChoosePivot(record, limb, 0.02f, 0.2f);
}

void ChooseLowestPivot(SkeletonRecord& record, LimbRecord& limb) {
    ChoosePivot(record, limb, 0, 0);
}

void CopyPivot(const LimbKeyRecord& from, LimbKeyRecord& to) {
    CopyPivotChoice(from, to);
    // The source's secondPivot is not carried over: both places become its first.
    to.firstPivot = to.secondPivot = from.firstPivot;
}

}  // namespace kavel
