// A finished rig gets another structure. Its nodes must then be those that a new rig of this structure has,
// and nodes of links that stay must be the same nodes.
#include <functional>
#include <map>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/arms_and_digits.h"
#include "kavel/figure/link_counts.h"
#include "kavel/figure/node_fitting.h"
#include "kavel/figure/previous_link_counts.h"
#include "kavel/geometry/skel_object.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// For each node, by its part's name: the parent, the numbers by which the controller evaluates it, and the
// mesh.
using Tree = std::map<std::string, std::string>;

class StructureChange : public RigTest {
  protected:
    static std::string PartOf(KavMaster& rig, INode* node) {
        const std::string root = rig.GetNode(part::Horizontal, 0)->Name(), name = node->Name();
        return name == root ? "-" : name.substr(std::min(name.size(), root.size() + 1));
    }
    static std::map<std::string, INode*> NodesOf(KavMaster& rig) {
        std::map<std::string, INode*> nodes;
        for (INode* node : rig.GetNode(part::Horizontal, 0)->Subtree()) nodes[PartOf(rig, node)] = node;
        return nodes;
    }
    static Tree TreeOf(KavMaster& rig) {
        Tree tree;
        for (const auto& [name, node] : NodesOf(rig)) {
            int part = -1, link = -1;
            EXPECT_EQ(GetMasterPartLink(node, &part, &link), &rig) << name;
            INode* listed = IsDummyPartId(part) || IsXtraBaseId(part) ? GetDummyNode(rig, part, link)
                                                                      : rig.GetNode(part, link);
            EXPECT_EQ(listed, node) << name << " is not where the rig looks for it";
            tree[name] = (node->Parent()->IsRoot() ? "" : PartOf(rig, node->Parent())) + " " +
                         std::to_string(part) + "/" + std::to_string(link);
            if (const SkelObject* mesh = GetSkelObject(node)) {
                tree[name] += " mesh " + std::to_string(mesh->kind);
                if (part == part::Spine)
                    tree[name] +=
                        " " + std::to_string(mesh->linkIndex) + "/" + std::to_string(mesh->linkCount);
            }
        }
        return tree;
    }
    // In a body style whose meshes differ with the structure.
    KavMaster& Make(const RigStructure& structure) {
        KavMaster& rig = MakeRig(structure);
        rig.SetBodyType(1);
        return rig;
    }
    static int NodeCount(KavMaster& rig) {
        INodeTab nodes;
        rig.CollectSystemNodes(nodes, 0);
        return nodes.Count();
    }
};

struct Change {
    const char* what;
    RigStructure from, to;
    std::function<void(KavMaster&)> apply;
};

void SetLinks(KavMaster& rig, std::initializer_list<int> parts, int links) {
    for (int part : parts) SetPartLinkCount(rig, part, links, true);
}

void SetDigits(KavMaster& rig, std::initializer_list<int> parts, int digits, int links, bool shortThumb) {
    for (int part : parts) SetDigitStructure(rig, part, digits, links, true, shortThumb, false);
    rig.records.record->shortThumb = shortThumb;
}

std::unique_ptr<SkeletonRecord> CopyOf(const SkeletonRecord& record) {
    auto copy = std::make_unique<SkeletonRecord>(true, record.scaledDisplay != 0);
    CopyStructureAndPosture(*copy, record, false);
    return copy;
}

const std::initializer_list<int> HANDS = {part::RightFingers, part::LeftFingers};
const std::initializer_list<int> FEET = {part::RightToes, part::LeftToes};
const std::initializer_list<int> LEGS = {part::RightLeg, part::LeftLeg};

