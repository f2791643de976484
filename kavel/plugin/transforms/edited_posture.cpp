#include "kavel/plugin/transforms/edited_posture.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/host_points.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limb_evaluation.h"
#include "kavel/engine/posture/limb_kinematics.h"
#include "kavel/engine/posture/limb_pivots.h"
#include "kavel/engine/posture/limb_target.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/keying/key_working_set.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/keying/selected_links.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/scripted_change.h"
#include "platform/host/scene/node.h"

namespace kavel {

void PoseRigAt(KavMaster& master, int t) {
    if (INode* centre = master.GetNode(part::Horizontal, 0)) centre->WorldMatrix(t);
}

void ShowEditedPosture(KavMaster& master) {
    SkeletonRecord& record = *master.records.record;
    master.evaluation.isEdited = 1;
    RunForwardKinematics(record, true);
}

bool IsHeld(const LimbRecord& limb) {
    return limb.current.ikSpace != 0 && limb.current.ikBlend > 0;
}

void ShowEditOfLimb(KavMaster& master, int part) {
    SkeletonRecord& record = *master.records.record;
    if (GetIKObject(master, part & ~2) || GetLimbRecordOfPart(record, part)->current.ikSpace == kObjectSpace)
        record.evaluatedAtTime = 1;
}

void BalanceEditedBody(SkeletonRecord& record, int part, int t) {
    if (part != part::Turn && part != part::Pelvis && part != part::Spine) return;
    if (part == part::Pelvis)
        for (LimbRecord& leg : record.Legs()) UpdateLegWorldBase(record, leg);
    if (record.figureMode) return ComputeBalanceOffset(record, t);
    if (record.layerBelow) return SolveHeldLimbs(record, t);
    const Point offset = record.comOffset;
    const Point place = {record.comMatrix.origin.x + offset.x, 0, record.comMatrix.origin.z + offset.z, 1};
    EvaluateComAndSpine(record, t);
    const float dx = place.x - record.comMatrix.origin.x - record.comOffset.x;
    const float dz = place.z - record.comMatrix.origin.z - record.comOffset.z;
    if (dx != 0 || dz != 0) OffsetComPosition(record, dx, 0, dz, t);
}

void HoldWhereItIs(SkeletonRecord& record, LimbRecord& limb) {
    if (!(limb.current.ikBlend > 0)) return;
    if (IsHeld(limb)) {
        Point pivot;
        Vec toEnd;
        GetLimbPivotWorldPosition(record, limb, pivot, toEnd);
        limb.current.firstPivot = LimbPointToLocal(limb, record.rootMatrix, pivot);
    }
    Rotation& orientation = limb.current.pose.orientation;  // which a move of the hand keeps
    TakeEndOrientation(limb);
    ComputeDigitRotations(limb, record.rootMatrix);
    orientation = LimbRotationToLocal(limb, record.rootMatrix, orientation);
}

int GetLimbTime(const LimbRecord& limb, int t) {
    return limb.holdFlag ? limb.heldTime : t;
}

Matrix3 WorldToPosture(const KavMaster& master) {
    return master.records.record->figureMode ? Matrix3() : master.placement.rigFrameInverse;
}

Point3 GetMoveInRig(const KavMaster& master, const PartTransformRecord& request) {
    return TransformVector(TransformVector(request.point, request.axis), WorldToPosture(master));
}

Quat GetTurnInRig(const KavMaster& master, const Quat& turn, const Matrix3& axes) {
    return TransformQuat(WorldToPosture(master), TransformQuat(axes, turn));
}

bool IsMirroredEdit(KavMaster& master, int part) {
    if (GetCOREInterface()->RefSystem() != Interface::REF_LOCAL) return false;
    if (!IsXtraId(part)) return !IsNotRightSidePartId(part) && AreBothSidesSelected(master);
    const XtraRecord* xtra = GetXtra(*master.records.record, XtraIdToIndex(part));
    constexpr int LEFT = 1;
    if (!xtra || xtra->side != LEFT) return false;
    const int partner = XtraIndexToId(xtra->oppositeIndex);
    for (int link = 0; link < GetPartLinkCount(master, partner); ++link) {
        const INode* node = master.GetNode(partner, link);
        if (node && node->Selected()) return true;
    }
    return false;
}

bool MayKeyEdit(KavMaster& master, int part, int t) {
    const bool movesRig = modeSwitches.moveAllMode && IsBodyTrackPartId(part);
    if (!Animating() || movesRig || master.records.record->figureMode) return false;
    const bool isTold = ScriptedChange::IsRunning();
    return !(isTold ? IsMovedByMixer(master) : master.modes.mixerMode) && MayKeyPart(master, part, t, isTold);
}

LinkTrackSet GetEditedLinkTracks(KavMaster& master, int part, int link) {
    const SkeletonRecord& record = *master.records.record;
    const bool drag = master.edits.dragActive;
    if (drag && IsLinkSpreadModeActive() && IsChainPartId(part))
        return GetPartAllLinkTracksMask(record, part);
    const LinkTrackSet edited = LinkTrackBit(GetLinkTrackIndex(record, part, link, true));
    LinkTrackSet mask = GetSelectedLinkMask(master, part, false, 1);
    if (!mask.Meets(edited)) mask = edited;  // a script edits nodes that nobody has selected
    mask |= GetAlsoEditedLinkTracks(record, part, link);
    if (!drag && keyToolOptions.keyParentLinks && part <= part::RightToes)
        mask = ExtendMaskToParentLinks(mask);
    return mask;
}

LinkTrackSet GetAlsoEditedLinkTracks(const SkeletonRecord& record, int part, int link) {
    int limb = 0, digits = 0;
    if (keyToolOptions.keyWholeLimb && GetLimbGroupParts(part, &limb, &digits)) {
        const LinkTrackSet clavicle = IsArmGroupPartId(part) ? LinkTrackBit(0) : LinkTrackSet();
        return GetLimbLinkTracks(record, limb) - clavicle;
    }
    const auto trackOf = [&](int other) {
        return LinkTrackBit(GetLinkTrackIndex(record, part, other, true));
    };
    LinkTrackSet mask;
    if (keyToolOptions.keyPreviousLink && link > 0) mask |= trackOf(link - 1);
    if (keyToolOptions.keyNextLink && link + 1 < GetLinkCount(record, part)) mask |= trackOf(link + 1);
    return mask;
}

void KeyEditedPart(KavMaster& master, int part, int t, LinkTrackSet linkTracks) {
    SkeletonRecord& record = *master.records.record;
    if (HasNoFootsteps(master)) EnterFreeForm(master);
    // The end of a drag brings everything else up to date.
    const bool isStep = master.edits.dragActive || master.edits.multipleKeys;
    const bool keysOnly = isStep && !record.layerBelow;
    if (keysOnly && record.extraTrackEffects.empty()) {
        SetPartKeyAtTime(record, part, t, SetKeyOnly, linkTracks);
        return;
    }
    SkeletonRecord& shown = GetWorkRecord(WorkRecord::ShownPosture);
    CopyStructureAndPosture(shown, record, true);
    TakeExtraTracksOff(master, part, t);
    const bool isSolvedOnLayer =
        GetIKObject(master, part) && GetLimbRecordOfPart(record, part)->retargetState;
    if (record.layerBelow && !isSolvedOnLayer) DiffSkeletonPostures(record, *record.layerBelow, record);
    SetPartKeyAtTime(record, part, t, keysOnly ? SetKeyOnly : SetKeyAndUpdate, linkTracks);
    CopyStructureAndPosture(record, shown, true);
    if (!isStep) ForgetPose(master);
}

static bool IsSamePose(const LimbKeyRecord& a, const LimbKeyRecord& b) {
    constexpr float SAME = 0.001f;
    const auto isNear = [](const float* x, const float* y, int count, float size) {
        return std::equal(x, x + count, y, [=](float p, float q) { return std::abs(p - q) <= SAME * size; });
    };
    const auto isTurnedAlike = [](const Rotation& x, const Rotation& y) {
        return std::abs(Dot(x, y)) > 1 - SAME * SAME;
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

// Its hand or foot is where it is meant to be, or as near as it gets.
static bool IsStretched(const LimbRecord& limb) {
    constexpr float LEAST_BEND = 0.01f;  // no limb is solved quite straight
    return limb.current.joint[ElbowOrKnee] > kPi - LEAST_BEND;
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
    const Point3 place = end.Translation();
    SetLimbEndTarget(record, part, {place.x, place.y, place.z});
    RunForwardKinematics(record, true);
    SetLinkTransform(record, part, GetLinkCount(record, part) - 1, end);
}

PosedLimbs::PosedLimbs(SkeletonRecord& record, int editedPart, int t) : record(record) {
    if (!DoKeysMoveBody(editedPart) || record.figureMode) return;
    for (int part : kLimbs) {
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        if (!IsHeld(limb)) continue;
        if (record.layerBelow && !limb.retargetState) continue;  // its keys add to the layers below
        Limb posed{part, limb.current, {}};
        GetLinkTransform(record, part, GetLinkCount(record, part) - 1, posed.end);
        // It goes on reaching for its place.
        if (IsStretched(limb)) posed.end.SetTranslation(ToHostPoint(limb.current.ikTarget));
        if (limb.keys.records.empty()) {  // a mix says itself what it holds
            posed.hold = limb.current.ikBlend;
            limbs.push_back(posed);
            continue;
        }
        EvaluateLimbInObjectSpace(record, limb, t, 1);
        if (!IsSamePose(limb.current, posed.pose)) limbs.push_back(posed);
        limb.current = posed.pose;
        LimbForwardKinematics(limb);
    }
    RunForwardKinematics(record, true);
}

void PosedLimbs::PutBack() {
    for (const auto& [part, pose, held, hold] : limbs) {
        GetLimbRecordOfPart(record, part)->current = pose;
        RunForwardKinematics(record, true);
        PutEnd(record, part, hold, held);
    }
}

static bool KeepsToFootsteps(const SkeletonRecord& record, int part, int t) {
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
        EvaluatePostureWithSubAnims(record, master, t, 1, part);
        return;
    }
    const bool wasBeingPosed = std::exchange(master.evaluation.beingPosed, true);
    EvaluateSubAnims(master, t);  // where the legs begin and how long they are
    master.evaluation.beingPosed = wasBeingPosed;
    EvaluatePosture(record, t, 1);
}

LimbsInPlace::LimbsInPlace(SkeletonRecord& record, int movedPart, int t) : record(record) {
    if (!DoKeysMoveBody(movedPart)) return;
    for (int part : kLimbs) {
        const bool isOnFootsteps = KeepsToFootsteps(record, part, t);
        const LimbRecord* held = isOnFootsteps ? nullptr : FindHeldBelow(record, part);
        if (!isOnFootsteps && !held) continue;
        Limb limb{part, {}, held ? held->current.ikBlend : 1, isOnFootsteps};
        GetLinkTransform(record, part, GetLinkCount(record, part) - 1, limb.end);
        const LimbRecord& shown = *GetLimbRecordOfPart(record, part);
        if (held && IsStretched(shown))  // it goes on reaching for its place
            limb.end.SetTranslation(ToHostPoint(shown.current.ikTarget));
        limbs.push_back(limb);
    }
}

LimbsInPlace::~LimbsInPlace() {
    for (const auto& [part, place, hold, isOnFootsteps] : limbs) {
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        const LimbKeyRecord moved = limb.current;
        PutEnd(record, part, hold, place);
        if (!isOnFootsteps || moved.footstepPhase >= InAir || !IsStretched(limb)) continue;
        limb.current = moved;  // below a body that is raised it stands on its toes
        RunForwardKinematics(record, true);
    }
}

// By the bend of all layers.
static Point FindBalanceOffset(SkeletonRecord& record, int t) {
    const Point shown = record.comOffset;
    record.balanceFactor = GetBalanceFactor(GetBaseLayer(record), t);
    UpdateBalanceOffset(record);
    return std::exchange(record.comOffset, shown);
}

BalancedOnLayer::BalancedOnLayer(SkeletonRecord& record, int movedPart, int t)
    : record(record), t(t), isBalanced(record.layerBelow && DoKeysMoveBody(movedPart)) {
    if (isBalanced) before = FindBalanceOffset(record, t);
}

BalancedOnLayer::~BalancedOnLayer() {
    if (!isBalanced) return;
    const Point change = FindBalanceOffset(record, t) - before;
    record.comOffset += change;
    OffsetComPosition(record, -change.x, 0, -change.z, t);
}

static void ForgetChangedLinks() {
    keyToolOptions.keyPreviousLink = keyToolOptions.keyNextLink = 0;
    keyToolOptions.keyWholeLimb = keyToolOptions.keyWholeBody = 0;
}

ChangedLinksScope::ChangedLinksScope() {
    ForgetChangedLinks();
}

ChangedLinksScope::~ChangedLinksScope() {
    ForgetChangedLinks();
}

EditScope::EditScope() : former(std::exchange(notificationState.notifying, 1)) {}

EditScope::~EditScope() {
    notificationState.notifying = former;
}

}  // namespace kavel
