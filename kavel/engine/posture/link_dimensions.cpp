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
            const int i = isLeg ? link : link - 1;  // an arm begins with its clavicle
            const int count = limb->hasExtraLink ? 3 : 2;
            if (i < 0 || i >= count) return {};
            return {&limb->linkLength[i], &limb->links[i].width, &limb->links[i].depth};
        }
        case EndLink:
            if (isLeg) return {&hand[AnkleHeight], &hand[FrontLength], &hand[FrontWidth]};
            return record.scaledDisplay
                       ? LinkSizeFields{&hand[FrontLength], &hand[FrontWidth], &hand[AnkleHeight]}
                       : LinkSizeFields{&hand[FrontLength], &hand[AnkleHeight], &hand[FrontWidth]};
        case ClavicleLink:
            return {limb->baseSize, limb->baseSize + 1, limb->baseSize + 2};
        default:
            return {};
    }
}

LinkSizeFields FindDigitLinkSizes(SkeletonRecord& record, int part, int link) {
    LimbRecord* limb = GetLimbRecordOfPart(record, part);
    const int perDigit = GetLinkCount(record, part);
    if (!limb || perDigit <= 0 || link < 0 || link >= limb->hand.digitCount * perDigit) return {};
    return FieldsOf(limb->hand.digits[link / perDigit].links[link % perDigit]);
}

LinkSizeFields FindChainLinkSizes(SkeletonRecord& record, int part, int link) {
    ChainRecord* chain = GetChainRecord(record, part);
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
        case part::Pelvis:
            return {&size[PelvisLength], &size[PelvisWidth], &size[CentreToHip]};
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: {
            float* prop = record.props[part - part::Prop1].size;
            return {prop, prop + 2, prop + 1};
        }
        default:
            return {};
    }
}

Point3 GetLinkDimensions(const SkeletonRecord& record, int part, int link) {
    const LinkSizeFields sizes = FindLinkSizes(const_cast<SkeletonRecord&>(record), part, link);
    return sizes ? Point3(*sizes.length, *sizes.width, *sizes.depth) : Point3(1, 1, 1);
}

Point3 GetPartBaseOffset(const SkeletonRecord& record, int part, int link) {
    if (link != 0) return {0, 0, 0};
    if (IsLimbPartId(part)) {
        const LimbRecord* limb = GetLimbRecordOfPart(record, part);
        if (!limb) return {0, 0, 0};
        const float* offset = IsLegGroupPartId(part) ? limb->legOffset.Floats() : limb->baseOffset.Floats();
        return {offset[0], offset[1], offset[2]};
    }
    if (!IsChainPartId(part)) return {0, 0, 0};
    const ChainRecord* chain = GetChainRecord(record, part);
    if (!chain) return {0, 0, 0};
    const Point& translation = chain->baseOffset.origin;
    return {translation.x, translation.y, translation.z};
}

void SetLinkBaseOffset(SkeletonRecord& record, int part, int link, int t, const Point3& offset) {
    if (link != 0) return;
    const auto store = [&offset](float* to) {
        for (int i = 0; i < 3; ++i) to[i] = offset[i];
    };
    if (IsLimbPartId(part)) {
        if (LimbRecord* limb = GetLimbRecordOfPart(record, part))
            store(IsLegGroupPartId(part) ? limb->legOffset.Floats() : limb->baseOffset.Floats());
        return;
    }
    ChainRecord* chain = IsChainPartId(part) ? GetChainRecord(record, part) : nullptr;
    if (!chain) return;
    store(chain->baseOffset.origin.Floats());
    if (chain->entryCount > 0) BuildLinkMatrix(chain->links[0], record.scaledDisplay);
    if (part == part::Spine && !record.figureMode && !record.horizontalKeys.records.empty())
        EvaluateComAndSpine(record, t);
}

}  // namespace kavel
