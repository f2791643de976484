// How feet end that stood there before an edit, or left their last footstep earlier.
#pragma once

namespace kavel {

struct SkeletonRecord;

// After footsteps got other times. A foot that went on at the end and stands there now doesn't roll up over
// its toes any more. One that leaves before goes as far as its gait has it in that time, where the body would
// drag it along, or fling it; what an animator posed there stays. The gait is the new motion of these
// footsteps, if there is one already.
void EndLegsAsNew(SkeletonRecord& record, const SkeletonRecord* gait);

}  // namespace kavel
