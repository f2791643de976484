/*
 * Builds a skeleton with the proportions of the captured performer. Joint captures give lengths as
 * offsets between tracks; marker captures give them as distances between markers in one frame,
 * which measurements from the file then override. Either way a FigureBuilder starts from a figure
 * of about the right height and fits its links one after the other. Finish comes last, because it
 * derives leg length, footsteps and rest pose from the final sizes, and it hands the record over,
 * so the builder can't be used afterwards.
 */
#include "kavel/mocap/capture_figure.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_dimensions.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/frame_fitting.h"
#include "kavel/mocap/joint_transforms.h"
#include "kavel/mocap/markers/marker_frames.h"
#include "kavel/plugin/transforms/link_resizing.h"
#include "platform/host/controllers/part_transform_record.h"

namespace kavel {
namespace {

// Sides index the arms and legs of both the capture and the record, as well as the part tables
// below.
constexpr int RIGHT = 0, LEFT = 1;
constexpr int FINGERS[2] = {part::RightFingers, part::LeftFingers};
constexpr int TOES[2] = {part::RightToes, part::LeftToes};
// Used as link numbers within a limb, so the order counts.
enum ArmLink { Clavicle, UpperArm, Forearm, Hand };
enum LegLink { Thigh, Calf, Foot };

// A figure that gets the lengths of the performer, link by link.
class FigureBuilder {
  public:
    FigureBuilder(float height, int spineLinks, int fingers, int fingerLinks, bool scaledDisplay) {
        StructureParams structure;
        // A capture without usable lengths would give a height of 0; 1 leaves a figure that can
        // still be scaled.
        structure.height = height > 0 ? height : 1;
        structure.spineLinks = spineLinks;
        structure.fingers = fingers;
        structure.fingerLinks = fingerLinks;
        structure.toes = structure.toeLinks = 1;
        const Vec origin = {0, 0, 0};
        record = std::make_unique<SkeletonRecord>(origin, 0, structure, true, scaledDisplay);
    }

    // The x dimension runs along a link.
    float LengthOf(int part, int link) const { return GetLinkDimensions(*record, part, link).x; }
    // How much longer a link has to become. What was measured as nothing stays.
    float Ratio(float length, int part, int link) const { return Ratio(length, LengthOf(part, link)); }
    // A performer's length of 45 over a former 30 gives 1.5. When either length is zero or less,
    // the answer is 1 and the link keeps its size.
    static float Ratio(float length, float former) { return length > 0 && former > 0 ? length / former : 1; }

    void SetSize(int part, int link, const Point3& size) {
        PartTransformRecord request;
        request.point = size;
        SetLinkSize(*record, part, link, 0, request, false, nullptr);
    }
    void Scale(int part, int link, const Point3& factors) {
        // Multiplies the present size, so scaling a link twice multiplies both factors.
        SetSize(part, link, GetLinkDimensions(*record, part, link) * factors);
    }
    void Scale(int part, int link, float factor) { Scale(part, link, Point3(factor, factor, factor)); }

    void SetHead(float length) { Scale(part::Head, 0, Ratio(length, record->pelvisDims[HeadLength])); }

    // halfWidth: from the middle to a hip joint.
    void SetPelvis(float halfWidth, float sizeFactor) {
        // Only the width follows the measured hips exactly; height and depth take sizeFactor as
        // well. A half width of 12 over 10 with a factor of 0.5 gives 1.2 for z and 0.6 for x and
        // y. The base of the spine moves by the same factors, so that it stays at the same
        // relative place in the pelvis.
        const float ratio = Ratio(halfWidth, record->pelvisDims[CentreToHip]);
        Scale(part::Pelvis, 0, {sizeFactor * ratio, sizeFactor * ratio, ratio});
        Point& spine = record->spine.baseOffset.origin;
        spine.x *= sizeFactor * ratio;
        spine.y *= sizeFactor * ratio;
        spine.z *= ratio;
    }

    // hr, lr: how much higher and longer.
    void SetFoot(int side, float height, float length, float width) {
        // All three values are factors on the present foot, not lengths.
        Scale(kLegOfSide[side], Foot, {height, length, width});
    }

