/*
 * Checks that the extra chains of a rig stay the same chains while their numbers change. A chain's
 * number is its place in a sorted tree, so adding, deleting, renaming or attaching one can
 * renumber others, and records, nodes, keys, layers and mixer filters all have to move along. Most
 * tests build chains with Add, change them and compare the string from Order, which checks the
 * tables against each other on its way. Those about motion note world matrices beforehand and
 * expect the same ones afterwards. Changes of structure need figure mode, while keys are set
 * outside it.
 */
#include <functional>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/arms_and_digits.h"
#include "kavel/figure/link_counts.h"
#include "kavel/figure/xtra_chains.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/track.h"
#include "kavel/mixer/trackgroup.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Each test gets a fresh rig that already counts as being in figure mode. The rig is a member with
// its own initializer, so it exists before the constructor's body touches its record, although it
// is declared further down.
class Xtras : public RigTest {
  protected:
    Xtras() { rig.records.record->figureMode = 1; }

    // Hangs the new chain from the parent if there is one; otherwise it stays where CreateXtra put
    // it. A refused attachment fails the test, but the node is returned all the same.
    INode* Add(const char* name, INode* parent = nullptr, int links = 2) {
        INode* node = rig.CreateXtra(links, name);
        EXPECT_TRUE(!parent || rig.AttachXtra(node, parent));
        return node;
    }
    // Names in the rig's order, indented by how deep they hang. Checks that all tables agree.
    std::string Order() {
        const SkeletonRecord& record = *rig.records.record;
        std::string order;
        EXPECT_EQ(GetXtraNodeCount(rig), GetXtraCount(record));
        for (int i = 0; i < GetXtraCount(record); ++i) {
            const XtraRecord& xtra = *GetXtra(record, i);
            // A chain that hangs from the body has level 1 and gets no dot; one at level 3 gets
            // two, as in "a .b ..c ".
            order += std::string(xtra.treeLevel - 1, '.') + xtra.name + " ";
            // The record counts three entries for each link, so 6 entries mean links 0 and 1.
            for (int link = 0; link < xtra.entryCount / 3; ++link) ExpectNode(XtraIndexToId(i), link);
            // Apart from its links each Xtra has a base node, kept under an id of its own.
            ExpectNode(XtraIndexToBaseId(i), 0);
            int part = 0, link = 0;
            // Asks the scene which part and link the parent node is, and compares that with what
            // the record says. The two can drift apart when parts are renumbered.
            EXPECT_EQ(GetMasterPartLink(rig.GetNode(XtraIndexToId(i), 0)->Parent(), &part, &link), &rig);
            EXPECT_EQ(part, xtra.parentPart) << xtra.name;
            EXPECT_EQ(link, xtra.parentLink) << xtra.name;
            // A side of 0 means no partner. Partners have sides 1 and 2, which add up to 3, and
            // each holds the other's index, so both indices must be renewed whenever the order
            // shifts.
            if (xtra.side) {
                EXPECT_EQ(GetXtra(record, xtra.oppositeIndex)->oppositeIndex, i) << xtra.name;
                EXPECT_EQ(GetXtra(record, xtra.oppositeIndex)->side + xtra.side, 3) << xtra.name;
            }
        }
        return order;
    }
    KavMaster& rig = MakeRig({.tailLinks = 2});

  private:
    // Goes from the number to the node and back again. Links of Xtras are in the node table, base
    // nodes among the dummies, and both must lead to this rig and to the same number.
    void ExpectNode(int part, int link) {
        INode* node = IsXtraId(part) ? rig.GetNode(part, link) : GetDummyNode(rig, part, link);
        int ownPart = 0, ownLink = 0;
        EXPECT_EQ(GetMasterPartLink(node, &ownPart, &ownLink), &rig) << part;
        EXPECT_EQ(ownPart, part);
        EXPECT_EQ(ownLink, link);
    }
};

