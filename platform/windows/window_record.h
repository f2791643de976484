// What stands behind a window handle, and what the person in front of the screen does. For the layer's own
// sources.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

// What a standard control keeps.
struct ControlState {
    virtual ~ControlState() = default;
};

struct ScrollBar {
    int low = 0, high = 100, position = 0;
};

struct Window {
    std::string windowClass;
    WNDPROC procedure = nullptr;
    HMODULE module = nullptr;
    HWND parent = nullptr;       // of a floating window its owner
    bool floating = false;       // lies on the screen, not in a parent
    std::vector<HWND> children;  // the top one first
    int id = 0;
    unsigned style = 0;
    std::intptr_t userValue = 0, classValue = 0, smallIcon = 0;

    int x = 0, y = 0, width = 0, height = 0;
    WPARAM sizeKind = SIZE_RESTORED;
    RECT normal;  // the rectangle to return to, as position and size
    std::string text;
    HFONT font = nullptr;
    bool shown = false;
    bool enabled = true;
    bool dying = false;

    Picture picture;  // made when somebody draws or looks
    void (*updatePicture)() = nullptr;
    bool redraws = true;
    bool invalid = true;
    bool erase = true;

    std::vector<HWND> lastActive;  // of a floating window: itself and the pages active with it, to return to

    int templateId = 0;  // of a dialog; 0 for other windows
    int defaultButton = 0;
    bool startsGroup = false;  // of radio buttons
    bool ended = false;        // a modal dialog, by EndDialog
    std::intptr_t result = 0;

    ScrollBar bars[2];
    HMENU menu = nullptr;
    std::shared_ptr<ControlState> state;
};

// Null for a dead handle.
std::shared_ptr<Window> FindWindowRecord(HWND window);
// Those that are not about to be destroyed, the oldest first.
std::vector<HWND> AllWindows();

// Makes a window of any procedure. The caller sends what its kind expects.
HWND MakeWindow(std::shared_ptr<Window> record);

// A window's picture with those of its visible children over it.
Picture PictureWithChildren(HWND window);

// Places a window and tells it what changed.
void Place(HWND window, int x, int y, int width, int height, WPARAM sizeKind, bool repaint);

// Whether one window is the other or lies in it.
bool IsInside(HWND window, HWND outer);
// The floating window around it, or the outermost one.
HWND RootOf(HWND window);

struct Input {
    bool (*keyHook)(HWND focus, int key) = nullptr;
    HWND focus = nullptr;
    HWND capture = nullptr;
    POINT cursor = {960, 540};
    WPARAM buttons = 0;
    bool keys[256] = {};
    // The active floating window and the pages inside it that were pressed last, the outermost first.
    std::vector<HWND> active;
};
Input& TheInput();

// Makes the floating window and the pages around this one active, and tells those that change.
void Activate(HWND window, WPARAM how);
// The focus goes with a click: a field elsewhere takes what was typed in it before anything else happens.
void FocusByClick(HWND clicked);
// Takes focus, capture and activation from a window that goes or is hidden.
void TakeInputFrom(HWND window);

// Closes as its close box does: WM_SYSCOMMAND, then WM_CLOSE, then Cancel.
void UseCloseBox(HWND window);
