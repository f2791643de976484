/*
 * Turns the solved joints of one frame into the current posture of a rig, by expressing captured
 * directions and frames in the part that each is measured from. Solve comes first and fills the
 * joints that the other methods read. The body's orientation must stand before spine, head and
 * feet are measured against it, and the limbs need their base from an earlier evaluation or
 * forward kinematics. Within a fitter the elbow offsets are what lasts from one frame to the next,
 * so frames are best fitted in the order of time.
 */
#include "kavel/mocap/frame_fitting.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/two_bone_ik.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_geometry.h"
#include "kavel/mocap/joint_transforms.h"
#include "kavel/mocap/markers/marker_frames.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr int RIGHT = 0;
constexpr int FROM_POSITIONS = 1, FROM_PELVIS = 2;  // knee and elbow orientations

Matrix FromAxes(const Point3& x, const Point3& y, const Point3& z) {
    Matrix m;
    m.x = LoadVec(&x.x);
    m.y = LoadVec(&y.x);
    m.z = LoadVec(&z.x);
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
Rotation RelativeRotation(const Matrix& a, const Matrix& b) {
    const Matrix relative = InverseRigid(a) * b;
    return MatrixToQuat(relative);
}

// From the capture's space into a limb's.
class LimbSpace {
  public:
    // Takes the limb's base as it is now, so whatever moves the shoulder or hip must have run
    // before.
    explicit LimbSpace(const LimbRecord& limb) { inverse = InverseRigid(limb.baseWorld); }

    // Directions leave out the position of the limb's base, places include it.
    Point3 Vector(const Point3& v) const { return Transform(v, 0); }
    Point3 Place(const Point3& p) const { return Transform(p, 1); }

  private:
    Point3 Transform(const Point3& p, float w) const {
        const Point in = {p.x, p.y, p.z, w};
        const Point out = inverse * in;
        return {out.x, out.y, out.z};
    }

    Matrix inverse;
};

// The shoulder or hip is the origin. The bend that follows from the three points, and the pole
// with it, are then read from the limb's current pose.
void SetJoints(LimbRecord& limb, const Point3& middle, const Point3& end) {
    limb.joints[0] = Vec();
    limb.joints[1] = LoadVec(&middle.x);
    limb.joints[2] = LoadVec(&end.x);
    ComputeLimbBendFromJoints(limb);
}

void SetPole(LimbKeyRecord& pose, const Point3& direction) {
    pose.pole = LoadVec(&direction.x);
}

void SetEnd(LimbKeyRecord& pose, const Point3& end) {
    pose.endPosition = LoadVec(&end.x);
}

// The normal of a plane, as far as the plane is a clear one, and otherwise the axis that the joint has
// anyway.
Point3 ChoosePole(const Point3& normal, float clearness, const Point3& axis, float unclear, float clear) {
    // With limits of 0.2 and 0.5 a clearness of 0.35 gives normal and axis the same weight.
    const float weight = std::clamp((clearness - unclear) / (clear - unclear), 0.0f, 1.0f);
    // A normal that is not fully clear and points against the axis could cancel it in the blend or
    // flip the joint. A normal of no length ends here too.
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
    // An offset of (2, -3, 6) passes the test, since 6 is more than 2 and 1.5, and gives a turn of
    // about 18 degrees. The test also keeps the turn within 45 degrees.
    return RotateYMatrix(float(SafeAtan2(toes.x, toes.z)));
}

// Both signs of a quaternion are the same rotation; the one nearer to the reference keeps a blend
// between them from going the long way round.
void AlignTo(const Rotation& reference, Rotation& q) {
    if (!(Dot(reference, q) > 0)) q = -q;
}

}  // namespace

void PlaceSpineCentre(SkeletonRecord& record, const SolvedFrame& joints) {
    const Point3& root = joints.rootOffset;
    Point& centre = record.spine.baseOffset.origin;
    // From left, up and forward to the body's forward, up and right: (1, 9, 2) becomes (2, 9, -1).
    centre.x = root.z;
    centre.y = root.y;
    centre.z = -root.x;
}

void FrameFitter::Solve(int time) {
    frame = time / GetTicksPerFrame();
    joints = ComputeJointTransforms(capture, frame, solving);
    if (!capture.hasMarkerData) PlaceSpineCentre(record, joints);
}

