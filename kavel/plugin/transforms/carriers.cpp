#include "kavel/plugin/transforms/carriers.h"

#include <algorithm>
#include <functional>

#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/keying/node_keys.h"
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
    void Add(INode* node) {
        if (std::ranges::count(watched, node) > 0) return;
        RestoreReference(int(std::ranges::find(watched, nullptr) - watched.begin()), node);
    }
    int NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) override {
        if (message == MESSAGE_CHANGED && target) LetKeysFollow(static_cast<INode&>(*target));
        return REFERENCE_SUCCEEDED;
    }
};

// Rigs tell of themselves.
void WatchNodesAbove(INode* node) {
    static CarrierWatch watch;
    int rigs = 0;
    while (rigs < MOST_CARRIERS && node && (node = node->Parent()) && !node->IsRoot()) {
        if (KavMaster* rig = GetNodeMaster(node)) {
            node = rig->GetNode(part::Horizontal, 0);
            ++rigs;
        } else {
            watch.Add(node);
        }
    }
}

// The way that an extra track pushes the body of a carried rig turns with what carries it. Hands and feet
// that are planted stay where they are.
bool TurnsWithCarrier(KavMaster& rig) {
    return IsCarriedByParent(rig) && HasExtraTracks(rig);
}

}  // namespace

bool IsCarriedOnSpot(KavMaster& rig) {
    KavMaster* carrier = FindCarrier(rig);
    for (int i = 0; i < MOST_CARRIERS && carrier; ++i, carrier = FindCarrier(*carrier))
        if (IsInPlaceMode(*carrier)) return true;
    return false;
}

void WatchCarriers(KavMaster& rig) {
    if (std::ranges::none_of(rig.ik.ikObjects, std::identity()) && !TurnsWithCarrier(rig)) return;
    WatchNodesAbove(rig.GetNode(part::Horizontal, 0));
    for (INode* object : rig.ik.ikObjects) WatchNodesAbove(object);
}

void LetKeysFollow(INode& moved) {
    if (theHold.RunningRecords()) return;  // the keys come back as they were
    const auto isTakenAlong = [&moved](INode* node) { return node && node->IsBelow(&moved); };
    for (KavMaster* rig : CollectSceneRigs()) {
        if (!isTakenAlong(rig->GetNode(part::Horizontal, 0)) && std::ranges::none_of(rig->ik.ikObjects, isTakenAlong))
            continue;
        if (TurnsWithCarrier(*rig)) {
            SaveUndo(*rig, 0);
            LetHeldKeysWait(*rig);
        }
        SaveUndoOfHoldingRigs(*rig);
        for (KavMaster* holding : CollectRigsThatHoldOn(*rig)) LetHeldKeysWait(*holding);
        LetClipsFollow(*rig);
    }
}

}  // namespace kavel
