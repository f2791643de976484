// The current postures of whole rigs, copied, subtracted and added part by part. Keys, footsteps and
// structure stay as they are. All records of a call belong to one character.
//
// An animation layer holds its posture as the difference from the layer below. A limb that is marked for
// retargeting takes no part in that: it is solved when the body is in its place.
#pragma once

namespace kavel {

struct SkeletonRecord;

// withPlacement: the body as the source's placement in the scene puts it.
void CopySkeletonPosture(SkeletonRecord& destination, const SkeletonRecord& source, bool withPlacement);
void ResetSkeletonPosture(SkeletonRecord& record);  // neutral, but for the rotation of the centre of mass

// out = a seen from b, and out = the offset on top of the base: inverses of each other. Out may be a, or the
// offset.
void DiffSkeletonPostures(const SkeletonRecord& a, const SkeletonRecord& b, SkeletonRecord& out);
void AddSkeletonPostures(const SkeletonRecord& base, const SkeletonRecord& offset, SkeletonRecord& out);

}  // namespace kavel
