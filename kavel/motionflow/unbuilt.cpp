// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

// The flow of one rig.

void MoFlow::RecomputeScriptAnimationAt(int) {
    Unbuilt("MoFlow::RecomputeScriptAnimationAt");
}

// Random motion and crowds.

int KavMaster::IsReadyForCrowdComputation(int mode) {
    Unbuilt("KavMaster::IsReadyForCrowdComputation");
    return 0;
}

bool KavMaster::IsTimeInLastScriptItem(int t) {
    Unbuilt("KavMaster::IsTimeInLastScriptItem");
    return false;
}

}  // namespace kavel
