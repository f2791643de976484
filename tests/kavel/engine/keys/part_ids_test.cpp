/*
 * Compares the id predicates, name table, side and group lookups and link roles with rules written
 * out here. The loops also run past the valid ids, so the answers for unknown ones are pinned too.
 */
#include "kavel/engine/keys/part_ids.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

namespace kavel {
namespace {

TEST(PartIds, RangesMeetWithoutOverlap) {
    for (int id = -10; id < 700; ++id) {
        // Adding the predicates counts how many claim the id. The sum must be 1 for a known id and
        // 0 for others, so both overlaps and gaps fail.
        const int kinds =
            IsStandardPartId(id) + IsDummyPartId(id) + IsTwistLinkId(id) + IsXtraId(id) + IsXtraBaseId(id);
        const bool known = (id >= 0 && id < 30) || (id >= 100 && id < 110) || (id >= 200 && id < 600);
        EXPECT_EQ(kinds, known) << id;
        const int category = id >= 200 && id < 400 ? 200 : id >= 400 && id < 600 ? 400 : id;
        EXPECT_EQ(GetPartIdCategory(id), category) << id;
    }
    std::set<std::string> names;
    for (const BodyPartName& entry : BodyPartNameTable) names.insert(entry.name);
    EXPECT_EQ(names.size(), 32u);
    EXPECT_EQ(BodyPartNameTable[18].name, std::string("pony2"));
    EXPECT_EQ(BodyPartNameTable[22].id, 100);
    EXPECT_EQ(BodyPartNameTable[31].id, 109);
}

TEST(PartIds, GroupsAndSides) {
    // Pairs are stored with the smaller id first, and the lookup below sorts a and b the same way.
    const std::set<std::pair<int, int>> groups = {{0, 2}, {1, 3}, {4, 6}, {5, 7}, {10, 16}};
    for (int a = -1; a < 30; ++a) {
        EXPECT_EQ(GetOppositePartId(a), a >= 0 && a < 8 ? (a % 2 ? a - 1 : a + 1) : -1) << a;
        EXPECT_EQ(IsNotRightSidePartId(a), !(a == 1 || a == 3 || a == 5 || a == 7)) << a;
        for (int b = -1; b < 30; ++b)
            EXPECT_EQ(IsSamePartGroup(a, b), a == b || groups.count({std::min(a, b), std::max(a, b)}))
                << a << " " << b;
    }
    int limb = -5, digits = -5;
    EXPECT_FALSE(GetLimbGroupParts(8, &limb, &digits));
    // A part without a limb group leaves the outputs untouched.
    EXPECT_EQ(limb, -5);
    EXPECT_TRUE(GetLimbGroupParts(7, &limb, &digits));
    EXPECT_EQ(limb, 5);
    EXPECT_EQ(digits, 7);
}

TEST(PartIds, LinkRolesOfLimbs) {
    // Columns start at link -1, hence the + 1 below. Without a horse link, a leg reaches role 5
    // one index sooner.
    const int roles[3][6] = {
        {-1, 3, 0, 1, 2, 5},  // arm
        {-1, 0, 1, 4, 2, 5},  // leg with horse link
        {-1, 0, 1, 2, 5, 5},  // leg
    };
    for (int link = -1; link < 5; ++link) {
        EXPECT_EQ(LinkRoleOfIndex(link, false, false), roles[0][link + 1]) << link;
        EXPECT_EQ(LinkRoleOfIndex(link, true, true), roles[1][link + 1]) << link;
        EXPECT_EQ(LinkRoleOfIndex(link, true, false), roles[2][link + 1]) << link;
    }
}

}  // namespace
}  // namespace kavel
