/*
 * Works out the box size of any node from the stored link dimensions. GetLinkSize first maps a
 * twist part to the limb link that it subdivides, then asks GetTipSize for dummies and extra chain
 * tips and GetBodySize for the rest, and finally shares the length out among the twist links. The
 * two functions at the end go the other way, from a limb's link to its twist part.
 */
#include "kavel/engine/posture/link_sizes.h"

#include "kavel/engine/keys/digit_nodes.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/link_dimensions.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// A tip is a fraction of the link that it ends.
bool GetTipSize(const SkeletonRecord& record, int id, int link, Point3& size) {
    for (const DigitPart& digits : DIGIT_PARTS) {
        if (digits.tips != id) continue;
        const int perDigit = GetLinkCount(record, digits.part), count = GetDigitCount(record, digits.part);
        if (link < 0 || link >= count || perDigit <= 0) return false;
        // A digit may have fewer links than the stride between digits, such as a short thumb. With
        // a stride of 3, digit 1 with two links ends at index 1 * 3 + 1 = 4.
        const int last = LinksOfDigit(digits.part, link, count, perDigit, record.shortThumb) - 1;
        const Point3 end = GetLinkDimensions(record, digits.part, link * perDigit + last);
        size = Point3(end.x / 6, end.y / 4, end.z / 4);
        return true;
    }
    if (id == part::HeadTip) {
        const float edge = record.pelvisDims[HeadDepth] * 0.125f;
        size = Point3(edge, edge, edge);
        return true;
    }
    // An id that is no chain's tip gives -1 and so no links, which ends in false below.
    const int chain = id == part::TailTip    ? part::Tail
                      : id == part::Pony1Tip ? part::Pony1
                      : id == part::Pony2Tip ? part::Pony2
                      : IsXtraBaseId(id)     ? XtraIndexToId(XtraBaseIdToIndex(id))
                                             : -1;
    const int links = chain < 0 ? 0 : GetLinkCount(record, chain);
    if (links <= 0) return false;
    const Point3 end = GetLinkDimensions(record, chain, links - 1);
    // The tip's x comes from the chain's width and its y from the length: a last link of 10, 4, 2
    // gives a tip of 1, 1, 0.5.
    size = Point3(end.y * 0.25f, end.x * 0.1f, end.z * 0.25f);
    return true;
}

bool GetBodySize(const SkeletonRecord& record, int part, int link, Point3& size) {
    if (IsBodyTrackPartId(part) || part == part::Footprints) {
        const float edge = 0.05f * record.pelvisDims[CentreToHip];
        size = Point3(edge, edge, edge);
        return true;
    }
    // The test has to come first, because GetLinkDimensions answers 1, 1, 1 for a missing link and
    // can't be told from a real size.
    if (!FindLinkSizes(const_cast<SkeletonRecord&>(record), part, link)) return false;
    size = GetLinkDimensions(record, part, link);
    if (part == part::Pelvis) {
        // The stored size reaches from the centre to one hip; the box spans both.
        size.z *= 2;
    } else if (part == part::Head) {
        // Heads, hands and feet are measured in the node's own order, whatever order scaled
        // display uses for their fields. A foot's box also includes the heel.
        size =
            Point3(record.pelvisDims[HeadLength], record.pelvisDims[HeadWidth], record.pelvisDims[HeadDepth]);
    } else if (IsLimbPartId(part) && GetPartLinkRole(record, part, link) == EndLink) {
        const float* hand = GetLimbRecordOfPart(record, part)->hand.size;
        size = IsLegGroupPartId(part)
                   ? Point3(hand[AnkleHeight], hand[FrontLength] + hand[HeelLength], hand[FrontWidth])
                   : Point3(hand[FrontLength], hand[AnkleHeight], hand[FrontWidth]);
    }
    return true;
}

}  // namespace

bool GetLinkSize(const SkeletonRecord& record, int part, int link, float* x, float* y, float* z) {
    Point3 size(1, 1, 1);
    // These start as the caller's own part and link, so that a part that is no twist is measured
    // directly.
    int limb = part, limbLink = link;
    const bool isTwist = GetTwistLinkLimb(part, &limb, &limbLink);
    const bool isTip = IsDummyPartId(part) || IsXtraBaseId(part);
    const bool isKnown =
        isTip ? GetTipSize(record, part, link, size) : GetBodySize(record, limb, limbLink, size);
    // A limb link of length 12 with 3 twist links gives each a length of 4. A twist part without
    // links keeps the whole length, and the 1, 1, 1 of an unknown node is not divided.
    if (const int links = isTwist ? GetLinkCount(record, part) : 0; links > 0 && isKnown) size.x /= links;
    *x = size.x;
    *y = size.y;
    *z = size.z;
    return isKnown;
}

int TwistPartOfLink(const SkeletonRecord& record, int limbPart, int link) {
    for (int id = part::FirstTwist; id < part::FirstTwist + kTwistParts; ++id) {
        int limb = 0, limbLink = 0;
        GetTwistLinkLimb(id, &limb, &limbLink);
        if (limb != limbPart || limbLink != link) continue;
        const bool isOnHorseLink = id >= part::LeftHorseTwist;
        // The twist parts from LeftHorseTwist on belong to the extra link, so a limb without it
        // has none there.
        return isOnHorseLink && !GetLimbRecordOfPart(record, limb)->hasExtraLink ? -1 : id;
    }
    return -1;
}

int FirstTwistPartFromLink(const SkeletonRecord& record, int limbPart, int firstLink) {
    for (int link = firstLink; link < GetLinkCount(record, limbPart); ++link) {
        const int twist = TwistPartOfLink(record, limbPart, link);
        // A link without a twist part ends the search, while one whose twist part merely has no
        // links is passed over.
        if (twist < 0) return -1;
        if (GetLinkCount(record, twist) > 0) return twist;
    }
    return -1;
}

}  // namespace kavel
