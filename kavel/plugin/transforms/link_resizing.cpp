
/*
 * Changes the length, width and depth of one link, then brings in line what is derived from them.
 * Both entry points write the new sizes into the record first and then run a short-lived helper,
 * which picks the work by the kind of part. Sizes are read back from the record, while offsets,
 * which hold no size of their own, are multiplied by the ratio of new to old. The helper also
 * tells the master, in figure mode, whether the figure was resized or restructured.
 */
#include "kavel/plugin/transforms/link_resizing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/link_dimensions.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/digit_layout.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "platform/host/controllers/part_transform_record.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

void Scale(float* offset, float x, float y, float z) {
    offset[0] *= x;
    offset[1] *= y;
    offset[2] *= z;
}

bool IsTopOfSpine(const SkeletonRecord& record, int part, int link) {
    return part == part::Spine && link == GetLinkCount(record, part) - 1;
}

// Brings in line what depends on a link's size. Each factor is how the size has changed; offsets follow.
class Resizing {
  public:
    // The factors stand for length, width and depth, in this order. The record must hold the new
    // sizes by the time Follow runs.
    Resizing(SkeletonRecord& record, int part, int link, int t, const Point3& factors, KavMaster* master)
        : record(record), part(part), link(link), t(t), factors(factors), master(master) {}

    void Follow() {
        if (IsLimbPartId(part)) {
            FollowLimb();
        } else if (IsDigitPartId(part)) {
            LimbRecord& limb = *GetLimbRecordOfPart(record, part);
            // Links of a hand or foot are numbered through all its digits: with 3 links per digit,
            // link 7 is link 1 of digit 2.
            const int perDigit = GetLinkCount(record, part);
            UpdateLinkBoxMatrix(limb.hand.digits[link / perDigit].links[link % perDigit],
                                record.scaledDisplay);
            if (IsToesPartId(part)) MarkRestructured();
        } else if (IsChainPartId(part)) {
            FollowChain();
        } else if (part == part::Head) {
            record.pelvisDims[HeadBase] *= factors.x;
            for (ChainRecord& ponytail : record.ponytails)
                ScaleAttachment(ponytail.baseOffset.origin.Floats());
            // Of the head's three sizes just the width counts as a resized figure.
            if (factors.y != 1) MarkResized();
        } else if (part == part::Pelvis) {
            FollowPelvis();
        }
    }

    // What hangs from a link lies in the link's own axes.
    void ScaleAttachment(float* offset) { Scale(offset, factors.y, factors.x, factors.z); }

  private:
    void FollowLimb() {
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        const bool isLeg = IsLegLimb(limb);
        if (isLeg) MarkResized();
        switch (GetPartLinkRole(record, part, link)) {
            case ClavicleLink: UpdateClavicleMatrices(record); break;
            case EndLink:
                if (isLeg) {
                    limb.hand.size[HeelLength] *= factors.y;
                    MarkRestructured();
                    // A foot takes the width factor before the length factor, the same swap as for
                    // attachments; a hand takes them in order.
                    ScaleDigitPlaces(limb, factors.y, factors.x, factors.z);
                } else {
                    ScaleDigitPlaces(limb, factors.x, factors.y, factors.z);
                }
                UpdateHandFootBaseMatrix(limb.hand, record.scaledDisplay);
                break;
            default: {
                // An arm's link 0 is the clavicle, which has no entry here, so its other links are
                // shifted by one; a leg's are not.
                const int i = isLeg ? link : link - 1;
                LimbLinkRecord& sizes = limb.links[i];
                // The new length is in linkLength; the link's own copy must take it over before
                // the box and the volume are made from it.
                sizes.length = limb.linkLength[i];
                LimbForwardKinematics(limb);
                sizes.box = AffineScale(sizes.length, sizes.width, sizes.depth);
                sizes.volume = sizes.length * sizes.width * sizes.depth;
            }
        }
        ComputeLegLengths(record);
    }

