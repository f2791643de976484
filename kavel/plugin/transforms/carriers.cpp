/*
 * Lets the keys of rigs follow when a node that carries them, or something they hold on to, is
 * moved. WatchCarriers registers the nodes above a rig's IK objects with one shared watch. When
 * one of them changes, the watch calls LetKeysFollow, which looks through the rigs of the scene
 * for those that the node takes along.
 */
#include "kavel/plugin/transforms/carriers.h"

#include <algorithm>

#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_watch.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Of all rigs together.
class CarrierWatch : public SceneWatch {
  public:
    // A node is watched once, however many rigs depend on it. The first empty slot is used again;
    // without one, the index is one past the last.
    void Add(INode* node) {
        if (std::ranges::count(watched, node) > 0) return;
        RestoreReference(int(std::ranges::find(watched, nullptr) - watched.begin()), node);
    }
    int NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) override {
        if (message == MESSAGE_CHANGED && target) LetKeysFollow(static_cast<INode&>(*target));
        return REFERENCE_SUCCEEDED;
    }
};

// Up to the next rig, which tells of itself.
void WatchNodesAbove(INode* node) {
    // Static, so that it outlives the call and serves all rigs.
    static CarrierWatch watch;
    while (node && (node = node->Parent()) && !node->IsRoot() && !GetNodeMaster(node)) watch.Add(node);
}

}  // namespace

// The count bounds the climb, which would otherwise never end if rigs carried each other in a
// circle.
bool IsCarriedOnSpot(KavMaster& rig) {
    KavMaster* carrier = FindCarrier(rig);
    for (int i = 0; i < MOST_CARRIERS && carrier; ++i, carrier = FindCarrier(*carrier))
        if (IsInPlaceMode(*carrier)) return true;
    return false;
}

void WatchCarriers(KavMaster& rig) {
    for (INode* object : rig.ik.ikObjects) {
        WatchNodesAbove(object);
        // An object that belongs to a rig also moves with whatever carries that rig's body.
        if (KavMaster* held = FindRigMasterAbove(object)) WatchNodesAbove(held->GetNode(part::Horizontal, 0));
    }
}

void LetKeysFollow(INode& moved) {
    if (theHold.RunningRecords()) return;  // the keys come back as they were
    const auto isTakenAlong = [&moved](INode* node) { return node && node->IsBelow(&moved); };
    for (KavMaster* rig : CollectSceneRigs()) {
        // A rig is concerned if its body or one of its IK objects hangs below the moved node.
        if (!isTakenAlong(rig->GetNode(part::Horizontal, 0)) &&
            std::ranges::none_of(rig->ik.ikObjects, isTakenAlong))
            continue;
        // Saved before the keys are touched, so that undo brings back their state from before the
        // move.
        SaveUndoOfHoldingRigs(*rig);
        for (KavMaster* holding : CollectRigsThatHoldOn(*rig)) LetHeldKeysWait(*holding);
        LetClipsFollow(*rig);
    }
}

}  // namespace kavel
