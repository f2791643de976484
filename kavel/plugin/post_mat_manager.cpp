/*
 * Finds the values of a standard or extra part, and clears or tests flags that have a bit for each
 * link.
 */
#include "kavel/plugin/post_mat_manager.h"

#include "kavel/engine/skeleton_record.h"

namespace kavel {

PostMatManager::PartValues* PostMatManager::Part(int part) {
    if (IsStandardPartId(part)) return &parts_[part];
    const int xtra = XtraIdToIndex(part);
    if (xtra < 0 || xtra >= kMaxXtras) return nullptr;
    // Index 3 with two entries held makes the row four long.
    if (xtra >= static_cast<int>(xtras_.size())) xtras_.resize(xtra + 1);
    return &xtras_[xtra];
}

void PostMatManager::ClearSubAnimFlags() {
    for (PartValues& values : parts_) values.scaledLinks = values.movedLinks = 0;
    for (PartValues& values : xtras_) values.scaledLinks = values.movedLinks = 0;
}

unsigned PostMatManager::HasSubAnimFlag(int part, int link) const {
    const unsigned bit = 1u << (link & 31);
    if (IsStandardPartId(part)) return parts_[part].scaledLinks & bit;
    const int xtra = XtraIdToIndex(part);
    // An extra without an entry has no flags, and asking adds none.
    return xtra >= 0 && xtra < static_cast<int>(xtras_.size()) ? xtras_[xtra].scaledLinks & bit : 0;
}

}  // namespace kavel
