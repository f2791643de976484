// Where a foot touched its footstep.
#pragma once

#include <vector>

#include "kavel/core/values.h"

namespace kavel {

struct FootContact {
    int time = 0;
    int footstep = 0;  // slot of the footstep in its side's list
    int pivot = 0;     // 0 to 4 a toe, -1 and -2 the heel corners
    int toeLink = 0;   // 0 for a heel corner
    Point position;
};

using FootContactList = std::vector<FootContact>;  // in time order

}  // namespace kavel
