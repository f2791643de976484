/*
 * Decides whom a limb or head may follow, and sets it. A search starts at a node and goes from rig
 * part to rig part, by what each follows and by what carries its rig. The check before a new
 * target is set and the list of moving rigs both rest on it.
 */
#include "kavel/plugin/transforms/following.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

using RigPart = std::pair<KavMaster*, int>;

// What a node moves with. The neck turns with the head, to what that looks at: the host knows only that it
// carries it.
std::vector<RigPart> CollectPartsThatMove(INode* node) {
    std::vector<INode*> open = {node};
    std::vector<RigPart> found;
    while (!open.empty()) {
        INode* const start = open.back();
        open.pop_back();
        int part = -1, link = 0;
        KavMaster* rig = nullptr;
        // The walk uses up node, so start is kept for the search by constraint.
        for (node = start; node && !rig; node = node->Parent()) rig = GetMasterPartLink(node, &part, &link);
        if (!rig) rig = FindRigMasterAbove(start);  // by a constraint
        if (!rig) continue;
        int limb = -1, digits = -1;
        const int moving = part == part::Neck                        ? part::Head
                           : GetLimbGroupParts(part, &limb, &digits) ? limb
                                                                     : part;
        // Each pair is searched once, or two hands that hold each other would keep the loop
        // running.
        if (std::ranges::count(found, std::pair(rig, moving)) > 0) continue;
        found.push_back({rig, moving});
        open.push_back(GetFollowedNode(*rig, moving));
        // Whatever carries the centre moves the whole rig, so it counts for every part.
        if (const INode* centre = rig->GetNode(part::Horizontal, 0)) open.push_back(centre->Parent());
    }
    return found;
}

}  // namespace

INode* GetFollowedNode(const KavMaster& master, int part) {
    return part == part::Head ? master.ik.headTarget : GetIKObject(master, part);
}

bool CanFollow(KavMaster& master, int part, INode* node) {
    Control* const control = GetNodeControl(master, part, 0);
    // Letting go with null needs no search, but still a control.
    if (!control || !node) return control;
    // If A's hand is to follow B's, which already holds A's, the search comes back to A's arm:
    // refused.
    return !node->DependsOn(control) &&
           std::ranges::count(CollectPartsThatMove(node), RigPart(&master, part)) == 0;
}

bool Follow(KavMaster& master, int part, INode* node) {
    constexpr int TARGET_REFERENCE = 1;
    return CanFollow(master, part, node) &&
           GetNodeControl(master, part, 0)->ReplaceReference(TARGET_REFERENCE, node);
}

std::vector<KavMaster*> CollectRigsThatMove(INode* node) {
    std::vector<KavMaster*> rigs;
    for (const auto& [rig, part] : CollectPartsThatMove(node))
        if (std::ranges::count(rigs, rig) == 0) rigs.push_back(rig);
    return rigs;
}

}  // namespace kavel
