// Copy collections in scenes and in ".cpy" files.
#pragma once

class ILoad;
class ISave;

namespace kavel {

class CopyCollection;
class KavMaster;

// With the first rig of a scene file. Reading takes the chunk that is open; false: it belongs to no copy.
bool SaveCopyCollectionsToScene(ISave& save);
bool LoadCopyRecordFromScene(KavMaster& master, ILoad& load);

bool ReadCopyFile(CopyCollection& collection,
                  const char* path);  // fileReading tells whether it is a newer one

}  // namespace kavel
