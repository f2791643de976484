/*
 * Writes names into the fixed field of an Xtra's record and finds free numbered names.
 * MakeUniqueXtraName tries the numbers from 1 upwards and stores the first free name through
 * SetXtraRecordName.
 */
#include "kavel/figure/xtra_names.h"

#include <algorithm>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"

namespace kavel {

void SetXtraRecordName(SkeletonRecord& record, int index, const std::string& name) {
    XtraRecord* xtra = GetXtra(record, index);
    if (!xtra) return;
    // One byte stays back for the closing zero; the fill then clears the rest, so nothing of a
    // longer former name remains.
    const size_t length = name.copy(xtra->name, sizeof xtra->name - 1);
    std::fill(xtra->name + length, std::end(xtra->name), 0);
}

void MakeUniqueXtraName(SkeletonRecord& record, int index) {
    const std::string stem = LoadResourceCStr(text::NewXtraName).Data();
    for (int number = 1; number <= kMaxXtras; ++number) {
        const std::string name = FormatNumberedName(stem, number);
        // The Xtra's own present name does not count as taken.
        const bool isTaken = std::any_of(record.xtras.begin(), record.xtras.end(), [&](const auto& other) {
            return other.get() != GetXtra(record, index) && name == other->name;
        });
        if (!isTaken) return SetXtraRecordName(record, index, name);
    }
}

std::string FormatNumberedName(const std::string& name, int number) {
    // Two digits at least: 7 gives "07", 12 gives "12".
    return name + (number < 10 ? "0" : "") + std::to_string(number);
}

}  // namespace kavel