// Limbs of one side are mirror images of the other's.
TEST_F(Xtras, AreNoMirrorImagesOnAnyLink) {
    for (int part : {part::LeftArm, part::RightArm, part::LeftLeg, part::RightLeg, part::LeftFingers,
                     part::RightFingers, part::LeftToes, part::Spine, part::Head, part::Tail}) {
        for (int link = 0; link < GetPartLinkCount(rig, part); ++link) {
            INode* node = Add("Fin", rig.GetNode(part, link));
            const Matrix3 place = node->WorldMatrix(0);
            // The product is positive for right-handed axes and negative for mirrored ones: plain
            // x, y and z give 1, and with y turned round -1. A chain must not inherit the
            // mirroring of the limb it hangs from.
            EXPECT_GT(Dot(CrossProd(place.Row(0), place.Row(1)), place.Row(2)), 0) << part << " " << link;
            rig.DeleteXtra(node);
        }
    }
}

// Siblings are sorted by name and children follow right after their parent, whatever the order in
// which they were made.
TEST_F(Xtras, StandInTheOrderOfTheirTree) {
    INode* b = Add("b");
    Add("a");
    INode* c = Add("c");
    INode* y = Add("y", b->Child(0));  // its second link
    Add("x", b);
    Add("z", c->Child(0)->Child(0));  // its end
    EXPECT_EQ(Order(), "a b .x .y c .z ");
    // In "a b .x .y c .z " y has index 3. The node made before x must be found there, although x
    // pushed it back.
    EXPECT_EQ(rig.GetNode(XtraIndexToId(3), 0), y);
    // The renamed chain moves behind c and takes its children along.
    rig.SetXtraName(b, "d");
    EXPECT_EQ(Order(), "a c .z d .x .y ");
    // Nodes are named after the rig, the chain and the link, so the second link of y ends in 02.
    EXPECT_EQ(std::string(y->Child(0)->Name()), "Kavel01 y02");

    // What hung from a deleted Xtra stays with the rig.
    EXPECT_TRUE(rig.DeleteXtra(b));
    // The children of the deleted chain move up one level and are sorted among the others there.
    EXPECT_EQ(Order(), "a c .z x y ");
}

TEST_F(Xtras, GetTheLowestFreeNumber) {
    for (int i = 0; i < 3; ++i) AddXtraChain(rig, 1, part::Horizontal, 0);
    // Leaves a gap in the names. The next chain has to fill it and not become Xtra04.
    rig.DeleteXtra(rig.GetNode(201, 0));
    AddXtraChain(rig, 1, part::Horizontal, 0);
    EXPECT_EQ(Order(), "Xtra01 Xtra02 Xtra03 ");
    const SkeletonRecord& record = *rig.records.record;
    // All of them hang from the same node, so their offsets have to differ to keep them apart.
    EXPECT_NE(GetXtra(record, 0)->baseOffset.origin.y, GetXtra(record, 1)->baseOffset.origin.y)
        << "they coincide";
}

TEST_F(Xtras, HavePartnersOnTheOtherSide) {
    INode* ear = Add("ear", rig.GetNode(part::LeftArm, 1));
    INode* tip = Add("tip", ear->Child(0));
    // With true the chains that hang from this one get partners too, so tip is mirrored along with
    // ear.
    INode* opposite = rig.CreateXtraOpposite(ear, true);
    ASSERT_TRUE(opposite);
    EXPECT_EQ(Order(), "ear .tip ear Opposite .tip Opposite ");
    EXPECT_EQ(opposite->Parent(), rig.GetNode(part::RightArm, 1));
    // Partners are matched link by link: the second link of one belongs to the second link of the
    // other.
    EXPECT_EQ(rig.GetXtraOpposite(ear->Child(0)), opposite->Child(0));
    EXPECT_EQ(rig.GetXtraOpposite(tip)->Parent(), opposite->Child(0));
    EXPECT_EQ(GetXtra(*rig.records.record, 0)->side, 1);
    EXPECT_EQ(rig.CreateXtraOpposite(ear, false), nullptr) << "it has one";
    // Deletes only ear itself. Its partner stays and is single again, and tip, which hung from
    // ear, now hangs from the body.
    rig.DeleteXtra(ear);
    EXPECT_EQ(rig.GetXtraOpposite(opposite), nullptr);
    EXPECT_EQ(Order(), "ear Opposite .tip Opposite tip ");
}

