// A part is keyed at one time as it is posed at another.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Poses the rig as it is at the first time. On footsteps the part goes along with them to the other time.
void CarryPose(SkeletonRecord& record, int part, int from, int to);

}  // namespace kavel
