// The nodes of a new rig: which there are, how they hang together and what they are called.
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/body_kinds.h"
#include "kavel/figure/node_names.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

class RigNodes : public RigTest {
  protected:
    // The names from a node up to the rig's root, without the root's.
    std::string Way(const char* part) {
        INode* node = core->FindNode((root + " " + part).c_str());
        if (!node) return "";
        std::string way;
        for (; node && !node->IsRoot() && node->Name() != root; node = node->Parent()) {
            EXPECT_EQ(std::string(node->Name()).rfind(root + " ", 0), 0u) << node->Name();
            way += (way.empty() ? "" : ", ") + std::string(node->Name()).substr(root.size() + 1);
        }
        EXPECT_TRUE(node && node->Name() == root) << part << " hangs from another root";
        return way;
    }
    KavMaster& Make(const RigStructure& structure) {
        KavMaster& master = MakeRig(structure);
        INode* centre = master.GetNode(part::Horizontal, 0);
        root = centre ? centre->Name() : "";
        return master;
    }
    std::string root;
};

TEST_F(RigNodes, HangTogetherAsInABody) {
    Make({.neckLinks = 2, .tailLinks = 2, .ponytailLinks = {1, 0}, .fingerLinks = 2, .toeLinks = 1});
    EXPECT_EQ(root, "Kavel01");
    const char* WAYS[] = {
        "Footsteps",
        "Left Foot, Left Calf, Left Thigh, Pelvis",
        "Left Toe4 Tip, Left Toe4, Left Foot, Left Calf, Left Thigh, Pelvis",
        "Tail Tip, Tail1, Tail, Pelvis",
        "Ponytail A Tip, Ponytail A, Head, Neck1, Neck, Spine3, Spine2, Spine1, Spine, Pelvis",
        "Head Tip, Head, Neck1, Neck, Spine3, Spine2, Spine1, Spine, Pelvis",
        "Right Finger0 Tip, Right Finger01, Right Finger0, Right Hand, Right Forearm, Right Upper Arm, "
        "Right Clavicle, Neck, Spine3, Spine2, Spine1, Spine, Pelvis",
    };
    for (const char* way : WAYS) {
        const std::string first = std::string(way).substr(0, std::string(way).find(','));
        EXPECT_EQ(Way(first.c_str()), way);
    }
}

TEST_F(RigNodes, FollowTheStructure) {
    Make({.trianglePelvis = 1,
          .legLinks = 4,
          .tailLinks = 1,
          .fingerLinks = 3,
          .shortThumb = 1,
          .props = {1, 0},
          .calfTwists = 2,
          .horseTwists = 1});
    EXPECT_EQ(Way("Left Thigh"), "Left Thigh, Spine, Pelvis");
    EXPECT_EQ(Way("Tail"), "Tail, Spine, Pelvis");
    EXPECT_EQ(Way("Prop A"), "Prop A");
    EXPECT_EQ(Way("Left Foot"), "Left Foot, Left Horse Link, Left Calf, Left Thigh, Spine, Pelvis");
    EXPECT_EQ(Way("Right Calf Twist1"), "Right Calf Twist1, Right Calf Twist, Right Thigh, Spine, Pelvis");
    EXPECT_EQ(Way("Left Horse Link Twist"), "Left Horse Link Twist, Left Calf, Left Thigh, Spine, Pelvis");
    // The thumb lacks its last link.
    EXPECT_EQ(Way("Left Finger02"), "");
    EXPECT_EQ(Way("Left Finger0 Tip").rfind("Left Finger0 Tip, Left Finger01, Left Finger0, Left Hand", 0),
              0u);
    EXPECT_EQ(Way("Left Finger1 Tip").rfind("Left Finger1 Tip, Left Finger12, Left Finger11", 0), 0u);
}

TEST_F(RigNodes, LackArmsWithAllThatHangsFromThem) {
    KavMaster& master = Make({.arms = 0, .legLinks = 4, .forearmTwists = 2, .horseTwists = 2});
    for (INode* node : core->Root()->Subtree()) {
        for (const char* word : {"Clavicle", "Arm", "arm", "Hand", "Finger"})
            EXPECT_EQ(std::string(node->Name()).find(word), std::string::npos) << node->Name();
    }
    EXPECT_EQ(Way("Left Horse Link Twist"), "Left Horse Link Twist, Left Calf, Left Thigh, Pelvis");
    EXPECT_EQ(master.GetNode(part::LeftArm, 0), nullptr);
}

TEST_F(RigNodes, KeepTheShortThumbWholeWhereItIsAlone) {
    Make({.fingers = 1, .fingerLinks = 2, .shortThumb = 1});
    EXPECT_EQ(Way("Left Finger0 Tip").rfind("Left Finger0 Tip, Left Finger01, Left Finger0, Left Hand", 0),
              0u);
}

