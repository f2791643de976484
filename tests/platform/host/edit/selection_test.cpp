/*
 * Tests selecting, deselecting and deleting nodes, and what undo makes of them. Controllers, a
 * reference holder and a notification handler write to heard, which shows the order within one
 * change: the message to the node, notification 18, the motion panel's pages, then 83 and 84. The
 * fixture registers the handler for three codes with itself as the parameter, and Selected gives
 * the names in selection order.
 */
#include "platform/host/edit/selection.h"

#include <string>

#include "platform/host/controllers/control.h"
#include "platform/host/core/notify.h"
#include "platform/host/panels/command_panel.h"
#include "tests/fixtures/host_test.h"

namespace {

std::string heard;

// Drives a node from its place and tells what the motion panel does with it.
class PanelDriver : public Control {
  public:
    explicit PanelDriver(std::string name) : name(std::move(name)) {}
    unsigned SuperClassID() override { return SUPER_CLASS_TRANSFORM; }
    Class_ID ClassID() override { return Class_ID(0x5E1EC7, 1); }
    void BeginEditParams(IObjParam*, unsigned flags, Animatable*) override {
        heard += "begin " + name + std::to_string(flags) + " ";
    }
    void EndEditParams(IObjParam*, unsigned flags, Animatable*) override {
        heard += "end " + name + std::to_string(flags) + " ";
    }

  private:
    std::string name;
};

class Listener : public ReferenceMaker {
  public:
    explicit Listener(ReferenceTarget* node) { ReplaceReference(0, node); }
    // The references must go while this class still exists: in the base destructor GetReference
    // and SetReference would no longer be the ones here.
    ~Listener() override { DeleteAllRefsFromMe(); }
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int) override { return target; }
    void SetReference(int, ReferenceTarget* newTarget) override { target = newTarget; }
    int NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int message) override {
        if (message == MESSAGE_SELECTION_CHANGED) heard += "message ";
        return REFERENCE_SUCCEEDED;
    }

  private:
    ReferenceTarget* target = nullptr;
};

void Hear(void*, NotifyRecord* record) {
    heard += std::to_string(record->code) + " ";
}

}  // namespace

class Selection : public SceneTest {
  protected:
    Selection() {
        for (int code : {NOTIFY_SELECTION, NOTIFY_PANEL_SELECTION, NOTIFY_PANEL_TASK}) {
            RegisterNotification(Hear, this, code);
        }
        heard.clear();
    }
    // Without a code this removes all three registrations.
    ~Selection() override { UnRegisterNotification(Hear, this); }

    std::string Selected() {
        std::string names;
        for (int i = 0; i < core->SelectedCount(); ++i)
            names += std::string(core->SelectedNode(i)->Name()) + " ";
        return names;
    }
};

TEST_F(Selection, EachChangeRunsToItsEndInOrderAndWhatChangesNothingIsSilent) {
    shoulder->SetController(new PanelDriver("a"));
    ball->SetController(new PanelDriver("b"));
    HostUser::ShowTask(TASK_MOTION);
    core->Select(shoulder);
    // Watches the ball alone, so a change that leaves the ball as it was brings no message.
    Listener listener(ball);
    heard.clear();

    core->Select(ball);
    EXPECT_EQ(heard, "message 18 end a0 begin b2 83 84 ");  // the pages serve on: both are of one class
    heard.clear();
    // None of these three calls alters the selection, so nothing is sent.
    core->Select(ball);
    core->Deselect(elbow);
    core->SelectNodes(Nodes({ball}), true);
    EXPECT_EQ(heard, "");
    core->Select(hand, false);
    EXPECT_EQ(heard, "18 end b0 begin b2 83 84 ");  // the same object, opened anew
    heard.clear();
    core->ClearSelection();
    EXPECT_EQ(heard, "message 18 end b1 83 84 ");
}

