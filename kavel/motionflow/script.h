// A script of a motion flow: clips that a rig plays one after the other.
//
// Other plug-ins use these classes. Times are ticks of the scene unless said.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kavel/engine/math/values.h"
#include "kavel/plugin/record_id.h"
#include "platform/host/base/points.h"

namespace kavel {

class HeldFeet;
struct Script;
struct Snippet;
struct TranInfo;
struct Transition;

// A clip in a script. All from startPos on is worked out anew by each pass over the script. Engine axes.
struct ScriptItem {
    Snippet* snippet = nullptr;        // null: not usable
    int tranIndex = 0;                 // which way its transition to the next item's clip goes
    Point startPos = {0, 0, 0, 1};     // moves the clip onto the script's path
    Vec clipStartPos = {0, 0, 0};      // the clip's own place there: x and z
    float heading = 0;                 // radians
    float strides = 1;                 // of the rig, in those of the clip
    int startTime = 0;                 // with the transition that leads to it
    int footPlantStart[2] = {-1, -1};  // in the transition to the next item, right foot first: found still
    int footPlantEnd[2] = {-1, -1};    // and found moving again; -1: never
    std::string pendingClipName;       // until the clips are there
};

// Scripts above scripts. They are kept and edited; nothing evaluates them.
struct Layer {
    Script* script = nullptr;
    float weight = 0.5f;
    int startTime = 0;
    int secondTime = 0;
    int settings[6] = {0, 0, 1, 1, 1, 1};
};

// What the host's crowd system gets to know of a script: which transitions it takes, by their places.
struct crowd_script {
    static constexpr int kMaxIds = 200;
    int n = 0;
    int ids[kMaxIds] = {};
    int options = 0;  // transitions that leave the last clip
    int explored = 0;
};

struct Script {
    Script() = default;
    Script(const Script&) = delete;
    Script& operator=(const Script& other);  // all but the id

    // Items. Places outside the list are refused.
    int AddSnippet(Snippet* clip) { return InsertSnippet(int(items.size()), clip); }
    int InsertSnippet(int position, Snippet* clip);
    int InsertScriptItem(int position, const ScriptItem* item);
    int DeleteSnippet(int position);
    int GetScriptItemIndex(const ScriptItem* item) const;
    int GetLastTransitionIndex() const;  // among those that leave the last clip but one; -1: none
    int IncludesSnippet(const Snippet* clip) const;
    int IncludesTransition(const Transition* transition) const;
    void MakeTransitions();                               // between items that have none yet
    Transition* GetTransitionFrom(int position) const;    // to the next item's clip; null without one
    const TranInfo* GetTranInfoFrom(int position) const;  // the way that the item names

    // Layers, by start time, then by the name of their script. The script owns them.
    Layer* GetLayer(int index) const;
    int GetLayerIndex(const Layer* layer) const;  // 0 also for a layer that isn't its own
    int InsertLayer(Layer* layer);                // takes it over
    int AddLayer(Script* script, int startTime);
    int CloneLayer(const Layer* layer, int startTime);  // with the usual weight
    void SortLayer(Layer* layer);                       // after its time or script changed
    void DeleteLayer(Layer* layer);
    void DeleteAllLayers() { layers.clear(); }

    // Crowds.
    void Set_crowd_script(crowd_script* crowd) const;
    int Get_Backtrackframe() const;  // when the last item is entered

    int id = NewRecordId();
    std::string name;    // at most 63 bytes
    Point3 startPos;     // host axes
    float startRot = 0;  // degrees
    int startFrame = 0;  // ticks
    std::vector<ScriptItem> items;
    std::vector<std::unique_ptr<Layer>> layers;
    // Worked out anew by each pass, as are the places of the items.
    std::uint64_t pathSource = 0;  // they belong to that path of the rig, which undo brings back alone
    std::shared_ptr<const HeldFeet> heldFeet;
};

constexpr std::size_t kMaxScriptNameLength = 63;

}  // namespace kavel
