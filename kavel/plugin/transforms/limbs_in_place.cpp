#include "kavel/plugin/transforms/limbs_in_place.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kavel/engine/math/host_points.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/two_bone_ik.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/leg_ground.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/script_path.h"
#include "kavel/motionflow/script_timeline.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"

namespace kavel {

bool IsSamePose(const LimbKeyRecord& a, const LimbKeyRecord& b) {
    constexpr float SAME = 0.001f;
    const auto isNear = [](const float* x, const float* y, int count, float size) {
        return std::equal(x, x + count, y, [=](float p, float q) { return std::abs(p - q) <= SAME * size; });
    };
    const auto isTurnedAlike = [](const Rotation& x, const Rotation& y) {
        return std::abs(Dot(x, y)) >
               (1 - SAME * SAME) * std::sqrt(Dot(x, x) * Dot(y, y));  // hardly any is a unit
    };
    for (int digit = 0; digit < kMaxDigits; ++digit) {
        const auto &x = a.pose.digits[digit].links, &y = b.pose.digits[digit].links;
        for (size_t link = 0; link < std::size(x); ++link)
            if (!isTurnedAlike(x[link].rotation, y[link].rotation) ||
                !isNear(x[link].angles.Floats(), y[link].angles.Floats(), 3, 1))
                return false;
    }
    return isNear(a.endPosition.Floats(), b.endPosition.Floats(), 3, float(Length(a.endPosition))) &&
           isNear(a.joint, b.joint, 2, 1) && isTurnedAlike(a.pose.rotation, b.pose.rotation);
}

constexpr float LEAST_BEND = 0.01f;  // no limb is solved quite straight

// Its hand or foot is where it is meant to be, or as near as it gets.
static bool IsStretched(const LimbRecord& limb) {
    return limb.current.joint[ElbowOrKnee] > kPi - LEAST_BEND;
}

// A layer above the one whose keys hold the limb takes it along, and leaves that place behind.
static bool ReachesForTarget(const SkeletonRecord& record, const LimbRecord& limb) {
    constexpr double TOWARDS = 0.02;
    if (!IsStretched(limb) || !record.layerBelow) return IsStretched(limb);
    const Point& base = limb.baseWorld.origin;
    const Vec end = limb.baseWorld * limb.current.endPosition - base;
    return AngleBetween(Unit(limb.current.ikTarget - base), Unit(end)) < TOWARDS;
}

// Where it is held. One that doesn't get there goes on reaching for its place.
static Matrix3 PlaceOfHeldEnd(const SkeletonRecord& record, int part) {
    Matrix3 end;
    GetLinkTransform(record, part, GetLinkCount(record, part) - 1, end);
    const LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    if (ReachesForTarget(record, limb)) end.SetTranslation(ToHostPoint(limb.current.ikTarget));
    return end;
}

// Some of the way from one place to another.
static Matrix3 Between(const Matrix3& from, const Matrix3& to, float way) {
    Matrix3 between;
    for (int row = 0; row < 4; ++row)
        between.SetRow(row, from.Row(row) + (to.Row(row) - from.Row(row)) * way);
    between.Orthogonalize();
    return between;
}

// hold: how far it gets there.
static void PutEnd(SkeletonRecord& record, int part, float hold, Matrix3 end) {
    if (hold < 1) {
        Matrix3 now;
        GetLinkTransform(record, part, GetLinkCount(record, part) - 1, now);
        end = Between(now, end, hold);
    }
    PutLimbEnd(record, part, end);
}

PosedLimbs::PosedLimbs(KavMaster& master, int editedPart, int t) : record(*master.records.record) {
    if (!DoKeysMoveBody(editedPart) || record.figureMode) return;
    if (IsBodyTrackPartId(editedPart) && IsDrivenByMotionFlow(master)) return;  // which moves as a whole
    for (int part : kLimbs) {
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        if (!IsHeld(limb)) continue;
        if (record.layerBelow && !limb.retargetState) continue;  // its keys add to the layers below
        Limb posed{part, limb.current, PlaceOfHeldEnd(record, part)};
        if (limb.keys.records.empty()) {  // a mix says itself what it holds
            posed.hold = limb.current.ikBlend;
            limbs.push_back(posed);
            continue;
        }
        EvaluateLimbInObjectSpace(record, limb, t);
        if (!IsSamePose(limb.current, posed.pose)) limbs.push_back(posed);
        limb.current = posed.pose;
        LimbForwardKinematics(limb);
    }
    RunForwardKinematics(record, true);
}

void PosedLimbs::PutBack() {
    for (const auto& [part, pose, held, hold] : limbs) {
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        limb.current = pose;
        LimbForwardKinematics(limb);
        RunForwardKinematics(record, true);
        PutEnd(record, part, hold, held);
    }
}

bool KeepsToFootsteps(const SkeletonRecord& record, int part, int t) {
    if (part != part::LeftLeg && part != part::RightLeg) return false;
    const SkeletonRecord& walk = GetBaseLayer(record);
    const bool isOnFootsteps = walk.footsteps.count > 0 && !IsFreeFormAtTime(walk, t);
    return isOnFootsteps && !record.figureMode && !GetLimbRecordOfPart(record, part)->limbMatrix.exists;
}

// The limb in the layer below whose keys hold it in its place, if there is one. Where it is retargeted it is
// held by itself.
static const LimbRecord* FindHeldBelow(const SkeletonRecord& record, int part) {
    const SkeletonRecord* layer = &record;
    const LimbRecord* limb = GetLimbRecordOfPart(record, part);
    while (limb && layer->layerBelow && !(limb->retargetState && !limb->keys.records.empty())) {
        layer = layer->layerBelow;
        limb = GetLimbRecordOfPart(*layer, part);
    }
    return limb && layer != &record && IsHeld(*limb) ? limb : nullptr;
}

bool KeepsItsPlace(const SkeletonRecord& record, int part, int t) {
    return KeepsToFootsteps(record, part, t) || FindHeldBelow(record, part);
}

void EvaluateForKeysOf(int part, SkeletonRecord& record, KavMaster& master, int t) {
    if (!KeepsToFootsteps(record, part, t)) {
        EvaluatePostureWithSubAnims(record, master, t, part);
        return;
    }
    const bool wasBeingPosed = std::exchange(master.evaluation.beingPosed, true);
    EvaluateSubAnims(master, t);  // where the legs begin and how long they are
    master.evaluation.beingPosed = wasBeingPosed;
    EvaluatePosture(record, t);
}

// A mix says itself what it holds.
static float GetHoldOfMix(const KavMaster& master, int part) {
    const LimbRecord& limb = *GetLimbRecordOfPart(*master.records.record, part);
    return master.modes.mixerMode && limb.keys.records.empty() && IsHeld(limb) ? limb.current.ikBlend : 0;
}

// The point that a foot on the ground turns about.
static std::optional<Point> FindSupport(SkeletonRecord& record, int part) {
    LimbRecord& leg = *GetLimbRecordOfPart(record, part);
    const LimbKeyRecord& state = GetLimbRecordOfPart(GetBaseLayer(record), part)->current;
    if (state.footstepPhase >= InAir) return {};
    return GetPivotOf(leg, state);
}

// A motion flow walks where its clips do, whatever the rig's own motion does then.
static float GetFootingOfFlow(const KavMaster& master, int part, int t) {
    const Script* const script = master.sources.moflow->activeScript;
    const ScriptMoment at = script ? FindScriptMoment(*script, t) : ScriptMoment();
    if (at.item < 0) return 0;
    const auto keeps = [part](const Snippet& clip, int time) {
        return KeepsToFootsteps(*clip.motion, part, time) ? 1.0f : 0.0f;
    };
    return std::lerp(keeps(*at.from, at.fromTime), keeps(*at.to, at.toTime), GetTransitionWeight(at));
}

LimbsInPlace::LimbsInPlace(KavMaster& master, int movedPart, int t) : record(*master.records.record) {
    if (!DoKeysMoveBody(movedPart)) return;
    const bool isFlow = IsDrivenByMotionFlow(master);
    for (int part : kLimbs) {
        if (const float footing = isFlow ? GetFootingOfFlow(master, part, t) : 0; footing > 0) {
            limbs.push_back({part, {}, footing, {}});
            GetLinkTransform(record, part, GetLinkCount(record, part) - 1, limbs.back().end);
        }
        if (isFlow) continue;
        if (const float hold = GetHoldOfMix(master, part); hold > 0) {
            limbs.push_back({part, PlaceOfHeldEnd(record, part), hold, {}});
            continue;
        }
        const bool isOnFootsteps = KeepsToFootsteps(record, part, t);
        const LimbRecord* held = isOnFootsteps ? nullptr : FindHeldBelow(record, part);
        if (!isOnFootsteps && !held) continue;
        Limb limb{part, {}, held ? held->current.ikBlend : 1, {}};
        if (isOnFootsteps) limb.standsOn = FindSupport(record, part);
        held ? void(limb.end = PlaceOfHeldEnd(record, part))
             : GetLinkTransform(record, part, GetLinkCount(record, part) - 1, limb.end);
        limbs.push_back(limb);
    }
}

// Below a body that is raised or leans away, a foot on the ground rolls on over its toes, as far as it has
// to.
static void RollWithinReach(SkeletonRecord& record, LimbRecord& leg, const Point& pivot) {
    const float reach = float(TwoBoneReach(kPi - LEAST_BEND, leg.linkLength));
    if (leg.hasExtraLink || Length(leg.current.endPosition) <= reach) return;
    PivotLimbToDistance(leg, reach, record.comMatrix, pivot, leg.current.endPosition, 0);
    LimbForwardKinematics(leg);
    RunForwardKinematics(record, true);
}

LimbsInPlace::~LimbsInPlace() {
    for (const Limb& held : limbs) {
        PutEnd(record, held.part, held.hold, held.end);
        if (held.standsOn) RollWithinReach(record, *GetLimbRecordOfPart(record, held.part), *held.standsOn);
    }
}

// By the bend of all layers. A mix is balanced as its clips are.
static Point FindBalanceOffset(SkeletonRecord& record, int t) {
    const Point shown = record.comOffset;
    const SkeletonRecord& base = GetBaseLayer(record);
    if (!base.horizontalKeys.records.empty()) record.balanceFactor = GetBalanceFactor(base, t);
    UpdateBalanceOffset(record);
    return std::exchange(record.comOffset, shown);
}

BalancedOnLayer::BalancedOnLayer(SkeletonRecord& record, int movedPart, int t)
    : record(record),
      t(t),
      isBalanced((record.layerBelow || record.horizontalKeys.records.empty()) && DoKeysMoveBody(movedPart)) {
    if (isBalanced) before = FindBalanceOffset(record, t);
}

BalancedOnLayer::~BalancedOnLayer() {
    if (!isBalanced) return;
    const Point change = FindBalanceOffset(record, t) - before;
    record.comOffset += change;
    OffsetComPosition(record, -change.x, 0, -change.z, t);
}

}  // namespace kavel