TEST_F(Xtras, HavePartnersThatAreTheirMirrorImages) {
    // The rig's plane of symmetry is y = 0, so a mirrored point differs only in the sign of y.
    const auto mirrored = [](const Point3& p) { return Point3(p.x, -p.y, p.z); };
    INode* horn = Add("horn", rig.GetNode(part::LeftArm, 2));
    // Gives horn a partner, so that the last of the parents below is itself an Xtra with a
    // counterpart on the other side.
    rig.CreateXtraOpposite(horn, false);
    // Parents on the left, on the right and in the middle, since the partner's parent is found
    // differently: the matching limb for a side, the same node for the spine or the head.
    INode* const PARENTS[] = {rig.GetNode(part::LeftFingers, 4), rig.GetNode(part::RightToes, 0),
                              rig.GetNode(part::LeftLeg, 1),     rig.GetNode(part::Spine, 1),
                              rig.GetNode(part::Head, 0),        horn->Child(0)};
    for (INode* parent : PARENTS) {
        SCOPED_TRACE(parent->Name());
        INode* first = Add("bent", parent, 3);
        core->Select(first);
        // Moves the chain off its parent and bends two of its links, so that both the offset and
        // the rotations have to be mirrored.
        HostUser::Drag(Interface::TOOL_MOVE, {{3, 5, 2}});
        for (INode* link : {first, first->Child(0)}) {
            core->Select(link);
            HostUser::Drag(Interface::TOOL_ROTATE, {{10, 20, 30}});
        }
        INode* opposite = rig.CreateXtraOpposite(first, false);
        ASSERT_TRUE(opposite);
        for (int link = 0; link < 3; ++link, first = first->Child(0), opposite = opposite->Child(0)) {
            const Matrix3 here = first->WorldMatrix(0), there = opposite->WorldMatrix(0);
            EXPECT_LT(Length(mirrored(here.Translation()) - there.Translation()), 0.01f) << link;
            // Only the first axis is compared. The partner's axes stay right-handed, so not all
            // three can be mirror images at once.
            EXPECT_LT(Length(mirrored(here.Row(0)) - there.Row(0)), 0.001f) << link;
        }
    }
}

TEST_F(Xtras, AreUndoneTogetherWithTheirNodes) {
    INode* b = Add("b", rig.GetNode(part::LeftArm, 2));
    INode* c = Add("c", b);
    // Every change starts from "b .c " and is undone at the end of its round. The lambdas keep
    // using b and c, so undoing the deletion has to bring back the very same nodes.
    struct {
        const char* what;
        std::function<void()> change;
        const char* order;
    } const CHANGES[] = {
        {"add", [&] { rig.CreateXtra(3, "a"); }, "a b .c "},
        {"pair", [&] { rig.CreateXtraOpposite(b, true); }, "b .c b Opposite .c Opposite "},
        {"delete", [&] { rig.DeleteXtra(b); }, "c "},
        {"attach", [&] { rig.AttachXtra(c, rig.GetNode(part::Head, 0)); }, "b c "},
        {"name", [&] { rig.SetXtraName(b, "z"); }, "z .c "},
    };
    for (const auto& [what, change, order] : CHANGES) {
        SCOPED_TRACE(what);
        theHold.Begin();
        change();
        theHold.Accept(what);
        EXPECT_EQ(Order(), order);
        theHold.Undo();
        // Order compares records with nodes, so undo must restore both together; either one alone
        // would fail here.
        EXPECT_EQ(Order(), "b .c ");
        theHold.Redo();
        EXPECT_EQ(Order(), order);
        theHold.Undo();
    }
}

