// Where a part of a copy goes.
#pragma once

#include <cstdint>

namespace kavel {

struct PastedPart {
    int source;           // in the copy
    int target;           // in the rig: on the other side, or another Xtra
    std::uint32_t links;  // bit l: link l. Of fingers and toes digit by digit
};

}  // namespace kavel
