/*
 * Keeps the one list of selected nodes and carries its changes to the node marks, the undo hold,
 * the dependents, the notifications and the panel. The Interface operations build a wanted list
 * and hand it to Change, which does nothing when the selection is locked or would stay the same.
 * Undo and deletion take another way: they leave notes in `recorded` and `dropped`, and
 * RestoreRecordedSelection later turns both into one announcement. Named sets and the delete users
 * live in the same state.
 */
#include "platform/host/edit/selection.h"

#include <algorithm>
#include <optional>
#include <string>

#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/command_panel.h"
#include "platform/host/scene/node.h"

namespace {

using Nodes = std::vector<INode*>;

struct NamedSet {
    std::string name;
    std::vector<WeakReference> nodes;
};

struct SelectionState {
    Nodes nodes;
    bool locked = false;
    std::vector<WeakReference> dropped;  // left it silently: nobody was told yet
    std::optional<Nodes> recorded;       // what undo or redo wants it to become
    std::vector<NamedSet> sets;
    std::vector<EventUser*> deleteUsers;
};

// Made at first use and never freed, so code that runs during shutdown can still reach it.
SelectionState& State() {
    static SelectionState* state = new SelectionState;
    return *state;
}

bool Contains(const Nodes& nodes, const INode* node) {
    return std::find(nodes.begin(), nodes.end(), node) != nodes.end();
}

bool CanBeSelected(INode* node) {
    return node && node->IsAlive() && node->InScene() && !node->IsRoot();
}

// Notes what the selection was and became. The hold brings it back after all its other records.
class SelectionRecord : public RestoreObj {
  public:
    SelectionRecord(Nodes before, Nodes after) : before(std::move(before)), after(std::move(after)) {}
    // Marks and messages wait for RestoreRecordedSelection. When several records run in one undo,
    // the last one to run decides, since each overwrites the note.
    void Restore(int) override { State().recorded = before; }
    void Redo() override { State().recorded = after; }
    CStr Description() override { return "Select"; }

  private:
    Nodes before;
    Nodes after;
};

// Whoever hears of the change may delete nodes, so those that changed are watched.
std::vector<WeakReference> Changed(const Nodes& before, const Nodes& after) {
    // From {A, B} to {B, C} this gives A and C. A mere change of order gives none, yet Change
    // still sends the general notifications for it.
    std::vector<WeakReference> changed;
    for (INode* node : before) {
        if (!Contains(after, node)) changed.emplace_back(node);
    }
    for (INode* node : after) {
        if (!Contains(before, node)) changed.emplace_back(node);
    }
    return changed;
}

// Each reference is asked only when its turn comes, since a listener told earlier may have deleted
// the node. The panel follows between the selection notification and the two panel notifications,
// so listeners of the latter find it up to date.
void TellEverybody(const std::vector<WeakReference>& changed, bool redraw) {
    for (const WeakReference& watched : changed) {
        if (ReferenceMaker* node = watched.Get()) {
            PluginCall call;
            node->AsTarget()->NotifyDependents(Interval::AllTime(), PART_NONE, MESSAGE_SELECTION_CHANGED);
        }
    }
    BroadcastNotification(NOTIFY_SELECTION);
    PanelFollowsSelection();
    BroadcastNotification(NOTIFY_PANEL_SELECTION);
    BroadcastNotification(NOTIFY_PANEL_TASK);
    if (redraw) GetCOREInterface()->RedrawAll();
}

// Clearing comes first, so a node that is in both lists ends up marked.
void SetMarks(const Nodes& before, const Nodes& after) {
    for (INode* node : before) node->MarkSelected(false);
    for (INode* node : after) node->MarkSelected(true);
}

// List, marks and undo record are all in place before anybody is told, so a listener that reads or
// changes the selection finds it consistent. `before` is moved into the record, so the comparison
// and the marks have to come earlier.
void Change(Nodes wanted, bool redraw) {
    SelectionState& state = State();
    if (state.locked || wanted == state.nodes) return;
    Nodes before = std::move(state.nodes);
    state.nodes = std::move(wanted);
    std::vector<WeakReference> changed = Changed(before, state.nodes);
    SetMarks(before, state.nodes);
    if (theHold.Holding()) theHold.Put(new SelectionRecord(std::move(before), state.nodes));
    TellEverybody(changed, redraw);
}

// Appends at the end, which keeps the order of selecting, and skips what can't be selected or is
// listed already, so no node gets in twice.
Nodes With(Nodes nodes, const INodeTab& more) {
    for (INode* node : more) {
        if (CanBeSelected(node) && !Contains(nodes, node)) nodes.push_back(node);
    }
    return nodes;
}

Nodes Without(Nodes nodes, const INodeTab& fewer) {
    std::erase_if(nodes,
                  [&](INode* node) { return std::find(fewer.begin(), fewer.end(), node) != fewer.end(); });
    return nodes;
}

INodeTab One(INode* node) {
    INodeTab table;
    table.Append(1, &node);
    return table;
}

// The nodes of a system, such as a rig, are deleted as one.
Nodes WithTheirSystems(const Nodes& nodes) {
    Nodes all = nodes;
    // Walks the given nodes and not the growing result, so a system is collected only for nodes
    // that were asked for. Two nodes of one rig still give each member once, because With skips
    // those already there.
    for (INode* node : nodes) {
        INodeTab system;
        if (node->Controller()) node->Controller()->CollectSystemNodes(system, 0);
        all = With(std::move(all), system);
    }
    return all;
}

void DeleteSelectedNodes() {
    Interface* core = GetCOREInterface();
    if (core->SelectionLocked() || State().nodes.empty()) return;
    core->HoldRedraw();
    theHold.Begin();
    // The live list is passed by reference and shrinks as nodes drop out of it. That is harmless
    // to the deletion, which loops over the copy made by WithTheirSystems.
    DeleteWithSystems(State().nodes, core->GetTime());
    theHold.Accept("Delete");
    core->RedrawAll();
    core->ReleaseRedraw();
}

}  // namespace

