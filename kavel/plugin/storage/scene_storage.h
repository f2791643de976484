// What the masters of one scene file share while it is saved or loaded.
#pragma once

namespace kavel {

struct SceneStorage {
    bool copyCollectionsSaved = false;  // by the first master of the file
    int misplacedIKObjects[4] = {};     // the limb's IK object arrived at a link other than its first
    int firstNewCollection = 0;         // copy collections with this id, and larger ones, came with the scene
    int sharedFlowsFound = 0;           // by a master of this load
    bool rigCheckPending = false;       // once all masters of this load are repaired
    bool damageTold = false;            // that a rig of this load lacks something
};

inline SceneStorage sceneStorage;

}  // namespace kavel
