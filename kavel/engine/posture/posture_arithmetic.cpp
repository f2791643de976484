/*
 * Works on the current pose records of whole rigs and refreshes the matrices and centres that
 * depend on them. Difference and sum share CombineBodies, which takes its operations from a table
 * and handles all but the limbs; legs and arms follow in the callers, because a limb solved by
 * itself is left out there. The order is the same throughout: the body first, then the hip attach
 * points, then the limbs, and the clavicle matrices last.
 */
#include "kavel/engine/posture/posture_arithmetic.h"

#include <algorithm>

#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr int kHangingChains[] = {part::Tail, part::Pony1, part::Pony2};

// Xtras are paired by index, so the shortest list sets the limit: with 3, 2 and 5 of them, the
// first 2 are combined.
int CommonXtras(const SkeletonRecord& a, const SkeletonRecord& b, const SkeletonRecord& c) {
    return std::min({GetXtraCount(a), GetXtraCount(b), GetXtraCount(c)});
}

void SetComRotationFromTurn(SkeletonRecord& record) {
    SetTurn(record.comMatrix, QuatToMatrix(record.turnCurrent.rotation));
}

// The operations that make a difference or a sum of two postures.
struct PostureOperation {
    decltype(&DiffKeyVector) vector;
    decltype(&DiffKeyRotation) rotation;
    decltype(&DiffVerticalKeyRecord) vertical;
    decltype(&DiffHeadKeyRecord) head;
    decltype(&DiffChainKeyRecord) chain;
    decltype(&DiffPropKeyRecord) prop;
};
// The entries stand in the order of the fields. An operation added to one table needs its inverse
// in the other, or a sum no longer undoes a difference.
constexpr PostureOperation kDifference = {DiffKeyVector,     DiffKeyRotation,    DiffVerticalKeyRecord,
                                          DiffHeadKeyRecord, DiffChainKeyRecord, DiffPropKeyRecord};
constexpr PostureOperation kSum = {AddKeyVector,     AddKeyRotation,    AddVerticalKeyRecord,
                                   AddHeadKeyRecord, AddChainKeyRecord, AddPropKeyRecord};

// Everything but the limbs. Parts that may be missing are those of the owner.
void CombineBodies(const PostureOperation& combine, const SkeletonRecord& a, const SkeletonRecord& b,
                   const SkeletonRecord& owner, SkeletonRecord& out) {
    // The position in the record and the origin of the matrix are combined separately, because
    // balancing shifts the origin away from the keyed position.
    out.horizontalCurrent.position =
        combine.vector(a.horizontalCurrent.position, b.horizontalCurrent.position);
    combine.vertical(a.verticalCurrent, b.verticalCurrent, out.verticalCurrent);
    out.turnCurrent.rotation = combine.rotation(a.turnCurrent.rotation, b.turnCurrent.rotation);
    combine.head(a.headCurrent, b.headCurrent, out.headCurrent);
    // The rotation of the matrix is derived from the combined quaternion and not combined itself,
    // so the two cannot drift apart.
    SetComRotationFromTurn(out);
    out.comMatrix.origin = combine.vector(a.comMatrix.origin, b.comMatrix.origin);

    const auto combineChains = [&combine](const ChainRecord& x, const ChainRecord& y, ChainRecord& result) {
        combine.chain(x.current, y.current, result.current);
        UpdateChainCentre(result);
    };
    combineChains(a.neck, b.neck, out.neck);
    combineChains(a.spine, b.spine, out.spine);
    // Existence is asked of the owner alone, yet the chain is fetched from all three rigs, so they
    // must have the same structure.
    for (int id : kHangingChains)
        if (PartExists(owner, id))
            combineChains(*GetChainRecord(a, id), *GetChainRecord(b, id), *GetChainRecord(out, id));
    for (int i = 0; i < CommonXtras(a, b, out); ++i) combineChains(*a.xtras[i], *b.xtras[i], *out.xtras[i]);
    for (int i = 0; i < 3; ++i)
        if (owner.propExists[i]) combine.prop(a.props[i].current, b.props[i].current, out.props[i].current);

    out.pelvisCurrent.rotation = combine.rotation(a.pelvisCurrent.rotation, b.pelvisCurrent.rotation);
    // Comes after the pelvis rotation is written, since the hips sit on the pelvis; legs run later
    // start from these points.
    UpdateHipAttachPoints(out);
}

