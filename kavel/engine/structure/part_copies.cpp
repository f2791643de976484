/*
 * Copies the posture of single parts from one record to another, on request to the opposite side,
 * and brings chain keys to another number of links. CopyPartPosture finds the target part and
 * hands over to the copier for its kind. Limbs, chains, head and pelvis also take over sizes, but
 * only while the destination's figure is being shaped. A copied arm or leg link ends with a
 * renewed pivot, which has to wait until the new pose is in place. Chains are resampled before
 * they are mirrored, as mirroring counts the destination's links.
 */
#include "kavel/engine/structure/part_copies.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/head_keys.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/xtra_order.h"
#include "kavel/engine/structure/digit_layout.h"

namespace kavel {
namespace {

// The number under which hand and foot are handled alike. It is the arm's own link number, while a
// leg's last link, 2 or 3, is turned into it.
constexpr int kHandOrFoot = 3;

// Otherwise the destination keeps its proportions and takes the pose alone. The source's mode
// doesn't matter.
bool CopiesSizes(const SkeletonRecord& destination) {
    return destination.figureMode || destination.talentFigMode;
}

// Field by field, since the pose also contains the digits, which are copied as parts of their own.
void CopyHandOrFoot(LimbRecord& to, const LimbRecord& from) {
    HandFootPose& pose = to.current.pose;
    const HandFootPose& source = from.current.pose;
    pose.angles = source.angles;
    pose.rotation = source.rotation;
    pose.footstepRotation = source.footstepRotation;
    pose.orientation = source.orientation;
}

void CopyHandOrFootSize(LimbRecord& to, const LimbRecord& from, bool scaledDisplay) {
    float* const size = to.hand.size;
    // How much a size grows: 4 becoming 6 gives 1.5. A size of 0 can't be scaled and counts as 1.
    // The old sizes are needed for this, so the digits move before the sizes are overwritten.
    const auto growth = [&](int i) { return size[i] > 0 ? from.hand.size[i] / size[i] : 1; };
    ScaleDigitPlaces(to, growth(FrontLength), growth(AnkleHeight), growth(FrontWidth));
    std::copy_n(from.hand.size, IsLegLimb(to) ? 4 : 3, size);
    UpdateHandFootBaseMatrix(to.hand, scaledDisplay);
}

void CopyUpperLink(LimbRecord& to, const LimbRecord& from) {
    to.current.pole = from.current.pole;
    to.current.upperRotation = from.current.upperRotation;
}

// Later postures do not depend on where the source was held.
void RenewPivot(SkeletonRecord& record, LimbRecord& limb) {
    Vec toEnd;
    // Writes the pivot straight into the current pose, from where the limb is now. So the copiers
    // call this after their kinematics. The second result isn't needed here.
    GetLimbPivotWorldPosition(record, limb, limb.current.firstPivot, toEnd);
    limb.current.ikJoinedPivot = 0;
}

void CopyClavicle(SkeletonRecord& record, LimbRecord& to, const LimbRecord& from, bool mirror) {
    std::copy_n(from.current.clavicle, 2, to.current.clavicle);
    if (CopiesSizes(record)) {
        std::copy_n(from.baseSize, 3, to.baseSize);
        to.baseOffset = from.baseOffset;
        // On the other side the first two components change sign, and the third stays.
        for (int i = 0; i < 2 && mirror; ++i) to.baseOffset[i] = -to.baseOffset[i];
    }
    UpdateClavicleMatrices(record);
    // The new clavicle has moved the shoulder. A held hand must not go along, so the arm is posed
    // anew with its pivot where it was.
    if (!IsHeld(to.current)) return;
    // A copy, because the limb that holds the original is changed by the call.
    const Point pivot = to.current.firstPivot;
    PlaceLimbPivotAt(record, to, pivot);
}

// The links count from the clavicle: 0 clavicle, 1 upper arm, 2 forearm, 3 hand.
void CopyArm(SkeletonRecord& record, LimbRecord& to, const LimbRecord& from, int link, bool mirror) {
    const bool sizes = CopiesSizes(record);
    switch (link) {
        case 0: CopyClavicle(record, to, from, mirror); break;
        case 1:
            CopyUpperLink(to, from);
            // Sizes are counted without the clavicle, so link 1 has size 0 and link 2 has size 1.
            // The kinematics come after them, as the place of the hand depends on the lengths.
            if (sizes) CopyLimbLinkSize(to, from, 0);
            LimbForwardKinematics(to);
            break;
        case 2:
            std::copy_n(from.current.joint, 4, to.current.joint);
            if (sizes) CopyLimbLinkSize(to, from, 1);
            LimbForwardKinematics(to);
            break;
        case kHandOrFoot:
            CopyHandOrFoot(to, from);
            if (sizes) CopyHandOrFootSize(to, from, record.scaledDisplay);
            break;
        default: break;
    }
    RenewPivot(record, to);
}

void CopyLeg(SkeletonRecord& record, LimbRecord& to, const LimbRecord& from, int link, bool mirror) {
    constexpr int kHorseLink = 2;
    const bool sizes = CopiesSizes(record);
    // In a leg of three links, link 2 is the foot and becomes 3. In one of four, link 2 stays the
    // horse link and 3 is the foot already.
    if (link == GetLinkCount(record, part::RightLeg) - 1) link = kHandOrFoot;
    // A horse link can't be taken from a leg without one. The leg then stays entirely as it is.
    if (link == kHorseLink && to.hasExtraLink != from.hasExtraLink) return;
    switch (link) {
        case 0: CopyUpperLink(to, from); break;
        case 1: to.current.joint[ElbowOrKnee] = from.current.joint[ElbowOrKnee]; break;
        // Entries 1 to 3 go with this link, while the one above it writes the knee alone.
        case kHorseLink: std::copy_n(from.current.joint + 1, 3, to.current.joint + 1); break;
        case kHandOrFoot:
            CopyHandOrFoot(to, from);
            if (sizes) CopyHandOrFootSize(to, from, record.scaledDisplay);
            if (mirror) MirrorHandRotation(to, record.comMatrix);
            break;
        default: break;
    }
    // The foot has already taken its own size and moves no other link, so only the links above it
    // need this.
    if (link >= 0 && link < kHandOrFoot) {
        if (sizes) CopyLimbLinkSize(to, from, link);
        LimbForwardKinematics(to);
    }
    RenewPivot(record, to);
}

// The mount of a toe on the other foot. Those of the left foot are mirror images.
void MirrorToeBase(Matrix& base, int side) {
    // A quaternion can't hold a reflection. So a mount that comes from the left foot has its z
    // axis flipped to make it a plain rotation before it is mirrored, and one that goes to the
    // left foot is flipped afterwards. The side is that of the foot that receives it.
    base.origin.z = -base.origin.z;
    if (side != kLeftSide) base.z *= -1;
    const Rotation turn = Mirrored(MatrixToQuat(base));
    SetTurn(base, QuatToMatrix(turn));
    if (side == kLeftSide) base.z *= -1;
}

void CopyDigitSize(LimbRecord& to, const LimbRecord& from, int digit, int link, bool mirrorsFoot,
                   bool scaledDisplay) {
    DigitChain& chain = to.hand.digits[digit];
    const DigitChain& source = from.hand.digits[digit];
    // The mount goes along with each link, so copying any link also puts the whole digit in its
    // new place.
    chain.base = source.base;
    if (mirrorsFoot) MirrorToeBase(chain.base, to.limbSide);
    DigitLink& box = chain.links[link];
    box.length = source.links[link].length;
    box.width = source.links[link].width;
    box.depth = source.links[link].depth;
    UpdateLinkBoxMatrix(box, scaledDisplay);
}

void CopyDigit(SkeletonRecord& record, int part, LimbRecord& to, const LimbRecord& from, int index,
               bool mirror) {
    int digit, link;
    SplitLinkIndex(record, part, index, &digit, &link);
    // Keeps the index within the arrays. The next test passes over digits and links that the
    // source doesn't have.
    if (index < 0 || digit >= kMaxDigits || link >= kMaxDigitLinks) return;
    if (digit >= from.hand.digitCount || link >= from.hand.digits[digit].linkCount) return;
    DigitRecord& pose = to.current.pose.digits[digit];
    const DigitRecord& source = from.current.pose.digits[digit];
    const bool isToe = IsToesPartId(part);
    // Beyond its first link a toe only bends, by one angle. The first link of a toe and all those
    // of a finger have full rotations.
    if (isToe && link > 0) {
        pose.SetBendAngle(link, source.GetBendAngle(link));
    } else {
        pose.links[link].rotation = source.links[link].rotation;
        pose.links[link].derivedRotation = source.links[link].derivedRotation;
    }
    if (CopiesSizes(record)) CopyDigitSize(to, from, digit, link, mirror && isToe, record.scaledDisplay);
}

// The base of a chain is part of its figure.
void TakeBaseOffset(ChainRecord& to, const ChainRecord& from) {
    // The current shift of the source's base becomes part of the fixed offset, and the shift
    // itself goes to zero, so the chain begins at the same place. An offset of (10, 0, 0) with a
    // shift of (0, 2, 0) becomes (10, 2, 0). The sum disturbs w, which must be 1 for a point.
    to.baseOffset.origin = from.current.base + from.baseOffset.origin;
    to.baseOffset.origin.w = 1;
    to.current.base = Vec();
}

// The pose is taken for the whole chain, whichever link is asked for. Only the size is that of the
// one link.
void CopyChainLink(SkeletonRecord& record, ChainRecord& to, const ChainRecord& from, int link, bool mirror) {
    to.current = from.current;
    FitLinks(to.current, to, from, to.keys);
    if (mirror) MirrorChainKey(to.current, to.entryCount, to.keys.eulerMode, to.keys.eulerOrder);
    if (!CopiesSizes(record)) return;
    CopyChainLinkSize(to, from, link, record.scaledDisplay);
    TakeBaseOffset(to, from);
    // The offset was just made from the source's base, which isn't mirrored, so its sideways part
    // is turned over here.
    if (mirror) to.baseOffset.origin.z = -to.baseOffset.origin.z;
}

// The neck is part of the head's pose and is fitted to the destination's links before the
// mirroring.
void CopyHead(SkeletonRecord& record, const SkeletonRecord& source, bool mirror) {
    record.headCurrent = source.headCurrent;
    FitLinks(record.headCurrent.neck, record.neck, source.neck, record.headKeys);
    if (CopiesSizes(record)) std::copy_n(source.pelvisDims + HeadWidth, 3, record.pelvisDims + HeadWidth);
    if (mirror) MirrorHeadKey(record.headCurrent);
}

void CopyPelvis(SkeletonRecord& record, const SkeletonRecord& source, bool mirror) {
    record.pelvisCurrent = source.pelvisCurrent;
    if (mirror) record.pelvisCurrent.rotation = Mirrored(record.pelvisCurrent.rotation);
    if (CopiesSizes(record)) std::copy_n(source.pelvisDims + PelvisWidth, 3, record.pelvisDims + PelvisWidth);
    // Comes after the sizes, so that the hips are placed by the new pelvis.
    UpdateHipAttachPoints(record);
    if (CopiesSizes(record)) UpdateComHostMatrix(record);
}

// The mirror stands upright along the way that the body looks, which goes on looking there. Who lies on a
// side comes to lie on the other one, with the head where it was.
Rotation MirroredBody(const Rotation& rotation) {
    constexpr double kLyingOnSide = 0.3;
    const Matrix body = QuatToMatrix(rotation);
    const Vec side = body.z, upwards = body.y;
    // The side axis has hardly any horizontal part left, less than 0.3, so it is within about 17
    // degrees of the vertical. No steady heading can be read from it then, and the axis that
    // points up the body gives it instead.
    const bool liesOnSide = std::hypot(side.x, side.z) < kLyingOnSide;
    const double heading = liesOnSide ? std::atan2(-upwards.z, upwards.x) : std::atan2(side.x, side.z);
    const Rotation turn = MatrixToQuat(AffineRotationY(float(heading)));
    // The heading is taken off, the rest mirrored, and the heading put back. A body that is merely
    // turned leaves nothing to mirror and comes out unchanged.
    return Mirrored(rotation * Inverse(turn)) * turn;
}

void CopyTurn(SkeletonRecord& record, const SkeletonRecord& source, bool mirror) {
    record.turnCurrent = source.turnCurrent;
    if (mirror) record.turnCurrent.rotation = MirroredBody(record.turnCurrent.rotation);
    // Only the rotation of the matrix is replaced. The body stays where it is.
    SetTurn(record.comMatrix, QuatToMatrix(record.turnCurrent.rotation));
}

}  // namespace

// An entry count is three for each link: going from 4 links to 5 resamples 12 values to 15. With
// equal counts the key isn't touched.
void FitLinks(ChainKeyRecord& key, const ChainRecord& to, const ChainRecord& from, const RotationMode& mode) {
    if (to.entryCount != from.entryCount)
        ResampleChainKey(key, to.entryCount, from.entryCount, mode.eulerMode, mode.eulerOrder);
}

// Goes by the number of values that each key itself holds, so keys of different lengths in one
// track all end up with the chain's count.
void FitChainKeys(SkeletonRecord& motion) {
    const auto fit = [](auto& list, const ChainRecord& chain, auto chainOf) {
        for (std::size_t k = 0; k < list.records.size(); ++k) {
            const int links = chainOf(list.records[k]).valueCount;
            if (links != chain.entryCount)
                ResampleChainKey(chainOf(list.records.Edit(k)), chain.entryCount, links, list.eulerMode,
                                 list.eulerOrder);
        }
    };
    // The keys of the neck lie within those of the head, so they are reached through the head's
    // list, and the loop below leaves the neck out.
    fit(
        motion.headKeys, motion.neck, [](auto& key) -> auto& { return key.neck; });
    for (int part = -1; NextPartId(motion, part);) {
        if (part == part::Neck || !IsChainPartId(part) || !PartExists(motion, part)) continue;
        ChainRecord& chain = *GetChainRecord(motion, part);
        fit(
            chain.keys, chain, [](auto& key) -> auto& { return key; });
    }
}

void CopyLimbLinkSize(LimbRecord& destination, const LimbRecord& source, int link) {
    if (link < 3) destination.linkLength[link] = source.linkLength[link];
    LimbLinkRecord& to = destination.links[link];
    const LimbLinkRecord& from = source.links[link];
    // There are only three limb lengths, so link 3 would take the last one for its box. The limb's
    // own lengths are written for links 0 to 2 alone.
    to.length = source.linkLength[std::min(link, 2)];
    to.width = from.width;
    to.depth = from.depth;
    to.volume = to.length * to.width * to.depth;
    to.box = AffineScale(to.length, to.width, to.depth);
}

void CopyChainLinkSize(ChainRecord& destination, const ChainRecord& source, int link, bool scaledDisplay) {
    // Only links that both chains have: with 15 and 12 entries these are 0 to 3, and the
    // destination's fifth link keeps its size.
    if (link < 0 || link >= std::min(destination.entryCount, source.entryCount) / 3) return;
    ChainLinkEntry& to = destination.links[link];
    const ChainLinkEntry& from = source.links[link];
    to.length = from.length;
    to.width = from.width;
    to.depth = from.depth;
    BuildLinkMatrix(to, scaledDisplay);
}

// The part is named as in the source. With mirror on, the destination's opposite part receives it.
void CopyPartPosture(SkeletonRecord& destination, const SkeletonRecord& source, int part, int link,
                     bool mirror) {
    const int targetPart = mirror ? GetMirrorPart(destination, part, -1) : part;
    if (LimbRecord* limb = GetLimbRecordOfPart(destination, targetPart)) {
        // Nothing is taken over unless both figures have arms.
        if (IsArmGroupPartId(part) && (!destination.armCount || !source.armCount)) return;
        const LimbRecord& from = *GetLimbRecordOfPart(source, part);
        if (IsDigitPartId(part)) return CopyDigit(destination, targetPart, *limb, from, link, mirror);
        return IsArmGroupPartId(part) ? CopyArm(destination, *limb, from, link, mirror)
                                      : CopyLeg(destination, *limb, from, link, mirror);
    }
    switch (part) {
        case part::Head: return CopyHead(destination, source, mirror);
        case part::Pelvis: return CopyPelvis(destination, source, mirror);
        // Height and ground position share one matrix, so each of the two parts writes only its
        // own coordinates and leaves the other's alone. Neither is changed by mirroring.
        case part::Vertical: destination.comMatrix.origin.y = source.comMatrix.origin.y; return;
        case part::Horizontal:
            destination.comMatrix.origin.x = source.comMatrix.origin.x;
            destination.comMatrix.origin.z = source.comMatrix.origin.z;
            return;
        case part::Turn: return CopyTurn(destination, source, mirror);
        case part::Prop1:
        case part::Prop2:
        case part::Prop3:
            destination.props[part - part::Prop1].current = source.props[part - part::Prop1].current;
            return;
        default: break;
    }
    // The source is asked whether it has the chain, and a destination without one is caught by the
    // null test below.
    if (!IsChainPartId(part) || !PartExists(source, part)) return;
    ChainRecord* chain = GetChainRecord(destination, targetPart);
    if (chain) CopyChainLink(destination, *chain, *GetChainRecord(source, part), link, mirror);
}

// Between any two chains, which needn't be the same part, with all links at once and without
// mirroring.
void CopyChainPosture(SkeletonRecord& destination, const SkeletonRecord& source, int sourcePart,
                      int destinationPart) {
    ChainRecord* to = GetChainRecord(destination, destinationPart);
    const ChainRecord* from = GetChainRecord(source, sourcePart);
    if (!to || !from) return;
    to->current = from->current;
    FitLinks(to->current, *to, *from, to->keys);
    if (!CopiesSizes(destination)) return;
    // The source may have more links than the destination. CopyChainLinkSize passes over those
    // that don't fit.
    for (int link = 0; link < from->entryCount / 3; ++link)
        CopyChainLinkSize(*to, *from, link, destination.scaledDisplay);
    TakeBaseOffset(*to, *from);
}

void CopyChainTrack(SkeletonRecord& destination, const SkeletonRecord& source, int sourcePart,
                    int destinationPart) {
    if (!IsChainPartId(sourcePart) || !PartExists(source, sourcePart) ||
        !PartExists(destination, destinationPart))
        return;
    ChainRecord& to = *GetChainRecord(destination, destinationPart);
    const ChainRecord& from = *GetChainRecord(source, sourcePart);
    // The keys come with as many values as the source chain has entries, so each must then be
    // fitted to the destination's links. If either chain is lacking, the destination keeps its
    // former keys.
    to.keys.Assign(from.keys);
    for (ChainKeyRecord& key : to.keys.records.EditAll()) FitLinks(key, to, from, to.keys);
}

void CopyXtraTracks(SkeletonRecord& destination, const SkeletonRecord& source) {
    // For each extra chain of the destination, the index of the one in the source that it takes
    // its keys from.
    const std::vector<int> order = OrderXtrasLike(destination, source);
    for (int i = 0; i < GetXtraCount(destination); ++i) {
        // Emptied first, so that a chain for which CopyChainTrack finds no counterpart is left
        // without keys and not with its old ones.
        destination.xtras[i]->keys.Clear();
        CopyChainTrack(destination, source, XtraIndexToId(order[i]), XtraIndexToId(i));
    }
}

// Takes the evaluated state, the current and second poses, and no key tracks. Chain poses are
// copied as they are, without resampling.
void CopyPostureKeys(SkeletonRecord& destination, const SkeletonRecord& source) {
    const auto copyPoses = [](auto& to, const auto& from) {
        to.current = from.current;
        to.second = from.second;
    };
    for (auto limbs : {&SkeletonRecord::legs, &SkeletonRecord::arms})
        for (int i = 0; i < 2; ++i) {
            copyPoses((destination.*limbs)[i], (source.*limbs)[i]);
            (destination.*limbs)[i].hasExtraLink = (source.*limbs)[i].hasExtraLink;
        }
    for (auto chain : {&SkeletonRecord::spine, &SkeletonRecord::tail, &SkeletonRecord::neck})
        copyPoses(destination.*chain, source.*chain);
    for (int i = 0; i < 2; ++i) copyPoses(destination.ponytails[i], source.ponytails[i]);
    // Only as many as both have: with 2 and 3 extra chains, the first 2.
    for (int i = 0; i < std::min(GetXtraCount(destination), GetXtraCount(source)); ++i)
        copyPoses(*destination.xtras[i], *source.xtras[i]);
    for (int i = 0; i < 3; ++i) copyPoses(destination.props[i], source.props[i]);

    destination.horizontalCurrent = source.horizontalCurrent;
    destination.horizontalSecond = source.horizontalSecond;
    destination.turnCurrent = source.turnCurrent;
    destination.turnSecond = source.turnSecond;
    // The other fields of the destination's current head pose stay, unlike with the second pose,
    // which is replaced as a whole.
    destination.headCurrent.rotation = source.headCurrent.rotation;
    destination.headCurrent.neck = source.headCurrent.neck;
    destination.headSecond = source.headSecond;
    destination.pelvisCurrent = source.pelvisCurrent;
    destination.pelvisSecond = source.pelvisSecond;
    destination.verticalCurrent = source.verticalCurrent;

    // The body's place and balance belong to the same moment as the poses above. Left out, the new
    // pose would stand at the old place.
    destination.comMatrix = source.comMatrix;
    destination.comOffset = source.comOffset;
    destination.balanceVector = source.balanceVector;
    destination.verticalDynamicsPhase = source.verticalDynamicsPhase;
    destination.gravity = source.gravity;
    // Of the footsteps only these reference values are taken. The steps themselves stay the
    // destination's.
    destination.footsteps.refLegLength = source.footsteps.refLegLength;
    destination.footsteps.refGravity = source.footsteps.refGravity;
    destination.lastTransitionTurn = source.lastTransitionTurn;
}

}  // namespace kavel
