/*
 * Tells which parts of a copy the options let through, and puts the posture of such a part onto a
 * record.
 */
#include "kavel/copypaste/pasted_part.h"

#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/structure/part_copies.h"

namespace kavel {

// Parts other than the three body tracks get through whatever the options say.
bool PasteOptions::Includes(int part) const {
    return part == part::Horizontal ? horizontal
           : part == part::Vertical ? vertical
                                    : part != part::Turn || turn;
}

bool PasteOptions::IncludeAny(const std::vector<PastedPart>& parts) const {
    return std::any_of(parts.begin(), parts.end(),
                       [this](const PastedPart& part) { return Includes(part.source); });
}

void PastePart(SkeletonRecord& record, const SkeletonRecord& source, const PastedPart& part,
               const PasteOptions& options) {
    if (!options.Includes(part.source)) return;
    // A chain is copied as a whole, without a look at the part's links.
    if (options.oppositeMode == OntoXtras) return CopyChainPosture(record, source, part.source, part.target);
    for (int link = 0; link < kMaxLinks; ++link)
        if (part.links.Has(link)) CopyPartPosture(record, source, part.source, link, options.Mirrors());
}

}  // namespace kavel
