// The objects of a scene in the order in which files hold them.
#pragma once

#include <vector>

class INode;
class ITrackViewNode;
class ReferenceTarget;

struct TrackViewEntry {
    int parent = -1;  // an earlier entry; -1 is the root
    ITrackViewNode* node = nullptr;
    int item = -1;  // number of an item of the node; -1: the node itself
};

// Below the root: a node before its items, these before its further nodes.
std::vector<TrackViewEntry> TrackViewEntries(ITrackViewNode* root);

// Each object before its targets and each once: what the starting points reach, then the systems behind the
// nodes, then the nodes themselves. Other nodes are left out.
std::vector<ReferenceTarget*> SceneObjects(const std::vector<ReferenceTarget*>& starts,
                                           const std::vector<INode*>& nodes);
