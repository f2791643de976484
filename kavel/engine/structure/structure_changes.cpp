/*
 * Changes the links or the existence of one part in a figure that already has its sizes.
 * ChangePartStructure picks a helper by part id, and the helpers work out new sizes from what the
 * figure has now, mostly from the length of its spine, before they overwrite anything. Link tracks
 * are adapted at the end, once both legs agree. AppendXtra adds an empty chain, which gets links
 * through a later ChangePartStructure.
 */
#include "kavel/engine/structure/structure_changes.h"

#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/chain_sizes.h"
#include "kavel/engine/structure/digit_layout.h"
#include "kavel/engine/structure/skeleton_structure.h"

namespace kavel {
namespace {

constexpr float kSpineUnits = 104;  // length of the spine in figure units

// Adds up the links instead of multiplying, so links of different lengths are measured correctly.
float SpineLength(const SkeletonRecord& record) {
    float length = 0;
    for (int link = 0; link < record.spine.entryCount / 3; ++link) length += record.spine.links[link].length;
    return length;
}

void MirrorBase(LimbRecord& limb) {
    limb.baseInBody.z *= -1;
}

// Lengths follow the spine's length, what lies across the body its depth.
void BuildNewArm(SkeletonRecord& record, int i, float unit, float across) {
    LimbRecord& arm = record.arms[i];
    arm.hasExtraLink = 0;
    arm.boxLinkCount = 2;
    arm.current.clavicle[0] = 0;
    arm.current.clavicle[1] = 0.2f;
    arm.linkLength[0] = arm.linkLength[1] = 60 * unit;
    arm.linkLength[2] = 30 * unit;
    arm.totalLength = 120 * unit;
    arm.heightOffset = 15 * unit;
    arm.baseSize[0] = 26 * across;
    arm.baseSize[1] = 65 * across;
    arm.baseSize[2] = 50 * across;
    arm.baseOffset.x = arm.baseOffset.y = 0;
    arm.baseOffset.z = 10 * across;
    for (int k = 0; k < 2; ++k) arm.links[k].width = arm.links[k].depth = 60 * unit;

    HandFootRecord& hand = arm.hand;
    hand.size[FrontLength] = hand.size[AnkleHeight] = hand.size[FrontWidth] = 20 * unit;
    hand.size[HeelLength] = 0;
    hand.kind = 0;
    arm.baseWorld = Matrix();
    InitLimbPose(arm, arm.baseSize[0], 0);
    UpdateHandFootBaseMatrix(hand, record.scaledDisplay);
    LayoutDigits(record, hand, hand.digitCount, hand.digits[0].linkCount);
    SetHandFootKind(arm, i == 0 ? HandFootKind::RightHand : HandFootKind::LeftHand);
    if (i == 1) MirrorBase(arm);
}

// Taking arms away only sets the count to 0. Arms that exist already are left alone, so asking for
// them again doesn't reset their sizes or pose; those that come back after a removal are built
// anew.
void SetArms(SkeletonRecord& record, bool exist) {
    const bool existed = record.armCount > 0;
    record.armCount = exist ? 2 : 0;
    if (!exist || existed) return;
    const int spineLinks = record.spine.entryCount / 3;
    // Turns the depth of one link back into a unit. A spine of four links, each 26 deep, gives 26
    // * 4 / 104 = 1.
    const float depth = record.spine.links[record.spine.entryCount / 3 - 1].depth;
    for (int i = 0; i < 2; ++i)
        BuildNewArm(record, i, SpineLength(record) / kSpineUnits, depth * spineLinks / kSpineUnits);
    UpdateLimbLinkBoxes(record);
    for (LimbRecord& arm : record.arms) std::fill_n(arm.second.clavicle, 2, 0.0f);
    SpreadNewArms(record);
}

// The leg keeps its total length and only divides it differently. A length of 200 becomes 80, 80
// and 40 with a horse link, and 100 and 100 without. Any count other than 4 means no horse link.
void SetLegLinks(SkeletonRecord& record, int i, int links) {
    LimbRecord& leg = record.legs[i];
    const float length = leg.totalLength;
    leg.hasExtraLink = links == 4;
    if (leg.hasExtraLink) {
        leg.boxLinkCount = 4;
        leg.linkLength[0] = leg.linkLength[1] = 0.4f * length;
        leg.linkLength[2] = leg.links[2].width = leg.links[2].depth = 0.2f * length;
    } else {
        leg.boxLinkCount = 2;
        leg.linkLength[0] = leg.linkLength[1] = 0.5f * length;
    }
    InitLimbPose(leg, 0, 0);
    if (i == 1) MirrorBase(leg);
    UpdateHipAttachPoints(record);
}

// The spine keeps its length, which is therefore measured before the count changes. Up to five
// links are as thick as they are long; beyond that the thickness stays at a fifth of the spine, so
// that many links don't make it thin. With a length of 104, four links are 26 long and thick,
// eight are 13 long and 20.8 thick. The count must not be 0.
void SetSpineLinks(SkeletonRecord& record, int links) {
    constexpr int kFewLinks = 5;
    ChainRecord& spine = record.spine;
    const float length = SpineLength(record), link = length / links;
    const float across = links > kFewLinks ? 0.2f * length : link;
    spine.entryCount = 3 * links;
    InitChainLinkSizes(spine, link, across, across, record.scaledDisplay);
    spine.curvature = Vec();
    SetDefaultChainPose(spine);
    UpdateChainCentre(spine);
}

// New links are bent as the chain's curvature says, the others keep their pose.
void SetChainLinks(SkeletonRecord& record, ChainRecord& chain, int links, float length, float depth,
                   float width) {
    // The old count marks where new values begin. Going from two links to four, it is 6, so values
    // 6 to 11 are filled; with fewer links than before nothing is filled.
    const int former = chain.entryCount;
    chain.entryCount = 3 * links;
    InitChainLinkSizes(chain, length, depth, width, record.scaledDisplay);
    PlaceOnComMatrix(record, chain);
    if (chain.entryCount > former) SetChainValuesFromSizes(chain, former);
    UpdateChainCentre(chain);
}

// The chain's end gives the size for all links, so it is read before SetChainLinks changes the
// count. A chain without links has no end to measure and takes a quarter of the spine's length, 26
// for a spine of 104.
void SetHangingChainLinks(SkeletonRecord& record, ChainRecord& chain, int links, float curvature) {
    float width, depth, size = GetChainEndSizes(chain, &width, &depth);
    if (chain.entryCount < 3) size = 0.25f * SpineLength(record);
    chain.curvature.x = curvature;
    chain.curvature.y = chain.curvature.z = 0;
    SetChainLinks(record, chain, links, size, size, size);
}

// A new one hangs from the figure as it is now, behind its hips or its head.
void SetTailLinks(SkeletonRecord& record, ChainRecord& chain, int& exists, int links) {
    // Read before the flag is overwritten in the next line. Only a new chain gets a place; one
    // that existed keeps the origin it has.
    const bool isNew = !exists;
    exists = links > 0;
    if (!exists) {
        chain.entryCount = 0;
        return;
    }
    if (isNew) {
        // The same 15 units as in BuildStructure: a spine of 104 gives 15, and the tail starts
        // that far below its parent's origin, a ponytail that far above.
        const float way = 15 * SpineLength(record) / kSpineUnits;
        chain.baseOffset.origin.x = -way;
        chain.baseOffset.origin.y = &chain == &record.tail ? -way : way;
        chain.baseOffset.origin.z = 0;
    }
    SetTurn(chain.baseOffset, EulerToMatrix(0, kPi, 0));
    SetHangingChainLinks(record, chain, links, -0.17f);
}

void SetNeckLinks(SkeletonRecord& record, int links) {
    ChainRecord& neck = record.neck;
    // Takes the last link as the model, or the first entry if the neck has no links, so the index
    // never becomes -1. The sizes are handed on by value, as the links they come from are written
    // anew.
    const ChainLinkEntry& size = neck.links[std::max(neck.entryCount / 3, 1) - 1];
    SetTurn(neck.baseOffset, EulerToMatrix(0, 0, 0));
    neck.curvature = Vec();
    SetChainLinks(record, neck, links, size.length, size.depth, size.width);
}

// Size and place are given only to a prop that wasn't there before. Removing one clears just its
// flag.
void SetProp(SkeletonRecord& record, int prop, bool exists) {
    const bool existed = record.propExists[prop];
    record.propExists[prop] = exists;
    if (!exists || existed) return;
    const float head = record.pelvisDims[HeadLength];
    float* size = record.props[prop].size;
    size[0] = size[2] = 0.25f * head;
    size[1] = 4 * head;
    AttachNewProp(record, prop);
}

// Only Xtras on the first link of that parent can be in the way; the same offset on another parent
// is another place.
bool StandsOnTheSamePlace(const XtraRecord& xtra, const Matrix& base) {
    return xtra.parentPart == part::Turn - 1 && xtra.parentLink == 0 &&
           MatrixNearlyEqual(xtra.baseOffset, base);
}

}  // namespace

bool ChangePartStructure(SkeletonRecord& record, int id, int value) {
    // The clamped count is for chains only. Legs, arms and props use the raw value, because it is
    // a choice there: 4 for a horse link, or whether there is one at all.
    const int links = std::clamp(value, 0, kMaxChainLinks);
    if (IsXtraId(id)) {
        XtraRecord* xtra = GetXtra(record, XtraIdToIndex(id));
        if (!xtra) return false;
        SetHangingChainLinks(record, *xtra, links, 0);
        ResizePartTrackToStructure(record, id);
    } else if (IsTwistLinkId(id)) {
        SetTwistLinkCount(record, id, value);
    }
    switch (id) {
        case part::LeftArm:
        case part::RightArm: SetArms(record, value > 0); break;
        case part::RightLeg:
        case part::LeftLeg: SetLegLinks(record, id == part::RightLeg ? 0 : 1, value); break;
        // SetSpineLinks divides by the count, so a spine can't go down to 0 links as the other
        // chains can.
        case part::Spine: SetSpineLinks(record, std::max(links, 1)); break;
        case part::Neck: SetNeckLinks(record, links); break;
        case part::Tail: SetTailLinks(record, record.tail, record.tailExists, links); break;
        case part::Pony1: SetTailLinks(record, record.ponytails[0], record.pony1Exists, links); break;
        case part::Pony2: SetTailLinks(record, record.ponytails[1], record.pony2Exists, links); break;
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: SetProp(record, id - part::Prop1, value != 0); break;
    }
    // Both legs change, one after the other. The other one's tracks are made for the new links already.
    if (record.legs[0].hasExtraLink == record.legs[1].hasExtraLink) SyncLinkTrackCounts(record);
    return true;
}

// When the list is full, the count comes back unchanged; a caller learns of the refusal by
// comparing it with the count before.
int AppendXtra(SkeletonRecord& record) {
    if (GetXtraCount(record) >= kMaxXtras) return GetXtraCount(record);
    auto xtra = std::make_unique<XtraRecord>();

    Matrix& base = xtra->baseOffset;
    SetTurn(base, EulerToMatrix(0, kHalfPi, 0));
    base.origin.x = -0.5f * record.pelvisDims[PelvisWidth];
    const float unit = GetGravityBaseForHeight(ComputeFigureHeight(record), GetLinkCount(record, part::Neck));
    // Captures base by reference, so each call tests the place as the loop has moved it. With
    // others at heights 0 and 9 units, the new one ends at 18.
    const auto isTaken = [&] {
        return std::any_of(record.xtras.begin(), record.xtras.end(),
                           [&](const auto& other) { return StandsOnTheSamePlace(*other, base); });
    };
    while (isTaken()) base.origin.y += 9 * unit;
    // Only now does the list own the new Xtra. If it were in there during the search, it would
    // find itself on its own place each time and the loop would not end.
    record.xtras.push_back(std::move(xtra));
    return GetXtraCount(record);
}

}  // namespace kavel
