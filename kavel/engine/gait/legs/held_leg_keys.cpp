/*
 * Takes the leg keys that stand on a footstep or are held already and rewrites each as a key held
 * at a world target. A free key gets a pivot on the ground first, then HoldInWorld writes its
 * target, and the key is set again from the posture that this gives. The steps share the record's
 * current posture, so each evaluation must come before the code that reads it. Pivots that setting
 * the key would change are put back afterwards, and each leg ends with its continuity and key
 * types brought up to date.
 */
#include "kavel/engine/gait/legs/held_leg_keys.h"

#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/part_key_change.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/limbs/planted_pivot.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/rotation_mode.h"

namespace kavel {

namespace {

// A key that held nothing doesn't know what the foot stands on.
void StandOnLowestPoint(SkeletonRecord& record, LimbRecord& leg, int k) {
    constexpr float kOffGround = 0.01f;  // ankle heights
    LimbKeyRecord& key = leg.keys.records.Edit(k);
    // ChooseLowestPivot and GetPivotOf work on the current posture, so the leg has to be at this
    // key's time first.
    EvaluatePosture(record, leg.keys.track->keys[k].time);
    ChooseLowestPivot(record, leg);
    const Point own = GetPivotOf(leg, key);
    // With an ankle height of 10, the key takes the lowest point if its own pivot is more than 0.1
    // above it. A flat foot so keeps the pivot it has.
    if (own.y - leg.current.firstPivot.y > kOffGround * leg.hand.size[AnkleHeight])
        CopyPivot(leg.current, key);
}

}  // namespace

static void HoldInWorld(SkeletonRecord& record, int side, int key) {
    LimbRecord& leg = record.legs[side];
    LimbKeyRecord& k = leg.keys.records.Edit(key);
    // Brings baseWorld and comMatrix to the time of this key. The target and the orientation below
    // are made from them.
    EvaluateLegsAndComHeight(record, leg.keys.track->keys[key].time, FootHold::AsKeyed);
    k.ikTarget = leg.baseWorld * k.endPosition;
    k.pose.orientation = MatrixMultiplyQuat(record.comMatrix, k.pose.rotation);
    leg.keys.EnforceLinkQuatContinuityInRange(key - 2, key + 2);
    UpdateAnglesFromQuat(k.pose);
    k.ikBlend = 1;
    k.ikSpace = kObjectSpace;
}

void RegenerateLegFootstepKeys(SkeletonRecord& record) {
    const SolvedLegs legs(record);
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        if (HasLimbIKObjectMatrix(leg)) continue;  // its object would hold the foot, not the ground
        const int part = GetLimbPartId(record, leg);
        for (int k = 0; k < int(leg.keys.records.size()); ++k) {
            const LimbKeyRecord& key = leg.keys.records[k];
            if (!HoldsPlace(key) && key.footstepPhase >= InAir) continue;
            const bool wasHeld = HoldsPlace(key);
            if (!wasHeld) StandOnLowestPoint(record, leg, k);
            // Read after StandOnLowestPoint, which may have given the key another pivot, and
            // before the key is set again.
            const Point wanted = leg.keys.records[k].firstPivot;
            HoldInWorld(record, side, k);
            const int time = leg.keys.track->keys[k].time;
            EvaluatePosture(record, time, FootHold::AsKeyed);
            ComputeLimbPivotAtTime(record, leg, time);
            // Joined to the pivot before it, the foot would sink here. The join is cut and the
            // posture evaluated again, so that the pivot is taken from this key itself.
            if (SinksAboutFormerPivot(leg, k, wanted)) {
                leg.keys.records.Edit(k).ikJoinedPivot = 0;
                EvaluatePosture(record, time, FootHold::AsKeyed);
                SetLimbPivotFromKey(record, leg, time);
                ComputeLimbPivotAtTime(record, leg, time);
            }
            const bool isPlanted = StaysPlanted(leg, k);
            const bool isOutOfReach = wasHeld && HoldsOutOfReach(leg, k);
            // A planted foot takes the pivot just computed. One that was held out of the leg's
            // reach keeps the former one, since the posture can't show where it belongs.
            const Point held = isPlanted ? leg.current.firstPivot : wanted;
            const PosedBy posedBy = leg.keys.track->keys[k].posedBy;
            ChangePartKey(record, part, time, SetKeyOnly, GetPartAllLinkTracksMask(record, part));
            leg.keys.track->keys.Set(k, &Key::posedBy, posedBy);  // it is only held otherwise now
            if (isPlanted || isOutOfReach) leg.keys.records.Edit(k).firstPivot = held;
            leg.keys.EnforceQuatContinuityNear(k - 2, k + 2);
            leg.keys.EnforceLinkQuatContinuityInRange(k - 2, k + 2);
        }
        // The passes above reach two keys to either side of k. This one goes over the whole list
        // once all its keys are set.
        leg.keys.EnforceQuatContinuity();
        leg.keys.EnforceLinkQuatContinuity();
        UpdateLimbKeyTypes(leg.keys);
    }
}

}  // namespace kavel
