// The commands of curve editing and of the workbench.
#pragma once

class ActionTable;

namespace kavel {

ActionTable* CurveActionTable();      // made on first use
int ExecuteCurveAction(int command);  // 0: not one of them

}  // namespace kavel
