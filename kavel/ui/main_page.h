// The first pages of the motion panel: modes, files, editing aids and the rig's name; and the windows beside
// it.
#pragma once

#include "platform/windows/handles.h"

struct DRAWITEMSTRUCT;

namespace kavel {

class KavMaster;

LRESULT MainRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
// What a button of the page does, also for keys and menus. In the high word of the command is the button's
// notification. 0 for a button that isn't there.
int MainRolloutCommand(KavMaster& master, int command);
void SetMainRolloutExpanded(HWND page);  // the page has the height that its user chose

// Of the display buttons on the same page; 0 for another button.
int DisplayToolbarCommand(KavMaster& master, int command);
void FillDisplayToolbar(HWND page);

LRESULT ToolWindowsRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT MixerRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

// The line that opens and closes a part of a page.
void DrawRolloutSectionHeader(const DRAWITEMSTRUCT& item, bool isExpanded, int titleText);

}  // namespace kavel
