// The pages of the motion panel for the keys of what is selected.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

LRESULT KeyInfoRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT KeyframingToolsRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT TwistPoseRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
HIMAGELIST KeyToolImages();

}  // namespace kavel
