// Which commands for keys are there for the selection.
#pragma once

namespace kavel {

class KavMaster;

void GetKeyButtonStates(KavMaster& rig, int& maySet, int& mayUpdate, int& third);
bool IsKeyToolActionEnabled(KavMaster& rig, int action);

}  // namespace kavel
