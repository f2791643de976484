// Names for what the reservoir makes: walk_1 and walk_2 from walk.kav.
#include <algorithm>

#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/files/folders.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

constexpr std::size_t kLongestName = 63;

// The number stays whole.
std::string Numbered(const std::string& base, const std::string& number) {
    // The base gives way when both don't fit: with "_12" at the end, 63 - 3 = 60 of its characters
    // are left. A shorter base stays whole, as substr stops at its end.
    return base.substr(0, kLongestName - number.size()) + number;
}

bool HasSource(const RsvrFileGroup& group, const std::string& name) {
    return std::any_of(group.sources.begin(), group.sources.end(),
                       [&](const auto& source) { return source->name == name; });
}

}  // namespace

// Looks through the sources of all groups and compares exact case, while IsMotionFileNameFree
// ignores case.
bool Reservoir::IsMotionSourceNameFree(const std::string& name) const {
    return std::none_of(motionGroups.begin(), motionGroups.end(),
                        [&](const auto& group) { return HasSource(*group, name); });
}

std::string Reservoir::NewMotionSourceName(const RsvrFileGroup& group) const {
    std::string base;
    SplitFilename(group.file.FileName(), nullptr, &base, nullptr);
    // The endings are added in this fixed order, so the same file with the same options gets the
    // same base.
    for (const auto& [isOn, text] :
         {std::pair(group.loadOption1, text::GroundEnding), std::pair(group.loadOption2, text::ObjectsEnding),
          std::pair(group.loadOption3, text::ExtraTracksEnding)})
        if (isOn) base += LoadResourceCStr(text).Data();
    // The second loop goes on from the number where the first stopped. If this group has a walk1
    // and walk_2 is taken in another group, the first loop ends at 2 and the second at 3, which
    // gives walk_3.
    int number = 1;
    while (HasSource(group, Numbered(base, std::to_string(number)))) ++number;
    while (!IsMotionSourceNameFree(Numbered(base, "_" + std::to_string(number)))) ++number;
    return Numbered(base, "_" + std::to_string(number));
}

// Asks only the reservoir's groups; a file that is merely on the disk doesn't count as taken.
bool Reservoir::IsMotionFileNameFree(const std::string& path) const {
    return std::none_of(motionGroups.begin(), motionGroups.end(), [&](const auto& group) {
        return _stricmp(group->file.FileName(), path.c_str()) == 0;
    });
}

std::string Reservoir::MakeNumberedFileName(const std::string& folder, const std::string& base) const {
    for (int number = 0;; ++number) {
        // At least two digits, from 00: walk00.kav, walk09.kav, walk10.kav, walk100.kav.
        const std::string digits = (number < 10 ? "0" : "") + std::to_string(number);
        const std::string path = folder + "\\" + base + digits + ".kav";
        if (IsMotionFileNameFree(path)) return path;
    }
}

}  // namespace kavel
