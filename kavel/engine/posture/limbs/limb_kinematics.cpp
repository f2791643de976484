/*
 * Turns the angles of an arm or leg into joint positions and solves angles for a wanted end, in
 * limb space with the root at the origin. limb.current holds the pose and limb.joints the
 * positions, and the two must be kept in step. LimbForwardKinematics goes from bend and upper
 * rotation to joints, end and pole; SolveLimbIK goes from end and pole to angles, then runs it to
 * store the place really reached. With a horse link, that link's direction is settled first and
 * the other two links reach for its start.
 */
#include "kavel/engine/posture/limbs/limb_kinematics.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/frames.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/two_bone_ik.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/part_accessors.h"

namespace kavel {
namespace {

void SetJoint(LimbRecord& limb, int joint, const Vec& position) {
    limb.joints[joint] = position;
}

void ResetRoot(LimbRecord& limb) {
    limb.joints[0] = Vec();
}

// Unit vector from one joint to the next.
Vec LinkDirection(const LimbRecord& limb, int link) {
    return Unit(limb.joints[link + 1] - limb.joints[link]);
}

// The angle between two directions, as from the lower link to the horse link. It counts like the bend of the
// middle joint, against the right-handed sense about the pole.
float TurnAbout(const Vec& pole, const Vec& from, const Vec& to) {
    // Both terms scale alike with the lengths of from and to, so only the pole must be a unit
    // vector. With the pole on z, going from x to y gives -pi/2.
    return -float(std::atan2(Dot(Cross(from, to), pole), Dot(from, to)));
}

Vec HorseLinkDirection(const LimbKeyRecord& pose) {
    return AnglesToDirection(pose.joint[HorsePitch], pose.joint[HorseYaw]);
}

// The pole of a knee that bends ahead while the leg hangs down, swung with the leg.
Vec NaturalPole(const Vec& end) {
    // A leg hanging straight down along x thus has the pole (0, 0, 1).
    const Vec down = {1, 0, 0}, aside = {0, 0, 1};
    return RotateByArc(end, down, aside);
}

// Joint 2 is put at the requested end even if the links can't reach it; a later
// LimbForwardKinematics corrects that.
void SolveTwoLinks(LimbRecord& limb, const Vec& end) {
    LimbKeyRecord& pose = limb.current;
    Point middle;
    SolveTwoBoneIK(&pose.joint[ElbowOrKnee], limb.linkLength, end, pose.pole, middle, pose.upperRotation);
    ResetRoot(limb);
    SetJoint(limb, 1, middle);
    SetJoint(limb, 2, end);
}

// The cosine between horse link and end at which the horse link starts at a distance from the hip.
double HorseCosineFor(const LimbRecord& limb, double end, double start) {
    // Law of cosines in the triangle of hip, link start and end. An end 10 away, a horse link of 2
    // and a start at 9 give (100 + 4 - 81) / 40 = 0.575. A zero length gives 1 instead of a
    // division by zero.
    const double horse = limb.linkLength[2], product = 2 * end * horse;
    return product > 0 ? std::clamp((end * end + horse * horse - start * start) / product, -1.0, 1.0) : 1;
}

// That at which the knee is straight.
double FarthestHorseCosine(const LimbRecord& leg, double end) {
    return HorseCosineFor(leg, end, double(leg.linkLength[0]) + leg.linkLength[1]);
}

// In the bend plane, on the side of the end where the direction is.
void TurnHorseLink(const Point& end, const Vec& pole, double cosine, Vec& direction) {
    // Needs a unit pole perpendicular to the end, so that along and across are perpendicular unit
    // vectors and the result has length 1. The cosine must lie within -1 and 1 for the square
    // root.
    const Vec along = Unit(end), across = Cross(along, pole);
    const double side = Dot(direction, across) < 0 ? -1 : 1;
    const double sine = side * std::sqrt(1 - cosine * cosine);
    for (int i = 0; i < 3; ++i) direction[i] = float(cosine * along[i] + sine * across[i]);
}

// Turns the horse link in the bend plane, as little as will do, until the other two links can reach its
// start. A foot within the leg's reach thus gets to its place.
void BringHorseLinkWithinReach(const LimbRecord& limb, Vec& direction) {
    const double upper = limb.linkLength[0], lower = limb.linkLength[1];
    const Point& end = limb.current.endPosition;
    const double distance = Length(end);
    if (!(distance * limb.linkLength[2] > 0)) return;
    const double former = Dot(direction, end) / distance;
    // The lower limit is a straight knee, the upper one a folded knee. With links of 5, 4 and 2
    // and an end 10 away the range is 0.575 to 1: a cosine of 0.3 becomes 0.575, and 0.8 stays.
    const double cosine = std::clamp(former, FarthestHorseCosine(limb, distance),
                                     HorseCosineFor(limb, distance, upper - lower));
    if (cosine != former) TurnHorseLink(end, limb.current.pole, cosine, direction);
}

// The horse link keeps its direction, as far as bend plane and reach allow; the other two reach for its
// start.
void SolveHorseLinkLegIK(LimbRecord& limb) {
    LimbKeyRecord& pose = limb.current;
    if (limb.renewsHorseLink) ResetHorseDirection(limb);
    Point direction = AnglesToDirection(pose.joint[HorsePitch], pose.joint[HorseYaw]);
    // The pole is made perpendicular to the end before the link is made perpendicular to the pole;
    // TurnHorseLink relies on this pole.
    pose.pole = MakePerpendicular(pose.endPosition, pose.pole);
    direction = MakePerpendicular(pose.pole, direction);
    BringHorseLinkWithinReach(limb, direction);
    DirectionToAngles(&pose.joint[HorsePitch], &pose.joint[HorseYaw], direction);

    Vec ankle;
    for (int i = 0; i < 3; ++i) ankle[i] = pose.endPosition[i] - limb.linkLength[2] * direction[i];
    SolveTwoLinks(limb, ankle);
    // Reads the joints that SolveTwoLinks has just set.
    const Vec lowerLink = LinkDirection(limb, 1);
    pose.joint[HorseAnkle] = TurnAbout(pose.pole, lowerLink, direction);
    SetJoint(limb, 3, pose.endPosition);
}

void SolveJoints(LimbRecord& limb) {
    if (limb.hasExtraLink)
        SolveHorseLinkLegIK(limb);
    else
        SolveTwoLinks(limb, limb.current.endPosition);
}

void SetPole(LimbRecord& limb, float x, float y, float z) {
    limb.current.pole = {x, y, z, 0};
}

// Turns the upper link about z before its own rotation.
void TiltUpperLink(LimbRecord& limb, float angleAboutZ) {
    const EulerAngles angles = {0, 0, angleAboutZ};
    limb.current.upperRotation = QuatRotateByEuler(limb.current.upperRotation, angles);
}

int LinkCount(const LimbRecord& limb) {
    return limb.hasExtraLink ? 3 : 2;
}

void ScaleLink(LimbLinkRecord& link, float length) {
    link.length = length;
    link.box = AffineScale(length, link.width, link.depth);
}

void BlendAngles(float t, bool bothAngles, const LimbKeyRecord& a, const LimbKeyRecord& b,
                 LimbKeyRecord& out) {
    // End and pole aren't blended. BlendLimbKeys gets them from LimbForwardKinematics, so the
    // links keep their lengths.
    for (int i = 0; i < (bothAngles ? 2 : 1); ++i) out.joint[i] = a.joint[i] + (b.joint[i] - a.joint[i]) * t;
    out.upperRotation = SlerpAligned(a.upperRotation, b.upperRotation, t);
}

}  // namespace

void LimbForwardKinematics(LimbRecord& limb) {
    LimbKeyRecord& pose = limb.current;
    Point middle;
    TwoBoneForward(pose.joint[ElbowOrKnee], limb.linkLength, pose.endPosition, pose.pole, middle,
                   pose.upperRotation);
    ResetRoot(limb);
    SetJoint(limb, 1, middle);
    SetJoint(limb, 2, pose.endPosition);
    if (!limb.hasExtraLink) return;

    Vec direction = RotateVectorAboutAxis(LinkDirection(limb, 1), pose.pole, pose.joint[HorseAnkle]);
    DirectionToAngles(&pose.joint[HorsePitch], &pose.joint[HorseYaw], direction);
    // Until here endPosition was the start of the horse link.
    for (int i = 0; i < 3; ++i) pose.endPosition[i] += limb.linkLength[2] * direction[i];
    SetJoint(limb, 3, pose.endPosition);
}

// Solves the leg as if its first two links went all the way to the end, then turns the lower
// link's direction by kHorseAngle. The solver writes to local copies, so only pitch and yaw of the
// pose change.
void ResetHorseDirection(LimbRecord& limb) {
    LimbKeyRecord& pose = limb.current;
    float bend;
    Vec pole = {pose.pole.x, pose.pole.y, pose.pole.z};
    Point middle;
    Rotation upper;
    SolveTwoBoneIK(&bend, limb.linkLength, pose.endPosition, pole, middle, upper);
    Vec direction = MakePerpendicular(pole, pose.endPosition - middle);
    direction = RotateVectorAboutAxis(direction, pole, kHorseAngle);
    // Nearly stretched the knee straightens along with it, rather than all at once before.
    constexpr double kShare = 0.5;
    const double distance = Length(pose.endPosition);
    if (distance > double(limb.linkLength[0]) + limb.linkLength[1]) {
        // Halfway from the farthest cosine to 1. With links of 5, 4 and 2 and a distance of 10
        // this is 1 - 0.5 * 0.425 = 0.7875, and a link with a smaller cosine is turned to it.
        const double farthest = 1 - kShare * (1 - FarthestHorseCosine(limb, distance));
        if (Dot(direction, pose.endPosition) / distance < farthest)
            TurnHorseLink(pose.endPosition, pole, farthest, direction);
    }
    DirectionToAngles(&pose.joint[HorsePitch], &pose.joint[HorseYaw], direction);
}

// Measures how far pole and horse link stand from their natural places. The reference for the
// horse link is the leg solved with the same knee turn and no horse turn. That overwrites the
// pose, so it is copied first and put back, and the joints are renewed from it.
LegTurns GetLegTurns(LimbRecord& leg) {
    const LimbKeyRecord pose = leg.current;
    LegTurns turns;
    // The axis is made a unit vector because its length would scale only the sine in TurnAbout.
    turns.knee = TurnAbout(Unit(pose.endPosition), NaturalPole(pose.endPosition), pose.pole);
    if (leg.hasExtraLink) {
        SolveLegIK(leg, {turns.knee, 0});
        turns.horse = TurnAbout(pose.pole, HorseLinkDirection(leg.current), HorseLinkDirection(pose));
        leg.current = pose;
        LimbForwardKinematics(leg);
    }
    return turns;
}

// The reverse of GetLegTurns for the present end position. The horse turn is applied after a full
// solve because GetLegTurns measures it from that same solved place, so the two must change
// together.
void SolveLegIK(LimbRecord& leg, const LegTurns& turns) {
    LimbKeyRecord& pose = leg.current;
    pose.pole = RotateVectorAboutAxis(NaturalPole(pose.endPosition), pose.endPosition, turns.knee);
    if (leg.hasExtraLink) ResetHorseDirection(leg);
    SolveLimbIK(leg);
    if (!leg.hasExtraLink || turns.horse == 0) return;
    // From where the leg could take it, as it was measured.
    const Vec direction = RotateVectorAboutAxis(HorseLinkDirection(pose), pose.pole, turns.horse);
    DirectionToAngles(&pose.joint[HorsePitch], &pose.joint[HorseYaw], direction);
    // SolveLimbIK would set rememberedTarget again, this time to the end reached instead of the
    // one asked for.
    SolveJoints(leg);
    LimbForwardKinematics(leg);
}

void MoveLegEnd(LimbRecord& leg, const Point& end) {
    LimbKeyRecord& pose = leg.current;
    const Point former = pose.endPosition;
    const double from = Length(former), to = Length(end);
    pose.endPosition = end;
    if (leg.hasExtraLink && from > 0 && to > 0) {
        Vec direction = HorseLinkDirection(pose);
        double turn = std::clamp(1 - Dot(direction, former) / from, 0.0, 2.0);
        const double farthest = 1 - FarthestHorseCosine(leg, from);
        // The turn is 1 minus the cosine between link and end. Moving out, it shrinks with the
        // room left before full stretch: with links of 5, 4 and 2, going from 10 to 10.5 takes the
        // room from 0.425 to 0.208, so a turn of 0.2 becomes 0.098. Moving in keeps it.
        if (to > from && farthest > 0) turn *= (1 - FarthestHorseCosine(leg, to)) / farthest;
        // Swings the link along with the end, so that TurnHorseLink finds it on its former side.
        direction = RotateByArc(end, former, direction);
        pose.pole = MakePerpendicular(end, pose.pole);
        TurnHorseLink(end, pose.pole, 1 - turn, direction);
        DirectionToAngles(&pose.joint[HorsePitch], &pose.joint[HorseYaw], direction);
    }
    SolveLimbIK(leg);
}

void SolveLimbIK(LimbRecord& limb) {
    // Saved first, because LimbForwardKinematics replaces endPosition with the place reached.
    limb.rememberedTarget = limb.current.endPosition;
    SolveJoints(limb);
    LimbForwardKinematics(limb);
}

// The swivel is added to the pole the limb has, so repeated calls add up. No forward kinematics
// follow, and endPosition stays as requested.
void SolveLimbIKSwivel(LimbRecord& limb, float swivel) {
    LimbKeyRecord& pose = limb.current;
    pose.pole = MakePerpendicular(pose.endPosition, pose.pole);
    pose.pole = RotateVectorAboutAxis(pose.pole, pose.endPosition, swivel);
    SolveJoints(limb);
}

// Here the swivel counts from the z axis, whatever pole the limb had, so the same value gives the
// same pole again.
void SolveLimbIKFromUpPole(LimbRecord& limb, float swivel) {
    SetPole(limb, 0, 0, 1);
    limb.current.pole = MakePerpendicular(limb.current.endPosition, limb.current.pole);
    limb.current.pole = RotateVectorAboutAxis(limb.current.pole, limb.current.endPosition, swivel);
    SolveTwoLinks(limb, limb.current.endPosition);
}

void SetLimbBendAngle(LimbRecord& limb, float bend) {
    // Keeps the direction of the end and changes its distance. With links of 3 and 4 a bend of pi
    // puts it 7 away, one of pi/2 puts it 5 away.
    Point& end = limb.current.endPosition;
    end = Unit(end);
    end *= float(TwoBoneReach(bend, limb.linkLength));
    SolveLimbIK(limb);
}

// The matrix is in limb space with its x axis along the link; for the first two links its z axis
// is the pole. Other link numbers change nothing.
void SetLimbLinkFromMatrix(LimbRecord& limb, const Matrix& linkMatrix, int link) {
    if (link < 0 || link > 2) return;
    LimbKeyRecord& pose = limb.current;
    const Point& xAxis = linkMatrix.x;
    const Point& zAxis = linkMatrix.z;
    const Point& start = linkMatrix.origin;
    Vec end;
    for (int i = 0; i < 3; ++i) end[i] = start[i] + limb.linkLength[link] * xAxis[i];
    SetJoint(limb, link, start);
    SetJoint(limb, link + 1, end);

    Vec upper, lower;
    if (link == 0) {
        pose.pole = Vec(zAxis);
        pose.upperRotation = QuatFromFrameAxes(xAxis, pose.pole);
        LimbForwardKinematics(limb);
    } else if (link == 1) {
        pose.pole = Vec(zAxis);
        upper = LinkDirection(limb, 0);
        pose.upperRotation = QuatFromFrameAxes(upper, pose.pole);
        // Has to run before joint 2 is placed, since it still uses the old bend and would
        // overwrite that joint.
        LimbForwardKinematics(limb);
        for (int i = 0; i < 3; ++i) limb.joints[2][i] = limb.joints[1][i] + limb.linkLength[1] * xAxis[i];
        upper = LinkDirection(limb, 0);
        lower = LinkDirection(limb, 1);
        // The bend is the inner angle at the middle joint, so the upper link is reversed: a
        // straight limb measures pi.
        upper *= -1;
        pose.joint[ElbowOrKnee] = float(AngleBetween(lower, upper));
    } else {
        lower = LinkDirection(limb, 1);
        const Vec horseLink = LinkDirection(limb, 2);
        pose.joint[HorseAnkle] = TurnAbout(pose.pole, lower, horseLink);
    }
}

void ComputeLimbBendFromJoints(LimbRecord& limb) {
    Vec upper = LinkDirection(limb, 0);
    const Vec lower = LinkDirection(limb, 1);
    const Vec normal = Cross(upper, lower);
    // The length is the sine of the angle between the links. Near zero they define no plane, so
    // the former pole stays.
    if (Length(normal) > 0.0001) limb.current.pole = Unit(normal);
    upper *= -1;
    limb.current.joint[ElbowOrKnee] = float(AngleBetween(lower, upper));
}

void MeasureLimbFromJoints(LimbRecord& limb) {
    for (int i = 0; i < 2; ++i) {
        limb.linkLength[i] = float(Distance(limb.joints[i], limb.joints[i + 1]));
        ScaleLink(limb.links[i], limb.linkLength[i]);
    }
    ComputeLimbBendFromJoints(limb);
}

void BuildLimbLinkMatrix(LimbRecord& limb, int link) {
    const auto load = [](const Vec& v, float w) { return Frame::Column{v.x, v.y, v.z, w}; };
    const Frame::Column start = load(limb.joints[link], 1), end = load(limb.joints[link + 1], 1);
    // The w of 1 cancels in end - start, which leaves a direction. An x of (1, 0, 0) and a z of
    // (0, 0, 1) give (0, -1, 0) for y.
    const Frame::Column x = Unit(end - start), z = Unit(load(limb.current.pole, 0));
    // A mirror image: the base of the limb's matrices is one too.
    StoreFrame({x, Unit(Cross(x, z)), z, start}, limb.links[link].local);
}

void InitLimbPose(LimbRecord& limb, float rootX, float rootZ) {
    // The bend is 0.2 short of pi and the tilt half that size.
    constexpr float kNearlyStraight = 2.9415927f, kTilt = -0.1f, kFootRoom = 5;
    LimbKeyRecord& pose = limb.current;
    pose.joint[ElbowOrKnee] = kNearlyStraight;
    pose.joint[HorseAnkle] = kHorseAngle;
    pose.upperRotation = Rotation();
    TiltUpperLink(limb, kTilt);
    SetPole(limb, 0, 0, 1);
    pose.endPosition = Point();

    Matrix& base = limb.baseInBody;
    base = HandKindMatrix(limb);
    base.origin.x = rootX;
    base.origin.y = limb.totalLength - kFootRoom + limb.heightOffset;
    base.origin.z = rootZ;
    // Comes before the loop because BuildLimbLinkMatrix reads the joints and the pole.
    LimbForwardKinematics(limb);
    for (int i = 0; i < LinkCount(limb); ++i) {
        LimbLinkRecord& link = limb.links[i];
        ScaleLink(link, limb.linkLength[i]);
        link.volume = link.length * link.width * link.depth;
        BuildLimbLinkMatrix(limb, i);
    }
}

// The bend is 1 short of pi and the tilt half that size. Link matrices aren't rebuilt here.
void SetDefaultLegPose(LimbRecord& leg) {
    constexpr float kBent = 2.1415927f, kTilt = -0.5f;
    leg.current.joint[ElbowOrKnee] = kBent;
    leg.current.joint[HorseAnkle] = kHorseAngle;
    SetPole(leg, 0, 0, 1);
    leg.current.upperRotation = Rotation();
    TiltUpperLink(leg, kTilt);
    LimbForwardKinematics(leg);
}

float GetStraightLength(const LimbRecord& limb) {
    return std::accumulate(limb.linkLength, limb.linkLength + LinkCount(limb), 0.0f);
}

Point GetLimbEndPosition(const LimbRecord& limb) {
    // Taken from the joints, so these and baseWorld must be up to date.
    const Vec& end = limb.joints[LinkCount(limb)];
    Point out = AffineTransformPoint(end, limb.baseWorld);
    out.w = 1;
    return out;
}

void BlendLimbKeys(LimbRecord& limb, int from, int to, float t) {
    const auto& keys = limb.keys.records;
    BlendAngles(t, limb.hasExtraLink, keys[from], keys[to], limb.current);
    LimbForwardKinematics(limb);
}

// Other fields of out stay as they were, and no joints or end position are computed.
void BlendLimbKeyRecords(float t, bool bothAngles, const LimbKeyRecord& a, const LimbKeyRecord& b,
                         LimbKeyRecord& out) {
    BlendAngles(t, bothAngles, a, b, out);
    out.pose.rotation = SlerpAligned(a.pose.rotation, b.pose.rotation, t);
}

// Sets the state that can't be blended, from the key at or before the time. Records and track keys
// must run in parallel, as one index serves both.
void UpdateLimbKeyStateAtTime(const SkeletonRecord& record, LimbRecord& limb, int time) {
    if (limb.keys.records.empty()) return;
    const int part = GetLimbPartId(record, limb);
    const int key = FindLimbKeyAtOrBeforeTime(record, part, time);
    const LimbKeyRecord& pose = limb.keys.records[key];
    const LimbKeyRecord& next = limb.keys.records[GetNextLimbKeyIndex(record, part, key)];
    const int keyTime = limb.keys.track->keys[key].time;
    limb.current.footstepPhase =
        IsFreeFormAtTime(record, time) ? InAir : FootstepStateAtTime(pose.footstepPhase, keyTime, time);
    limb.current.gait = pose.gait;
    // A key's own space counts at its exact time. Past it, object space needs both neighbours: if
    // the next key isn't in object space, the value drops to 0 right after this one.
    if (time == keyTime)
        limb.current.ikSpace = pose.ikSpace;
    else
        limb.current.ikSpace =
            pose.ikSpace == kObjectSpace && next.ikSpace == kObjectSpace ? kObjectSpace : 0;
}

}  // namespace kavel