TEST_F(Xtras, KeepTheirMotionOnEveryLayer) {
    INode *a = Add("a", rig.GetNode(part::Head, 0), 3), *b = Add("b"),
          *c = Add("c", rig.GetNode(part::Tail, 0));
    ExitFigureMode(rig, false);
    rig.CreateLayer(1, "upper");
    // Turns b by one radian on the upper layer only, so that the layers differ and a mix-up
    // between them shows.
    rig.SetKavelRotation(QFromAngAxis(1, Point3(0, 0, 1)) * rig.GetKavelRotation(0, b, 0), 0, b, 1);
    // Makes the given layer current before it reads the matrices, and leaves it current.
    const auto places = [&](int layer) {
        rig.SetCurrentLayer(layer);
        rig.UpdateAfterLayerChange();
        return std::vector{b->WorldMatrix(0), c->WorldMatrix(0)};
    };
    // Only b and c are measured: they are the ones whose numbers shift when something changes in
    // front of them.
    const std::vector<Matrix3> before[] = {places(0), places(1)};
    // These changes aren't undone, so each starts from the order the last one left. A capital A
    // sorts before a and so becomes the first Xtra, which is the one the second change deletes.
    struct {
        const char* what;
        std::function<void()> change;
        const char* order;
    } const CHANGES[] = {
        {"add", [&] { rig.CreateXtra(1, "A"); }, "A a b c "},
        {"delete", [&] { rig.DeleteXtra(rig.GetNode(part::FirstXtra, 0)); }, "a b c "},
        {"name", [&] { rig.SetXtraName(a, "z"); }, "b c z "},
    };
    for (const auto& [what, change, order] : CHANGES) {
        SCOPED_TRACE(what);
        // Reading the places left the upper layer current, so each change is made from the lowest
        // one again.
        rig.SetCurrentLayer(0);
        EnterFigureMode(rig);
        change();
        ExitFigureMode(rig, false);
        for (const int layer : {0, 1}) {
            ExpectSame(places(layer), before[layer]);
            EXPECT_EQ(Order(), order) << layer;
        }
    }
    // Goes back to the front without figure mode. The chain has three links, so the keys of b and
    // c have to move by as many places on both layers.
    rig.SetXtraName(a, "a");  // at any time
    for (const int layer : {0, 1}) {
        ExpectSame(places(layer), before[layer]);
        EXPECT_EQ(Order(), "a b c ") << layer;
    }
}

