#include "kavel/mocap/frame_fitting.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/two_bone_ik.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/hand_foot_pose.h"
#include "kavel/engine/posture/limb_evaluation.h"
#include "kavel/engine/posture/limb_kinematics.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_geometry.h"
#include "kavel/mocap/joint_transforms.h"
#include "kavel/mocap/marker_frames.h"

namespace kavel {
namespace {

constexpr int RIGHT = 0;
constexpr int FROM_POSITIONS = 1, FROM_PELVIS = 2;  // knee and elbow orientations

Matrix FromAxes(const Point3& x, const Point3& y, const Point3& z) {
    Matrix m;
    VecCopy(&x.x, m);
    VecCopy(&y.x, m + 4);
    VecCopy(&z.x, m + 8);
    return m;
}

// A segment's frame has x to the left and z forward; the rig's body has x forward and z to the right.
Matrix BodyFrame(const Matrix3& frame) {
    return FromAxes(frame.Row(2), frame.Row(1), -frame.Row(0));
}
// Feet have x downwards and y forward.
Matrix FootFrame(const Matrix3& frame) {
    return FromAxes(-frame.Row(1), frame.Row(2), -frame.Row(0));
}
Matrix HandFrame(const Matrix3& frame, int side) {
    return FromAxes(-frame.Row(1), -frame.Row(2), side == RIGHT ? -frame.Row(0) : frame.Row(0));
}

// How b is turned, seen from a.
void RelativeRotation(const Matrix& a, const Matrix& b, float out[4]) {
    Matrix relative;
    MatrixInverseMultiply(a, b, relative);
    MatrixToQuat(relative, out);
}

// From the capture's space into a limb's.
class LimbSpace {
  public:
    explicit LimbSpace(const LimbRecord& limb) { MatrixInvertRigid(inverse, limb.linkWorld[4]); }

    Point3 Vector(const Point3& v) const { return Transform(v, 0); }
    Point3 Place(const Point3& p) const { return Transform(p, 1); }

  private:
    Point3 Transform(const Point3& p, float w) const {
        const float in[4] = {p.x, p.y, p.z, w};
        float out[4];
        MatrixTransformVec4(inverse, in, out);
        return {out[0], out[1], out[2]};
    }

