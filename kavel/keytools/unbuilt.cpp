// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/keytools/twist_links.h"

namespace kavel {

void ComputeTwistLinkTransform(const SkeletonRecord&, int, Matrix3&, int, float, int, int) {
    Unbuilt("ComputeTwistLinkTransform");
}

}  // namespace kavel
