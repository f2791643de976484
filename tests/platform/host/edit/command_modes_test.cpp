/*
 * Drives the command modes with direct calls and simulated mouse input and compares what was
 * heard. Modes, picker and mode-change callback append to one string, which Take hands over and
 * empties, so a single comparison covers both the calls and their order. In it + and - mark
 * entering and leaving, a lone number is a mouse message, and 9>2 is a change of mode class. The
 * later tests also check selection, places and undo on the scene's nodes.
 */
#include "platform/host/edit/command_modes.h"

#include <string>

#include "platform/host/controllers/control.h"
#include "platform/host/edit/mode_state.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/window.h"
#include "tests/fixtures/host_test.h"

namespace {

std::string heard;

// A mode that tells what it hears; its mouse procedure gives the prepared answer to points.
class Probe : public CommandMode, public MouseCallBack {
  public:
    Probe(std::string name, int points) : name(std::move(name)), points(points) {}
    int ID() override { return 1234; }
    MouseCallBack* MouseProc(int* wanted) override {
        *wanted = points;
        return this;
    }
    int ChangeFG(CommandMode*) override { return 0; }
    void EnterMode() override { heard += "+" + name + " "; }
    void ExitMode() override { heard += "-" + name + " "; }
    int proc(HWND, int message, int point, int, IPoint2) override {
        // Points carry their number after a dot, so 1.0 is the first point of a cycle and 1.1 the
        // second.
        heard += std::to_string(message) + (message == MOUSE_POINT ? "." + std::to_string(point) : "") + " ";
        // Removing the mode from inside its own procedure checks that the host does not go on with
        // a cycle whose mode is gone.
        if (message == MOUSE_POINT && leaves) GetCOREInterface()->RemoveMode(this);
        return message == MOUSE_POINT ? answer : 1;
    }

    int answer = 1;
    bool leaves = false;

  private:
    std::string name;
    int points;
};

struct Follower : CommandModeChangedCallback {
    void ModeChanged(CommandMode* before, CommandMode* now) override {
        heard += std::to_string(before->Class()) + ">" + std::to_string(now->Class()) + " ";
    }
};

}  // namespace

class CommandModes : public SceneTest {
  protected:
    CommandModes() {
        ViewExp* active = core->ActiveView();
        view = active->Window();
        // The view is borrowed from the core and given back at once; the window handle is enough
        // for sending mouse events.
        core->ReleaseView(active);
        core->AddModeChangedCallback(&follower);
        heard.clear();
    }
    ~CommandModes() override { core->RemoveModeChangedCallback(&follower); }

    std::string Take() { return std::exchange(heard, ""); }

    HWND view;
    Follower follower;
};

TEST_F(CommandModes, LieOnTheToolAndReturnToTheOneBelow) {
    Probe a("a", 2), b("b", 2);
    core->SetTool(Interface::TOOL_MOVE);
    EXPECT_EQ(Take(), "1>2 ");
    core->SetMode(&a);
    EXPECT_EQ(Take(), "+a 4 2>9 ");
    core->SetMode(&a);  // leaves and enters it again
    EXPECT_EQ(Take(), "-a +a 4 9>9 ");
    core->SetMode(&b);
    core->RemoveMode(&a);  // not current: nobody notices
    EXPECT_EQ(Take(), "-a +b 4 9>9 ");
    // With a already taken out from below, b gives way straight to the move tool, class 2.
    core->RemoveMode(&b);
    EXPECT_EQ(Take(), "-b 9>2 ");
    EXPECT_EQ(core->CurrentMode()->Class(), CLASS_MOVE);
    core->SetMode(&a);
    core->SetMode(&b);
    // Choosing a tool drops both modes, so the removals below find nothing and stay silent.
    core->SetTool(Interface::TOOL_ROTATE);
    Take();
    core->RemoveMode(&b);
    core->RemoveMode(&a);
    EXPECT_EQ(Take(), "");
}

