// Shows values on the open pages of the motion panel, without telling anybody of a change. A page or control
// that isn't there is skipped.
#pragma once

#include <functional>

#include "kavel/ui/motion_panel.h"

class ICustButton;

namespace kavel {

// A page, or a section of one; null while it is closed.
struct PageWindow {
    PageWindow(MotionPage page) : window(GetMotionPanel().pages[page].window) {}
    PageWindow(HWND window) : window(window) {}

    HWND window;
};

// What the operations below don't say. The action isn't run when there is no such button.
void WithToolbarButton(PageWindow page, int toolbar, int button,
                       const std::function<void(ICustButton&)>& action);

void ShowCheck(PageWindow page, int control, int state);  // also BST_INDETERMINATE
void ShowToolbarCheck(PageWindow page, int toolbar, int button, bool on);
bool IsToolbarChecked(PageWindow page, int toolbar, int button);
void EnableToolbarButton(PageWindow page, int toolbar, int button, bool on);
void HighlightToolbarButton(PageWindow page, int toolbar, int button,
                            unsigned colour);  // while it is checked
void ShowText(PageWindow page, int control, const char* text);
void ShowSpinner(PageWindow page, int control, double value);
void ShowNoValue(PageWindow page, int spinner);  // blank
float ReadSpinner(PageWindow page, int control);
int ReadWholeSpinner(PageWindow page, int control);  // times and numbers
// For dialogs that read their spinners when they close: a drag that the user gives up leaves the value as it
// was.
void RestoreAfterCancelledDrag(HWND dialog, unsigned message, WPARAM wParam);

void EnableControl(PageWindow page, int control, bool on);

}  // namespace kavel
