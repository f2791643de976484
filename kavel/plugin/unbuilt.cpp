// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/exit_callback.h"

namespace kavel {

ClassDesc* ClassDescriptor(int) {
    Unbuilt("ClassDescriptor");
    return nullptr;
}

void RegisterExitCallback(int) { Unbuilt("RegisterExitCallback"); }

}  // namespace kavel