TEST_F(CommandModes, CyclesOfTheMouseEndWithTheirLastPointOrWithAZero) {
    struct Case {
        int points, answer;
        bool leaves;
        const char* expected;
    };
    // Two points end the cycle by themselves: 1.0 on the press, 1.1 on the release, then 4. With
    // 100000 wanted it is still open at the right button, which sends 0 before the 4. An answer of
    // 0 to the first point also ends it. A mode that leaves during that point hears nothing more,
    // and class 1 takes over.
    for (const Case& c :
         {Case{2, 1, false, "6 1.0 2 1.1 4 6 8 "}, Case{100000, 1, false, "6 1.0 2 1.1 2 0 4 "},
          Case{2, 0, false, "6 1.0 4 6 8 "}, Case{2, 1, true, "6 1.0 -m 9>1 "}}) {
        Probe mode("m", c.points);
        mode.answer = c.answer;
        mode.leaves = c.leaves;
        core->SetMode(&mode);
        Take();
        User::Mouse(view, WM_MOUSEMOVE, 5, 5);
        User::Mouse(view, WM_LBUTTONDOWN, 5, 5);
        User::Mouse(view, WM_MOUSEMOVE, 9, 9);
        User::Mouse(view, WM_LBUTTONUP, 9, 9);
        User::Mouse(view, WM_MOUSEMOVE, 7, 7);
        User::Mouse(view, WM_RBUTTONDOWN, 7, 7);
        User::Mouse(view, WM_RBUTTONUP, 7, 7);
        EXPECT_EQ(Take(), c.expected);
        core->RemoveMode(&mode);
        Take();
    }
}

TEST_F(CommandModes, ToolsSelectAndDrag) {
    EXPECT_TRUE(HostUser::Click(ball));
    EXPECT_TRUE(HostUser::Click(hand, true));
    EXPECT_EQ(core->SelectedCount(), 2);
    for (const auto& [tool, left] :
         {std::pair(Interface::TOOL_MOVE, 2), std::pair(Interface::TOOL_SELECT, 1)}) {
        core->SetTool(tool);
        EXPECT_TRUE(HostUser::Click(hand));  // already selected: both stay, ready for a drag, or it is chosen
        EXPECT_EQ(core->SelectedCount(), left);
    }
    HostUser::Click(nullptr);
    EXPECT_EQ(core->SelectedCount(), 0);

    HostUser::Click(ball);
    // Drag points count from the start and do not add up: 1 and then 3 give x = 3, not 4.
    EXPECT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {Point3(1, 0, 0), Point3(3, 0, 0)}));
    EXPECT_EQ(PlaceOf(ball), Point3(3, 30, 0));
    // The false abandons the drag. It leaves no undo step, so the Undo below takes back the
    // earlier drag.
    EXPECT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {Point3(9, 9, 9)}, false));
    EXPECT_EQ(PlaceOf(ball), Point3(3, 30, 0));
    theHold.Undo();
    EXPECT_EQ(PlaceOf(ball), Point3(0, 30, 0));

    // The same with the mouse itself, along the view's width.
    core->SetTool(Interface::TOOL_MOVE);
    HostUser::Click(nullptr);
    // The aim makes the press land on the ball, which has to select it and begin the drag in one
    // go.
    AimAt(ball);
    User::Mouse(view, WM_LBUTTONDOWN, 100, 100);
    EndAim();
    EXPECT_TRUE(ball->Selected());
    User::Mouse(view, WM_MOUSEMOVE, 150, 100);
    Point3 halfway = PlaceOf(ball);
    User::Mouse(view, WM_MOUSEMOVE, 200, 100);
    User::Mouse(view, WM_LBUTTONUP, 200, 100);
    Point3 moved = PlaceOf(ball) - Point3(0, 30, 0);
    EXPECT_GT(Length(moved), 0);
    // 100 pixels must move the ball twice as far as 50, within one percent of the whole way.
    EXPECT_LT(Length(moved - (halfway - Point3(0, 30, 0)) * 2), 0.01f * Length(moved));
    theHold.Undo();
    EXPECT_EQ(PlaceOf(ball), Point3(0, 30, 0));
}

