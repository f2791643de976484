// The pages by themselves: made, handed from rig to rig, and removed. Which of them a rig has is decided in
// panel_editing.cpp.
#pragma once

#include <initializer_list>

#include "kavel/figure/motion_panel.h"

namespace kavel {

class KavMaster;

enum class PageUse { Remove, Unbind };  // without a master a page stays up and ignores its user

bool IsPageShown(MotionPage page);
// Makes the page, or lets the one that there is serve this rig.
void ShowPage(MotionPage page, KavMaster& master);
void BindPage(MotionPage page, KavMaster* master);  // with its sections
void DropPages(std::initializer_list<MotionPage> pages, PageUse use = PageUse::Remove);

}  // namespace kavel
