// The host's own objects that travel with a rig's motion files: what the rig holds, follows or rides on, with
// their animation.
#pragma once

#include <string>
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

// What an object is to the rig.
struct HostObjectRecord {
    enum Kind {
        RightArmIKObject,
        LeftArmIKObject,
        RightLegIKObject,
        LeftLegIKObject,
        LinkedToRig,
        Free,
        HeadTarget,
        AncestorOfIKObject,
        RigParent,
        TopOfRigParent
    };
    enum LinkMode { NotLinked, ChildOfRig, ParentOfRig };  // to the rig's node of part and link

    LinkMode linkMode = ChildOfRig;
    Kind kind = LinkedToRig;
    int part = -1;
    int link = -1;
};

// An extra track of one of the rig's nodes.
struct SubAnimRecord {
    std::string name;  // of the node
    int part = -1;
    int link = -1;
    int channel = 4;  // 1 rotation, 2 scale, 4 position
};

class HostObjectAnims {
  public:
    explicit HostObjectAnims(KavMaster* master = nullptr) : master(master) {}

    // What a clip's file brought joins the table; then the table is emptied for the next file.
    void Append(const HostObjectAnims& block);
    void ClearTables();

    // What a file is to take along: all that there is. Extra tracks travel on helper nodes.
    void GatherHostObjects();
    void AddIKObjectsToTable();
    void AddRigNodeChildrenToTable();
    void AddRigParentChain();
    void CollectSubAnimRecords();
    void PickHostObjects();  // the user adds others
    void MakeSubAnimCarriers();

    // What it brought goes into the scene, and then to the rig.
    void MergeHostObjectScene();
    void ApplyLoadedHostObjects();

    struct Object {
        INode* node = nullptr;
        HostObjectRecord record;
    };
    KavMaster* master;
    std::vector<Object> objects;
    std::vector<SubAnimRecord> subAnims;
    float figureHeight = 0;  // of the rig that they belong to

    // What a load takes: everything, or what is named.
    int loadHostObjects = 1;
    int loadControllers = 1;
    int useSelectedObjects = 0;
    int useSelectedControllers = 0;
    std::vector<std::string> selectedNames;
    std::vector<SubAnimRecord> selectedControllers;
    int blockFound = 0;  // the file held such objects

    // The stretch of the motion that a save writes, and all of it. Ticks.
    int isSegment = 0;
    int segmentStart = 0, segmentEnd = 0;
    int motionStart = 0, motionEnd = 0;
};

}  // namespace kavel