TEST_F(CommandModes, PickingEndsOnceAndKeepsTheToolThatItChose) {
    struct Picker : PickModeCallback, PickNodeCallback {
        bool HitTest(HWND window, IPoint2 point, int) override {
            GetCOREInterface()->PickNode(window, point, this);
            return true;  // a miss is accepted too
        }
        bool Pick(ViewExp* at) override {
            // Null after a miss, which still ends the pick because HitTest returned true.
            picked = at->ClosestHit();
            heard += picked ? picked->Name() : "nothing";
            heard += " ";
            // Changes the mode while the pick is still running; the pick must then end once and
            // leave that tool in place.
            if (choosesTool) GetCOREInterface()->SetTool(Interface::TOOL_MOVE);
            return true;
        }
        void EnterMode() override { heard += "+pick "; }
        void ExitMode() override { heard += "-pick "; }
        PickNodeCallback* Filter() override { return this; }
        bool Filter(INode* node) override { return std::string(node->Name()) != "Ball"; }
        INode* picked = nullptr;
        bool choosesTool = false;
    } picker;
    core->StartPick(&picker);
    EXPECT_TRUE(IsPicking());
    EXPECT_EQ(core->CurrentMode()->Class(), CLASS_PICK);
    HostUser::Click(hand);
    EXPECT_EQ(Take(), "+pick 1>12 Hand -pick 12>1 ");
    EXPECT_EQ(core->SelectedCount(), 0);

    picker.choosesTool = true;
    core->StartPick(&picker);
    EXPECT_FALSE(HostUser::Click(ball));  // not accepted by the filter
    EXPECT_EQ(Take(), "+pick 1>12 nothing -pick 12>2 ");
    EXPECT_FALSE(IsPicking());
    EXPECT_EQ(core->CurrentMode()->Class(), CLASS_MOVE);

    core->StartPick(&picker);
    // The right button ends the pick without calling Pick, so no name stands between +pick and
    // -pick.
    User::Mouse(view, WM_RBUTTONDOWN, 5, 5);
    User::Mouse(view, WM_RBUTTONUP, 5, 5);
    EXPECT_EQ(Take(), "+pick 2>12 -pick 12>2 ");
}

TEST_F(CommandModes, SubObjectLevelsLendTheirModesToTheTools) {
    struct Levels : Control {
        unsigned SuperClassID() override { return SUPER_CLASS_TRANSFORM; }
        void ActivateLevel(int level, SubObjectModes& modes) override {
            // Fills in the move mode alone, so at this level rotating has nothing to work with.
            if (level > 0) modes.move = &move;
        }
        MoveCtrlApparatusCMode move{this, GetCOREInterface()};
    };
    auto* levels = new Levels;
    ball->SetController(levels);
    core->Select(ball);
    const char* names[] = {"Keys"};
    core->AddLevels(levels, names, 1);
    core->SetTool(Interface::TOOL_MOVE);
    // There is one level besides 0, so 2 is refused and the level stays at 0.
    core->SetLevel(2);
    EXPECT_EQ(core->Level(), 0);
    core->SetLevel(1);
    EXPECT_EQ(core->CurrentMode(), &levels->move);
    EXPECT_FALSE(HostUser::Drag(Interface::TOOL_ROTATE, {Point3(1, 0, 0)}));  // not offered
    core->SetTool(Interface::TOOL_MOVE);
    EXPECT_EQ(core->CurrentMode(), &levels->move);
    core->RemoveMode(&levels->move);  // as a controller does when its panel closes
    EXPECT_NE(core->CurrentMode(), &levels->move);
    core->SetLevel(0);
}
