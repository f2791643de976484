#include "kavel/files/host_object_scene.h"

#include <memory>
#include <utility>

#include "kavel/curves/track_queries.h"
#include "kavel/files/host_object_anims.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/motion_load_options.h"
#include "kavel/files/temporary_file.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/core/core_interface.h"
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
        if (!node->Parent() || !node->Parent()->IsRoot()) continue;
        carrier->Attach(node, keepsOwn);
        node->Detach(now, !keepsOwn);
    }
    carrier->Delete(now, true);
}

}  // namespace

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
    const std::shared_ptr<TemporaryFile> file = std::exchange(table.sceneFile, nullptr);
    if (!file) return {};
    const int duplicates = !table.loadHostObjects                  ? Interface::MERGE_SKIP
                           : motionLoadOptions.PromptForDuplicates ? Interface::MERGE_ASK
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
    // A merge makes no undo records. These let the nodes go and come as a whole.
    if (theHold.Holding())
        for (INode* node : merged) SceneTree::Add(node, node->Parent());
    return merged;
}

}  // namespace kavel
