// Moving a part: what a move means for a hand, an upper arm, a finger, an extra chain, a prop or the whole
// body.
#include <cmath>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/two_bone_ik.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/host_axes.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/whole_figure.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/plugin/transforms/part_moves.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

enum class Result { Refused, Applied };

// A direction of the rig as a frame sees it.
void TurnInto(const Matrix& frame, Vec& v) {
    const Point direction = {v.x, v.y, v.z, 0};
    const Matrix inverse = InverseRigid(frame);
    const Point turned = inverse * direction;
    v = turned;
}

Vec ToEngineAxes(const Point3& move) {
    Vec v = {move.x, move.y, move.z};
    PointToEngineAxes(v);
    return v;
}

struct Way {
    bool isAbsolute = false;
    bool isDragged = false;  // step by step, else there is a place to get to
    bool movesRig = false;
};

// One edit of the current posture. The move is in the rig's frame; the vectors of the engine have its axes.
class PartMove {
  public:
    PartMove(KavMaster& master, int part, int link, int t, const Point3& move, const Way& way = {})
        : master(master),
          record(*master.records.record),
          part(part),
          link(link),
          t(t),
          move(move),
          way(way),
          inFigure(record.figureMode || record.talentFigMode),
          resizes(inFigure && modeSwitches.rubberBandMode) {
        v = ToEngineAxes(move);
    }

    Result Apply() {
        if (IsLimbPartId(part)) return MoveLimb();
        if (way.isAbsolute)
            return part == part::Vertical || part == part::Horizontal ? PlaceBody() : Result::Applied;
        if (IsDigitPartId(part)) return MoveDigit();
        if (IsChainPartId(part)) return MoveChain();
        switch (part) {
            case part::Head: return MoveHead();
            case part::Vertical: return MoveBody({0, 0, move.z}, COMVertical, move.x != 0 || move.y != 0);
            case part::Horizontal: return MoveBody({move.x, move.y, 0}, COMHorizontal, move.z != 0);
            case part::Prop1:
            case part::Prop2:
            case part::Prop3: MoveProp(); return Result::Applied;
            default: return Result::Applied;
        }
    }

    // Before a hand or foot is moved that doesn't reach the place where its key plants it: else it would go
    // back.
    void LeavePlaceBeyondReach(LimbRecord& limb) const {
        const KeyTrack& track = *limb.keys.track;
        const int key = track.FindKeyAtOrBeforeTime(t);
        const bool isPlanted = track.HasKeyAtTime(t) && StaysPlanted(limb, key);
        if (isPlanted && !IsWhereKeyHoldsIt(record, limb, limb.keys.records[key - 1]))
            limb.current.ikJoinedPivot = 0;
    }

    // The hand or foot goes along with the move, and the elbow or knee turns with the limb. A hand turns with
    // its forearm, unless it is held or an extra track moves it: then it stays turned as it is, like a foot.
    // A horse link that is moved gets there itself, and points on as far as the leg's new bend lets it.
    void MoveLimbEnd(LimbRecord& limb) {
        LimbKeyRecord& pose = limb.current;
        const Matrix hand = limb.hand.worldMatrix;
        Vec step = v;
        TurnInto(limb.baseWorld, step);
        const bool movesHorseLink = IsLimbPartId(part) && GetPartLinkRole(record, part, link) == HorseLink;
        const Vec former = movesHorseLink ? limb.joints[2] : pose.endPosition;
        const Vec goal = former + step, horseLink = pose.endPosition - former;
        pose.pole = RotateByArc(goal, former, pose.pole);
        pose.endPosition = goal;
        if (movesHorseLink) pose.endPosition += MakePerpendicular(pose.pole, horseLink) * limb.linkLength[2];
        SolveLimbIK(limb);
        if (!IsLegLimb(limb)) TurnHandBack(limb, hand, master.evaluation.beingPosed ? 1 : pose.ikBlend);
        UpdateTarget(limb);
        keyToolOptions.keyWholeLimb = 1;
    }

