/*
 * Checks that head keys, with the neck they carry, survive the shared tape and that a record from
 * version 6 still reads. Keys go out through HeadKeyList and come back either as a whole list or
 * one record at a time. The readers are told the number of neck values, here 6, which makes two
 * links of three angles.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <span>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/chain_keys.h"
#include "tests/kavel/engine/codecs/record_tape.h"

namespace kavel {
namespace {

HeadKeyRecord FilledKey(float value) {
    HeadKeyRecord key;
    // The value counts up before each store: FilledKey(1) gives the rotation 2, 3, 4, 5, the
    // angles 6, 7, 8 and the blend 9. The rotation is not of unit length, so exact equality later
    // also shows that it is not normalized.
    for (float& v : std::span(key.rotation.Floats(), 4)) v = value += 1;
    for (float& v : std::span(key.euler.Floats(), 3)) v = value += 1;
    key.headBlend = value += 1;
    key.neck.valueCount = 6;
    return key;
}

TEST(HeadKeyFiles, GiveBackWhatWasWritten) {
    HeadKeyList list;
    for (int i : {1, 2}) list.records.push_back(FilledKey(i));
    list.eulerMode = 1;
    list.eulerOrder = 3;
    Tape() = {};
    list.Write(6);
    EXPECT_EQ(std::get<int>(Tape().values[0]), 2);
    EXPECT_EQ(std::get<int>(Tape().values[1]), 1);
    EXPECT_EQ(std::get<int>(Tape().values[2]), 3);
    // Skips the count, mode and order checked above, since the records are read one by one.
    Tape().place = 3;
    for (const HeadKeyRecord& wanted : list.records) {
        HeadKeyRecord read;
        read.Read(6, true, 3);
        for (int i = 0; i < 4; ++i) EXPECT_EQ(read.rotation[i], wanted.rotation[i]);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(read.euler[i], wanted.euler[i]);
        EXPECT_EQ(read.headBlend, wanted.headBlend);
    }
    EXPECT_TRUE(Tape().good);
    EXPECT_EQ(Tape().place, Tape().values.size());
}

TEST(HeadKeyFiles, HoldTheNeckWhenItsAnglesAreStale) {
    HeadKeyList list, read;
    list.records.clear();
    list.records.push_back(FilledKey(1));
    list.records.Edit(0).neck.rotations[1] = EulerTripleToQuat(0.3f, 0.1f, 0.2f, false, 0);
    Tape() = {};
    list.Write(6);
    read.Read(6);
    EXPECT_NEAR(read.records[0].neck.eulers[3], 0.1f, 1e-6);
    // A quaternion and its negative are the same rotation, so the sign of the product is ignored.
    EXPECT_NEAR(std::abs(Dot(read.records[0].neck.rotations[1], list.records[0].neck.rotations[1])), 1, 1e-6);
}

TEST(HeadKeyFiles, OldHeadsHaveAStraightNeck) {
    Tape() = {};
    Tape().version = 6;
    for (float value : {1, 2, 3, 4}) Tape().values.push_back(value);
    HeadKeyRecord read = FilledKey(5);
    // The neck is bent beforehand, so the zero angle and the identity rotation below must have
    // been set by Read.
    read.neck.eulers[4] = 1;
    read.neck.rotations[1] = {1, 0, 0, 0};
    read.Read(6, false, 0);
    EXPECT_TRUE(Tape().good);
    EXPECT_EQ(read.rotation.w, 4);
    EXPECT_EQ(read.neck.valueCount, 6);
    EXPECT_EQ(read.neck.eulers[4], 0);
    EXPECT_EQ(read.neck.rotations[1].w, 1);
}

}  // namespace
}  // namespace kavel
