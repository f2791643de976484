/*
 * Runs SharedList against plain vectors. One test applies the same seeded random operations to
 * four lists and four vectors and compares all four pairs after each step, so that a write leaking
 * from one copy into another shows at once. The other counts the callbacks of AlignNeighbours,
 * which must carry an edit as far as it matters without walking the whole list.
 */
#include "kavel/engine/keys/shared_list.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

using namespace kavel;

struct Value {
    int number = 0;
    char size[5000] = {};  // few in a row
};

// Lists that are copied, edited, cut and copied back all the time hold what vectors hold.
TEST(SharedList, CopiesKeepTheirValuesWhateverHappensToOthers) {
    struct {
        SharedList<Value> list;
        std::vector<int> expected;
    } all[4];
    std::mt19937 random(1);
    for (int n = 0; n < 20000; ++n) {
        auto& [list, expected] = all[random() % 4];
        // An empty list yields index 0, where Insert still works; Erase and Edit need an element
        // and are skipped.
        const std::size_t count = expected.size(), i = count ? random() % count : 0;
        Value value;
        value.number = n;
        switch (random() % 8) {
            case 0:
            case 1:
                list.push_back(value);
                expected.push_back(n);
                break;
            case 2:
                list.Insert(i, value);
                expected.insert(expected.begin() + i, n);
                break;
            case 3:
                if (count == 0) break;
                list.Erase(i);
                expected.erase(expected.begin() + i);
                break;
            case 4:
                if (count > 0) list.Edit(i).number = expected[i] = n;
                break;
            case 5:
                // Cuts in about one of twenty such draws and never to a greater length, so the
                // lists can grow in between.
                if (random() % 20) break;
                list.resize(i);
                expected.resize(i);
                break;
            case 6:
                for (Value& each : list.EditAll()) ++each.number;
                for (int& each : expected) ++each;
                break;
            default: all[random() % 4] = {list, expected};
        }
        for (const auto& [found, wanted] : all) {
            ASSERT_TRUE(std::equal(found.begin(), found.end(), wanted.begin(), wanted.end(),
                                   [](const Value& a, int b) { return a.number == b; }));
        }
    }
}

// Only where something was edited, and as far as that has consequences.
TEST(SharedList, AlignsWhatWasEdited) {
    SharedList<Value> list;
    list.resize(100);
    int calls = 0;
    // Takes over the former number and tells whether that changed anything; where the numbers
    // already agree, a pass has no reason to go on.
    const auto follow = [&calls](const Value& former, Value& value) {
        ++calls;
        return std::exchange(value.number, former.number) != former.number;
    };
    list.AlignNeighbours(1, follow);
    // After the resize all 99 pairs of neighbours are visited, although their numbers agree.
    const int first = std::exchange(calls, 0);
    EXPECT_EQ(first, 99);
    const SharedList<Value> copy = list;
    list.Edit(50).number = 7;
    list.AlignNeighbours(1, follow);
    EXPECT_EQ(list[99].number, 0);  // 50 follows 49 again
    EXPECT_LT(calls, 20);
    list.Edit(0).number = 7;
    list.AlignNeighbours(1, follow);
    EXPECT_EQ(list[99].number, 7);
    EXPECT_EQ(copy[99].number, 0);
    calls = 0;
    for (const int i : {60, 3}) {
        // The inserted 0 becomes 7 like its left neighbour. The 5 then moves to i - 1 with the
        // second erasure and must become 7 as well.
        list.Insert(i, copy[0]);
        list.AlignNeighbours(1, follow);
        list.Edit(i).number = 5;
        list.Erase(i + 1);
        list.Erase(i - 1);
        list.AlignNeighbours(1, follow);
        for (const Value& value : list) EXPECT_EQ(value.number, 7);
    }
    // Four passes share this limit; one full walk over 101 values would alone take 100 calls.
    EXPECT_LT(calls, 100);
}

}  // namespace