    void MoveProp() {
        PropKeyRecord& pose = record.props[part - part::Prop1].current;
        if (record.layerBelow) {
            const PropKeyRecord& below = record.layerBelow->props[part - part::Prop1].current;
            pose.posSpace = below.posSpace;
            pose.rotSpace = below.rotSpace;
        }
        ComputePropFromParents(record, pose);
        for (int i = 0; i < 3; ++i) pose.points[0][i] += move[i];
        pose.points[0].w = 1;
        ComputePropParentOffsetsEx(record, pose, true);
    }

    void MoveXtra() {
        ChainRecord& chain = *GetChainRecord(record, part);
        const Vec step = GetStepOfBase(chain);
        chain.current.base += step;
    }

  private:
    static void UpdateTarget(LimbRecord& limb) {
        limb.current.ikTarget = limb.baseWorld * limb.current.endPosition;
    }

    void TurnHandBack(LimbRecord& arm, const Matrix& hand, float weight) {
        UpdateLimbLinkMatrices(arm, record.scaledDisplay);
        const Matrix turn = InverseRigid(arm.lastLinkWorld) * hand;
        Rotation& rotation = arm.current.pose.rotation;
        rotation = SlerpAligned(rotation, MatrixToQuat(turn), weight);
    }

    Result MoveLimb() {
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        ShowEditOfLimb(master, part);
        HoldWhereItIs(record, limb);
        LeavePlaceBeyondReach(limb);
        switch (GetPartLinkRole(record, part, link)) {
            case UpperLink: resizes ? MoveJoint(limb, 1) : SwingLimb(limb); break;
            case LowerLink: resizes ? MoveJoint(limb, 2) : MoveLimbEnd(limb); break;
            case EndLink:
            case HorseLink: MoveLimbEnd(limb); break;
            case ClavicleLink:
                if (!inFigure) return Result::Refused;
                MoveClavicle(limb);
                break;
            default: break;
        }
        UpdateTarget(limb);
        return Result::Applied;
    }

    // About its root, so that the middle joint follows the move.
    void SwingLimb(LimbRecord& limb) {
        LimbKeyRecord& pose = limb.current;
        const Vec& joint = limb.joints[1];
        Vec goal = v;
        TurnInto(limb.baseWorld, goal);
        if (!way.isAbsolute) goal += joint;
        pose.pole = RotateByArc(goal, joint, pose.pole);
        pose.upperRotation = QuatFromFrameAxes(goal, pose.pole);
        LimbForwardKinematics(limb);
    }

    // The links beside the joint get other lengths. A hand stays turned as it is.
    void MoveJoint(LimbRecord& limb, int joint) {
        LimbKeyRecord& pose = limb.current;
        const Matrix hand = limb.hand.worldMatrix;
        Vec step = v;
        TurnInto(limb.baseWorld, step);
        limb.joints[joint] += step;
        MeasureLimbFromJoints(limb);
        pose.upperRotation = QuatFromFrameAxes(limb.joints[1], pose.pole);
        LimbForwardKinematics(limb);
        if (IsLegLimb(limb)) {
            ComputeLegLengths(record);
            if (record.figureMode) master.figure.figureResized = 1;
        } else {
            TurnHandBack(limb, hand, 1);
        }
        if (!record.scaledDisplay) UpdateAllNodeObjectScales(master, true);
    }

    void MoveClavicle(LimbRecord& arm) {
        Vec step = v;
        TurnInto(record.spine.endWorld, step);
        if (arm.limbSide == kLeftSide) step *= -1;
        arm.baseOffset += step;
        UpdateClavicleMatrices(record);
    }

    // A hand turns with its forearm, so that a finger comes to its place in several moves: the whole way,
    // then shares of what it misses.
    void BringThere(LimbRecord& limb) {
        constexpr int MOST_MOVES = 16;
        constexpr float SHARE = 0.6f, THERE = 0.00001f;  // of the way, and of the limb's length
        const auto findPlace = [&] {
            RunForwardKinematics(record, false);
            Matrix3 place;
            GetLinkTransform(record, part, link, place);
            return place.Translation();
        };
        const Point3 goal = findPlace() + move;
        MoveLimbEnd(limb);
        float former = INFINITY;
        for (int i = 0; i < MOST_MOVES; ++i) {
            const Point3 way = goal - findPlace();
            if (Length(way) < THERE * limb.totalLength || Length(way) >= former) return;
            former = Length(way);
            v = ToEngineAxes(way * SHARE);
            MoveLimbEnd(limb);
        }
    }

