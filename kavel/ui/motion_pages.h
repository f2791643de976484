// The pages by themselves: made and removed. Which of them there are is decided in panel_editing.cpp.
#pragma once

#include "kavel/ui/motion_panel.h"

namespace kavel {

bool IsPageShown(MotionPage page);
void ShowPage(MotionPage page);    // unless it is there
void RemovePage(MotionPage page);  // if it is there

}  // namespace kavel
