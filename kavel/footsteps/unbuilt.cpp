// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/footsteps/crowd_interfaces.h"

namespace kavel {

void* NewCrowdInterface(unsigned long, KavMaster*, int) {
    Unbuilt("NewCrowdInterface");
    return nullptr;
}

void DeleteCrowdInterface(unsigned long, void*) {
    Unbuilt("DeleteCrowdInterface");
}

}  // namespace kavel
