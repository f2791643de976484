// Animation files: the tracks of chosen nodes in a file of their own, and the map files that say which track
// of the scene each of them drives.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "platform/host/base/cstr.h"
#include "platform/host/core/published.h"

class Animatable;
class INode;

constexpr Interface_ID ANIMATION_FILES_INTERFACE(0x7E1B6067, 0x6F470508);
constexpr Interface_ID WALK_SWITCH_INTERFACE(0x0E343EF5, 0x62944BC2);
constexpr Interface_ID NODE_AND_ANIMS_INTERFACE(0x34D56BF5, 0x1B2A7C80);

// What a track drives: a node's position or rotation, and one axis of it.
constexpr unsigned TRACK_POSITION = 0x200;
constexpr unsigned TRACK_ROTATION = 0x400;
constexpr unsigned TRACK_POSITION_X = 0x1000;
constexpr unsigned TRACK_POSITION_Y = 0x2000;
constexpr unsigned TRACK_POSITION_Z = 0x4000;
constexpr unsigned TRACK_ROTATION_X = 0x20000;
constexpr unsigned TRACK_ROTATION_Y = 0x40000;
constexpr unsigned TRACK_ROTATION_Z = 0x80000;

// Two words without a meaning to anybody here; copied as they are.
struct Inst {
    unsigned first = 0;
    unsigned second = 0;
};

// One animated track. Its name is the path of sub-animation names and changes with them.
struct XMLAnimTreeEntry {
    Animatable* anim = nullptr;    // the controller; a slave controller is listed as itself
    Animatable* client = nullptr;  // who holds it
    int subNumber = 0;             // and under which sub-animation number
    CStr name;
    CStr mapName;
    int unique = 0;
    int mapUnique = 0;
    unsigned type = 0;  // TRACK_ flags
    Inst instance;

    Animatable* GetAnim() const { return anim; }
    Animatable* GetAnimRef() const { return anim; }
    Animatable* GetClient() const { return client; }
    int GetSubNumber() const { return subNumber; }
    const char* GetName() const { return name.Data(); }
    const char* GetMapName() const { return mapName.Data(); }
    int GetUnique() const { return unique; }
    int GetMapUnique() const { return mapUnique; }
    unsigned GetType() const { return type; }
};

using XMLAnimTreeEntryList = std::vector<XMLAnimTreeEntry>;

// The tracks of one node. Scripts hold it as an interface value.
class NodeAndAnims : public FPInterface {
  public:
    INode* node = nullptr;
    XMLAnimTreeEntryList tracks;

    INode* GetNode() const { return node; }
    Interface_ID GetID() override { return NODE_AND_ANIMS_INTERFACE; }
    FPInterfaceDesc* Description() override { return SharedDescription(); }

  private:
    static FPInterfaceDesc* SharedDescription();
};

// Animation files and one map file, chosen by the user.
struct AnimationFileChoice {
    std::vector<std::string> animations;
    std::string map;
};

class IAnimationFiles : public BaseInterface {
  public:
    Interface_ID GetID() override { return ANIMATION_FILES_INTERFACE; }

    // One entry per node, in the order of the table, none left out; the three flags have no effect.
    Tab<NodeAndAnims*> Tracks(const Tab<INode*>& nodes, bool first, bool second, bool third);
    void FreeTracks(Tab<NodeAndAnims*>& tracks);

    void SetBusy(int busy);  // 1 before a dialog or load, 0 after it
    bool IsBusy() const { return busy; }
    bool ChooseFiles(AnimationFileChoice& choice);  // for the selected nodes; false: nothing chosen

    const char* AnimationExtension();  // without the dot
    const char* MapExtension();
    std::string AnimationFolder();

    bool Save(const char* file, const Tab<INode*>& nodes);
    // 1 success; a file that can't be read, or that has nothing for these nodes, changes nothing. Each
    // track's present controller is replaced by the loaded one, unless it takes the keys itself. Tracks of
    // one name follow each other as in the file.
    int Load(const char* file, const Tab<INode*>& nodes, int first, int second, bool useMap,
             const char* mapFile);
    // Pairs of a node name and a second name or null; the caller deletes the texts with delete[].
    std::vector<std::pair<char*, char*>> NodeNames(const char* file);

    // A map has a line for each track: its name in the file, a tab, its name in the scene.
    bool WriteMap(const Tab<INode*>& nodes, const char* file);
    // Gives the tracks named in oldNames their new names; also onto the same file. inFile: their names in the
    // animation file, not those in the scene.
    bool CopyMap(const char* from, const char* to, const std::vector<std::string>& oldNames,
                 const std::vector<std::string>& newNames, bool inFile);
    void MapWritten(const char* file);  // follows each new map, which is known to the assets from then on

  private:
    bool busy = false;
};

// A yes/no state that callers clear around walks and loads and put back. It has no effect.
class IWalkSwitch : public BaseInterface {
  public:
    Interface_ID GetID() override { return WALK_SWITCH_INTERFACE; }
    bool IsOn() const { return on; }
    void TurnOn(bool newState) { on = newState; }

  private:
    bool on = false;
};
