/*
 * Reads centre of mass keys from a tape in memory that the codecs and tests share through Tape().
 * Tests fill it by hand in the layouts of older versions, or write keys and read them back. It has
 * to be cleared or rewound before each use, since its place and values outlast a read.
 */
#include <gtest/gtest.h>

#include <string>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "tests/kavel/engine/codecs/record_tape.h"

namespace kavel {
namespace {

// The values of one key in files of a version: f a float, i an int.
struct Layout {
    int version;
    std::string values;
};

// Two keys in such a file; the values count upwards from 100 within a key, the second key's from 200.
void WriteOldKeys(const Layout& layout) {
    // The version is set after the reset, which would wipe it.
    Tape() = {};
    Tape().version = layout.version;
    Tape().values.push_back(2);
    // Each value tells its own place: the one at index 4 of the second key is 204, so a wrong
    // number in a field shows which value was read instead.
    for (int start : {100, 200})
        for (char kind : layout.values)
            if (kind == 'i')
                Tape().values.push_back(start++);
            else
                Tape().values.push_back(float(start++));
}

TEST(CentreOfMassKeyFiles, OlderPathsStayInStep) {
    const std::string start = "ffff", dropped = "ffffffff", states = "iii";
    for (const Layout& layout :
         {Layout{4, start + dropped + states}, Layout{16, start + dropped + states + "ff"},
          Layout{19, start + dropped + states + "fff"}, Layout{26, start + dropped + states + "fffff"},
          Layout{27, start + states + "fff"}, Layout{52, start + states + "fff"}}) {
        SCOPED_TRACE(layout.version);
        WriteOldKeys(layout);
        HorizontalKeyList list;
        ReadHorizontalKeys(list);
        ASSERT_EQ(list.records.size(), 2);
        // The second key is checked because a value too many or too few in the first one shifts
        // everything in it.
        const HorizontalKeyRecord& key = list.records[1];
        EXPECT_EQ(key.position.z, 202);
        // Four values come first, then eight that only versions before 27 have: 200 + 4 + 8 = 212,
        // or 204 without them.
        EXPECT_EQ(key.supportState, layout.version < 27 ? 212 : 204);
        const float last = float(200 + layout.values.size() - 1);
        // Version 16 has two more values at the end, yet both fields keep their defaults: the
        // values are passed over but not used.
        EXPECT_EQ(key.balanceFactor, layout.version < 17 ? 1 : last);
        EXPECT_EQ(key.polarDistance, layout.version < 20 ? 0 : last - 1);
        // The reader must end exactly behind the last value, or whatever follows in a file would
        // be misread.
        EXPECT_EQ(Tape().place, Tape().values.size());
    }
}

TEST(CentreOfMassKeyFiles, OlderHeightsStayInStep) {
    const std::string start = "fffffffii";
    for (const Layout& layout : {Layout{3, start + "i"}, Layout{4, start + "f"}, Layout{11, start + "fff"},
                                 Layout{22, start + "ffff"}, Layout{52, start + "ffff"}}) {
        SCOPED_TRACE(layout.version);
        WriteOldKeys(layout);
        VerticalKeyList list;
        ReadVerticalKeys(list, 0);
        ASSERT_EQ(list.records.size(), 2);
        const VerticalKeyRecord& key = list.records[1];
        EXPECT_EQ(key.comHeight, 202);
        EXPECT_EQ(key.phase[0], 208);
        // Nine values come before the fractions, so phase[0] is the last of them at index 8.
        // Version 3 has an int at index 9, which must not end up as the height fraction.
        EXPECT_EQ(key.heightFraction, layout.version < 4 ? 1 : 209);
        EXPECT_EQ(key.legFraction, layout.version < 22 ? 0 : 210);
        EXPECT_EQ(key.dynamicsBlend, layout.version < 11 ? 1 : 199 + float(layout.values.size()));
        EXPECT_EQ(Tape().place, Tape().values.size());
    }
}

TEST(CentreOfMassKeyFiles, HeightsOfBothLegsMeetInOneKey) {
    VerticalKeyList list;
    list.records.resize(3);
    for (int i = 0; i < 3; ++i) {
        VerticalKeyRecord& key = list.records.Edit(i);
        key.comHeight = 10.5f * i;
        key.dynamicsBlend = 0.25f;
        for (int leg = 0; leg < 2; ++leg) {
            key.reach[leg] = float(100 + 10 * i + leg);
            key.phase[leg] = (i + leg) % 4;
        }
    }
    Tape() = {};
    // Each leg writes its own count and keys, so the tape has two halves of equal length. Reading
    // goes in the same order and joins them into one list.
    for (int leg : {0, 1}) WriteVerticalKeys(list, leg);
    const std::size_t length = Tape().values.size();

    Tape().Rewind();
    VerticalKeyList read;
    for (int leg : {0, 1}) ReadVerticalKeys(read, leg);
    ASSERT_EQ(read.records.size(), 3);
    EXPECT_EQ(read.records[2].comHeight, 21);
    EXPECT_EQ(read.records[2].reach[0], 120);
    EXPECT_EQ(read.records[2].reach[1], 121);
    EXPECT_EQ(read.records[2].phase[1], 3);

    // Senseless counts, and files cut anywhere, fail and leave no keys.
    for (const int count : {-1, 2, 4, 1 << 30}) {
        Tape().Rewind();
        // The middle of the tape is the count of the second leg. Even 2 and 4 must fail, as the
        // first leg has brought 3 keys.
        Tape().values[length / 2] = count;
        for (int leg : {0, 1}) ReadVerticalKeys(read, leg);
        EXPECT_FALSE(Tape().good) << count;
        EXPECT_TRUE(read.records.empty()) << count;
    }
    // The last pass reads an empty tape, without even a count.
    while (!Tape().values.empty()) {
        Tape().values.pop_back();
        Tape().Rewind();
        for (int leg : {0, 1}) ReadVerticalKeys(read, leg);
        EXPECT_FALSE(Tape().good);
        EXPECT_TRUE(read.records.empty());
    }
}

}  // namespace
}  // namespace kavel
