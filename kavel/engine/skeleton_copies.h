// Copies between rigs of everything but keys and footsteps.
#pragma once

namespace kavel {

struct SkeletonRecord;

void CopyStructureAndPosture(SkeletonRecord& destination, const SkeletonRecord& source, bool withRoot);

}  // namespace kavel
