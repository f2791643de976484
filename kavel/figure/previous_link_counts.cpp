/*
 * Keeps the link and digit counts that parts had before a structure change, in one shared table.
 * Reading and writing both go through one lookup from part id to entry, and the Store functions
 * fill the table from a record. They have to run before the record changes.
 */
#include "kavel/figure/previous_link_counts.h"

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Counts may be const or not, so one lookup serves both GetLinks and SetLinks.
template <class Counts>
auto* FindEntry(Counts& counts, int part) {
    if (IsStandardPartId(part)) return &counts.parts[part];
    if (IsTwistLinkId(part)) return &counts.twists[part - part::FirstTwist];
    return IsXtraId(part) ? &counts.xtras[XtraIdToIndex(part)] : nullptr;
}

}  // namespace

int PreviousLinkCounts::GetLinks(int part) const {
    const int* entry = FindEntry(*this, part);
    return entry ? *entry : 0;
}

void PreviousLinkCounts::SetLinks(int part, int links) {
    if (int* entry = FindEntry(*this, part)) *entry = links;
}

void StorePreviousLinkCount(const SkeletonRecord* record, int part) {
    previousLinkCounts.SetLinks(part, record ? GetLinkCount(*record, part) : 0);
}

void StorePreviousDigitCount(const SkeletonRecord* record, int part) {
    StorePreviousLinkCount(record, part);
    previousLinkCounts.digits[part] = record ? GetDigitCount(*record, part) : 0;
}

void StorePreviousLinkCounts(const SkeletonRecord* record) {
    previousLinkCounts = {};
    if (!record) return;
    // NextPartId moves id on by itself; -1 starts before the first part.
    for (int id = -1; NextPartId(*record, id);) StorePreviousLinkCount(record, id);
    for (int i = 0; i < 10; ++i) StorePreviousLinkCount(record, part::FirstTwist + i);
    for (int id : {part::LeftFingers, part::RightFingers, part::LeftToes, part::RightToes})
        StorePreviousDigitCount(record, id);
}

}  // namespace kavel
