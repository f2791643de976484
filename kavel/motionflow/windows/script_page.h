// The motion panel's page of a motion flow: its scripts, the clips of the active one, and where that begins.
#pragma once

#include <vector>

#include "platform/windows/handles.h"

namespace kavel {

class MoFlow;

LRESULT MoFlowRolloutDlgProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

struct ScriptPage {
    // Items that the list marks as playing; -1: none. The second one is entered through a transition.
    int playing = -1;
    int next = -1;
};
ScriptPage& GetScriptPage();  // one page serves the rig that is edited

HWND GetFlowPage(const MoFlow& flow);                   // null while it shows another flow, or is closed
std::vector<int> GetSelectedItems(const MoFlow& flow);  // of the list, in their order
void SelectItem(const MoFlow& flow, int item);          // no other

void RefreshFlowPage();  // after clips or transitions changed

int GoToSelectedItem(MoFlow& flow);

}  // namespace kavel
