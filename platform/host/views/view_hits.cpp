// What a hit test found in a viewport.

#include <algorithm>
#include <climits>

#include "platform/host/core/core_interface.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"
#include "platform/host/views/view_state.h"

// Links the former last record to the new one; with two records, index 0 points at index 1. Growth
// at the end of a deque moves no element, so these pointers hold until ClearHits.
void ViewExp::LogHit(INode* node, int distance, int info, void* extra) {
    state->hits.push_back({node, distance, info, extra, nullptr});
    if (state->hits.size() > 1) state->hits[state->hits.size() - 2].next = &state->hits.back();
}

HitRecord* ViewExp::Hits() {
    return state->hits.empty() ? nullptr : &state->hits.front();
}

// Pointers that Hits gave out earlier dangle after this.
void ViewExp::ClearHits() {
    state->hits.clear();
    state->nodesHit.clear();
}

INode* ViewExp::ClosestHit() {
    const std::vector<INode*> nodes = NodesHit();
    return nodes.empty() ? nullptr : nodes.front();
}

// Nodes that have gone or left the scene since the test are skipped, so ClosestHit falls back to
// the next nearest.
std::vector<INode*> ViewExp::NodesHit() {
    std::vector<INode*> nodes;
    for (const WeakReference& reference : state->nodesHit) {
        auto* node = static_cast<INode*>(reference.Get());
        if (node && node->InScene()) nodes.push_back(node);
    }
    return nodes;
}

INode* ViewExp::HitNodes(int t, int type, int crossing, int flags, IPoint2* points,
                         PickNodeCallback* filter) {
    ClearHits();
    struct Hit {
        INode* node;
        int distance;
    };
    std::vector<Hit> found;
    for (INode* node : SceneTree::Nodes()) {
        if (node->Hidden() || node->Frozen() || !node->NodeObject()) continue;
        // With both flags set no node passes.
        if ((flags & HIT_SELECTED_ONLY && !node->Selected()) ||
            (flags & HIT_UNSELECTED_ONLY && node->Selected()))
            continue;
        PluginCall call;
        if (filter && !filter->Filter(node)) continue;
        GraphicsWindow* window = Graphics();
        // Otherwise a distance left by the previous node could count for this one.
        window->ClearHit();
        if (!node->NodeObject()->HitTest(t, node, type, crossing, flags, points, this)) continue;
        // A hit without a measured distance sorts behind the nearer ones.
        found.push_back({node, window->WasHit() ? window->HitDistance() : INT_MAX});
        // The first in traversal order, not necessarily the nearest.
        if (flags & HIT_STOP_AT_FIRST) break;
    }
    // Equal distances keep traversal order: A 7, B 3, C 7 becomes B, A, C.
    std::stable_sort(found.begin(), found.end(),
                     [](const Hit& a, const Hit& b) { return a.distance < b.distance; });
    for (const Hit& hit : found) state->nodesHit.emplace_back(hit.node);
    return found.empty() ? nullptr : found.front().node;
}
