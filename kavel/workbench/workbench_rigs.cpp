/*
 * Keeps the table of rigs that the workbench works on, with their nodes and tracks, in step with
 * the scene. The first rig that is added creates the holder, which refers to the centre node of
 * each rig; what it hears then refreshes or empties rows. A rebuild lists the nodes of all rigs
 * anew and drops tracks whose rig is gone, and only then is the window told, so that it reads
 * finished tables. A replaced scene clears everything, and the next rig added starts afresh.
 */
#include "kavel/workbench/workbench_rigs.h"

#include <algorithm>
#include <span>
#include <utility>

#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/workbench/window/workbench_toolbar.h"
#include "kavel/workbench/window/workbench_window.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr int kRigChanged = 0x234;

void OnSceneReplaced(void*, NotifyRecord*) {
    ReleaseWorkbenchRigs();
}

void TellWindow() {
    if (workbenchWindow.rigsChanged) workbenchWindow.rigsChanged();
}

void HoldRig(KavMaster& master) {
    WorkbenchRigs& known = GetWorkbenchRigs();
    // An index one past the last row is what SetReference takes as a request to append. A rig
    // without a centre node adds no row, which AddRigToWorkbench sees from the unchanged count.
    if (INode* centre = master.GetNode(part::Horizontal, 0))
        known.holder->ReplaceReference(int(known.rigs.size()), centre);
}

void ListNodes(WorkbenchRig& rig) {
    std::vector<WorkbenchNode>& nodes = GetWorkbenchRigs().nodes;
    // Set even for a rig that turns out to be gone, so that its share is empty: rigs with 3, 0 and
    // 2 nodes get 0, 3 and 3, and each share ends where the next begins.
    rig.firstNode = int(nodes.size());
    rig.master = GetComNodeMaster(rig.node);
    if (IsMasterGone(rig.master)) rig.master = nullptr;
    if (!rig.master) return;
    for (const RigTreeNode& found : CollectRigNodesOfMaster(*rig.master))
        nodes.push_back({WeakReference(found.node), found.node->Name(), found.depth});
}

// The track views that show them draw them again.
void RedrawCurves(const std::vector<KavSlaveControl*>& tracks) {
    for (KavSlaveControl* track : tracks) TellChanged(track);
}

// Curves of other rigs may show places from this one, and its own may have become angles.
void ShowChangedRig(KavMaster& changed, RigChange) {
    ShowRotationOrder();
    std::vector<KavSlaveControl*> shown;
    for (const WeakReference& track : GetWorkbenchRigs().shownTracks) {
        auto* control = static_cast<KavSlaveControl*>(track.Get());
        if (control && control->master != &changed) shown.push_back(control);
    }
    RedrawCurves(shown);
}

}  // namespace

WorkbenchRigs& GetWorkbenchRigs() {
    static WorkbenchRigs known;
    return known;
}

WorkbenchTrack::WorkbenchTrack(KavSlaveControl* track) : controller(track), name(GetTrackLabel(*track)) {}

KavSlaveControl* WorkbenchTrack::Controller() const {
    return static_cast<KavSlaveControl*>(controller.Get());
}

// ---- The holder.

int AnalyzeRefMaker::NumRefs() {
    return int(GetWorkbenchRigs().rigs.size());
}

ReferenceTarget* AnalyzeRefMaker::GetReference(int i) {
    return i >= 0 && i < NumRefs() ? GetWorkbenchRigs().rigs[i].node : nullptr;
}

void AnalyzeRefMaker::SetReference(int i, ReferenceTarget* target) {
    std::vector<WorkbenchRig>& rigs = GetWorkbenchRigs().rigs;
    auto* node = dynamic_cast<INode*>(target);
    if (i < 0 || i >= NumRefs()) {
        if (node) rigs.push_back({node, GetComNodeMaster(node)});
    } else if (rigs[i].node != node) {
        // A null target empties the row but doesn't remove it, so the rigs behind it keep their
        // reference numbers.
        rigs[i] = {node, GetComNodeMaster(node)};
        RebuildRigTables();
    }
}

int AnalyzeRefMaker::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    std::vector<WorkbenchRig>& rigs = GetWorkbenchRigs().rigs;
    const auto rig =
        std::find_if(rigs.begin(), rigs.end(), [target](const WorkbenchRig& r) { return r.node == target; });
    if (rig == rigs.end()) return REFERENCE_SUCCEEDED;
    if (message == MESSAGE_TARGET_DELETED) {
        DeleteReference(int(rig - rigs.begin()));
    } else if (GetWorkbenchRigs().rigTracking &&
               (message == MESSAGE_CONTROLLER_REPLACED || message == kRigChanged)) {
        // The node is the same as before, but another controller on it can mean another master, or
        // none.
        rig->master = GetComNodeMaster(rig->node);
        RebuildRigTables();
    }
    return REFERENCE_SUCCEEDED;
}

// ---- The tables.

INode* WorkbenchNode::Node() const {
    return static_cast<INode*>(reference.Get());
}

