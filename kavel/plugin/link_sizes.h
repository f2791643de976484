// The sizes of a rig's nodes.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Along the node's axes. False, and 1, 1, 1, for a node without a size.
bool GetLinkSize(const SkeletonRecord& record, int part, int link, float* x, float* y, float* z);

}  // namespace kavel
