/*
 * Registers a window kind with the core, opens it through the viewport menu in place of a
 * viewport, and checks that HowMany limits how many can be open. The test then moves the
 * activation between the new window and the viewport, and closes and unregisters it before the
 * editor object goes out of scope.
 */
#include "platform/host/views/view_window.h"

#include "platform/host/views/view_exp.h"
#include "platform/windows/window.h"
#include "tests/fixtures/host_test.h"

TEST_F(HostTest, TheViewportMenuOffersRegisteredWindowsUpToTheirNumber) {
    struct Editor : ViewWindow {
        const char* Name() override { return "Editor"; }
        HWND Create(HWND parent, int x, int y, int width, int height) override {
            return window = CreateWindow("ViewPanel", "", WS_CHILD | WS_VISIBLE, x, y, width, height, parent,
                                         0, nullptr);
        }
        void Destroy(HWND old) override { DestroyWindow(old); }
        int HowMany() override { return 1; }
        HWND window = nullptr;
    } editor;
    ViewExp* view = core->ActiveView();
    core->AddViewWindow(&editor);
    core->ShowViewMenu(view->Window(), {});  // nothing chosen
    EXPECT_EQ(editor.window, nullptr);
    // Prepares the choice for the next menu; without it the menu above ended with nothing chosen.
    User::PickMenu(1);
    core->ShowViewMenu(view->Window(), {});
    EXPECT_EQ(User::log.back().text, "Editor\n");
    ASSERT_TRUE(IsWindow(editor.window));
    // HowMany is 1 and one window is open, so a second is refused.
    EXPECT_EQ(OpenViewWindow(&editor, view->Window()), nullptr);

    // A click back into the viewport is only used up by activating it.
    core->ActivateViewWindow(editor.window);
    // Nonzero tells that this click only activated the view; the second call finds it active
    // already and returns 0.
    EXPECT_NE(core->ActivateView(view->Window()), 0);
    EXPECT_EQ(core->ActivateView(view->Window()), 0);
    CloseViewWindow(editor.window);
    EXPECT_FALSE(IsWindow(editor.window));
    core->RemoveViewWindow(&editor);
    core->ReleaseView(view);
}
