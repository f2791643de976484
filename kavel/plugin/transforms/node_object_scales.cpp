// The objects on a rig's nodes are made for links of unit size. Unless the node's matrix carries the size,
// the node scales its object.
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/engine/keys/digit_nodes.h"
#include "kavel/engine/posture/link_sizes.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Does nothing without a node, or when GetLinkSize reports no size, so callers can pass on a
// lookup that found no node.
void ScaleObject(INode* node, const SkeletonRecord& record, int part, int link) {
    Point3 size;
    if (node && GetLinkSize(record, part, link, &size.x, &size.y, &size.z))
        node->SetObjectScale(ScaleValue(size));
}

// The tip that a link ends in; -1 where another link follows.
struct Tip {
    int id = -1;
    int link = 0;
};
Tip FindTip(const SkeletonRecord& record, int part, int link) {
    const int links = GetLinkCount(record, part);
    if (const DigitPart* digits = FindDigitPart(part)) {
        // A count of 0 would break the division and the remainder below.
        if (links <= 0) return {};
        // Digit links are numbered through the whole part with a fixed stride of GetLinkCount.
        // With a stride of 3, link 5 is the third link of digit 1, and gives that digit's tip if
        // LinksOfDigit returns 3. A digit with fewer links ends sooner, so its own count decides.
        const int digit = link / links;
        const int inDigit = LinksOfDigit(part, digit, GetDigitCount(record, part), links, record.shortThumb);
        return link % links == inDigit - 1 ? Tip{digits->tips, digit} : Tip{};
    }
    if (part == part::Head) return {part::HeadTip};
    if (link != links - 1) return {};
    if (part == part::Tail) return {part::TailTip};
    if (part == part::Pony1) return {part::Pony1Tip};
    if (part == part::Pony2) return {part::Pony2Tip};
    return IsXtraId(part) ? Tip{XtraIndexToBaseId(XtraIdToIndex(part))} : Tip{};
}

}  // namespace

void UpdateNodeObjectScale(KavMaster& rig, int part, int link) {
    if (!rig.records.record || rig.edits.justCloned || !(IsStandardPartId(part) || IsXtraId(part))) return;
    const SkeletonRecord& record = *rig.records.record;
    if (record.scaledDisplay) return;
    ScaleObject(rig.GetNode(part, link), record, part, link);

    // -1 stands for no twist part. The loop tests it before asking for the link count, so
    // GetLinkCount isn't called with it.
    const int twist = record.twistsOn && IsLimbPartId(part) ? TwistPartOfLink(record, part, link) : -1;
    for (int i = 0; twist >= 0 && i < GetLinkCount(record, twist); ++i)
        ScaleObject(rig.GetNode(twist, i), record, twist, i);

    for (int centre : {part::Horizontal, part::Footprints})
        if (part == part::Pelvis) ScaleObject(rig.GetNode(centre, 0), record, centre, 0);

    if (const Tip tip = FindTip(record, part, link); tip.id >= 0)
        ScaleObject(GetDummyNode(rig, tip.id, tip.link), record, tip.id, tip.link);
}

void UpdateAllNodeObjectScales(KavMaster& rig, bool storeDimensions) {
    if (!rig.records.record) return;
    // NextPartId steps id through its reference, so the search starts one before the first id.
    for (int id = -1; NextPartId(*rig.records.record, id);) {
        if (id == part::Vertical || id == part::Turn) continue;  // they share a node with Horizontal
        for (int link = 0, links = CountAllLinks(*rig.records.record, id); link < links; ++link) {
            // A link without a node is passed over whole: its twist links and its tip aren't
            // resized here either.
            if (rig.GetNode(id, link)) UpdateNodeObjectScale(rig, id, link);
        }
    }
    // This also runs when scaledDisplay made each of the updates above return early.
    if (storeDimensions) StoreLinkDimensions(*rig.evaluation.postMatrices, *rig.records.record);
}

}  // namespace kavel
