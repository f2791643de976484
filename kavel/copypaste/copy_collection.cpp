/*
 * Keeps the copies and the collections that own them: their names, a list for each type, the
 * chosen place in each list and the clones that undo and pasting need. A new name, or a removal
 * from a list, first leaves what undo needs and only then changes the data, so that order has to
 * stay. Copies are told apart by number: assigning one collection to another matches them by it
 * and keeps the objects. Changed names only raise a flag here, and the lists are sorted later by
 * whoever shows or searches them.
 */
#include "kavel/copypaste/copy_collection.h"

#include <algorithm>
#include <cstring>

#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_names.h"
#include "kavel/copypaste/copy_undo.h"
#include "kavel/copypaste/pasted_keys.h"
#include "kavel/copypaste/resources.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/xtra_order.h"
#include "kavel/plugin/command_texts.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

// Indexed by CopyType, so the order is that of the enum.
constexpr int DELETE_TEXTS[CopyTypeCount] = {text::DeletePostureUndo, text::DeletePoseUndo,
                                             text::DeleteTrackUndo};

// What other plug-ins read may have changed or gone by the time that they do.
const char* Lend(char (&buffer)[kLongestCopyName + 1], const std::string& name) {
    // std::string::copy writes no end mark and returns how many characters it wrote. The zero goes
    // right behind them, for which the buffer has one place more than the longest name.
    buffer[name.copy(buffer, kLongestCopyName)] = 0;
    return buffer;
}

bool StoreName(std::string& name, const char* newName) {
    // Tested before anything is put for undo, so a refused name leaves no trace. 255 characters
    // pass, 256 don't.
    if (!newName || std::strlen(newName) > kLongestCopyName) return false;
    PutCopyCollectionsRest();
    name = newName;
    return true;
}

}  // namespace

// Copies and collections draw from the same counter, which starts at 1.
int TakeCopyId() {
    static int last = 0;
    return ++last;
}

// Copies

const char* CopyInfo::GetName() {
    static char buffer[kLongestCopyName + 1];
    return Lend(buffer, name);
}

bool CopyInfo::SetName(const char* newName) {
    const bool isStored = StoreName(name, newName);
    // Only ever raised here: a refused name must not hide an earlier change that still waits for
    // sorting.
    nameChanged = nameChanged || isStored;
    return isStored;
}

std::unique_ptr<SkeletonRecord> CopyInfo::CloneRig() const {
    auto clone = std::make_unique<SkeletonRecord>(true, false);
    CopyStructureAndPosture(*clone, *rigRecord, true);
    // For a track the whole record goes over as well, since structure and posture don't include
    // its keys.
    if (copyType == TrackCopy) CopySkeletonRecord(*clone, *rigRecord);
    return clone;
}

std::shared_ptr<const CopyInfo> CopyInfo::WithXtrasOf(const SkeletonRecord& rig) const {
    // For each Xtra of the rig, its index in this copy, or a negative number if the copy has none.
    // With {1, -1, 0} the new Xtra 0 takes over xtras[1], Xtra 1 starts empty and Xtra 2 takes
    // over xtras[0].
    const std::vector<int> order = OrderXtrasLike(rig, *rigRecord);
    std::shared_ptr<CopyInfo> copy = Clone();
    // The clone still shares its rig record with this copy, which is fine as long as nothing
    // changes. Otherwise the record is cloned before its Xtras are arranged.
    if (AreXtrasInOrder(order)) return copy;
    std::unique_ptr<SkeletonRecord> record = CloneRig();
    ArrangeXtras(*record, order);
    copy->rigRecord = std::move(record);
    copy->xtras.clear();
    for (const int index : order)
        copy->xtras.push_back(index >= 0 && index < std::ssize(xtras) ? xtras[index] : CopiedPart());
    // The part number is in the key of these maps, and a key can't change in place, so both maps
    // are rebuilt from this copy's own. Standard parts keep their number.
    for (auto samples : {&ExtraTracks::scale, &ExtraTracks::position}) {
        (copy->extraTracks.*samples).clear();
        for (const auto& [place, values] : extraTracks.*samples) {
            const auto& [part, link] = place;
            const int newPart =
                IsXtraId(part) ? XtraIndexToId(FindXtraInOrder(order, XtraIdToIndex(part))) : part;
            (copy->extraTracks.*samples)[{newPart, link}] = values;
        }
    }
    return copy;
}

CopiedPart* CopyInfo::Part(int part) {
    if (IsStandardPartId(part)) return &parts[part];
    // Worked out for any part, but used only once IsXtraId has agreed. The pointer returned into
    // xtras is good until that vector changes size.
    const int xtra = XtraIdToIndex(part);
    return IsXtraId(part) && xtra < std::ssize(xtras) ? &xtras[xtra] : nullptr;
}

bool CopyInfo::GetLinkFlag(int part, int link) const {
    const CopiedPart* copied = Part(part);
    return copied && link >= 0 && link < kMaxLinks && copied->linkMask.Has(link);
}

