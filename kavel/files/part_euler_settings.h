// Whether the rotations of each part were last keyed as quaternions or as angles, and in which axis order.
// New rigs start so; the settings file keeps it.
#pragma once

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

struct PartEulerSettings {
    struct Choice {
        int isEuler = 0;
        int order = 0;  // 0 to 5
    };
    Choice parts[part::StandardCount];
    Choice xtras[kMaxXtras];

    Choice* Find(int part);  // null for parts without a choice
};

inline PartEulerSettings partEulerSettings;

// -1 leaves a value as it is. Parts that share their rotation track get the same.
void SetPartEulerSettings(int part, int active, int order);

}  // namespace kavel
