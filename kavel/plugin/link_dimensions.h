// Length, width and depth of a rig's links, and where a part begins.
#pragma once

#include "platform/host/base/points.h"

namespace kavel {

struct SkeletonRecord;

Point3 GetLinkDimensions(const SkeletonRecord& record, int part, int link);  // 1, 1, 1 for what doesn't exist
// Only of first links, else 0, 0, 0.
Point3 GetPartBaseOffset(const SkeletonRecord& record, int part, int link);

}  // namespace kavel
