// Which parts, and which of their links, a key command works on.
#pragma once

#include "kavel/core/part_ids.h"

namespace kavel {

struct PartFlags {
    int parts[part::StandardCount] = {};
    int xtras[200] = {};
};

// One bit for each link track.
struct LinkTrackMasks {
    unsigned parts[part::StandardCount] = {};
    unsigned xtras[200] = {};
};

}  // namespace kavel
