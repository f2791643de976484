/*
 * Checks the links between makers and targets: who keeps a target alive, when it is deleted, how
 * messages climb to dependents, which links are refused and what undo restores. The helper objects
 * write the messages they get and their own end into one log, so the tests compare the order of
 * events too. A target that has been kept goes when its last keeper lets go, but not before the
 * outermost running call has ended. Watchers keep nothing: they hear message 32 and find their
 * reference emptied. Undo records keep what they may have to put back.
 */
#include "platform/host/scene/references.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "platform/host/edit/hold.h"

namespace {

using Names = std::vector<std::string>;

// A named object with any number of references, which writes down what happens to it.
template <class Base>
class Thing : public Base {
  public:
    Thing(std::string name, Names& log) : name(std::move(name)), log(log) {}
    ~Thing() override {
        // Lets go here, while this class's overrides can still be called. The log line follows, so
        // parts deleted at once are logged before their owner, and parts whose deletion has to
        // wait come after it.
        this->DeleteAllRefsFromMe();
        log.push_back("~" + name);
    }

    int NumRefs() override { return static_cast<int>(references.size()); }
    ReferenceTarget* GetReference(int i) override { return i < NumRefs() ? references[i] : nullptr; }
    void SetReference(int i, ReferenceTarget* target) override {
        if (i >= NumRefs()) {
            references.push_back(target);  // like a rig's master, whatever the number
        } else {
            references[i] = target;
        }
    }
    int NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) override {
        // Stays out of the log, so the expected lists need not mention it.
        if (message == MESSAGE_DEPENDENT_GONE) return REFERENCE_SUCCEEDED;
        log.push_back(name + " " + std::to_string(message));
        if (onMessage) return onMessage(target, message);
        return REFERENCE_SUCCEEDED;
    }

    std::string name;
    Names& log;
    // Bare pointers: writing one here by hand neither registers nor releases a target, which
    // ReplaceReference and DeleteReference do.
    std::vector<ReferenceTarget*> references;
    // If set, it decides the answer and may change references while the message is still on its
    // way.
    std::function<int(ReferenceTarget*, int)> onMessage;
};

using Target = Thing<ReferenceTarget>;
using Watcher = Thing<ReferenceMaker>;

// Stands in a scene, below a parent.
class Place : public Target {
  public:
    Place(std::string name, Names& log, Place* parent = nullptr)
        : Target(std::move(name), log), parent(parent) {
        MarkKept();
    }
    unsigned SuperClassID() override { return 1; }
    // Reports a dependence that is no reference: a place follows its parent. The search for loops
    // needs it to get from a child to what drives its parent.
    ReferenceTarget* LinkedBelow() override { return parent; }
    bool InScene() override { return inScene; }

    Place* parent;
    bool inScene = true;
};

class References : public testing::Test {
  protected:
    // Runs before log is destroyed, as targets released by the records still write to it.
    ~References() override { theHold.ClearUndo(); }
    Target* New(const char* name) { return new Target(name, log); }
    // Empties the log as well, so the next check sees just what has happened since.
    Names Take() { return std::exchange(log, {}); }

    Names log;
};

TEST_F(References, KeepersKeepAndWatchersWatch) {
    Target* owner = New("owner");
    Target* part = New("part");
    Watcher watcher("watcher", log);
    EXPECT_EQ(watcher.ReplaceReference(0, part), 1);
    watcher.DeleteReference(0);
    EXPECT_EQ(Take(), Names{}) << "nobody has kept the part yet, so it is still its maker's own";

    watcher.ReplaceReference(0, part);
    owner->ReplaceReference(0, part);
    owner->ReplaceReference(1, part);
    EXPECT_EQ(part->Dependents().size(), 2u)
        << "a maker counts once, however many references hold the target";
    owner->DeleteReference(1);
    EXPECT_EQ(Take(), Names{});

    // The last keeper lets go. The watcher is told first and can't hold the part back.
    owner->DeleteReference(0);
    EXPECT_EQ(Take(), (Names{"watcher 32", "~part"}));
    EXPECT_EQ(watcher.GetReference(0), nullptr);
    delete owner;
}