// Splits the captured pelvis in two: the body takes it with its sideways tilt scaled, and the
// pelvis takes the rest as a roll. With a scale of 1 the body is the captured frame and the roll
// is 0; with 0 the body's z lies level and the whole tilt goes to the pelvis.
void FrameFitter::FitBodyOrientation() {
    Matrix& body = record.comMatrix;
    const Matrix axes = BodyFrame(joints.pelvis);
    // The twelve floats are the three axes; the origin is left to FitPlace.
    std::copy_n(axes.Floats(), 12, body.Floats());
    const Vec up = body.y;
    // A person who stands keeps the body level; the pelvis alone rolls.
    body.z.y *= PelvisFrameScale(joints);
    // The scaled z is no longer square to y, so x and then y are built anew from it, and all three
    // are brought back to length 1.
    body.x = Cross(body.y, body.z);
    body.y = Cross(body.z, body.x);
    for (int axis : {0, 1, 2}) body.Column(axis) = Unit(body.Column(axis));
    const float roll = -float(SafeAtan2(float(Dot(up, body.z)), float(Dot(up, body.y))));

    TurnKeyRecord& turn = record.turnCurrent;
    turn.rotation = MatrixToQuat(body);
    Store(QuatToEulerFields(turn.rotation), turn.eulers);
    record.pelvisCurrent.rotation = QuatFromTwoAngles(roll, 0);
}

void FrameFitter::FitPlace() {
    record.comMatrix.origin = LoadVec(&joints.centreOfMass.x);
    record.horizontalCurrent.position = LoadVec(&joints.centreOfMass.x);
}

void FrameFitter::FitSpinePosture() {
    const Matrix pelvis = BodyFrame(capture.hasMarkerData ? joints.lowerSpine : joints.pelvis);
    Rotation* links = record.spine.current.rotations;
    // Link 0 leads from the body to the lowest segment, so it also takes up whatever turn was
    // added to comMatrix. Three chest segments fill links 0 to 3.
    links[0] = RelativeRotation(record.comMatrix, pelvis);
    links[1] = RelativeRotation(pelvis, BodyFrame(joints.chest[0]));
    for (int chest = 1; chest < capture.spineSegmentCount; ++chest) FitSpineLink(chest);
}

void FrameFitter::FitSpineLink(int chest) {
    record.spine.current.rotations[chest + 1] =
        RelativeRotation(BodyFrame(joints.chest[chest - 1]), BodyFrame(joints.chest[chest]));
}

void FrameFitter::FitArm(int side, bool fitsClavicle) {
    LimbRecord& arm = record.arms[side];
    LimbKeyRecord& pose = arm.current;
    const SolvedFrame::ArmPoints& points = joints.arms[side];
    // The clavicle is measured against the end of the spine, which must first follow the spine's
    // current posture.
    RunForwardKinematics(record, false);
    if (fitsClavicle) {
        const Matrix toSpine = InverseRigid(record.spine.endWorld);
        const Point3 way = points.shoulder - points.collar;
        Point clavicle = {way.x, way.y, way.z, 0};
        clavicle = toSpine * clavicle;
        clavicle = Unit(clavicle);
        pose.clavicle[0] = float(ClampedAsin(clavicle.x));
        pose.clavicle[1] = -float(ClampedAsin(clavicle.y));
    }
    UpdateClavicleMatrices(record);
    // The clavicle moves the arm's base, which has to be up to date before LimbSpace takes it.
    RunForwardKinematics(record, false);

    const LimbSpace space(arm);
    // Measured from the captured shoulder and not as places, so that a rig with its shoulder
    // elsewhere still gets the same directions.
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
        const Point3 plane(pose.pole.x, pose.pole.y, pose.pole.z);
        // A straight arm has no plane of its own: a sine up to 0.05 takes the frame's axis, one
        // from 0.25 on the plane, and 0.15 half of each, unless the two oppose each other.
        SetPole(pose, ChoosePole(plane, std::sin(pose.joint[ElbowOrKnee]), axisOf(frames.upperArm), kStraight,
                                 kBent));
    }
    if (hasElbowMarkers) {
        constexpr float kStraight = 0.05f;
        // The axis shown by the markers differs from that of the bend by some rotation. A bent arm
        // measures it as bent * Inverse(shown); one within 0.05 radians of straight applies the
        // last measured offset to what the markers show. Until an arm has been bent, the offset
        // still has its initial value.
        Rotation& offset = elbowOffsets[side];
        Rotation shown = QuatFromFrameAxes(LoadVec(&elbow.x), pose.pole);
        if (kPi - std::abs(pose.joint[ElbowOrKnee]) < kStraight) {
            shown = offset * shown;
            pose.pole = Vec(QuatToMatrix(shown).z);
        } else {
            const Rotation bent = QuatFromFrameAxes(LoadVec(&elbow.x), bentPole);
            offset = bent * Inverse(shown);
            pose.pole = bentPole;
        }
    }
    pose.upperRotation = QuatFromFrameAxes(LoadVec(&elbow.x), pose.pole);
    LimbForwardKinematics(arm);
    SetEnd(pose, wrist);
    if (capture.hasMarkerData) {
        // With markers the arm is solved once more for the wrist's captured place, where so far
        // only directions counted.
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
        // Both vectors have length 1, so the length of their product is the sine of the angle
        // between foot and shin: 0 in line, 1 at a right angle.
        const Point3 plane = CrossProd(back, up);
        SetPole(pose, ChoosePole(plane, Length(plane), sideways, kInLine, kAcross));
    } else {
        SetPole(pose, sideways);
    }
    pose.upperRotation = QuatFromFrameAxes(LoadVec(&knee.x), pose.pole);
    LimbForwardKinematics(leg);
    SetEnd(pose, ankle);
    SolveLimbIK(leg);

    if (capture.hasMarkerData || orient == FROM_POSITIONS) {
        // A bent knee shows the plane of the leg, a straight one only has the foot's. What counts is how the
        // performer bends it: the figure's legs may be longer.
        constexpr float kBent = 1.9f, kStraight = 2.85f;
        const Point3 target = space.Place(points.ankle), middle = space.Place(points.knee);
        // The angle at the knee, near pi when the leg is straight. By positions, the leg's plane
        // decides up to 1.9 and the pole from 2.85 on, while 2.375 takes half of each; other knee
        // orientations keep the pole.
        const float bend = float(ClampedAcos(Dot(Normalize(middle), Normalize(middle - target))));
        const float weight =
            orient == FROM_POSITIONS ? std::clamp((bend - kBent) / (kStraight - kBent), 0.0f, 1.0f) : 1;
        const Point3 plane = Normalize(CrossProd(middle, target - middle));
        // This second solving aims at the captured place of the ankle, the first one only at its
        // offset from the captured hip.
        SetEnd(pose, target);
        const Point3 pole(pose.pole.x, pose.pole.y, pose.pole.z);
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
            // Links that the skeleton lacks keep the rotation they have.
            if (track == kNoTrack) continue;
            Quat q(JointRotationMatrix(capture.tracks[track], frame));
            if (side != RIGHT) q = Inverse(q);
            const Rotation rotation = {q.x, q.y, q.z, q.w};
            record.arms[side].current.pose.digits[finger].links[link].rotation = rotation;
        }
    }
}

