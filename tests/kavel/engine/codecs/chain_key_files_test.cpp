/*
 * Feeds hand-made and freshly written value sequences to the readers of chain keys and checks the
 * angles, rotations and counts that come out. Everything passes through the one shared Tape(),
 * which each test resets and fills first. Its good flag then tells whether reading succeeded, and
 * a place equal to the number of values shows that the layout was consumed exactly.
 */
#include "kavel/engine/posture/chain_key_files.h"

#include <gtest/gtest.h>

#include <cmath>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/rig/chain_record.h"
#include "tests/kavel/engine/codecs/record_tape.h"

namespace kavel {
namespace {

// The tape keeps ints and floats apart, and a bare 0 would go in as an int; passing through float
// makes {1, 2, 3, 1} four floats.
void Put(std::initializer_list<float> values) {
    for (const float value : values) Tape().values.push_back(value);
}

// One key of two links, as a version had it.
void WriteOldList(int version) {
    Tape() = {};
    Tape().version = version;
    auto& values = Tape().values;
    values = {1, 6};
    if (version >= 35) values.insert(values.end(), {0, 0});
    if (version >= 7) values.push_back(6);
    Put({0.1f, 0, 0, 0.2f, 0, 0});
    // These eighteen values reach no field that is checked, but they must be read over or the
    // place ends short.
    if (version < 7) {
        for (int i = 0; i < 16; ++i) values.push_back(0.5f);
        values.insert(values.end(), {3, 3});
    }
    if (version >= 47) Put({1, 2, 3, 1});
}

TEST(ChainKeyFiles, OlderVersionsAreUnderstood) {
    for (const int version : {2, 6, 7, 34, 35, 46, 47}) {
        SCOPED_TRACE(version);
        WriteOldList(version);
        ChainRecord chain;
        chain.entryCount = 6;
        chain.second.eulers[3] = 1;  // the figure's second link is bent
        ReadChainKeyList(chain);
        EXPECT_TRUE(Tape().good);
        EXPECT_EQ(Tape().place, Tape().values.size());
        ASSERT_EQ(chain.keys.records.size(), 1u);
        const ChainKeyRecord& key = chain.keys.records[0];
        EXPECT_NEAR(key.eulers[0], 0.1f, 1e-6);
        // Up to version 34 the stored 0.2 is added to the figure's own 1, giving 1.2; from 35 it
        // stands alone.
        EXPECT_NEAR(key.eulers[3], version < 35 ? 1.2f : 0.2f, 1e-6) << "was measured from the figure pose";
        EXPECT_EQ(key.base.z, version < 47 ? 0 : 3);
        for (const int link : {0, 1}) {
            const Rotation wanted = EulerTripleToQuat(0, key.eulers[3 * link], 0, false, 0);
            EXPECT_NEAR(std::abs(Dot(key.rotations[link], wanted)), 1, 1e-6);
        }
    }
}

TEST(ChainKeyFiles, TheFirstSpinesTurnedAboutOtherAxes) {
    Tape() = {};
    Tape().version = 1;
    for (int i = 0; i < 13; ++i) Tape().values.push_back(0.01f * float(i));
    for (int i = 0; i < 16; ++i) Tape().values.push_back(0.5f);
    Tape().values.insert(Tape().values.end(), {3, 3});
    ChainKeyRecord key;
    ReadChainKeyRecord(key, 13, false, 0);
    EXPECT_TRUE(Tape().good);
    EXPECT_EQ(Tape().place, Tape().values.size());
    const float h = 1.57f;
    // Input i holds 0.01 * i, so the numbers show where each angle went: slot 1 takes input 2 plus
    // h, slot 2 takes h minus input 1. Input 12 goes nowhere.
    const float wanted[12] = {0,         0.02f + h, h - 0.01f, 0.04f - h, 0.03f,  0.05f,
                              h - 0.07f, -0.08f,    0.06f,     h - 0.1f,  -0.09f, 0.11f};
    for (int i = 0; i < 12; ++i) EXPECT_NEAR(key.eulers[i], wanted[i], 1e-6) << i;
    EXPECT_EQ(key.valueCount, 12);
}

TEST(ChainKeyFiles, KeysAreFittedToTheChain) {
    for (const int stored : {0, 2, 6, 75, 80}) {
        SCOPED_TRACE(stored);
        Tape() = {};
        Tape().values = {stored};
        for (int i = 0; i < stored; ++i) Tape().values.push_back(i % 3 == 0 ? 0.01f : 0.0f);
        Put({0, 0, 0, 1});
        ChainKeyRecord key;
        ReadChainKeyRecord(key, 9, false, 0);
        EXPECT_TRUE(Tape().good);
        EXPECT_EQ(Tape().place, Tape().values.size());
        EXPECT_EQ(key.valueCount, 9);
        float bend = 0;
        for (int link = 0; link < 3; ++link) bend += key.eulers[3 * link];
        // The total bend must survive the change to three links. Only whole links count: 2 values
        // bend nothing, 6 give 0.02, and 80 count as 75 and give 0.25.
        EXPECT_NEAR(bend, 0.01f * float(std::min(stored, 75) / 3), 1e-5);
    }
    Tape() = {};
    Tape().values = {-1, 0.5f};
    ChainKeyRecord key;
    ReadChainKeyRecord(key, 9, false, 0);
    EXPECT_FALSE(Tape().good);
}

TEST(ChainKeyFiles, HoldTheRotationsWhenTheAnglesAreStale) {
    ChainRecord chain;
    chain.entryCount = 13;  // as the first figures counted
    chain.keys.records.resize(1);
    ChainKeyRecord& key = chain.keys.records.Edit(0);
    key.valueCount = 12;
    // Only the rotation is set, so the 0.1 and 0.3 read back as angles must come from it.
    key.rotations[3] = EulerTripleToQuat(0.3f, 0.1f, 0.2f, false, 0);
    Tape() = {};
    WriteChainKeyList(chain);
    // Writing corrects the chain's own count too, not just the number on the tape.
    EXPECT_EQ(chain.entryCount, 12);
    EXPECT_EQ(std::get<int>(Tape().values[1]), 12);
    ChainRecord read;
    read.entryCount = 12;
    ReadChainKeyList(read);
    EXPECT_NEAR(read.keys.records[0].eulers[9], 0.1f, 1e-6);
    EXPECT_NEAR(read.keys.records[0].eulers[11], 0.3f, 1e-6);
}

}  // namespace
}  // namespace kavel
