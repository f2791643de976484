/*
 * Drives the host's command panel as its user would, with scripted mouse points for the create
 * task and with dialog pages for the rollups. BoxCreator is class description, command mode and
 * mouse callback at once, so the host gets the same object when creation begins, when it asks for
 * the mouse procedure and when it sends mouse messages. The pages come from a small resource
 * library, which has to stay loaded until they are removed.
 */
#include "platform/host/panels/command_panel.h"

#include "platform/host/core/class_desc.h"
#include "platform/host/edit/command_modes.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"
#include "tests/fixtures/host_test.h"
#include "tests/platform/windows/resource_library.h"

namespace {

// Creates a box where the mouse goes down, as large as the drag is long.
class BoxCreator : public ClassDesc, public CommandMode, public MouseCallBack {
  public:
    ReferenceTarget* Create(int) override { return nullptr; }
    const char* ClassName() override { return "Dragged box"; }
    unsigned SuperClassID() override { return SUPER_CLASS_SYSTEM; }
    ::Class_ID ClassID() override { return ::Class_ID(1, 2); }
    int BeginCreate(Interface* host) override {
        host->SetMode(this);
        return 1;
    }
    int EndCreate(Interface* host) override {
        host->RemoveMode(this);
        return 1;
    }

    int ID() override { return 77; }
    MouseCallBack* MouseProc(int* points) override {
        *points = 2;
        return this;
    }
    int ChangeFG(CommandMode*) override { return 0; }
    void EnterMode() override {}
    void ExitMode() override {}

    // Point 0 opens the hold and sets box and start, so moves and point 1 count on it having come
    // first. The size is the way in x alone: a start at x 100 and a move to x 130 give a cube of
    // 30. Point 1 closes the hold as one undo step, while an abort cancels it and takes the new
    // node away.
    int proc(HWND, int message, int point, int, IPoint2 mouse) override {
        if (message == MOUSE_ABORT) theHold.Cancel();
        if (message == MOUSE_POINT && point == 0) {
            theHold.Begin();
            box = new BoxObject;
            GetCOREInterface()->NewNode(box);
            start = mouse;
        }
        float size = float(mouse.x - start.x);
        if (message == MOUSE_MOVE) box->SetSize(size, size, size);
        if (message == MOUSE_POINT && point == 1) theHold.Accept("Create Box");
        return message == MOUSE_ABORT ? 0 : 1;
    }

  private:
    BoxObject* box = nullptr;
    IPoint2 start;
};

// Stores the value given to AddPage in the window's user data, from where the test reads 42 back.
LRESULT PageProcedure(HWND window, unsigned message, WPARAM, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(window, GWL_USERDATA, lParam);
    return message == WM_INITDIALOG;
}

}  // namespace

using CommandPanel = HostTest;

TEST_F(CommandPanel, TheCreateTaskLendsTheMouseToTheChosenClass) {
    BoxCreator creator;
    EXPECT_TRUE(HostUser::Create(&creator, {{100, 100}, {110, 100}, {130, 100}}));
    EXPECT_EQ(core->Root()->ChildCount(), 1);
    EXPECT_EQ(core->CurrentMode(), &creator);
    // The false leaves this drag unfinished, so the count stays at 1 and the Undo below takes back
    // the first box.
    EXPECT_TRUE(HostUser::Create(&creator, {{100, 100}, {110, 100}}, false));
    EXPECT_EQ(core->Root()->ChildCount(), 1);
    EXPECT_TRUE(theHold.Undo());
    EXPECT_EQ(core->Root()->ChildCount(), 0);
    HostUser::ShowTask(TASK_MOTION);
    EXPECT_NE(core->CurrentMode(), &creator);
    EXPECT_EQ(core->PanelTask(), 4);
    EXPECT_EQ(core->MotionShown(), 1);
}

TEST_F(CommandPanel, PagesKeepTheirOrderAndTellWhetherTheyAreOpen) {
    HMODULE library =
        LibraryOf("dialog 10 \"\" 200x300 page\n  button 1 \"Go\"\ndialog 11 \"\" 200x900 page\n");
    RollupPages* pages = core->RollupWindow();
    EXPECT_EQ(core->AddPage(library, 99, PageProcedure, "Missing"), nullptr);
    HWND first = core->AddPage(library, 10, PageProcedure, "First", 42);
    // The last argument makes the page start closed, as the checks of IsRollupPanelOpen show.
    HWND second = core->AddPage(library, 11, PageProcedure, "Second", 0, 1);
    EXPECT_EQ(GetWindowLong(first, GWL_USERDATA), 42);
    EXPECT_EQ(pages->PageIndex(second), 1);
    EXPECT_TRUE(pages->IsRollupPanelOpen(0));
    EXPECT_FALSE(pages->IsRollupPanelOpen(1));
    EXPECT_TRUE(User::Press(first, 1));
    pages->SetPanelOpen(0, false);
    EXPECT_FALSE(User::Press(first, 1));  // a closed page hides its controls
    pages->SetPanelOpen(0, true);
    pages->SetPanelOpen(1, true);

    // Both together are higher than the panel, so that a drag over a page scrolls them.
    RECT before{}, after{};
    GetWindowRect(first, &before);
    // Mouse positions count from the page's own corner. Going from 200 to 150 moves the page up by
    // 50, after which the same pointer is at 200 again, hence the 200 on release.
    core->PageMouse(first, WM_LBUTTONDOWN, 0, MAKELPARAM(5, 200));
    core->PageMouse(first, WM_MOUSEMOVE, 0, MAKELPARAM(5, 150));
    core->PageMouse(first, WM_LBUTTONUP, 0, MAKELPARAM(5, 200));
    GetWindowRect(first, &after);
    EXPECT_EQ(after.top, before.top - 50);

    core->RemovePage(first);
    // Removing a page twice must do no harm, and the second page moves up to index 0.
    core->RemovePage(first);
    EXPECT_EQ(pages->PageIndex(first), -1);
    EXPECT_EQ(pages->PageIndex(second), 0);
    core->RemovePage(second);
    FreeLibrary(library);
}
