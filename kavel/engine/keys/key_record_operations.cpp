/*
 * Copies, resets, subtracts and adds the poses stored in key records. Differences and sums share
 * their code: an Operation holds the functions and the sign for one of the two, and the Combine
 * functions walk through a record with it. The two are made to undo each other: the difference of
 * a and b, given as second argument to the sum with b as the first, leads back to a. IK poses take
 * a way of their own for the bend plane, which is stored as a swivel angle and turned back into a
 * pole around the new axis. The sums and differences don't touch Euler angles, so those in the
 * output stay as they were.
 */
#include "kavel/engine/keys/key_record_operations.h"

#include <algorithm>
#include <iterator>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {
namespace {

// Three values make a link, and a remainder doesn't count: 7 values are 2 links. The clamp keeps a
// count out of range from leading past the arrays.
int LinksOf(const ChainKeyRecord& chain) {
    return std::clamp(chain.valueCount / 3, 0, kMaxChainLinks);
}

Point ResetPoint() {
    return Point();
}

// The direction of the bend plane: the part of the pole that stands on the limb's axis. Without one the pole.
Vec PoleAcrossAxis(const Vec& axis, const Vec& pole) {
    // With the axis (1, 0, 0) and the pole (1, 1, 0) the side is (0, 0, 1) and the result (0, 1,
    // 0): the part along the axis is gone. A pole along the axis gives a zero product, which the
    // test below catches.
    const Vec side = Unit(Cross(axis, pole));
    Vec out = Unit(Cross(side, axis));
    if (Dot(out, out) == 0) out = pole;
    return out;
}

// The angle from b's bend plane to a's about a's axis, in the sense of quaternions.
float SwivelBetween(const LimbKeyRecord& a, const LimbKeyRecord& b) {
    // Both bend planes are measured about a's axis, so b's pole is first squared to it. With the
    // axis along z, a's pole along x and b's along y, the cross product points along the axis and
    // the angle is a positive quarter turn; with the poles exchanged it is negative.
    const Vec axis = Unit(a.endPosition);
    const Vec across = PoleAcrossAxis(axis, b.pole);
    const float angle = float(AngleBetween(a.pole, across));
    const Vec side = Cross(a.pole, across);
    return Dot(axis, side) < 0 ? -angle : angle;
}

// The pole of a base whose bend plane is turned by the swivel. The end lies on the limb's axis.
Point TurnPole(const Vec& end, const Vec& basePole, float swivel) {
    const Vec axis = Unit(end);
    // The base pole belongs to the base's axis and has to be squared to the new one first;
    // otherwise it would sweep a cone and not turn in the plane across the limb.
    const Vec across = PoleAcrossAxis(axis, basePole);
    Point out = Unit(RotateVectorAboutAxis(across, axis, swivel));
    // A pole is a direction and not a place, hence 0.
    out.w = 0;
    return out;
}

using Combine = Vec (*)(const Vec& a, const Vec& b);
using CombineRotations = Rotation (*)(const Rotation& a, const Rotation& b);

// How two poses are combined: subtracted or added.
struct Operation {
    // The three members of an operation must agree, all subtracting or all adding. Plain numbers
    // go by the sign: 5 and 3 give 2 with -1 and 8 with 1.
    Combine vectors;
    CombineRotations rotations;
    float sign;

