// Leg keys that hold the foot where they have it.
#pragma once

namespace kavel {

struct SkeletonRecord;

void ConvertLegKeyToObjectSpace(SkeletonRecord& record, int side, int key);
// Every one on a footstep or held already, which is set again.
void RegenerateLegFootstepKeys(SkeletonRecord& record);

}  // namespace kavel