const Change CHANGES[] = {
    {"longer spine", {}, {.spineLinks = 7}, [](auto& rig) { SetLinks(rig, {part::Spine}, 7); }},
    {"shorter spine", {}, {.spineLinks = 1}, [](auto& rig) { SetLinks(rig, {part::Spine}, 1); }},
    {"longer neck", {}, {.neckLinks = 5}, [](auto& rig) { SetLinks(rig, {part::Neck}, 5); }},
    {"shorter neck", {.neckLinks = 5}, {}, [](auto& rig) { SetLinks(rig, {part::Neck}, 1); }},
    {"new tail", {}, {.tailLinks = 3}, [](auto& rig) { SetLinks(rig, {part::Tail}, 3); }},
    {"new tail on the spine",
     {.trianglePelvis = 1},
     {.trianglePelvis = 1, .tailLinks = 3},
     [](auto& rig) { SetLinks(rig, {part::Tail}, 3); }},
    {"shorter tail", {.tailLinks = 3}, {.tailLinks = 2}, [](auto& rig) { SetLinks(rig, {part::Tail}, 2); }},
    {"no tail", {.tailLinks = 3}, {}, [](auto& rig) { SetLinks(rig, {part::Tail}, 0); }},
    {"ponytails",
     {.ponytailLinks = {0, 4}},
     {.ponytailLinks = {2, 0}},
     [](auto& rig) {
         SetLinks(rig, {part::Pony1}, 2);
         SetLinks(rig, {part::Pony2}, 0);
     }},
    {"horse links", {}, {.legLinks = 4}, [](auto& rig) { SetLinks(rig, LEGS, 4); }},
    {"no horse links, nor their twists",
     {.legLinks = 4, .calfTwists = 1, .horseTwists = 2},
     {.calfTwists = 1},
     [](auto& rig) { SetLinks(rig, LEGS, 3); }},
    {"props",
     {.props = {1, 0}},
     {.props = {0, 1}},
     [](auto& rig) {
         SetLinks(rig, {part::Prop1}, 0);
         SetLinks(rig, {part::Prop2}, 1);
         SetLinks(rig, {part::Prop2}, 1);
     }},
    {"other twists",
     {.thighTwists = 1, .calfTwists = 3},
     {.thighTwists = 4, .calfTwists = 2},
     [](auto& rig) {
         SetLinks(rig, {part::LeftThighTwist, part::RightThighTwist}, 4);
         SetLinks(rig, {part::LeftCalfTwist, part::RightCalfTwist}, 2);
     }},
    {"fewer fingers", {}, {.fingers = 2}, [](auto& rig) { SetDigits(rig, HANDS, 2, 3, false); }},
    {"more fingers, with short thumbs",
     {.fingers = 2, .fingerLinks = 2},
     {.fingerLinks = 4, .shortThumb = 1},
     [](auto& rig) { SetDigits(rig, HANDS, 5, 4, true); }},
    {"whole thumbs",
     {.shortThumb = 1},
     {.shortThumb = 0},
     [](auto& rig) { SetDigits(rig, HANDS, 5, 3, false); }},
    {"no fingers", {}, {.fingers = 0}, [](auto& rig) { SetDigits(rig, HANDS, 0, 3, false); }},
    {"other toes",
     {.toes = 3, .toeLinks = 3},
     {.toes = 4, .toeLinks = 1},
     [](auto& rig) { SetDigits(rig, FEET, 4, 1, false); }},
    {"no arms",
     {.forearmTwists = 2},
     {.arms = 0, .forearmTwists = 2},
     [](auto& rig) { SetArms(rig, 0, true); }},
    {"arms, with the fingers and twists that they were to have",
     {.arms = 0, .fingers = 4, .forearmTwists = 2},
     {.fingers = 4, .forearmTwists = 2},
     [](auto& rig) { SetArms(rig, 1, true); }},
    {"no twists", {.forearmTwists = 2, .calfTwists = 3}, {}, [](auto& rig) { SetTwistLinks(rig, false); }},
};

TEST_F(StructureChange, GivesTheNodesOfANewRig) {
    for (const Change& change : CHANGES) {
        SCOPED_TRACE(change.what);
        KavMaster& changed = Make(change.from);
        KavMaster& made = Make(change.to);
        const auto former = NodesOf(changed);
        const Tree goal = TreeOf(made);
        const Tree start = TreeOf(changed);
        theHold.Begin();
        SaveUndo(changed, 2);
        change.apply(changed);
        theHold.Accept(change.what);
        EXPECT_EQ(TreeOf(changed), goal);
        theHold.Undo();
        EXPECT_EQ(TreeOf(changed), start) << "undone";
        EXPECT_EQ(NodeCount(changed), std::ssize(start)) << "undone";
        EXPECT_EQ(NodesOf(changed), former) << "undone";
        theHold.Redo();
        EXPECT_EQ(TreeOf(changed), goal) << "redone";
        EXPECT_EQ(NodeCount(changed), std::ssize(goal));
        for (const auto& [name, node] : NodesOf(changed)) {
            EXPECT_TRUE(!former.contains(name) || node == former.at(name)) << name << " was made anew";
        }
    }
}

// A file brings a whole figure at once, in both directions.
TEST_F(StructureChange, FollowsAnotherRecord) {
    for (const Change& change : CHANGES) {
        SCOPED_TRACE(change.what);
        KavMaster& a = Make(change.from);
        KavMaster& b = Make(change.to);
        const Tree treeOfA = TreeOf(a), treeOfB = TreeOf(b);
        auto become = [](KavMaster& rig, const SkeletonRecord& figure) {
            StorePreviousLinkCounts(rig.records.record);
            CopyStructureAndPosture(*rig.records.record, figure, false);
            FitNodesToRecord(rig);
        };
        const auto former = CopyOf(*a.records.record);
        become(a, *b.records.record);
        EXPECT_EQ(TreeOf(a), treeOfB);
        become(b, *former);
        EXPECT_EQ(TreeOf(b), treeOfA);
    }
}

