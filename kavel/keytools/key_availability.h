// Which commands for keys are there for the selection.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void GetKeyButtonStates(KavMaster& rig, int& maySet, int& mayUpdate, int& third, bool skipComCheck,
                        bool checkRetarget);
bool IsKeyToolActionEnabled(KavMaster& rig, int action);

}  // namespace kavel
