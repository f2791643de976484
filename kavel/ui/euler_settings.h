// Whether a part keys its rotations as quaternions or as angles, and in which axis order.
//
// What was last chosen for a part is how the next rig starts; the settings file keeps it.
#pragma once

#include "kavel/core/part_ids.h"
#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

struct EulerDefaults {
    struct Choice {
        int isEuler = 0;
        int order = 0;  // 0 to 5
    };
    Choice parts[part::StandardCount];
    Choice xtras[200];

    Choice* Find(int part);  // null for parts without a choice
};

inline EulerDefaults eulerDefaults;

bool IsEulerCapablePart(int part);  // the turn track stands for the centre of mass, a leg for its toes

void ApplyStoredEulerSettings(KavMaster& master);  // to a new rig

// For every selected node, of whichever rig. Order -1 keeps each part's own. True when something changed.
bool SetSelectionEulerActive(KavMaster& master, int order);
bool SetSelectionQuaternionActive(KavMaster& master);

// The page that shows and switches it.
void UpdateEulerRollout();
LRESULT EulerRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

}  // namespace kavel
