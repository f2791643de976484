/*
 * Checks that foot contacts are kept and searched in order of time, and that a contact sample
 * fills the pivot fields of a limb key.
 */
#include "kavel/engine/keys/foot_contact.h"

#include <gtest/gtest.h>

#include "kavel/engine/keys/key_records.h"

namespace kavel {
namespace {

TEST(FootContacts, LieInTimeOrder) {
    FootContactList contacts;
    EXPECT_EQ(FootContactAtTime(contacts, 5).position.w, 1) << "none yet";
    // Contact 4 comes to lie before contact 3: of equal times the one inserted last goes first.
    for (const auto& [time, footstep] : {std::pair{10, 1}, {30, 2}, {20, 3}, {20, 4}})
        InsertFootContact(contacts, {time, footstep, 0, 0, {}});
    std::vector<int> footsteps;
    for (const FootContact& contact : contacts) footsteps.push_back(contact.footstep);
    EXPECT_EQ(footsteps, (std::vector{1, 4, 3, 2}));

    // A time finds the last contact at or before it, or the first one if it precedes them all: 25
    // finds 20, 5 finds 10.
    const int times[][2] = {{5, 10}, {10, 10}, {15, 10}, {20, 20}, {25, 20}, {30, 30}, {40, 30}};
    for (const auto& [time, found] : times) EXPECT_EQ(FootContactAtTime(contacts, time).time, found) << time;
}

TEST(FootContacts, GiveAKeyItsPivot) {
    const struct {
        int pivot, digitPivot, pivotDigit, solePivot;
    } cases[] = {{2, 1, 2, 5}, {-1, 0, 0, 1}, {-2, 0, 0, 3}};
    for (const auto& c : cases) {
        LimbKeyRecord key;
        SetLimbKeyContactFromSample({{0, 0, c.pivot, 0, {1, 2, 3, 1}}}, key, 100, 2, c.pivot == 2);
        EXPECT_EQ(key.digitPivot, c.digitPivot);
        EXPECT_EQ(key.pivotDigit, c.pivotDigit);
        EXPECT_EQ(key.solePivot, c.solePivot);
        EXPECT_EQ(key.pivotLink, 2);
        EXPECT_EQ(key.ikJoinedPivot, c.pivot != 2);
        EXPECT_EQ(key.firstPivot.z, 3);
        EXPECT_EQ(key.secondPivot.x, 1);
    }
}

}  // namespace
}  // namespace kavel
