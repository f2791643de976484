// Places everything in the workbench's window.
#pragma once

namespace kavel {

// After every change of its size, its page, its tracks or its rigs.
void LayoutWorkbenchPanels();
// Low windows scroll their pages, which are higher than they are.
void ScrollWorkbenchPanels(int command, int thumb);  // a scroll bar's command
void ResetPanelScroll();

}  // namespace kavel
