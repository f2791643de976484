// The part of the filter page that works on the extra tracks of nodes: switches them on and off, adds
// controllers to their lists, and turns what they add into keys of the rig.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

LRESULT FilterSubAnimSubPanelProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam);
void RefreshSubAnimSubPanel(HWND panel);  // shows the first of the shown tracks
void ShowExtraTrackSwitches(HWND panel);  // only these: what is to be collapsed stays as chosen

}  // namespace kavel