// The maker changes its slots without telling anyone. The calls that follow can't learn from the
// slot which target was dropped, yet they have to let go of the right one.
TEST_F(References, MakerShiftsItsTableByHand) {
    Target* owner = New("owner");
    Target* first = New("first");
    Target* second = New("second");
    owner->ReplaceReference(0, first);
    owner->ReplaceReference(1, second);
    owner->references[0] = second;  // as after the removal of a table entry
    // The slot already holds second, but the call still has to notice that first is no longer
    // referred to.
    owner->ReplaceReference(0, second);
    owner->references.pop_back();
    EXPECT_EQ(second->Dependents().size(), 1u);
    owner->references[0] = nullptr;
    // The slot is empty by now, and second has to be released nonetheless.
    owner->DeleteReference(0);
    EXPECT_EQ(log, (Names{"~first", "~second"})) << "dropped by hand, then let go";
    delete owner;
}

TEST_F(References, DeletionWaitsForTheOutermostCall) {
    Target* owner = New("owner");
    Target* dropped = New("dropped");
    Target* rescued = New("rescued");
    owner->ReplaceReference(0, dropped);
    owner->ReplaceReference(1, rescued);
    {
        // Counts as a running call, so the deletions inside this block wait until it ends. By then
        // rescued is referred to again and stays, while dropped goes.
        PluginCall call;
        owner->DeleteReference(1);
        owner->DeleteReference(0);
        EXPECT_EQ(log, Names{});
        owner->ReplaceReference(1, rescued);
    }
    EXPECT_EQ(Take(), Names{"~dropped"});

    // A long chain goes without recursion.
    Target* top = owner;
    for (int i = 0; i < 20000; ++i) {
        Target* next = New("");
        next->references = {nullptr};
        top->ReplaceReference(0, next);
        top = next;
    }
    delete owner;
    // The 20000 links, rescued and the owner itself. Nested destructors would go as deep as the
    // chain is long.
    EXPECT_EQ(log.size(), 20002u);
}

TEST_F(References, MessagesClimbAndStop) {
    // base <- middle <- top, and two watchers of base, the second of which stops at itself.
    Target* base = New("base");
    Target* middle = New("middle");
    Target* top = New("top");
    Watcher watcher("watcher", log), deaf("deaf", log);
    top->ReplaceReference(0, middle);
    middle->ReplaceReference(0, base);
    watcher.ReplaceReference(0, base);
    deaf.ReplaceReference(0, base);
    ReferenceTarget* seenFromTop = nullptr;
    top->onMessage = [&](ReferenceTarget* target, int) { return seenFromTop = target, REFERENCE_SUCCEEDED; };
    deaf.onMessage = [](ReferenceTarget*, int) { return REFERENCE_STOP; };

    EXPECT_EQ(base->NotifyDependents(Interval::AllTime(), PART_ALL, 80), REFERENCE_STOP);
    // Goes up one branch to its end before the next: top hears of it through middle before the
    // watchers do. The stop from deaf becomes the result of the call.
    EXPECT_EQ(Take(), (Names{"middle 80", "top 80", "watcher 80", "deaf 80"}));
    // A dependent is given the target it refers to itself, not the one where the message started.
    EXPECT_EQ(seenFromTop, middle);

    middle->onMessage = [](ReferenceTarget*, int) { return REFERENCE_STOP; };
    base->NotifyDependents(Interval::AllTime(), PART_ALL, 80, 0xFFFFFFF0, false);
    // The stop at middle keeps the message from top, but the other dependents of base still get
    // it.
    EXPECT_EQ(Take(), (Names{"middle 80", "watcher 80", "deaf 80"}));

    // A handler drops one dependent, adds another and deletes the sender's last keeper.
    Watcher late("late", log);
    middle->onMessage = [&](ReferenceTarget* target, int message) {
        if (message == 80) {
            watcher.DeleteReference(0);
            late.ReplaceReference(0, target);
            // Takes the last keeper from middle while middle's own handler is running, so its
            // deletion has to wait for the end of the call.
            top->DeleteReference(0);
        }
        return REFERENCE_SUCCEEDED;
    };
    base->NotifyDependents(Interval::AllTime(), PART_ALL, 80);
    // The dropped watcher is passed over, and late, which joined during the message, doesn't get
    // it. Then middle goes, which leaves base without a keeper; its watchers hear 32 before it
    // goes too. The stop that deaf returns doesn't keep late from hearing.
    EXPECT_EQ(Take(), (Names{"middle 80", "deaf 80", "~middle", "deaf 32", "late 32", "~base"}));
    delete top;
}

