// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/mocap/posture_arithmetic.h"

namespace kavel {

void AddSkeletonPostures(const SkeletonRecord&, const SkeletonRecord&, SkeletonRecord&) {
    Unbuilt("AddSkeletonPostures");
}

}  // namespace kavel
