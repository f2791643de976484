// Length, width and depth of a rig's links, and where a part begins.
#pragma once

#include "platform/host/base/points.h"

namespace kavel {

struct SkeletonRecord;
struct Vec;

// Where a link's three sizes are stored, in the order in which they are read, scaled and set. All null for a
// link that doesn't exist.
struct LinkSizeFields {
    explicit operator bool() const { return length != nullptr; }

    float* length = nullptr;
    float* width = nullptr;
    float* depth = nullptr;
};
LinkSizeFields FindLinkSizes(SkeletonRecord& record, int part, int link);

Point3 GetLinkDimensions(const SkeletonRecord& record, int part, int link);  // 1, 1, 1 for what doesn't exist

// Where a limb or chain begins. Null for other parts.
Vec* FindPartBaseOffset(SkeletonRecord& record, int part);

// Only of the first links of arms, legs and chains, else 0, 0, 0 and nothing is set. The time is that of the
// posture, which the spine's offset changes.
Point3 GetPartBaseOffset(const SkeletonRecord& record, int part, int link);
void SetLinkBaseOffset(SkeletonRecord& record, int part, int link, int t, const Point3& offset);

}  // namespace kavel
