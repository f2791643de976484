/*
 * Helps dialogs with their place, size, closing, shortcuts, cursor and texts. The two placing
 * functions share one way of measuring window and pointer, and move the window without changing
 * its size; the limits are those of the primary screen. The other helpers don't depend on each
 * other, and only the wait cursor and the select dialog keep something between calls.
 */
#include "kavel/plugin/window_helpers.h"

#include <algorithm>

#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/panels/custom_control.h"
#include "platform/host/panels/look.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int kSideMargin = 10;    // left and right, and at the top
constexpr int kBottomMargin = 50;  // room for the host's status line

struct Placement {
    explicit Placement(HWND window) {
        RECT rectangle;
        GetWindowRect(window, &rectangle);
        width = rectangle.right - rectangle.left;
        height = rectangle.bottom - rectangle.top;
        GetCursorPos(&cursor);
    }
    int ClampX(int x) const {
        // The left margin is applied last and wins. On a screen 1920 wide, a window of 400 gets at
        // most 1510; one of 1915 would get -5 and starts at 10 instead.
        return std::max(std::min(x, GetSystemMetrics(SM_CXSCREEN) - width - kSideMargin), kSideMargin);
    }
    int LowestY() const { return GetSystemMetrics(SM_CYSCREEN) - height - kBottomMargin; }

    int width;
    int height;
    POINT cursor;
};

}  // namespace

void PlaceWindowNearCursor(HWND window) {
    const Placement place(window);
    const int y = std::max(std::min(place.cursor.y - place.height / 3, place.LowestY()), kSideMargin);
    MoveWindow(window, place.ClampX(place.cursor.x - place.width / 3), y, place.width, place.height, 1);
}

void PlaceWindowBelowCursor(HWND window) {
    constexpr int kDistance = 25;
    const Placement place(window);
    int y = place.cursor.y + kDistance;
    // With a height of 300 on a screen 1080 high, the lowest y is 730. A pointer at 800 gives 825,
    // so the window goes above it, to 475.
    if (y > place.LowestY()) y = place.cursor.y - kDistance - place.height;
    MoveWindow(window, place.ClampX(place.cursor.x - place.width / 2), y, place.width, place.height, 1);
}

void FitDropList(HWND list) {
    RECT area{};
    if (GetClientRect(list, &area))
        SetWindowPos(list, nullptr, 0, 0, area.right, GetListHieght(list), SWP_NOMOVE | SWP_NOZORDER);
}

void CloseDialog(HWND dialog, bool post) {
    // A posted message waits in the queue, so the caller can finish its work first; DestroyWindow
    // has ended the dialog before it returns.
    post ? PostMessage(dialog, WM_CLOSE, 0, 0) : DestroyWindow(dialog);
}

void SwitchAccelerators(int notification, int focused, int left) {
    if (notification == focused) DisableAccelerators();
    if (notification == left) EnableAccelerators();
}

WaitCursor::WaitCursor(bool show) : shown(show) {
    if (shown) former = SetCursor(LoadCursor(nullptr, IDC_WAIT));
}

WaitCursor::~WaitCursor() {
    // Without the test, an object that showed nothing would set a null cursor, which hides the
    // pointer.
    if (shown) SetCursor(former);
}

void SetCustomControlEnabled(CustomControl* control, int enable) {
    if (control && control->IsEnabled() != (enable != 0)) control->Enable(enable != 0);
}

void SelectObjectsInTAVO::LoadStrings() {
    if (!title[0]) GetStringBuf(text::SelectKavelRigs, title, sizeof title);
    if (!buttonText[0]) GetStringBuf(text::SelectRigs, buttonText, sizeof buttonText);
}

const char* SelectObjectsInTAVO::Title() {
    LoadStrings();
    return title;
}

const char* SelectObjectsInTAVO::ButtonText() {
    LoadStrings();
    return buttonText;
}

}  // namespace kavel
