// Where a rig moves otherwise than it did. Whoever keeps something that was worked out from its motion keeps
// a copy of its record beside that, which costs next to nothing, and asks here what is out of date. So nobody
// has to tell him of an edit, an undo or a file.
#pragma once

#include "kavel/engine/keys/changed_times.h"

namespace kavel {

struct SkeletonRecord;

// Of all layers. Both records stand at the same place in their rigs. Left out is what comes from the scene:
// the rig's placement, and what its limbs and head follow.
ChangedTimes FindMotionChanges(const SkeletonRecord& before, const SkeletonRecord& now);

}  // namespace kavel
