/*
 * Checks that EnforceQuatContinuity gives neighbouring keys matching quaternion signs and accepts
 * an empty list.
 */
#include "kavel/core/turn_keys.h"

#include <gtest/gtest.h>

#include "kavel/core/key_lists.h"
#include "kavel/core/quaternions.h"

namespace kavel {
namespace {

TEST(TurnKeys, ContinuityLooksAtTheKeyBeforeAsCorrected) {
    TurnKeyList list;
    list.EnforceQuatContinuity();
    list.records.resize(4);
    const Rotation q = {{0.1f, 0.7f, 0.1f, 0.7f}};
    for (int i = 0; i < 4; ++i) {
        list.records[i].rotation = q;
        // The keys are q, -q, -q, q. Compared with key 1 as it was, key 2 would stay negated.
        if (i == 1 || i == 2) QuatNegate(list.records[i].rotation);
    }
    list.EnforceQuatContinuity();
    for (const TurnKeyRecord& record : list.records) EXPECT_TRUE(QuatNearlyEqual(record.rotation, q));
}

}  // namespace
}  // namespace kavel