// Somebody who bows still does so with a shorter spine, and the tail points where it did.
TEST_F(StructureChange, KeepsTheBendsOfTheMotion) {
    constexpr int CHAINS[] = {part::Spine, part::Neck, part::Tail};
    for (const int links : {2, 6}) {
        KavMaster& rig = MakeMovingRig({.neckLinks = 3, .spineLinks = 4, .tailLinks = 3});
        const auto endOf = [&rig](int part) {
            const int last = GetLinkCount(*rig.records.record, part) - 1;
            return rig.GetNode(part, last)->WorldMatrix(TicksPerSecond);
        };
        std::map<int, Matrix3> former;
        for (const int part : CHAINS) former[part] = endOf(part);
        EnterFigureMode(rig);
        for (const int part : CHAINS) SetLinks(rig, {part}, links);
        ExitFigureMode(rig, false);
        for (const int part : CHAINS)
            for (int axis = 0; axis < 3; ++axis)
                EXPECT_GT(Dot(Normalize(endOf(part).Row(axis)), Normalize(former[part].Row(axis))), 0.999f)
                    << "part " << part << " with " << links << " links, axis " << axis;
    }
}

TEST_F(StructureChange, TakesHandsWithKnucklesFromAFile) {
    const std::string file = testing::TempDir() + "structure_changes_test.fig";
    KavMaster &figure = MakeRig({.toes = 2}), &rig = MakeRig({.arms = 0});
    EnterFigureMode(figure);
    figure.SetKnuckles(1);
    figure.SetNumFingers(3);
    ScaleNode(figure, {2, 1, 1}, 0, figure.GetNode(part::LeftArm, 3));
    ExitFigureMode(figure, false);
    ASSERT_TRUE(figure.SaveFigFile(file.c_str()));
    EnterFigureMode(rig);
    ASSERT_TRUE(rig.LoadFigFile(file.c_str(), false, false));
    EXPECT_EQ(TreeOf(rig), TreeOf(figure));
    const auto hand = [](KavMaster& of) { return of.GetKavelScale(0, of.GetNode(part::LeftArm, 3)).s; };
    EXPECT_NEAR(Length(hand(rig) - hand(figure)), 0, 0.01f);
}

TEST_F(StructureChange, RemembersTheTwistsThatWereSwitchedOff) {
    KavMaster& rig = MakeRig({.legLinks = 4, .forearmTwists = 2, .calfTwists = 3, .horseTwists = 1});
    const Tree former = TreeOf(rig);
    SetTwistLinks(rig, false);
    EXPECT_EQ(std::ssize(TreeOf(rig)), std::ssize(former) - 12);
    SetTwistLinks(rig, true);
    EXPECT_EQ(TreeOf(rig), former);
}

TEST_F(StructureChange, RefusesWhatTheRigCannotHold) {
    KavMaster& rig = MakeRig({.calfTwists = 1});
    const Tree former = TreeOf(rig);
    SetLinks(rig, {part::Spine, part::Neck, part::LeftLeg}, 0);
    SetLinks(rig, {part::Spine, part::Tail, part::LeftLeg}, 26);
    SetLinks(rig, {part::Tail, part::LeftCalfTwist}, -1);
    SetLinks(rig, {part::LeftCalfTwist}, 11);
    SetDigits(rig, HANDS, 6, 3, false);
    SetDigits(rig, FEET, 5, 5, false);
    EXPECT_EQ(TreeOf(rig), former);
    EXPECT_EQ(GetLinkCount(*rig.records.record, part::LeftCalfTwist), 1);
}

// The panel goes on with the rig.
TEST_F(StructureChange, LeavesTheSelectionToTheRestOfThePart) {
    KavMaster& rig = MakeRig({.tailLinks = 3});
    auto selected = [&] { return core->SelectedCount() == 1 ? core->SelectedNode(0) : nullptr; };
    core->Select(rig.GetNode(part::Tail, 2));
    SetLinks(rig, {part::Tail}, 2);
    EXPECT_EQ(selected(), rig.GetNode(part::Tail, 0));
    SetLinks(rig, {part::Tail}, 0);
    EXPECT_EQ(selected(), rig.GetNode(part::Horizontal, 0));
    core->Select(rig.GetNode(part::LeftFingers, 14));
    SetArms(rig, 0, true);
    EXPECT_EQ(selected(), rig.GetNode(part::Horizontal, 0));
}

}  // namespace
