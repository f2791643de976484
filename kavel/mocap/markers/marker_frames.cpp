/*
 * Turns the markers of one frame into joint positions and oriented segments.
 * ComputeMarkerReferenceAngles measures how the markers slant, and its result goes through
 * MarkerSolving into ComputeMarkerBodyFrames, which takes that slant out of the pelvis and the
 * feet. Both read through FrameMarkers, so a point that has to be worked out comes about the same
 * way in the reference and in the motion. Trunk, arms and legs each fill their own part of the
 * SolvedFrame and don't read each other's.
 */
#include "kavel/mocap/markers/marker_frames.h"

#include "kavel/engine/math/scalars.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_geometry.h"
#include "kavel/mocap/markers/marker_table.h"
#include "kavel/mocap/solved_frame.h"

namespace kavel {
namespace {

// They index MARKERS as well as the paired arrays of SolvedFrame and ReferenceAngles, so their
// values are fixed.
constexpr int RIGHT = 0, LEFT = 1;

struct SideMarkers {
    int frontWaist, backWaist, knee, innerKnee, ankle, heel, fifthMetatarsal, innerMetatarsal, toe;
    int shoulder, elbow, innerElbow, outerWrist, innerWrist, thumbWrist, littleWrist, finger;
};
// Filled by position: all entries are ints, so a swapped pair would compile and quietly give
// another marker.
constexpr SideMarkers MARKERS[2] = {
    {marker::RFWT, marker::RBWT, marker::RKNE, marker::RKNI, marker::RANK, marker::RHEL, marker::RMT5,
     marker::RMTI, marker::RTOE, marker::RSHO, marker::RELB, marker::RILB, marker::RWRE, marker::RWRI,
     marker::RWRA, marker::RWRB, marker::RFIN},
    {marker::LFWT, marker::LBWT, marker::LKNE, marker::LKNI, marker::LANK, marker::LHEL, marker::LMT5,
     marker::LMTI, marker::LTOE, marker::LSHO, marker::LELB, marker::LILB, marker::LWRE, marker::LWRI,
     marker::LWRA, marker::LWRB, marker::LFIN},
};

// The markers of one frame, and what stands in for those that are missing.
class FrameMarkers {
  public:
    FrameMarkers(const Capture& capture, int frame) : groups(capture), capture(capture), frame(frame) {}

    Point3 P(int id) const { return capture.Marker(id).PositionAt(frame); }

    bool Has(int id) const { return capture.HasMarker(id); }

    Point3 Heel(int side) const {
        const SideMarkers& m = MARKERS[side];
        return groups.heels ? P(m.heel) : SolveHeelPoint(P(m.knee), P(m.ankle), P(m.toe), side == RIGHT);
    }
    Point3 FifthMetatarsal(int side) const {
        const SideMarkers& m = MARKERS[side];
        if (groups.fifthMetatarsals) return P(m.fifthMetatarsal);
        // Heel may itself be worked out, so this can rest on knee, ankle and toe alone.
        return SolveFifthMetatarsalPoint(P(m.knee), Heel(side), P(m.ankle), P(m.toe), side == RIGHT);
    }
    float ToeAngle(int side) const {
        if (!groups.fifthMetatarsals) return 0;
        const SideMarkers& m = MARKERS[side];
        const Point3 outer = FifthMetatarsal(side);
        const Point3 inner = groups.innerMetatarsals ? P(m.innerMetatarsal) : outer;
        return SolveToeAngle(P(m.toe), inner, outer, Heel(side), groups.innerMetatarsals);
    }

    Point3 Wrist(int side) const {
        const SideMarkers& m = MARKERS[side];
        // A pair without outer wrist markers gives its middle. Otherwise the first marker that is
        // there counts, inner before outer; ReadMarkerFile refuses a file that has none of the
        // four.
        if (!groups.outerWrists && groups.wristPairs) return (P(m.thumbWrist) + P(m.littleWrist)) / 2;
        for (int id : {m.innerWrist, m.outerWrist, m.thumbWrist, m.littleWrist})
            if (capture.HasMarker(id)) return P(id);
        return {};
    }

    // Of the four waist markers: their middle, and the way across and through.
    Point3 Waist() const {
        return (P(marker::LFWT) + P(marker::LBWT) + P(marker::RFWT) + P(marker::RBWT)) / 4;
    }
    Point3 ToTheRight() const {
        return ((P(marker::RBWT) - P(marker::LBWT)) + (P(marker::RFWT) - P(marker::LFWT))) / 2;
    }
    Point3 Forward() const {
        return ((P(marker::RFWT) - P(marker::RBWT)) + (P(marker::LFWT) - P(marker::LBWT))) / 2;
    }

    const MarkerGroups groups;