    // Only the figure's digits can be moved; otherwise they take their hand or foot along.
    Result MoveDigit() {
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        if (GetLinkCount(record, part) == 0) return Result::Applied;
        ShowEditOfLimb(master, part);
        HoldWhereItIs(record, limb);
        LeavePlaceBeyondReach(limb);
        if (!inFigure) {
            const bool turnsAway = IsFingersPartId(part) && !master.evaluation.beingPosed;
            turnsAway && !way.isDragged ? BringThere(limb) : MoveLimbEnd(limb);
            return Result::Applied;
        }
        int digit = 0, linkInDigit = 0;
        SplitLinkIndex(record, part, link, &digit, &linkInDigit);
        if (linkInDigit != 0 || digit < 0 || digit >= limb.hand.digitCount) return Result::Refused;
        Vec step = v;
        TurnInto(limb.hand.worldMatrix, step);
        Point& place = limb.hand.digits[digit].base.origin;
        place += step;
        return Result::Applied;
    }

    // The move as the parent of a chain's base sees it. The neck begins where the spine ends, however it is
    // turned there.
    Vec GetStepOfBase(const ChainRecord& chain) const {
        Vec step = v;
        if (part == part::Neck) {
            TurnInto(record.spine.endWorld, step);
            return step;
        }
        TurnInto(chain.baseWorld, step);
        const Point direction = {step.x, step.y, step.z, 0};
        const Point turned = chain.baseOffset * direction;
        step = turned;
        return step;
    }

    Result MoveChain() {
        ChainRecord* chain = GetChainRecord(record, part);
        if (!chain || link != 0 || (!inFigure && !IsXtraId(part))) return Result::Refused;
        if (!inFigure) {
            MoveXtra();
            return Result::Applied;
        }
        const Vec step = GetStepOfBase(*chain);
        chain->baseOffset.origin += step;
        if (part == part::Spine || part == part::Neck) RefreshHeightSpinner(master);
        return Result::Applied;
    }

    Result MoveHead() {
        if (!record.figureMode) return Result::Applied;
        Vec step = v;
        TurnInto(record.neck.endWorld, step);
        record.headAttach += step;
        return Result::Applied;
    }

    // ---- The centre of mass.

    // In the figure its node can lie beside the body's own centre.
    void MoveFigureCentre(const Point3& step) {
        Vec offset = {step.x, step.y, step.z};
        PointToEngineAxes(offset);
        if (way.isAbsolute) {  // on the ground; its height stays
            offset.x -= record.comOffset.x;
            offset.z -= record.comOffset.z;
        }
        TurnInto(record.comMatrix, offset);
        record.balanceVector += offset;
        ComputeBalanceOffset(record, t);
    }

    Result MoveBody(const Point3& step, int track, bool movesBothTracks) {
        if (step == Point3(0, 0, 0)) return Result::Refused;
        if (resizes) {
            MoveFigureCentre(step);
        } else if (way.movesRig && !fileReading.readingFile) {
            MoveWholeRig(master, step);
        } else {
            SelectTracks(movesBothTracks ? COMHorizontal | COMVertical : track);
            record.verticalCurrent.comHeight += step.z;
            OffsetComPosition(record, step.x, step.z, -step.y, t);
        }
        return Result::Applied;
    }

    Result PlaceBody() {
        if (resizes)
            MoveFigureCentre({move.x, move.y, 0});
        else
            SetComPosition(record, v.x, v.y, v.z, t);
        return Result::Applied;
    }

    void SelectTracks(int tracks) {
        if (master.evaluation.beingPosed) return;  // an extra track moves the body, not the user
        if (comTrackSelection.lock || comTrackSelection.trackMask == tracks) return;
        comTrackSelection.trackMask = tracks;
        RefreshAfterCOMTrackChange(master);
    }

