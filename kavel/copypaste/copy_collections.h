// The copy collections of the scene, one list for all rigs.
#pragma once

#include <memory>
#include <vector>

class ISave;
class ILoad;

namespace kavel {

class CopyCollection;
class CopyInfo;
class KavMaster;

struct CopyCollections {
    CopyCollections();
    ~CopyCollections();

    std::vector<std::unique_ptr<CopyCollection>> copyCollections;
    int activeCollection = 0;
    int currentCopyType = 0;  // 0 posture, 1 pose, 2 track
    bool collectionsRenamed = false;
};

CopyCollections& GetCopyCollections();  // made on first use

// Null without one.
CopyCollection* GetActiveCollection();
CopyInfo* GetCurrentCopy();  // of the current type, in the active collection
CopyCollection* FindCollectionById(int id);
CopyInfo* FindCopyById(int id);
int FindCopyCollectionIndex(const CopyCollection& collection);  // -1: it is in the list no more

void RescaleCopies(float factor);                 // with the scene
void ClearCopyCollections();                      // without undo
void DeleteLoadedCollections(KavMaster& master);  // that came with the latest scene file

// Copy collections.
CopyCollection* NewCopyCollection(KavMaster& rig, const char* name, bool withUndo);
bool DeleteCopyCollection(KavMaster& rig, int index, bool withUndo);
void SetActiveCopyCollection(KavMaster& rig, int index);

// Copying. Without nodes the selection.
void DeleteCurrentCopy(KavMaster& rig);

}  // namespace kavel