// A limb that is solved when the layers are summed has no offset. A layer without keys for it shows the one
// of the layer below.
bool IsSolvedByItself(const LimbRecord& base, const LimbRecord& offset) {
    return base.retargetState && offset.retargetState && !offset.keys.records.empty();
}

// Carries the body through the placement in the scene. How it is balanced is worked out there, when it is
// keyed.
void PlaceBody(SkeletonRecord& record, const Matrix& placement) {
    // A reference into the record: the placed turn is stored first, and the matrix is then rebuilt
    // from it. The origin goes through the whole placement, its translation included.
    Rotation& turn = record.turnCurrent.rotation;
    turn = MatrixMultiplyQuat(placement, turn);
    SetComRotationFromTurn(record);
    record.comMatrix.origin = AffineTransformPoint(record.comMatrix.origin, placement);
}

// What was done to the prop itself. Both are seen from the same body and hands: how a layer moves these is no
// offset of what they hold.
PropKeyRecord DiffProps(const SkeletonRecord& shown, PropKeyRecord pose, PropKeyRecord below) {
    // Both poses are copies, so that their parent offsets can be worked out against the shown rig
    // without touching the records of the layers.
    ComputePropParentOffsets(shown, pose);
    ComputePropParentOffsets(shown, below);
    PropKeyRecord offset;
    DiffPropKeyRecord(pose, below, offset);
    return offset;
}

}  // namespace

// The body comes before the limbs, because a leg is run from hips that depend on the pelvis just
// copied. Parts that one of the rigs lacks are passed over.
void CopySkeletonPosture(SkeletonRecord& destination, const SkeletonRecord& source, bool withPlacement) {
    destination.horizontalCurrent = source.horizontalCurrent;
    destination.verticalCurrent = source.verticalCurrent;
    destination.turnCurrent = source.turnCurrent;
    SetComRotationFromTurn(destination);
    destination.comMatrix.origin = Vec(source.comMatrix.origin);
    // The placement reaches the turn and the matrix; horizontalCurrent and verticalCurrent keep
    // the values of the source.
    if (withPlacement) PlaceBody(destination, source.rootMatrix);

    const auto copyChain = [](ChainRecord& to, const ChainRecord& from) {
        to.current = from.current;
        UpdateChainCentre(to);
    };
    destination.headCurrent = source.headCurrent;
    // The neck takes its pose from the head record, which carries a neck pose of its own, and not
    // from the neck of the source.
    destination.neck.current = destination.headCurrent.neck;
    UpdateChainCentre(destination.neck);
    copyChain(destination.spine, source.spine);
    destination.pelvisCurrent = source.pelvisCurrent;
    UpdateHipAttachPoints(destination);
    for (int id : kHangingChains)
        if (PartExists(source, id) && PartExists(destination, id))
            copyChain(*GetChainRecord(destination, id), *GetChainRecord(source, id));
    for (int i = 0; i < CommonXtras(source, destination, destination); ++i)
        copyChain(*destination.xtras[i], *source.xtras[i]);
    for (int i = 0; i < 3; ++i)
        if (destination.propExists[i]) destination.props[i].current = source.props[i].current;

    for (int side = 0; side < 2; ++side) {
        UpdateLegWorldBase(destination, destination.legs[side]);
        destination.legs[side].current = source.legs[side].current;
        destination.arms[side].current = source.arms[side].current;
        LimbForwardKinematics(destination.legs[side]);
        LimbForwardKinematics(destination.arms[side]);
    }
    UpdateClavicleMatrices(destination);
}