// Others get other numbers then, but files, copies and clips know them by their names.
TEST_F(Xtras, TakeTheMotionThatWasStoredForThem) {
    INode *wing = Add("wing", rig.GetNode(part::Head, 0), 3), *zip = Add("zip");
    const std::string motion = testing::TempDir() + "wings.kav", figure = testing::TempDir() + "wings.fig";
    EXPECT_TRUE(rig.SaveFigFile(figure.c_str()));
    ExitFigureMode(rig, false);
    // Keys at two times for two links of wing and for zip; the pose is later compared at the
    // second of them.
    for (const int time : {0, 1600})
        for (INode* node : {wing, wing->Child(0), zip})
            rig.SetKavelRotation(QFromAngAxis(1, Point3(0, 0, 1)) * rig.GetKavelRotation(time, node, 0), time,
                                 node, 1);
    const auto places = [&] {
        return std::vector{wing->Child(0)->WorldMatrix(1600), zip->WorldMatrix(1600)};
    };
    const std::vector<Matrix3> bent = places();
    // Three links make three steps: two to the last link and one more to the end of the chain.
    INode* tip = wing->Child(0)->Child(0)->Child(0);
    // The box is saved with the motion and then deleted, so it can only be there later if loading
    // the file made it again, on the same node.
    INode* bell = AddBox("Bell", PlaceOf(tip), tip);
    EXPECT_TRUE(rig.SaveKavFile(motion.c_str(), false, true, nullptr, nullptr));
    bell->Delete(0, true);
    // The copy, like the file and the clip, is taken before arrow exists. Arrow sorts before wing
    // and zip and so gives both other numbers than those they were stored with.
    const INodeTab nodes = Nodes({wing, zip});
    IKavelCopy* copy = rig.CopyKavTrack(rig.CreateCopyCollection("wings"), &nodes, 0);
    rig.sources.mixer->InsertTrackgroup(0);
    EXPECT_TRUE(rig.sources.mixer->trackgroups[0]->tracks[0]->AppendClip(motion.c_str(), 0, 0));

    EnterFigureMode(rig);
    rig.CreateXtra(1, "arrow");
    ExitFigureMode(rig, false);
    const std::pair<const char*, std::function<bool()>> ROADS[] = {
        {"file", [&] { return LoadMotionFile(rig, motion.c_str(), {}); }},
        {"copy", [&] { return rig.PasteKavTrack(copy, false, false, false, false); }},
    };
    for (const auto& [name, take] : ROADS) {
        // Empties the keys of every Xtra first, so that the pose can only come from the file or
        // the copy.
        for (const auto& xtra : rig.records.record->xtras) xtra->keys.Clear();
        EXPECT_TRUE(take()) << name;
        SCOPED_TRACE(name);
        ExpectSame(places(), bent);
    }
    ASSERT_TRUE(core->FindNode("Bell"));
    EXPECT_EQ(core->FindNode("Bell")->Parent(), tip);
    // In the mixer the motion comes from the clip and not from the keys.
    rig.EnterMode(ModeMixer, 0);
    ExpectSame(places(), bent);
    // As zz the chain goes behind zip while its clip is in use, and the clip must still drive the
    // right chains.
    rig.SetXtraName(wing, "zz");
    ExpectSame(places(), bent);
    rig.SetXtraName(wing, "wing");
    EnterFigureMode(rig);
    // The figure was saved without arrow, so loading it removes that chain and the numbers shift
    // back.
    EXPECT_TRUE(rig.LoadFigFile(figure.c_str(), false, false));
    ExitFigureMode(rig, false);
    EXPECT_EQ(Order(), "wing zip ");
    ExpectSame(places(), bent);
}

TEST_F(Xtras, AreNotTakenForTheirPartners) {
    INode* ear = Add("ear", rig.GetNode(part::Head, 0));
    core->Select(ear);
    // Moves ear off the middle of the head before it is mirrored. Otherwise the partners could
    // coincide and a swap might not show.
    HostUser::Drag(Interface::TOOL_MOVE, {{0, 10, 0}});
    INode* opposite = rig.CreateXtraOpposite(ear, false);
    ExitFigureMode(rig, false);
    // Only the partner gets keys, so motion given to the wrong one of the two changes both places.
    for (const int time : {0, 1600})
        rig.SetKavelRotation(QFromAngAxis(1, Point3(0, 0, 1)) * rig.GetKavelRotation(time, opposite, 0), time,
                             opposite, 1);
    const auto places = [&] { return std::vector{ear->WorldMatrix(1600), opposite->WorldMatrix(1600)}; };
    const std::vector<Matrix3> bent = places();
    const std::string motion = testing::TempDir() + "ears.kav";
    EXPECT_TRUE(rig.SaveKavFile(motion.c_str(), false, false, nullptr, nullptr));
    // Looks up the number the node has now and asks the filter for it, so the answer is right only
    // if the filter was renumbered along with the chains.
    const auto isDriven = [&](INode* node) {
        int part = 0, link = 0;
        GetMasterPartLink(node, &part, &link);
        return rig.sources.mixer->trackgroups[0]->filter.Get(part) != 0;
    };
    rig.sources.mixer->InsertTrackgroup(0);
    // At this point ear is the first Xtra, so it is the one that the filter leaves out.
    rig.sources.mixer->trackgroups[0]->filter.Set(part::FirstXtra, 0);

    // The first change swaps the order of the two and takes away the names that showed them as
    // partners. The second puts another chain in front of both. It builds on the first, which was
    // redone and stays.
    const std::function<void()> CHANGES[] = {
        [&] { rig.SetXtraName(ear, "left"), rig.SetXtraName(opposite, "a right"); },
        [&] { EnterFigureMode(rig), rig.CreateXtra(1, "a arrow"), ExitFigureMode(rig, false); }};
    for (const auto& change : CHANGES) {
        const auto expectSame = [&](const char* when) {
            SCOPED_TRACE(when);
            EXPECT_FALSE(isDriven(ear));
            EXPECT_TRUE(isDriven(opposite));
            ExpectSame(places(), bent);
        };
        theHold.Begin();
        change();
        theHold.Accept("change");
        expectSame("changed");
        theHold.Undo();
        expectSame("undone");
        theHold.Redo();
        // The file still has the old names and the old order, and its motion must not go to the
        // other partner.
        EXPECT_TRUE(LoadMotionFile(rig, motion.c_str(), {}));
        expectSame("loaded");
    }
}

