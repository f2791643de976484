/*
 * Stores a rig's current posture as its figure pose, puts that pose back, copies it to another rig
 * and compares the figures of two rigs. A part holds its current posture beside a second one,
 * which is the figure's, and storing and restoring walk the same lists of parts with the copy
 * going opposite ways. The place of the centre of mass is converted instead, between the world and
 * the body's own space, through the matrix that PlaceCentreOfMass sets. CopyFigure fills the
 * second postures first and then restores the current ones from them.
 */
#include "kavel/engine/structure/figure_pose.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/link_dimensions.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/xtra_order.h"
#include "kavel/engine/structure/part_copies.h"

namespace kavel {
namespace {

// What both poses have. Chains and props that hang from the body follow in ForEachHangingPart.
template <typename Copy>
void ForEachBodyPart(SkeletonRecord& record, Copy copy) {
    // The current posture is passed first and the figure's second, so the callback alone decides
    // which way the copy goes.
    copy(record.horizontalCurrent, record.horizontalSecond);
    copy(record.turnCurrent, record.turnSecond);
    copy(record.headCurrent, record.headSecond);
    copy(record.neck.current, record.neck.second);
    copy(record.spine.current, record.spine.second);
    copy(record.pelvisCurrent, record.pelvisSecond);
}

template <typename Copy>
void ForEachHangingPart(SkeletonRecord& record, Copy copy) {
    for (const int id : {part::Tail, part::Pony1, part::Pony2}) {
        ChainRecord& chain = *GetChainRecord(record, id);
        // A chain or prop that the rig doesn't have is passed over, so both of its postures keep
        // what they held.
        if (PartExists(record, id)) copy(chain.current, chain.second);
    }
    for (const auto& xtra : record.xtras) copy(xtra->current, xtra->second);
    for (int i = 0; i < 3; ++i)
        if (record.propExists[i]) copy(record.props[i].current, record.props[i].second);
}

// A distance along the ground; height plays no part in how the body leans.
struct GroundOffset {
    float x, z;
};

// Puts the centre of mass where the posture has it. Returns how far the body leans against its spine there:
// not at all in figure mode.
GroundOffset PlaceCentreOfMass(SkeletonRecord& record) {
    SetTurn(record.comMatrix, QuatToMatrix(record.turnCurrent.rotation));
    record.comMatrix.origin = record.horizontalCurrent.position;
    // The lean below is read from the spine's centre, so that has to be brought up to date first.
    UpdateSpineCentre(record);
    if (record.figureMode) return {0, 0};
    const float share = kBalanceShareOfSpine * record.balanceFactor;
    // If the share came to 0.5, a spine centre at x = 4 would give a lean of 2.
    return {record.spine.centre.x * share, record.spine.centre.z * share};
}

template <typename Place>
bool AreClose(const Place& a, const Place& b, float tolerance) {
    // Each axis is tested by itself and the limit is included: with a tolerance of 0.1, places
    // that differ by 0.1 on all three axes are close, though they lie about 0.17 apart.
    return std::abs(a.x - b.x) <= tolerance && std::abs(a.y - b.y) <= tolerance &&
           std::abs(a.z - b.z) <= tolerance;
}

bool IsLinkAlike(const SkeletonRecord& figure, const SkeletonRecord& other, int id, int link,
                 float tolerance) {
    // Both the size of the link and the place where it is attached have to match. The caller has
    // compared the link counts before, so the link exists in both rigs.
    return AreClose(GetLinkDimensions(figure, id, link), GetLinkDimensions(other, id, link), tolerance) &&
           AreClose(GetPartBaseOffset(figure, id, link), GetPartBaseOffset(other, id, link), tolerance);
}

bool AreDigitsAlike(const HandFootRecord& hand, const HandFootRecord& other, float tolerance) {
    return std::equal(hand.digits, hand.digits + hand.digitCount, other.digits,
                      [&](auto& digit, auto& counterpart) {
                          // Where a digit is attached is compared here, not how its base is
                          // turned.
                          return AreClose(digit.base.origin, counterpart.base.origin, tolerance);
                      });
}

void ClearClavicles(SkeletonRecord& record) {
    for (LimbRecord& arm : record.arms) std::fill_n(arm.current.clavicle, 2, 0.0f);
}

}  // namespace

bool StoreFigurePose(SkeletonRecord& record) {
    // Kept for the comparison at the end, because the balance vector is computed anew below.
    const Point former = record.balanceVector;
    const auto store = [](const auto& current, auto& figure) { figure = current; };
    ForEachBodyPart(record, store);
    // Without keys for the body's place there is no balance to apply. The factor has to be zero
    // before PlaceCentreOfMass reads it, which then returns no lean.
    if (record.horizontalKeys.records.empty())
        record.balanceFactor = record.horizontalCurrent.balanceFactor = 0;

    const GroundOffset lean = PlaceCentreOfMass(record);
    const Point& offset = record.comOffset;
    // This undoes what RestoreFigurePose does: there the lean is added after the turn to world
    // space, so here it is taken off before the turn back. An offset of 3 with a lean of 1 is
    // stored as 2 and comes back as 3. The last component is 0, so that the matrix turns the
    // vector without moving it.
    const Point inWorld = {offset.x - lean.x, offset.y, offset.z - lean.z, 0};
    const Matrix toBody = InverseRigid(record.comMatrix);
    record.balanceVector = toBody * inWorld;

    for (LimbRecord& leg : record.Legs()) leg.second = leg.current;
    for (LimbRecord& arm : record.Arms()) {
        // Outside figure mode clavicles are already measured from the figure pose.
        for (int i = 0; i < 2 && !record.figureMode; ++i) arm.current.clavicle[i] += arm.second.clavicle[i];
        // The clavicles have been made whole by now: 5 measured from a figure value of 20 is
        // stored as 25.
        arm.second = arm.current;
    }
    ForEachHangingPart(record, store);
    // Set after the props were stored, so the figure's copy of this prop doesn't get the value.
    record.props[2].current.points[PropOnCentreOfMass].x = record.pelvisDims[HeadLength];

    // The head's posture carries a copy of the neck's, which has to follow the neck.
    record.headCurrent.neck = record.neck.current;
    ClearClavicles(record);  // from now on they are measured from the figure pose
    Vec way = record.balanceVector - former;
    // One axis that differs by more than rounding is enough to report a new place.
    return !std::all_of(way.Floats(), way.Floats() + 3, IsNearZeroCoarse);
}

// The body comes first, then the centre of mass, then what hangs from the body, and the limbs
// last, since a leg's base depends on the hips that the pelvis carries.
void RestoreFigurePose(SkeletonRecord& record) {
    const auto restore = [](auto& current, const auto& figure) { current = figure; };
    ForEachBodyPart(record, restore);
    UpdateHipAttachPoints(record);

    const GroundOffset lean = PlaceCentreOfMass(record);
    // With a last component other than 0 the matrix would also add its origin to the offset.
    record.balanceVector.w = 0;  // a direction
    record.comOffset = record.comMatrix * record.balanceVector;
    record.comOffset.x += lean.x;
    record.comOffset.z += lean.z;

    ForEachHangingPart(record, restore);
    const auto restoreLimb = [](LimbRecord& limb) {
        limb.current = limb.second;
        LimbForwardKinematics(limb);
        // Put back after the kinematics, so that the stored end position stands whatever they
        // computed for it.
        limb.current.endPosition = limb.second.endPosition;
    };
    for (LimbRecord& leg : record.Legs()) {
        // The leg's base has to be in place before its links are computed from it.
        UpdateLegWorldBase(record, leg);
        restoreLimb(leg);
    }
    for (LimbRecord& arm : record.Arms()) restoreLimb(arm);
    // Outside figure mode clavicles are measured from the figure, so in the figure pose they are
    // zero. In figure mode they keep the stored values. The matrices below are updated after this
    // choice.
    if (!record.figureMode) ClearClavicles(record);
    UpdateClavicleMatrices(record);
}

void CopyFigure(SkeletonRecord& destination, const SkeletonRecord& source) {
    if (&destination == &source) return;
    // Saves what a limb holds and puts it back when CopyFigure returns, which is after the last
    // forward kinematics.
    struct OwnState {
        explicit OwnState(LimbRecord& limb)
            : limb(limb),
              retargetState(limb.retargetState),
              holdFlag(limb.holdFlag),
              heldTime(limb.heldTime),
              object(limb.limbMatrix) {}
        ~OwnState() {
            limb.retargetState = retargetState;
            limb.holdFlag = holdFlag;
            limb.heldTime = heldTime;
            limb.limbMatrix = object;
        }
        LimbRecord& limb;
        int retargetState, holdFlag, heldTime;
        IKObjectMatrix object;
    } limbs[] = {OwnState(destination.legs[0]), OwnState(destination.legs[1]), OwnState(destination.arms[0]),
                 OwnState(destination.arms[1])};
    // Taken before the parts are copied and put back before the tracks are resized, so that the
    // sizes follow the destination's own choice of separate tracks.
    const auto separateTracks = std::to_array(destination.separateTracks);
    ResizeLegLinkTracks(destination, GetLinkCount(source, part::LeftLeg));
    CopyParts(destination, source);
    std::copy(separateTracks.begin(), separateTracks.end(), destination.separateTracks);

    destination.kneeDirection = source.kneeDirection;
    destination.gravity = source.gravity;
    destination.headSecond = source.headSecond;
    destination.pelvisSecond = source.pelvisSecond;
    for (int i = 0; i < 3; ++i) destination.props[i].second = source.props[i].second;
    destination.balanceVector = source.balanceVector;
    ResizeAllTracksToStructure(destination);
    SyncLinkTrackCounts(destination);

    // With figure mode on, the restore adds no lean and leaves the clavicles at their stored
    // values. The destination's own mode returns after the kinematics.
    const int mode = std::exchange(destination.figureMode, 1);
    RestoreFigurePose(destination);
    RunForwardKinematics(destination, false);
    destination.figureMode = mode;
}

bool IsSameFigure(const SkeletonRecord& figure, const SkeletonRecord& other, float tolerance) {
    const auto build = [](const SkeletonRecord& record) {
        // The sign of the pole's z in the figure pose tells which way the knee bends.
        const bool bendsKneesBack = record.legs[0].second.pole.z < 0;
        return std::tuple(record.trianglePelvis, bendsKneesBack, record.foreFeet, GetXtraCount(record));
    };
    if (build(figure) != build(other) || !AreClose(figure.balanceVector, other.balanceVector, tolerance))
        return false;
    // The loop below compares parts by id, which makes sense for xtras only when they stand in the
    // same order in both rigs.
    if (!AreXtrasInOrder(OrderXtrasLike(figure, other))) return false;
    // Starts before the first id; NextPartId moves the id on and ends the loop when no part is
    // left.
    for (int id = -1; NextPartId(figure, id);) {
        const int links = CountAllLinks(figure, id);
        if (links != CountAllLinks(other, id)) return false;
        for (int link = 0; link < links; ++link)
            if (!IsLinkAlike(figure, other, id, link, tolerance)) return false;
    }
    for (int i = 0; i < 2; ++i)
        if (!AreDigitsAlike(figure.legs[i].hand, other.legs[i].hand, tolerance) ||
            !AreDigitsAlike(figure.arms[i].hand, other.arms[i].hand, tolerance))
            return false;
    return true;
}

}  // namespace kavel
