/*
 * Drives windows, menus, scroll bars and timers through Windows calls and through User, which
 * plays the mouse and the menu choices, and checks which messages come, where and in what order.
 * The fixture makes an outer window with two children that share the procedure Listen. Expect
 * empties the one global record and names the messages to keep, the test then acts, and the texts
 * in record.heard are compared with a list. What is posted, painted or timed waits for
 * ProcessMessages, so a test must call that before it looks.
 */
#include "platform/windows/window.h"

#include <gtest/gtest.h>

#include <set>
#include <string>
#include <vector>

#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"
#include "platform/windows/menu.h"
#include "platform/windows/timer.h"
#include "platform/windows/user.h"
#include "tests/platform/windows/resource_library.h"

namespace {

// Writes down the messages that a test wants to see, as "name:message/value".
struct Record {
    std::vector<std::string> heard;
    std::set<unsigned> wanted;
};
Record record;

LRESULT Listen(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (!record.wanted.count(message)) return 0;
    char name[16];
    GetWindowText(window, name, sizeof name);
    if (message == WM_MOUSEACTIVATE) wParam = 0;  // a handle
    char line[64];
    // The message is in hex, and both values are cut to their signed low 16 bits. A mouse message
    // so shows its x but not its y: a move at x -15 with the left button held reads
    // "inner:200/1,-15".
    std::snprintf(line, sizeof line, "%s:%x/%d,%d", name, message,
                  static_cast<int>(static_cast<std::int16_t>(wParam)), GET_X_LPARAM(lParam));
    record.heard.push_back(line);
    return 0;
}

class WindowTest : public testing::Test {
  protected:
    void SetUp() override {
        RegisterClass("Listener", Listen);
        outer = Make("outer", nullptr, 100, 100);
        inner = Make("inner", outer, 20, 30);
        sibling = Make("sibling", outer, 60, 60);
    }
    void TearDown() override { DestroyWindow(outer); }

    HWND Make(const char* name, HWND parent, int x, int y) {
        return CreateWindow("Listener", name, (parent ? WS_CHILD : 0) | WS_VISIBLE, x, y, 40, 30, parent, 0,
                            nullptr);
    }
    // Also drops what the windows may have heard in SetUp, while the former test's filter still
    // held.
    void Expect(std::set<unsigned> messages) { record = {{}, std::move(messages)}; }

    HWND outer = nullptr, inner = nullptr, sibling = nullptr;
};

using Heard = std::vector<std::string>;

}  // namespace

TEST_F(WindowTest, DestroyTellsTheWindowWhileItsChildrenStillWork) {
    // An owned popup is no child of outer, yet it goes with it, and before outer hears of its own
    // end.
    HWND owned = CreateWindow("Listener", "owned", WS_POPUP, 0, 0, 9, 9, outer, 0, nullptr);
    Expect({WM_DESTROY});
    SetWindowLong(outer, GWL_WNDPROC,
                  reinterpret_cast<std::intptr_t>(
                      +[](HWND window, unsigned message, WPARAM wParam, LPARAM lParam) -> LRESULT {
                          if (message == WM_DESTROY) {
                              EXPECT_TRUE(IsWindow(GetWindow(window, GW_CHILD)));
                              EXPECT_EQ(GetWindowLong(window, GWL_USERDATA), 5);
                              EXPECT_FALSE(DestroyWindow(window)) << "it is being destroyed already";
                          }
                          return Listen(window, message, wParam, lParam);
                      }));
    SetWindowLong(outer, GWL_USERDATA, 5);
    // Still waits in the queue when its window dies, so ProcessMessages below meets a message for
    // a dead handle.
    PostMessage(inner, WM_CLOSE, 0, 0);
    DestroyWindow(outer);
    EXPECT_EQ(record.heard, (Heard{"owned:2/0,0", "outer:2/0,0", "inner:2/0,0", "sibling:2/0,0"}));
    ProcessMessages();

    // Dead handles are harmless.
    RECT rectangle;
    EXPECT_FALSE(GetClientRect(inner, &rectangle));
    EXPECT_FALSE(PostMessage(outer, WM_CLOSE, 0, 0));
    EXPECT_EQ(SendMessage(owned, WM_COMMAND, 1, 0), 0);
    EXPECT_EQ(SetWindowLong(outer, GWL_USERDATA, 1), 0);
    EXPECT_FALSE(SetFocus(outer));
    EXPECT_FALSE(GetDC(outer));
}

