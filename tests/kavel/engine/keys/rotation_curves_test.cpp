/*
 * Compares RotationCurves, which takes many curves and computes them together, with
 * InterpolateTCBQuat for one curve and with a slow reference in double precision. RandomKeys makes
 * four keys and a shape, and Expected builds the reference from them through logarithms and
 * partial turns. The two fast ways must agree exactly, and the reference within a small tolerance.
 */
#include "kavel/engine/keys/rotation_curves.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <random>
#include <vector>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/values.h"

namespace kavel {
namespace {

// The same curves from the definition, in double: a spherical quadrangle between the keys and their controls.
using Quaternion = std::array<double, 4>;

Quaternion Product(const Quaternion& a, const Quaternion& b) {
    return {a[3] * b[0] + a[0] * b[3] + a[1] * b[2] - a[2] * b[1],
            a[3] * b[1] + a[1] * b[3] + a[2] * b[0] - a[0] * b[2],
            a[3] * b[2] + a[2] * b[3] + a[0] * b[1] - a[1] * b[0],
            a[3] * b[3] - a[0] * b[0] - a[1] * b[1] - a[2] * b[2]};
}

// The logarithm of the turn from a to b.
Quaternion Between(const Quaternion& a, const Quaternion& b) {
    // Negating the first three components inverts a unit quaternion, so this is the turn that
    // leads from a to b when multiplied on the right.
    const Quaternion turn = Product({-a[0], -a[1], -a[2], a[3]}, b);
    const double sine = std::hypot(turn[0], turn[1], turn[2]);
    // The vector gets half the angle of the turn as its length. Equal keys have no axis, and the
    // zero avoids dividing by a sine of 0.
    const double scale = sine > 0 ? std::atan2(sine, turn[3]) / sine : 0;
    return {turn[0] * scale, turn[1] * scale, turn[2] * scale, 0};
}

// A quaternion after a share of a turn.
Quaternion Turned(const Quaternion& a, const Quaternion& turn, double share = 1) {
    const double angle = share * std::hypot(turn[0], turn[1], turn[2]);
    // Reverses the logarithm. With no angle the scale is 0 and the cosine 1, so a comes back
    // unchanged.
    const double scale = angle != 0 ? share * std::sin(angle) / angle : 0;
    return Product(a, {turn[0] * scale, turn[1] * scale, turn[2] * scale, std::cos(angle)});
}

Quaternion Slerp(const Quaternion& a, const Quaternion& b, double t) {
    return Turned(a, Between(a, b), t);
}

Quaternion Mix(const Quaternion& a, double fromA, const Quaternion& b, double fromB) {
    return {a[0] * fromA + b[0] * fromB, a[1] * fromA + b[1] * fromB, a[2] * fromA + b[2] * fromB, 0};
}

Quaternion Expected(const SegmentShape& shape, const Quaternion (&q)[4]) {
    const Quaternion before = Between(q[0], q[1]), between = Between(q[1], q[2]), after = Between(q[2], q[3]);
    const Quaternion out = Mix(before, shape.leaving.before / 2, between, (shape.leaving.after - 1) / 2);
    const Quaternion in = Mix(between, (1 - shape.arriving.before) / 2, after, -shape.arriving.after / 2);
    // The weight 2u(1 - u) is 0 at both ends, so the curve passes through q[1] and q[2], and 0.5
    // in the middle, where the controls pull most.
    return Slerp(Slerp(q[1], q[2], shape.u), Slerp(Turned(q[1], out), Turned(q[2], in), shape.u),
                 2 * shape.u * (1 - shape.u));
}

struct Keys {
    Quaternion exact[4];
    Rotation rotations[4];
    SegmentShape shape;
};

// Keys that turn by up to an angle from one to the next, each about an axis of its own.
Keys RandomKeys(std::mt19937& random, double angle) {
    std::uniform_real_distribution<double> number(-1, 1);
    const auto factors = [&] {
        return TCBFactors{float(number(random)), float(number(random)), float(number(random)), 1.5f, 0.5f};
    };
    Keys keys = {{}, {}, {factors(), factors(), float(0.5 + 0.5 * number(random))}};
    Quaternion q = {0, 0, 0, 1};
    for (int i = 0; i < 4; ++i) {
        const Quaternion axis = {number(random), number(random), number(random), 0};
        // Scales the random axis to half the angle, because a quaternion holds half of its turn.
        q = Turned(q, axis, angle / 2 / std::hypot(axis[0], axis[1], axis[2]));
        for (int c = 0; c < 4; ++c) keys.rotations[i][c] = float(q[c]);
        // The exact keys are read back from the floats, so rounding the input doesn't count as an
        // error of the curve.
        for (int c = 0; c < 4; ++c) keys.exact[i][c] = keys.rotations[i][c];
        // Key 1 keeps its sign because the result takes its sign from there, and the components
        // are compared one by one. The exact keys aren't negated, so the curves must cope with
        // mixed signs themselves.
        if (i != 1 && number(random) < 0) keys.rotations[i] = -keys.rotations[i];  // the same rotation
    }
    return keys;
}

TEST(RotationCurves, ManyTogetherAreAsExactAsEachAlone) {
    std::mt19937 random(1);
    // From equal keys to turns just short of pi, beyond which the shorter way round would be the
    // other one.
    for (const double angle : {0.0, 0.001, 0.1, 1.0, 2.0, 3.0}) {
        std::vector<Keys> all;
        for (int i = 0; i < 23; ++i) all.push_back(RandomKeys(random, angle));
        // Sized before any curve is added and not resized afterwards, so the references passed to
        // Add stay valid until Finish. The results are read only after that.
        std::vector<Rotation> together(all.size());
        RotationCurves curves;
        for (size_t i = 0; i < all.size(); ++i) {
            const auto& q = all[i].rotations;
            curves.Add(all[i].shape, q[0], q[1], q[2], q[3], together[i]);
        }
        curves.Finish();
        for (size_t i = 0; i < all.size(); ++i) {
            SCOPED_TRACE(testing::Message() << "angle " << angle << ", curve " << i);
            Rotation alone;
            const auto& q = all[i].rotations;
            InterpolateTCBQuat(all[i].shape, q[0], q[1], q[2], q[3], alone);
            const Quaternion expected = Expected(all[i].shape, all[i].exact);
            const double length = std::hypot(std::hypot(alone.x, alone.y), std::hypot(alone.z, alone.w));
            // The length may be off by 1e-4, far more than the direction may, so it is divided out
            // before the comparison with the reference.
            EXPECT_NEAR(length, 1, 1e-4);
            for (int c = 0; c < 4; ++c) {
                EXPECT_EQ(alone[c], together[i][c]);
                EXPECT_NEAR(alone[c] / length, expected[c], 5e-6);
            }
        }
    }
}

}  // namespace
}  // namespace kavel