    Matrix inverse;
};

void SetJoints(LimbRecord& limb, const Point3& middle, const Point3& end) {
    std::fill_n(limb.joints[0], 3, 0.0f);
    VecCopy(&middle.x, limb.joints[1]);
    VecCopy(&end.x, limb.joints[2]);
    ComputeLimbBendFromJoints(limb);
}

void SetPole(LimbKeyRecord& pose, const Point3& direction) {
    VecCopy(&direction.x, pose.pole);
}

void SetEnd(LimbKeyRecord& pose, const Point3& end) {
    VecCopy(&end.x, pose.endPosition);
}

// The normal of a plane, as far as the plane is a clear one, and otherwise the axis that the joint has
// anyway.
Point3 ChoosePole(const Point3& normal, float clearness, const Point3& axis, float unclear, float clear) {
    const float weight = std::clamp((clearness - unclear) / (clear - unclear), 0.0f, 1.0f);
    if (weight < 1 && Dot(normal, axis) <= 0) return Normalize(axis);
    return Normalize(weight * Normalize(normal) + (1 - weight) * Normalize(axis));
}

// The feet of a skeleton may point outwards before it is turned, and the rig's point ahead.
Matrix3 FromStraightFoot(const Capture& capture, int side) {
    const Capture::Leg& leg = capture.legs[side];
    const int tip = leg.toe == kNoTrack ? leg.footEnd : leg.toe;
    if (tip == kNoTrack) return {};
    const Point3 toes = capture.Offset(leg.ankle, tip);
    // Ends right below the ankle tell no direction.
    if (toes.z < std::max(std::abs(toes.x), std::abs(toes.y) / 2)) return {};
    return RotateYMatrix(float(SafeAtan2(toes.x, toes.z)));
}

void AlignTo(const float reference[4], float q[4]) {
    if (!(QuatDot(reference, q) > 0)) QuatNegate(q);
}

}  // namespace

void PlaceSpineCentre(SkeletonRecord& record, const SolvedFrame& joints) {
    const Point3& root = joints.rootOffset;
    float* centre = record.spine.baseOffset + 12;
    centre[0] = root.z;
    centre[1] = root.y;
    centre[2] = -root.x;
}

void FrameFitter::Solve(int time) {
    frame = time / KavGetTicksPerFrame();
    joints = ComputeJointTransforms(capture, frame, solving);
    if (!capture.hasMarkerData) PlaceSpineCentre(record, joints);
}

void FrameFitter::FitBodyOrientation() {
    Matrix& body = record.comMatrix;
    const Matrix axes = BodyFrame(joints.pelvis);
    std::copy_n(axes.value, 12, body.value);
    float up[3];
    VecCopy(body + 4, up);
    // A person who stands keeps the body level; the pelvis alone rolls.
    body[9] *= PelvisFrameScale(joints);
    VecCross(body + 4, body + 8, body);
    VecCross(body + 8, body, body + 4);
    for (int axis : {0, 4, 8}) VecNormalize(body + axis);
    const float roll = -float(SafeAtan2(float(VecDot(up, body + 8)), float(VecDot(up, body + 4))));

    TurnKeyRecord& turn = record.turnCurrent;
    MatrixToQuat(body, turn.rotation);
    QuatToEulerFields(turn.rotation, turn.eulers);
    QuatFromTwoAngles(roll, 0, record.pelvisCurrent.rotation);
}

void FrameFitter::FitPlace() {
    VecCopy(&joints.centreOfMass.x, record.comMatrix + 12);
    VecCopy(&joints.centreOfMass.x, record.horizontalCurrent.position);
}

void FrameFitter::FitSpinePosture() {
    const Matrix pelvis = BodyFrame(capture.hasMarkerData ? joints.lowerSpine : joints.pelvis);
    Rotation* links = record.spine.current.rotations;
    RelativeRotation(record.comMatrix, pelvis, links[0]);
    RelativeRotation(pelvis, BodyFrame(joints.chest[0]), links[1]);
    for (int chest = 1; chest < capture.spineSegmentCount; ++chest) FitSpineLink(chest);
}

void FrameFitter::FitSpineLink(int chest) {
    RelativeRotation(BodyFrame(joints.chest[chest - 1]), BodyFrame(joints.chest[chest]),
                     record.spine.current.rotations[chest + 1]);
}

void FrameFitter::FitArm(int side, bool fitsClavicle) {
    LimbRecord& arm = record.arms[side];
    LimbKeyRecord& pose = arm.current;
    const SolvedFrame::ArmPoints& points = joints.arms[side];
    RunForwardKinematics(record, false);
    if (fitsClavicle) {
        Matrix toSpine;
        MatrixInvertRigid(toSpine, record.spine.endWorld);
        const Point3 way = points.shoulder - points.collar;
        float clavicle[4] = {way.x, way.y, way.z, 0};
        MatrixTransformVec4(toSpine, clavicle, clavicle);
        VecNormalize(clavicle);
        pose.clavicle[0] = float(ClampedAsin(clavicle[0]));
        pose.clavicle[1] = -float(ClampedAsin(clavicle[1]));
    }
    UpdateClavicleMatrices(record);
    RunForwardKinematics(record, false);

    const LimbSpace space(arm);
    const Point3 elbow = space.Vector(points.elbow - points.shoulder);
    const Point3 wrist = space.Vector(points.wrist - points.shoulder);
    SetJoints(arm, elbow, wrist);

    const bool hasElbowMarkers = capture.hasMarkerData && MarkerGroups(capture).elbows;
    const Point bentPole = pose.pole;
    const SolvedFrame::ArmFrames& frames = joints.armFrames[side];
    const auto axisOf = [&](const Matrix3& frame) {
        return space.Vector(side == RIGHT ? -frame.Row(0) : frame.Row(0));
    };
    if (solving.elbowOrient != FROM_POSITIONS || hasElbowMarkers) {
        SetPole(pose, axisOf(capture.hasMarkerData ? frames.upperArm : frames.forearm));
    } else if (!capture.hasMarkerData) {
        constexpr float kStraight = 0.05f, kBent = 0.25f;
        const Point3 plane(pose.pole[0], pose.pole[1], pose.pole[2]);
        SetPole(pose, ChoosePole(plane, std::sin(pose.joint[0]), axisOf(frames.upperArm), kStraight, kBent));
    }
    if (hasElbowMarkers) {
        constexpr float kStraight = 0.05f;
        Rotation& offset = elbowOffsets[side];
        Rotation shown;
        QuatFromFrameAxes(&elbow.x, pose.pole, shown);
        if (kPi - std::abs(pose.joint[0]) < kStraight) {
            QuatMultiply(offset, shown, shown);
            Matrix turned;
            QuatToMatrixAndZAxis(shown, pose.pole, turned);
        } else {
            Rotation bent;
            QuatFromFrameAxes(&elbow.x, bentPole, bent);
            QuatMultiplyInverse(bent, shown, offset);
            pose.pole = bentPole;
        }
    }
    QuatFromFrameAxes(&elbow.x, pose.pole, pose.upperRotation);
    LimbForwardKinematics(arm);
    SetEnd(pose, wrist);
    if (capture.hasMarkerData) {
        SetEnd(pose, space.Place(points.wrist));
        SolveLimbIK(arm);
    }
    FitFingers(side);
}

void FrameFitter::FitLeg(int side) {
    LimbRecord& leg = record.legs[side];
    LimbKeyRecord& pose = leg.current;
    const SolvedFrame::LegPoints& points = joints.legs[side];
    const SolvedFrame::LegFrames& frames = joints.legFrames[side];
    const int orient = solving.kneeOrient;
    const LimbSpace space(leg);
    pose.swivel = 0;
    const Point3 knee = space.Vector(points.knee - points.hip);
    const Point3 ankle = space.Vector(points.ankle - points.hip);
    SetJoints(leg, knee, ankle);

    const bool usesThigh = capture.hasMarkerData || orient != 0;
    const Point3 axis = (usesThigh ? frames.thigh : frames.shin).Row(0);
    const Point3 sideways = space.Vector(side == RIGHT ? axis : -axis);
    if (orient == FROM_POSITIONS) {
        // A pointed foot lies in line with the shin and shows no plane.
        constexpr float kInLine = 0.2f, kAcross = 0.5f;
        const Point3 back = Normalize(space.Vector(-frames.foot.Row(2)));
        const Point3 up = Normalize(space.Vector(points.knee - points.ankle));
        const Point3 plane = CrossProd(back, up);
        SetPole(pose, ChoosePole(plane, Length(plane), sideways, kInLine, kAcross));
    } else {
        SetPole(pose, sideways);
    }
    QuatFromFrameAxes(&knee.x, pose.pole, pose.upperRotation);
    LimbForwardKinematics(leg);
    SetEnd(pose, ankle);
    SolveLimbIK(leg);

    if (capture.hasMarkerData || orient == FROM_POSITIONS) {
        // A bent knee shows the plane of the leg, a straight one only has the foot's. What counts is how the
        // performer bends it: the figure's legs may be longer.
        constexpr float kBent = 1.9f, kStraight = 2.85f;
        const Point3 target = space.Place(points.ankle), middle = space.Place(points.knee);
        const float bend = float(ClampedAcos(Dot(Normalize(middle), Normalize(middle - target))));
        const float weight =
            orient == FROM_POSITIONS ? std::clamp((bend - kBent) / (kStraight - kBent), 0.0f, 1.0f) : 1;
        const Point3 plane = Normalize(CrossProd(middle, target - middle));
        SetEnd(pose, target);
        const Point3 pole(pose.pole[0], pose.pole[1], pose.pole[2]);
        SetPole(pose, Normalize(weight * pole + (1 - weight) * plane));
        SolveLimbIK(leg);
    }
    FitToe(side);
}

void FrameFitter::FitFingers(int side) {
    const Capture::Arm& arm = capture.arms[side];
    for (int finger = 0; finger < capture.fingerCount; ++finger) {
        for (int link = 0; link < capture.fingerLinks; ++link) {
            const int track = arm.fingers[finger][link];
            if (track == kNoTrack) continue;
            Quat q(JointRotationMatrix(capture.tracks[track], frame));
            if (side != RIGHT) q = Inverse(q);
            const float rotation[4] = {q.x, q.y, q.z, q.w};
            QuatCopy(record.arms[side].current.pose.digits[finger].links[link].rotation, rotation);
        }
    }
}

void FrameFitter::FitToe(int side) {
    const int track = capture.legs[side].toe;
    if (!capture.hasToes || track == kNoTrack) return;
    const Quat q(JointRotationMatrix(capture.tracks[track], frame));
    const float rotation[4] = {side == RIGHT ? q.z : -q.z, q.y, -q.x, q.w};
    QuatCopy(record.legs[side].current.pose.digits[0].links[0].rotation, rotation);
}

void FrameFitter::FitFoot(int side) {
    HandFootPose& pose = record.legs[side].current.pose;
    Rotation rotation, orientation;
    const Matrix3 foot = FromStraightFoot(capture, side) * joints.legFrames[side].foot;
    RelativeRotation(record.comMatrix, FootFrame(foot), rotation);
    AlignTo(pose.rotation, rotation);
    pose.rotation = rotation;
    MatrixMultiplyQuat(record.comMatrix, rotation, orientation);
    AlignTo(pose.orientation, orientation);
    pose.orientation = orientation;
    UpdateAnglesFromQuat(pose);
}

void FrameFitter::FitHandFrame(int side) {
    LimbRecord& arm = record.arms[side];
    HandFootPose& pose = arm.current.pose;
    const Matrix& forearm = arm.linkWorld[5];
    RelativeRotation(forearm, HandFrame(joints.armFrames[side].hand, side), pose.rotation);
    MatrixMultiplyQuat(forearm, pose.rotation, pose.orientation);
}

void FrameFitter::FitHands(int time) {
    Solve(time);
    FitBodyOrientation();
    FitPlace();
    FitSpinePosture();
    for (int side = 0; side < 2; ++side) FitArm(side, true);
    RunForwardKinematics(record, false);
    for (int side = 0; side < 2; ++side) FitHandFrame(side);
}

void FrameFitter::FitHeadPosture() {
    if (!capture.hasMarkerData) SolveCaptureHead();
    RelativeRotation(record.comMatrix, BodyFrame(joints.head), record.headCurrent.rotation);
}

void FrameFitter::SolveCaptureHead() {
    Rotation& neck = record.neck.current.rotations[0];
    RelativeRotation(BodyFrame(joints.chest[capture.spineSegmentCount - 1]), BodyFrame(joints.neck), neck);
    record.headCurrent.neck.rotations[0] = neck;
}

}  // namespace kavel
