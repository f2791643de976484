// The copy collections of the scene.
#pragma once

#include <memory>
#include <string>
#include <vector>

class ILoad;
class ISave;

namespace kavel {

class CopyCollection;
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

// With the first rig of a scene file. Reading takes the chunk that is open; false: it belongs to no copy.
bool SaveCopyCollectionsToScene(ISave& save);
bool LoadCopyRecordFromScene(KavMaster& master, ILoad& load);

std::string DefaultCollectionName();
bool ReadCopyFile(CopyCollection& collection, const char* path);  // fileReading tells whether it is a newer one

void ClearCopyCollections();
void ClearThumbnailImages();

}  // namespace kavel
