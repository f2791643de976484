/*
 * Tests how the hold gathers restore records into undo steps, through nesting, groups, cancelling,
 * suspension and exceptions. Records write to the fixture's log: the name followed by 1 for an
 * undo or by 0 for a change taken back, and preceded by + for a redo, by . for the end of the hold
 * and by ~ for destruction. One theHold serves all the tests, so the fixture's destructor closes
 * and empties it.
 */
#include "platform/host/edit/hold.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

#include "platform/host/edit/scripted_change.h"

namespace {

// Every record writes down what happens to it.
class Hold_ : public testing::Test {
  protected:
    struct Record : RestoreObj {
        std::string& log;
        std::string name;
        Record(std::string& log, std::string name) : log(log), name(std::move(name)) {}
        ~Record() override { log += "~" + name + " "; }
        void Restore(int isUndo) override {
            // Restoring changes objects, and those changes must not be recorded as new ones.
            EXPECT_FALSE(theHold.Holding());
            log += name + (isUndo ? "1 " : "0 ");
        }
        void Redo() override { log += "+" + name + " "; }
        void EndHold() override { log += "." + name + " "; }
        int Size() override { return 100; }
    };

    void Put(const char* name) { theHold.Put(new Record(log, name)); }
    std::string Log() { return std::exchange(log, {}); }
    ~Hold_() override {
        theHold.End();
        // Destroys the remaining records while the log they refer to still exists, since members
        // go after this body.
        theHold.ClearUndo();
    }