    float Numbers(float a, float b) const { return a + sign * b; }
};
constexpr Operation kDifference = {DiffKeyVector, DiffKeyRotation, -1};
constexpr Operation kSum = {AddKeyVector, AddKeyRotation, 1};

// Of a link's angles only the bend is combined, and not for the last link. The other angles in the
// output keep their values.
void CombineDigits(const Operation& op, const DigitRecord& a, const DigitRecord& b, DigitRecord& out) {
    constexpr int kBendAngle = 2;
    for (int l = 0; l < kMaxDigitLinks; ++l) {
        out.links[l].rotation = op.rotations(a.links[l].rotation, b.links[l].rotation);
        out.links[l].derivedRotation = op.rotations(a.links[l].derivedRotation, b.links[l].derivedRotation);
        if (l < kMaxDigitLinks - 1)
            out.links[l].angles[kBendAngle] =
                op.Numbers(a.links[l].angles[kBendAngle], b.links[l].angles[kBendAngle]);
    }
}

// The pose's own angles and its footstep rotation are left out, so the output must already hold
// what they should be.
void CombinePoses(const Operation& op, const HandFootPose& a, const HandFootPose& b, HandFootPose& out) {
    out.rotation = op.rotations(a.rotation, b.rotation);
    out.orientation = op.rotations(a.orientation, b.orientation);
    for (int d = 0; d < kMaxDigits; ++d) CombineDigits(op, a.digits[d], b.digits[d], out.digits[d]);
}

// What all forms of a limb share but the swivel's. The bend angle belongs to rotations alone.
void CombineLimbs(const Operation& op, const LimbKeyRecord& a, const LimbKeyRecord& b, int firstJoint,
                  LimbKeyRecord& out) {
    // Callers that start at joint 1 leave joint 0 of the output as it was. The upper rotation, the
    // pole and the swivel are up to the callers too.
    for (int j = firstJoint; j < 4; ++j) out.joint[j] = op.Numbers(a.joint[j], b.joint[j]);
    for (int c = 0; c < 2; ++c) out.clavicle[c] = op.Numbers(a.clavicle[c], b.clavicle[c]);
    out.endPosition = op.vectors(a.endPosition, b.endPosition);
    out.ikTarget = op.vectors(a.ikTarget, b.ikTarget);
    out.footstepPoint = op.vectors(a.footstepPoint, b.footstepPoint);
    out.keyedPosition = op.vectors(a.keyedPosition, b.keyedPosition);
    CombinePoses(op, a.pose, b.pose, out.pose);
}

void CombineChains(const Operation& op, const ChainKeyRecord& a, const ChainKeyRecord& b,
                   ChainKeyRecord& out) {
    // The number of links comes from a alone, and the output's value count isn't set: b and the
    // output should be laid out like a.
    for (int l = 0; l < LinksOf(a); ++l) out.rotations[l] = op.rotations(a.rotations[l], b.rotations[l]);
    out.base = op.vectors(a.base, b.base);
}

void CombineProps(const Operation& op, const PropKeyRecord& a, const PropKeyRecord& b, PropKeyRecord& out) {
    constexpr int kCombinedPoints = 6;
    // The spaces are taken from a and nothing is converted, so the numbers mean something only if
    // b is given in the same spaces.
    out.posSpace = a.posSpace;
    out.rotSpace = a.rotSpace;
    for (int i = 0; i < 4; ++i) out.rotations[i] = op.rotations(a.rotations[i], b.rotations[i]);
    for (int i = 0; i < kCombinedPoints; ++i) {
        out.points[i] = op.vectors(a.points[i], b.points[i]);
        // Set anew because subtracting or adding two points would otherwise leave w at 0 or 2.
        out.points[i].w = 1;
    }
}

}  // namespace

// Links

void AssignLimbKeyRecordLink(LimbKeyRecord& destination, const LimbKeyRecord& source, int link, bool isLeg,
                             bool hasHorseLink, bool keepBlend) {
    // Works in two steps: first the values of the one link, chosen by its role, then those that
    // belong to the limb as a whole, which are copied whichever link was named.
    switch (LinkRoleOfIndex(link, isLeg, hasHorseLink)) {
        case UpperLink:
            destination.upperRotation = source.upperRotation;
            destination.upperEuler = source.upperEuler;
            break;
        case LowerLink: std::copy_n(source.joint, 4, destination.joint); break;
        case EndLink:
            destination.pose.angles = source.pose.angles;
            destination.pose.rotation = source.pose.rotation;
            destination.pose.euler = source.pose.euler;
            destination.pose.footstepRotation = source.pose.footstepRotation;
            destination.pose.orientation = source.pose.orientation;
            break;
        case ClavicleLink: std::copy_n(source.clavicle, 2, destination.clavicle); break;
        case NoLink: {
            // The digits follow the other links: link 4 is digit 1 of a leg without a horse link,
            // but digit 0 of other limbs. An index past the last digit copies no digit.
            const int digit = link - (isLeg && !hasHorseLink ? 3 : 4);
            if (digit < kMaxDigits) destination.pose.digits[digit] = source.pose.digits[digit];
            break;
        }
        // Nothing is stored for these roles alone, yet the shared values below are still copied.
        case HorseLink:
        case NoLimb: break;
    }

    // These describe the limb as a whole, so storing a single digit replaces the end position and
    // the pole too.
    destination.footstepPhase = source.footstepPhase;
    destination.gait = source.gait;
    destination.endPosition = source.endPosition;
    destination.ikTarget = source.ikTarget;
    destination.footstepPoint = source.footstepPoint;
    destination.keyedPosition = source.keyedPosition;
    destination.pole = source.pole;
    // With keepBlend a source whose blend is near 0 doesn't switch off one that is set. The space,
    // swivel, ankle tension and pivots then stay along with it, as they go with the blend. A blend
    // of 1 survives a source of 0, but a source of 0.5 replaces it.
    if (keepBlend && !IsNearZero(destination.ikBlend) && IsNearZero(source.ikBlend)) return;

    destination.ikBlend = source.ikBlend;
    destination.ikSpace = source.ikSpace;
    destination.swivel = source.swivel;
    destination.ikAnkleTension = source.ikAnkleTension;
    CopyPivotChoice(source, destination);
    destination.ikJoinedPivot = source.ikJoinedPivot;
    destination.firstPivot = source.firstPivot;
    destination.secondPivot = source.secondPivot;
}

