// Whether a part keys its rotations as quaternions or as angles, and in which axis order. What was last
// chosen for a part is how the next rig starts (part_euler_settings.h).
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

bool IsEulerCapablePart(int part);  // the turn track stands for the centre of mass, a leg for its toes

void ApplyStoredEulerSettings(KavMaster& master);  // to a new rig

// For every selected node, of whichever rig. Order -1 keeps each part's own. True when something changed.
bool SetSelectionEulerActive(KavMaster& master, int order);
bool SetSelectionQuaternionActive(KavMaster& master);

// The page that shows and switches it.
void UpdateEulerRollout();
LRESULT EulerRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

}  // namespace kavel
