// Finishes a rig once the whole scene is loaded: only then do its nodes and their controllers exist. Rigs of
// older versions get what they lack.
#pragma once

#include <vector>

#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/references.h"

class INode;

namespace kavel {

class KavMaster;

// Tells the user of rig nodes that no rig moves, once for each load. Every node controller asks for it, since
// a damaged file may lack their master.
void CheckRigsAfterLoad(ILoad& load);

// Of a rig that isn't whole. It would be taken for one, and saved so.
void DropRecord(KavMaster& rig);

class KavelPostLoad : public PostLoadCallback {
  public:
    explicit KavelPostLoad(KavMaster& master);

    void proc(ILoad* load) override;  // deletes the object in the end

    int sceneVersion = 0;
    std::vector<int> followers;     // parts that followed a node when they were saved
    INode* oldHeadDummy = nullptr;  // of the first version, which had no neck
    bool showsFigure = false;       // again, once all rigs are whole
    bool showsMix = false;
    bool damaged = false;  // the rig could not be read

  private:
    void ShowModes(KavMaster& rig) const;

    WeakReference master;
    bool isRepaired = false;
};

}  // namespace kavel
