// The mixers of host objects, as scripts and other plug-ins reach them. Positions count from 0.
#pragma once

#include "kavel/mixer/mixer_interface.h"

class NodeAndAnims;

namespace kavel {

class TavoMixerManager {
  public:
    virtual ~TavoMixerManager() = default;
    int NumTavoMixers();
    IMixer8* GetNthTavoMixer(int i);
    IMixer8* GetTavoMixer(INode* node);  // that moves the node
    void RemoveNthTavoMixer(int i, int bake, int unused);
    // False when the name is taken, or every node is in a mixer already. Without a name that of the first
    // node.
    bool AddTavoMixer(INodeTab& nodes, const char* name);
    bool AddTavoMixer(Tab<NodeAndAnims*>& tracks, const char* name);
};
extern TavoMixerManager TheTavoMixerManager;

}  // namespace kavel
