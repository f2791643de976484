/*
 * Makes names from the texts of parts and from free numbers, and sorts and searches the lists by
 * name. Copies and collections go through the same templates, which need no more of an item than
 * its name. Sorting carries the chosen index along with its object, so a search may sort at any
 * time without changing the choice. An index from before a sort no longer counts after it.
 */
#include "kavel/copypaste/copy_names.h"

#include <algorithm>
#include <cstdlib>
#include <set>

#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/resources.h"
#include "kavel/figure/resources.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/resources.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// Stands for no text, so no side is put in front of the part.
constexpr int NO_SIDE = 0;

struct PartText {
    int part, side, text;
};
// In the order in which they stand in a copy's name.
constexpr PartText PART_TEXTS[] = {
    {part::Horizontal, NO_SIDE, text::CopiedHorizontal},
    {part::Vertical, NO_SIDE, text::CopiedVertical},
    {part::Turn, NO_SIDE, text::CopiedTurn},
    {part::Pelvis, NO_SIDE, text::CopiedPelvis},
    {part::Spine, NO_SIDE, text::CopiedSpine},
    {part::LeftArm, text::Left, text::CopiedArm},
    {part::RightArm, text::Right, text::CopiedArm},
    {part::LeftFingers, text::Left, text::CopiedFingers},
    {part::RightFingers, text::Right, text::CopiedFingers},
    {part::LeftLeg, text::Left, text::CopiedLeg},
    {part::RightLeg, text::Right, text::CopiedLeg},
    {part::LeftToes, text::Left, text::CopiedToes},
    {part::RightToes, text::Right, text::CopiedToes},
    {part::Head, NO_SIDE, text::CopiedHead},
    {part::Neck, NO_SIDE, text::CopiedHead},
    {part::Tail, NO_SIDE, text::CopiedTail},
    {part::Pony1, text::Left, text::CopiedPonytail},
    {part::Pony2, text::Right, text::CopiedPonytail},
    {part::Prop1, NO_SIDE, text::CopiedPropA},
    {part::Prop2, NO_SIDE, text::CopiedPropB},
    {part::Prop3, NO_SIDE, text::CopiedPropC},
    {part::Footprints, NO_SIDE, text::Footsteps},
};

// At least two digits: 7 gives "07", 12 gives "12" and 123 stays "123".
std::string AddNumber(const std::string& prefix, int number) {
    return prefix + (number < 10 ? "0" : "") + std::to_string(number);
}

bool StartsWith(const std::string& name, const std::string& prefix) {
    // The name has to be longer than the prefix, as the bare prefix has no number to read. Case
    // doesn't count: "pose03" takes the 3 from "Pose".
    return name.size() > prefix.size() &&
           _stricmp(name.substr(0, prefix.size()).c_str(), prefix.c_str()) == 0;
}

// The lowest free number wins, so gaps left by deleted items are filled again.
template <class Item>
std::string MakeName(const std::vector<std::unique_ptr<Item>>& others, std::string prefix) {
    constexpr int MOST = 9999;
    constexpr std::size_t DIGITS = 4;
    // Leaves room for the digits, so that even 9999 keeps the name within the limit: a prefix of
    // 255 characters is cut to 251.
    prefix.resize(std::min(prefix.size(), kLongestCopyName - DIGITS));
    std::set<long> used;
    for (const auto& other : others) {
        // strtol stops at the first character that is no digit and gives 0 where there is none.
        // Next to "Pose01", "Pose3b" and "Poses" the taken numbers are 1, 3 and 0, and the new
        // name is "Pose02". The 0 blocks nothing, as counting starts at 1.
        if (StartsWith(other->name, prefix))
            used.insert(std::strtol(other->name.c_str() + prefix.size(), nullptr, 10));
    }
    for (int number = 1; number <= MOST; ++number)
        if (!used.count(number)) return AddNumber(prefix, number);
    return prefix;
}

// Here case does count, unlike in StartsWith. Of equal names the first is found.
template <class Item>
int FindByName(const std::vector<std::unique_ptr<Item>>& list, const std::string& name) {
    const auto found = std::find_if(list.begin(), list.end(), [&](auto& item) { return item->name == name; });
    return found == list.end() ? -1 : int(found - list.begin());
}

// The chosen place in the list goes along with what lies there.
template <class Item>
void SortByName(std::vector<std::unique_ptr<Item>>& list, int& chosen) {
    const bool isChosen = chosen >= 0 && chosen < std::ssize(list);
    // The object and not its place: the sort moves the unique_ptrs, while the addresses of what
    // they own stay.
    const Item* item = isChosen ? list[chosen].get() : nullptr;
    // Stable, so equal names don't change places from one sort to the next. The order is by
    // character code, which puts "Zed" before "arm".
    std::stable_sort(list.begin(), list.end(), [](auto& a, auto& b) { return a->name < b->name; });
    if (item)
        chosen = int(std::find_if(list.begin(), list.end(), [&](auto& i) { return i.get() == item; }) -
                     list.begin());
}

}  // namespace

std::string PartName(int part) {
    for (const PartText& text : PART_TEXTS)
        if (text.part == part) return (text.side == NO_SIDE ? "" : GetText(text.side)) + GetText(text.text);
    return "";
}

std::string MakeAutoCopyName(const CopyInfo& copy) {
    std::string name;
    for (const PartText& text : PART_TEXTS) {
        // Head and neck have the same text. With both in the copy it would stand there twice, so
        // the neck gives it only when link 0 of the head is missing.
        const bool isNamed = text.part == part::Neck && copy.GetLinkFlag(part::Head, 0);  // with the head
        if (copy.parts[text.part].linkMask && !isNamed) name += PartName(text.part);
    }
    // Xtras are counted from 0, so the first is "00".
    for (int i = 0; i < std::ssize(copy.xtras); ++i)
        if (copy.xtras[i].linkMask) name += AddNumber(GetText(text::NewXtraName), i);
    // Cut to what SetName would also accept, since many parts can make a long name.
    return name.substr(0, kLongestCopyName);
}

std::string MakeUniqueName(const CopyList& others, std::string prefix) {
    return MakeName(others, std::move(prefix));
}

std::string DefaultCollectionName() {
    return MakeName(GetCopyCollections().copyCollections, GetText(text::Collection));
}

void SortCopyList(CopyCollection& collection, int type) {
    if (!IsCopyType(type)) return;
    SortByName(collection.copies[type], collection.current[type]);
    // The whole list is in order now, so no flag in it has anything left to ask for.
    for (const auto& copy : collection.copies[type]) copy->nameChanged = false;
}

void SortCollectionList() {
    SortByName(GetCopyCollections().copyCollections, GetCopyCollections().activeCollection);
}

int FindCopyIndex(CopyCollection& collection, int type, const std::string& name) {
    if (!IsCopyType(type)) return -1;
    // Sorted first, so that the index returned fits the list as it stands afterwards.
    SortCopyList(collection, type);
    return FindByName(collection.copies[type], name);
}

}  // namespace kavel