TEST_F(References, DependentsAreWalkedUpwardOnce) {
    Target* base = New("base");
    Target* left = New("left");
    Target* right = New("right");
    Target* top = New("top");
    left->ReplaceReference(0, base);
    right->ReplaceReference(0, base);
    top->ReplaceReference(0, left);
    top->ReplaceReference(1, right);

    struct Walk : DependentEnumProc {
        int proc(ReferenceMaker* maker) override {
            // The cast holds because the makers in this test are all Target objects.
            names.push_back(static_cast<Target*>(maker)->name);
            return names.back() == special ? answer : static_cast<int>(CONTINUE);
        }
        Names names;
        std::string special;
        int answer = CONTINUE;
    };
    Walk all, skip, stop;
    EXPECT_EQ(base->DoEnumDependents(&all), 0);
    // The walk begins with base itself and visits top once, although two ways lead there.
    EXPECT_EQ(all.names, (Names{"base", "left", "top", "right"}));
    skip.special = "left", skip.answer = DependentEnumProc::SKIP;
    base->DoEnumDependents(&skip);
    // Skipping at left cuts off what lies above it on that way only; top is still reached through
    // right.
    EXPECT_EQ(skip.names, (Names{"base", "left", "right", "top"}));
    stop.special = "left", stop.answer = DependentEnumProc::STOP;
    EXPECT_EQ(base->DoEnumDependents(&stop), 1);
    EXPECT_EQ(stop.names, (Names{"base", "left"}));
    delete top;
}

// Of the four refused links, the one to the constraint is the longest: constraint refers to child,
// child hangs below node, and node refers to controller. A refusal returns 0 and leaves no slot
// behind.
TEST_F(References, LoopsAreRefused) {
    // A node driven by a controller, with a child: who refers to the child depends on the controller.
    Target* controller = New("controller");
    Place node("node", log), child("child", log, &node);
    node.ReplaceReference(0, controller);
    Target* constraint = New("constraint");
    EXPECT_EQ(constraint->ReplaceReference(0, &child), 1);

    EXPECT_EQ(controller->ReplaceReference(0, controller), 0);
    EXPECT_EQ(controller->ReplaceReference(0, &node), 0);
    EXPECT_EQ(controller->ReplaceReference(0, &child), 0);
    EXPECT_EQ(controller->ReplaceReference(0, constraint), 0);
    EXPECT_EQ(controller->NumRefs(), 0);
    Watcher watcher("watcher", log);
    EXPECT_EQ(watcher.ReplaceReference(0, &child), 1) << "a plain maker closes no loop";
    delete constraint;
    // Takes both out of the scene before they are destroyed. The watcher, declared last, goes
    // first and so lets go of child while it still exists.
    child.inScene = node.inScene = false;
}

