/*
 * Checks the tables in which a master files its nodes, dummies and link states by part and link.
 * Entries have to be found where they were put, and numbers outside the tables are ignored when
 * writing and give null or 0 when reading.
 */
#include "kavel/plugin/master/node_tables.h"
#include "tests/kavel/plugin/master/small_rig.h"

namespace {

using namespace kavel;

class NodeTables : public PluginTest {
  protected:
    KavMaster master{1};
    INode* node = AddBox("A", {0, 0, 0});
};

TEST_F(NodeTables, FindWhatWasPutThere) {
    struct Place {
        int part, link;
        bool isDummy;
    };
    // The places lie at or near the ends of the ranges: link 24 is the last link, 21 the last
    // ordinary part, and 100 and 109 bound a range of their own.
    for (Place place : {Place{0, 24, false}, Place{21, 0, false}, Place{100, 0, false}, Place{109, 9, false},
                        Place{205, 3, false}, Place{23, 4, true}, Place{401, 0, true}}) {
        SCOPED_TRACE(place.part);
        auto find = [&] {
            return place.isDummy ? GetDummyNode(master, place.part, place.link)
                                 : master.GetNode(place.part, place.link);
        };
        EXPECT_EQ(find(), nullptr);
        place.isDummy ? SetDummyNode(master, place.part, place.link, node)
                      : SetNode(master, place.part, place.link, node);
        EXPECT_EQ(find(), node);
    }
    EXPECT_EQ(LookupNode(master, 1, 4, true), node) << "row 1 of the dummies is part 23";
    // Part 205 is number 5 counted from 200, so numbers 0 to 5 make six.
    EXPECT_EQ(GetXtraNodeCount(master), 6) << "Xtra 5 makes those before it";
}

TEST_F(NodeTables, HoldNothingOutsideTheirParts) {
    // These numbers lie just outside the valid ranges, as 22 after 21 or 99 and 110 around 100 to
    // 109, or far beyond them.
    for (int part : {-1, 22, 99, 110, 199, 400, 600}) {
        SetNode(master, part, 0, node);
        EXPECT_EQ(master.GetNode(part, 0), nullptr) << part;
    }
    for (int link : {-1, 25}) {
        SetNode(master, 8, link, node);
        SetLinkState(master, 8, link, 2);
        EXPECT_EQ(master.GetNode(8, link), nullptr) << link;
        EXPECT_EQ(GetLinkState(master, 8, link), 0) << link;
    }
    EXPECT_EQ(GetXtraNodeCount(master), 0);
}

TEST_F(NodeTables, NoteWhatMovedForEveryLink) {
    // Part 200 has a place for link states only once an Xtra exists.
    SetXtraNodeCount(master, 1);
    for (int part : {0, 21, 200}) {
        SCOPED_TRACE(part);
        EXPECT_EQ(GetLinkState(master, part, 24), 0);
        SetLinkState(master, part, 24, 2);
        EXPECT_EQ(GetLinkState(master, part, 24), 2);
        EXPECT_EQ(GetLinkState(master, part, 23), 0);
    }
}

}  // namespace
