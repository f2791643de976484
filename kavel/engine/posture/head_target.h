// A head that looks at a target: its keys tell how far it turns from their rotation to the target.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct SkeletonRecord;

void TurnHeadToTarget(SkeletonRecord& record);

// What a key holds for the head to look as it does now. Layers hold their turn as it is.
Rotation GetHeadWithoutTarget(SkeletonRecord& record);

}  // namespace kavel
