/*
 * Reads files that pair standard marker or joint names with a studio's own, and translates the
 * studio's names back. Both kinds share one reader and one lookup; an entry's index links the
 * user's name to the standard one. A line "LSHO Shoulder" fills markers[10], after which
 * StandardMarkerName("Shoulder") gives "LSHO".
 */
#include "kavel/mocap/name_files.h"

#include <algorithm>
#include <fstream>
#include <span>
#include <sstream>

#include "kavel/files/load_reports.h"
#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/capture_reading.h"
#include "kavel/mocap/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

template <typename Names>
int IndexOf(const Names& names, std::string_view name) {
    // The first match wins if a user's name was given twice. An empty name must not match, because
    // entries without a user's name are empty too.
    const auto found = std::ranges::find(names, name);
    return name.empty() || found == names.end() ? -1 : int(found - names.begin());
}

// All lines of a file, or nothing. The names beside the standard ones become the user's.
bool ReadNames(const char* fileName, std::span<const std::string_view> standard,
               std::span<std::string> names) {
    std::ifstream file(fileName ? fileName : "");
    if (!file) return false;
    // Only after the file has opened, so one that can't be opened leaves the former names in
    // place.
    std::ranges::fill(names, "");
    for (std::string line; std::getline(file, line);) {
        // Otherwise the mark would stick to the first name, which then wouldn't be found.
        if (line.starts_with(BYTE_ORDER_MARK)) line.erase(0, BYTE_ORDER_MARK.size());
        std::istringstream words(line);
        std::string name, userName;
        // Lines with fewer than two words are skipped, and words after the second are ignored.
        if (!(words >> name >> userName)) continue;
        const int index = IndexOf(standard, name);
        if (index < 0) {
            std::ranges::fill(names, "");
            TellOfFile(name + LoadResourceCStr(text::NoStandardName).Data() + ".");
            return false;
        }
        names[index] = userName;
    }
    // The loop also ends at the end of the file; only a read error counts as failure.
    if (!file.bad()) return true;
    std::ranges::fill(names, "");
    return false;
}

}  // namespace

UserNames& GetUserNames() {
    static UserNames names;
    return names;
}

std::string_view UserNames::StandardMarkerName(std::string_view name) const {
    const int id = IndexOf(markers, name);
    // Without a match the result is the caller's own text, which must then outlive it.
    return id < 0 ? name : StandardMarkers[id].name;
}

std::string_view UserNames::StandardJointName(std::string_view name) const {
    const int index = IndexOf(joints, name);
    return index < 0 ? name : StandardJointNames()[index];
}

int ReadMarkerNameFile(const char* fileName) {
    std::array<std::string_view, kMarkerCount> standard;
    std::ranges::transform(StandardMarkers, standard.begin(), &StandardMarker::name);
    return ReadNames(fileName, standard, GetUserNames().markers);
}

int ReadJointNameFile(const char* fileName) {
    return ReadNames(fileName, StandardJointNames(), GetUserNames().joints);
}

}  // namespace kavel
