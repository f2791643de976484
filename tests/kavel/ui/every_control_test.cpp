// Every control that can be used in some situations, once each: at most one step to undo, which has a name
// and leads back, also on the pages, and no page shows what was.
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "kavel/keytools/resources.h"
#include "kavel/plugin/resources.h"
#include "tests/fixtures/panel_test.h"
#include "tests/random_edits/rules.h"
#include "tests/random_edits/scenes.h"

namespace {

// Tries out the controls of the open pages and dialogs in several prepared scenes, and checks the
// undo steps that each one makes. A situation is a list of script lines that the test plays before
// it collects the usable controls. Each control is then used in a forked child, so that all start
// from the same scene. The child compares scene and windows before, after, undone and redone,
// prints what is wrong and reports it to the parent by its exit status.
struct Situation {
    const char* name;
    std::vector<const char*> lines;  // as random edits have them
};

// The names become part of the test names, so they must be unique and made of letters and digits
// only.
const Situation kSituations[] = {
    {"ADraft", {"draft 200 300 60"}},
    {"AFigure", {"spread ada 0f", "click ada 4.2", "ada.figureMode = true"}},
    {"AnArmOnALayer", {"wave ada", "kavel.createLayer ada 1 \"up\"", "click ada 0.3"}},
    {"FootstepMode", {"walk ada #walk 5", "click ada 4.2", "ada.footstepMode = true"}},
    {"KeyDialogs", {"wave ada", "panel none", "params ada 4.2 2", "params ada 12.0 1", "params ada 14.0 1"}},
    {"TheWorkbench", {"wave ada", "panel none", "click ada 4.2", "KavWorkBench.Open()"}},
};

// googletest prints the parameter of a failed test with this, instead of its raw bytes.
std::ostream& operator<<(std::ostream& out, const Situation& situation) {
    return out << situation.name;
}

class EveryControl : public PanelTest, public testing::WithParamInterface<Situation> {};

// Set on its page without a step to undo.
bool IsChoiceOfFall(const UsableControl& control) {
    return control.dialogId == dynamics_page::Dialog &&
           (control.id == dynamics_page::BodiesFall || control.id == dynamics_page::HeightsFromKeys);
}
// Changes nothing, and stays as it was clicked.
bool IsOldNeckSwitch(const UsableControl& control) {
    return control.dialogId == keyframing_tools_page::Dialog &&
           control.id == keyframing_tools_page::BodySpaceNeck;
}

// What is wrong after it was used, in words.
std::string Use(const UsableControl& control) {
    // Returns an empty string when all is well. The states before must be read first, as the
    // control changes both the scene and the windows.
    constexpr int VALUE = 5;
    std::string wrong;
    // Compare and ComparePanel give an empty text when nothing differs, and then nothing is added.
    const auto tell = [&wrong](const std::string& what, const std::string& difference) {
        if (!difference.empty()) wrong += "\n  " + what + difference;
    };
    const Controls shown = ReadWindows();
    const Scene before;
    const unsigned made = theHold.StepsMade();
    if (control.kind == UsableControl::Text) {
        // The typed number is followed by a loss of focus and a run of the message queue, so that
        // the field takes it over before anything is compared.
        User::Type(control.dialog, control.id, std::to_string(VALUE));
        SetFocus(nullptr);
        ProcessMessages();
    } else {
        Do("any " + std::to_string(VALUE) + " " + std::to_string(control.dialogId) + " " +
           std::to_string(control.id));
    }
    const int steps = int(theHold.StepsMade() - made);
    const Scene after;
    // When the modes differ, the control switched a mode, so a changed scene without a step is
    // accepted and the windows are not compared after the undo.
    const bool isRigsEdit = before.modes == after.modes;  // and no mode of the whole program
    if (steps > 1) tell(std::to_string(steps), " steps");
    if (steps == 0 && isRigsEdit && !IsChoiceOfFall(control)) tell("no step, but ", Compare(before, after));
    // A step without a name has an empty string, whose first character is 0.
    if (steps == 1 && !*theHold.UndoName()) tell("a step", " without a name");
    tell("not up to date: ", ComparePanel());
    // Undoing one step leads back to the scene before only if exactly one was made; with 0 it
    // would undo the preparation.
    if (steps != 1) return wrong;
    Do("undo 1");
    tell("undone: ", Compare(before, Scene()));
    if (isRigsEdit && !IsOldNeckSwitch(control))
        tell("shown when undone: ", Compare(shown, ReadWindows(), true));
    Do("redo 1");
    tell("redone: ", Compare(after, Scene()));
    return wrong;
}

TEST_P(EveryControl, ShowsAndUndoesWhatItDoes) {
    std::filesystem::current_path(testing::TempDir());
    run_script(kFunctions);
    Do("ada = (kavel.createNew 180 0 [0, 0, 0] tailLinks:3 ponytail1Links:2 prop1Exists:true).controller");
    Do("panel motion");
    for (const char* line : GetParam().lines) EXPECT_FALSE(Do(line).refused) << line;
    OpenAllPages();
    ProcessMessages();
    const std::vector<UsableControl> controls = UsableControls();
    // Guards against a scene that opens no pages, where the loop would pass without testing
    // anything.
    EXPECT_GT(controls.size(), 20u);
    for (const UsableControl& control : controls) {
        if (User::Tooltip(control.dialog, control.id).find("Play") != std::string::npos) continue;
        // Text still in the buffer would be copied by fork and printed twice.
        fflush(stdout);
        const pid_t child = fork();  // each in the same scene
        if (child == 0) {
            // Because of noexcept an exception ends the child at once; otherwise it could unwind
            // into googletest, and the child would go on with the parent's tests.
            const std::string wrong = [&control]() noexcept { return Use(control); }();
            if (!wrong.empty()) printf("%s\n", wrong.c_str());
            fflush(stdout);
            // Leaves without the fixture's teardown or exit handlers, which belong to the parent.
            // It doesn't flush stdout either, hence the line above.
            _exit(!wrong.empty());
        }
        int status = 0;
        waitpid(child, &status, 0);
        // The status is nonzero both for a reported fault and for a child killed by a signal, so
        // crashes count as failures too.
        EXPECT_EQ(status, 0) << control.title << " " << control.dialogId << " " << control.id << " "
                             << control.text << User::Tooltip(control.dialog, control.id);
    }
    std::filesystem::current_path("/");
}

INSTANTIATE_TEST_SUITE_P(In, EveryControl, testing::ValuesIn(kSituations),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