TEST_F(References, UndoAndRedo) {
    Target* owner = New("owner");
    Target* before = New("before");
    Target* after = New("after");
    owner->ReplaceReference(0, before);
    theHold.Begin();
    owner->ReplaceReference(0, after);
    // Slot 7 doesn't exist, so the target lands in slot 1. Redo has to fill that slot again; going
    // by the number 7 would append a third one.
    owner->ReplaceReference(7, New("appended"));
    theHold.Accept("replace");
    EXPECT_EQ(log, Names{}) << "the step keeps what was replaced";

    theHold.Undo();
    // Undo empties the appended slot but doesn't remove it, so the owner still has two.
    EXPECT_EQ(owner->references, (std::vector<ReferenceTarget*>{before, nullptr}));
    theHold.Redo();
    EXPECT_EQ(owner->references[0], after);
    ASSERT_EQ(owner->NumRefs(), 2);
    EXPECT_EQ(static_cast<Target*>(owner->references[1])->name, "appended");

    theHold.ClearUndo();
    EXPECT_EQ(Take(), Names{"~before"});

    // What watches is made with the hold suspended, and no undo takes it away.
    Watcher watcher("watcher", log);
    theHold.Begin();
    theHold.Suspend();
    watcher.ReplaceReference(0, after);
    theHold.Resume();
    theHold.Cancel();
    EXPECT_EQ(watcher.GetReference(0), after);

    // Records of a maker that is gone are void, and let go of their targets.
    theHold.Begin();
    owner->DeleteReference(0);
    theHold.Accept("drop");
    delete owner;
    EXPECT_EQ(Take(), (Names{"~appended", "~owner"}));
    theHold.Undo();
    // The one dependent left is the watcher: undo hasn't registered the deleted owner again.
    EXPECT_EQ(after->Dependents().size(), 1u);
    theHold.ClearUndo();
    EXPECT_EQ(Take(), (Names{"watcher 32", "~after"}));
}

// Three makers lose the same part in different ways: owner keeps its slots, watcher drops its
// reference by a call and forgetful clears its slot by hand. Undo has to restore them all,
// including both slots of owner, which is told just once.
TEST_F(References, UndoOfADeletion) {
    Target* owner = New("owner");
    Target* part = New("part");
    Watcher watcher("watcher", log), forgetful("forgetful", log);
    owner->ReplaceReference(0, part);
    owner->ReplaceReference(1, part);
    watcher.ReplaceReference(0, part);
    forgetful.ReplaceReference(0, part);
    watcher.onMessage = [&](ReferenceTarget* target, int) {
        EXPECT_EQ(static_cast<Target*>(target)->name, "part") << "told while it is whole";
        watcher.DeleteReference(0);
        return REFERENCE_SUCCEEDED;
    };
    forgetful.onMessage = [&](ReferenceTarget*, int) {
        forgetful.references[0] = nullptr;
        return REFERENCE_SUCCEEDED;
    };
    theHold.Begin();
    part->DeleteTarget();
    theHold.Accept("delete");
    EXPECT_EQ(Take(), (Names{"owner 32", "watcher 32", "forgetful 32"}));
    EXPECT_EQ(owner->references, (std::vector<ReferenceTarget*>{nullptr, nullptr}));

    theHold.Undo();
    EXPECT_EQ(owner->references, (std::vector<ReferenceTarget*>{part, part}));
    EXPECT_EQ(watcher.GetReference(0), part);
    EXPECT_EQ(forgetful.GetReference(0), part);
    EXPECT_EQ(part->Dependents().size(), 3u);

    theHold.Redo();
    // Redo empties the references again without sending the messages a second time.
    EXPECT_EQ(Take(), Names{});
    theHold.ClearUndo();
    EXPECT_EQ(Take(), Names{"~part"});
    delete owner;
}

// Here the part is deleted outright while owner refers to it and undo records know of it. Its log
// line comes before the message, because dependents are told only after the destructor of Thing
// has run; in contrast to DeleteTarget, they no longer meet a whole object.
TEST_F(References, DirectDeletionTellsThoseStillRegistered) {
    Target* owner = New("owner");
    Target* part = New("part");
    owner->ReplaceReference(0, part);
    theHold.Begin();
    owner->DeleteReference(0);
    owner->ReplaceReference(0, part);
    theHold.Accept("again");
    delete part;
    EXPECT_EQ(Take(), (Names{"~part", "owner 32"}));
    EXPECT_EQ(owner->references[0], nullptr);
    theHold.Undo();
    EXPECT_EQ(owner->references[0], nullptr) << "a record never brings back what is gone";
    delete owner;
}

}  // namespace
