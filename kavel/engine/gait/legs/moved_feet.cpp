/*
 * Shifts the foot of one leg key by a way in world space and solves the leg for it again. The
 * leg's current pose is the workspace: it is evaluated at the key's time, freed from what holds
 * it, moved, and copied back into the key. A scoped object can meanwhile set the offsets of both
 * legs to nothing.
 */
#include "kavel/engine/gait/legs/moved_feet.h"

#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/body_on_legs.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"

namespace kavel {

void PoseFreeLeg(SkeletonRecord& record, LimbRecord& leg, int time) {
    EvaluateBodyOnLegs(record, time);
    leg.current.footstepPhase = InAir;
    FreeLimbKey(leg.current);
}

void MoveSwingingFoot(SkeletonRecord& record, int side, int key, const Vec& way) {
    LimbRecord& leg = record.legs[side];
    LimbKeyList& list = leg.keys;
    if (IsHeldByIKObject(leg, list.records[key])) return;
    const int time = list.track->keys[key].time;
    const bool wasHeld = IsHeld(list.records[key]);
    PoseFreeLeg(record, leg, time);
    // The freed pose is stored first and then evaluated anew, so that the move below starts from
    // what the changed key gives.
    if (wasHeld) {  // by a point on the ground. From now on its place is the ankle's.
        list.records.Edit(key) = leg.current;
        StoreLegKeyOnFootsteps(record, side, key);
        PoseFreeLeg(record, leg, time);
    }
    // Read before the foot moves: the solver gets the turns of the leg as it was posed.
    const LegTurns turns = GetLegTurns(leg);
    // With 0 as its fourth coordinate it is a direction: the inverse turns it into the space of
    // the leg's base and adds no translation.
    Point moved = {way.x, way.y, way.z, 0};
    const Matrix inverse = InverseRigid(leg.baseWorld);
    moved = inverse * moved;
    leg.current.endPosition += moved;
    SolveLegIK(leg, turns);
    list.records.Edit(key) = leg.current;
    UpdateLegKeyWorldFromBody(record, side, key);
    LimbKeyRecord& lifted = list.records.Edit(key);
    lifted.firstPivot = GetKeyedPlace(lifted, record.footsteps, side, leg.totalLength, time);
}

LegsOnTheirHips::LegsOnTheirHips(SkeletonRecord& record)
    : record(record), offsets{record.legs[0].legOffset, record.legs[1].legOffset} {
    // The offsets were copied by the initialisers above, before this clears them.
    for (LimbRecord& leg : record.legs) leg.legOffset = Vec();
}

LegsOnTheirHips::~LegsOnTheirHips() {
    for (int side = 0; side < 2; ++side) record.legs[side].legOffset = offsets[side];
}

}  // namespace kavel
