// From the selected nodes to the parts and link tracks that are keyed.
#include "kavel/plugin/keying/selected_links.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/keying/key_working_set.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/scene/node.h"

namespace kavel {

// Turns the selection in the scene, or a table of flags, into part flags and sets of link tracks.
// Selected nodes are traced back to their part and link, and those of other rigs are passed over;
// for masks it goes the other way, from each link of a part to its node. A limb and its digits,
// like head and neck, are partners whose keys lie in one track, so the mask of one also takes in
// the chosen links of the other.
int PartnerOf(int part) {
    int limb = 0, digits = 0;
    if (GetLimbGroupParts(part, &limb, &digits)) return part == limb ? digits : limb;
    return part == part::Head ? part::Neck : part == part::Neck ? part::Head : -1;
}

namespace {

// An id that is neither a standard part nor an xtra gives an empty set before isChosen is called,
// so callers pass on the -1 of a missing partner without a check.
template <typename IsChosen>
LinkTrackSet MaskOfLinks(KavMaster& rig, int part, bool force, IsChosen isChosen) {
    if (!IsStandardPartId(part) && !IsXtraId(part)) return {};
    LinkTrackSet mask;
    for (int link = 0, count = CountAllLinks(rig, part); link < count; ++link) {
        if (isChosen(link)) mask |= LinkTrackBit(GetLinkTrackIndex(*rig.records.record, part, link, force));
    }
    return mask;
}

}  // namespace

// Flags first and lists afterwards: an arm with two selected fingers is listed once, and the order
// is that of kLimbs, not of the selection.
std::vector<int> GetSelectedLimbs(KavMaster& rig) {
    bool isSelected[part::StandardCount] = {};
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0, limb = 0, digits = 0;
        if (GetMasterPartLink(host->SelectedNode(i), &part, &link) == &rig &&
            GetLimbGroupParts(part, &limb, &digits))
            isSelected[limb] = true;
    }
    std::vector<int> limbs;
    for (int limb : kLimbs)
        if (isSelected[limb]) limbs.push_back(limb);
    return limbs;
}

// The flags are cleared even if nothing is selected. True means that at least one part was
// flagged.
bool CollectSelectedParts(KavMaster& rig, PartFlags& parts) {
    parts = {};
    Interface* host = GetCOREInterface();
    if (host->SelectedCount() == 0) return false;
    SyncCOMTrackMaskFromHostTool(rig);
    bool any = false;
    const auto flag = [&](int part) {
        // A part without an entry is left out and doesn't count as found.
        if (int* entry = parts.Of(part)) *entry = 1, any = true;
    };
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        if (GetMasterPartLink(host->SelectedNode(i), &part, &link) != &rig) continue;
        // This node alone doesn't say which part is meant: the chosen tracks do.
        if (part == part::Horizontal) {
            ForEachChosenCOMTrack(flag);
        } else if (part != part::Footprints) {
            flag(part);
        }
    }
    return any;
}

// With allLinks the part itself gives all links that have a node; its partner still adds only the
// selected ones.
LinkTrackSet GetSelectedLinkMask(KavMaster& rig, int part, bool allLinks, int trackFlag) {
    if (!rig.records.record) return {};
    const auto isSelected = [&rig](int ofPart, int link) {
        INode* node = rig.GetNode(ofPart, link);
        return node && node->Selected();
    };
    const int partner = PartnerOf(part);
    return MaskOfLinks(rig, part, trackFlag,
                       [&](int link) {
                           return allLinks ? rig.GetNode(part, link) != nullptr : isSelected(part, link);
                       }) |
           MaskOfLinks(rig, partner, trackFlag, [&](int link) { return isSelected(partner, link); });
}

LinkTrackSet GetFlaggedLinkMask(KavMaster& rig, int part,
                                const int (&flags)[part::StandardCount][kMaxLinks]) {
    if (!rig.records.record || !IsStandardPartId(part)) return {};
    const int partner = PartnerOf(part);
    const auto isFlagged = [&flags](int ofPart) {
        // The table may be narrower than the part has links, and its row is read only when a link
        // is tested, so a partner of -1 never reaches it.
        return [&flags, ofPart](int link) { return link < kMaxLinks && flags[ofPart][link]; };
    };
    return MaskOfLinks(rig, part, false, isFlagged(part)) |
           MaskOfLinks(rig, partner, false, isFlagged(partner));
}

void BuildSelectedLinkMasks(KavMaster& rig, LinkTrackMasks& masks, bool wholeChains) {
    if (!rig.records.record) return;
    const SkeletonRecord& record = *rig.records.record;
    for (int part = 0; part < part::StandardCount; ++part) {
        int limb = 0, digits = 0;
        // Where the digits have separate tracks but the limb has not, all links of the limb count,
        // selected or not.
        const bool movesAsWhole = IsLimbPartId(part) && GetLimbGroupParts(part, &limb, &digits) &&
                                  kavel::GetSeparateTracks(record, digits) &&
                                  !kavel::GetSeparateTracks(record, limb);
        masks.parts[part] =
            GetSelectedLinkMask(rig, part, (wholeChains && IsChainPartId(part)) || movesAsWhole, 1);
        if (keyToolOptions.keyParentLinks && part <= part::RightToes)
            masks.parts[part] = ExtendMaskToParentLinks(masks.parts[part]);
    }
    for (int i = 0; i < kMaxXtras; ++i)
        masks.xtras[i] = GetSelectedLinkMask(rig, XtraIndexToId(i), wholeChains, 1);
}

}  // namespace kavel
