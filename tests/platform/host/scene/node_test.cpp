/*
 * Checks how scene nodes are named, linked, placed, deleted, copied and streamed, by building
 * small trees and comparing world matrices with places worked out by hand. A controller is handed
 * the matrix of what lies above its node and turns it into the node's own; the helper controllers
 * count these requests, which tells a kept answer from a fresh one. Edits between Begin and Accept
 * of the global hold can be undone and redone. Scene, undo list and counter outlive a test, so the
 * fixture empties the first two and tests that count reset the third after their setup.
 */
#include "platform/host/scene/node.h"

#include <gtest/gtest.h>

#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/object.h"

namespace {

Interface* host = GetCOREInterface();

// Links first, without keeping the world place (false), and moves afterwards. The node thus starts
// where its parent is and the offset is added along the world's axes: below a parent at (0, 20,
// 0), an offset of (0, 0, 30) leads to (0, 20, 30).
INode* NewDummy(INode* parent = nullptr, const Point3& place = Point3()) {
    INode* node = host->NewNode(new DummyObject);
    if (parent) parent->Attach(node, false);
    if (!(place == Point3())) node->Move(0, Matrix3(), place);
    return node;
}

// Moves its node by one unit along x and counts how often it is asked.
class CountingControl : public Control {
  public:
    explicit CountingControl(bool announces) : announces(announces) {}
    unsigned SuperClassID() override { return 0x9008; }
    bool AnnouncesChanges() override { return announces; }
    // Takes the matrix from above in value and leaves the node's own there. The step is multiplied
    // from the left, so it runs along the axes of the matrix handed in, not those of the world.
    void GetValue(int t, void* value, Interval& valid, int) override {
        ++asked;
        // Has to be read before the matrix is changed below. It is true if the matrix came in as
        // the identity, as for a node with nothing placed above it.
        unlinked = static_cast<Matrix3*>(value)->IsIdentity();
        Matrix3& matrix = *static_cast<Matrix3*>(value);
        matrix = TranslationMatrix(Point3(1, 0, 0)) * matrix;
        // Claims this one time only, so a request for another time has to ask again although the
        // step is the same.
        valid = Interval(t, t);
    }
    // Static, so it adds up the requests to all controllers of this class and of AloneControl.
    static inline int asked = 0;
    static inline bool unlinked = false;

  private:
    bool announces;
};

// Its node stands at a place of its own, wherever the parent is.
class AloneControl : public CountingControl {
  public:
    AloneControl() : CountingControl(false) {}
    // Gives the world place without a matrix from above: time 7 and place 2 make (7, 2, 0).
    // Returning true makes GetValue needless, which the inherited counter can prove.
    bool GetPlaceAlone(int t, INode* node, Matrix3& world) override {
        EXPECT_EQ(node->Controller(), this);
        world = TranslationMatrix(Point3(float(t), place, 0));
        return true;
    }
    static inline float place = 0;
};

// Depends on a node from outside and remembers whether it was told of a change. Once set, the flag
// stays set whatever other messages follow.
class Follower : public ReferenceMaker {
  public:
    explicit Follower(INode* node) { ReplaceReference(0, node); }
    // Has to let go here: when the base class destructor runs, calls no longer reach this class's
    // GetReference and SetReference.
    ~Follower() override { DeleteAllRefsFromMe(); }
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int) override { return followed; }
    void SetReference(int, ReferenceTarget* target) override { followed = target; }
    int NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int message) override {
        hasMoved |= message == MESSAGE_CHANGED;
        return REFERENCE_SUCCEEDED;
    }
    bool hasMoved = false;

  private:
    ReferenceTarget* followed = nullptr;
};

// Allows a distance of 0.001, since a rotation by the rounded 1.5707963 doesn't land on exact
// numbers. A failure prints the first point and lets the test go on.
void ExpectNear(const Point3& a, const Point3& b) {
    EXPECT_LT(Length(a - b), 1e-3f) << a.x << ' ' << a.y << ' ' << a.z;
}

