// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/curves/curve_action_callback.h"

namespace kavel {

int CurveActionCB::ExecuteAction(int) {
    Unbuilt("CurveActionCB::ExecuteAction");
    return 0;
}

}  // namespace kavel
