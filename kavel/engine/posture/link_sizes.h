// The sizes of a rig's nodes.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Along the node's axes. False, and 1, 1, 1, for a node without a size.
bool GetLinkSize(const SkeletonRecord& record, int part, int link, float* x, float* y, float* z);

// The twist part that subdivides a link of an arm or leg; -1 where there is none.
int TwistPartOfLink(const SkeletonRecord& record, int limbPart, int link);
// The first one with links from a link of the limb on.
int FirstTwistPartFromLink(const SkeletonRecord& record, int limbPart, int firstLink);

}  // namespace kavel