class Nodes : public testing::Test {
  protected:
    ~Nodes() override {
        // End closes a step that a test has left open, and also runs when there is none. The undo
        // records go before the scene, and the emptied scene lets the next test find Dummy01
        // unused.
        theHold.End();
        theHold.ClearUndo();
        SceneTree::Clear();
    }
};

}  // namespace

// A new node gets a name that is not in use, while SetName accepts a duplicate. FindNode returns
// the first match in the order of the tree walk, so relinking can change its answer.
TEST_F(Nodes, AreNamedOnceAndFoundInSceneOrder) {
    INode* a = NewDummy();
    INode* b = NewDummy();
    EXPECT_STREQ(a->Name(), "Dummy01");
    EXPECT_STREQ(b->Name(), "Dummy02");
    INode* c = NewDummy();
    a->SetName("twin");
    b->SetName("twin");
    c->SetName("Twin");
    EXPECT_EQ(host->FindNode("twin"), a);
    EXPECT_TRUE(c->Attach(a, false));  // a now comes after b in the walk
    EXPECT_EQ(host->FindNode("twin"), b);
    b->Delete(0, true);
    // c, named "Twin", now comes before a in the walk, so finding a shows that case matters.
    EXPECT_EQ(host->FindNode("twin"), a);
    EXPECT_EQ(host->FindNode("Dummy01"), nullptr);
    EXPECT_STREQ(NewDummy()->Name(), "Dummy01");
}

// Node i stands at x = i + 1, one step from the node above it. Results are kept for a time, and
// the counter shows how many nodes had to be worked out again after each event.
TEST_F(Nodes, AChainIsWorkedOutOncePerTimeHoweverLongItIs) {
    constexpr int LENGTH = 10000;
    std::vector<INode*> chain;
    for (int i = 0; i < LENGTH; ++i) {
        chain.push_back(new INode);
        chain.back()->HangUp(i ? chain[static_cast<size_t>(i) - 1] : nullptr);
        chain.back()->SetController(new CountingControl(true));
    }
    CountingControl::asked = 0;
    for (INode* node : chain) node->WorldMatrix(0);
    // Reads the last node a second time, so the count stays at 10000 only if the first answer was
    // kept.
    ExpectNear(chain.back()->WorldMatrix(0).Translation(), Point3(LENGTH, 0, 0));
    EXPECT_EQ(CountingControl::asked, LENGTH);
    EXPECT_FALSE(CountingControl::unlinked);

    // A change in the middle costs what lies below it, another time everything.
    chain[LENGTH / 2]->Controller()->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    for (INode* node : chain) node->WorldMatrix(0);
    // The change reaches nodes 5000 to 9999, which adds 5000 requests to the first 10000.
    EXPECT_EQ(CountingControl::asked, LENGTH + LENGTH / 2);
    chain.back()->WorldMatrix(160);
    // A single read at a new time needs the whole chain: 15000 + 10000 = 25000.
    EXPECT_EQ(CountingControl::asked, 2 * LENGTH + LENGTH / 2);
}

// The place of a node can't be kept if a controller above it changes without a message. Three
// reads of the lower node therefore ask the rig's controller three times.
TEST_F(Nodes, AnUnannouncedControllerIsAskedEachTimeAlsoByTheNodesBelow) {
    INode* rig = NewDummy();
    rig->SetController(new CountingControl(false));
    INode* below = NewDummy(rig, Point3(0, 5, 0));
    CountingControl::asked = 0;
    // Starts with an interval that lacks time 7. The call has to overwrite it, as cutting (3, 4)
    // with (7, 7) would leave nothing.
    Interval valid(3, 4);
    for (int i = 0; i < 3; ++i) ExpectNear(below->WorldMatrix(7, &valid).Translation(), Point3(1, 5, 0));
    EXPECT_EQ(CountingControl::asked, 3);
    EXPECT_TRUE(CountingControl::unlinked);
    EXPECT_EQ(valid, Interval(7, 7));
}