// The four values make up one choice; copying only some would mix the pivots of two poses.
void CopyPivotChoice(const LimbKeyRecord& from, LimbKeyRecord& to) {
    to.pivotLink = from.pivotLink;
    to.pivotDigit = from.pivotDigit;
    to.solePivot = from.solePivot;
    to.digitPivot = from.digitPivot;
}

void AssignChainKeyRecordLink(ChainKeyRecord& destination, const ChainKeyRecord& source, int link) {
    // Indices out of range are ignored, so callers may offer links that the chain doesn't have.
    if (link < 0 || link >= kMaxChainLinks) return;
    // The angles lie in one array, three to a link: link 2 has values 6 to 8.
    std::copy_n(source.eulers + 3 * link, 3, destination.eulers + 3 * link);
    destination.rotations[link] = source.rotations[link];
}

void AssignHeadKeyRecordLink(HeadKeyRecord& destination, const HeadKeyRecord& source, int link) {
    // The source's neck decides which index is the head. With 6 values in the neck, links 0 and 1
    // belong to it, 2 is the head and from 3 on nothing is copied.
    const int neckLinks = LinksOf(source.neck);
    if (link < neckLinks) return AssignChainKeyRecordLink(destination.neck, source.neck, link);
    if (link > neckLinks) return;
    destination.rotation = source.rotation;
    destination.euler = source.euler;
}

// Neutral poses

void ResetLimbKeyRecord(LimbKeyRecord& record, int digitCount) {
    // Resets the pose and not the settings: the pole, the IK blend and space and the pivots stay
    // as they are.
    std::fill(std::begin(record.joint), std::end(record.joint), 0.0f);
    record.endPosition = record.ikTarget = record.footstepPoint = record.keyedPosition = Point();
    record.swivel = 0;
    record.upperRotation = Rotation();
    record.upperEuler = EulerAngles();
    record.clavicle[0] = record.clavicle[1] = 0;
    record.pose.rotation = record.pose.orientation = Rotation();
    record.pose.euler = EulerAngles();
    // Digits from digitCount on keep their poses. The smaller of the two counts keeps the loop
    // within the array.
    for (int d = 0; d < std::min(digitCount, kMaxDigits); ++d) record.pose.digits[d] = DigitRecord();
}

void ResetChainKeyRecord(ChainKeyRecord& record) {
    // The value count is the chain's layout and survives the reset; values behind it aren't
    // touched.
    std::fill_n(record.eulers, std::clamp(record.valueCount, 0, 3 * kMaxChainLinks), 0.0f);
    std::fill_n(record.rotations, LinksOf(record), Rotation());
    record.base = ResetPoint();
}

void ResetHeadKeyRecord(HeadKeyRecord& record) {
    record.rotation = Rotation();
    record.euler = EulerAngles();
    ResetChainKeyRecord(record.neck);
}

// Sets the whole record to its defaults, unlike the resets that name single values.
void ResetPelvisKeyRecord(PelvisKeyRecord& record) {
    record = PelvisKeyRecord();
}

void ResetVerticalKeyRecord(VerticalKeyRecord& record) {
    record.comHeight = record.height = 0;
}

void ResetTurnKeyRecord(TurnKeyRecord& record) {
    record.rotation = Rotation();
    // The angles are written from the same neutral rotation, so that both forms of the turn agree.
    Store(Rotation(), record.eulers);
}

// The spaces stay, and of the points the first six are reset, as many as CombineProps combines.
void ResetPropKeyRecord(PropKeyRecord& record) {
    std::fill(std::begin(record.rotations), std::end(record.rotations), Rotation());
    std::fill_n(record.points, 6, Point());
}

// Differences and sums

Rotation DiffKeyRotation(const Rotation& a, const Rotation& b) {
    // The offset stands on the left of what it is added to: (a * Inverse(b)) * b gives a again.
    return a * Inverse(b);
}

// Here a is the pose and b the offset, which is why b comes first in the product. Rotations don't
// commute, so callers can't exchange the arguments.
Rotation AddKeyRotation(const Rotation& a, const Rotation& b) {
    return b * a;
}

