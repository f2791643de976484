// Which parts, and which of their links, a key command works on.
#pragma once

#include <bit>

#include "kavel/engine/keys/part_ids.h"

namespace kavel {

struct PartFlags {
    // Standard parts and Xtras.
    int* Of(int part) {
        return IsStandardPartId(part) ? &parts[part] : IsXtraId(part) ? &xtras[XtraIdToIndex(part)] : nullptr;
    }
    bool Has(int part) const {
        const int* flag = const_cast<PartFlags*>(this)->Of(part);
        return flag && *flag;
    }

    int parts[part::StandardCount] = {};
    int xtras[200] = {};
};

struct LinkTrackMasks {
    unsigned* Of(int part) {
        return IsStandardPartId(part) ? &parts[part] : IsXtraId(part) ? &xtras[XtraIdToIndex(part)] : nullptr;
    }
    unsigned Get(int part) const {
        const unsigned* mask = const_cast<LinkTrackMasks*>(this)->Of(part);
        return mask ? *mask : 0;
    }

    unsigned parts[part::StandardCount] = {};
    unsigned xtras[200] = {};
};

// With a link of a limb those above it are keyed too.
constexpr unsigned ExtendMaskToParentLinks(unsigned mask) {
    return mask ? mask | (std::bit_floor(mask) - 1) : 0;
}

}  // namespace kavel
