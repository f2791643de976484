// Keys of the three tracks of the centre of mass.
#pragma once

namespace kavel {

struct HorizontalKeyList;

// No horizontal key is locked by footsteps.
void ClearHorizontalKeyMarks(HorizontalKeyList& list);

}  // namespace kavel
