/*
 * Checks a bit array, a table of plain elements and a string class, mostly at the edges: indices
 * out of range, sizes that shrink and grow again, and null input. The bit array goes through one
 * long chain of steps for several sizes, where each step builds on the bits left by the one
 * before. The table is filled with a record whose assignment reports a failure, so it passes only
 * if elements are moved as raw bytes.
 */
#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "platform/host/base/bit_array.h"
#include "platform/host/base/cstr.h"
#include "platform/host/base/tab.h"

namespace {

TEST(BitArray, KeepsItsBitsAcrossSizes) {
    for (int size : {1, 26, 32, 33, 64, 10000}) {
        SCOPED_TRACE(size);
        BitArray bits(size);
        EXPECT_FALSE(bits.AnySet());
        bits.Set(0);
        bits.Set(size - 1);
        bits.Set(size);
        bits.Set(-1);
        EXPECT_FALSE(bits.Test(size));
        // The writes at size and at -1 are ignored. For size 1 the first and the last bit are the
        // same one, hence a count of 1.
        EXPECT_EQ(bits.CountSet(), size == 1 ? 1 : 2);

        BitArray copy = bits;
        copy.Clear(0);
        EXPECT_TRUE(bits.Test(0));
        BitArray moved = std::move(copy);
        EXPECT_EQ(moved.Test(size - 1), size > 1);

        // With true the bits that still fit are kept. The last size, 5, cuts off all but bit 0,
        // and growing again must fill up with zeros.
        for (int other : {20, 40, 20000, 5}) {
            bits.Resize(other, true);
            EXPECT_EQ(bits.Size(), other);
            EXPECT_TRUE(bits.Test(0));
        }
        EXPECT_EQ(bits.CountSet(), 1);
        bits.Resize(size, true);
        EXPECT_EQ(bits.CountSet(), 1) << "bits cut off came back";
        bits.SetAll();
        EXPECT_EQ(bits.CountSet(), size);
        // Without the second argument a resize clears everything, even when the size stays the
        // same.
        bits.Resize(size);
        EXPECT_FALSE(bits.AnySet());
    }
    BitArray none;
    none.SetAll();
    EXPECT_FALSE(none.AnySet());
    EXPECT_LE(sizeof(BitArray), 16u);
}

// A record as plug-ins keep them: its own assignment must never run.
struct Named {
    char name[16];
    int number;
    Named& operator=(const Named&) {
        ADD_FAILURE() << "an element was assigned";
        return *this;
    }
};

TEST(Tab, MovesElementsAsBytes) {
    Tab<Named> records;
    EXPECT_EQ(records.Data(), nullptr);
    for (int i = 0; i < 20; ++i) {
        Named record{{}, i};
        EXPECT_EQ(records.Append(1, &record), i);
    }
    records.RemoveAt(0, 5);
    // After the removal the numbers run from 5 to 19, so element 13 is 18 and the copied pair is
    // 18 and 19. The source lies in the storage that the insertion shifts.
    records.InsertAt(1, 2, &records[13]);  // from its own storage
    EXPECT_EQ(records.Count(), 17);
    const int expected[] = {5, 18, 19, 6};
    for (int i = 0; i < 4; ++i) EXPECT_EQ(records[i].number, expected[i]);
    records.Sort([](const void* a, const void* b) {
        return static_cast<const Named*>(b)->number - static_cast<const Named*>(a)->number;
    });
    EXPECT_EQ(records[0].number, 19);
    EXPECT_EQ(records[16].number, 5);
}

TEST(Tab, CountsAndStorage) {
    Tab<int*> table;
    table.SetCount(3);
    for (int* pointer : table) EXPECT_EQ(pointer, nullptr);
    int number = 0;
    table[2] = &number;
    Tab<int*> copy = table;
    table.SetCount(0);
    // A count of zero keeps the storage, unlike Free, so the old pointer may still lie there.
    // Growing again has to clear it.
    EXPECT_NE(table.Data(), nullptr);
    table.SetCount(3);
    EXPECT_EQ(table[2], nullptr) << "an old element came back";
    EXPECT_EQ(copy[2], &number);
    // The number to remove is cut down to what is there, so only element 0 remains.
    copy.RemoveAt(1, 100);
    EXPECT_EQ(copy.Count(), 1);
    copy.Free();
    EXPECT_EQ(copy.Data(), nullptr);
}

TEST(CStr, ComparesExactly) {
    CStr text("Left");
    EXPECT_EQ(text + " Hand", CStr("Left Hand"));
    EXPECT_NE(text, "left");
    EXPECT_TRUE(CStr(nullptr).IsEmpty());
    std::string longText(14223, 'x');
    EXPECT_EQ(CStr(longText.c_str()).Length(), 14223);
}

}  // namespace