  private:
    const Capture& capture;
    const int frame;
};

void SolveTrunk(const FrameMarkers& at, const ReferenceAngles& reference, SolvedFrame& out) {
    using namespace marker;
    const Point3 waist = at.Waist();
    out.pelvis = BuildFrameFromAxes(-at.ToTheRight(), {}, at.Forward(), KeptAxis::XThenY);
    // Turns by the slant that the waist markers have in the reference. lowerSpine is copied after
    // this and so has it too.
    out.pelvis.PreRotateX(reference.pelvisForwardTilt);
    out.pelvis.PreRotateZ(reference.pelvisSideTilt);
    out.pelvis.SetTranslation(waist);
    const Point3 chestForward = at.P(CLAV) - at.P(C7);
    out.lowerSpine = out.pelvis;
    if (at.groups.sacrum) {
        // DropLevelSacrum keeps this marker only if it mostly lies above the waist's back, so that
        // the way to it can serve as the direction of the spine.
        const Point3 up = at.P(SACR) - (at.P(RBWT) + at.P(LBWT)) / 2;
        out.lowerSpine = BuildFrameFromAxes({}, up, chestForward, KeptAxis::YThenX);
    }

    const Point3 middle = (at.P(STRN) + at.P(T10)) / 2;
    const Point3 top = 0.45f * at.P(C7) + 0.55f * at.P(CLAV);
    // A quarter of the way from the waist over the middle to the top belongs to the lower spine:
    // with lengths of 10 and 14 it is 6, and the first chest segment is aimed from there.
    const float quarter = (Length(middle - waist) + Length(top - middle)) * 0.25f;
    const Point3 low = waist + quarter * out.lowerSpine.Row(1);
    out.chest[0] = BuildFrameFromAxes({}, middle - low, at.P(STRN) - at.P(T10), KeptAxis::YThenX);
    out.chest[1] = BuildFrameFromAxes({}, top - middle, chestForward, KeptAxis::YThenX);
    // The drop is measured along the pelvis, not straight down, so it leans with the performer.
    out.centreOfMass = waist - reference.pelvisDrop * out.pelvis.Row(1);

    const Point3 headLeft = (at.P(LBHD) - at.P(RBHD)) + (at.P(LFHD) - at.P(RFHD));
    const Point3 headForward = (at.P(RFHD) - at.P(RBHD)) + (at.P(LFHD) - at.P(LBHD));
    constexpr float kHeadTilt = 0.05f;
    out.head = BuildFrameFromAxes(headLeft, {}, headForward, KeptAxis::XThenY);
    out.head.PreRotateX(kHeadTilt);
    out.head.SetTranslation((at.P(LFHD) + at.P(LBHD) + at.P(RFHD) + at.P(RBHD)) / 4);
}

Matrix3 SolveHand(const FrameMarkers& at, int side, const Point3& elbowAxis) {
    const SideMarkers& m = MARKERS[side];
    const Point3 up = at.Wrist(side) - at.P(m.finger);
    const Point3 across = CrossProd(up, elbowAxis);
    // Outer less inner points away from the body; the sign makes that the left for both hands.
    const float sign = side == LEFT ? 1 : -1;
    if (at.groups.outerWrists) {
        const Point3 x =
            at.groups.wristPairs && at.Has(m.outerWrist) ? at.P(m.outerWrist) - at.P(m.innerWrist) : -across;
        return BuildFrameFromAxes(sign * x, up, {}, KeptAxis::YThenZ);
    }
    const Point3 z = at.groups.wristPairs ? at.P(m.thumbWrist) - at.P(m.littleWrist) : across;
    return BuildFrameFromAxes({}, up, z, KeptAxis::YThenX);
}

void SolveArm(const FrameMarkers& at, int side, int elbowOrient, SolvedFrame& out) {
    const SideMarkers& m = MARKERS[side];
    const Point3 shoulder = at.P(m.shoulder), elbow = at.P(m.elbow), wrist = at.Wrist(side);
    // The normal of the bend, which shrinks to nothing as the arm straightens. An elbowOrient of 2
    // takes the pelvis instead and goes before the inner elbow marker, whose line to the outer one
    // doesn't depend on the bend.
    Point3 axis = CrossProd(shoulder - elbow, elbow - wrist);  // to the right
    if (elbowOrient == 2)
        axis = Normalize(at.ToTheRight());
    else if (at.groups.elbows)
        axis = side == LEFT ? at.P(m.innerElbow) - elbow : elbow - at.P(m.innerElbow);
    SolvedFrame::ArmFrames& frames = out.armFrames[side];
    frames.upperArm = BuildFrameFromAxes(-axis, shoulder - elbow, {}, KeptAxis::YThenZ);
    frames.forearm = BuildFrameFromAxes(-axis, elbow - wrist, {}, KeptAxis::YThenZ);
    frames.hand = SolveHand(at, side, axis);
    const Point3 neck = 0.6f * at.P(marker::C7) + 0.4f * at.P(marker::CLAV);
    // The arm begins three tenths of the way from neck to shoulder: 2.4 out for a shoulder that is
    // 8 out.
    out.arms[side] = {0.7f * neck + 0.3f * shoulder, shoulder, elbow, wrist, {}};
}

void SolveLeg(const FrameMarkers& at, int side, const MarkerSolving& solving, SolvedFrame& out) {
    const SideMarkers& m = MARKERS[side];
    const Point3 hip = (at.P(m.frontWaist) + at.P(m.backWaist)) / 2;
    const Point3 knee = at.groups.knees ? (at.P(m.knee) + at.P(m.innerKnee)) / 2 : at.P(m.knee);
    const Point3 heel = at.Heel(side), toe = at.P(m.toe);
    // Taken from knee, heel and toe and not from the hip: this plane stays open when the leg is
    // straight.
    Point3 axis = CrossProd(knee - heel, knee - toe);  // to the right
    if (solving.kneeOrient == 2) axis = Normalize(at.ToTheRight());
    SolvedFrame::LegFrames& frames = out.legFrames[side];
    frames.thigh = BuildFrameFromAxes(-axis, hip - knee, {}, KeptAxis::YThenZ);
    frames.shin = BuildFrameFromAxes(-axis, knee - at.P(m.ankle), {}, KeptAxis::YThenZ);

    // The soles are level where the performer stands, however the markers are worn.
    const Point3 forward = Normalize(toe - heel);
    const float sign = side == LEFT ? 1 : -1;
    // Turns the foot around its length by the roll it had in the reference. Outward is left on one
    // side and right on the other, so the same tilt needs opposite turns.
    const Matrix3 roll = RotAngleAxisMatrix(forward, -sign * solving.reference.footRoll[side]);
    const Point3 left = sign * TransformVector(at.FifthMetatarsal(side) - heel, roll);
    frames.foot = BuildFrameFromAxes(left, {}, toe - heel, KeptAxis::ZThenY);
    const Point3 up = Normalize(CrossProd(toe - heel, left));
    // Placed by the size of the rig's foot and not by the ankle marker, which the shin uses: with
    // a length of 8 and a height of 4 it is 12 behind the toe and 3 above it.
    const Point3 ankle = toe - 1.5f * solving.footLength * forward + 0.75f * solving.footHeight * up;
    out.legs[side] = {hip, knee, ankle, toe};
}

// How far a direction points upwards.
float Tilt(const Point3& direction) {
    // In radians, whatever the length of the direction: (0, 0.6, 0.8) gives 0.64.
    return float(ClampedAsin(Normalize(direction).y));
}

}  // namespace

void ComputeMarkerBodyFrames(const Capture& capture, int frame, const MarkerSolving& solving,
                             SolvedFrame& out) {
    const FrameMarkers at(capture, frame);
    SolveTrunk(at, solving.reference, out);
    for (int side : {RIGHT, LEFT}) {
        out.toeAngle[side] =
            at.groups.fifthMetatarsals ? at.ToeAngle(side) - solving.reference.toeAngle[side] : 0;
        SolveArm(at, side, solving.elbowOrient, out);
        SolveLeg(at, side, solving, out);
    }
}

void ComputeMarkerReferenceAngles(const Capture& capture, ReferenceAngles& out) {
    using namespace marker;
    // The waist and each leg look for a frame of their own, so a marker that shows late in one
    // doesn't hold back the others.
    const FrameMarkers waist(capture, capture.FirstFrameWith({LFWT, LBWT, RFWT, RBWT}));
    out.pelvisForwardTilt = Tilt(waist.Forward());
    out.pelvisSideTilt = Tilt(waist.ToTheRight());
    for (int side : {RIGHT, LEFT}) {
        const SideMarkers& m = MARKERS[side];
        const FrameMarkers at(capture, capture.FirstFrameWith({m.knee, m.ankle, m.heel, m.fifthMetatarsal,
                                                               m.innerMetatarsal, m.toe}));
        const Point3 heel = at.Heel(side), outward = at.FifthMetatarsal(side) - heel;
        const Point3 forward = Normalize(at.P(m.toe) - heel);
        // What runs along the foot is taken out first, so a raised toe doesn't count as roll:
        // outward (4, 1, 6) with forward (0, 0, 1) becomes (4, 1, 0), a tilt of 0.245.
        out.footRoll[side] = Tilt(outward - Dot(outward, forward) * forward);
        out.toeAngle[side] = at.ToeAngle(side);
    }
}

}  // namespace kavel