    std::string log;
};

TEST_F(Hold_, InnerHoldsJoinTheOuterStep) {
    theHold.Begin();
    Put("a");
    theHold.Begin();
    Put("b");
    theHold.Accept("in");
    Put("c");
    theHold.Accept("out");
    EXPECT_EQ(Log(), ".a .b .c ");
    EXPECT_STREQ(theHold.UndoName(), "out");
    EXPECT_TRUE(theHold.Undo());
    EXPECT_EQ(Log(), "c1 b1 a1 ");
    EXPECT_STREQ(theHold.RedoName(), "out");
    EXPECT_FALSE(theHold.Undo());
    EXPECT_TRUE(theHold.Redo());
    EXPECT_EQ(Log(), "+a +b +c ");

    theHold.Begin();
    theHold.Begin();
    Put("d");
    theHold.Accept("in");
    // An empty name lets the inner one stand for the whole step.
    theHold.Accept("");
    EXPECT_STREQ(theHold.UndoName(), "in");
}

TEST_F(Hold_, WhatTheEndOfAnInnerHoldRecordsComesAfterIt) {
    struct Telling : Record {
        using Record::Record;
        // Puts a further record while its own hold is closing; it joins the outer hold behind this
        // one and is undone first.
        void EndHold() override { theHold.Put(new Record(log, "told")); }
    };
    theHold.Begin();
    Put("a");
    theHold.Begin();
    theHold.Put(new Telling(log, "telling"));
    theHold.Accept("in");
    theHold.Accept("out");
    Log();
    theHold.Undo();
    EXPECT_EQ(Log(), "told1 telling1 a1 ");
}

TEST_F(Hold_, CancelTakesBackItsOwnLevelOnly) {
    theHold.Begin();
    Put("a");
    theHold.Begin();
    Put("b");
    theHold.Cancel();
    EXPECT_EQ(Log(), ".a b0 .b ~b ");
    theHold.Accept("x");
    // No hold is open any more, so this and the next two calls change nothing and step x keeps its
    // name.
    theHold.Accept("unpaired");
    theHold.Cancel();
    theHold.TakeBack();
    EXPECT_EQ(Log(), "");
    EXPECT_STREQ(theHold.UndoName(), "x");
    theHold.Undo();
    EXPECT_EQ(Log(), "a1 ");
}

TEST_F(Hold_, GroupMakesOneStepOfSeveralHolds) {
    theHold.SuperBegin();
    EXPECT_FALSE(theHold.Holding());
    theHold.Accept("no");  // acts on a hold, not on the group
    theHold.Begin();
    Put("a");
    theHold.Accept("");
    theHold.Begin();
    EXPECT_TRUE(theHold.Holding());
    Put("b");
    theHold.SuperAccept("s");  // closes what is still open
    EXPECT_STREQ(theHold.UndoName(), "s");
    theHold.Undo();
    EXPECT_EQ(Log(), ".a .b b1 a1 ");

    theHold.SuperBegin();
    theHold.Begin();
    Put("c");
    theHold.Accept("");
    theHold.SuperCancel();
    EXPECT_EQ(Log(), ".c c0 ~c ");
    theHold.SuperBegin();
    theHold.SuperAccept("empty");
    EXPECT_STREQ(theHold.RedoName(), "s") << "an empty group is no step";
}

TEST_F(Hold_, TakenBackRecordsStayForTheNextTry) {
    theHold.Begin();
    Put("a");
    theHold.TakeBack();
    // The record remains in the open hold and restores again; .a comes once the hold is accepted.
    theHold.TakeBack();
    EXPECT_EQ(Log(), "a0 a0 ");
    theHold.Accept("x");
    theHold.Accept("y");
    EXPECT_EQ(Log(), ".a ");
    EXPECT_STREQ(theHold.UndoName(), "x");
}

TEST_F(Hold_, NothingIsRecordedWhileSuspended) {
    theHold.Begin();
    Put("a");
    theHold.Suspend();
    theHold.Begin();
    EXPECT_FALSE(theHold.Holding());
    Put("b");  // the caller may mark its object after the call, so this ends later
    theHold.Accept("no");
    EXPECT_FALSE(theHold.Undo());
    theHold.Resume();
    theHold.Accept("x");
    EXPECT_EQ(Log(), ".a ");
    theHold.Begin();
    // The record refused during the suspension was kept until now; the next Begin ends and
    // destroys it.
    EXPECT_EQ(Log(), ".b ~b ");
    theHold.Accept("empty");
    Put("c");
    EXPECT_EQ(Log(), "");
    theHold.EndSetAside();  // what it names goes away now
    EXPECT_EQ(Log(), ".c ~c ");
    theHold.Undo();
    EXPECT_EQ(Log(), "a1 ");
}

TEST_F(Hold_, StepsAreForgottenInTime) {
    theHold.SetStepLimit(2);
    for (const char* name : {"a", "b", "c"}) {
        theHold.Begin();
        Put(name);
        theHold.Accept(name);
    }
    // With room for two steps the third pushes out the oldest, a.
    EXPECT_EQ(Log(), ".a .b .c ~a ");
    theHold.Undo();
    theHold.Begin();
    Put("d");
    // The last letter takes two bytes in UTF-8, 81 in all. A cut that splits it has to drop the
    // whole letter and leave 79.
    theHold.Accept(std::string(79, 'x').append("\u00e4").c_str());
    EXPECT_EQ(Log(), "c1 .d ~c ") << "a new step ends the redo list";
    EXPECT_EQ(theHold.UndoName(), std::string(79, 'x')) << "no half character stays";
    theHold.ClearUndo();
    EXPECT_FALSE(theHold.HasSteps());
    EXPECT_FALSE(theHold.Redo());
    theHold.SetStepLimit(20);
}

TEST_F(Hold_, AFailedScriptCallIsTakenBack) {
    const auto call = [&](bool fails) {
        const ScriptedChange change("call");
        // The call does not close this hold itself: change does, taking the records back on an
        // exception and otherwise making a step named call.
        theHold.Begin();
        Put("a");
        if (fails) throw std::runtime_error("refused");
    };
    EXPECT_THROW(call(true), std::runtime_error);
    EXPECT_EQ(Log(), "a0 .a ~a ");
    EXPECT_FALSE(theHold.HasSteps());
    call(false);
    EXPECT_STREQ(theHold.UndoName(), "call");
}

TEST_F(Hold_, ForgottenHoldsCloseBeforeUndo) {
    theHold.Begin();
    int depth = theHold.Depth();
    theHold.Begin();
    Put("a");
    theHold.SuperBegin();
    // Closes the group and the inner hold down to the depth noted; asking for more depth than
    // there is does nothing.
    theHold.CloseTo(depth, "frame");
    EXPECT_EQ(theHold.Depth(), depth);
    theHold.CloseTo(depth + 3, "no");
    // The first hold is still open here. Undo closes it, and the step gets its name frame from the
    // inner hold.
    EXPECT_TRUE(theHold.Undo());
    EXPECT_EQ(theHold.Depth(), 0);
    EXPECT_STREQ(theHold.RedoName(), "frame");
}

}  // namespace