void FrameFitter::FitToe(int side) {
    const int track = capture.legs[side].toe;
    if (!capture.hasToes || track == kNoTrack) return;
    const Quat q(JointRotationMatrix(capture.tracks[track], frame));
    const Rotation rotation = {side == RIGHT ? q.z : -q.z, q.y, -q.x, q.w};
    record.legs[side].current.pose.digits[0].links[0].rotation = rotation;
}

void FrameFitter::FitFoot(int side) {
    HandFootPose& pose = record.legs[side].current.pose;
    const Matrix3 foot = FromStraightFoot(capture, side) * joints.legFrames[side].foot;
    // Feet are measured from the body and not from the shin, so the way the leg was solved doesn't
    // turn them.
    Rotation rotation = RelativeRotation(record.comMatrix, FootFrame(foot));
    AlignTo(pose.rotation, rotation);
    pose.rotation = rotation;
    Rotation orientation = MatrixMultiplyQuat(record.comMatrix, rotation);
    AlignTo(pose.orientation, orientation);
    pose.orientation = orientation;
    // Last, because the angles are derived from the pose's quaternions.
    UpdateAnglesFromQuat(pose);
}

void FrameFitter::FitHandFrame(int side) {
    LimbRecord& arm = record.arms[side];
    HandFootPose& pose = arm.current.pose;
    const Matrix& forearm = arm.lastLinkWorld;
    pose.rotation = RelativeRotation(forearm, HandFrame(joints.armFrames[side].hand, side));
    pose.orientation = MatrixMultiplyQuat(forearm, pose.rotation);
}

void FrameFitter::FitHands(int time) {
    Solve(time);
    FitBodyOrientation();
    FitPlace();
    FitSpinePosture();
    for (int side = 0; side < 2; ++side) FitArm(side, true);
    // The hands are measured from the forearms, so both arms must be brought up to date first.
    RunForwardKinematics(record, false);
    for (int side = 0; side < 2; ++side) FitHandFrame(side);
}

void FrameFitter::FitHeadPosture() {
    if (!capture.hasMarkerData) SolveCaptureHead();
    // The head too is measured from the body, so the neck's rotation doesn't enter here.
    record.headCurrent.rotation = RelativeRotation(record.comMatrix, BodyFrame(joints.head));
}

void FrameFitter::SolveCaptureHead() {
    // The neck hangs on the last spine segment, so a skeleton needs at least one.
    Rotation& neck = record.neck.current.rotations[0];
    neck = RelativeRotation(BodyFrame(joints.chest[capture.spineSegmentCount - 1]), BodyFrame(joints.neck));
    record.headCurrent.neck.rotations[0] = neck;
}

}  // namespace kavel
