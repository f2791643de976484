// The sizes of a rig's nodes, and what follows when a link gets another size: the joints behind it, what
// hangs from it, and the scale of the objects on the nodes.
#pragma once

struct PartTransformRecord;

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// Along the node's axes. False, and 1, 1, 1, for a node without a size.
bool GetLinkSize(const SkeletonRecord& record, int part, int link, float* x, float* y, float* z);

// Takes the sizes from the request's point; 1 stands for one that is not above 0, but for the second one of a
// leg. With a master it learns what changed in the figure, and with updateNode its nodes too.
void SetLinkSize(SkeletonRecord& record, int part, int link, int t, const PartTransformRecord& request,
                 bool updateNode, KavMaster* master);

// The twist part that subdivides a link of an arm or leg; -1 where there is none.
int TwistPartOfLink(const SkeletonRecord& record, int limbPart, int link);
// The first one with links from a link of the limb on.
int FirstTwistPartFromLink(const SkeletonRecord& record, int limbPart, int firstLink);

}  // namespace kavel