    KavMaster& master;
    SkeletonRecord& record;
    const int part;
    const int link;
    const int t;
    const Point3 move;
    const Way way;
    const bool inFigure;
    const bool resizes;  // joints move freely, and the links follow
    Vec v;
};

}  // namespace

int GetLinkToPlace(const SkeletonRecord& record, int part, int link) {
    return IsLimbPartId(part) && GetPartLinkRole(record, part, link) == LowerLink ? link - 1 : link;
}

bool SolveMoveRelative(KavMaster& rig, int part, int link, int t, PartTransformRecord& request,
                       const RelativeMove& how) {
    if (!rig.records.record || rig.IsBaseWithLayersAndSwitches()) return false;
    if (rig.edits.justCloned && !IsBodyTrackPartId(part)) return false;
    if (how.drag && !IsLinkEditRoot(rig, part, link)) return false;
    rig.edits.lastMove = request;
    rig.edits.moveRecorded = 1;
    SkeletonRecord& record = *rig.records.record;
    if (link == 0 && IsXtraId(part) && IsMirroredEdit(rig, part)) request.point.z = -request.point.z;

    const Point3 move =
        how.movesRig ? TransformVector(request.point, request.axis) : GetMoveInRig(rig, request);
    const auto apply = [&](int moved) {
        const Way way = {.isDragged = how.drag, .movesRig = how.movesRig};
        return PartMove(rig, moved, link, t, move, way).Apply() == Result::Applied;
    };
    // Any other part takes the whole rig along, which each track of the centre of mass moves its own way.
    const bool takesRigAlong = how.movesRig && part != part::Vertical && part != part::Horizontal;
    bool applied = apply(takesRigAlong ? int(part::Horizontal) : part);
    if (takesRigAlong && apply(part::Vertical)) applied = true;
    if (!applied) return false;
    // A prop stays with the hand that carries it.
    for (int i = 0; i < 3; ++i) {
        if (!record.propExists[i]) continue;
        RunForwardKinematics(record, true);
        ComputePropParentOffsets(record, record.props[i].current);
    }
    return true;
}

bool SolveMoveAbsolute(KavMaster& rig, int part, int link, int t, PartTransformRecord& request) {
    if (!rig.records.record || rig.IsBaseWithLayersAndSwitches()) return false;
    if (!IsLinkEditRoot(rig, part, link)) return false;
    return PartMove(rig, part, link, t, GetMoveInRig(rig, request), {.isAbsolute = true}).Apply() ==
           Result::Applied;
}

void MovePartByDelta(KavMaster& rig, int part, int link, float x, float y, float z) {
    if (!rig.records.record || rig.records.record->figureMode) return;
    SkeletonRecord& record = *rig.records.record;
    const int now = GetCOREInterface()->GetTime();
    Point3 step(x, y, z);
    {
        const WhereMotionIs motion;
        PoseRigAt(rig, now);
        step = TransformVector(step, rig.placement.rigFrameInverse);
    }
    PartMove move(rig, part, link, now, step);
    if (IsLimbPartId(part)) {
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        ShowEditOfLimb(rig, part);
        const LinkRole role = GetPartLinkRole(record, part, link);
        if (role == EndLink || role == HorseLink) {
            move.LeavePlaceBeyondReach(limb);
            move.MoveLimbEnd(limb);
        }
    } else if (part == part::Vertical && step.z != 0) {
        record.verticalCurrent.comHeight += step.z;
        OffsetComPosition(record, 0, step.z, 0, now);
    } else if (part == part::Horizontal && (step.x != 0 || step.y != 0)) {
        OffsetComPosition(record, step.x, 0, -step.y, now);
    } else if (IsPropPartId(part)) {
        move.MoveProp();
    } else if (IsXtraId(part) && GetChainRecord(record, part)) {
        move.MoveXtra();
    }
    ShowEditedPosture(rig);
    for (int i = 0; i <= link; ++i) {
        if (Control* control = GetNodeControl(rig, part, i))
            control->NotifyDependents(Interval::AllTime(), PART_VALUE, MESSAGE_CHANGED);
    }
}

}  // namespace kavel
