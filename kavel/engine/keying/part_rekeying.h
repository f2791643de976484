// Keys set again from the posture that the rig has at them.
#pragma once

#include <functional>

#include "kavel/engine/keys/number_set.h"

namespace kavel {

struct SkeletonRecord;

// Before links with tracks of their own join: every key gets the link tracks that `wanted` names for it, as
// the motion has them there. Where a limb is held, its keys only get their poses: they are keyed as a whole.
void RekeyPartAtOwnKeys(SkeletonRecord& record, int part, const std::function<LinkTrackSet(int key)>& wanted);

}  // namespace kavel
