#include "kavel/copypaste/fitted_copy.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/editing/other_figure.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/files/motions/held_places.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/transforms/rescaling.h"

namespace kavel {
namespace {

// Outside figure mode the angles of a clavicle count from those of the figure.
void RebaseClavicles(SkeletonRecord& source, bool isAbsolute, const SkeletonRecord& rig, bool mirror) {
    for (int i = 0; i < 2; ++i) {
        LimbRecord& arm = source.arms[i];
        const LimbRecord& target = rig.arms[mirror ? !i : i];
        for (int axis = 0; axis < 2; ++axis) {
            const float formerBase = isAbsolute ? 0 : arm.second.clavicle[axis];
            const float base = rig.figureMode ? 0 : target.second.clavicle[axis];
            arm.current.clavicle[axis] += formerBase - base;
        }
    }
}

// The feet stay on the height that they were on.
void FitHeight(SkeletonRecord& posture, float growth) {
    const float ground = std::min(GetSoleHeightOf(posture.legs[0]), GetSoleHeightOf(posture.legs[1]));
    float& height = posture.comMatrix.origin.y;
    height += (height - ground) * (growth - 1);
}

// How far props and extra chains are from what carries them.
void ScaleOffsets(SkeletonRecord& posture, float ratio) {
    for (PropRecord& prop : posture.props) ScalePropOffsets(prop.current, ratio);
    for (auto& xtra : posture.xtras) xtra->current.base *= ratio;
}

// Legs with a horse link, or without the one that the copied legs have, bend so that their feet come to the
// same place. So do legs of two lengths.
void FitLegs(SkeletonRecord& source, const SkeletonRecord& rig) {
    const float growth = RatioTo(GetLegLength(source), GetLegLength(rig));
    for (int i = 0; i < 2; ++i) {
        LimbRecord& leg = source.legs[i];
        const LimbRecord& fitted = rig.legs[i];
        const bool growsAlike = IsOne(RatioTo(leg.totalLength, fitted.totalLength) / growth);
        if ((leg.hasExtraLink == fitted.hasExtraLink && growsAlike) || !(leg.totalLength > 0)) continue;
        const LimbKeyRecord pose = leg.current;
        const bool getsHorseLink = fitted.hasExtraLink && !leg.hasExtraLink;
        CopyLimbStructure(leg, fitted);
        leg.current = pose;
        leg.current.endPosition *= growth;
        if (getsHorseLink) ResetHorseDirection(leg);
        SolveLimbIK(leg);
    }
    RunForwardKinematics(source, false);
}

// Longer legs take longer steps.
void FitSteps(SkeletonRecord& motion, const FormerFigure& former) {
    FitLegKeysToLinks(motion, former);
    if (!HasFigureChanged(motion, former)) return;
    const int freeForm = std::exchange(motion.freeForm, 1);
    motion.footsteps.allFreeForm = 1;
    const HeldPlaces held(motion, former, nullptr);
    RefitAnimationToFigure(motion, former, true, false);
    motion.freeForm = motion.footsteps.allFreeForm = freeForm;  // bodies fly as high as they will
    held.Fit(motion, true);
    for (LimbRecord& arm : motion.Arms()) ResetLimbKeys(nullptr, motion, arm, false);
}

// The link of one rig that stands for a link of another. -1 without any.
int FindSameLink(const SkeletonRecord& from, int part, int link, const SkeletonRecord& to, int target) {
    const int links = GetLinkCount(to, target), formerLinks = GetLinkCount(from, part);
    if (IsDigitPartId(part)) {
        int digit = 0, linkOfDigit = 0;
        SplitLinkIndex(from, part, link, &digit, &linkOfDigit);
        return digit < GetDigitCount(to, target) && linkOfDigit < links ? digit * links + linkOfDigit : -1;
    }
    if (link >= formerLinks || links == 0) return -1;
    // The foot is the last link, whether there is a horse link or not.
    if (IsLimbPartId(part)) return link == formerLinks - 1 ? links - 1 : link < links - 1 ? link : -1;
    return link;
}

// A chain that has more links than the copied one bends as a whole.
LinkSet TranslateLinks(const SkeletonRecord& from, int part, LinkSet copied, const SkeletonRecord& to,
                       int target) {
    if (IsChainPartId(part) && GetLinkCount(from, part) != GetLinkCount(to, target))
        return copied ? GetPartLinkMask(to, target) : LinkSet();
    LinkSet links;
    for (int link = 0; link < kMaxLinks; ++link) {
        const int same = copied.Has(link) ? FindSameLink(from, part, link, to, target) : -1;
        if (same >= 0 && same < kMaxLinks) links |= LinkSet::Only(same);
    }
    constexpr int CALF = 1, HORSE_LINK = 2;
    const bool hasNewLink = (target == part::LeftLeg || target == part::RightLeg) &&
                            GetLinkCount(from, part) < GetLinkCount(to, target);
    if (hasNewLink && copied.Has(CALF)) links |= LinkSet::Only(HORSE_LINK);
    return links;
}

}  // namespace

void FitLegsAndHeight(SkeletonRecord& posture, const SkeletonRecord& rig) {
    if (rig.figureMode || rig.talentFigMode) return;  // figures take the copied sizes instead
    const float growth = RatioTo(GetLegLength(posture), GetLegLength(rig));
    FitHeight(posture, growth);
    ScaleOffsets(posture, growth);
    FitLegs(posture, rig);
}

std::unique_ptr<SkeletonRecord> FitPosture(const CopyInfo& copy, const SkeletonRecord& rig, bool mirror) {
    auto source = copy.CloneRig();
    // Files have neither the joints nor where limbs begin.
    const int mode = std::exchange(source->figureMode, copy.figureMode);
    UpdateClavicleMatrices(*source);
    source->figureMode = mode;
    RebaseClavicles(*source, copy.figureMode, rig, mirror);
    UpdateHipAttachPoints(*source);
    for (auto limbs : {source->Arms(), source->Legs()})
        for (LimbRecord& limb : limbs) LimbForwardKinematics(limb);
    RunForwardKinematics(*source, false);
    FitLegsAndHeight(*source, rig);
    return source;
}

void FitMotion(SkeletonRecord& motion, const SkeletonRecord& rig, bool isOfLayer) {
    const FormerFigure former(motion);
    const float formerLeg = GetLegLength(motion);
    CopyFigure(motion, rig);
    for (const int limb : kLimbs)  // they hold on to what those of the rig do
        GetLimbRecordOfPart(motion, limb)->limbMatrix = GetLimbRecordOfPart(rig, limb)->limbMatrix;
    FitChainKeys(motion);
    if (isOfLayer)
        RescaleLayerKeys(motion, RatioTo(formerLeg, GetLegLength(motion)));
    else
        FitSteps(motion, former);
}

std::unique_ptr<SkeletonRecord> RescaleCopiedRig(const CopyInfo& copy, float factor) {
    auto rig = copy.CloneRig();
    if (copy.copyType != TrackCopy) {
        ScaleFigure(*rig, factor);
        ScaleOffsets(*rig, factor);
        return rig;
    }
    if (copy.isOfLayer || rig->freeForm) {
        RescaleMotion(*rig, factor);
        return rig;
    }
    SkeletonRecord figure(true, false);
    CopyStructureAndPosture(figure, *rig, true);
    ScaleFigure(figure, factor);
    const auto& path = rig->horizontalKeys.records;
    const Point start = path.empty() ? Point() : path[0].position;
    FitMotion(*rig, figure, false);
    Matrix way;  // what was fitted begins where it did
    for (int axis : {0, 2}) way.origin[axis] = start[axis] * (factor - 1);
    MoveMotion(*rig, way);
    return rig;
}

std::vector<PastedPart> FindPastedParts(const CopyInfo& copy, const SkeletonRecord& rig, bool mirror) {
    std::vector<PastedPart> parts;
    for (int part = -1; NextPartId(*copy.rigRecord, part);) {
        const CopiedPart* copied = copy.Part(part);
        const LinkSet held = copy.copyType == PoseCopy ? LinkSet::First(kMaxLinks)
                             : copied                  ? copied->linkMask
                                                       : LinkSet();
        if (part == part::Footprints || !held) continue;
        const int target = mirror ? GetMirrorPart(rig, part, -1) : part;
        if (!PartExists(rig, target) || GetLinkCount(*copy.rigRecord, part) == 0) continue;
        if (const LinkSet links = TranslateLinks(*copy.rigRecord, part, held, rig, target))
            parts.push_back({part, target, links});
    }
    return parts;
}

}  // namespace kavel