TEST_F(RigNodes, FollowTheNameOfTheRig) {
    KavMaster& master = Make({});
    master.GetNode(part::Horizontal, 0)->SetName("Ada");
    RenameAllNodes(master);
    EXPECT_TRUE(core->FindNode("Ada Left Finger0 Tip"));
    for (INode* node : core->Root()->Subtree()) {
        EXPECT_TRUE(node->IsRoot() || std::string(node->Name()).rfind("Ada", 0) == 0) << node->Name();
    }
}

TEST_F(RigNodes, ShowWhichPartTheyAre) {
    KavMaster& master = Make({});
    EXPECT_EQ(master.GetNode(part::LeftLeg, 1)->WireColour(), 0xB11C1Cu);
    EXPECT_EQ(master.GetNode(part::LeftFingers, 2)->WireColour(), 0x060686u);
    EXPECT_EQ(master.GetNode(part::LeftFingers, 3)->WireColour(), 0x88086Cu);
    EXPECT_EQ(master.GetNode(part::Head, 0)->WireColour(), 0xF0CAA6u);
    EXPECT_NE(MakeRig().GetNode(part::Head, 0)->WireColour(), 0xF0CAA6u) << "only of a rig that is alone";
}

// Scene files store these numbers.
TEST_F(RigNodes, ShowTheMeshesOfTheirBodyStyle) {
    struct Row {
        int part, link;
        int kinds[4];  // by body style
        float first, second;
    };
    const Row ROWS[] = {
        {part::LeftArm, 0, {28, 28, 28, 0}, 0.1f, 0.1f},
        {part::RightArm, 2, {22, 22, 22, 22}, 0, 0},
        {part::LeftArm, 3, {26, 26, 26, 0}, 0.2f, 0.2f},
        {part::LeftFingers, 3, {3, 3, 3, 0}, 0.2f, 0.2f},
        {part::RightLeg, 0, {16, 16, 16, 16}, 0, 0},
        {part::LeftLeg, 1, {17, 36, 36, 17}, 0, 0},
        {part::LeftLeg, 2, {11, 11, 11, 11}, 9, 36},
        {part::RightToes, 0, {30, 30, 30, 30}, 0.5f, 0.5f},
        {part::Spine, 2, {9, 9, 9, 9}, 0, 0},
        {part::Tail, 0, {32, 32, 32, 0}, 0.1f, 0.15f},
        {part::Pelvis, 0, {25, 25, 25, 14}, 0.3f, 0.3f},
        {part::Horizontal, 0, {4, 4, 4, 4}, 8, 8},
        {part::Neck, 0, {24, 24, 24, 0}, 0.2f, 0.2f},
        {part::Footprints, 0, {10, 10, 10, 10}, 6, 6},
        {part::LeftCalfTwist, 0, {0, 0, 0, 0}, 0.1f, 0.1f},
    };
    KavMaster& master = Make({.tailLinks = 1, .calfTwists = 1});
    float* foot = master.records.record->legs[1].hand.size;
    foot[HeelLength] = 9;  // behind the ankle
    foot[FrontLength] = 36;
    StoreLinkDimensions(*master.evaluation.postMatrices,
                        *master.records.record);  // or the old ones come back
    for (int style : {0, 1, 2, 3}) {
        master.SetBodyType(style);
        for (const Row& row : ROWS) {
            SCOPED_TRACE(testing::Message()
                         << "part " << row.part << " link " << row.link << " style " << style);
            const SkelObject* mesh = GetSkelObject(master.GetNode(row.part, row.link));
            ASSERT_TRUE(mesh);
            EXPECT_EQ(mesh->style, style);
            EXPECT_EQ(mesh->kind, row.kinds[style]);
            if (IsTwistLinkId(row.part) && style == 0) {
                EXPECT_EQ(mesh->dim1, 0.05f);
            } else if (row.part == part::LeftArm && row.link == 3 && style == 3) {
                EXPECT_EQ(mesh->dim2, 0.4f);
            } else {
                EXPECT_EQ(mesh->dim1, row.first);
                EXPECT_EQ(mesh->dim2, row.second);
            }
        }
    }
    master.SetBodyType(4);
    EXPECT_EQ(master.GetBodyType(), 3);

    SkeletonRecord& record = *master.records.record;
    master.SetBodyType(0);
    record.knuckles = 1;
    UpdateHandObjects(master, true);
    auto kind = [&](int part, int link) { return GetSkelObject(master.GetNode(part, link))->kind; };
    EXPECT_EQ(kind(part::LeftArm, 3), 40);
    EXPECT_EQ(kind(part::RightArm, 3), 39);
    EXPECT_EQ(kind(part::LeftFingers, 3), 41);
    EXPECT_EQ(kind(part::LeftFingers, 4), 3);
    record.foreFeet = 1;
    UpdateHandObjects(master, false);
    EXPECT_EQ(kind(part::LeftFingers, 3), 38);
}

}  // namespace
