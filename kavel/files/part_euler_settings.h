// How the rotations of each part are keyed, as the settings file keeps it for new rigs.
#pragma once

#include "kavel/core/part_ids.h"
#include "kavel/engine/skeleton_record.h"

namespace kavel {

struct PartEulerSettings {
    int active[part::StandardCount] = {};  // 0 quaternions, 1 angles
    int order[part::StandardCount] = {};
    int xtraActive[kMaxXtras] = {};
    int xtraOrder[kMaxXtras] = {};
};

inline PartEulerSettings partEulerSettings;

// -1 leaves a value as it is. Parts that share their rotation track get the same.
void SetPartEulerSettings(int part, int active, int order);

}  // namespace kavel
