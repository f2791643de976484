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
    for (Place place : {Place{0, 24, false}, Place{21, 0, false}, Place{100, 0, false}, Place{109, 9, false},
                        Place{205, 3, false}, Place{23, 4, true}, Place{401, 0, true}}) {
        SCOPED_TRACE(place.part);
        auto find = [&] {
            return place.isDummy ? master.GetDummyNode(place.part, place.link)
                                 : master.GetNode(place.part, place.link);
        };
        EXPECT_EQ(find(), nullptr);
        place.isDummy ? master.SetDummyNode(place.part, place.link, node)
                      : master.SetNode(place.part, place.link, node);
        EXPECT_EQ(find(), node);
    }
    EXPECT_EQ(master.LookupNode(1, 4, true), node) << "row 1 of the dummies is part 23";
    EXPECT_EQ(master.GetXtraNodeCount(), 6) << "Xtra 5 makes those before it";
}

TEST_F(NodeTables, HoldNothingOutsideTheirParts) {
    for (int part : {-1, 22, 99, 110, 199, 400, 600}) {
        master.SetNode(part, 0, node);
        EXPECT_EQ(master.GetNode(part, 0), nullptr) << part;
    }
    for (int link : {-1, 25}) {
        master.SetNode(8, link, node);
        master.SetLinkState(8, link, 2);
        EXPECT_EQ(master.GetNode(8, link), nullptr) << link;
        EXPECT_EQ(master.GetLinkState(8, link), 0) << link;
    }
    EXPECT_EQ(master.GetXtraNodeCount(), 0);
}

TEST_F(NodeTables, NoteWhatMovedForEveryLink) {
    master.SetXtraNodeCount(1);
    for (int part : {0, 21, 200}) {
        SCOPED_TRACE(part);
        EXPECT_EQ(master.GetLinkState(part, 24), 0);
        EXPECT_EQ(master.IsLinkDirty(part, 24), 1);
        master.SetLinkState(part, 24, 2);
        master.SetLinkDirty(part, 24, 0);
        EXPECT_EQ(master.GetLinkState(part, 24), 2);
        EXPECT_EQ(master.IsLinkDirty(part, 24), 0);
        EXPECT_EQ(master.IsLinkDirty(part, 23), 1);
    }
}

}  // namespace
