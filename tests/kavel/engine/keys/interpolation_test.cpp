/*
 * Pins down the mathematics between keys: easing, angles, cubic roots, TCB and Bezier curves, and
 * the way from rotations to Euler angles and back. The curve tests build a track of four keys,
 * change single keys in it and sample the stretch between the middle two at some fraction. The
 * same track is edited again and again within a test, so each expectation depends on the edits
 * before it. The Euler tests feed each result into the next call, because the conversion picks the
 * angles nearest to those it is given.
 */
#include "kavel/engine/keys/interpolation.h"

#include <gtest/gtest.h>

#include <limits>
#include <span>

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/values.h"
#include "kavel/engine/math/vectors.h"
#include "platform/host/base/euler.h"
#include "platform/host/base/matrix3.h"

namespace kavel {
namespace {

// Four keys with neutral values and one link.
KeyTrack TrackWithKeysAt(std::array<int, 4> times) {
    KeyTrack track;
    track.Init(1, false, false, 1, 0, 0);
    track.SetTangentMode(1, false);
    for (int i = 0; i < 4; ++i) track.InsertKey(i, times[i]);
    return track;
}

// The stretch runs from key 1 to key 2, so 0 gives the value of key 1 and 1 that of key 2. Keys 0
// and 3 only shape the curve.
KeySegment At(float fraction) {
    return {0, 1, 2, 3, fraction};
}

TEST(Scalars, EasingRunsFromEndToEnd) {
    for (auto [from, to] : {std::pair{0.0f, 0.0f}, {0.5f, 0.5f}, {0.3f, 0.0f}, {0.2f, 0.7f}, {0.0f, 1.0f}}) {
        EXPECT_NEAR(EaseCurve(0, from, to), 0, 1e-6);
        EXPECT_NEAR(EaseCurve(1, from, to), 1, 1e-6);
        // Fractions below 0 count as 0.
        EXPECT_EQ(EaseCurve(-3, from, to), EaseCurve(0, from, to));
        float before = 0;
        for (int i = 1; i <= 1000; ++i) {
            const float now = EaseCurve(i / 1000.0f, from, to);
            ASSERT_GE(now, before - 1e-6f) << from << " " << to << " " << i;
            // An even run rises 0.001 per step, so the bound allows three times the mean speed.
            // Curves that start and end slowly have to be faster than the mean in between.
            ASSERT_LT(now - before, 0.003f) << "a jump at " << i;
            before = now;
        }
    }
    EXPECT_FLOAT_EQ(EaseCurve(0.37f, 0, 0), 0.37f);
    EXPECT_NEAR(SineEaseLerp(2, 4, 0), 2, 1e-6);
    // A quarter of the way gives 2 + (4 - 2) * (1 - cos(45°)) / 2, about 2.293. The cosine variant
    // takes its fraction first and gives the same.
    EXPECT_NEAR(SineEaseLerp(2, 4, 0.25f), 2 + (1 - std::sqrt(0.5)), 1e-5);
    EXPECT_NEAR(CosineEaseLerp(0.25f, 2, 4), 2 + (1 - std::sqrt(0.5)), 1e-5);
}

TEST(Scalars, AnglesTakeTheShortWay) {
    // Two whole turns are added: -7 + 12.566371 = 5.566371.
    EXPECT_NEAR(WrapAngle(-7), 5.566371f, 1e-5);
    // A full turn stays as it is and does not become 0.
    EXPECT_EQ(WrapAngle(kTwoPi), kTwoPi);
    EXPECT_NEAR(std::sin(WrapAngle(10000)), std::sin(10000.0), 1e-3);
    EXPECT_EQ(WrapAngle(std::numeric_limits<float>::infinity()), 0);
    // The result is the first angle less the second, by the short way round: 0.1 - 6.2 + 6.2831853
    // = 0.1831853. Exactly half a turn comes out positive.
    EXPECT_NEAR(ShortestAngleBetween(0.1f, 6.2f), 0.1831853f, 1e-5);
    EXPECT_NEAR(ShortestAngleBetween(6.2f, 0.1f), -0.1831853f, 1e-5);
    EXPECT_NEAR(ShortestAngleBetween(kPi, 0), kPi, 1e-6);
    // Half of the short way is 0.0916, so the result passes a full turn (6.2832) and is not
    // wrapped back.
    EXPECT_NEAR(LerpAngle(6.2f, 0.1f, 0.5f), 6.2915926, 1e-5);
}

TEST(Scalars, CubicsGiveUpAllTheirRoots) {
    struct Case {
        // Coefficients rise from the constant term to the cubic one, and a multiple root is listed
        // once: (x - 1)^3 has the single root 1.
        double c[4];
        std::vector<double> roots;
    };
    const Case cases[] = {
        {{-1, 3, -3, 1}, {1}},           // (x - 1)^3
        {{0, -1, 0, 1}, {-1, 0, 1}},     // x^3 - x
        {{2, -3, 0, 1}, {-2, 1}},        // (x - 1)^2 (x + 2)
        {{-10, 3, 2, 5}, {1}},           // one real root
        {{-48, 44, -12, 1}, {2, 4, 6}},  // shifted
        {{6, -5, 1, 0}, {2, 3}},         // no cubic term
        {{-3, 2, 0, 0}, {1.5}},          // a line
        {{1, 0, 1, 0}, {}},
        {{1, 0, 0, 0}, {}},
    };
    for (const Case& test : cases) {
        double roots[3];
        const int count = SolveCubic(test.c, roots);
        std::sort(roots, roots + count);
        ASSERT_EQ(count, int(test.roots.size())) << test.c[0];
        for (int i = 0; i < count; ++i) EXPECT_NEAR(roots[i], test.roots[i], 1e-6) << test.c[0];
    }
}

TEST(Interpolation, NeutralKeysGiveTheUniformSpline) {
    const KeyTrack track = TrackWithKeysAt({0, 160, 320, 480});
    // Catmull-Rom at the middle: (-v0 + 9 v1 + 9 v2 - v3) / 16.
    EXPECT_NEAR(InterpolateTCB(track, 1, 2, 5, 3, 0, At(0.5f)), (-1 + 18 + 45 - 3) / 16.0, 1e-5);
    EXPECT_EQ(InterpolateTCB(track, 1, 2, 5, 3, 0, At(0)), 2);
    EXPECT_EQ(InterpolateTCB(track, 1, 2, 5, 3, 0, At(1)), 5);

    // A straight line in time stays one, however the keys lie.
    const KeyTrack uneven = TrackWithKeysAt({0, 100, 600, 700});
    for (float u : {0.1f, 0.5f, 0.8f})
        EXPECT_NEAR(InterpolateTCB(uneven, 0, 1, 6, 7, 0, At(u)), 1 + 5 * u, 1e-4) << u;
}

TEST(Interpolation, TensionStopsAtTheKeyAndBreaksStayOnTheirSide) {
    KeyTrack track = TrackWithKeysAt({0, 160, 320, 480});
    // The speed is a difference over a thousandth of the stretch, in value per whole stretch. Even
    // keys one apart give 1.
    const auto speedAfterFirst = [&track] {
        return (InterpolateTCB(track, 0, 1, 2, 3, 0, At(0.001f)) - 1) / 0.001f;
    };
    EXPECT_NEAR(speedAfterFirst(), 1, 0.01);
    track.keys.Edit(1).tcb.tension = 50;
    EXPECT_NEAR(speedAfterFirst(), 0, 0.01);

    // With separate tracks a link has values of its own, and neutral ones where it has no key.
    track.SetNumLinkTracks(2);
    // From here on the factors depend on the link: a stored tension of 0 comes out as -1 for link
    // 0, while link 1, whose bit is not set in key 1, gets the neutral 0.
    track.SetSeparateTracks(true);
    track.LinkKeyTCB(1, 0).tension = 0;
    track.keys.Edit(1).linkTracks = LinkTrackBit(0);
    EXPECT_NEAR(track.GetTCBFactors(0, 1, 2, 0).tension, -1, 1e-6);
    EXPECT_NEAR(track.GetTCBFactors(0, 1, 2, 1).tension, 0, 1e-6);

    // The stretches around key 1 now last 160 and 480 ticks. Each factor is twice its share of the
    // 640 in all: 320 / 640 = 0.5 and 960 / 640 = 1.5.
    track.keys.Edit(2).time = 640;
    const TCBFactors factors = track.GetTCBFactors(0, 1, 2, 1);
    EXPECT_NEAR(factors.inFactor, 0.5, 1e-6);
    EXPECT_NEAR(factors.outFactor, 1.5, 1e-6);
}

TEST(Interpolation, RotationsAboutOneAxisFollowTheScalarCurve) {
    const KeyTrack track = TrackWithKeysAt({0, 160, 320, 480});
    const float angles[4] = {0.1f, 0.5f, 0.9f, 1.3f};
    Rotation q[4], out;
    for (int i = 0; i < 4; ++i) q[i] = {0, std::sin(angles[i] / 2), 0, std::cos(angles[i] / 2)};
    // Each bit turns the sign of one key, so 5 negates keys 0 and 2. A quaternion and its negative
    // are one rotation, hence all 16 choices must give the same curve.
    for (int negated = 0; negated < 16; ++negated) {  // the same rotations
        Rotation keys[4] = {q[0], q[1], q[2], q[3]};
        for (int i = 0; i < 4; ++i)
            if (negated >> i & 1) keys[i] = -keys[i];
        for (float u : {0.0f, 0.3f, 0.5f, 1.0f}) {
            InterpolateTCBQuat(track, keys[0], keys[1], keys[2], keys[3], 0, At(u), out);
            // Dividing y by w cancels the sign of the result, which may be either.
            EXPECT_NEAR(2 * std::atan(out.y / out.w), 0.5f + 0.4f * u, 1e-4) << u << " " << negated;
        }
    }
}

TEST(Interpolation, HandlesShapeTheCurveInTime) {
    KeyTrack track = TrackWithKeysAt({0, 100, 400, 500});
    KeyTangents& first = *track.EditTangents(1, 0, false);
    KeyTangents& second = *track.EditTangents(2, 0, false);
    const auto valueAt = [&track](float u) {
        return InterpolateKeysBezier(track, 10, 40, 0, 1, At(u), false);
    };

    // Handles along the straight line keep it straight, however long they are.
    for (float reach : {1.0f, 60.0f, 100.0f, 250.0f}) {
        // In a handle, the first number is the offset in time and the second the offset in value.
        // The stretch climbs 30 in 300 ticks, so a tenth of the reach stays on the line. At 250
        // the two handles even overlap.
        first.outHandle[1][0] = reach;
        first.outHandle[1][1] = reach / 10;
        second.inHandle[1][0] = -reach;
        second.inHandle[1][1] = -reach / 10;
        for (float u : {0.0f, 0.01f, 0.25f, 0.5f, 0.9f, 1.0f})
            EXPECT_NEAR(valueAt(u), 10 + 30 * u, 1e-3) << reach;
    }

    // Handles that only differ in length: the cubic term vanishes, the quadratic one stays.
    first.outHandle[1][0] = 50;
    // The control points in time are now 0, 50, 150 and 300, and their cubic term is 300 - 3 * 150
    // + 3 * 50 - 0 = 0. Finding the curve parameter for a time must cope with that.
    second.inHandle[1][0] = -150;
    first.outHandle[1][1] = 5;
    second.inHandle[1][1] = -15;
    EXPECT_NEAR(valueAt(0.5f), 25, 1e-3);

    // Level handles ease at both ends.
    first.outHandle[1][0] = 100;
    // Handles of a third of the stretch make time run evenly. At 0.1 the curve has gone 3 * 0.01 -
    // 2 * 0.001 = 0.028 of the way, which gives 10.84.
    second.inHandle[1][0] = -100;
    first.outHandle[1][1] = second.inHandle[1][1] = 0;
    EXPECT_NEAR(valueAt(0.5f), 25, 1e-3);
    EXPECT_LT(valueAt(0.1f), 11);

    first.outHandle[1][1] = 9;
    const float up = InterpolateKeysBezierEx(track, 10, 40, 0, 1, At(0.3f), false, 1);
    // With -1 the value side of the handles is turned over as well, so negated keys give the
    // negated curve. Otherwise the 9 would still pull upward.
    const float down = InterpolateKeysBezierEx(track, -10, -40, 0, 1, At(0.3f), false, -1);
    EXPECT_NEAR(up, -down, 1e-4);

    // This type on the later key holds the value of the earlier one: at 0.9 it is still 10.
    second.inType = 2;
    EXPECT_EQ(valueAt(0.9f), 10);
}

TEST(EulerAngles, FollowARotationWithoutJumpsInEveryOrder) {
    for (int order = 0; order < 6; ++order) {
        // Twice round the first axis and over the right angle of the middle one.
        EulerAngles angles = {20, 0.2f, -10};
        float truth[3] = {20, 0.2f, -10};
        float before[3] = {20, 0.2f, -10};
        for (int step = 0; step <= 4000; ++step) {
            truth[0] = 20 + step * 0.003f;
            truth[1] = 0.2f + step * 0.0017f;
            truth[2] = -10 - step * 0.001f;
            Matrix3 m, again;
            ::EulerToMatrix(truth, m, order);
            // The angles of the last step are the reference. They let the result count on past
            // full turns, so the start at 20 is not wrapped and the end lies near 32, 7 and -14.
            angles = QuatToEulerOrdered(Quat(m), angles, order);
            ::EulerToMatrix(angles.Floats(), again, order);
            ASSERT_TRUE(again.Equals(m, 0.003f)) << "order " << order << " step " << step;
            for (int i = 0; i < 3; ++i) {
                // The true angles move by 0.003 at most. The bound is wider because near the right
                // angle the outer two can trade amounts with hardly any change of the rotation.
                ASSERT_LT(std::abs(angles[i] - before[i]), 0.1f) << "order " << order << " step " << step;
                before[i] = angles[i];
            }
        }
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(angles[i], truth[i], 0.02f) << "order " << order;
    }
}

TEST(EulerAngles, ShareTheChangeWhereOnlyTwoCount) {
    for (int order = 0; order < 6; ++order)
        for (float middle : {kHalfPi, 3 * kHalfPi}) {
            const float truth[3] = {0.5f, middle, 0.1f};
            Matrix3 m, again;
            ::EulerToMatrix(truth, m, order);
            // With the middle angle here only the sum or the difference of the outer two is fixed.
            // If it is the sum, 0.4 has to become 0.6 and each angle takes 0.1; if the difference,
            // 0 becomes 0.4 and each moves by 0.2 in opposite directions.
            EulerAngles angles = {0.2f, middle, 0.2f};
            angles = QuatToEulerOrdered(Quat(m), angles, order);
            ::EulerToMatrix(angles.Floats(), again, order);
            EXPECT_TRUE(again.Equals(m, 0.001f)) << "order " << order << " middle " << middle;
            EXPECT_NEAR(std::abs(angles[0] - 0.2f), std::abs(angles[2] - 0.2f), 0.001f) << "order " << order;
        }

    // Files may hold anything.
    EulerAngles broken = {std::numeric_limits<float>::infinity(), 1e30f,
                          std::numeric_limits<float>::quiet_NaN()};
    broken = QuatToEulerOrdered(Quat(), broken, 0);
    for (float angle : std::span(broken.Floats(), 3)) EXPECT_TRUE(std::isfinite(angle));
}

TEST(EulerAngles, ComponentsGoThereAndBack) {
    const EulerAngles abc = {0.1f, 0.2f, 0.3f};
    Rotation q, identity;
    Vec same = SwapEulerAxes(SwapEulerAxes(abc));
    EXPECT_EQ(same[2], abc[2]);

    // Keys at their own angles, whatever order they are kept in.
    const KeyTrack track = TrackWithKeysAt({0, 160, 320, 480});
    const EulerAngles next = {0.5f, 0.6f, 0.7f};
    for (int order = 0; order < 6; ++order) {
        // At the end of the stretch the angles are those of the next key, and the quaternion that
        // comes with them has to describe the same rotation.
        const auto [euler, q] = InterpolateEulerKeysBezier(track, abc, next, order, 0, At(1));
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(euler[i], next[i], 1e-5) << "order " << order;
        const Rotation expected = EulerToQuatAligned(q, next, order);
        EXPECT_TRUE(QuatNearlyEqual(expected, q)) << "order " << order;
    }
}

}  // namespace
}  // namespace kavel
