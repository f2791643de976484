/*
 * Makes frames of unit axes from rough ones, and works out points, angles and measures of a
 * recorded body from the positions of its joints. The functions share no state and change none of
 * the caller's values.
 */
#include "kavel/mocap/capture_geometry.h"

#include <algorithm>

#include "kavel/engine/math/scalars.h"
#include "kavel/mocap/solved_frame.h"

namespace kavel {

// The arguments are copies that the lambdas overwrite, and the second step needs the result of the
// first. With XThenY, x = (1,0,0) and z = (0.5,0,1) give y = (0,1,0), then z = (0,0,1); the y
// passed in is not used. The steering axis must not be parallel to the kept one, or the product is
// zero. All only normalizes.
Matrix3 BuildFrameFromAxes(Point3 x, Point3 y, Point3 z, KeptAxis kept) {
    const auto makeX = [&] { x = CrossProd(y, z); };
    const auto makeY = [&] { y = CrossProd(z, x); };
    const auto makeZ = [&] { z = CrossProd(x, y); };
    switch (kept) {
        case KeptAxis::XThenY: makeY(), makeZ(); break;
        case KeptAxis::XThenZ: makeZ(), makeY(); break;
        case KeptAxis::YThenZ: makeZ(), makeX(); break;
        case KeptAxis::YThenX: makeX(), makeZ(); break;
        case KeptAxis::ZThenY: makeY(), makeX(); break;
        case KeptAxis::ZThenX: makeX(), makeY(); break;
        case KeptAxis::All: break;
    }
    return Matrix3(Normalize(x), Normalize(y), Normalize(z), {});
}

Point3 SolveHeelPoint(const Point3& knee, const Point3& ankle, const Point3& toe, int side) {
    const float length = Length(ankle - toe);
    // Prolongs the shin beyond the ankle: with 16 from ankle to toe, the point lies 6 further on.
    const Point3 below = ankle - 0.375f * length * Normalize(knee - ankle);
    const Point3 back = Normalize(CrossProd(below - knee, below - toe));
    return below + (side ? 1 : -1) * length / 3 * back;
}

Point3 SolveFifthMetatarsalPoint(const Point3& knee, const Point3& heel, const Point3& ankle,
                                 const Point3& toe, int side) {
    // Perpendicular to shin and foot, so it points sideways, the same way for both feet; the sign
    // below tells them apart.
    const Point3 outward = Normalize(CrossProd(ankle - knee, heel - toe));
    const float half = Length(ankle - toe) / 3;
    return (toe + heel) / 2 + (side ? -1 : 1) * half * outward;
}

float SolveToeAngle(const Point3& toe, const Point3& innerBall, const Point3& outerBall, const Point3& heel,
                    bool useMiddle) {
    const Point3 ball = useMiddle ? (innerBall + outerBall) / 2 : outerBall;
    // Both directions run forward, so a straight foot gives 1 and the angle 0, in radians. Bending
    // up or down gives the same angle.
    return float(ClampedAcos(Dot(Normalize(toe - ball), Normalize(ball - heel))));
}

float PelvisFrameScale(const SolvedFrame& frame) {
    constexpr float kUpright = 0.98f, kRange = 0.05f;
    const Point3 knees = (frame.legs[0].knee + frame.legs[1].knee) / 2;
    // The height part of a unit vector: 0.98 or more gives 0, 0.955 gives 0.5, and 0.93 or less
    // gives 1.
    const float up = Normalize(frame.centreOfMass - knees).y;
    return std::clamp((kUpright - up) / kRange, 0.0f, 1.0f);
}

float PointLineDistance(const Point3& point, const Point3& b, const Point3& a) {
    const Point3 along = b - a;
    const float squared = Dot(along, along);
    // Two equal points give no direction to divide by. Otherwise the line is endless, not cut off
    // at a and b.
    if (squared == 0) return 0;
    return Length(point - (a + Dot(point - a, along) / squared * along));
}

}  // namespace kavel
