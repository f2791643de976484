// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/workbench/curve_actions.h"
#include "kavel/workbench/workbench_window.h"

namespace kavel {

ActionTable* CurveActionTable() {
    Unbuilt("CurveActionTable");
    return nullptr;
}

int ExecuteCurveAction(int) {
    Unbuilt("ExecuteCurveAction");
    return 0;
}

void OpenWorkbenchWindow() {
    Unbuilt("OpenWorkbenchWindow");
}

}  // namespace kavel
