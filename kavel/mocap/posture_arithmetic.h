// The current postures of whole rigs, added and subtracted part by part.
#pragma once

namespace kavel {

struct SkeletonRecord;

// out = offset on top of base; out may be the offset.
void AddSkeletonPostures(const SkeletonRecord& base, const SkeletonRecord& offset, SkeletonRecord& out);

}  // namespace kavel
