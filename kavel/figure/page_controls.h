// Shows values on the open pages of the motion panel, without telling anybody of a change. A page or control
// that isn't there is skipped.
#pragma once

#include "kavel/figure/motion_panel.h"

namespace kavel {

void ShowCheck(MotionPage page, int control, bool on);
void ShowToolbarCheck(MotionPage page, int toolbar, int button, bool on);
void EnableToolbarButton(MotionPage page, int toolbar, int button, bool on);
void HighlightToolbarButton(MotionPage page, int toolbar, int button, unsigned colour);  // while it is checked
void ShowToolbarFlyoff(MotionPage page, int toolbar, int button, int entry);
void ShowText(MotionPage page, int control, const char* text);
void ShowSpinner(MotionPage page, int control, double value);

}  // namespace kavel
