/*
 * Frees limb keys from the object or place that holds them, and tells whether a limb has such
 * keys. Where the keys of a limb are gone through and changed, UpdateLimbKeyTypes follows at the
 * end, since the type of a key depends on how it holds the limb. ClearLeftPlaces and
 * ClearLostObjectKeys judge keys by evaluating a posture at their times, so the record or the
 * maker is left in the last pose evaluated.
 */
#include "kavel/engine/structure/object_space_keys.h"

#include <algorithm>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"

namespace kavel {
namespace {

// False also for a part that belongs to no limb.
template <class Test>
bool AnyKey(const SkeletonRecord& record, int part, Test test) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, part);
    return limb && std::any_of(limb->keys.records.begin(), limb->keys.records.end(), test);
}

// It holds the foot there, also where the leg doesn't reach.
bool HoldsOnFootstep(const SkeletonRecord& record, const LimbRecord& leg, int k, float samePlace) {
    const LimbKeyRecord& key = leg.keys.records[k];
    // The side is told by address, so the leg must be the record's own and not a copy.
    const int side = &leg == &record.legs[0] ? 0 : 1;
    // A side without footsteps has to be sorted out here, before an index is looked up in its
    // list.
    if (record.freeForm || key.footstepPhase >= InAir || record.footsteps.sideLists[side].empty())
        return false;
    const int footstep = record.footsteps.GetFootstepIndexAt(side, leg.keys.track->keys[k].time);
    return Distance(key.firstPivot, record.footsteps.positions[footstep]) < samePlace;
}

}  // namespace

void FreeLimbKey(LimbKeyRecord& key) {
    key.ikBlend = 0;
    key.ikSpace = 0;
}

// Object space alone isn't enough: with a blend of 0 nothing pulls the limb there.
// LimbHasObjectSpaceKeys counts such keys all the same.
bool HoldsPlace(const LimbKeyRecord& key) {
    return key.ikSpace == kObjectSpace && key.ikBlend > 0;
}

void ClearLimbObjectSpaceKeys(SkeletonRecord& record, int part) {
    LimbRecord* limb = GetLimbRecordOfPart(record, part);
    if (!limb) return;
    limb->limbMatrix = {};
    for (LimbKeyRecord& key : limb->keys.records.EditAll()) {
        if (key.ikSpace == kObjectSpace) FreeLimbKey(key);
    }
    UpdateLimbKeyTypes(limb->keys);
}

// All keys are freed first, and the motion that is left shows which places the limb still comes to
// by itself. Those keys are then put back as they were.
void ClearLeftPlaces(SkeletonRecord& record, int part) {
    constexpr float kSamePlace = 0.01f;  // in limb lengths
    LimbRecord* limb = GetLimbRecordOfPart(record, part);
    if (!limb) return;
    // Has to be taken before the clearing, which wipes blend and space from the limb's own list.
    const SharedList<LimbKeyRecord> former = limb->keys.records;
    ClearLimbObjectSpaceKeys(record, part);
    // Only collected for now: a key put back within the loop would pull the limb towards its place
    // in the postures evaluated for later keys.
    std::vector<std::size_t> reached;
    for (std::size_t k = 0; k < former.size(); ++k) {
        if (!HoldsPlace(former[k])) continue;
        EvaluatePosture(record, limb->keys.track->keys[k].time);
        const Point end = limb->baseWorld * limb->current.endPosition;
        // A limb 80 long may miss its place by 0.8.
        if (Distance(end, former[k].ikTarget) <= kSamePlace * GetStraightLength(*limb)) reached.push_back(k);
    }
    for (const std::size_t k : reached) limb->keys.records.Edit(k) = former[k];
    UpdateLimbKeyTypes(limb->keys);
}

// A key knows where the hand or foot is from the body, too. In the world both are the same place, or the limb
// is stretched towards what it holds.
void ClearLostObjectKeys(SkeletonRecord& record, SkeletonRecord& maker, int part,
                         const std::function<float(int time)>& wayOfExtraTracks) {
    constexpr float kSamePlace = 0.25f, kSameWay = 0.02f;  // in limb lengths
    LimbRecord* limb = GetLimbRecordOfPart(record, part);
    const LimbRecord* made = GetLimbRecordOfPart(maker, part);
    if (!limb || !made) return;
    const float length = GetStraightLength(*made), samePlace = kSamePlace * length;
    for (std::size_t k = 0; k < limb->keys.records.size(); ++k) {
        LimbKeyRecord& key = limb->keys.records.Edit(k);
        if (!HoldsPlace(key)) continue;
        // A foot on its footstep is held by the ground, not by an object, and stays.
        if (IsLegLimb(*limb) && HoldsOnFootstep(record, *limb, int(k), samePlace)) continue;
        const int time = limb->keys.track->keys[k].time;
        EvaluatePosture(maker, time);
        const Matrix& base = made->baseWorld;
        const Point held = base * key.endPosition;
        // With a length of 80, the hand may be 20 away from its target, or 30 if extra tracks
        // moved the limb that far.
        if (Distance(held, key.ikTarget) <= std::max(wayOfExtraTracks(time), samePlace)) continue;
        const Point way = key.ikTarget - base.origin;  // from the shoulder or hip
        const float distance = float(Length(way));
        // The target is out of reach, and the end lies where a straight limb pointing at it would
        // end. With a length of 80 and a target 100 away, the way is scaled by 0.8, and the end
        // may be 1.6 off that point. The first comparison also keeps a distance of zero from the
        // division.
        const bool isStretched =
            distance > length && Distance(held, base.origin + way * (length / distance)) <= kSameWay * length;
        if (!isStretched) FreeLimbKey(key);
    }
    UpdateLimbKeyTypes(limb->keys);
}

bool LimbHasObjectSpaceKeys(const SkeletonRecord& record, int part) {
    return AnyKey(record, part, [](const LimbKeyRecord& key) { return key.ikSpace == kObjectSpace; });
}

bool HoldsInAnyLayer(const SkeletonRecord& record, int part) {
    for (const SkeletonRecord& layer : LayersOf(record))
        if (LimbHasObjectSpaceKeys(layer, part)) return true;
    return false;
}

bool LimbHasPivotObjectKeys(const SkeletonRecord& record, int part) {
    return AnyKey(record, part,
                  [](const LimbKeyRecord& key) { return key.ikSpace == kObjectSpace && key.digitPivot; });
}

// Changes the current pose alone. Limbs with keys are passed over, since those say what holds
// them.
void FreeUnkeyedLimbs(SkeletonRecord& record) {
    for (auto limbs : {record.Legs(), record.Arms()})
        for (LimbRecord& limb : limbs)
            if (limb.keys.records.empty()) FreeLimbKey(limb.current);
}

void ClearHeadTargetBlends(SkeletonRecord& record) {
    for (HeadKeyRecord& key : record.headKeys.records.EditAll()) key.headBlend = 0;
}

}  // namespace kavel
