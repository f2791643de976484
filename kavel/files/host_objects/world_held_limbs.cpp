#include "kavel/files/host_objects/world_held_limbs.h"

#include <algorithm>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/following.h"
#include "kavel/plugin/transforms/shown_pose.h"

namespace kavel {
namespace {

// Of the end of a limb from where it would be if it held the target. What is too far away it only points at.
double DistanceWithinReach(const Point& base, const Point& end, const Point& target) {
    const double reach = Distance(base, end), whole = Distance(base, target);
    const float part = whole > reach ? float(reach / whole) : 1;
    return Distance(end, base + (target - base) * part);
}

// A key knows where the hand or foot is from the body, too: that place is the one that it holds, in the world
// or on the object. While the rig that carries the object is in figure mode, the object is somewhere else.
bool IsHeldInWorld(KavMaster& master, SkeletonRecord& maker, int part) {
    const LimbRecord& own = *GetLimbRecordOfPart(*master.records.record, part);
    const LimbRecord& made = *GetLimbRecordOfPart(maker, part);
    constexpr double MOST_OFF = 0.05;  // of the limb's length
    double fromWorld = 0, fromObject = 0, length = 0;
    for (std::size_t k = 0; k < made.keys.records.size(); ++k) {
        const LimbKeyRecord& key = made.keys.records[k];
        if (!HoldsPlace(key)) continue;
        const int time = made.keys.track->keys[k].time;
        EvaluatePosture(maker, time, 1);
        GetIKObjectTM(master, time, part);
        const Point place = made.baseWorld * key.endPosition;
        const Matrix onObject = InverseRigid(master.records.record->rootMatrix) * own.limbMatrix;
        const Point base = made.baseWorld.origin;
        fromWorld += DistanceWithinReach(base, place, key.ikTarget);
        fromObject += DistanceWithinReach(base, place, onObject * key.ikTarget);
        length += Distance(base, place);
    }
    return fromWorld < fromObject && fromWorld < MOST_OFF * length;
}

// Whether the object takes what a key holds along, before the next key holds it or until the motion ends. The
// limb would go off with the object each time, and come back to the file's place at the key.
bool IsCarriedOff(KavMaster& master, int part) {
    constexpr double MOST_OFF = 0.05;  // of the limb's length
    const SkeletonRecord& record = *master.records.record;
    const LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    const auto& keys = limb.keys.records;
    const auto timeOf = [&](std::size_t k) { return limb.keys.track->keys[k].time; };
    for (std::size_t k = 0; k < keys.size(); ++k) {
        const bool isLast = k + 1 == keys.size();
        if (!HoldsPlace(keys[k]) || (!isLast && !HoldsPlace(keys[k + 1]))) continue;
        const auto onObject = [&](int time) {
            GetIKObjectTM(master, time, part);
            return LimbPointToLocal(limb, record.rootMatrix, keys[k].ikTarget);
        };
        const Point before = onObject(timeOf(k));
        const int end = isLast ? GetMotionEndTime(record) : timeOf(k + 1);
        for (int time = timeOf(k); time < end;) {  // it may be back by then
            time = std::min(time + KavGetTicksPerFrame(), end);
            if (Distance(before, onObject(time)) > MOST_OFF * limb.totalLength) return true;
        }
    }
    return false;
}

void LetGo(KavMaster& master, int part) {
    Follow(master, part, nullptr);
    for (SkeletonRecord& layer : LayersOf(*master.records.record))
        GetLimbRecordOfPart(layer, part)->limbMatrix = {};
}

// What the keys hold in the world they hold on the object, where it is then.
void MoveOntoObject(KavMaster& master, int part) {
    const Matrix& placement = master.records.record->rootMatrix;
    LimbRecord& limb = *GetLimbRecordOfPart(*master.records.record, part);
    for (std::size_t k = 0; k < limb.keys.records.size(); ++k) {
        GetIKObjectTM(master, limb.keys.track->keys[k].time, part);
        LimbKeyRecord& key = limb.keys.records.Edit(k);
        for (Point* place : {&key.ikTarget, &key.firstPivot, &key.secondPivot})
            *place = LimbPointToLocal(limb, placement, *place);
        const auto turn = [&](Rotation& held) { held = LimbRotationToLocal(limb, placement, held); };
        turn(key.pose.orientation);
        for (int digit = 0; digit < limb.hand.digitCount; ++digit)
            turn(key.pose.digits[digit].links[0].derivedRotation);
    }
    limb.keys.EnforceQuatContinuity();
    limb.keys.EnforceLinkQuatContinuity();
}

}  // namespace

WorldHeldLimbs::WorldHeldLimbs(KavMaster& master, SkeletonRecord& maker) : master(master) {
    for (int part : kLimbs)
        if (INode* object = GetIKObject(master, part); object && IsHeldInWorld(master, maker, part))
            limbs.push_back({part, object});
    for (const Limb& limb : limbs) {
        master.ik.ikObjects[GetIKObjectIndex(limb.part)] = nullptr;
        GetLimbRecordOfPart(*master.records.record, limb.part)->limbMatrix = {};
    }
}

WorldHeldLimbs::~WorldHeldLimbs() {
    // The file may have brought another object.
    std::erase_if(limbs, [this](const Limb& limb) { return GetIKObject(master, limb.part); });
    if (limbs.empty()) return;
    for (const Limb& limb : limbs) master.ik.ikObjects[GetIKObjectIndex(limb.part)] = limb.object;
    KeepFollowersKeys(master);
    ForgetPose(master);
    for (const Limb& limb : limbs)
        IsCarriedOff(master, limb.part) ? LetGo(master, limb.part) : MoveOntoObject(master, limb.part);
}

}  // namespace kavel