const std::vector<INode*>& SelectedNodes() {
    return State().nodes;
}

// A node that was not selected leaves no trace. A selected one is remembered in `dropped`, so that
// the next RestoreRecordedSelection can tell its dependents.
void DropFromSelection(INode* node) {
    SelectionState& state = State();
    if (std::erase(state.nodes, node) == 0) return;
    node->MarkSelected(false);
    state.dropped.emplace_back(node);
}

void RestoreRecordedSelection() {
    SelectionState& state = State();
    if (!state.recorded && state.dropped.empty()) return;
    Nodes before = state.nodes;
    if (state.recorded) {
        state.nodes = std::move(*state.recorded);
        // Only nodes that are in the scene at this moment come back: a recorded {A, B} with B
        // outside the scene becomes {A}.
        std::erase_if(state.nodes, [](INode* node) { return !CanBeSelected(node); });
    }
    std::vector<WeakReference> changed = std::exchange(state.dropped, {});
    // Dropped nodes have left the list before `before` was copied, so comparing the lists alone
    // would miss them.
    const bool tells = !changed.empty() || before != state.nodes;
    // Moving the list out leaves the optional filled, so without this the next call would take the
    // emptied list for a recorded selection. It also comes before the telling, so a nested call
    // finds nothing pending.
    state.recorded.reset();
    if (!tells) return;
    for (WeakReference& node : Changed(before, state.nodes)) changed.push_back(std::move(node));
    SetMarks(before, state.nodes);
    TellEverybody(changed, false);
}

void DeleteWithSystems(const std::vector<INode*>& nodes, int t) {
    PluginCall call;
    for (INode* node : WithTheirSystems(nodes)) {
        // One node may take others with it.
        if (node->IsAlive() && node->InScene()) node->Delete(t, true);
    }
}

void PressDeleteKey() {
    const std::vector<EventUser*>& users = State().deleteUsers;
    if (users.empty()) return DeleteSelectedNodes();
    PluginCall call;
    users.back()->Notify();
}

int Interface::SelectedCount() {
    return int(State().nodes.size());
}

INode* Interface::SelectedNode(int i) {
    return i >= 0 && i < SelectedCount() ? State().nodes[i] : nullptr;
}

// A node that can't be selected changes nothing, even with clearOthers: the others stay selected.
void Interface::Select(INode* node, bool clearOthers, bool redraw) {
    if (CanBeSelected(node)) Change(With(clearOthers ? Nodes() : State().nodes, One(node)), redraw);
}

void Interface::Deselect(INode* node, bool redraw) {
    Change(Without(State().nodes, One(node)), redraw);
}

void Interface::SelectNodes(const INodeTab& nodes, bool on, bool redraw) {
    Change(on ? With(State().nodes, nodes) : Without(State().nodes, nodes), redraw);
}

void Interface::ClearSelection(bool redraw) {
    Change({}, redraw);
}

bool Interface::SelectionLocked() {
    return State().locked;
}

void Interface::LockSelection(bool on) {
    State().locked = on;
}

int Interface::NamedSetCount() {
    return int(State().sets.size());
}

const char* Interface::NamedSetName(int i) {
    return i >= 0 && i < NamedSetCount() ? State().sets[i].name.c_str() : nullptr;
}

INodeTab Interface::NamedSetNodes(int i) {
    // Nodes that can't be selected now are left out of the answer but stay in the set, so they
    // show up again once they are back in the scene.
    INodeTab nodes;
    if (i < 0 || i >= NamedSetCount()) return nodes;
    for (const WeakReference& watched : State().sets[i].nodes) {
        INode* node = static_cast<INode*>(watched.Get());
        if (CanBeSelected(node)) nodes.Append(1, &node);
    }
    return nodes;
}

void Interface::AddNamedSet(const char* name, const INodeTab& nodes) {
    NamedSet set;
    set.name = name ? name : "";
    for (INode* node : nodes) set.nodes.emplace_back(node);
    State().sets.push_back(std::move(set));
}

// A user that is already listed moves to the end, becomes the one PressDeleteKey notifies, and
// never stands there twice.
void Interface::AddDeleteUser(EventUser* user) {
    if (!user) return;
    RemoveDeleteUser(user);
    State().deleteUsers.push_back(user);
}

void Interface::RemoveDeleteUser(EventUser* user) {
    std::erase(State().deleteUsers, user);
}