// The middle node answers by GetPlaceAlone, so neither its own GetValue nor that of the node above
// is called. The lower node still adds its offset: with place 2 it stands at (7, 2 + 5, 0) at time
// 7.
TEST_F(Nodes, AControllerThatKnowsItsPlaceAloneSparesTheNodesAbove) {
    INode* above = NewDummy();
    above->SetController(new CountingControl(false));
    INode* alone = NewDummy(above);
    alone->SetController(new AloneControl);
    INode* below = NewDummy(alone, Point3(0, 5, 0));
    CountingControl::asked = 0;
    Interval valid;
    for (float place : {1.0f, 2.0f}) {
        AloneControl::place = place;  // tells nobody
        ExpectNear(below->WorldMatrix(7, &valid).Translation(), Point3(7, place + 5, 0));
        EXPECT_EQ(valid, Interval(7, 7));
        ExpectNear(alone->WorldMatrix(8).Translation(), Point3(8, place, 0));
    }
    EXPECT_EQ(CountingControl::asked, 0);
}

// Each read may leave a kept place behind, which the following undo or redo has to make void.
TEST_F(Nodes, ShowAnotherControllerAtOnceAndTheFormerOneWhenThatIsUndone) {
    INode* node = NewDummy(nullptr, Point3(1, 0, 0));
    Control* other = CreateInterpPosition();
    Point3 place(5, 0, 0);
    // Set before Begin, so the step holds the assignment and not this value.
    other->SetValue(0, &place);
    theHold.Begin();
    node->Controller()->SetPositionPart(other);
    theHold.Accept("Assign");
    ExpectNear(node->WorldMatrix(0).Translation(), place);
    theHold.Undo();
    ExpectNear(node->WorldMatrix(0).Translation(), Point3(1, 0, 0));
    theHold.Redo();
    ExpectNear(node->WorldMatrix(0).Translation(), place);
}

// Linking with true leaves the linked node and what hangs below it in place; from then on they
// follow the new parent. Detaching with true keeps the place in the same way and hangs the node
// from the root.
TEST_F(Nodes, LinkingKeepsThePlaceInTheWorldAndRefusesLoops) {
    INode* a = NewDummy(nullptr, Point3(10, 0, 0));
    INode* b = NewDummy(nullptr, Point3(0, 20, 0));
    INode* c = NewDummy(b, Point3(0, 0, 30));
    ASSERT_TRUE(a->Attach(b, true));
    ExpectNear(c->WorldMatrix(0).Translation(), Point3(0, 20, 30));
    // a is above c by way of b, so this link would close a loop. The next two would hang a node
    // below itself and the root below a node.
    EXPECT_FALSE(c->Attach(a, true));
    EXPECT_FALSE(a->Attach(a, true));
    EXPECT_FALSE(a->Attach(host->Root(), true));
    a->Move(0, Matrix3(), Point3(1, 0, 0));
    ExpectNear(c->WorldMatrix(0).Translation(), Point3(1, 20, 30));
    c->Detach(0, true);
    EXPECT_EQ(c->Parent(), host->Root());
    ExpectNear(c->WorldMatrix(0).Translation(), Point3(1, 20, 30));
    c->SetWorldMatrix(0, TranslationMatrix(Point3(7, 8, 9)));
    ExpectNear(c->WorldMatrix(0).Translation(), Point3(7, 8, 9));
}

// CountingControl has no code of its own for taking a new value, so the link can't keep the place:
// the load goes from x = 1 to 10 + 1 = 11. Its dependents have to hear of that all the same.
TEST_F(Nodes, TellWhoFollowsThemOfALinkThatTheirControllerDoesntMind) {
    INode *cart = NewDummy(nullptr, Point3(10, 0, 0)), *load = NewDummy();
    load->SetController(new CountingControl(true));
    // Made after the controller is set, so that this doesn't raise the flag already.
    const Follower follower(load);
    ASSERT_TRUE(cart->Attach(load, true));
    ExpectNear(load->WorldMatrix(0).Translation(), Point3(11, 0, 0));
    EXPECT_TRUE(follower.hasMoved);
}

