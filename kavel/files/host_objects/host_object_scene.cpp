/*
 * Takes host objects between the scene and a motion file. Merging empties the table's file, finds
 * the nodes that came by comparing the scene before and after, and brings their key times to the
 * scene's frame rate through the same walk over tracks that saving uses. Two moves that undo each
 * other shift the top nodes by the rig's placement.
 */
#include "kavel/files/host_objects/host_object_scene.h"

#include <algorithm>
#include <memory>
#include <unordered_set>
#include <utility>

#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/section_io.h"
#include "kavel/files/temporary_file.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"

namespace kavel {
namespace {

// They hang from a node at that place for a moment, and keep their own places or those relative to it.
void MoveNodes(const std::vector<INode*>& nodes, const Matrix3& placement, bool keepsOwn) {
    if (placement.Equals(Matrix3(), 1e-5f)) return;
    const AnimateScope noKeys(false);
    const int now = GetCOREInterface()->GetTime();
    INode* carrier = GetCOREInterface()->NewNode(new DummyObject);
    carrier->SetWorldMatrix(now, placement);
    for (INode* node : nodes) {
        // A node below another moves with its parent; moved here as well, it would go twice as
        // far.
        if (!node->Parent() || !node->Parent()->IsRoot()) continue;
        // With the placement 10 along x and a node at 15, keepsOwn leaves it at 5, its place
        // relative to the carrier. Without it, a node at 5 ends at 15.
        carrier->Attach(node, keepsOwn);
        node->Detach(now, !keepsOwn);
    }
    carrier->Delete(now, true);
}

// One visit serves all nodes of a call, so a track that two of them share is met once. Mapped
// twice at half the rate, a key at 320 would land at 80, not 160.
class TrackVisit {
  public:
    explicit TrackVisit(const std::function<void(Control&)>& visit) : visit(visit) {}

    void GoTo(INode& node) {
        GoTo(node.Controller());
        Object* object = node.NodeObject();
        while (auto* derived = dynamic_cast<DerivedObject*>(object)) {
            for (int i = 0; i < derived->ModifierCount(); ++i) GoTo(derived->ModifierAt(i));
            object = derived->Base();
        }
        GoTo(object);
    }

  private:
    void GoTo(Animatable* item) {
        if (!item || !seen.insert(item).second) return;
        if (auto* track = dynamic_cast<Control*>(item)) visit(*track);
        for (int i = 0; i < item->NumSubs(); ++i) GoTo(item->SubAnim(i));
    }

    const std::function<void(Control&)>& visit;
    std::unordered_set<Animatable*> seen;
};

// Whole frames stay whole frames, as those of the rig's keys do.
class FrameRateMap : public TimeMap {
  public:
    explicit FrameRateMap(int formerTicks) : former(formerTicks) {}
    int MapTime(int t) override { return ConvertFrameRate(t, former); }

  private:
    const int former;
};

}  // namespace

void ForEachTrack(const std::vector<INode*>& nodes, const std::function<void(Control&)>& visit) {
    TrackVisit tracks(visit);
    for (INode* node : nodes) tracks.GoTo(*node);
}

int ConvertFrameRate(int time, int formerTicksPerFrame) {
    // The product is a double and is clamped before the cast, so late times can't overflow. With
    // 160 ticks per frame now and 192 before, frame 10 goes from 1920 to 1600. formerTicksPerFrame
    // must not be 0.
    return int(std::clamp(double(time) * GetTicksPerFrame() / formerTicksPerFrame, -double(kLatestTime),
                          double(kLatestTime)));
}

Matrix3 GetRigPlacement(KavMaster& master, int t) {
    const KeptPose kept(master);
    UpdatePlacementFromParent(master, t);
    return GetPlacement(*master.records.record);
}

void MoveToFile(const std::vector<INode*>& nodes, const Matrix3& placement) {
    MoveNodes(nodes, placement, true);
}

void MoveToScene(const std::vector<INode*>& nodes, const Matrix3& placement) {
    MoveNodes(nodes, placement, false);
}

std::vector<INode*> MergeObjects(HostObjectAnims& table) {
    // The table gives up its file here, so a second call finds none and returns no nodes.
    const std::shared_ptr<TemporaryFile> file = std::exchange(table.sceneFile, nullptr);
    if (!file) return {};
    const int duplicates = !table.loadHostObjects      ? Interface::MERGE_SKIP
                           : table.PromptForDuplicates ? Interface::MERGE_ASK
                                                       : Interface::MERGE_ALONGSIDE;
    Interface* host = GetCOREInterface();
    const std::vector<INode*> before = SceneTree::Nodes();
    const bool wasLocked = host->SelectionLocked();
    host->LockSelection(true);  // the merge would select what it brings
    {
        const SuspendedHold goesOn;  // the merge would end it
        host->MergeScene(file->Path().c_str(), duplicates);
    }
    host->LockSelection(wasLocked);
    const std::vector<INode*> merged = TabSubtractOrdered(before, SceneTree::Nodes());
    if (table.formerTicksPerFrame > 0) {
        const SuspendedHold goesOn;
        FrameRateMap map(table.formerTicksPerFrame);
        ForEachTrack(merged, [&map](Control& track) { track.MapKeys(&map, KEYS_ALL); });
    }
    // A merge makes no undo records. These let the nodes go and come as a whole.
    if (theHold.Holding())
        for (INode* node : merged) SceneTree::Add(node, node->Parent());
    return merged;
}

}  // namespace kavel
