// The window in which curves are inspected and repaired.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

struct WorkbenchWindow {
    HWND window = nullptr;  // null while it is closed

    // What the window does when something that it shows has changed. Set while it is open.
    void (*rigsChanged)() = nullptr;   // rigs, or nodes of them
    void (*marksChanged)() = nullptr;  // undo brought the marks of a track back
    void (*modesChanged)() = nullptr;  // what curves show
};

inline WorkbenchWindow workbenchWindow;

inline bool IsWorkbenchOpen() {
    return workbenchWindow.window != nullptr;
}
void OpenWorkbenchWindow();     // unless it is open
void UpdateWorkbenchButtons();  // its toolbar shows the modes

}  // namespace kavel
