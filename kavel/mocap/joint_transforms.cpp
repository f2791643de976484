/*
 * Finds where the joints of a capture stand in one frame. A skeleton's tracks are chained from the
 * root outwards and then sorted into body, legs and arms, while marker data goes to a solver of
 * its own; either way a SolvedFrame comes out. Matrices act on row vectors here, so a product
 * reads from the inner joint to the outer one. JointRotationMatrix builds a rotation from recorded
 * angles, and AnglesAbout takes one apart again.
 */
#include "kavel/mocap/joint_transforms.h"

#include <vector>

#include "kavel/engine/math/scalars.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/markers/marker_frames.h"

namespace kavel {
namespace {

// Every joint in the world. The file's own nesting counts, so that joints that the rig doesn't know still
// carry what hangs from them.
class Joints {
  public:
    Joints(const Capture& capture, int frame) {
        frames.reserve(capture.tracks.size());
        for (const CaptureTrack& track : capture.tracks) {
            Matrix3 joint = JointRotationMatrix(track, frame);
            const bool isRoot = track.parent == kNoTrack;
            if (isRoot) joint = joint * capture.rootAxes;
            // The root moves by its recorded position; the other joints keep their fixed offset
            // from the parent.
            joint.SetTranslation(isRoot ? track.PositionAt(frame) : track.offset);
            // A parent must stand before its children in the tracks, or its frame isn't there yet.
            frames.push_back(isRoot ? joint : joint * frames[track.parent]);
        }
    }

    // What the file doesn't have lies at the joint before it.
    const Matrix3& At(int track, const Matrix3& before) const {
        return track == kNoTrack ? before : frames[track];
    }
    // For joints that the capture must have: kNoTrack is not caught here.
    const Matrix3& At(int track) const { return frames[track]; }

  private:
    std::vector<Matrix3> frames;
};

// Arms hang down in the frames of a segment. A skeleton that begins with its arms stretched out, or
// elsewhere, has frames that are turned against these.
Matrix3 FromHangingArm(const Point3& armAtRest) {
    const Point3 down(0, -1, 0), direction = Normalize(armAtRest);
    const Point3 axis = CrossProd(down, direction);
    constexpr float kSmall = 0.0001f;
    // Along the vertical the cross product gives no axis: an arm that points up takes half a turn,
    // one that already hangs takes none. An arm stretched along x has the axis z and an angle of
    // 90 degrees.
    if (Length(axis) < kSmall) return direction.y > 0 ? RotateZMatrix(kPi) : Matrix3();
    return RotAngleAxisMatrix(Normalize(axis), float(ClampedAcos(Dot(down, direction))));
}

void SolveSkeleton(const Capture& capture, int frame, SolvedFrame& out) {
    const Joints joints(capture, frame);
    out.pelvis = joints.At(capture.rootTrack);
    for (int i = 0; i < capture.spineSegmentCount; ++i) out.chest[i] = joints.At(capture.chest[i]);
    out.neck = joints.At(capture.neck);
    out.head = joints.At(capture.head);
    for (int side = 0; side < 2; ++side) {
        const Capture::Leg& leg = capture.legs[side];
        SolvedFrame::LegFrames& legFrames = out.legFrames[side];
        legFrames.thigh = joints.At(leg.hip);
        legFrames.shin = joints.At(leg.knee);
        legFrames.foot = joints.At(leg.ankle);
        legFrames.footEnd = joints.At(leg.toe == kNoTrack ? leg.footEnd : leg.toe, legFrames.foot);
        out.legs[side] = {legFrames.thigh.Translation(), legFrames.shin.Translation(),
                          legFrames.foot.Translation(), legFrames.footEnd.Translation()};

        const Capture::Arm& arm = capture.arms[side];
        SolvedFrame::ArmFrames& armFrames = out.armFrames[side];
        armFrames.collar = joints.At(arm.collar);
        const Matrix3 forearm = FromHangingArm(capture.Offset(arm.elbow, arm.wrist));
        armFrames.upperArm =
            FromHangingArm(capture.Offset(arm.shoulder, arm.elbow)) * joints.At(arm.shoulder);
        armFrames.forearm = forearm * joints.At(arm.elbow);
        // The hand gets no rest direction of its own and takes the forearm's correction.
        armFrames.hand = forearm * joints.At(arm.wrist);
        armFrames.handEnd =
            joints.At(arm.fingers[0][0] == kNoTrack ? arm.handEnd : arm.fingers[0][0], armFrames.hand);
        out.arms[side] = {armFrames.collar.Translation(), armFrames.upperArm.Translation(),
                          armFrames.forearm.Translation(), armFrames.hand.Translation(),
                          armFrames.handEnd.Translation()};
    }
    out.centreOfMass = (out.legs[0].hip + out.legs[1].hip) / 2;
    Matrix3 body = out.pelvis;
    body.SetTranslation(out.centreOfMass);
    // The root seen from the middle of the hips, in the pelvis's axes. A root 4 above that middle
    // on an upright pelvis gives (0, 4, 0).
    out.rootOffset = out.pelvis.Translation() * Inverse(body);
}

}  // namespace

Matrix3 JointRotationMatrix(const CaptureTrack& track, int frame) {
    if (track.rotations.empty()) return {};
    const Point3 angles = track.RotationAt(frame);
    Matrix3 rotation;
    // Runs from the last channel to the first, as row vectors need it: channels Z, X, Y give Y * X
    // * Z, so the last one turns the joint first.
    for (auto channel = track.channels.rbegin(); channel != track.channels.rend(); ++channel) {
        if (!channel->isRotation) continue;
        const float angle = angles[channel->axis] * kRadiansPerDegree;
        rotation = rotation * (channel->axis == 0   ? RotateXMatrix(angle)
                               : channel->axis == 1 ? RotateYMatrix(angle)
                                                    : RotateZMatrix(angle));
    }
    return rotation;
}

// Undoes JointRotationMatrix for rotation channels in the order of the axes. The angles are in
// degrees and stored by axis, not by order; the middle one stays within 90 degrees either way.
Point3 AnglesAbout(const int axes[3], const Matrix3& rotation) {
    const int a = axes[0], b = axes[1], c = axes[2];
    // Orders that follow the cycle, such as 0, 1, 2 or 2, 0, 1, are positive; the others, such as
    // 0, 2, 1, are negative.
    const float sign = (b - a + 3) % 3 == 1 ? 1.0f : -1.0f;
    const auto& m = rotation.m;
    Point3 angles;
    angles[a] = float(SafeAtan2(-sign * m[c][b], m[c][c]));
    angles[b] = float(ClampedAsin(sign * m[c][a]));
    angles[c] = float(SafeAtan2(-sign * m[b][a], m[a][a]));
    return angles * (180 / kPi);
}

SolvedFrame ComputeJointTransforms(const Capture& capture, int frame, const MarkerSolving& solving) {
    SolvedFrame out;
    if (capture.hasMarkerData)
        ComputeMarkerBodyFrames(capture, frame, solving, out);
    else
        SolveSkeleton(capture, frame, out);
    return out;
}

}  // namespace kavel