// Writes neutral pose records, but runs no limbs or chains; of the matrices it sets the origin of
// the centre of mass and those of the clavicles. Keys are untouched.
void ResetSkeletonPosture(SkeletonRecord& record) {
    record.extraTrackEffects.clear();
    for (int side = 0; side < 2; ++side) {
        ResetLimbKeyRecord(record.legs[side].current, record.legs[side].hand.digitCount);
        if (record.armCount > 0)
            ResetLimbKeyRecord(record.arms[side].current, record.arms[side].hand.digitCount);
    }
    for (ChainRecord* chain :
         {&record.spine, &record.neck, &record.tail, &record.ponytails[0], &record.ponytails[1]})
        ResetChainKeyRecord(chain->current);
    for (const auto& xtra : record.xtras) ResetChainKeyRecord(xtra->current);
    for (int i = 0; i < 3; ++i)
        if (record.propExists[i]) ResetPropKeyRecord(record.props[i].current);
    ResetHeadKeyRecord(record.headCurrent);
    ResetPelvisKeyRecord(record.pelvisCurrent);
    ResetTurnKeyRecord(record.turnCurrent);
    record.horizontalCurrent.position = Point();
    ResetVerticalKeyRecord(record.verticalCurrent);
    record.comMatrix.origin = Vec();
    UpdateClavicleMatrices(record);
}

// Here a is the posture of the layer and b the one below it. Parts that may be missing are taken
// from b.
void DiffSkeletonPostures(const SkeletonRecord& a, const SkeletonRecord& b, SkeletonRecord& out) {
    PropKeyRecord props[3];  // the rig may be its own result
    // Must run before the bodies are combined: if out is a, its body and props are overwritten
    // there, and the props have to be compared against the unchanged body.
    for (int i = 0; i < 3; ++i)
        if (b.propExists[i]) props[i] = DiffProps(a, a.props[i].current, b.props[i].current);
    CombineBodies(kDifference, a, b, b, out);
    // Replaces the plain prop differences that CombineBodies has just written.
    for (int i = 0; i < 3; ++i)
        if (b.propExists[i]) out.props[i].current = props[i];
    for (int side = 0; side < 2; ++side) {
        const LimbRecord &legA = a.legs[side], &legB = b.legs[side], &armA = a.arms[side],
                         &armB = b.arms[side];
        LimbRecord &leg = out.legs[side], &arm = out.arms[side];
        if (IsSolvedByItself(legB, legA)) {
            // There is no difference to hold, so the limb shows the pose of the layer below until
            // it is solved.
            leg.current = legB.current;
            LimbForwardKinematics(leg);
        } else {
            DiffLimbKeyRecordIK(legA.current, legB.current, leg.current);
        }
        if (b.armCount <= 0) continue;
        // Arms differ from legs in what is subtracted: legs go by their IK records, arms by
        // rotations.
        if (IsSolvedByItself(armB, armA))
            arm.current = armB.current;
        else
            DiffLimbKeyRecordRotations(armA.current, armB.current, arm.current);
        LimbForwardKinematics(arm);
    }
    UpdateClavicleMatrices(out);
}

// The offset decides which parts exist, the base whether there are arms. If out is the offset, a
// limb solved by itself keeps the pose it already has there.
void AddSkeletonPostures(const SkeletonRecord& base, const SkeletonRecord& offset, SkeletonRecord& out) {
    CombineBodies(kSum, base, offset, offset, out);
    for (int side = 0; side < 2; ++side) {
        LimbRecord &leg = out.legs[side], &arm = out.arms[side];
        if (!IsSolvedByItself(base.legs[side], offset.legs[side])) {
            AddLimbKeyRecordIK(base.legs[side].current, offset.legs[side].current, leg.current);
            // The blends of the two records mean nothing for their sum, so it starts from 0. A
            // summed leg is solved before it is run; an arm, summed by rotations, needs no
            // solving.
            leg.current.ikBlend = 0;
            SolveLimbIK(leg);
        }
        LimbForwardKinematics(leg);
        if (base.armCount <= 0) continue;
        if (!IsSolvedByItself(base.arms[side], offset.arms[side])) {
            AddLimbKeyRecordRotations(base.arms[side].current, offset.arms[side].current, arm.current);
            arm.current.ikBlend = 0;
        }
        LimbForwardKinematics(arm);
    }
    UpdateClavicleMatrices(out);
}

}  // namespace kavel