    void FollowChain() {
        BuildLinkMatrix(GetChainRecord(record, part)->links[link], record.scaledDisplay);
        if (IsTopOfSpine(record, part, link) && record.armCount > 0) {
            // The arms hang from the last spine link and move out with its depth alone, evenly on
            // each axis: a depth going from 10 to 12 multiplies their offsets by 1.2, a new length
            // leaves them.
            for (LimbRecord& arm : record.arms)
                Scale(arm.baseOffset.Floats(), factors.z, factors.z, factors.z);
            UpdateClavicleMatrices(record);
        }
        // Outside figure mode the body's place comes from keys, so it is evaluated again at t,
        // provided there are horizontal keys.
        if (part == part::Spine && !record.figureMode && !record.horizontalKeys.records.empty())
            EvaluateComAndSpine(record, t);
        if (part == part::Spine || part == part::Neck) MarkResized();
    }

    void FollowPelvis() {
        UpdateHipAttachPoints(record);
        for (LimbRecord& leg : record.Legs()) UpdateLegWorldBase(record, leg);
        UpdateComHostMatrix(record);
        ScaleAttachment(record.tail.baseOffset.origin.Floats());
        if (factors.z != 1) MarkResized();
    }

    // Factors of 1 mark nothing, so setting a link to the size it has leaves the flags alone. The
    // test for a master comes first, as callers may pass none.
    bool ChangesFigure() const { return master && record.figureMode && factors != Point3(1, 1, 1); }
    void MarkResized() {
        if (ChangesFigure()) master->figure.figureResized = 1;
    }
    void MarkRestructured() {
        if (ChangesFigure()) master->figure.figureRestructured = 1;
    }

    SkeletonRecord& record;
    int part, link, t;
    Point3 factors;
    KavMaster* master;
};

}  // namespace

void SetLinkSize(SkeletonRecord& record, int part, int link, int t, const PartTransformRecord& request,
                 bool updateNode, KavMaster* master) {
    const LinkSizeFields sizes = FindLinkSizes(record, part, link);
    if (!sizes) return;
    const bool isLeg = part == part::LeftLeg || part == part::RightLeg;
    Point3 factors;
    float* const fields[3] = {sizes.length, sizes.width, sizes.depth};
    for (int i = 0; i < 3; ++i) {
        // A leg's width is taken even at 0 or below. Elsewhere a request of 0, 5, -2 on sizes 4,
        // 10, 2 gives sizes 1, 5, 1 and factors 0.25, 0.5, 0.5.
        const bool isTaken = request.point[i] > 0 || (isLeg && i == 1);
        const float size = isTaken ? request.point[i] : 1;
        // The ratio needs the old size, so it is taken before the field is overwritten. An old
        // size of 0 has no ratio, and 1 leaves the offsets as they are.
        factors[i] = *fields[i] == 0 ? 1 : size / *fields[i];
        *fields[i] = size;
    }
    Resizing(record, part, link, t, factors, master).Follow();
    if (updateNode && master && !record.scaledDisplay) UpdateNodeObjectScale(*master, part, link);
}

// Multiplies the present sizes, with no lower limit, where SetLinkSize replaces them. Extra chains
// on the link are moved here too, which SetLinkSize does not do.
void ScaleLink(KavMaster& rig, int part, int link, int t, float x, float y, float z) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    const Point3 factors(x, y, z);
    Resizing resizing(record, part, link, t, factors, &rig);
    // For this part the factors go to the offset of the centre of mass, and nothing else follows
    // from it.
    if (part == part::Horizontal) {
        Scale(record.comOffset.Floats(), x, y, z);
    } else if (const LinkSizeFields sizes = FindLinkSizes(record, part, link)) {
        *sizes.length *= x;
        *sizes.width *= y;
        *sizes.depth *= z;
        resizing.Follow();
        if (!record.scaledDisplay) UpdateNodeObjectScale(rig, part, link);
    }

    INode* node = rig.GetNode(part, link);
    for (int i = 0; node && i < node->ChildCount(); ++i) {
        for (int xtra = 0; xtra < GetXtraCount(record); ++xtra) {
            // A chain moves if its first node is a child of this link's node and its record names
            // the same parent link. This runs even for a link without sizes.
            XtraRecord& chain = *GetXtra(record, xtra);
            if (rig.GetNode(XtraIndexToId(xtra), 0) == node->Child(i) && chain.parentPart == part &&
                chain.parentLink == link)
                resizing.ScaleAttachment(chain.baseOffset.origin.Floats());
        }
    }
}

}  // namespace kavel
