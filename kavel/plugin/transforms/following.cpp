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

// The neck turns with the head, to what that looks at. The host knows only that it carries the head.
bool IsTurnedByNeck(INode* node, const std::pair<KavMaster*, int>& follower) {
    std::vector<INode*> open = {node};
    std::vector<std::pair<KavMaster*, int>> seen;
    while (!open.empty()) {
        int part = -1, link = 0;
        KavMaster* rig = nullptr;
        for (node = open.back(), open.pop_back(); node && !rig; node = node->Parent())
            rig = GetMasterPartLink(node, &part, &link);
        if (!rig) continue;
        int limb = -1, digits = -1;
        const int moving = part == part::Neck ? part::Head : GetLimbGroupParts(part, &limb, &digits) ? limb : part;
        if (std::pair(rig, moving) == follower) return true;
        if (std::ranges::count(seen, std::pair(rig, moving)) > 0) continue;
        seen.push_back({rig, moving});
        open.push_back(GetFollowedNode(*rig, moving));
        if (const INode* centre = rig->GetNode(part::Horizontal, 0)) open.push_back(centre->Parent());
    }
    return false;
}

}  // namespace

INode* GetFollowedNode(const KavMaster& master, int part) {
    return part == part::Head ? master.ik.headTarget : GetIKObject(master, part);
}

bool CanFollow(KavMaster& master, int part, INode* node) {
    Control* const control = GetNodeControl(master, part, 0);
    return control && (!node || !(node->DependsOn(control) || IsTurnedByNeck(node, {&master, part})));
}

bool Follow(KavMaster& master, int part, INode* node) {
    constexpr int TARGET_REFERENCE = 1;
    return CanFollow(master, part, node) &&
           GetNodeControl(master, part, 0)->ReplaceReference(TARGET_REFERENCE, node);
}

}  // namespace kavel
