/*
 * Brings a rig to the time of an edit, shows the edited posture and makes keys from it. The rig is
 * posed first, the edit changes the record's current posture, balance and held limbs are put
 * right, and forward kinematics takes the nodes along. If MayKeyEdit allows it, KeyEditedPart then
 * keys the link tracks that GetEditedLinkTracks has chosen, and leaves the shown posture as it
 * was. While a drag runs it does less, since the end of the drag does the rest. The link options
 * and the notification flag belong to no single rig; the two scope classes set and reset them.
 */
#include "kavel/plugin/transforms/edited_posture.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/airborne_dynamics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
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
#include "kavel/plugin/transforms/drag_keying.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/scripted_change.h"
#include "platform/host/scene/node.h"

namespace kavel {

void PoseRigAt(KavMaster& master, int t) {
    // The matrix itself is thrown away: asking for it is what makes the host evaluate the rig at
    // t. A part without a node is passed over.
    const auto ask = [&master, t](int part) {
        if (INode* first = master.GetNode(part, 0)) first->WorldMatrix(t);
    };
    ask(part::Horizontal);
    // A limb follows what an edit of another one has moved, such as a staff in both hands, when it is asked
    // itself.
    for (int limb : kLimbs)
        if (GetIKObject(master, limb)) ask(limb);
}

void PoseRigNow(KavMaster& master) {
    PoseRigAt(master, GetCOREInterface()->GetTime());
}

void ShowEditedPosture(KavMaster& master) {
    SkeletonRecord& record = *master.records.record;
    master.evaluation.isEdited = 1;
    RunForwardKinematics(record, true);
}

bool IsHeld(const LimbRecord& limb) {
    return IsHeld(limb.current);
}

void ShowEditOfLimb(KavMaster& master, int part) {
    // The object is looked up with the bit of value 2 cleared, so ids that differ in that bit
    // alone find the same one. The mark makes FollowMovedObject pass over the rig, and
    // KeyMovedPart takes it off again when the drag is over.
    SkeletonRecord& record = *master.records.record;
    if (GetIKObject(master, part & ~2) || GetLimbRecordOfPart(record, part)->current.ikSpace == kObjectSpace)
        record.evaluatedAtTime = 1;
}

// How far the keys of a flight say how high the body is, not its pose.
static float GetWeightOfFlight(const SkeletonRecord& record, int t) {
    // Without footsteps at this time, or without vertical keys, no flight counts. Otherwise the
    // blend is capped at 1: a weight of 0.5 stays 0.5 with a blend of 1.4, and becomes 0.2 with
    // one of 0.4.
    if (IsFreeFormAtTime(record, t) || record.verticalKeys.records.empty()) return 0;
    float weight = 0;
    EvaluateVerticalWithDynamics(record, t, &weight);
    return weight * std::min(record.verticalCurrent.dynamicsBlend, 1.0f);
}

void BalanceEditedBody(SkeletonRecord& record, int part, int t) {
    if (part != part::Turn && part != part::Pelvis && part != part::Spine) return;
    // The legs hang from the pelvis, so their bases have to be brought along before anything is
    // solved from them.
    if (part == part::Pelvis)
        for (LimbRecord& leg : record.Legs()) UpdateLegWorldBase(record, leg);
    if (record.figureMode) return ComputeBalanceOffset(record, t);
    if (record.layerBelow) {
        BalanceNodeOnLayer(record);
        return SolveHeldLimbs(record, t);
    }
    // Both are noted before the evaluation overwrites them. Their sum is what has to come out the
    // same afterwards.
    const Point offset = record.comOffset, place = record.comMatrix.origin;
    EvaluateComAndSpine(record, t);
    const Vec away = (place - record.comMatrix.origin) + (offset - record.comOffset);
    // In a flight, and behind the last footstep, it comes down to its keys from where it was posed.
    const float flight = GetWeightOfFlight(record, t);
    // The offset's share of the height counts only as far as the flight does. With a flight of
    // 0.25, a place that is off by 2 and an offset that is off by 4, away.y is 6 and dy is 6 -
    // 0.75 * 4 = 3. Without a flight the height stays as evaluated.
    const float dy = flight > 0 ? away.y - (1 - flight) * (offset.y - record.comOffset.y) : 0;
    if (away.x != 0 || dy != 0 || away.z != 0) OffsetComPosition(record, away.x, dy, away.z, t);
}

void HoldWhereItIs(SkeletonRecord& record, LimbRecord& limb) {
    if (!(limb.current.ikBlend > 0)) return;
    // The pivot is noted in the limb's own space, so that later solving finds it where the limb
    // was put.
    if (IsHeld(limb)) {
        Point pivot;
        Vec toEnd;
        GetLimbPivotWorldPosition(record, limb, pivot, toEnd);
        limb.current.firstPivot = LimbPointToLocal(limb, record.rootMatrix, pivot);
    }
    // This is a reference, so the calls below work on the limb itself. The digits are computed
    // before the orientation is turned into the limb's space; with the two swapped they would
    // start from the local one.
    Rotation& orientation = limb.current.pose.orientation;  // which a move of the hand keeps
    TakeEndOrientation(limb);
    ComputeDigitRotations(limb, record.rootMatrix);
    orientation = LimbRotationToLocal(limb, record.rootMatrix, orientation);
}

int GetLimbTime(const LimbRecord& limb, int t) {
    // With an anchor set at 40, a question about 55 is answered with 40.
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
    // Of the body's parts the right side is the mirrored one, of the xtras the left. Either way
    // the partner has to be selected too, or the part is edited as it is told.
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

static bool WantsKey(const KavMaster& master, int part) {
    // Moving the rig as a whole changes where it stands and not its motion, and a figure has no
    // keys.
    const bool movesRig = MovesAsAWhole(master) && IsBodyTrackPartId(part);
    return Animating() && !movesRig && !master.records.record->figureMode;
}

bool MayKeyEdit(KavMaster& master, int part, int t) {
    if (!WantsKey(master, part)) return false;
    // A script is stopped when the mixer moves the rig, a user already when the mixer mode is on.
    const bool isTold = ScriptedChange::IsRunning();
    return !(isTold ? IsMovedByMixer(master) : master.modes.mixerMode) && MayKeyPart(master, part, t, isTold);
}

bool IsScriptedEditRefused(KavMaster& master, int part, int t) {
    // If no key is wanted at all, as when the host doesn't animate, nothing is refused and the
    // edit just changes the posture.
    return ScriptedChange::IsRunning() && WantsKey(master, part) && !MayKeyEdit(master, part, t);
}

LinkTrackSet GetEditedLinkTracks(KavMaster& master, int part, int link) {
    const SkeletonRecord& record = *master.records.record;
    const bool drag = master.edits.dragActive;
    if (drag && IsLinkSpreadModeActive() && IsChainPartId(part))
        return GetPartAllLinkTracksMask(record, part);
    const LinkTrackSet edited = LinkTrackBit(GetLinkTrackIndex(record, part, link, true));
    LinkTrackSet mask = GetSelectedLinkMask(master, part, false, 1);
    // With links 0 and 1 selected, a script that turns link 3 keys link 3 alone; a selection that
    // includes the edited link is keyed as a whole.
    if (!mask.Meets(edited)) mask = edited;  // a script edits nodes that nobody has selected
    mask |= GetAlsoEditedLinkTracks(record, part, link);
    if (!drag && keyToolOptions.keyParentLinks && part <= part::RightToes)
        mask = ExtendMaskToParentLinks(mask);
    return mask;
}

LinkTrackSet GetAlsoEditedLinkTracks(const SkeletonRecord& record, int part, int link) {
    int limb = 0, digits = 0;
    if (keyToolOptions.keyWholeLimb && GetLimbGroupParts(part, &limb, &digits)) {
        // The first track of an arm is left out, so keying the whole limb leaves the clavicle's
        // keys alone.
        const LinkTrackSet clavicle = IsArmGroupPartId(part) ? LinkTrackBit(0) : LinkTrackSet();
        return GetLimbLinkTracks(record, limb) - clavicle;
    }
    const auto trackOf = [&](int other) {
        return LinkTrackBit(GetLinkTrackIndex(record, part, other, true));
    };
    LinkTrackSet mask;
    // The ends of a chain have one neighbour: of five links, link 4 adds link 3 and no next one,
    // and link 0 no previous one.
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
    // This has to come before the key is set, since the key changes how the feet stand.
    if (master.edits.dragActive && IsLegGroupPartId(part)) KeepFeetOfDrag(master, t);
    // With no layer below and no extra tracks, the current posture is already what the keys should
    // say, so it needs no copy.
    if (keysOnly && record.extraTrackEffects.empty()) {
        SetPartKeyAtTime(record, part, t, SetKeyOnly, linkTracks);
        return;
    }
    // From here on the record is turned into what the key should hold, so the posture on screen is
    // put aside first and copied back at the end.
    SkeletonRecord& shown = GetWorkRecord(WorkRecord::ShownPosture);
    CopyStructureAndPosture(shown, record, true);
    TakeExtraTracksOff(master, {part}, t);
    const bool isSolvedOnLayer =
        GetIKObject(master, part) && GetLimbRecordOfPart(record, part)->retargetState;
    // Keys of a layer hold the difference from the layer below. A limb that was solved on its
    // object there is keyed as it is.
    if (record.layerBelow && !isSolvedOnLayer) DiffSkeletonPostures(record, *record.layerBelow, record);
    SetPartKeyAtTime(record, part, t, keysOnly ? SetKeyOnly : SetKeyAndUpdate, linkTracks);
    if (LimbRecord* limb = GetLimbRecordOfPart(shown, part))
        limb->heldTime = GetLimbRecordOfPart(record, part)->heldTime;  // an anchor goes along to its new key
    CopyStructureAndPosture(record, shown, true);
    if (!isStep) ForgetPose(master);
}

static void ForgetChangedLinks() {
    keyToolOptions.keyPreviousLink = keyToolOptions.keyNextLink = 0;
    keyToolOptions.keyWholeLimb = keyToolOptions.keyWholeBody = 0;
}

ChangedLinksScope::ChangedLinksScope() {
    // The flags are cleared at both ends and not restored. When an inner scope ends, what an outer
    // one has noted is gone, so these should not be nested.
    ForgetChangedLinks();
}

ChangedLinksScope::~ChangedLinksScope() {
    ForgetChangedLinks();
}

EditScope::EditScope() : former(std::exchange(notificationState.notifying, 1)) {}

EditScope::~EditScope() {
    // The former value comes back, not 0, so an inner scope that ends leaves the outer one in
    // force.
    notificationState.notifying = former;
}

}  // namespace kavel
