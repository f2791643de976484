#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The keyframing-tools page, and which of its buttons work.
void GetKeyButtonStates(KavMaster& rig, int& maySet, int& mayUpdate, int& third, bool skipComCheck,
                        bool checkRetarget);
bool IsKeyToolActionEnabled(KavMaster& rig, int action);

}  // namespace kavel
