// Where a part of a copy goes.
#pragma once

#include "kavel/engine/keys/number_set.h"

namespace kavel {

struct PastedPart {
    int source;  // in the copy
    int target;  // in the rig: on the other side, or another Xtra
    LinkSet links;
};

}  // namespace kavel
