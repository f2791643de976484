// Questions about the controllers of host objects.
#pragma once

#include <string>
#include <vector>

#include "kavel/engine/math/values.h"
#include "platform/host/base/quat.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/scene/references.h"

class Control;
class ILayerControl;
class IListControl;
class INode;

namespace kavel {

// One value, with nothing below it, of a kind that can be mixed.
bool IsMixableLeafController(Animatable* track);

// The entry that counts, through lists in lists; null when there is none.
Control* GetActiveListController(IListControl& list);
Control* GetActiveLayerController(Control& control, ILayerControl& layers);

Quat EulerAnglesToQuat(int order, const EulerAngles& angles);

// Puts another controller into a track. A wire that followed the former one follows it too.
void ReplaceInTrack(Animatable& parent, int subNum, Control& now, Control* next);

// How far values lie apart, summed up by their kind.
struct DifferenceSums {
    double floatSum = 0, pointSum = 0, rotationSum = 0;
    int floatCount = 0, pointCount = 0, rotationCount = 0;
};
void AccumulateControllerDifference(Control& a, int timeA, Control& b, int timeB, DifferenceSums& sums);

// The nodes that a controller belongs to. What lies above a node is left out.
std::vector<INode*> NodesOfController(ReferenceTarget& controller);

// The tracks of nodes, as the host lists them: one entry for each node, in their order.
class ListedTracks {
  public:
    explicit ListedTracks(const std::vector<INode*>& nodes);
    ~ListedTracks();
    ListedTracks(const ListedTracks&) = delete;
    ListedTracks& operator=(const ListedTracks&) = delete;

    const Tab<NodeAndAnims*>& Lists() const { return lists; }
    template <class Action>
    void ForEach(Action action) const {  // with the node's position
        for (int i = 0; i < lists.Count(); ++i)
            for (const XMLAnimTreeEntry& track : lists[i]->tracks) action(i, track);
    }

  private:
    Tab<NodeAndAnims*> lists;
};

// The host's state for walks through its tracks, and for loads onto them: off, and afterwards as it was.
class HostWalk {
  public:
    HostWalk();
    ~HostWalk();
    HostWalk(const HostWalk&) = delete;
    HostWalk& operator=(const HostWalk&) = delete;

  private:
    IWalkSwitch* state;
    bool wasOn = false;
};

}  // namespace kavel