TEST_F(Selection, ATableIsOneChangeInItsOrderAndALockKeepsEverything) {
    // The null, the repeated hand and the root are passed over, and the table brings one set of
    // notifications.
    core->SelectNodes(Nodes({hand, nullptr, shoulder, hand, core->Root()}), true);
    EXPECT_EQ(Selected(), "Hand Shoulder ");
    EXPECT_EQ(heard, "18 83 84 ");
    core->LockSelection(true);
    core->ClearSelection();
    core->Select(ball);
    // The click may report a hit, but under the lock it must not select.
    EXPECT_FALSE(HostUser::Click(ball) && ball->Selected());
    EXPECT_EQ(Selected(), "Hand Shoulder ");
    core->LockSelection(false);
    // The false takes the listed nodes out of the selection.
    core->SelectNodes(Nodes({hand}), false);
    EXPECT_EQ(Selected(), "Shoulder ");
}

TEST_F(Selection, UndoBringsItBackAfterTheNodesWithOneMessageToAll) {
    core->SelectNodes(Nodes({ball, hand}), true);
    HostUser::PressDelete();
    EXPECT_EQ(Selected(), "");
    EXPECT_EQ(core->FindNode("Ball"), nullptr);
    heard.clear();
    EXPECT_TRUE(theHold.Undo());
    EXPECT_EQ(Selected(), "Ball Hand ");
    // Two nodes come back, yet one set of notifications goes out.
    EXPECT_EQ(heard, "18 83 84 ");
    EXPECT_TRUE(core->FindNode("Ball")->Selected());
    EXPECT_TRUE(theHold.Redo());
    EXPECT_EQ(Selected(), "");
    EXPECT_EQ(core->FindNode("Ball"), nullptr);
}

TEST_F(Selection, ANodeWhoseCreationIsUndoneLeavesItWithoutATrace) {
    core->Select(ball);
    theHold.Begin();
    INode* cup = AddBox("Cup", Point3());
    theHold.Accept("Create");
    core->Select(cup, false);  // outside any hold: no record of its own
    EXPECT_EQ(Selected(), "Ball Cup ");
    heard.clear();
    // No record of the selection names the cup, so undoing its creation has to take it out of the
    // selection and announce that.
    theHold.Undo();
    EXPECT_EQ(Selected(), "Ball ");
    EXPECT_EQ(heard, "18 83 84 ");
}

TEST_F(Selection, TheNewestUserOfTheDeleteKeyGetsIt) {
    struct Counter : EventUser {
        void Notify() override { ++calls; }
        int calls = 0;
    } first, second;
    core->Select(ball);
    core->AddDeleteUser(&first);
    core->AddDeleteUser(&second);
    HostUser::PressDelete();
    core->RemoveDeleteUser(&second);
    // A repeated removal is harmless and must not touch the first user, who gets the next press.
    core->RemoveDeleteUser(&second);
    HostUser::PressDelete();
    core->RemoveDeleteUser(&first);
    EXPECT_EQ(first.calls, 1);
    EXPECT_EQ(second.calls, 1);
    EXPECT_NE(core->FindNode("Ball"), nullptr);
    // With no user left the key deletes the selection again; until now the ball stayed.
    HostUser::PressDelete();
    EXPECT_EQ(core->FindNode("Ball"), nullptr);
}

TEST_F(Selection, TheNodesOfASystemAreDeletedAsOne) {
    struct Member : Control {
        explicit Member(INodeTab nodes) : nodes(nodes) {}
        unsigned SuperClassID() override { return SUPER_CLASS_TRANSFORM; }
        // Adds both nodes to the table, which makes deleting the hand take the shoulder along.
        void CollectSystemNodes(INodeTab& all, int) override { all.Append(nodes.Count(), nodes.Data()); }
        INodeTab nodes;
    };
    hand->SetController(new Member(Nodes({hand, shoulder})));
    core->Select(hand);
    HostUser::PressDelete();
    EXPECT_EQ(core->FindNode("Shoulder"), nullptr);
    EXPECT_EQ(core->FindNode("Hand"), nullptr);
    // Losing its parent must not move the elbow in the scene.
    EXPECT_EQ(PlaceOf(core->FindNode("Elbow")), Point3(10, 0, 0));
    theHold.Undo();
    // Undo restores the link to the parent as well as the nodes.
    EXPECT_EQ(core->FindNode("Elbow")->Parent(), core->FindNode("Shoulder"));
}
