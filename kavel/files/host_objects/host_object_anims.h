// The host's own objects that travel with a rig's motion files: what the rig holds, follows or rides on, with
// their animation.
//
// A file holds the objects themselves as a small scene, and for each of them what it was to the rig. A load
// brings the scene in, and then each object to where it belongs on this rig.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "platform/host/base/matrix3.h"

class Control;
class INode;

namespace kavel {

class KavMaster;
class TemporaryFile;

// What the rig hangs from travels too. Kept in the settings file.
struct RigParentSettings {
    int SaveOutKavsParent = 1;
    int SaveOutKavsParentChildren = 1;
};
inline RigParentSettings rigParentSettings;

struct HostObjectSample {
    int time = 0;   // ticks
    Matrix3 place;  // without scale
};

// What an object is to the rig. Places relative to a node of the rig are what is followed by that node's.
struct HostObjectRecord {
    enum Kind {
        RightArmIKObject,
        LeftArmIKObject,
        RightLegIKObject,
        LeftLegIKObject,
        LinkedToRig,
        Free,
        HeadTarget,
        AncestorOfIKObject,  // or of the head's target
        RigParent,
        TopOfRigParent
    };
    enum LinkMode { NotLinked, ChildOfRig, ParentOfRig };  // to the rig's node of part and link

    LinkMode linkMode = ChildOfRig;
    Kind kind = LinkedToRig;
    int part = -1;
    int link = -1;
    int dummyFlag = 0;  // part and link name a tip, by its row in the rig's table of these
    int ikPart = -1;    // ancestors: of what this limb, or the head, follows
    int topFlag = 0;    // rig's parent: nothing is above it
    std::string name;   // in the file

    // How it was when the file was saved.
    Matrix3 startOffset;  // relative to what it is linked to or held against
    Matrix3 partOffset;   // relative to the first link of the part
    float linkSize = 1;
    int partLinkCount = 0;  // of all digits
    // At its keys. Followed objects relative to the end of the limb, linked ones to their parent, others in
    // the world.
    std::vector<HostObjectSample> samples;
};

HostObjectRecord FreeObject();  // it only comes along

// An extra track of one of the rig's nodes.
struct SubAnimRecord {
    std::string name;  // of the node that carries it in the file
    int part = -1;
    int link = -1;
    int channel = 4;                           // 1 rotation, 2 scale, 4 position
    std::shared_ptr<Control> track = nullptr;  // to be saved in place of the rig's own
};

class HostObjectAnims {
  public:
    explicit HostObjectAnims(KavMaster* master = nullptr) : master(master) {}

    void ClearTables();

    // What a file is to take along: all that there is. Extra tracks travel on helper nodes.
    void GatherHostObjects();
    void AddIKObjectsToTable();
    void AddRigNodeChildrenToTable();
    void AddRigParentChain();
    void CollectSubAnimRecords();
    void PickHostObjects();  // the user adds others

    // What it brought goes into the scene, and then to the rig. Gives the names of what is missing.
    std::vector<std::string> MergeHostObjectScene();
    void ApplyLoadedHostObjects();
    bool BringsObjects() const { return applyFlag && blockFound && loadHostObjects; }
    bool IsWanted(INode* node) const;  // a load may be told to take some objects only

    struct Object {
        INode* node = nullptr;
        HostObjectRecord record;
    };
    KavMaster* master;
    std::vector<Object> objects;
    std::vector<SubAnimRecord> subAnims;
    float figureHeight = 0;                    // of the rig that they belonged to
    std::shared_ptr<TemporaryFile> sceneFile;  // the objects themselves, until they are merged
    int formerTicksPerFrame = 0;               // of their keys, where these are to follow the scene's rate

    // What a load takes: everything, or what is named.
    int loadHostObjects = 1;
    int loadControllers = 1;
    int RetargetChoice = 0;  // these as in MotionLoadOptions
    int ScaleIKObjectSize = 0;
    int PromptForDuplicates = 0;
    int useSelectedObjects = 0;
    int useSelectedControllers = 0;
    std::vector<std::string> selectedNames;
    std::vector<INode*> selectedNodes;  // of these names, once they are merged
    std::vector<SubAnimRecord> selectedControllers;
    int blockFound = 0;  // the file held such objects
    int applyFlag = 1;   // 0: a load leaves all of it here, for a clip that takes them later

    // When the limbs of the loaded motion hold what they follow, from one of their keys to the next. The last
    // key holds on: it is both ends then. By kLimbs.
    struct Hold {
        int from, to;
    };
    std::array<std::vector<Hold>, 4> holds;

    // The stretch of the motion that a save writes, and all of it. Ticks.
    int isSegment = 0;
    int segmentStart = 0, segmentEnd = 0;
    int motionStart = 0, motionEnd = 0;
    int isPlaced = 0;  // the file's motion stands where the rig does, not relative to the rig's placement

  private:
    void AddChildrenOf(INode* rigNode, int part, int link, bool isDummy);
    void MergeObjectRecords();
};

}  // namespace kavel
