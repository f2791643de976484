// What follows when a link gets another size: the joints behind it, what hangs from it, and the scale of the
// objects on the nodes.
#pragma once

struct PartTransformRecord;

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// Takes the sizes from the request's point; 1 stands for one that is not above 0, but for the second one of a
// leg. With a master it learns what changed in the figure, and with updateNode its nodes too.
void SetLinkSize(SkeletonRecord& record, int part, int link, int t, const PartTransformRecord& request,
                 bool updateNode, KavMaster* master);

// Sizes.
void ScaleLink(KavMaster& rig, int part, int link, int t, float x, float y, float z);

}  // namespace kavel
