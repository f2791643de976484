/*
 * Lists a scene's objects, and the rows of a track view tree, in a repeatable order. Both go depth
 * first into a plain vector, and a tree row names its parent by position in it. Walk remembers
 * what it has seen across several starting points, so one instance reports an object once however
 * many of them lead to it.
 */
#include "platform/host/files/scene_walk.h"

#include <unordered_set>

#include "platform/host/core/class_desc.h"
#include "platform/host/scene/node.h"
#include "platform/host/track_view/track_tree.h"

namespace {

class Walk {
  public:
    // Goes through what the start reaches, without entering nodes. visit is called for each new object.
    template <class Visit>
    void From(ReferenceTarget* start, Visit visit) {
        waiting.push_back(start);
        while (!waiting.empty()) {
            ReferenceTarget* object = waiting.back();
            waiting.pop_back();
            // Tested before the object is marked as seen, so a node met as a target can still be a
            // starting point later.
            if (object != start && object->SuperClassID() == SUPER_CLASS_NODE) continue;
            if (!seen.insert(object).second) continue;
            visit(object);
            // Pushed from last to first because the stack hands back the newest: of references 0,
            // 1 and 2, number 0 is followed first.
            for (int i = object->NumRefs() - 1; i >= 0; --i) {
                if (ReferenceTarget* target = object->GetReference(i)) waiting.push_back(target);
            }
        }
    }

  private:
    std::unordered_set<ReferenceTarget*> seen;
    std::vector<ReferenceTarget*> waiting;
};

void AddEntries(ITrackViewNode* node, int parent, std::vector<TrackViewEntry>& entries) {
    for (int i = 0; i < node->ItemCount(); ++i) {
        if (node->Item(i)) entries.push_back({parent, node, i});
    }
    for (int i = 0; i < node->NodeCount(); ++i) {
        entries.push_back({parent, node->Node(i), -1});
        // The parent index is taken before the call adds rows. With two items and one node under
        // the root, the node is row 2 and its items get parent 2.
        AddEntries(node->Node(i), static_cast<int>(entries.size()) - 1, entries);
    }
}

}  // namespace

std::vector<TrackViewEntry> TrackViewEntries(ITrackViewNode* root) {
    std::vector<TrackViewEntry> entries;
    if (root) AddEntries(root, -1, entries);
    return entries;
}

std::vector<ReferenceTarget*> SceneObjects(const std::vector<ReferenceTarget*>& starts,
                                           const std::vector<INode*>& nodes) {
    std::vector<ReferenceTarget*> systems;
    // Needs a record of its own: with a shared one, these objects would count as seen before they
    // were listed.
    Walk search;
    for (INode* node : nodes) {
        search.From(node, [&](ReferenceTarget* object) {
            if (object->SuperClassID() == SUPER_CLASS_SYSTEM) systems.push_back(object);
        });
    }

    std::vector<ReferenceTarget*> objects;
    Walk walk;
    auto add = [&](ReferenceTarget* object) { objects.push_back(object); };
    for (ReferenceTarget* start : starts) walk.From(start, add);
    for (ReferenceTarget* system : systems) walk.From(system, add);
    for (INode* node : nodes) walk.From(node, add);
    return objects;
}
