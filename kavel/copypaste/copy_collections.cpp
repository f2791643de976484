/*
 * Runs the scene's one list of collections and the index of the active one. The methods of
 * KavMaster are entrances to it: they pass on to the free functions here or to the active
 * collection, and refresh the page where a visible copy may have changed. Making and deleting
 * collections saves the undo state first, then changes the list, then sets the active index right.
 * That index may lie outside the list, so it is read through GetActiveCollection, which answers
 * null in that case.
 */
#include "kavel/copypaste/copy_collections.h"

#include <cstring>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_names.h"
#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/fitted_copy.h"
#include "kavel/copypaste/resources.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/storage/scene_storage.h"
#include "kavel/plugin/undo/rig_undo.h"

namespace kavel {

// Defined here and not in the header, where CopyCollection is only declared: unique_ptr needs the
// whole class to delete one.
CopyCollections::CopyCollections() = default;

CopyCollections::~CopyCollections() = default;

CopyCollections& GetCopyCollections() {
    static CopyCollections collections;
    return collections;
}

CopyCollection* GetActiveCollection() {
    const CopyCollections& scene = GetCopyCollections();
    const int active = scene.activeCollection;
    // The index is -1 after the last collection was deleted, and it keeps its old value when
    // ClearCopyCollections empties the list. Both end as null here.
    return active >= 0 && active < std::ssize(scene.copyCollections) ? scene.copyCollections[active].get()
                                                                     : nullptr;
}

CopyInfo* GetCurrentCopy() {
    CopyCollection* active = GetActiveCollection();
    return active ? active->GetCurrentCopy(GetCopyCollections().currentCopyType) : nullptr;
}

CopyCollection* FindCollectionById(int id) {
    for (const auto& collection : GetCopyCollections().copyCollections)
        if (collection->id == id) return collection.get();
    return nullptr;
}

// Looks through every collection and type, as a number says nothing about where its copy lies.
CopyInfo* FindCopyById(int id) {
    for (const auto& collection : GetCopyCollections().copyCollections)
        for (const CopyList& list : collection->copies)
            for (const auto& copy : list)
                if (copy->id == id) return copy.get();
    return nullptr;
}

// Compares addresses, not numbers, so a clone of a listed collection isn't found.
int FindCopyCollectionIndex(const CopyCollection& collection) {
    const auto& list = GetCopyCollections().copyCollections;
    for (int i = 0; i < std::ssize(list); ++i)
        if (list[i].get() == &collection) return i;
    return -1;
}

void RescaleCopies(float factor) {
    for (const auto& collection : GetCopyCollections().copyCollections)
        for (const CopyList& copies : collection->copies)
            for (const auto& copy : copies) {
                // The record is const and clones of the copy may share it, so a rescaled one takes
                // its place and the old one stays as it was.
                copy->rigRecord = RescaleCopiedRig(*copy, factor);
                // Positions are lengths and grow with the scene: a factor of 2 turns (1, 0, 3)
                // into (2, 0, 6). Scale samples are ratios and stay, as do the times.
                for (auto& [node, samples] : copy->extraTracks.position)
                    for (SampleRecord& sample : samples)
                        for (float* value : {&sample.x, &sample.y, &sample.z}) *value *= factor;
            }
}

void ClearCopyCollections() {
    GetCopyCollections().copyCollections.clear();
}

void DeleteLoadedCollections(KavMaster& master) {
    const auto& list = GetCopyCollections().copyCollections;
    // From the back, because each deletion moves the later collections down by one. Numbers only
    // grow, so those from firstNewCollection on are the latest.
    for (int i = int(std::ssize(list)) - 1; i >= 0; --i)
        if (list[i]->id >= sceneStorage.firstNewCollection) DeleteCopyCollection(master, i, false);
}

// ---- The collections.

int KavMaster::NumCopyCollections() {
    return int(GetCopyCollections().copyCollections.size());
}

ICopyCollection* KavMaster::FindCopyCollection(const char* name, int& index) {
    // A null name ends the loop before its first round. Without a match index keeps its value.
    for (int i = 0; name && i < NumCopyCollections(); ++i) {
        CopyCollection* collection = GetCopyCollections().copyCollections[i].get();
        if (collection->name != name) continue;
        index = i;
        return collection;
    }
    return nullptr;
}

ICopyCollection* KavMaster::GetCopyCollection(int index) {
    if (index < 0 || index >= NumCopyCollections()) return nullptr;
    return GetCopyCollections().copyCollections[index].get();
}

ICopyCollection* KavMaster::CreateCopyCollection(const char* name) {
    return NewCopyCollection(*this, name, false);
}

CopyCollection* NewCopyCollection(KavMaster& rig, const char* name, bool withUndo) {
    // Refused before the undo step begins, so no empty step is left. A std::string can't be made
    // from null either.
    if (!name || std::strlen(name) > kLongestCopyName) return nullptr;
    if (withUndo) theHold.Begin();
    SaveUndo(rig, UNDO_COPY_COLLECTIONS);
    auto& list = GetCopyCollections().copyCollections;
    // Stays good through the sort, which moves the owning pointers in the list and not the
    // collections.
    CopyCollection* collection = list.emplace_back(std::make_unique<CopyCollection>(name)).get();
    SortCollectionList();
    // Writes the place it finds straight into activeCollection. This has to follow the sort, which
    // changes places.
    rig.FindCopyCollection(name, GetCopyCollections().activeCollection);
    if (withUndo) AcceptUndo(text::NewCopyCollection);
    return collection;
}

bool KavMaster::DeleteCopyCollection(int index) {
    // The qualifier is needed: inside the class the plain name means the method with one
    // parameter, which hides the free function.
    return kavel::DeleteCopyCollection(*this, index, false);
}

bool DeleteCopyCollection(KavMaster& rig, int index, bool withUndo) {
    if (index < 0 || index >= rig.NumCopyCollections()) return false;
    if (withUndo) theHold.Begin();
    SaveUndo(rig, UNDO_COPY_COLLECTIONS);
    CopyCollections& scene = GetCopyCollections();
    scene.copyCollections.erase(scene.copyCollections.begin() + index);
    const bool hasMoved = index < scene.activeCollection;
    // The list is already shorter here. With collection 2 of 4 active, deleting 0 makes it 1, the
    // same collection; deleting 3 changes nothing. With the last one active and deleted, the one
    // before it follows, and after the only one the index is -1.
    if (hasMoved || scene.activeCollection >= rig.NumCopyCollections()) --scene.activeCollection;
    if (withUndo) AcceptUndo(text::DeleteCopyCollection);
    return true;
}

void KavMaster::DeleteAllCopyCollections() {
    // Saved here because ClearCopyCollections doesn't do it.
    SaveUndo(*this, UNDO_COPY_COLLECTIONS);
    ClearCopyCollections();
}

void SetActiveCopyCollection(KavMaster& rig, int index) {
    if (index < 0 || index >= rig.NumCopyCollections()) return;
    GetCopyCollections().activeCollection = index;
    UpdateCopyPasteRollout(rig);
}

// ---- The copies of the active one.

int KavMaster::NumCopies(int kind) {
    CopyCollection* active = GetActiveCollection();
    return active ? active->NumCopies(kind) : 0;
}

// 1: deleted. 0: no active collection or no name. -1: no copy of that name.
int KavMaster::DeleteCopy(int kind, const char* name) {
    CopyCollection* active = GetActiveCollection();
    if (!active || !name) return 0;
    // The search sorts the list, so the index is good only until the next sort. It is used at
    // once.
    const int index = FindCopyIndex(*active, kind, name);
    return index < 0 ? -1 : active->RemoveCopy(kind, index, false);
}

const char* KavMaster::GetCopyName(int kind, int index) {
    CopyCollection* active = GetActiveCollection();
    const CopyInfo* copy = active ? active->GetCopy(kind, index) : nullptr;
    // Points into the copy itself, not into a shared buffer as CopyInfo::GetName does, so it ends
    // with the copy or its next name.
    return copy ? copy->name.c_str() : nullptr;
}

void KavMaster::SetCopyName(int kind, int index, const char* name) {
    CopyCollection* active = GetActiveCollection();
    CopyInfo* copy = active ? active->GetCopy(kind, index) : nullptr;
    if (!copy || !name) return;
    copy->SetName(name);
    // The refresh may sort the list by the new name, after which index can mean another copy.
    UpdateCopyPasteRollout(*this);
}

void KavMaster::DeleteAllCopies(int kind, int withUndo) {
    if (CopyCollection* active = GetActiveCollection()) active->RemoveAllCopies(kind, withUndo);
    UpdateCopyPasteRollout(*this);
}

void DeleteCurrentCopy(KavMaster& rig) {
    CopyCollection* active = GetActiveCollection();
    if (!active) return;
    const int type = GetCopyCollections().currentCopyType;
    // With nothing chosen RemoveCopy returns before it begins an undo step.
    active->RemoveCopy(type, active->current[type], true);
    UpdateCopyPasteRollout(rig);
}

}  // namespace kavel
