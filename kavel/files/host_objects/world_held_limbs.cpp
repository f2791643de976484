#include "kavel/files/host_objects/world_held_limbs.h"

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
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/following.h"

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
        EvaluatePosture(maker, time);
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

}  // namespace

void LetGoWhereHeldInWorld(KavMaster& master, SkeletonRecord& maker) {
    for (int part : kLimbs) {
        if (!GetIKObject(master, part) || !IsHeldInWorld(master, maker, part)) continue;
        Follow(master, part, nullptr);
        for (SkeletonRecord& layer : LayersOf(*master.records.record))
            GetLimbRecordOfPart(layer, part)->limbMatrix = {};
    }
}

}  // namespace kavel
