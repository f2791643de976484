/*
 * Checks where a dialog goes for several places of the pointer. Each case moves the pointer over a
 * window as large as the screen, has the dialog placed, and compares its corner and its unchanged
 * size.
 */
#include "kavel/plugin/window_helpers.h"

#include <gtest/gtest.h>

#include "platform/windows/user.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// On a screen of 1920 x 1080.
TEST(WindowHelpers, DialogsOpenNearThePointerAndOnTheScreen) {
    struct Case {
        void (*place)(HWND);
        int x, y;       // of the pointer
        int left, top;  // of the dialog, which has 300 x 200
    };
    // Near the pointer means a third of the size up and left: 900 - 300 / 3 = 800. Below it is
    // centred and 25 lower; at y 1000 that no longer fits, so it goes above: 1000 - 25 - 200 =
    // 775.
    const Case cases[] = {
        {PlaceWindowNearCursor, 900, 500, 800, 434},    {PlaceWindowNearCursor, 0, 0, 10, 10},
        {PlaceWindowNearCursor, 1919, 1079, 1610, 830}, {PlaceWindowBelowCursor, 900, 500, 750, 525},
        {PlaceWindowBelowCursor, 900, 1000, 750, 775},  {PlaceWindowBelowCursor, 1919, 0, 1610, 25},
    };
    RegisterClass("Plain", [](HWND, unsigned, WPARAM, LPARAM) -> LRESULT { return 0; });
    const auto make = [](int width, int height) {
        return CreateWindow("Plain", "", WS_POPUP | WS_VISIBLE, 0, 0, width, height, nullptr, 0, nullptr);
    };
    const HWND desk = make(1920, 1080), dialog = make(300, 200);
    for (const Case& test : cases) {
        User::Mouse(desk, WM_MOUSEMOVE, test.x, test.y);
        test.place(dialog);
        RECT at;
        GetWindowRect(dialog, &at);
        EXPECT_EQ(at.left, test.left) << test.x << " " << test.y;
        EXPECT_EQ(at.top, test.top) << test.x << " " << test.y;
        EXPECT_EQ(at.right - at.left, 300);
        EXPECT_EQ(at.bottom - at.top, 200);
    }
    DestroyWindow(dialog);
    DestroyWindow(desk);
}

}  // namespace
}  // namespace kavel