void CopyInfo::SetLinkFlag(int part, int link, bool on) {
    CopiedPart* copied = Part(part);
    if (!copied || link < 0 || link >= kMaxLinks) return;
    const LinkSet edited = LinkSet::Only(link);
    // The other links of the part stay as they are.
    copied->linkMask = on ? copied->linkMask | edited : copied->linkMask - edited;
}

// A single link of a standard part is enough for false, and so are two Xtras with links, or none.
bool CopyInfo::HoldsSingleXtraOnly() const {
    const auto holdsLinks = [](const CopiedPart& part) { return bool(part.linkMask); };
    return std::none_of(std::begin(parts), std::end(parts), holdsLinks) &&
           std::count_if(xtras.begin(), xtras.end(), holdsLinks) == 1;
}

void CopyInfo::TakeKeyParams(const SkeletonRecord& record, int part, int time) {
    const KeyTrack* track = GetPartKeyTrack(record, part);
    CopiedPart* copied = Part(part);
    if (!track || !copied) return;
    copied->trackType = track->type;
    // The limit keeps the loop below within tcb. With 0, for links that share their keys, the loop
    // still runs once and fills tcb[0]; with 3 it fills tcb[0] to tcb[2].
    copied->linkTrackCount = track->separateTracks ? std::min(track->linkTrackCount, kMaxLinkTracks) : 0;
    for (int linkTrack = 0; linkTrack < std::max(copied->linkTrackCount, 1); ++linkTrack)
        copied->tcb[linkTrack] = GetKeyParamsAtTime(*track, time, linkTrack, false);
}

// Collections

CopyCollection::CopyCollection(const CopyCollection& other) : ICopyCollection(other), name(other.name) {
    *this = other;
}

CopyCollection& CopyCollection::operator=(const CopyCollection& other) {
    // Without this test, assigning a collection to itself would lose its copies: RestoreList
    // empties the list first and would then find the saved one empty too.
    if (this == &other) return *this;
    // Replaces the fresh number that a clone drew when it was made, so that it counts as the same
    // collection.
    id = other.id;
    name = other.name;
    std::copy(std::begin(other.current), std::end(other.current), current);
    for (int type = 0; type < CopyTypeCount; ++type) RestoreList(copies[type], other.copies[type]);
    return *this;
}

const char* CopyCollection::GetName() {
    static char buffer[kLongestCopyName + 1];
    return Lend(buffer, name);
}

bool CopyCollection::SetName(const char* newName) {
    const bool isStored = StoreName(name, newName);
    // FillCollectionList sorts the list when it finds this set.
    if (isStored) GetCopyCollections().collectionsRenamed = true;
    return isStored;
}

int CopyCollection::NumCopies(int type) {
    return IsCopyType(type) ? int(copies[type].size()) : 0;
}

IKavelCopy* CopyCollection::FindCopy(int type, const char* copyName, int& index) {
    if (!IsCopyType(type) || !copyName) return nullptr;
    if (type != PostureCopy) SortCopyList(*this, type);
    for (int i = 0; i < NumCopies(type); ++i) {
        if (copies[type][i]->name != copyName) continue;
        // Written only on success: without a match the caller's index keeps its value.
        index = i;
        return copies[type][i].get();
    }
    return nullptr;
}

// NumCopies gives 0 for a type that doesn't exist, so copies[type] isn't reached with a bad type
// either.
CopyInfo* CopyCollection::GetCopy(int type, int index) {
    return index >= 0 && index < NumCopies(type) ? copies[type][index].get() : nullptr;
}

void CopyCollection::DeleteAllCopies(int type) {
    RemoveAllCopies(type, false);
}

bool CopyCollection::RemoveCopy(int type, int index, bool withUndo) {
    if (!GetCopy(type, index)) return false;
    if (withUndo) theHold.Begin();
    // Before the erase, while the list is still whole.
    PutCopyPasteRest(*this, 1 << type);
    copies[type].erase(copies[type].begin() + index);
    // Keeps the same copy chosen. With copy 2 of 4 chosen, removing 0 makes it 1. Removing the
    // chosen one leaves the number, which now means the next copy; if it was the last, the clamp
    // steps back to the new last. For an emptied list max gives 0, as std::clamp needs an upper
    // bound that isn't below the lower.
    if (index < current[type]) --current[type];
    current[type] = std::clamp(current[type], 0, std::max(NumCopies(type) - 1, 0));
    if (withUndo) AcceptUndo(DELETE_TEXTS[type]);
    return true;
}

void CopyCollection::RemoveAllCopies(int type, bool withUndo) {
    if (!IsCopyType(type)) return;
    if (withUndo) theHold.Begin();
    // Put with or without a step of its own; withUndo only decides about the Begin and the
    // AcceptUndo around it.
    PutCopyPasteRest(*this, 1 << type);
    copies[type].clear();
    if (withUndo) AcceptUndo(DELETE_TEXTS[type]);
}

CopyInfo* CopyCollection::GetCurrentCopy(int type) {
    return IsCopyType(type) ? GetCopy(type, current[type]) : nullptr;
}

}  // namespace kavel
