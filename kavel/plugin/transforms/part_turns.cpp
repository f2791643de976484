// Turning a part. Most nodes take any turn, as far as their joint allows; hinges take the part of it about
// their own axis. Hands and feet that are held turn about their pivot and stay there.
#include <cmath>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/chain_twist.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/part_turns.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The turn about one axis, in the sense of quaternions.
float AngleAbout(const Quat& q, int axis) {
    // Takes only the part of the turn about this axis and drops the rest. A quarter turn about z
    // has z = w = 0.7071, so atan2 gives 45 degrees and the doubling 90; about x the same turn
    // gives 0. The result is in radians.
    return 2 * std::atan2(q[axis], q.w);
}

// The axis about which it turns most; -1 without a turn.
int MainAxis(const Quat& q) {
    // Starting from zero with a strict comparison gives -1 when x, y and z are all zero, and the
    // lower axis on a tie. Callers must check for -1 before they index a quaternion with it.
    int axis = -1;
    float most = 0;
    for (int i = 0; i < 3; ++i)
        if (std::abs(q[i]) > most) most = std::abs(q[axis = i]);
    return axis;
}

// One edit of the current posture.
class PartTurn {
  public:
    // The turn is in the rig's frame, in host axes.
    PartTurn(KavMaster& master, int part, int link, int t, const Quat& turn, bool drag)
        : master(master),
          record(*master.records.record),
          part(part),
          link(link),
          t(t),
          turn(turn),
          drag(drag) {}

    // Sends the edit to the method for the kind of part. The whole body isn't handled here and
    // would fall to the default, which changes nothing; RotatePart calls TurnBody for it.
    void Apply() {
        if (IsLimbPartId(part)) return TurnLimb();
        if (IsDigitPartId(part)) return TurnDigit();
        if (IsChainPartId(part)) return TurnChain();
        switch (part) {
            case part::Head: return TurnNode();
            case part::Pelvis: TurnNode(); return BalanceEditedBody(record, part, t);
            case part::Prop1:
            case part::Prop2:
            case part::Prop3:
                // The prop's current state is worked out from its parents first, because TurnNode
                // reads the link's transform and writes it back turned.
                ComputePropFromParents(record, record.props[part - part::Prop1].current);
                return TurnNode();
            default: return;
        }
    }

    // The whole body, about a point of the rig.
    void TurnBody(const Point3* centre) {
        // Read before TurnNode and the balancing, since the step below has to start from where the
        // body was before the edit.
        const Point& place = record.comHostMatrix.origin;
        const Point3 former(place.x, place.y, place.z);
        TurnNode();
        BalanceEditedBody(record, part, t);
        if (!centre) return;
        // The way the body travels on its circle around the centre. With the centre at the origin,
        // the body at (10, 0, 0) and half a turn about z, it lands at (-10, 0, 0), so the step is
        // (-20, 0, 0).
        const Point3 step = *centre + (former - *centre) * Matrix3(turn) - former;
        constexpr float ROUNDING = 1e-4f;  // of a turn about the body itself
        // The limit grows with the distance from the origin: at 100 units a step of up to 0.01
        // counts as none. Without it, rounding alone would ask for a whole-body key on a turn in
        // place.
        if (Length(step) <= ROUNDING * Length(former)) return;
        keyToolOptions.keyWholeBody = 1;
        record.verticalCurrent.comHeight += step.z;
        // Host axes become engine axes here: (x, y, z) is passed as (x, z, -y), so a step of (1,
        // 2, 3) goes in as (1, 3, -2). TurnDigitMount converts its turn in the same way.
        OffsetComPosition(record, step.x, step.z, -step.y, t);
    }

  private:
    // The node where it is, turned.
    void TurnNode() {
        // RotateMatrix turns about the origin of the frame and so carries the translation along.
        // The place is therefore saved before and put back after, which leaves a pure turn on the
        // spot.
        Matrix3 node;
        GetLinkTransform(record, part, link, node);
        const Point3 place = node.Translation();
        RotateMatrix(node, turn);
        node.SetTranslation(place);
        SetLinkTransform(record, part, link, node);
    }

    // The turn in the node's own axes.
    Quat OwnTurn() const {
        // Hinges and chains need the turn split by the link's own axes, so it is taken out of the
        // rig's frame with the inverse of the link's matrix. Call it before the link is changed.
        Matrix3 node;
        GetLinkTransform(record, part, link, node);
        return TransformQuat(Inverse(node), turn);
    }

