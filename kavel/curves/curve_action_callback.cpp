/*
 * Passes action ids on to ExecuteCurveAction, and leaves the host's action table before the object
 * is gone.
 */
#include "kavel/curves/curve_action_callback.h"

#include "kavel/workbench/curve_actions.h"
#include "platform/host/core/core_interface.h"

namespace kavel {

CurveActionCB::~CurveActionCB() {
    GetCOREInterface()->Actions()->Deactivate(this, CURVE_ACTION_TABLE);
}

int CurveActionCB::ExecuteAction(int id) {
    return ExecuteCurveAction(id);
}

}  // namespace kavel
