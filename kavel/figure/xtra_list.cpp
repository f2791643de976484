#include "kavel/figure/xtra_list.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

XtraList& GetXtraList() {
    static XtraList list;
    return list;
}

void RefillXtraList(const SkeletonRecord& record) {
    auto& entries = GetXtraList().xtras;
    entries.resize(GetXtraCount(record));
    for (int i = 0; i < GetXtraCount(record); ++i) {
        const XtraRecord& xtra = *GetXtra(record, i);
        const bool isSelected = entries[i].selected;
        entries[i] = {xtra.name, xtra.entryCount / 3, xtra.parentPart, xtra.parentLink,
                      xtra.side, xtra.oppositeIndex,  xtra.treeLevel,  isSelected};
    }
}

}  // namespace kavel
