// The window in which the motion of all rigs is inspected and repaired: a track view that shows their tracks
// as curves, and four pages that choose tracks, find what is wrong in them, mend that, and filter. There is
// at most one. It floats, or lies in the viewport.
#pragma once

#include "platform/windows/handles.h"

class TrackView;

namespace kavel {

enum WorkbenchPage { PAGE_TRACKS, PAGE_ANALYSE, PAGE_FIX, PAGE_FILTER, WORKBENCH_PAGE_COUNT };

struct WorkbenchWindow {
    HWND window = nullptr;  // null while it is closed, as are the next ones
    HWND pages[WORKBENCH_PAGE_COUNT] = {};
    HWND toolbar = nullptr;
    HWND curvePane = nullptr;       // holds the track view
    HWND collapsedStrip = nullptr;  // in place of the pages while these are hidden
    TrackView* trackView = nullptr;

    // What an opened window takes up again.
    bool floating = true;
    // Of the last floating one, unless its left edge lies outside the screen.
    RECT savedPlace = {-1, 0, 0, 0};
    bool minimised = false;
    bool panelsHidden = false;
    int currentTab = PAGE_TRACKS;
    int trackViewOption = 0;
    bool areToolbarsArranged = false;  // those of the track view, once

    // What the window does when something that it shows has changed. Set while it is open.
    void (*rigsChanged)() = nullptr;   // rigs, or nodes of them
    void (*marksChanged)() = nullptr;  // undo brought the marks of a track back
    void (*modesChanged)() = nullptr;  // what curves show
};

inline WorkbenchWindow workbenchWindow;

inline bool IsWorkbenchOpen() {
    return workbenchWindow.window != nullptr;
}
void OpenWorkbenchWindow();     // floating, unless there is one; without a rig in the scene nothing opens
void UpdateWorkbenchButtons();  // its toolbar shows the modes

// While the library is loaded the host offers the workbench for its viewport, and a reset puts its options
// back.
void StartWorkbench();
void EndWorkbench();

}  // namespace kavel
