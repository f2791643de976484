// The host's own objects that travel with a rig's motion files: what the rig holds, follows or rides on, with
// their animation.
#pragma once

#include <vector>

class INode;

namespace kavel {

class KavMaster;

// What the rig hangs from travels too. Kept in the settings file.
struct RigParentSettings {
    int SaveOutKavsParent = 1;
    int SaveOutKavsParentChildren = 1;
};
inline RigParentSettings rigParentSettings;

class HostObjectAnims {
  public:
    explicit HostObjectAnims(KavMaster* master = nullptr) : master(master) {}

    // What a clip's file brought joins the table; then the table is emptied for the next file.
    void Append(const HostObjectAnims& block);
    void ClearTables();

    KavMaster* master;
    std::vector<INode*> nodes;

    // What a load takes.
    int loadHostObjects = 1;
    int loadControllers = 1;
    int useSelectedObjects = 0;
    int useSelectedControllers = 0;
    int blockFound = 0;  // the file held such objects
};

}  // namespace kavel
