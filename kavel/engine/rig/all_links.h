// How many links a part has; fingers and toes count those of all their digits.
#pragma once

#include "kavel/engine/rig/part_accessors.h"

namespace kavel {

inline int CountAllLinks(const SkeletonRecord& record, int part) {
    return GetLinkCount(record, part) * (IsDigitPartId(part) ? GetDigitCount(record, part) : 1);
}

}  // namespace kavel
