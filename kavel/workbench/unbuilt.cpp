// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/workbench/curve_actions.h"
#include "kavel/workbench/workbench_rigs.h"

namespace kavel {

ActionTable* CurveActionTable() {
    Unbuilt("CurveActionTable");
    return nullptr;
}

void AddRigToWorkbench(KavMaster&, bool) {
    Unbuilt("AddRigToWorkbench");
}

}  // namespace kavel