void CollectWorkbenchNodes() {
    WorkbenchRigs& known = GetWorkbenchRigs();
    // ListNodes appends, so the table has to be empty first; the old one is kept to be compared
    // below.
    const std::vector<WorkbenchNode> former = std::exchange(known.nodes, {});
    for (WorkbenchRig& rig : known.rigs) ListNodes(rig);
    // Tracks of a rig that is gone go with it.
    std::erase_if(known.tracks, [&known](const WorkbenchTrack& track) {
        const KavSlaveControl* control = track.Controller();
        return !control ||
               std::none_of(known.rigs.begin(), known.rigs.end(), [control](const WorkbenchRig& rig) {
                   // The first test keeps an emptied row, whose master is null, from matching a
                   // track without a master.
                   return rig.master && rig.master == control->master;
               });
    });
    std::erase_if(known.shownTracks, [](const WeakReference& track) { return !track.Get(); });
    const auto isSame = [](const WorkbenchNode& a, const WorkbenchNode& b) {
        return a.Node() == b.Node() && a.name == b.name && a.depth == b.depth;
    };
    // Names count too, so a renamed node is enough. An equal list leaves the flag as it was, and
    // doesn't set it.
    if (!std::ranges::equal(known.nodes, former, isSame)) known.areNodesListed = false;
}

// Whether the table has a rig's nodes as they are now.
static bool AreNodesKnown(std::vector<WorkbenchRig>::const_iterator rig) {
    // Needs a row with a master and an up-to-date firstNode. With 5 nodes in the table and
    // firstNode 0 and 3, the first rig is compared with nodes 0 to 2, the last with 3 and 4.
    const WorkbenchRigs& known = GetWorkbenchRigs();
    const auto next = rig + 1;
    const int end = next == known.rigs.end() ? int(known.nodes.size()) : next->firstNode;
    const auto isSame = [](const RigTreeNode& found, const WorkbenchNode& listed) {
        return found.node == listed.Node() && found.depth == listed.depth;
    };
    return std::ranges::equal(CollectRigNodesOfMaster(*rig->master),
                              std::span(known.nodes).subspan(rig->firstNode, end - rig->firstNode), isSame);
}

void AddRigToWorkbench(KavMaster& master, bool quiet) {
    const SuspendedHold unrecorded;
    WorkbenchRigs& known = GetWorkbenchRigs();
    const bool isFirst = !known.holder;
    if (isFirst) {
        // Has to exist before HoldRig is called, which works through it.
        known.holder = std::make_unique<AnalyzeRefMaker>();
        for (const int code :
             {NOTIFY_BEFORE_RESET, NOTIFY_BEFORE_NEW, NOTIFY_BEFORE_OPEN, NOTIFY_HOST_CLOSING})
            RegisterNotification(OnSceneReplaced, nullptr, code);
        for (KavMaster* rig : CollectSceneRigs()) HoldRig(*rig);
        ListenToRigs(ShowChangedRig);
    }
    const auto rig = std::ranges::find(known.rigs, &master, &WorkbenchRig::master);
    const bool isKnown = rig != known.rigs.end();
    // On the first call the rows are fresh and have no nodes yet, so there is nothing to compare.
    if (!isFirst && isKnown && known.tracks.empty() && AreNodesKnown(rig)) {  // a scene opens rig by rig
        if (!quiet) TellWindow();
        return;
    }
    const size_t formerRigs = known.rigs.size();
    // This may move the rows in memory, so the iterator found above must not be used from here on.
    if (!isKnown) HoldRig(master);
    if (isFirst || known.rigs.size() == formerRigs) {
        CollectWorkbenchNodes();
    } else {
        ListNodes(known.rigs.back());  // the others stay: a crowd comes rig by rig
        known.areNodesListed = false;
    }
    if (!quiet) TellWindow();
}

void ListChangedNodes() {
    if (!IsWorkbenchOpen()) return;
    CollectWorkbenchNodes();
    // The flag may still be off from an earlier change; then the window is told although this
    // listing found nothing new.
    if (!GetWorkbenchRigs().areNodesListed) TellWindow();
}

void RebuildRigTables() {
    CollectWorkbenchNodes();
    TellWindow();
}

void ReleaseWorkbenchRigs() {
    WorkbenchRigs& known = GetWorkbenchRigs();
    if (!known.holder) return;
    // Without rigs the holder has nobody to take leave of.
    known.rigs.clear();
    known.nodes.clear();
    known.tracks.clear();
    known.shownTracks.clear();
    const SuspendedHold unrecorded;
    // A null holder is how AddRigToWorkbench knows that the next rig is a first one.
    known.holder.reset();
    UnRegisterNotification(OnSceneReplaced, nullptr);
    TellWindow();
}

// ---- Their curves.

std::vector<KavSlaveControl*> CollectControllersOfRigs(bool selectedOnly) {
    std::vector<KavSlaveControl*> tracks;
    for (const WorkbenchRig& rig : GetWorkbenchRigs().rigs) {
        // Looked up from the node again, since the master in the row isn't refreshed by
        // notifications while rigTracking is off.
        KavMaster* master = GetComNodeMaster(rig.node);
        if (IsMasterGone(master)) continue;
        const std::vector<KavSlaveControl*> own = CollectRigPartControllers(*master, selectedOnly);
        tracks.insert(tracks.end(), own.begin(), own.end());
    }
    return tracks;
}

void RebuildAllRigCurves() {
    // Goes by the scene and not by the table, so it also reaches rigs that were never added.
    for (KavMaster* master : CollectSceneRigs()) RedrawCurves(CollectRigPartControllers(*master));
}

}  // namespace kavel
