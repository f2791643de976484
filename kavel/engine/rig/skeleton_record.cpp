/*
 * Builds records that start without neighbouring layers or scratch, even when state and flow are
 * copied in.
 */
#include "kavel/engine/rig/skeleton_record.h"

#include <algorithm>

namespace kavel {
SkeletonRecord::SkeletonRecord() {
    std::copy_n(baseLayerName, sizeof layerName, layerName);
}

SkeletonRecord::SkeletonRecord(const RigState& state, const FlowState& flow)
    : RigState(state), FlowState(flow) {}

SkeletonRecord::~SkeletonRecord() = default;

}  // namespace kavel