    // In figure pose, with the measures by which footsteps follow later changes.
    std::unique_ptr<SkeletonRecord> Finish() {
        FootprintTrack& track = record->footsteps;
        // Gravity grows in proportion to leg length: legs twice the reference length get twice the
        // reference gravity. This needs the final leg sizes.
        record->gravity = ComputeLegLengths(*record) * track.refGravity / track.refLegLength;
        StoreMeasures(*record);
        track.refReach = GetFootReach(*record);
        for (LimbRecord& arm : record->arms) std::fill_n(arm.current.clavicle, 2, 0.0f);
        SetupLimbsAndRestPose(*record, false);  // the feet come back to the ground
        // Read after the rest pose has been set up, so that the horizontal track agrees with the
        // final centre of mass. The kinematics then place the links from it, and the figure pose
        // is stored last.
        record->horizontalCurrent.position = record->comMatrix.origin;
        RunForwardKinematics(*record, true);
        StoreFigurePose(*record);
        return std::move(record);
    }

    // Open to the build functions, which also set the base offsets of spine, neck and arms
    // directly.
    std::unique_ptr<SkeletonRecord> record;
};

// ---- Skeletons.

// The end sites of many files only close a joint and tell no length.
float MeasuredEnd(const Point3& offset, float natural) {
    // With a natural length of 20, an end at 14 is believed, while one at 10 or less gives 20.
    constexpr float LEAST = 0.5f;
    const float length = Length(offset);
    return length > LEAST * natural ? length : natural;
}

void FitLeg(FigureBuilder& figure, const Capture& capture, int side, float calfRatio) {
    const Capture::Leg& leg = capture.legs[side];
    // A toe joint is preferred to the end of the foot. If the file has neither, isKnown keeps this
    // offset from being used.
    const Point3 toe = capture.Offset(leg.ankle, leg.toe == kNoTrack ? leg.footEnd : leg.toe);
    const float* size = figure.record->legs[side].hand.size;
    const bool isKnown = leg.toe != kNoTrack || leg.footEnd != kNoTrack;
    // The drop from ankle to toe is the foot's height: a toe 8 below the ankle over a size of 10
    // gives 0.8. A toe that isn't below the ankle tells no height, and the foot then follows the
    // calf.
    const float height = isKnown && toe.y < 0 ? -toe.y / size[AnkleHeight] : calfRatio;
    // Measured in the ground plane, whichever way the foot points.
    const float ahead = std::hypot(toe.x, toe.z);
    constexpr float LEAST = 0.1f;  // of a usual foot; ends right below the ankle tell no length
    const float length = isKnown && ahead > LEAST * size[FrontLength] ? ahead / size[FrontLength] : calfRatio;
    figure.SetFoot(side, height, length, calfRatio);
    if (!capture.hasToes) return;
    const float toeLength = leg.toeEnd == kNoTrack ? 0 : Length(capture.tracks[leg.toeEnd].offset);
    // Without a toe end the ratio is 1. The toe's thickness gets half the factor in each case.
    const float ratio = figure.Ratio(toeLength, TOES[side], 0);
    figure.Scale(TOES[side], 0, {ratio, ratio / 2, ratio});
}

// The spine's last link goes straight up from the last chest joint, as far as the neck is away.
Point3 FromSpineTop(const Capture& capture, int joint) {
    // Needs at least one chest joint. The result is relative to the top of the last spine link: a
    // neck at (0, 3, 4) from the chest is 5 away, so it lies at (0, -2, 4) from that top. A neck
    // straight above gives zero.
    const int chest = capture.chest[capture.spineSegmentCount - 1];
    return capture.Offset(chest, joint) - Point3(0, Length(capture.Offset(chest, capture.neck)), 0);
}

void FitArm(FigureBuilder& figure, const Capture& capture, int side) {
    const Capture::Arm& arm = capture.arms[side];
    const int part = kArmOfSide[side];
    // Returns the factor too, because the forearm's serves below for the hand and fingers.
    const auto scaleTo = [&](int link, int from, int to) {
        const float ratio = figure.Ratio(Length(capture.Offset(from, to)), part, link);
        figure.Scale(part, link, ratio);
        return ratio;
    };
    scaleTo(UpperArm, arm.shoulder, arm.elbow);
    scaleTo(Clavicle, arm.collar, arm.shoulder);
    const float forearm = scaleTo(Forearm, arm.elbow, arm.wrist);

    const int firstFinger = arm.fingers[0][0];
    // The hand isn't scaled yet, so this is its usual length in proportion to the performer's
    // forearm.
    const float natural = forearm * figure.LengthOf(part, Hand);
    float hand = natural;
    // The first finger is taken to begin at two thirds of the hand. With a natural hand of 18 it
    // would begin at 12; measured at 10, which is more than half of that, it gives a hand of 15.
    if (firstFinger != kNoTrack)
        hand = 1.5f * MeasuredEnd(capture.Offset(arm.wrist, firstFinger), natural / 1.5f);
    else if (arm.handEnd != kNoTrack)
        hand = MeasuredEnd(capture.Offset(arm.wrist, arm.handEnd), natural);
    figure.Scale(part, Hand, figure.Ratio(hand, part, Hand));

    const int fingerLinks = capture.fingerCount * capture.fingerLinks;
    if (fingerLinks > 0) {
        const int second = arm.fingers[0][1];
        const float length = second == kNoTrack ? 0 : Length(capture.tracks[second].offset);
        // The first link of the first finger sets the scale for all fingers of this hand; without
        // its length they follow the forearm.
        const float ratio = length > 0 ? figure.Ratio(length, FINGERS[side], 0) : forearm;
        for (int link = 0; link < fingerLinks; ++link) figure.Scale(FINGERS[side], link, ratio);
    }
    const Point3 collar = FromSpineTop(capture, arm.collar);
    // The first two values change sign with the side, while the distance from the middle is
    // positive on both.
    const float sign = side == RIGHT ? 1 : -1;
    figure.record->arms[side].baseOffset = {sign * collar.z, sign * collar.y, std::abs(collar.x), 0};
}

std::unique_ptr<SkeletonRecord> BuildFigureFromJoints(const Capture& capture, bool scaledDisplay) {
    const auto length = [&](int from, int to) { return Length(capture.Offset(from, to)); };
    const int spineTop = capture.chest[capture.spineSegmentCount - 1];
    const Capture::Leg& leftLeg = capture.legs[LEFT];
    // The left leg stands for both and is the unit for the figure's overall size.
    const float legs = length(leftLeg.hip, leftLeg.knee) + length(leftLeg.knee, leftLeg.ankle);
    // Of a usual figure, whose other sizes then fit the performer.
    constexpr float HEIGHT_IN_LEGS = 415.0f / 200, HEAD_IN_LEGS = 47.0f / 200;
    // Legs of 100 give a height of 207.5 and a natural head of 23.5. The spine gets one link more
    // than it has chest segments, for the stretch from the last chest joint to the neck.
    FigureBuilder figure(legs * HEIGHT_IN_LEGS, capture.spineSegmentCount + 1, capture.fingerCount,
                         capture.fingerLinks, scaledDisplay);
    SkeletonRecord& record = *figure.record;

    const Point3 headEnd = capture.headEnd == kNoTrack ? Point3() : capture.tracks[capture.headEnd].offset;
    figure.SetHead(MeasuredEnd(headEnd, legs * HEAD_IN_LEGS));
    const float neck = length(capture.neck, capture.head);
    figure.SetSize(part::Neck, 0, {neck, neck, neck});
    const float halfWidth = length(capture.legs[LEFT].hip, capture.legs[RIGHT].hip) / 2;
    figure.SetPelvis(halfWidth, 0.8f);

    // With two chest segments the links run from the root to the first chest joint, from there to
    // the second, and from the second to the neck.
    for (int link = 0; link <= capture.spineSegmentCount; ++link) {
        const int from = link == 0 ? capture.rootTrack : capture.chest[link - 1];
        const int to = link < capture.spineSegmentCount ? capture.chest[link] : capture.neck;
        figure.SetSize(part::Spine, link,
                       {link == capture.spineSegmentCount ? length(spineTop, to) : length(from, to),
                        halfWidth, halfWidth});
    }
    const Point3 neckBase = FromSpineTop(capture, capture.neck);
    // Added to the neck's own base offset, with the capture's axes reordered to those of the
    // record.
    record.neck.baseOffset.origin += Vec{neckBase.z, neckBase.y, -neckBase.x};
    for (int side : {RIGHT, LEFT}) {
        const Capture::Leg& leg = capture.legs[side];
        figure.Scale(kLegOfSide[side], Thigh,
                     figure.Ratio(length(leg.hip, leg.knee), kLegOfSide[side], Thigh));
        // Needed before FitLeg, which uses it as the foot's width and wherever the foot's own
        // lengths are unknown.
        const float calfRatio = figure.Ratio(length(leg.knee, leg.ankle), kLegOfSide[side], Calf);
        figure.Scale(kLegOfSide[side], Calf, calfRatio);
        FitLeg(figure, capture, side, calfRatio);
        FitArm(figure, capture, side);
    }
    // Done when every link has its size, and before Finish sets up the rest pose.
    PlaceSpineCentre(record, ComputeJointTransforms(capture, 0, {}));
    return figure.Finish();
}

// ---- Markers.

void FitMarkerFoot(FigureBuilder& figure, float height, float length, float calfRatio) {
    // Points into the record that SetFoot is about to change, so both ratios are worked out first.
    // The left foot serves as the model for both sides.
    const float* size = figure.record->legs[LEFT].hand.size;
    const float heightRatio = FigureBuilder::Ratio(height, size[AnkleHeight]);
    const float lengthRatio = FigureBuilder::Ratio(length, size[FrontLength]);
    for (int side : {RIGHT, LEFT}) figure.SetFoot(side, heightRatio, lengthRatio, calfRatio);
}

// Limb lengths hold for both sides. Zero means unknown, and most links then keep the proportions
// of the starting figure.
struct BodyLengths {
    float thigh, calf, footHeight, footLength;
    float upperArm, forearm, clavicle;
    float head, neck, halfPelvis, pelvisDrop;
    float spine[3];
};

// Figures of markers have one finger and one toe.
std::unique_ptr<SkeletonRecord> BuildFigure(const BodyLengths& body, bool scaledDisplay) {
    // Adds up the body from the ground to the head; the links are then fitted one by one.
    const float height = body.footHeight + body.calf + body.thigh + body.spine[0] + body.spine[1] +
                         body.spine[2] + body.neck + body.head;
    FigureBuilder figure(height, 3, 1, 1, scaledDisplay);
    SkeletonRecord& record = *figure.record;
    figure.SetHead(body.head);
    figure.SetSize(part::Neck, 0, {body.neck, 2 * body.neck, 2 * body.neck});
    figure.SetPelvis(body.halfPelvis, 0.5f);
    for (int link = 0; link < 3; ++link)
        figure.SetSize(part::Spine, link, {body.spine[link], 1.5f * body.halfPelvis, 1.5f * body.halfPelvis});
    // Replaces the height that SetPelvis has just scaled, so it has to come after that call.
    record.spine.baseOffset.origin.y = body.pelvisDrop;

    // Ratios are taken from the left side before the loop changes anything, so both sides get the
    // same factors.
    const float thigh = figure.Ratio(body.thigh, part::LeftLeg, Thigh);
    const float calf = figure.Ratio(body.calf, part::LeftLeg, Calf);
    const float upperArm = figure.Ratio(body.upperArm, part::LeftArm, UpperArm);
    const float forearm = figure.Ratio(body.forearm, part::LeftArm, Forearm);
    const float clavicle = figure.Ratio(body.clavicle, part::LeftArm, Clavicle);
    for (int side : {RIGHT, LEFT}) {
        figure.Scale(kLegOfSide[side], Thigh, thigh);
        figure.Scale(kLegOfSide[side], Calf, calf);
        figure.Scale(kArmOfSide[side], UpperArm, upperArm);
        figure.Scale(kArmOfSide[side], Clavicle, clavicle);
        // The hand has no measure of its own and follows the forearm, as the finger does.
        for (int link : {Forearm, Hand}) figure.Scale(kArmOfSide[side], link, forearm);
        figure.Scale(FINGERS[side], 0, forearm);
    }
    FitMarkerFoot(figure, body.footHeight, body.footLength, calf);
    return figure.Finish();
}

BodyLengths MeasureMarkers(const Capture& capture) {
    using namespace marker;
    // All distances come from this one frame, so that they belong to a single pose.
    const int frame =
        capture.FirstFrameWith({LFHD, LBHD, RBHD, RFHD, C7,   CLAV, LSHO, RSHO, LELB, LWRE, LWRI,
                                LWRA, LWRB, LFWT, LBWT, RBWT, RFWT, LKNE, LANK, LHEL, LTOE});
    const auto P = [&](int id) { return capture.Marker(id).PositionAt(frame); };
    const auto distance = [](const Point3& a, const Point3& b) { return Length(a - b); };
    const MarkerGroups groups(capture);
    // Zeroed, because the search for a wrist below takes a forearm of 0 as not yet found.
    BodyLengths body{};

    // Hips lie below the waist markers; that shows as thighs that are too long.
    body.thigh = distance((P(LFWT) + P(LBWT)) / 2, P(LKNE));
    body.calf = 0.95f * distance(P(LKNE), P(LANK));
    // Four tenths of the difference goes to the drop and is taken from the longer of the two. A
    // thigh of 50 and a calf of 40 give a drop of 4 and a thigh of 46.
    body.pelvisDrop = 0.4f * std::abs(body.thigh - body.calf);
    (body.thigh > body.calf ? body.thigh : body.calf) -= body.pelvisDrop;

    const float spine = distance(P(C7), (P(LFWT) + P(LBWT) + P(RBWT) + P(RFWT)) / 4);
    // The shares add up to 1: a spine of 56 becomes 14, 21 and 21.
    constexpr float SPINE_SHARES[3] = {0.25f, 0.375f, 0.375f};
    for (int link = 0; link < 3; ++link) body.spine[link] = SPINE_SHARES[link] * spine;

    const Point3 throat = (P(CLAV) + P(C7)) / 2;
    body.upperArm = distance(P(LSHO), P(LELB));
    // The first wrist marker that the capture has gives the length, and later ones are passed
    // over. The order depends on whether the outer wrist markers are to be preferred.
    for (int wrist :
         groups.outerWrists ? std::array{LWRI, LWRE, LWRA, LWRB} : std::array{LWRA, LWRB, LWRI, LWRE})
        if (body.forearm == 0 && capture.HasMarker(wrist)) body.forearm = distance(P(LELB), P(wrist));
    body.head = distance((P(LFHD) + P(RFHD) + P(LBHD) + P(RBHD)) / 4, throat);
    body.neck = 0.2f * body.head;
    body.clavicle = 0.85f * distance(throat, P(RSHO));
    // A little less than half the distance between the front waist markers.
    body.halfPelvis = 0.45f * distance(P(RFWT), P(LFWT));

    // Without heel markers, 20 from toe to ankle gives a height of 10, a reach of 17 and a foot
    // length of 11.05.
    const float toeToAnkle = distance(P(LTOE), P(LANK));
    body.footHeight = 0.5f * toeToAnkle;
    float reach = 0.85f * toeToAnkle;
    if (groups.heels) {
        // The heel tells where the foot points, so the reach can be measured along it. Heel values
        // can only raise the estimates made so far.
        const Point3 forward = Normalize(P(LTOE) - P(LHEL));
        body.footHeight = std::max(body.footHeight, 1.2f * (P(LANK).y - P(LHEL).y));
        reach = std::max(reach, std::abs(Dot(P(LANK) - P(LTOE), forward)));
    }
    body.footLength = 0.65f * reach;
    body.footHeight = std::max(body.footHeight, body.footLength / 2);
    return body;
}

// Those that the file tells.
void TakeMeasurements(const Measurements& measurements, BodyLengths& body) {
    // Values of zero or less count as not given and leave the estimate from the markers. The share
    // turns a full measure into what the field holds: a pelvis width of 30 becomes a half width of
    // 15.
    const auto take = [&](Measurement measurement, float share, std::initializer_list<float*> lengths) {
        const float measured = measurements[int(measurement)];
        for (float* length : lengths)
            if (measured > 0) *length = share * measured;
    };
    take(Measurement::Thigh, 1, {&body.thigh});
    take(Measurement::Calf, 1, {&body.calf});
    take(Measurement::FootHeight, 1, {&body.footHeight});
    take(Measurement::FootLength, 1, {&body.footLength});
    take(Measurement::UpperArm, 1, {&body.upperArm});
    take(Measurement::Forearm, 1, {&body.forearm});
    take(Measurement::Clavicle, 1, {&body.clavicle});
    take(Measurement::Head, 1, {&body.head});
    take(Measurement::Neck, 1, {&body.neck});
    take(Measurement::PelvisWidth, 0.5f, {&body.halfPelvis});
    take(Measurement::PelvisHeight, 1, {&body.pelvisDrop});
    // A given spine is split evenly: 60 becomes 20 for each link, unlike the uneven shares of the
    // estimate.
    take(Measurement::Spine, 1 / 3.0f, {&body.spine[0], &body.spine[1], &body.spine[2]});
}

}  // namespace

std::unique_ptr<SkeletonRecord> BuildCaptureFigure(const Capture& capture, bool scaledDisplay,
                                                   MarkerSolving& solving) {
    if (!capture.hasMarkerData) return BuildFigureFromJoints(capture, scaledDisplay);
    // Estimates come first and given measurements go over them. A given thigh is thus taken as it
    // is and not shortened by the drop.
    BodyLengths body = MeasureMarkers(capture);
    TakeMeasurements(capture.measurements, body);
    // Set after the measurements, so that marker solving uses the same drop as the figure.
    // Captures of joints leave it untouched.
    solving.reference.pelvisDrop = body.pelvisDrop;
    return BuildFigure(body, scaledDisplay);
}

}  // namespace kavel
