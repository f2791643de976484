/*
 * Checks a position list, whose value is the sum of its entries and whose edits go to the active
 * entry. Besides the entries the list shows two more subs, and assigning a controller to the last
 * of them appends an entry. Undo must bring back entries and the active index together.
 */
#include "platform/host/controllers/list_controller.h"

#include <gtest/gtest.h>

#include <memory>

#include "platform/host/base/matrix3.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/cloning.h"

namespace {

class Lists : public testing::Test {
  protected:
    Lists()
        : control(CreatePositionList()),
          list(static_cast<IListControl*>(control->GetInterface(IListControl::INTERFACE_ID))) {}
    ~Lists() override { theHold.ClearUndo(); }

    // The list takes over an entry that it accepts; a refused one, like the rotation further down,
    // stays with the caller.
    Control* Append(float x) {
        Control* entry = CreateInterpPosition();
        Point3 value(x, 0, 0);
        entry->SetValue(0, &value);
        EXPECT_EQ(control->AssignController(entry, control->NumSubs() - 1), 1);
        return entry;
    }
    float Value() {
        Point3 value;
        Interval valid = Interval::AllTime();
        control->GetValue(0, &value, valid, METHOD_ABSOLUTE);
        return value.x;
    }

    std::unique_ptr<Control> control;
    IListControl* list;
};

TEST_F(Lists, EntriesAddUpAndTheActiveOneIsEdited) {
    EXPECT_EQ(control->NumSubs(), 2);
    EXPECT_EQ(list->Active(), -1);
    EXPECT_EQ(Value(), 0);
    Append(1);
    Control* second = Append(10);
    Append(100);
    EXPECT_EQ(control->NumSubs(), 5);
    EXPECT_EQ(control->SubAnim(3), nullptr);
    EXPECT_EQ(Value(), 111);
    EXPECT_EQ(list->Active(), 0);
    list->SetActive(1);
    Point3 more(5, 0, 0);
    control->SetValue(0, &more, 1, METHOD_RELATIVE);
    // The relative 5 goes to the active entry alone: 1 + 15 + 100.
    EXPECT_EQ(Value(), 116);

    list->DeleteEntry(0);
    // The active index follows its entry, from 1 down to 0, when the one before it goes.
    EXPECT_EQ(list->Active(), 0) << "still the second one";
    EXPECT_EQ(control->SubAnim(0), second);
    // No entry has index 5, so only the earlier deletion shows: 116 - 1 = 115.
    list->DeleteEntry(5);
    EXPECT_EQ(Value(), 115);

    Control* rotation = CreateInterpRotation();
    EXPECT_EQ(control->AssignController(rotation, control->NumSubs() - 1), 0);
    delete rotation;
}

TEST_F(Lists, EditsAreUndone) {
    Append(1);
    theHold.Begin();
    Append(10);
    theHold.Accept("add");
    theHold.Begin();
    list->SetActive(1);
    list->DeleteEntry(0);
    list->DeleteEntry(0);
    theHold.Accept("delete");
    EXPECT_EQ(list->Count(), 0);
    theHold.Undo();
    EXPECT_EQ(Value(), 11);
    // SetActive(1) lay in the same hold, so undo takes it back as well.
    EXPECT_EQ(list->Active(), 0);
    theHold.Undo();
    EXPECT_EQ(list->Count(), 1);
    theHold.Redo();
    EXPECT_EQ(Value(), 11);
    theHold.Redo();
    EXPECT_EQ(control->NumSubs(), 2);
}

TEST_F(Lists, CopiesStandAlone) {
    Append(1);
    Append(10);
    DefaultRemapDir remap;
    std::unique_ptr<Control> copy(static_cast<Control*>(control->Clone(remap)));
    list->DeleteEntry(0);
    EXPECT_EQ(copy->NumSubs(), 4);
}

}  // namespace