// Neither its own links nor a chain further down can carry a chain, because the tree would close
// into a ring. Refused calls must leave the order as it was.
TEST_F(Xtras, NeverHangFromThemselves) {
    INode* a = Add("a", nullptr, 3);
    INode* b = Add("b", a->Child(0));
    INode* c = Add("c", b);
    for (INode* node : {a, a->Child(0), b, c->Child(0)})
        EXPECT_FALSE(rig.AttachXtra(a, node)) << node->Name();
    EXPECT_FALSE(rig.AttachXtra(a->Child(0), rig.GetNode(part::Head, 0))) << "not its first link";
    EXPECT_FALSE(rig.AttachXtra(a, MakeRig().GetNode(part::Head, 0))) << "another rig";
    EXPECT_EQ(Order(), "a .b ..c ");
}

TEST_F(Xtras, StayOnTheirNodesWhenTheFigureChanges) {
    INode* foot = rig.GetNode(part::LeftLeg, 2);
    INode* finger = rig.GetNode(part::LeftFingers, 7);  // finger 2, link 1
    INode* spur = Add("spur", foot);
    INode* claw = Add("claw", finger);
    INode* fin = Add("fin", rig.GetNode(part::Tail, 1));
    EXPECT_LT(Length(PlaceOf(claw) - PlaceOf(finger)), 0.1f);
    // Adding a leg link and taking it away again may give the foot another number. The spur has to
    // stay on the same node, and its record must name the number that node has now.
    for (int links : {4, 3}) {
        for (int leg : {part::RightLeg, part::LeftLeg}) SetPartLinkCount(rig, leg, links, true);
        EXPECT_EQ(spur->Parent(), foot);
        // Called only for the checks it makes on the way; the string isn't needed.
        Order();
    }
    // With three links to a finger this node was 2 * 3 + 1 = 7; with two it is 2 * 2 + 1 = 5. The
    // claw follows the node and not the number.
    SetDigitStructure(rig, part::LeftFingers, 4, 2, true, false, false);
    EXPECT_EQ(claw->Parent(), finger);
    Order();
    SetPartLinkCount(rig, part::Tail, 1, true);
    // The tail link that carried the fin is gone. The fin isn't deleted with it but passes to the
    // centre of the rig.
    EXPECT_EQ(fin->Parent(), rig.GetNode(part::Horizontal, 0));
    Order();
}

TEST_F(Xtras, AreRefusedOutsideFigureMode) {
    INode* a = Add("a");
    // A chain has 1 to 25 links; the numbers just outside that range are refused even in figure
    // mode.
    for (int links : {0, 26}) EXPECT_EQ(rig.CreateXtra(links, "b"), nullptr);
    rig.records.record->figureMode = 0;
    EXPECT_EQ(rig.CreateXtra(1, "b"), nullptr);
    EXPECT_EQ(rig.CreateXtraOpposite(a, false), nullptr);
    EXPECT_FALSE(rig.DeleteXtra(a));
    EXPECT_FALSE(rig.AttachXtra(a, rig.GetNode(part::Head, 0)));
    // A name can be changed outside figure mode as well. One that is too long is cut, here from
    // 300 characters to 79.
    rig.SetXtraName(a, std::string(300, 'x').c_str());
    EXPECT_EQ(std::string(rig.GetXtraName(a)), std::string(79, 'x'));
}

}  // namespace
