// Lists of a rig's tracks, and what else hangs from its nodes.
#include "kavel/plugin/controllers/rig_tracks.h"

#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Checks the functions that gather tracks and nodes of a rig: what they return, in which order and
// what they leave out. The tests build a rig, hang boxes from it or select a node, and compare the
// answers with lists written out by hand. Tracks are first reduced to the ids of their parts, so
// the number of links in a part doesn't matter.
class RigTracks : public RigTest {
  protected:
    static std::vector<int> PartsOf(const std::vector<KavSlaveControl*>& tracks) {
        std::vector<int> parts;
        for (const KavSlaveControl* track : tracks) {
            // Only neighbours are merged: Spine, Spine, Neck gives Spine, Neck, but Spine, Neck,
            // Spine stays as it is. A part whose tracks were scattered would thus fail the
            // comparison.
            if (parts.empty() || parts.back() != track->part) parts.push_back(track->part);
        }
        return parts;
    }
};

TEST_F(RigTracks, FollowOneOrder) {
    KavMaster& rig = MakeRig({.arms = 0, .tailLinks = 2});
    const std::vector<int> expected = {part::Turn,    part::Horizontal, part::Vertical, part::Pelvis,
                                       part::LeftLeg, part::RightLeg,   part::LeftToes, part::RightToes,
                                       part::Spine,   part::Neck,       part::Head,     part::Tail};
    EXPECT_EQ(PartsOf(CollectRigPartControllers(rig)), expected);
    // With true only tracks of selected nodes count, and nothing is selected yet.
    EXPECT_TRUE(CollectRigPartControllers(rig, true).empty());
    INode *centre = rig.GetNode(part::Horizontal, 0), *head = rig.GetNode(part::Head, 0);
    core->Select(head);
    EXPECT_EQ(PartsOf(CollectRigPartControllers(rig, true)), std::vector<int>{part::Head});

    const auto body = CollectNodeTracks(centre);
    // One node carries three tracks here. Their order differs from that of the whole rig, where
    // Turn comes first.
    EXPECT_EQ(PartsOf(body), (std::vector<int>{part::Horizontal, part::Vertical, part::Turn}));
    EXPECT_EQ(GetTrackLabel(*CollectNodeTracks(head)[0]), head->Name());
    // A position of 0 means that the label starts with the node's name. Tracks that share a node
    // need more than that to be told apart.
    EXPECT_EQ(GetTrackLabel(*body[0]).find(centre->Name()), 0u);
    EXPECT_NE(GetTrackLabel(*body[0]), GetTrackLabel(*body[1]));
    EXPECT_TRUE(CollectNodeTracks(AddBox("Ball", {0, 0, 0})).empty());
    EXPECT_TRUE(CollectNodeTracks(nullptr).empty());
}

TEST_F(RigTracks, AreMergedByTimeAndOrder) {
    std::vector<int> times;
    // The empty list changes nothing, the third puts 0 and 320 around 160, and the last adds only
    // 640. The times 160 and 480 come twice but are kept once.
    for (const std::vector<int>& added : {std::vector{160, 480}, {}, {0, 160, 320}, {480, 640}}) {
        MergeSortedTimes(times, added);
    }
    EXPECT_EQ(times, (std::vector{0, 160, 320, 480, 640}));

    const std::vector<INode*> before = core->Root()->Subtree();
    INode *ball = AddBox("Ball", {0, 0, 0}), *cup = AddBox("Cup", {0, 0, 0}, ball);
    // Only the new nodes remain, with the parent before its child.
    EXPECT_EQ(TabSubtractOrdered(before, core->Root()->Subtree()), (std::vector<INode*>{ball, cup}));
}

TEST_F(RigTracks, TellWhatBelongsToTheScene) {
    KavMaster& rig = MakeRig();
    INode* hand = rig.GetNode(part::LeftArm, 3);
    INode *cup = AddBox("Cup", {0, 0, 0}, hand), *spoon = AddBox("Spoon", {0, 0, 0}, cup);
    // The spoon hangs from the cup and not from the hand, so children of children are found too.
    EXPECT_EQ(CollectNonRigChildren(rig, {hand}), (std::vector<INode*>{cup, spoon}));

    INode* wall = AddBox("Wall", {0, 0, 0});
    auto* arm = GetPartController(rig, part::LeftArm, 3);
    // The wall is set on link 0 but asked for through link 3 below, so the target counts for the
    // whole arm. The spoon isn't in that answer: of the hanging nodes only the hand's own child
    // is.
    GetPartController(rig, part::LeftArm, 0)->ReplaceReference(1, wall);
    EXPECT_EQ(CollectAttachedNodes(*arm), (std::vector<INode*>{cup, wall}));

    const auto nodes = CollectRigNodesOfMaster(rig);
    EXPECT_EQ(nodes.at(0).node, rig.GetNode(part::Horizontal, 0));
    for (const RigTreeNode& found : nodes) {
        EXPECT_NE(found.node, cup);
        EXPECT_NE(found.node, rig.GetNode(part::Footprints, 0));
    }
    EXPECT_FALSE(IsMasterGone(&rig));
    EXPECT_TRUE(IsMasterGone(nullptr));
}

}  // namespace
