/*
 * Looks up where a link's length, width and depth are stored and hands out pointers to them, so
 * that reading and setting rest on the same choice of fields. FindLinkSizes passes limbs, digits
 * and chains to a finder of their own and picks the fields of the head, pelvis and props itself;
 * GetLinkDimensions reads through its result. Base offsets follow the same pattern, but setting
 * one also renews the chain's first link matrix and, for the spine, the posture.
 */
#include "kavel/engine/posture/link_dimensions.h"

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

template <class Link>
LinkSizeFields FieldsOf(Link& link) {
    return {&link.length, &link.width, &link.depth};
}

LinkSizeFields FindLimbLinkSizes(SkeletonRecord& record, int part, int link) {
    LimbRecord* limb = GetLimbRecordOfPart(record, part);
    if (!limb) return {};
    const bool isLeg = IsLegGroupPartId(part);
    float* hand = limb->hand.size;
    switch (GetPartLinkRole(record, part, link)) {
        case UpperLink:
        case LowerLink:
        case HorseLink: {
            // Link 1 of an arm is thus index 0, just as link 0 of a leg is. Without the extra link
            // only 0 and 1 are valid, with it 2 as well.
            const int i = isLeg ? link : link - 1;  // an arm begins with its clavicle
            const int count = limb->hasExtraLink ? 3 : 2;
            if (i < 0 || i >= count) return {};
            return {&limb->linkLength[i], &limb->links[i].width, &limb->links[i].depth};
        }
        case EndLink:
            // A foot counts its ankle height as length, a hand its front. Scaled display swaps a
            // hand's width and depth, so code that sets sizes must go by these pointers and not by
            // fixed indices.
            if (isLeg) return {&hand[AnkleHeight], &hand[FrontLength], &hand[FrontWidth]};
            return record.scaledDisplay
                       ? LinkSizeFields{&hand[FrontLength], &hand[FrontWidth], &hand[AnkleHeight]}
                       : LinkSizeFields{&hand[FrontLength], &hand[AnkleHeight], &hand[FrontWidth]};
        case ClavicleLink: return {limb->baseSize, limb->baseSize + 1, limb->baseSize + 2};
        default: return {};
    }
}

LinkSizeFields FindDigitLinkSizes(SkeletonRecord& record, int part, int link) {
    LimbRecord* limb = GetLimbRecordOfPart(record, part);
    const int perDigit = GetLinkCount(record, part);
    // Digits lie one after another with equally many links: with 5 digits of 3, link 7 is link 1
    // of digit 2, and 15 is refused. Testing perDigit first also keeps the division below from
    // dividing by zero.
    if (!limb || perDigit <= 0 || link < 0 || link >= limb->hand.digitCount * perDigit) return {};
    return FieldsOf(limb->hand.digits[link / perDigit].links[link % perDigit]);
}

LinkSizeFields FindChainLinkSizes(SkeletonRecord& record, int part, int link) {
    ChainRecord* chain = GetChainRecord(record, part);
    // Three entries make one link, so 12 entries allow links 0 to 3.
    if (!chain || link < 0 || link >= chain->entryCount / 3) return {};
    return FieldsOf(chain->links[link]);
}

}  // namespace

LinkSizeFields FindLinkSizes(SkeletonRecord& record, int part, int link) {
    if (IsLimbPartId(part)) return FindLimbLinkSizes(record, part, link);
    if (IsDigitPartId(part)) return FindDigitLinkSizes(record, part, link);
    if (IsChainPartId(part)) return FindChainLinkSizes(record, part, link);
    if (link != 0) return {};
    float* size = record.pelvisDims;
    switch (part) {
        case part::Head:
            return record.scaledDisplay
                       ? LinkSizeFields{&size[HeadWidth], &size[HeadLength], &size[HeadDepth]}
                       : LinkSizeFields{&size[HeadLength], &size[HeadWidth], &size[HeadDepth]};
        case part::Pelvis: return {&size[PelvisLength], &size[PelvisWidth], &size[CentreToHip]};
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: {
            float* prop = record.props[part - part::Prop1].size;
            // The array holds the depth before the width.
            return {prop, prop + 2, prop + 1};
        }
        default: return {};
    }
}

Point3 GetLinkDimensions(const SkeletonRecord& record, int part, int link) {
    // The cast lets reading share the lookup; nothing is written through the pointers here.
    const LinkSizeFields sizes = FindLinkSizes(const_cast<SkeletonRecord&>(record), part, link);
    return sizes ? Point3(*sizes.length, *sizes.width, *sizes.depth) : Point3(1, 1, 1);
}

Vec* FindPartBaseOffset(SkeletonRecord& record, int part) {
    if (LimbRecord* limb = IsLimbPartId(part) ? GetLimbRecordOfPart(record, part) : nullptr)
        return IsLegGroupPartId(part) ? &limb->legOffset : &limb->baseOffset;
    ChainRecord* chain = IsChainPartId(part) ? GetChainRecord(record, part) : nullptr;
    return chain ? &chain->baseOffset.origin : nullptr;
}

Point3 GetPartBaseOffset(const SkeletonRecord& record, int part, int link) {
    const Vec* offset = link == 0 ? FindPartBaseOffset(const_cast<SkeletonRecord&>(record), part) : nullptr;
    return offset ? Point3(offset->x, offset->y, offset->z) : Point3(0, 0, 0);
}

void SetLinkBaseOffset(SkeletonRecord& record, int part, int link, int t, const Point3& offset) {
    Vec* own = link == 0 ? FindPartBaseOffset(record, part) : nullptr;
    if (!own) return;
    *own = {offset.x, offset.y, offset.z};
    ChainRecord* chain = IsChainPartId(part) ? GetChainRecord(record, part) : nullptr;
    if (chain && chain->entryCount > 0) BuildLinkMatrix(chain->links[0], record.scaledDisplay);
    // Outside figure mode the posture at t is evaluated anew, provided there are horizontal keys.
    // Other parts make no use of t.
    if (part == part::Spine && !record.figureMode && !record.horizontalKeys.records.empty())
        EvaluateComAndSpine(record, t);
}

}  // namespace kavel