TEST_F(WindowTest, PostedMessagesWaitForTheirDelivery) {
    Expect({WM_CLOSE, WM_COMMAND});
    PostMessage(inner, WM_CLOSE, 100, 0);
    SendMessage(inner, WM_COMMAND, 1, 0);
    // Only the sent message has arrived, although the other was posted before it.
    EXPECT_EQ(record.heard, (Heard{"inner:111/1,0"}));
    ProcessMessages();
    EXPECT_EQ(record.heard.back(), "inner:10/100,0");
}

TEST_F(WindowTest, APressActivatesFocusesAndKeepsTheCapturedMouse) {
    Expect({WM_MOUSEACTIVATE, WM_ACTIVATE, WM_LBUTTONDOWN, WM_MOUSEMOVE, WM_LBUTTONUP});
    // The points are in outer's own pixels: 25,35 lies on inner, which starts at 20,30, and so
    // reaches it as 5,5.
    User::Mouse(outer, WM_LBUTTONDOWN, 25, 35);
    SetCapture(inner);
    // The capture brings this to inner although it lies outside: 5 - 20 gives x -15.
    User::Mouse(outer, WM_MOUSEMOVE, 5, 5);
    User::Mouse(outer, WM_LBUTTONUP, 65, 65);
    ReleaseCapture();
    User::Mouse(outer, WM_MOUSEMOVE, 65, 65);
    // 21 asks whether the press may activate, with 1 for the client area; 6 with 2 is the
    // activation by a click. Once the capture is released, 65,65 belongs to sibling, at x 65 - 60.
    EXPECT_EQ(record.heard, (Heard{"inner:21/0,1", "outer:21/0,1", "outer:6/2,0", "inner:201/1,5",
                                   "inner:200/1,-15", "inner:202/0,45", "sibling:200/0,5"}));
}

