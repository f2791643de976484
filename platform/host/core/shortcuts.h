// Keys that run something: the Delete key, the key tables of pages and those of action tables.
#pragma once

#include "platform/windows/handles.h"

// What the core interface was told about modeless dialogs and pages.
bool IsDialogWindow(HWND window);
HACCEL KeyTableOf(HWND window);  // the latest table of a page, or null

// A key was pressed while a window had the focus. True when it ran something, so that the window must not get
// it.
bool RunShortcut(HWND focus, int key);
