/*
 * Opens a dialog over a parameter block and checks that every control writes to its parameter, and
 * that Cancel restores the values from before. The resource text gives the controls, the block
 * description ties parameters to them by id, and an accessor makes one control depend on another.
 * The test hands its user's steps to User::InDialog first and then calls ParamDialog, which runs
 * them while the dialog is open. Both buttons are tried on the same block, so the order of the
 * rounds matters.
 */
#include "platform/host/panels/param_dialog.h"

#include "platform/host/core/class_desc.h"
#include "platform/host/scene/param_block.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/host_test.h"
#include "tests/platform/windows/resource_library.h"

namespace {

enum Id { NAME, LENGTH, START, MAKES, WHERE, FOLLOWED, HIDDEN };
// Counts on from 10 to 18 and must stay in step with the numbers in RESOURCES.
enum ControlId {
    NAME_FIELD = 10,
    LENGTH_FIELD,
    LENGTH_SPINNER,
    START_FIELD,
    START_SPINNER,
    MAKES_BOX,
    HERE,
    THERE,
    PICK
};
constexpr int DIALOG = 33, PROMPT = 7;

constexpr const char* RESOURCES = R"(
text 7 "Pick the one to follow"
dialog 33 "Motion" 200x120
  CustEdit 10 "" 8,8,80,14
  CustEdit 11 "" 8,24,60,14
  SpinnerControl 12 "" 70,24,10,14
  CustEdit 13 "" 8,40,60,14
  SpinnerControl 14 "" 70,40,10,14
  check 15 "Make" 8,56,80,12
  radio 16 "Here" 8,70,60,12 group
  radio 17 "There" 80,70,60,12
  CustButton 18 "None" 8,84,60,14
  button 1 "OK" 8,102,40,14
  button 2 "Cancel" 60,102,40,14
)";

// As plug-ins do: what follows from a value is shown at once.
struct Follower : PBAccessor {
    // Runs when MAKES is set and goes over the open maps, so it does nothing while no dialog is
    // open. A value of 0 disables the name field.
    void Set(Value& value, ReferenceMaker*, int, int) override {
        for (IParamMap2* map : OpenParamMaps())
            EnableWindow(GetDlgItem(map->Window(), NAME_FIELD), value.number);
    }
} follower;

// The range of 1 to 100 for LENGTH is what turns a typed 700 into 100. START is kept in ticks, and
// its 1600 is shown as frame 10. HIDDEN has no control and so no place in the dialog.
ParamBlockDesc2 description(
    1, "Motion", 0, nullptr, 0, 0,
    {{.id = NAME, .type = ParamType::Text, .text = "walk", .control = {ParamControl::EditBox, {NAME_FIELD}}},
     {.id = LENGTH,
      .value = 50,
      .minimum = 1,
      .maximum = 100,
      .control = {ParamControl::Spinner, {LENGTH_FIELD, LENGTH_SPINNER}, ParamControl::SPIN_INT}},
     {.id = START,
      .type = ParamType::Time,
      .value = 1600,
      .control = {ParamControl::Spinner, {START_FIELD, START_SPINNER}, ParamControl::SPIN_TIME}},
     {.id = MAKES,
      .type = ParamType::OnOff,
      .value = 1,
      .accessor = &follower,
      .control = {ParamControl::CheckBox, {MAKES_BOX}}},
     {.id = WHERE,
      .type = ParamType::Radio,
      .value = 1,
      .control = {ParamControl::RadioButtons, {HERE, THERE}}},
     {.id = FOLLOWED,
      .type = ParamType::Node,
      .control = {.kind = ParamControl::PickNode, .ids = {PICK}, .promptText = PROMPT}},
     {.id = HIDDEN, .value = 3}});

std::string TextOf(HWND dialog, int id) {
    char text[100] = "";
    GetDlgItemText(dialog, id, text, sizeof text);
    return text;
}

using ParamDialogs = SceneTest;

TEST_F(ParamDialogs, PutIntoTheBlockWhatTheirUserSaysAndTakeItBackWhenCancelled) {
    const HMODULE library = LibraryOf(RESOURCES);
    auto* block = new IParamBlock2(&description);
    // The user's part, run while the dialog is open. It expects the default values at its start.
    // It returns nothing because ASSERT_EQ leaves the function with a bare return.
    const auto edit = [&](HWND dialog) {
        ASSERT_EQ(OpenParamMaps(), std::vector<IParamMap2*>{block->Map()});
        EXPECT_EQ(block->Map()->Window(), dialog);
        EXPECT_EQ(TextOf(dialog, NAME_FIELD), "walk");
        EXPECT_EQ(TextOf(dialog, LENGTH_FIELD), "50");
        EXPECT_EQ(TextOf(dialog, START_FIELD), "10") << "frames";
        EXPECT_EQ(IsDlgButtonChecked(dialog, THERE), 1u);

        User::Type(dialog, NAME_FIELD, "run");
        HostUser::TypeValue(dialog, LENGTH_SPINNER, "700");
        // The offsets count from the start of the drag, so the last one gives 1600 + 320 = 1920,
        // which is in the block before the dialog closes.
        HostUser::Spin(dialog, START_SPINNER, {160, 320});
        EXPECT_EQ(block->Int(START), 1920) << "at once";
        // This drag is not completed, so START must be back at 1920.
        HostUser::Spin(dialog, START_SPINNER, {800}, false);
        User::Press(dialog, HERE);
        // The button starts the picking, and the click on the ball in the scene ends it.
        User::Press(dialog, PICK);
        HostUser::Click(ball);
        EXPECT_EQ(TextOf(dialog, PICK), "Ball");
        User::Press(dialog, MAKES_BOX);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, NAME_FIELD)));
        // A value set by the program, shown after Redraw. The 700 typed afterwards replaces it and
        // ends as 100.
        block->Set(LENGTH, 20);
        block->Map()->Redraw();
        EXPECT_EQ(TextOf(dialog, LENGTH_FIELD), "20");
        HostUser::TypeValue(dialog, LENGTH_SPINNER, "700");
    };
    // Puts the block into one string, with MAKES and WHERE side by side. "walk 50 1600 11 -" is
    // the default state, where "-" stands for no node.
    const auto values = [&] {
        return std::string(block->Text(NAME)) + " " + std::to_string(block->Int(LENGTH)) + " " +
               std::to_string(block->Int(START)) + " " + std::to_string(block->Int(MAKES)) +
               std::to_string(block->Int(WHERE)) + " " +
               (block->Node(FOLLOWED) ? block->Node(FOLLOWED)->Name() : "-");
    };
    // Cancel has to come first: it brings back the defaults that the second round checks for at
    // its start. After OK the values stay changed.
    for (int button : {IDCANCEL, IDOK}) {
        User::InDialog(DIALOG, [&](HWND dialog) {
            edit(dialog);
            User::Press(dialog, button);
        });
        EXPECT_EQ(ParamDialog(block, DIALOG, library, core->MainWindow(), nullptr), button == IDOK);
        EXPECT_EQ(values(), button == IDOK ? "run 100 1920 00 Ball" : "walk 50 1600 11 -");
        // Closing must take the map off the block and off the list of open ones, whichever button
        // was pressed.
        EXPECT_EQ(block->Map(), nullptr);
        EXPECT_TRUE(OpenParamMaps().empty());
    }
    EXPECT_EQ(ParamDialog(block, DIALOG, library, core->MainWindow(), nullptr), 0) << "closed by its box";
    EXPECT_EQ(ParamDialog(block, 999, library, core->MainWindow(), nullptr), 0) << "no such dialog";
    block->DeleteThis();
}

}  // namespace