// Move reads its offset along the axes passed in, and Scale stretches what hangs below the node
// without shifting the node itself. The tip makes the scaling visible.
TEST_F(Nodes, MoveAndScaleActAlongTheGivenAxesAndOnOneTrackOnly) {
    INode* base = NewDummy();
    base->SetWorldMatrix(0, RotateZMatrix(1.5707963f));  // its x points along the world's y
    INode* node = NewDummy(base);
    INode* tip = NewDummy(node, Point3());
    // These 5 units along the world's y are 5 along the node's x, as the node is turned with base.
    tip->SetWorldMatrix(0, RotateZMatrix(1.5707963f) * TranslationMatrix(Point3(0, 5, 0)));

    node->Move(0, Matrix3(), Point3(1, 0, 0));
    ExpectNear(node->WorldMatrix(0).Translation(), Point3(1, 0, 0));
    node->Move(0, node->WorldMatrix(0), Point3(2, 0, 0));
    // The node's own x is the world's y, so 2 units along it lead from (1, 0, 0) to (1, 2, 0).
    ExpectNear(node->WorldMatrix(0).Translation(), Point3(1, 2, 0));
    ExpectNear(tip->WorldMatrix(0).Translation(), Point3(1, 7, 0));

    node->Scale(0, node->WorldMatrix(0), Point3(3, 1, 1));
    ExpectNear(node->WorldMatrix(0).Translation(), Point3(1, 2, 0));
    // Tripling the node's x stretches the tip's 5 units to 15, and 2 + 15 = 17.
    ExpectNear(tip->WorldMatrix(0).Translation(), Point3(1, 17, 0));

    // While animating they make keys.
    SetAnimating(1);
    // A move by nothing still matters here: it makes the key at time 0 that holds the start.
    // Halfway to the key at 1600 the node has then risen by 5 of the 10 units.
    node->Move(0, Matrix3(), Point3());
    node->Move(1600, Matrix3(), Point3(0, 0, 10));
    SetAnimating(0);
    ExpectNear(tip->WorldMatrix(800).Translation(), Point3(1, 17, 5));
    ExpectNear(tip->WorldMatrix(0).Translation(), Point3(1, 17, 0));
}

TEST_F(Nodes, ADeletedNodeLeavesItsChildrenInPlaceAndComesBackByUndo) {
    INode* first = NewDummy();
    INode* middle = NewDummy(nullptr, Point3(5, 0, 0));
    INode* last = NewDummy();
    INode* child = NewDummy(middle, Point3(0, 5, 0));
    middle->SetName("middle");

    // Who watches hears of it while the node is whole.
    struct Watcher : TargetWatcher {
        // Runs in the midst of Delete: the node no longer counts as alive, but its name, its place
        // in the scene and its controller can still be read. The base class gets the message last,
        // since afterwards nothing is watched any more.
        int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override {
            auto* node = static_cast<INode*>(target);
            if (message == MESSAGE_TARGET_DELETED) {
                heard = node->Name();
                alive = node->IsAlive();
                whole = node->InScene() && node->Controller();
            }
            return TargetWatcher::NotifyRefChanged(changed, target, part, message);
        }
        std::string heard;
        // Both start as the opposite of what is expected, so a message that fails to come fails
        // the test.
        bool alive = true, whole = false;
    } watcher;
    watcher.Watch(middle);

    theHold.Begin();
    middle->Delete(0, true);
    theHold.Accept("Delete");
    EXPECT_EQ(watcher.heard, "middle");
    EXPECT_FALSE(watcher.alive);
    EXPECT_TRUE(watcher.whole);
    EXPECT_EQ(watcher.Watched(), nullptr);
    EXPECT_EQ(child->Parent(), host->Root());
    ExpectNear(child->WorldMatrix(0).Translation(), Point3(5, 5, 0));
    EXPECT_EQ(host->FindNode("middle"), nullptr);

    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(host->FindNode("middle"), middle);
    EXPECT_TRUE(middle->IsAlive());
    EXPECT_EQ(watcher.Watched(), middle);
    EXPECT_EQ(child->Parent(), middle);
    ExpectNear(child->WorldMatrix(0).Translation(), Point3(5, 5, 0));
    // Undo puts middle back between its old neighbours and not at the end, with the child below
    // it.
    EXPECT_EQ(SceneTree::Nodes(), (std::vector<INode*>{first, middle, child, last}));

    ASSERT_TRUE(theHold.Redo());
    EXPECT_EQ(host->FindNode("middle"), nullptr);
    // The child hangs from the root now and comes after the nodes that were there before.
    EXPECT_EQ(SceneTree::Nodes(), (std::vector<INode*>{first, last, child}));
}