    // ---- Limbs.

    void TurnLimb() {
        // The limb is held where it is before any link turns, then the role of the link picks the
        // way to turn it. Except for a held clavicle, which returns early, the IK target is
        // finally set to the end position the limb has reached, so that the two agree.
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        ShowEditOfLimb(master, part);
        HoldWhereItIs(record, limb);
        switch (GetPartLinkRole(record, part, link)) {
            case UpperLink: TurnNode(); break;
            case LowerLink: TurnLowerLink(limb); break;
            case EndLink:
                TurnNode();
                IsLegLimb(limb) ? HoldFoot(limb) : HoldHand(limb);
                break;
            case ClavicleLink:
                TurnNode();
                // The pivot is passed as a copy, so the goal stays fixed even if the limb's own
                // pivot is rewritten during the call.
                if (IsHeld(limb)) return PlaceLimbPivotAt(record, limb, Point(limb.current.firstPivot));
                break;
            case HorseLink: TurnHorseLink(limb); break;
            default: break;
        }
        limb.current.ikTarget = limb.baseWorld * limb.current.endPosition;
    }

    // Elbow and knee bend about the z axis of the node. A turn about its length swings the joint around the
    // line from shoulder to hand, or from hip to foot.
    void TurnLowerLink(LimbRecord& limb) {
        // The turn is split into a bend about z and a swivel about x; what it has about y is
        // dropped. A turn of 30 degrees about z lowers the joint angle by 30 degrees and gives no
        // swivel.
        constexpr float NO_SWIVEL = 1e-7f;
        const Quat own = OwnTurn();
        const bool isLeft = IsNotRightSidePartId(part);
        limb.current.joint[ElbowOrKnee] -= AngleAbout(own, 2);
        // The bend has to reach the limb's positions before the swivel is solved, as the swivel
        // starts from the bent limb.
        LimbForwardKinematics(limb);
        // The sign is flipped on the left.
        const float swivel = (isLeft ? -1.0f : 1.0f) * AngleAbout(own, 0);
        if (std::abs(swivel) > NO_SWIVEL) {
            SolveLimbIKSwivel(limb, swivel);
            LimbForwardKinematics(limb);
            // Swinging the joint around also moves the link above, so a key on this link alone
            // would lose part of the edit.
            keyToolOptions.keyPreviousLink = 1;
            keyToolOptions.keyWholeLimb = limb.hasExtraLink;  // the horse link makes up for it
        }
        if (!IsLegLimb(limb) && IsHeld(limb) && !record.layerBelow) KeepHandOrientation(limb);
    }

    // As far as the hand is held.
    void KeepHandOrientation(LimbRecord& arm) {
        const int time = GetLimbTime(arm, t);
        // With an IK object its matrix is fetched for the limb's time; otherwise the limb's matrix
        // is reset so that none from an earlier edit stays in use.
        if (GetIKObject(master, part))
            GetIKObjectTM(master, time, part);
        else
            arm.limbMatrix = {};
        UpdateLimbLinkMatrices(arm, record.scaledDisplay);
        UpdateLimbTargetRotation(arm, arm.lastLinkWorld, record.rootMatrix, true);
    }

    // Runs after TurnNode has turned the hand. The new orientation is made local first, then the
    // arm is placed so that its pivot is back where it was, and last the pivot is computed again
    // for the key's time.
    void HoldHand(LimbRecord& arm) {
        if (!IsHeld(arm)) return;
        const int time = GetLimbTime(arm, t);
        arm.current.pose.orientation =
            LimbRotationToLocal(arm, record.rootMatrix, arm.current.pose.orientation);
        PlaceLimbPivotAt(record, arm, Point(arm.current.firstPivot));
        ComputeLimbPivotAtTime(record, arm, time);
        if (!record.figureMode && IsLimbKeyBodySpaceAtTime(record, arm, time))
            master.edits.handRotated[IsNotRightSidePartId(part)] = 1;
    }

