// The mirror image of a rig's whole animation: what one side did, the other one does. The mirror stands
// upright along the host's x axis, through the origin of the rig's placement.
#include <cmath>
#include <memory>
#include <utility>

#include "kavel/copypaste/track_copies.h"
#include "kavel/engine/editing/placed_motion.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/own_figure.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/shown_motion.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/move_all_dialog.h"

namespace kavel {
namespace {

// Places, headings and sides are turned over first, and what is derived from them is computed
// after that. A step at z 12 with heading 0.5 on side 0 ends at z -12 with heading -0.5 on side 1.
void MirrorFootsteps(FootprintTrack& steps) {
    for (int i = 0; i < steps.count; ++i) {
        steps.positions[i].z = -steps.positions[i].z;
        steps.headings[i] = -steps.headings[i];
        steps.supportHeadings[i] = -steps.supportHeadings[i];
        steps.sides[i] = !steps.sides[i];
    }
    // The lists are kept per side, so they change places along with the sides of their steps.
    std::swap(steps.sideLists[0], steps.sideLists[1]);
    SetFootstepMatrices(steps);
    steps.UnwrapHeadings();
    steps.Rebuild();
}

// An upright mirror leaves heights as they are, so just the horizontal and the turn keys are
// changed. In Euler mode a turn key holds its rotation twice, as a quaternion and as angles, and
// both must be mirrored to go on agreeing.
void MirrorCentreOfMass(SkeletonRecord& record) {
    for (HorizontalKeyRecord& key : record.horizontalKeys.records.EditAll()) key.position.z = -key.position.z;
    for (TurnKeyRecord& key : record.turnKeys.records.EditAll()) {
        key.rotation = Mirrored(key.rotation);
        if (record.turnKeys.eulerMode)
            Store(MirrorEulerAngles(LoadVec(key.eulers), record.turnKeys.eulerOrder), key.eulers);
    }
    RefreshKeyAngles(record.turnKeys, kNoNewKeys);
    for (int track : {part::Horizontal, part::Turn}) MirrorLinkTangents(record, track, 0);
    // Without keys it stays where it is posed.
    if (record.horizontalKeys.records.empty()) record.comMatrix.origin.z *= -1;
    // The posed turn stands in turnCurrent and in the matrix; both are set from the same mirrored
    // rotation.
    if (record.turnKeys.records.empty()) {
        record.turnCurrent.rotation = Mirrored(record.turnCurrent.rotation);
        SetTurn(record.comMatrix, QuatToMatrix(record.turnCurrent.rotation));
    }
}

// An Xtra without a partner of its own length is mirrored where it is.
void MirrorXtra(SkeletonRecord& record, const SkeletonRecord& original, int part) {
    // The motion is read from the partner in the untouched original, because the partner in the
    // record may have been overwritten earlier in the same loop. Chains of different length cannot
    // take each other's keys, so such an Xtra has its own keys mirrored in place, followed by the
    // tangents of each link.
    const int opposite = GetMirrorPart(record, part, -1);
    if (GetLinkCount(record, opposite) == GetLinkCount(record, part))
        return CopyPartTrack(record, original, opposite, true, nullptr);
    ChainRecord& chain = *GetChainRecord(record, part);
    for (ChainKeyRecord& key : chain.keys.records.EditAll())
        MirrorChainKey(key, chain.entryCount, chain.keys.eulerMode, chain.keys.eulerOrder);
    chain.keys.EnforceLinkQuatContinuity();
    for (int link = 0; link < GetLinkCount(record, part); ++link) MirrorLinkTangents(record, part, link);
}

// A part without keys stays as it is posed, so that its pose is mirrored itself. Tail, ponytails and props
// keep theirs, like their keys.
void MirrorPosesWithoutKeys(SkeletonRecord& record, const SkeletonRecord& original) {
    for (int part = -1; NextPartId(record, part);) {
        const KeyTrack* track = GetPartKeyTrack(record, part);
        const bool isMirrored = GetLimbRecordOfPart(record, part) || IsXtraId(part) || part == part::Spine ||
                                part == part::Pelvis || part == part::Head || part == part::Neck;
        // Passed over are parts without a track, parts that have keys and were mirrored with them,
        // and parts that keep their pose.
        if (!track || !track->keys.empty() || !isMirrored) continue;
        const int source = GetMirrorPart(record, part, -1);
        for (int link = 0, links = CountAllLinks(record, part); link < links; ++link)
            CopyPartPosture(record, original, source, link, true);
    }
}

// Limbs come last: a held one is set again from the posture of the body.
void MirrorKeys(KavMaster& rig, SkeletonRecord& record) {
    // Both sides are read from this copy. Copying within the record itself would put the right
    // side over the left one, and then the same motion back on the right.
    const auto original = std::make_unique<SkeletonRecord>(true, false);
    CopyFigureWithMotion(*original, record);
    if (!record.freeForm) MirrorFootsteps(record.footsteps);
    MirrorCentreOfMass(record);
    for (int part : {part::Spine, part::Pelvis, part::Head})
        CopyPartTrack(record, *original, part, true, nullptr);
    for (int i = 0; i < GetXtraCount(record); ++i)
        if (HasXtra(record, i)) MirrorXtra(record, *original, XtraIndexToId(i));
    for (int limb : kLimbs) CopyPartTrack(record, *original, limb, true, &rig);
    MirrorPosesWithoutKeys(record, *original);
    FreeUnkeyedLimbs(record);
    HoldPlacedFeet(record);
}

float HeadingOf(const Matrix& centre) {
    // Turned by an angle a about the upright axis, the x axis is (cos a, 0, -sin a), so this gives
    // back a. An x axis of (0, 0, -1) gives a quarter turn.
    return std::atan2(-centre.x.z, centre.x.x);
}

// Where its node stands: the body itself moves against the bend of the spine.
Matrix CentreOfMassAt(SkeletonRecord& record, int time) {
    // Poses the record at this time as a side effect, and the record stays so.
    EvaluatePosture(record, time);
    Matrix centre = record.comMatrix;
    centre.origin += record.comOffset;
    return centre;
}

// Back to where the centre of mass stood, and the way it faced.
void MoveBack(KavMaster& rig, SkeletonRecord& record, const Matrix& former, int time) {
    // Builds one rigid move for the whole motion from a single moment: it turns by the difference
    // of the headings about the upright axis, then shifts. Headings of 40 degrees before and -40
    // after the mirroring give a turn of 80.
    const Matrix mirrored = CentreOfMassAt(record, time);
    Matrix move = AffineRotationY(HeadingOf(former) - HeadingOf(mirrored));
    Point turned = move * mirrored.origin;
    // The move has no shift yet when the origin is turned, so what is still lacking to the former
    // place becomes the shift. Turned to 2 where it stood at 5, it gets 3.
    for (int i = 0; i < 3; ++i) move[12 + i] = former[12 + i] - turned[i];
    MoveMotion(record, move);
    ResetFollowersKeys(record, rig, true);
}

// The refusals come before RigEdit, so a refused call leaves no undo step. Layers, figure mode,
// motion flow and mixer are ruled out, as the record's own keys are what gets changed.
bool Mirror(KavMaster& rig, bool inPlace) {
    if (!rig.records.record || rig.IsUpperLayerActive() || rig.IsBaseWithLayersAndSwitches()) return false;
    SkeletonRecord& record = *rig.records.record;
    if (record.figureMode || rig.modes.motionFlowMode || rig.modes.mixerMode) return false;
    const RigEdit step(rig, text::Mirror);
    const WaitCursor wait;
    const int now = GetCOREInterface()->GetTime();

    // Stands after the undo step has begun and before the centre of mass is read, so that undo
    // brings the anchors back and the reading is free of them.
    EndAnchors(rig);
    if (modeSwitches.moveAllMode) CollapseMoveAllMode(rig);
    const OnOwnFigure own(record);
    // Must be read before MirrorKeys, which overwrites the keys it comes from.
    const Matrix former = CentreOfMassAt(record, now);
    MirrorKeys(rig, record);
    if (inPlace) MoveBack(rig, record, former, now);
    if (modeSwitches.moveAllMode) UpdateMoveAllDialog(rig);
    NotePlaces(record);
    RecomputeAllPropKeyOffsets(record);

    ShowChangedMotion(rig);
    return true;
}

}  // namespace

int KavMaster::Mirror() {
    return kavel::Mirror(*this, false);
}

int KavMaster::MirrorInPlace() {
    return kavel::Mirror(*this, true);
}

}  // namespace kavel
