// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/exit_callback.h"
#include "kavel/plugin/link_sizes.h"

namespace kavel {

ClassDesc* ClassDescriptor(int) {
    Unbuilt("ClassDescriptor");
    return nullptr;
}

void RegisterExitCallback(int) {
    Unbuilt("RegisterExitCallback");
}

bool GetLinkSize(const SkeletonRecord&, int, int, float* x, float* y, float* z) {
    Unbuilt("GetLinkSize");
    *x = *y = *z = 1;
    return false;
}

}  // namespace kavel
