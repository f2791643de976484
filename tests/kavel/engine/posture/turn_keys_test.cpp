/*
 * Checks that neighbouring turn keys are brought onto the short way round, both for quaternions,
 * where q and -q are the same rotation, and for heading angles, which repeat every full turn.
 */
#include "kavel/engine/posture/turn_keys.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"

namespace kavel {
namespace {

TEST(TurnKeys, ContinuityLooksAtTheKeyBeforeAsCorrected) {
    TurnKeyList list;
    // An empty list must be accepted too.
    list.EnforceQuatContinuity();
    list.records.resize(4);
    const Rotation q = {0.1f, 0.7f, 0.1f, 0.7f};
    for (int i = 0; i < 4; ++i) {
        list.records.Edit(i).rotation = q;
        // The signs are q, -q, -q, q. Key 2 has to be compared with key 1 after its correction:
        // against the old value it would stay -q, and key 3 would be flipped.
        if (i == 1 || i == 2) list.records.Edit(i).rotation = -list.records.Edit(i).rotation;
    }
    list.EnforceQuatContinuity();
    for (const TurnKeyRecord& record : list.records) EXPECT_TRUE(QuatNearlyEqual(record.rotation, q));
}

TEST(TurnKeys, HeadingsTakeTheShortWayWhateverFilesHold) {
    TurnKeyList list;
    list.track = NewKeyTrack(1, false, 1, 0, 0);
    const float headings[] = {3, -3, 1e30f, std::numeric_limits<float>::infinity(), 0.5f + 20 * kPi};
    for (int i = 0; i < 5; ++i) {
        TurnKeyRecord key;
        key.eulers[BodyHeading] = headings[i];
        list.InsertKey(key, i, i * 100);
    }
    float heading = 0;
    InterpolateTurnHeading(list, 0, 50, 2, &heading);
    // From 3 to -3 the short way leads up through pi, which is halfway. The sign is open, as pi
    // and -pi are the same heading.
    EXPECT_NEAR(std::abs(heading), kPi, 1e-5);
    UnwrapTurnHeadings(list);
    EXPECT_NEAR(list.records[1].eulers[BodyHeading], kTwoPi - 3, 1e-5);
    // An infinite or undefined heading would fail this comparison, so it also shows that those
    // values were replaced.
    for (int i = 1; i < 5; ++i)
        EXPECT_LE(std::abs(list.records[i].eulers[BodyHeading] - list.records[i - 1].eulers[BodyHeading]),
                  kPi + 1e-5)
            << i;
    // Unwrapping may only add whole turns, so 0.5 plus ten turns must still be 0.5 apart from
    // them.
    EXPECT_NEAR(std::remainder(list.records[4].eulers[BodyHeading] - 0.5, 2 * std::numbers::pi), 0, 1e-4);
}

}  // namespace
}  // namespace kavel
