/*
 * Rebuilds the panel's list of Xtras from a rig's record and carries the selection over. Callers
 * reach the list through GetXtraListOf, which gives the shared list for the rig in the panel or in
 * creation and a second, unseen one for other rigs, so they can edit without asking first. Both
 * lists are static and live until the program ends.
 */
#include "kavel/figure/xtra_list.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

bool IsSelectedInScene(KavMaster& rig, int xtra) {
    if (!GetXtraList().selectNodes) return false;
    for (int link = 0; link < kMaxLinks; ++link) {
        const INode* node = rig.GetNode(XtraIndexToId(xtra), link);
        if (node && node->Selected()) return true;
    }
    return false;
}

}  // namespace

XtraList& GetXtraList() {
    static XtraList list;
    return list;
}

bool IsXtraListOf(const KavMaster& rig) {
    return IsInPanel(rig) || rig.life.beingCreated;
}

XtraList& GetXtraListOf(const KavMaster& rig) {
    static XtraList unseen;
    return IsXtraListOf(rig) ? GetXtraList() : unseen;
}

void RefillXtraList(KavMaster& rig) {
    const SkeletonRecord& record = *rig.records.record;
    auto& entries = GetXtraListOf(rig).xtras;
    const std::vector<XtraListRecord> former = std::exchange(entries, {});
    for (int i = 0; i < GetXtraCount(record); ++i) {
        const XtraRecord& xtra = *GetXtra(record, i);
        const INode* node = rig.GetNode(XtraIndexToId(i), 0);
        // A former entry without a node comes from the template and is matched by position; the
        // others are found again by the node of their first link, as their index may have changed.
        const bool isFromTemplate = i < std::ssize(former) && !former[i].node;
        const auto known =
            isFromTemplate ? former.begin() + i : std::ranges::find(former, node, &XtraListRecord::node);
        const bool isSelected = known != former.end() ? known->selected : IsSelectedInScene(rig, i);
        // Three entries make one link: an entryCount of 12 gives 4 links.
        entries.push_back({xtra.name, xtra.entryCount / 3, xtra.parentPart, xtra.parentLink, xtra.side,
                           xtra.oppositeIndex, xtra.treeLevel, isSelected, node});
    }
}

}  // namespace kavel
