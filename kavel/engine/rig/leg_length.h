// The measure of how a rig stands and goes: that of the shorter leg, since a body that both feet carry is no
// higher.
#pragma once

#include <algorithm>

#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

inline float GetLegLength(const SkeletonRecord& record) {
    return std::min(record.legs[0].totalLength, record.legs[1].totalLength);
}

}  // namespace kavel
