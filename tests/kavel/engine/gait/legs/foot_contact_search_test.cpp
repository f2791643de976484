/*
 * Tests how the point on which a foot stands is found, and how it is followed while the foot
 * turns. Turn sets the angles, FindFootContactPoint gives an ankle position and a contact, and the
 * test places the foot there. In the rolling test the same contact then goes back to
 * TrackFootContactPoint after each further turn. GetLowestHeight measures independently of the
 * search whether the foot just touches height 0.
 */
#include "kavel/engine/gait/legs/foot_contact_search.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

// A foot 37 long with toes of 15 in front of it, its ankle 23 above the sole.
class FootContactSearch : public testing::Test {
  protected:
    // Sets the angles and the quaternion made from them together, so that the two agree. The world
    // matrix of the foot is not brought up to date here.
    void Turn(float heading, float lean, float pitch) {
        foot.current.pose.angles = {heading, lean, pitch};
        UpdateQuatFromAngles(foot.current.pose);
    }

    // Of the foot where its world matrix has it.
    float GetLowestHeight() {
        float lowest = 1e7f;
        const auto look = [&](int pivot, int digit, int link, bool onDigit) {
            const Point point = GetFootPivotPosition(foot, pivot, digit, link, onDigit);
            lowest = std::min(lowest, point.y);
        };
        for (int d = 0; d < 5; ++d) {
            // Refreshed first, because the tests move the world matrix without touching the
            // digits.
            foot.hand.digits[d].worldBase = foot.hand.worldMatrix * foot.hand.digits[d].base;
            for (int l = 1; l <= 3; ++l) look(0, d, l, true);
        }
        for (int corner : {1, 3}) look(corner, 0, 0, false);
        return lowest;
    }

    std::unique_ptr<SkeletonRecord> figure = StandingFigure();
    LimbRecord& foot = figure->legs[0];
};

TEST_F(FootContactSearch, AFootComesDownWithItsLowestPointOnTheGround) {
    for (float heading : {0.0f, 1.2f, -2.5f})
        for (auto [lean, pitch] :
             {std::pair{0.0f, 0.0f}, {-0.4f, 0.0f}, {0.3f, 0.0f}, {-0.2f, 0.25f}, {0.1f, -0.3f}}) {
            SCOPED_TRACE(testing::Message() << heading << ", " << lean << ", " << pitch);
            Turn(heading, lean, pitch);
            Point ankle, offset;
            FootContact contact;
            FindFootContactPoint(foot, ankle, offset, contact, 77);
            EXPECT_EQ(contact.time, 77);
            EXPECT_EQ(offset.y, 0);
            // The test sets just the origin, so the rotation that is measured next has to come
            // from the search.
            foot.hand.worldMatrix.origin = Vec(ankle);
            EXPECT_NEAR(GetLowestHeight(), 0, 1e-3);

            // The point lies where it would under a level foot, so that the foot can roll without sliding.
            const float horizontal = std::hypot(offset.x, offset.z);
            // A negative pivot stands for no toe. Otherwise it is the digit, with digit 2 in the
            // middle and 4 between neighbours, and toeLink counts from 0: digit 0 with link 2 lies
            // 29 + 15 = 44 ahead and 8 aside.
            if (contact.pivot < 0)
                EXPECT_NEAR(horizontal, std::hypot(8, 9.5), 1e-3);
            else
                EXPECT_NEAR(horizontal, std::hypot(29 + 5 * (contact.toeLink + 1), 4 * (contact.pivot - 2)),
                            1e-3);
        }
    Turn(0, -0.4f, 0);
    Point ankle, offset;
    FootContact contact;
    FindFootContactPoint(foot, ankle, offset, contact, 0);
    EXPECT_GE(contact.pivot, 0) << "with the heel up it stands on its toes";
    Turn(0, 0.4f, 0);
    FindFootContactPoint(foot, ankle, offset, contact, 0);
    EXPECT_LT(contact.pivot, 0);
}

TEST_F(FootContactSearch, AFootRollsFromHeelToToesWithoutSliding) {
    Turn(0, 0.4f, 0);
    Point ankle, offset;
    FootContact contact;
    FindFootContactPoint(foot, ankle, offset, contact, 0);
    foot.hand.worldMatrix.origin = Vec(ankle);
    const float start = ankle.x;
    int contacts = 1;
    // The foot goes from standing on its heel to standing on its toes. Each step works on the
    // contact and the matrix that the one before left behind, so errors would add up.
    for (float lean = 0.4f; lean > -0.7f; lean -= 0.01f) {
        Turn(0, lean, 0);
        const Point former = contact.position;
        const float before = foot.hand.worldMatrix.origin.x;
        // True means that the foot still stands on the same point, which then has to keep its
        // place. False means that another point took over.
        if (TrackFootContactPoint(foot, contact, 5))
            EXPECT_LT(Distance(contact.position, former), 1e-5);
        else
            ++contacts;
        EXPECT_NEAR(GetLowestHeight(), 0, 0.01) << lean;
        // The limit holds for both results, so a change of contact may not show in the ankle
        // either.
        EXPECT_LT(std::abs(foot.hand.worldMatrix.origin.x - before), 0.6) << "no jump at " << lean;
    }
    EXPECT_GE(contacts, 2);
    EXPECT_GT(foot.hand.worldMatrix.origin.x, start + 15) << "the ankle has travelled over the foot";
    EXPECT_NEAR(Length(contact.position), std::hypot(44, 8), 1)
        << "the toes stand where a level foot has them";

    // A contact of a file may name a toe that the foot does not have.
    contact.pivot = 900;
    contact.toeLink = -3;
    // The digits run from 0 to 4, so neither value can be used as an index, and the call still has
    // to leave the foot on the ground.
    TrackFootContactPoint(foot, contact, 5);
    EXPECT_NEAR(GetLowestHeight(), 0, 0.01);
}

}  // namespace
}  // namespace kavel