    void HoldFoot(LimbRecord& leg) {
        HandFootPose& foot = leg.current.pose;
        // Done for a free foot too, so the orientation always matches the rotation just set. Only
        // a held foot goes on to the pivot.
        foot.orientation = MatrixMultiplyQuat(record.comMatrix, foot.rotation);
        if (!IsHeld(leg)) return;
        const int time = GetLimbTime(leg, t);
        SetLimbPivotFromKey(record, leg, time);
        if (IsLimbKeyBodySpaceAtTime(record, leg, time))
            ComputeLimbLinkRelativeRotations(leg, record.rootMatrix);
        ComputeLimbPivotAtTime(record, leg, time);
    }

    // The foot stays; the other links make up for it.
    void TurnHorseLink(LimbRecord& leg) {
        const Quat own = OwnTurn();
        // The joint has a single angle, so only the strongest component counts: with x = 0.1 and z
        // = 0.3 the turn about z is used and that about x dropped.
        const int axis = MainAxis(own);
        if (axis < 0) return;
        // Forward kinematics moves the end position along with the changed ankle. The saved one is
        // put back as the goal for SolveLimbIK, which fits the other links to it.
        const Point foot = leg.current.endPosition;
        leg.current.joint[HorseAnkle] -= AngleAbout(own, axis);
        LimbForwardKinematics(leg);
        leg.current.endPosition = foot;
        SolveLimbIK(leg);
        keyToolOptions.keyWholeLimb = 1;
    }

    // ---- Digits.

    void TurnDigit() {
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        ShowEditOfLimb(master, part);
        HoldWhereItIs(record, limb);
        int digit = 0, linkInDigit = 0;
        SplitLinkIndex(record, part, link, &digit, &linkInDigit);
        // Guards the index into the digits, for a link that belongs to no digit of this hand or
        // foot.
        if (digit < 0 || digit >= limb.hand.digitCount) return;
        const bool isLocal = drag && GetCOREInterface()->RefSystem() == Interface::REF_LOCAL;
        // Only a local drag of a digit's first link in figure mode changes how the digit is
        // mounted; other turns go to the link itself.
        if (record.figureMode && isLocal && linkInDigit == 0)
            TurnDigitMount(limb.hand, limb.hand.digits[digit]);
        else
            TurnNode();
        if (IsHeld(limb)) SetLimbPivotFromKey(record, limb, t);
    }

    // How the figure's finger or toe sits on its hand or foot.
    void TurnDigitMount(const HandFootRecord& hand, DigitChain& digit) {
        // The mount is brought into the rig's frame, turned there and taken back into the frame of
        // the hand.
        Matrix mount = hand.worldMatrix * digit.base;
        const Rotation engineTurn = {turn.x, turn.z, -turn.y, turn.w};
        const Matrix inRig = QuatToMatrix(engineTurn);
        mount = inRig * mount;
        mount = InverseRigid(hand.worldMatrix) * mount;
        // The turn also moved the mount's origin. Copying just the three axis columns keeps the
        // digit attached at the same point.
        for (int column = 0; column < 3; ++column) digit.base.Column(column) = Vec(mount.Column(column));
    }

    // ---- Chains.

    void TurnChain() {
        ChainRecord* chain = GetChainRecord(record, part);
        if (!chain || link < 0 || link >= GetLinkCount(record, part)) return;
        const Quat own = OwnTurn();
        // The main axis only decides whether the edit counts as a twist, which is about x. The
        // whole turn is applied either way, with its smaller components.
        const int axis = MainAxis(own);
        if (axis < 0) return;
        const Rotation nodeTurn = {own.x, own.y, own.z, own.w};
        // The links' axes have x and y swapped. Swapping alone would mirror the turn, and the
        // negated z makes it a proper rotation again.
        const Rotation linkTurn = {own.y, own.x, -own.z, own.w};
        const int mode = modeSwitches.chainLinkMode;
        const bool isTwist = axis == 0;
        if (mode == TwistLinks && isTwist)
            RotateChainProgressive(*chain, nodeTurn);
        else if (mode == BendLinks || mode == TwistLinks)
            RotateAllChainLinks(*chain, linkTurn);
        else if (mode == SmoothTwist && drag)
            TurnChainEnds(*chain, nodeTurn, linkTurn, isTwist);
        else if (mode == TwistIndividual && drag && isTwist)
            TwistLink(*chain, nodeTurn);
        else
            chain->current.rotations[link] = linkTurn * chain->current.rotations[link];

        // The head keeps its own copy of the neck, which would otherwise still hold the pose from
        // before the edit.
        if (part == part::Neck) record.headCurrent.neck = chain->current;
        BalanceEditedBody(record, part, t);
    }