// Cancel takes back the new node, the link and the three settings together. By then old hangs
// below the node that vanishes, so it has to be back in the scene on its own and at its former
// place.
TEST_F(Nodes, CancellingACreationTakesNodesLinksAndSettingsBack) {
    INode* old = NewDummy(nullptr, Point3(1, 2, 3));
    const uint32_t colour = old->WireColour();
    SetAnimating(1);  // plays no part in making nodes
    theHold.Begin();
    INode* added = NewDummy();
    old->SetName("renamed");
    old->SetHidden(true);
    old->SetWireColour(0x123456);
    added->Attach(old, true);
    theHold.Cancel();
    SetAnimating(0);
    EXPECT_EQ(SceneTree::Nodes(), std::vector<INode*>{old});
    EXPECT_STREQ(old->Name(), "Dummy01");
    EXPECT_FALSE(old->Hidden());
    EXPECT_EQ(old->WireColour(), colour);
    ExpectNear(old->WorldMatrix(0).Translation(), Point3(1, 2, 3));
}

// A copy hangs below the copy of its parent if the parent was copied too, otherwise below the
// original parent.
TEST_F(Nodes, CopiesAreLinkedLikeTheirOriginals) {
    INode* base = NewDummy(nullptr, Point3(100, 0, 0));
    INode* upper = NewDummy(base, Point3(0, 0, 10));
    INode* lower = NewDummy(upper, Point3(0, 0, 10));
    INodeTab asked;
    // Lists the child before its parent: the links must come out right in this order too, and the
    // copies are returned in the order asked.
    asked.Append(1, &lower);
    asked.Append(1, &upper);
    INodeTab copies = host->CloneNodes(asked);
    ASSERT_EQ(copies.Count(), 2);
    EXPECT_EQ(copies[0]->Parent(), copies[1]);
    EXPECT_EQ(copies[1]->Parent(), base);
    EXPECT_STRNE(copies[0]->Name(), lower->Name());
    copies[1]->Move(0, Matrix3(), Point3(0, 1, 0));
    // 100 comes from base, 1 from the move of the upper copy and 10 + 10 from the two heights.
    ExpectNear(copies[0]->WorldMatrix(0).Translation(), Point3(100, 1, 20));
    ExpectNear(lower->WorldMatrix(0).Translation(), Point3(100, 0, 20));
}

TEST_F(Nodes, TheirDataSurviveAStreamAndACutStreamIsAnError) {
    INode* node = NewDummy();
    node->SetName("Ünïcode \n name");
    node->SetHidden(true);
    node->SetBoneDisplay(INode::BONE_ONLY);
    node->SetWireColour(0x0A0B0C);
    node->SetObjectScale(ScaleValue(Point3(2, 3, 4)));
    ISave save;
    node->Save(&save);

    INode* loaded = NewDummy();
    ILoad load(save.Bytes());
    ASSERT_EQ(loaded->Load(&load), IO_OK);
    EXPECT_STREQ(loaded->Name(), node->Name());
    // Both nodes bear this name after loading; node comes first in the walk.
    EXPECT_EQ(host->FindNode("Ünïcode \n name"), node);
    EXPECT_TRUE(loaded->Hidden());
    EXPECT_EQ(loaded->BoneDisplay(), INode::BONE_ONLY);
    EXPECT_EQ(loaded->WireColour(), 0x0A0B0Cu);
    EXPECT_EQ(loaded->ObjectScale(), node->ObjectScale());

    // Three bytes short, so the data end before all that was written has been read.
    std::vector<uint8_t> cut(save.Bytes().begin(), save.Bytes().end() - 3);
    ILoad cutLoad(cut);
    EXPECT_NE(loaded->Load(&cutLoad), IO_OK);
}
