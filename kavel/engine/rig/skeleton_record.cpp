#include "kavel/engine/rig/skeleton_record.h"

#include <algorithm>

namespace kavel {
SkeletonRecord::SkeletonRecord() {
    std::copy_n(baseLayerName, sizeof layerName, layerName);
}

SkeletonRecord::~SkeletonRecord() = default;

}  // namespace kavel
