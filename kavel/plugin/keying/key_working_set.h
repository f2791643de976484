// Which parts, and which of their links, a key command works on.
#pragma once

#include "kavel/engine/keys/number_set.h"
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
    LinkTrackSet* Of(int part) {
        return IsStandardPartId(part) ? &parts[part] : IsXtraId(part) ? &xtras[XtraIdToIndex(part)] : nullptr;
    }
    LinkTrackSet Get(int part) const {
        const LinkTrackSet* mask = const_cast<LinkTrackMasks*>(this)->Of(part);
        return mask ? *mask : LinkTrackSet();
    }

    LinkTrackSet parts[part::StandardCount];
    LinkTrackSet xtras[200];
};

// With a link of a limb those above it are keyed too.
constexpr LinkTrackSet ExtendMaskToParentLinks(LinkTrackSet mask) {
    return LinkTrackSet::First(mask.Highest() + 1);
}

}  // namespace kavel
