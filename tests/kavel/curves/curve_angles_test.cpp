// Rotations as the angles that curves show.
#include "kavel/curves/curve_angles.h"

#include <cmath>
#include <random>

#include "kavel/workbench/curve_display.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/base/quat.h"
#include "tests/fixtures/host_test.h"

namespace kavel {
namespace {

constexpr float DEGREE = 0.017453293f;

class CurveAngles : public HostTest {
  protected:
    // The display settings are shared by all tests, so the order and limit set here are put back.
    ~CurveAngles() override { curveDisplay = {}; }
    static Quat TurnAbout(Point3 axis, float degrees) {
        return Quat(RotAngleAxisMatrix(axis, degrees * DEGREE));
    }
    // The product is 1 or -1 for the same rotation, as q and -q turn alike, so equal rotations
    // give 0.
    static float Apart(const Quat& a, const Quat& b) { return 1 - std::abs(a % b); }
    static float Apart(const Point3& a, const Point3& b) { return Length(a - b); }
};

TEST_F(CurveAngles, MeanTheRotationInEveryOrderAndAlsoWhereTwoTurnsBecomeOne) {
    std::mt19937 random(7);
    std::uniform_real_distribution<float> anyAngle(-180, 180);
    for (curveDisplay.rotationOrder = 0; curveDisplay.rotationOrder < 6; ++curveDisplay.rotationOrder) {
        SCOPED_TRACE(curveDisplay.rotationOrder);
        EXPECT_LT(Apart(QuatToCurveAngles(TurnAbout({0, 0, 1}, 30)), {0, 0, 30}), 0.01f);
        for (int i = 0; i < 100; ++i) {
            Point3 angles(anyAngle(random), anyAngle(random), anyAngle(random));
            // Every third sample puts one angle at a right angle, where two axes can coincide: i =
            // 3 sets angle 1 to 90.
            if (i % 3 == 0) angles[(i / 3) % 3] = i % 2 ? 90.0f : -90.0f;
            const Quat rotation = CurveAnglesToQuat(angles);
            EXPECT_LT(Apart(CurveAnglesToQuat(QuatToCurveAngles(rotation)), rotation), 1e-5f);
            EXPECT_LT(Apart(CurveAnglesToQuat(QuatToCurveAnglesNear(rotation, {10, 200, 30})), rotation),
                      1e-5f);
        }
    }
}

TEST_F(CurveAngles, GoOnPastHalfATurn) {
    Point3 shown = QuatToCurveAngles(TurnAbout({0, 0, 1}, 170));
    // The plain angles wrap, so 190 is shown as -170. The others stay near the last ones: after
    // 210, a turn of 385 is 175 away, while 25 would be 185 away.
    for (float turn : {190.0f, 210.0f, 400.0f - 15}) {
        EXPECT_LT(Apart(QuatToCurveAngles(TurnAbout({0, 0, 1}, turn)), {0, 0, std::remainder(turn, 360.0f)}),
                  0.01f);
        const Point3 next = QuatToCurveAnglesNear(TurnAbout({0, 0, 1}, turn), shown);
        EXPECT_LT(Apart(next, {0, 0, turn}), 0.01f) << turn;
        shown = next;
    }
}

// The middle angle may not cross 90 in an edit: going from 80 to 95 stops at 89, but from 100 it
// may go on to 120.
TEST_F(CurveAngles, StayWhereEachRotationHasItsOwn) {
    // Order z, y, x.
    EXPECT_LT(Apart(ConstrainEditedAngles({10, 95, -200}, {10, 80, -170}), {10, 89, -200}), 1e-3f);
    EXPECT_LT(Apart(ConstrainEditedAngles({10, 120, 20}, {0, 100, 20}), {10, 120, 20}), 1e-3f)
        << "it was beyond";
    // With the limit on, the middle angle stops at 90 and -200 becomes -180.
    curveDisplay.Limit180 = true;
    EXPECT_LT(Apart(ConstrainEditedAngles({10, 95, -200}, {10, 80, -170}), {10, 90, -180}), 1e-3f);
}

}  // namespace
}  // namespace kavel
