/*
 * Bends a limb of two links so that its end reaches a target, and finds joint and tip again from a
 * given bend. Positions in the solver and in TwoBoneForward are relative to the root. Both share
 * one frame: x runs along the upper link and z is the normal of the plane in which the limb bends,
 * so the rotation and bend from SolveTwoBoneIK can be handed to TwoBoneForward.
 * SolveMiddleJointOnSide works on points instead and only moves the joint to new distances.
 */
#include "kavel/engine/math/two_bone_ik.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {
namespace {

// Solutions are exact to the last digits of the floats that hold them, so the work is done in double.
using Vector = std::array<double, 3>;

Vector Load(const float v[3]) {
    return {v[0], v[1], v[2]};
}

void Store(const Vector& v, float out[3]) {
    for (int i = 0; i < 3; ++i) out[i] = float(v[i]);
}

double Dot(const Vector& a, const Vector& b) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
double Length(const Vector& v) {
    return std::sqrt(Dot(v, v));
}
Vector Combine(double a, const Vector& v, double b, const Vector& w) {
    return {a * v[0] + b * w[0], a * v[1] + b * w[1], a * v[2] + b * w[2]};
}
Vector Cross(const Vector& a, const Vector& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

// A zero vector stays as it is.
Vector Normalized(const Vector& v) {
    const double length = Length(v);
    return length > 0 ? Vector{v[0] / length, v[1] / length, v[2] / length} : v;
}

// Crosses the axis with the coordinate axis it is farthest from, so the product cannot come near
// zero. On a tie the lower index wins: (0, 0, 1) is crossed with x and gives (0, 1, 0).
Vector AnyPerpendicular(const Vector& unitAxis) {
    int smallest = 0;
    for (int i = 1; i < 3; ++i)
        if (std::abs(unitAxis[i]) < std::abs(unitAxis[smallest])) smallest = i;
    Vector other = {0, 0, 0};
    other[smallest] = 1;
    return Normalized(Cross(unitAxis, other));
}

// Takes away the part of v along the axis. v is made a unit vector first, so the limit judges its
// direction and not its length; a v that is zero or nearly parallel to the axis gives way to
// AnyPerpendicular.
Vector Perpendicular(const Vector& unitAxis, const Vector& v) {
    constexpr double kNoDirection = 1e-6;
    const Vector unit = Normalized(v);
    const Vector rest = Combine(1, unit, -Dot(unit, unitAxis), unitAxis);
    return Length(rest) > kNoDirection ? Normalized(rest) : AnyPerpendicular(unitAxis);
}

// The angle between the sides a and b of a triangle whose third side is c. Impossible triangles count as
// flat; where a or b has no length, the angle is the one given.
double TriangleAngle(double a, double b, double c, double withoutSide) {
    const double product = 2 * a * b;
    // The law of cosines: sides 3 and 4 with 5 opposite give the arc cosine of 0, a right angle.
    return product > 0 ? ClampedAcos((a * a + b * b - c * c) / product) : withoutSide;
}

// Turns the pole's frame into the direction in which a target at the root is taken to lie.
Vector LevelPerpendicular(const Vector& pole) {
    const double length = std::hypot(pole[0], pole[2]);
    return length > 0 ? Vector{pole[2] / length, 0, -pole[0] / length} : Vector{1, 0, 0};
}

// (root - joint) x (end - joint) points along the normal.
bool IsBendOnSide(const Vector& root, const Vector& joint, const Vector& end, const Vector& normal) {
    return Dot(Cross(Combine(1, root, -1, joint), Combine(1, end, -1, joint)), normal) > 0;
}

}  // namespace

// The bend is the inner angle at the middle joint, pi when straight. The pole goes in as a wish
// and comes out as the unit normal that was used. Lengths 3 and 4 with the target (5, 0, 0) and
// the pole (0, 0, 1) give a bend of 90 degrees and the middle joint (1.8, -2.4, 0).
void SolveTwoBoneIK(float* bend, const float lengths[2], const float target[3], float pole[3],
                    float middle[4], float upperRotation[4]) {
    const double upper = lengths[0], lower = lengths[1], both = upper + lower;
    Vector direction = Load(target), normal = Load(pole);
    double distance = Length(direction);
    if (distance > 0) {
        direction = Normalized(direction);
        normal = Perpendicular(direction, normal);
        // Never quite straight: the bend keeps its side. The margin of a tiny limb shrinks with it.
        distance = std::min(distance, both - std::min(1.5e-5, 1e-5 * both));
    } else {
        normal = Length(normal) > 0 ? Normalized(normal) : Vector{0, 0, 1};
        direction = LevelPerpendicular(normal);
        // A target at the root gives no distance to solve for, so one is assumed: 0.425 for a
        // total length of 1. Below a total of 0.3 the quarter is larger and keeps the distance
        // above 0.
        distance = std::max((both - 0.15) / 2, both / 4);
    }
    *bend = float(TriangleAngle(upper, lower, distance, kPi));
    // The angle at the root between the upper link and the line to the target.
    const double turn = TriangleAngle(upper, distance, lower, 0);
    const Vector upperLink = Combine(std::cos(turn), direction, -std::sin(turn), Cross(normal, direction));
    Store(normal, pole);
    for (int i = 0; i < 3; ++i) middle[i] = float(upper * upperLink[i]);
    middle[3] = 1;
    float unitLink[3];
    Store(upperLink, unitLink);
    QuatFromFrameAxes(unitLink, pole, upperRotation);
}

// The pole comes back already turned, so passing the same array again adds the swivel once more.
void SolveTwoBoneIKSwivel(float* bend, const float lengths[2], const float target[3], float pole[3],
                          float middle[4], float swivel, float upperRotation[4]) {
    RotateVectorAboutAxis(pole, target, swivel, pole);
    SolveTwoBoneIK(bend, lengths, target, pole, middle, upperRotation);
}

void TwoBoneForward(float bend, const float lengths[2], float end[4], float pole[3], float middle[4],
                    const float upperRotation[4]) {
    float frame[16];
    QuatToMatrixAndZAxis(upperRotation, pole, frame);
    // A straight limb has bend pi and does not turn at the joint. With lengths 3 and 4 and a right
    // angle, the tip is at (3, 4, 0) in the frame.
    const float turn = kPi - bend;
    const float joint[3] = {lengths[0], 0, 0};
    const float tip[3] = {lengths[0] + lengths[1] * std::cos(turn), lengths[1] * std::sin(turn), 0};
    AffineTransformPoint(joint, frame, middle);
    AffineTransformPoint(tip, frame, end);
    middle[3] = end[3] = 1;
}

double TwoBoneReach(float bend, const float lengths[2]) {
    const double upper = lengths[0], lower = lengths[1];
    // Rounding may leave a tiny negative number when links of equal length are folded together,
    // hence the 0.
    return std::sqrt(
        std::max(0.0, upper * upper + lower * lower - 2 * upper * lower * std::cos(double(bend))));
}

// Without an axis there is nothing to be perpendicular to, and v only gets unit length.
void MakePerpendicular(const float axis[3], float v[3]) {
    const Vector direction = Normalized(Load(axis));
    Store(Length(direction) > 0 ? Perpendicular(direction, Load(v)) : Normalized(Load(v)), v);
}

// z keeps its direction and x yields: it is squared against z before the third axis is made from
// both. The axes are the rows of the matrix, which is why QuatToMatrixAndZAxis reads z at m + 8.
void QuatFromFrameAxes(const float x[3], const float z[3], float q[4]) {
    const Vector third = Normalized(Load(z));
    const Vector first = Perpendicular(third, Load(x));
    const Vector second = Cross(third, first);
    float m[16];
    MatrixIdentity(m);
    Store(first, m);
    Store(second, m + 4);
    Store(third, m + 8);
    MatrixToQuat(m, q);
}

void QuatToMatrixAndZAxis(const float q[4], float zAxis[3], float m[16]) {
    MatrixIdentity(m);
    QuatToMatrix(q, m);
    VecCopy(m + 8, zAxis);
}

// Turns v by the shortest turn that takes "from" to "to" and gives the result unit length. The
// part of v along the axis stays; only the part across it turns.
void RotateByArc(const float to[3], const float from[3], const float v[3], float out[3]) {
    const Vector start = Normalized(Load(from)), goal = Normalized(Load(to)), vector = Load(v);
    const double cosine = Dot(start, goal);
    Vector axis = Cross(start, goal);
    const double sine = Length(axis);
    // Parallel directions have no axis of their own. Any perpendicular will do: with cosine 1
    // nothing moves, with cosine -1 it is a half turn.
    axis = sine > 1e-9 ? Normalized(axis) : AnyPerpendicular(start);
    const Vector along = Combine(Dot(axis, vector), axis, 0, axis);
    const Vector across = Combine(1, vector, -1, along);
    const Vector turned = Combine(cosine, across, sine, Cross(axis, across));
    Store(Normalized(Combine(1, along, 1, turned)), out);
}

// Keeps the joint on the side where it was. When it returns false, out has not been written.
bool SolveMiddleJointOnSide(const float root[3], const float formerJoint[3], float out[3],
                            const float normal[3], const float end[3], float rootDistance,
                            float endDistance) {
    constexpr double kStraight = -0.9999;
    const Vector start = Load(root), joint = Load(formerJoint), goal = Load(end), side = Load(normal);
    const Vector toRoot = Normalized(Combine(1, start, -1, joint));
    const Vector toEnd = Normalized(Combine(1, goal, -1, joint));
    if (Dot(toRoot, toEnd) < kStraight) {
        // Within about 0.8 degrees of straight the side cannot be told. The joint then goes back
        // from the end along the old lower link, and rootDistance is not used.
        Store(Combine(1, goal, -endDistance, toEnd), out);
        return true;
    }

    // Two circles in the plane of the limb, which meet on the line at "along" from the root.
    const Vector between = Combine(1, goal, -1, start);
    const double distance = Length(between);
    if (!(distance > 0)) return false;
    const Vector axis = Normalized(between);
    const Vector bent = Cross(toRoot, toEnd);
    // The present bend decides the plane; the given normal serves only when the limb is folded
    // flat.
    const Vector plane = Perpendicular(axis, Length(bent) > 1e-6 ? bent : side);
    const double r0 = rootDistance, r1 = endDistance;
    // Distances 3 and 4 with 5 between root and end give 1.8 along the line, and 2.4 to either
    // side of it.
    const double along = (r0 * r0 - r1 * r1 + distance * distance) / (2 * distance);
    const double squared = r0 * r0 - along * along;
    // The circles do not meet: the ends are too far apart, or one circle lies inside the other.
    if (squared < 0) return false;
    const Vector foot = Combine(1, start, along, axis), up = Cross(plane, axis);
    const Vector first = Combine(1, foot, std::sqrt(squared), up);
    const Vector second = Combine(1, foot, -std::sqrt(squared), up);
    Store(IsBendOnSide(start, first, goal, side) == IsBendOnSide(start, joint, goal, side) ? first : second,
          out);
    return true;
}

}  // namespace kavel
