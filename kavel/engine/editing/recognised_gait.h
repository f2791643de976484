// Who posed a motion that comes without telling it.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Where the body and its legs go as the footsteps alone would take them, their keys are the gait's: for other
// footsteps they are made anew. Single ones that lie elsewhere among these an animator posed, and whatever
// no gait does: a foot that is lifted where it stands, or an arm that waves. Of the others nobody knows.
void RecogniseGait(SkeletonRecord& record);

}  // namespace kavel