Vec DiffKeyVector(const Vec& a, const Vec& b) {
    return a - b;
}

Vec AddKeyVector(const Vec& a, const Vec& b) {
    return a + b;
}

void DiffLimbKeyRecordRotations(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out) {
    CombineLimbs(kDifference, a, b, 0, out);
    out.upperRotation = DiffKeyRotation(a.upperRotation, b.upperRotation);
}

// Takes the pose as a and the offset as b. An elbow at 0.5 with an offset of -1 comes out at 0 and
// not at -0.5, so where this limit acts, the sum no longer gives back the exact pose.
void AddLimbKeyRecordRotations(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out) {
    CombineLimbs(kSum, a, b, 0, out);
    // An offset may come from where the elbow is bent more. Elsewhere it straightens, and doesn't turn over.
    out.joint[ElbowOrKnee] = std::clamp(out.joint[ElbowOrKnee], 0.0f, kPi);
    out.upperRotation = AddKeyRotation(a.upperRotation, b.upperRotation);
}

void DiffLimbKeyRecordIK(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out) {
    // Measured before the poses are combined: if the output is also one of the inputs,
    // CombineLimbs overwrites the end position that gives the axis.
    const float swivel = SwivelBetween(a, b);
    CombineLimbs(kDifference, a, b, 1, out);
    out.swivel = swivel;
}

void AddLimbKeyRecordIK(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out) {
    // Swivel and pole are set aside first for the case that the output is one of the inputs.
    const float swivel = b.swivel;
    const Point pole = a.pole;
    CombineLimbs(kSum, a, b, 1, out);
    // Must follow the sum, as the pole is squared to the axis of the new end position. Adding
    // poles as vectors wouldn't keep them at right angles to it.
    out.pole = TurnPole(out.endPosition, pole, swivel);
}

void DiffLimbKeyRecordSwivel(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out) {
    out.swivel = SwivelBetween(a, b);
    // The end position goes along whole and not as a difference, because it gives the axis that
    // the swivel was measured about.
    out.endPosition = a.endPosition;
}

void AddLimbKeyRecordSwivel(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out) {
    // The end stays where a has it, so only the bend plane turns.
    out.pole = TurnPole(a.endPosition, a.pole, b.swivel);
    out.endPosition = a.endPosition;
}

void DiffHandFootBlock(const HandFootPose& a, const HandFootPose& b, HandFootPose& out) {
    CombinePoses(kDifference, a, b, out);
}

void DiffChainKeyRecord(const ChainKeyRecord& a, const ChainKeyRecord& b, ChainKeyRecord& out) {
    CombineChains(kDifference, a, b, out);
}

void AddChainKeyRecord(const ChainKeyRecord& a, const ChainKeyRecord& b, ChainKeyRecord& out) {
    CombineChains(kSum, a, b, out);
}

// Treats the head like one more link after those of the neck. The number of neck links again comes
// from a.
void DiffHeadKeyRecord(const HeadKeyRecord& a, const HeadKeyRecord& b, HeadKeyRecord& out) {
    out.rotation = DiffKeyRotation(a.rotation, b.rotation);
    DiffChainKeyRecord(a.neck, b.neck, out.neck);
}

void AddHeadKeyRecord(const HeadKeyRecord& a, const HeadKeyRecord& b, HeadKeyRecord& out) {
    out.rotation = AddKeyRotation(a.rotation, b.rotation);
    AddChainKeyRecord(a.neck, b.neck, out.neck);
}

void DiffVerticalKeyRecord(const VerticalKeyRecord& a, const VerticalKeyRecord& b, VerticalKeyRecord& out) {
    // Both heights are plain numbers, so no Operation is needed; AddVerticalKeyRecord undoes this
    // up to rounding.
    out.comHeight = a.comHeight - b.comHeight;
    out.height = a.height - b.height;
}

void AddVerticalKeyRecord(const VerticalKeyRecord& a, const VerticalKeyRecord& b, VerticalKeyRecord& out) {
    out.comHeight = a.comHeight + b.comHeight;
    out.height = a.height + b.height;
}

void DiffPropKeyRecord(const PropKeyRecord& a, const PropKeyRecord& b, PropKeyRecord& out) {
    CombineProps(kDifference, a, b, out);
}

// The pose must be a and the offset b, since the rotations depend on the order and the result
// takes its spaces from a.
void AddPropKeyRecord(const PropKeyRecord& a, const PropKeyRecord& b, PropKeyRecord& out) {
    CombineProps(kSum, a, b, out);
}

}  // namespace kavel
