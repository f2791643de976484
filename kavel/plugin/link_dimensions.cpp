/*
 * Looks up the size of a single link, and the offset at which a part begins, directly in a rig's
 * record. GetLinkDimensions picks a helper by the kind of part and answers for the single-link
 * parts itself. The record keeps its triples in differing orders, so several branches rearrange
 * them before returning. Nothing is posed or written here, and a part or link that fails its check
 * gets a fixed fallback value.
 */
#include "kavel/plugin/link_dimensions.h"

#include "kavel/core/part_ids.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/skeleton_record.h"

namespace kavel {
namespace {

// A real link can measure 1, 1, 1 too, so the value alone doesn't prove that a link is missing.
const Point3 NONE(1, 1, 1);

template <class Link>
Point3 SizeOf(const Link& link) {
    return {link.length, link.width, link.depth};
}

Point3 LimbLinkSize(const SkeletonRecord& record, int part, int link) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, part);
    if (!limb) return NONE;
    const bool isLeg = IsLegGroupPartId(part);
    const float* hand = limb->hand.size;
    switch (GetPartLinkRole(record, part, link)) {
        case UpperLink:
        case LowerLink:
        case HorseLink: {
            // Arm link 1 and leg link 0 both read entry 0.
            const int i = isLeg ? link : link - 1;  // an arm begins with its clavicle
            // Without the extra link only entries 0 and 1 count, and an index of 2 is refused.
            const int count = limb->hasExtraLink ? 3 : 2;
            if (i < 0 || i >= count) return NONE;
            return {limb->linkLength[i], limb->links[i].width, limb->links[i].depth};
        }
        case EndLink:
            if (isLeg) return {hand[1], hand[0], hand[2]};
            return record.scaledDisplay ? Point3(hand[0], hand[2], hand[1])
                                        : Point3(hand[0], hand[1], hand[2]);
        case ClavicleLink:
            return {limb->baseSize[0], limb->baseSize[1], limb->baseSize[2]};
        default:
            return NONE;
    }
}

Point3 DigitLinkSize(const SkeletonRecord& record, int part, int link) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, part);
    const int perDigit = GetLinkCount(record, part);
    // Links are numbered straight through the digits: with 3 per digit, link 7 is link 1 of digit
    // 2. The test of perDigit also keeps the division below from dividing by zero.
    if (!limb || perDigit <= 0 || link < 0 || link >= limb->hand.digitCount * perDigit) return NONE;
    return SizeOf(limb->hand.digits[link / perDigit].links[link % perDigit]);
}

Point3 ChainLinkSize(const SkeletonRecord& record, int part, int link) {
    const ChainRecord* chain = GetChainRecord(record, part);
    // Three entries belong to a link and the third holds its size, so link 2 reads entry 8. An
    // incomplete group at the end doesn't count: 8 entries make 2 links.
    if (!chain || link < 0 || link >= chain->entryCount / 3) return NONE;
    return SizeOf(chain->entries[3 * link + 2]);
}

}  // namespace

Point3 GetLinkDimensions(const SkeletonRecord& record, int part, int link) {
    if (IsLimbPartId(part)) return LimbLinkSize(record, part, link);
    if (IsDigitPartId(part)) return DigitLinkSize(record, part, link);
    if (IsChainPartId(part)) return ChainLinkSize(record, part, link);
    if (link != 0) return NONE;
    const float* head = record.pelvisDims + 1;    // width, depth, length
    const float* pelvis = record.pelvisDims + 4;  // width, length, centre to hip
    switch (part) {
        case part::Head:
            return record.scaledDisplay ? Point3(head[0], head[2], head[1])
                                        : Point3(head[2], head[0], head[1]);
        case part::Pelvis:
            return {pelvis[1], pelvis[0], pelvis[2]};
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: {
            // Relies on the prop ids being consecutive and in the order of the props array.
            const float* size = record.props[part - part::Prop1].size;
            return {size[0], size[2], size[1]};
        }
        default:
            return NONE;
    }
}

Point3 GetPartBaseOffset(const SkeletonRecord& record, int part, int link) {
    if (link != 0) return {0, 0, 0};
    if (IsLimbPartId(part)) {
        const LimbRecord* limb = GetLimbRecordOfPart(record, part);
        if (!limb) return {0, 0, 0};
        const float* offset = IsLegGroupPartId(part) ? limb->legOffset.value : limb->baseOffset;
        return {offset[0], offset[1], offset[2]};
    }
    if (!IsChainPartId(part)) return {0, 0, 0};
    const ChainRecord* chain = GetChainRecord(record, part);
    if (!chain) return {0, 0, 0};
    const float* translation = chain->baseOffset + 12;
    return {translation[0], translation[1], translation[2]};
}

}  // namespace kavel