    // Those behind it stay.
    void TwistLink(ChainRecord& chain, const Rotation& nodeTurn) {
        RotateChainLinkAndNext(chain, link, nodeTurn);
        keyToolOptions.keyNextLink = 1;
    }

    // The first and the last link are turned, as far as they are selected; those between them share the
    // twist.
    void TurnChainEnds(ChainRecord& chain, const Rotation& nodeTurn, const Rotation& linkTurn, bool isTwist) {
        const int last = GetLinkCount(record, part) - 1;
        bool isTurned = false;
        for (int end : {0, last}) {
            const INode* node = master.GetNode(part, end);
            // The selection decides here, not the link the edit came with. A chain of one link is
            // skipped, since its first and last link are the same and would be turned twice.
            if (!node || !node->Selected() || last == 0) continue;
            isTurned = true;
            if (isTwist)
                RotateChainLinkAndNext(chain, end, nodeTurn);
            else
                chain.current.rotations[end] = linkTurn * chain.current.rotations[end];
        }
        if (!isTurned) return;
        ShowEditedPosture(master);
        SmoothChainTwist(master, part, keyToolOptions.chainTwistBias);
    }

    KavMaster& master;
    SkeletonRecord& record;
    const int part;
    const int link;
    const int t;
    const Quat turn;
    const bool drag;
};

// Of several selected links of a chain that turns as a whole, the lowest one carries the edit.
bool IsCarriedByLowerLink(KavMaster& master, int part, int link) {
    // A drag reaches RotatePart once per link, and each call would turn the whole chain again.
    // With links 1, 2 and 3 selected, link 1 finds none below it and goes on, while 2 and 3 stop.
    if (!IsLinkSpreadModeActive() || !IsChainPartId(part)) return false;
    for (int lower = 0; lower < link; ++lower) {
        const INode* node = master.GetNode(part, lower);
        if (node && node->Selected()) return true;
    }
    return false;
}

}  // namespace

void RotatePart(KavMaster& rig, int part, int link, int t, PartTransformRecord& request, bool drag) {
    if (!rig.records.record || rig.IsBaseWithLayersAndSwitches()) return;
    if (rig.edits.justCloned && part != part::Turn) return;
    if (drag && IsCarriedByLowerLink(rig, part, link)) return;
    // Stored before the part is redirected and the rotation mirrored, so it holds the request as
    // it was asked for.
    rig.edits.lastMove = request;
    rig.edits.moveRecorded = 1;

    const Quat worldTurn = TransformQuat(request.axis, request.rotation);
    const bool turnsRig = MovesAsAWhole(rig);
    if (drag && turnsRig) part = part::Turn;
    if (part == part::Turn && turnsRig) {
        // A rig that moves as a whole only changes its heading: the turn about world z is kept and
        // any tilt is dropped.
        const Quat heading = QFromAngAxis(AngleAbout(worldTurn, 2), Point3(0, 0, 1));
        if (!fileReading.readingFile) return RotateWholeRig(rig, heading);
        return PartTurn(rig, part, 0, t, heading, drag).TurnBody(nullptr);
    }

    Quat asked = request.rotation;
    // A turn of 30 degrees about x or y becomes one of -30 degrees, while a turn about z keeps its
    // sense.
    if (drag && IsMirroredEdit(rig, part)) asked = Quat(-asked.x, -asked.y, asked.z, asked.w);
    PartTurn edit(rig, part, link, t, GetTurnInRig(rig, asked, request.axis), drag);
    if (part != part::Turn) return edit.Apply();
    const Point3 centre = request.axis.Translation() * WorldToPosture(rig);
    edit.TurnBody(request.localOrigin ? nullptr : &centre);
}

void SetTurnFromRotation(KavMaster& rig, int part, int link, int t, PartTransformRecord& request) {
    if (!rig.records.record || rig.IsBaseWithLayersAndSwitches() || part != part::Turn ||
        request.rotation.z == 0)
        return;
    // Only the turn about z is used, with its sign reversed for the heading.
    SetComHeading(*rig.records.record, -AngleAbout(request.rotation, 2), t);
    if (!rig.records.record->figureMode) EvaluateComAndSpine(*rig.records.record, t);
}

}  // namespace kavel
