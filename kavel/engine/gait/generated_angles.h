// Motion is generated in quaternions. Parts that move by Euler angles take it over.
#pragma once

namespace kavel {

struct NewKeys;
struct SkeletonRecord;

// The new keys get smooth handles, and the legs reach the footsteps from where the body is then.
void TakeGeneratedAngles(SkeletonRecord& record, const NewKeys& newKeys);
// The same for one part, all of whose keys are new.
void TakeGeneratedAnglesOf(SkeletonRecord& record, int part);

}  // namespace kavel