TEST_F(WindowTest, PlacesAreKeptOnTheScreenAndInTheParent) {
    POINT point = {1, 1};
    ClientToScreen(inner, &point);
    EXPECT_EQ(point.x, 121);
    EXPECT_EQ(point.y, 131);
    Expect({WM_SIZE, WM_MOVE});
    // This is the place and size that outer has already, so neither message may come.
    MoveWindow(outer, 100, 100, 40, 30, 1);
    User::Size(outer, SIZE_MAXIMIZED, 800, 600);
    EXPECT_EQ(record.heard, (Heard{"outer:5/2,800"}));
    WINDOWPLACEMENT placement;
    GetWindowPlacement(outer, &placement);
    EXPECT_EQ(placement.rcNormalPosition.right, 140);
    SetWindowPos(inner, HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    EXPECT_EQ(GetWindow(outer, GW_CHILD), sibling);
    ScrollWindow(outer, -5, 3);
    GetWindowPlacement(inner, &placement);
    EXPECT_EQ(placement.rcNormalPosition.left, 15);
    EXPECT_EQ(placement.rcNormalPosition.top, 33);
}

TEST_F(WindowTest, WhatIsInvalidIsPaintedOnceAndNeverInsideAPaint) {
    // Takes away the paints still due from the creation, so that only those asked for below are
    // counted.
    ProcessMessages();
    Expect({WM_PAINT});
    // Two calls before a delivery make one paint, and a hidden window gets none.
    InvalidateRect(inner, nullptr, 1);
    InvalidateRect(inner, nullptr, 0);
    ShowWindow(sibling, SW_HIDE);
    InvalidateRect(sibling, nullptr, 1);
    ProcessMessages();
    ProcessMessages();
    EXPECT_EQ(record.heard, (Heard{"inner:f/0,0"}));
}

TEST_F(WindowTest, ScrollBarsAskAndDoNotMoveByThemselves) {
    SetScrollRange(outer, SB_VERT, 0, 500, 1);
    SetScrollPos(outer, SB_VERT, 20, 1);
    Expect({WM_VSCROLL});
    // Asks for more than the range allows. Listen sets no position, so it stays at 20.
    EXPECT_TRUE(User::Slide(outer, SB_VERT, 900));
    ASSERT_EQ(record.heard.size(), 3u);
    EXPECT_EQ(record.heard[0], "outer:115/5,0");
    EXPECT_EQ(record.heard[2], "outer:115/8,0");
    EXPECT_EQ(GetScrollPos(outer, SB_VERT), 20);
}

TEST_F(WindowTest, MenusFindItemsByCommandAndPosition) {
    HMODULE library = LibraryOf(R"(menu 504
  popup "Clip"
    item 0 "First"
    line
    item 7 "Third"
  item 9 "Bar"
)");
    HMENU menu = LoadMenu(library, 504);
    SetMenu(outer, menu);
    // These calls return the state before the change. Position 2 is item 7, because the line
    // counts as a position too.
    EXPECT_EQ(EnableMenuItem(menu, 7, MF_BYCOMMAND | MF_GRAYED), 0);
    EXPECT_EQ(GetMenuState(GetSubMenu(menu, 0), 2, MF_BYPOSITION), static_cast<int>(MF_GRAYED));
    EXPECT_EQ(CheckMenuItem(menu, 0, MF_BYCOMMAND | MF_CHECKED), 0);
    EXPECT_EQ(CheckMenuItem(menu, 0, MF_BYCOMMAND), static_cast<int>(MF_CHECKED));

    Expect({WM_COMMAND});
    // Each choice waits for one TrackPopupMenu: the first call gets 7, which is grey and sends
    // nothing, the second gets 0, and the third finds none left.
    User::PickMenu(7);
    User::PickMenu(0);
    TrackPopupMenu(GetSubMenu(menu, 0), 0, 0, 0, inner);  // greyed
    TrackPopupMenu(GetSubMenu(menu, 0), 0, 0, 0, inner);
    TrackPopupMenu(GetSubMenu(menu, 0), 0, 0, 0, inner);  // unprepared
    EXPECT_TRUE(User::Press(outer, 9));
    EXPECT_FALSE(User::Press(outer, 7));
    EXPECT_EQ(record.heard, (Heard{"inner:111/0,0", "outer:111/9,0"}));
    DestroyMenu(menu);
    EXPECT_EQ(GetMenuState(menu, 9, MF_BYCOMMAND), -1);
}

TEST(Timer, CallsOnceForEachPeriodPassedUntilKilled) {
    static int calls;
    calls = 0;
    // The clock goes on by 20 ms with each ProcessMessages: 20 / 8 gives 2 calls, and 40 / 8 gives
    // 5 in all, so the 4 ms left over from the first round are not lost.
    User::StepClock(20);
    unsigned id = timeSetEvent(
        8, 1,
        [](unsigned, unsigned, std::uintptr_t user, std::uintptr_t, std::uintptr_t) {
            calls += static_cast<int>(user);
        },
        1, true);
    ProcessMessages();
    EXPECT_EQ(calls, 2);
    ProcessMessages();
    EXPECT_EQ(calls, 5);
    EXPECT_EQ(timeKillEvent(id), 0);
    ProcessMessages();
    EXPECT_EQ(calls, 5);
    const int before = ClockMs();
    User::StepClock(0);
    EXPECT_GE(ClockMs(), before);
}
