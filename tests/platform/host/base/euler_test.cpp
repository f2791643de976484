/*
 * Checks the conversions between three angles and a rotation, given as a matrix or a quaternion,
 * for each of the six axis orders. The first test compares with fixed results, the second goes to
 * a matrix and back, and the third follows a moving rotation whose angles must not jump. The
 * difficult place in all orders is a middle angle of 90 degrees, where the two outer axes coincide
 * and many angle triples give the same matrix. There the tests compare the rebuilt matrix as well
 * as the angles.
 */
#include "platform/host/base/euler.h"

#include <cmath>

#include "tests/platform/host/base/near.h"

namespace {

constexpr float pi = 3.1415927f;

TEST(Euler, FirstNamedAxisTurnsFirst) {
    // One entry per order, for angles of 30, 40 and 50 degrees. In order 0 the turn about x leaves
    // the x axis alone, so row 0 is (cos 40 * cos 50, cos 40 * sin 50, -sin 40) = (0.4924, 0.5868,
    // -0.6428).
    struct {
        Quat quat;
        Point3 row;
    } expected[6] = {{{-0.0808f, -0.4022f, -0.3034f, 0.8600f}, {0.4924f, 0.5868f, -0.6428f}},
                     {{-0.3600f, -0.4638f, -0.1966f, 0.7852f}, {0.4924f, 0.6428f, -0.5868f}},
                     {{-0.3034f, -0.0808f, -0.4022f, 0.8600f}, {0.6634f, 0.7408f, 0.1050f}},
                     {{-0.1966f, -0.3600f, -0.4638f, 0.7852f}, {0.3105f, 0.8700f, -0.3830f}},
                     {{-0.4022f, -0.3034f, -0.0808f, 0.8600f}, {0.8029f, 0.3830f, -0.4568f}},
                     {{-0.4638f, -0.1966f, -0.3600f, 0.7852f}, {0.6634f, 0.7478f, 0.0252f}}};
    const float angles[3] = {30 * degree, 40 * degree, 50 * degree};
    for (int order = 0; order < 6; ++order) {
        SCOPED_TRACE(order);
        Matrix3 m;
        EulerToMatrix(angles, m, order);
        ExpectNear(m.Row(0), expected[order].row, 1e-4f);
        ExpectNear(Quat(m), expected[order].quat, 1e-4f);
    }
    Quat q;
    q.SetEuler(0, 0, 90 * degree);
    // The vector part is negative for a positive angle: z is -sin 45 and w is cos 45.
    ExpectNear(q, {0, 0, -half, half});
}

TEST(Euler, AnglesComeBackFromTheMatrix) {
    for (int order = 0; order < 6; ++order) {
        for (float middle : {-90.0f, -89.99f, -40.0f, 0.0f, 75.0f, 89.9f, 90.0f}) {
            SCOPED_TRACE(testing::Message() << "order " << order << ", middle angle " << middle);
            const float angles[3] = {-130 * degree, middle * degree, 170 * degree};
            Matrix3 m, again;
            EulerToMatrix(angles, m, order);
            float found[3];
            MatrixToEuler(m, found, order);
            EXPECT_NEAR(found[1], angles[1], 1e-3f);
            // At exactly 90 degrees the whole outer turn goes into the first angle and the last is
            // 0. Close to it the outer angles are too sensitive to rounding to be compared singly,
            // so 89.9 and -89.99 are judged by the middle angle and the matrix alone.
            if (std::fabs(middle) == 90) {
                EXPECT_EQ(found[2], 0);
            } else if (std::fabs(middle) < 80) {
                EXPECT_NEAR(found[0], angles[0], 1e-5f);
                EXPECT_NEAR(found[2], angles[2], 1e-5f);
            }
            EulerToMatrix(found, again, order);
            ExpectNear(again, m, 2e-6f);
        }
    }
}

TEST(Euler, ContinuousAnglesFollowTheOldOnes) {
    for (int order = 0; order < 6; ++order) {
        SCOPED_TRACE(order);
        // Through the pole, past a half turn and several whole turns away.
        float angles[3] = {4 * pi + 3, 0, -3};
        for (int step = 0; step <= 60; ++step) {
            // The middle angle runs from 0.01 to 3.01 and passes the pole between steps 31 and 32.
            // The outer ones start two whole turns up and near -3, and cross a half turn at step
            // 15.
            const float wanted[3] = {4 * pi + 3 + step * 0.01f, step * 0.05f + 0.01f, -3 - step * 0.01f};
            Matrix3 m;
            EulerToMatrix(wanted, m, order);
            // angles goes in as the previous result and comes out as the new one, so an error in
            // one step would carry on into the next.
            ContinuousQuatToEuler(Quat(m), angles, order);
            for (int i = 0; i < 3; ++i) EXPECT_NEAR(angles[i], wanted[i], 1e-3f) << "step " << step;
        }

        // At the pole the outer angles share the way.
        const float locked[3] = {0.4f, pi / 2, 0};
        float shared[3] = {0, pi / 2, 0};
        Matrix3 m, again;
        EulerToMatrix(locked, m, order);
        ContinuousQuatToEuler(Quat(m), shared, order);
        // The turn of 0.4 is split evenly between the outer angles. Their signs depend on the
        // order, so only the sizes are compared.
        EXPECT_NEAR(std::fabs(shared[0]), 0.2f, 1e-3f);
        EXPECT_NEAR(std::fabs(shared[2]), 0.2f, 1e-3f);
        EulerToMatrix(shared, again, order);
        ExpectNear(again, m, 1e-3f);
    }
}

}  // namespace
