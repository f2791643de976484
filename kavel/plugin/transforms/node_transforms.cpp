// Places and sizes of the rig's nodes, for scripts and other plug-ins: read, and set as if the user had
// edited the node. Positions and rotations are those of the world.
#include <optional>
#include <vector>

#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/posture/link_sizes.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/part_kinematics.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/changed_nodes.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/limbs_in_place.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/plugin/transforms/part_moves.h"
#include "kavel/plugin/transforms/part_turns.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/transforms/transform_setting.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

using Request = PartTransformRecord;

// Parts whose nodes can be turned. The node of the centre of mass turns with its turn track.
bool IsTurned(int& part) {
    // The caller's part is changed too: after this call a body track part reads as Turn, and the
    // edit and its key go to that track.
    if (IsBodyTrackPartId(part)) part = part::Turn;
    return part != part::Footprints && (IsStandardPartId(part) || IsXtraId(part));
}

// Unlike IsTurned this leaves part as it is, since PositionTracks later needs to know which track
// was asked for.
bool IsMoved(int part) {
    return part != part::Footprints && (IsStandardPartId(part) || IsXtraId(part));
}

// A key that can't be set is refused, with the reason, before anything moves.
bool MayKeyNode(KavMaster& rig, int t, INode* node) {
    int part = 0, link = 0;
    if (IsMovedByMixer(rig) || !rig.records.record || !GetNodePartLink(rig, node, part, link)) return false;
    // In figure mode, or when the whole rig is moved by its centre, MayKeyPart isn't asked,
    // because those edits set no key.
    const bool movesRig = modeSwitches.moveAllMode && IsBodyTrackPartId(part);
    return rig.records.record->figureMode || movesRig || MayKeyPart(rig, part, t, true);
}

// As it is shown. The keys of a layer hold what it adds to the ones below, but for limbs that are solved
// there.
void KeyPosture(KavMaster& master, int part, int t, LinkTrackSet linkTracks) {
    SkeletonRecord& record = *master.records.record;
    const bool isSolvedOnLayer =
        GetIKObject(master, part) && GetLimbRecordOfPart(record, part)->retargetState;
    // Declared outside the branch so that the KeptPosture lives until the function returns, after
    // the key is stored. It has to be made before the difference is taken, while the record still
    // holds the posture as shown.
    std::optional<KeptPosture> shown;
    if (record.layerBelow && !isSolvedOnLayer) {
        shown.emplace(record);
        DiffSkeletonPostures(record, *record.layerBelow, record);
    }
    SetPartKeyAtTime(record, part, t, SetKeyOnly, linkTracks);
    // The key is looked up after SetPartKeyAtTime, as a new key can shift the indices of the
    // track.
    if (LimbRecord* limb = GetLimbRecordOfPart(record, part))
        StoreEditedLimbKey(record, *limb, limb->keys.track->FindKeyAtOrBeforeTime(t));
}

// Works on a copy. A quaternion can be taken only from a matrix without scale, so world matrices
// pass through here first.
Matrix3 WithoutScale(Matrix3 m) {
    m.NoScale();
    return m;
}

// The posture alone.
void TurnLink(KavMaster& master, int part, int link, int t, const Quat& rotation) {
    // The rotation is in the rig's own frame, so callers with a world rotation convert it first.
    // The limbs are captured before the link turns and put back after the body is balanced, so
    // that PutBack works on the final body.
    PosedLimbs posedLimbs(master, part, t);
    const Rotation q = {rotation.x, rotation.y, rotation.z, rotation.w};
    SetLinkRotation(*master.records.record, part, link, q);
    // The limb bends in the plane of its upper link, which turns along. A horse link takes the foot along.
    const LinkRole role = IsLimbPartId(part) ? GetPartLinkRole(*master.records.record, part, link) : NoLimb;
    // These options are global and outlast this call. They widen the keying that follows to the
    // other links that the turn has changed.
    if (role == LowerLink) keyToolOptions.keyPreviousLink = 1;
    if (role == HorseLink) keyToolOptions.keyWholeLimb = 1;
    BalanceEditedBody(*master.records.record, part, t);
    posedLimbs.PutBack();
}

void MoveLink(KavMaster& master, int part, int link, int t, Request& request, bool movesRig) {
    if (part == part::Head) master.records.record->headCurrent.headBlend = 0;
    PosedLimbs posedLimbs(master, part, t);
    // With movesRig set, any part takes the whole body along: SolveMoveRelative then applies the
    // move to Horizontal and to Vertical in place of the part.
    SolveMoveRelative(master, part, link, t, request, {.movesRig = movesRig});
    posedLimbs.PutBack();
}

void ShowEditOf(KavMaster& master, int part) {
    // Lighter than ShowEditedPosture: it marks the evaluation as edited and runs the kinematics of
    // the one part.
    master.evaluation.isEdited = 1;
    RunForwardKinematicsOf(*master.records.record, part);
}

void SetRotationInRig(KavMaster& master, int part, int link, int t, const Quat& rotation) {
    TurnLink(master, part, link, t, rotation);
    // Both marks are reset before the posture is shown.
    master.edits.editedDuringDrag = 0;
    master.records.record->evaluatedAtTime = 0;
    ShowEditedPosture(master);
}

// Moves a node to a place, wherever it is now.
Request MoveTo(KavMaster& master, const Point3& position, int t, INode* node, int part) {
    // The rig has to be posed at t before the node's matrix is read, as the move is the difference
    // from where the node is then. A node at x = 5 that is sent to x = 8 gets a move of 3, or of 0
    // if in-place mode holds the x axis of a body track.
    PoseRigAt(master, t);
    const Point3 way = position - node->WorldMatrix(t).Translation();
    Request request;
    request.InitKind0(node->ParentMatrix(t), Matrix3(), GetMoveOffSpot(master, part, way));
    return request;
}

// The centre of mass has its place in two tracks.
std::vector<int> PositionTracks(int part) {
    // Whichever of the two is asked for, callers run once for each track with the same move, and
    // each takes its own share: of (3, 0, 2), Horizontal uses (3, 0, 0) and Vertical (0, 0, 2).
    if (part == part::Horizontal || part == part::Vertical) return {part::Horizontal, part::Vertical};
    return {part};
}

}  // namespace

// Needs a rig with a record. Only the two ground axes can be held on the spot; the height passes
// through unchanged.
Point3 GetMoveOffSpot(const KavMaster& rig, int part, const Point3& move) {
    const SkeletonRecord& record = *rig.records.record;
    if (!IsBodyTrackPartId(part) || record.figureMode || record.clipEditActive) return move;
    Point3 possible = move;
    for (int axis : {0, 1})
        if (IsShownOnSpot(rig, axis)) possible[axis] = 0;
    return possible;
}

// ---- Reading.

Point3 KavMaster::GetKavelPosition(int t, INode* node) {
    return node ? node->WorldMatrix(t).Translation() : Point3();
}

Quat KavMaster::GetKavelRotation(int t, INode* node, int relative) {
    if (!node) return Quat();
    const Quat rotation(WithoutScale(node->WorldMatrix(t)));
    if (!relative) return rotation;
    int part = 0, link = 0;
    // For a node of the rig the parent is the one the rig gives for its link; for any other node
    // it is the parent in the scene.
    const Quat parent = GetNodePartLink(*this, node, part, link) ? GetParentNodeRot(t, part, link)
                                                                 : Quat(WithoutScale(node->ParentMatrix(t)));
    // A world rotation is the local one times the parent's, so the parent's inverse goes on the
    // right. The order matters, as quaternion products don't commute.
    return rotation * Inverse(parent);
}

ScaleValue KavMaster::GetKavelScale(int t, INode* node) {
    ScaleValue scale;
    int part = 0, link = 0;
    // What comes back is the size of the link in units, not a factor. A node that isn't the rig's
    // gets a default ScaleValue.
    if (records.record && GetNodePartLink(*this, node, part, link)) {
        node->WorldMatrix(t);  // an extra track may give it another size at each time
        GetLinkSize(*records.record, part, link, &scale.s.x, &scale.s.y, &scale.s.z);
    }
    return scale;
}

// Nodes that aren't the rig's stand for what carries it.
static Matrix3 GetPlaceInRig(KavMaster& rig, int t, INode* node) {
    INode* centre = rig.GetNode(part::Horizontal, 0);
    Matrix3 place;
    int part = 0, link = 0;
    if (centre && rig.records.record && GetNodePartLink(rig, node, part, link)) {
        // The link's transform carries its size, which is stripped so that GetNodeLinkRotation can
        // turn the matrix into a quaternion. Without a centre node the default matrix is returned.
        GetLinkTransform(*rig.records.record, part, link, place);
        StripScale(place, place);
    } else if (centre) {
        place = centre->ParentMatrix(t);
    }
    return place;
}

void GetNodeLinkPosition(KavMaster& rig, Point3& position, int t, INode* node) {
    position = GetPlaceInRig(rig, t, node).Translation();
}

void GetNodeLinkRotation(KavMaster& rig, Quat& rotation, int t, INode* node) {
    rotation = Quat(GetPlaceInRig(rig, t, node));
}

// ---- Turning.

void KavMaster::SetKavelRotation(const Quat& rotation, int t, INode* node, int setKey) {
    // The check comes before any edit, so a refusal leaves the rig unposed and opens no undo step.
    // Without setKey there is nothing to refuse.
    if (setKey && !MayKeyNode(*this, t, node)) return;
    SetNodeWorldRotation(*this, rotation, t, node, setKey);
}

void SetNodeWorldRotation(KavMaster& rig, const Quat& rotation, int t, INode* node, bool key) {
    int part = 0, link = 0;
    if (!GetNodePartLink(rig, node, part, link)) return;
    // Turning the whole rig goes through the Turn track as a relative rotation, and key has no say
    // there. In figure mode, or while the rig is being created, a body track is turned like any
    // other link.
    const bool turnsRig = modeSwitches.moveAllMode && IsBodyTrackPartId(part) && rig.records.record &&
                          !rig.records.record->figureMode && !rig.life.beingCreated;
    if (!turnsRig) return SetLinkWorldRotation(rig, rotation, t, part, link, {.setKey = key});
    RigEdit step(rig, text::SetKeyUndo);
    Request request;
    request.command = Request::ROTATE;
    // RotatePart wants the turn still missing, so that the present rotation times this one gives
    // the wanted one. About one axis, from 30 to 90 degrees, that is 60.
    request.rotation = Inverse(rig.GetKavelRotation(t, node, 0)) * rotation;
    RotatePart(rig, part::Turn, 0, t, request, false);
}

void SetLinkWorldRotation(KavMaster& rig, const Quat& rotation, int t, int part, int link,
                          const LinkTurn& how) {
    // IsTurned stands last because it may change part.
    if (rig.life.beingCreated || !rig.records.record || !IsTurned(part)) return;
    RigEdit step(rig,
                 text::SetKeyUndo);  // before the rig is posed for the edit: a pose without keys comes back
    PoseRigAt(rig, t);
    const ChangedLinksScope changedLinks;
    if (how.setKey && part == part::Head)
        rig.records.record->headCurrent.headBlend = 0;  // not at its target any more
    // WorldToPosture is read after PoseRigAt, and takes the world rotation into the frame that
    // TurnLink expects.
    SetRotationInRig(rig, part, link, t, rotation * Quat(WorldToPosture(rig)));
    // In figure mode no key is set even if one is asked for, and dependents are told directly.
    // With tells off, that notification is left to the caller.
    if (how.setKey && !rig.records.record->figureMode)
        SetPartKey(rig, t, {.part = part, .link = link, .tells = how.tells});
    else if (how.tells)
        rig.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

void SetLinkWorldRotationAndKey(KavMaster& rig, const Quat& rotation, int t, int part, int link) {
    // No RigEdit is opened here and no dependents are told, so a caller that needs an undo step or
    // a notification provides it. Figure mode is refused, since the purpose is the key.
    if (rig.life.beingCreated || !rig.records.record || rig.records.record->figureMode || !IsTurned(part))
        return;
    PoseRigAt(rig, t);
    const ChangedLinksScope changedLinks;
    SetRotationInRig(rig, part, link, t, rotation * Quat(rig.placement.rigFrameInverse));
    // The mask holds the track of the link itself and those of the links that the turn changed
    // along with it.
    KeyPosture(rig, part, t,
               LinkTrackBit(kavel::GetLinkTrackIndex(*rig.records.record, part, link, true)) |
                   GetAlsoEditedLinkTracks(*rig.records.record, part, link));
}

void SetNodeRotation(KavMaster& rig, const Quat& rotation, int t, INode* node, bool apply) {
    int part = 0, link = 0;
    if (!rig.records.record || !GetNodePartLink(rig, node, part, link) || !IsTurned(part)) return;
    RigEdit step(rig, text::SetKeyUndo);
    PoseRigAt(rig, t);
    const ChangedLinksScope changedLinks;
    // Without apply the rotation is ignored, and the posture at t is keyed as it stands. The
    // rotation is used unconverted, so it must already be in the rig's frame.
    if (apply) SetRotationInRig(rig, part, link, t, rotation);
    if (!rig.records.record->figureMode) {
        SetPartKey(rig, t, {part, link});
        return;
    }
    rig.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    GetCOREInterface()->Redraw(t);
}

// ---- Moving.

void KavMaster::SetKavelPosition(const Point3& position, int t, INode* node, int setKey) {
    if (setKey && !MayKeyNode(*this, t, node)) return;
    SetNodePosition(*this, position, t, node, setKey);
}

void SetNodePosition(KavMaster& rig, const Point3& position, int t, INode* node, bool setKey) {
    int part = 0, link = 0;
    if (rig.life.beingCreated || !rig.records.record || !GetNodePartLink(rig, node, part, link) ||
        !IsMoved(part))
        return;
    RigEdit step(rig, text::SetKeyUndo);
    // Measured once, before the first track moves. Measured again inside the loop, the second
    // track would get what the first had left over.
    Request request = MoveTo(rig, position, t, node, part);
    if (modeSwitches.moveAllMode && IsBodyTrackPartId(part)) setKey = false;  // the keys stay as they are
    for (int track : PositionTracks(part)) {
        PoseRigAt(rig, t);
        // A fresh copy for each track, as SolveMoveRelative can change the request: it negates z
        // for a mirrored extra part.
        Request again = request;
        // The place of a lower link is the joint where the upper link ends, so GetLinkToPlace asks
        // for the link before it: link 2 becomes 1, and the upper link swings. Asked for directly,
        // a lower link would move the end of the limb instead.
        SetLinkValue(rig, again, t, track, GetLinkToPlace(*rig.records.record, part, link), setKey);
    }
}

void SetLinkValue(KavMaster& rig, PartTransformRecord& request, int t, int part, int link, bool setKey) {
    if (rig.life.beingCreated || !rig.records.record || !(IsStandardPartId(part) || IsXtraId(part))) return;
    SkeletonRecord& record = *rig.records.record;
    RigEdit step(rig, text::SetKeyUndo);
    record.evaluatedAtTime = 0;
    const ChangedLinksScope changedLinks;
    MoveLink(rig, part, link, t, request, modeSwitches.moveAllMode);
    ShowEditedPosture(rig);
    // Comes after ShowEditedPosture, so that whoever is told finds the new posture.
    NotifyChangedNodes(rig, part, link, &request, t);
    if (rig.edits.dragActive && !rig.edits.justCloned) rig.edits.editedDuringDrag = 1;
    if (setKey && !record.figureMode)
        SetPartKey(rig, t, {part, link});
    else if (MayKeyEdit(rig, part, t))
        KeyEditedPart(rig, part, t, GetEditedLinkTracks(rig, part, link));
}

void PoseLinkTurned(KavMaster& rig, const Quat& rotation, int t, int part, int link) {
    // There is no check for a record and no posing here: the caller must have a rig with a record,
    // posed at t.
    if (!IsTurned(part)) return;
    const ChangedLinksScope changedLinks;
    TurnLink(rig, part, link, t, rotation);
    ShowEditOf(rig, part);
}

void PoseLinkMoved(KavMaster& rig, const Point3& move, int t, int part, int link) {
    const ChangedLinksScope changedLinks;
    Request request;
    request.InitKind0(Matrix3(), Matrix3(), move);
    // The last argument is false whatever the mode, so an extra track moves its part alone even
    // while the user has moveAllMode on.
    MoveLink(rig, part, link, t, request, false);
    ShowEditOf(rig, part);
}

void SetPartPositionAtTime(KavMaster& rig, const Point3& position, int t, int part, int link) {
    INode* node = rig.GetNode(part, link);
    if (rig.life.beingCreated || !rig.records.record || !IsMoved(part) || !node) return;
    // Like SetLinkWorldRotationAndKey this opens no undo step. It keys through KeyPosture, so on a
    // layer the key holds the difference from the layer below.
    const Request request = MoveTo(rig, position, t, node, part);
    // All links of a limb bring its end there.
    const LinkTrackSet linkTracks =
        IsLimbPartId(part) ? GetLimbKeyMask(*rig.records.record, part)
                           : LinkTrackBit(kavel::GetLinkTrackIndex(*rig.records.record, part, link, false));
    // The rig isn't posed again between the tracks, so the second is solved on the posture that
    // the first has left.
    for (int track : PositionTracks(part)) {
        rig.records.record->evaluatedAtTime = 0;
        Request again = request;
        SolveMoveRelative(rig, track, GetLinkToPlace(*rig.records.record, part, link), t, again);
        ShowEditedPosture(rig);
        if (rig.edits.dragActive) rig.edits.editedDuringDrag = 1;
        KeyPosture(rig, track, t, linkTracks);
    }
}

// In the rig's own frame, like the rotation that SetNodeRotation takes.
void SetLimbOrComPosition(KavMaster& rig, const Point3& position, int t, INode* node) {
    int part = 0, link = 0;
    if (!rig.records.record || !GetNodePartLink(rig, node, part, link)) return;
    SkeletonRecord& record = *rig.records.record;
    PoseRigAt(rig, t);
    const auto show = [&] {
        ShowEditedPosture(rig);
        TellChanged(GetNodeControl(rig, part::Horizontal, 0));
        NotifyAllControllersChanged(rig);
        GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
    };
    // A limb gets a new end target and is shown, but is neither keyed nor recorded for undo here.
    // A link other than the last also sets the target of the limb's end.
    if (IsLimbPartId(part)) {
        const Vec target = {position.x, position.y, position.z};
        SetLimbEndTarget(record, part, target);
        return show();
    }
    if (part != part::Vertical && part != part::Horizontal) return;

    // A place on the ground at the origin, or a height of 0, stays as it is.
    RigEdit step(rig, text::SetKeyUndo);
    // References, not copies: the height step below reads the ground place that the record holds
    // after the first step.
    const Point& com = record.comMatrix.origin;
    const Point& offset = record.comOffset;
    const auto keyUnlessFigure = [&](int track) {
        ShowEditedPosture(rig);
        if (!record.figureMode) SetPartKey(rig, t, {track, 0});
    };
    if (position.x != 0 || position.y != 0) {
        // The engine's y is the height and its z is the negated y of the rig, so with no offset
        // (10, 20) on the ground becomes x = 10, z = -20. The offset is taken off because the
        // position is that of the node, which can lie beside the body's own centre.
        SetComPosition(record, position.x - offset.x, com.y, -position.y - offset.z, t);
        record.horizontalCurrent.balanceFactor = 0;
        keyUnlessFigure(part::Horizontal);
    }
    if (position.z != 0) {
        // The height is kept twice, in the track's current key and in the centre's matrix, and
        // both must agree. With position.z = 100 and offset.y = 4 both get 96.
        record.verticalCurrent.comHeight = position.z - offset.y;
        record.verticalCurrent.dynamicsBlend = 0;
        SetComPosition(record, com.x, record.verticalCurrent.comHeight, com.z, t);
        keyUnlessFigure(part::Vertical);
    }
    // In figure mode keyUnlessFigure sets no key, so the controllers are told and the view is
    // redrawn here, once for both steps.
    if (record.figureMode) show();
}

// ---- Scaling.

void KavMaster::SetKavelScale(int relative, const ScaleValue& scale, int t, INode* node) {
    Point3 factors = scale.s;
    if (!relative) {
        const Point3 size = GetKavelScale(t, node).s;
        // Turns a wanted size into a factor of the present one: from (10, 2, 0) to (20, 1, 5) the
        // factors are (2, 0.5, 1). A size of 0 can't be scaled, and its factor of 1 avoids the
        // division.
        for (int i = 0; i < 3; ++i) factors[i] = size[i] != 0 ? factors[i] / size[i] : 1;
    }
    ScaleNode(*this, factors, t, node);
}

void ScaleNode(KavMaster& rig, const Point3& factors, int t, INode* node) {
    int part = 0, link = 0;
    if (!rig.records.record || !GetNodePartLink(rig, node, part, link) || !IsMoved(part)) return;
    Request request;
    request.InitKind2(Matrix3(), Matrix3(), factors, 0);
    // Both tracks of the centre of mass share the control of Horizontal, so a scale of either goes
    // there. Without that control nothing is scaled.
    if (part == part::Vertical || part == part::Horizontal) {
        if (KavSlaveControl* control = GetTrackControl(rig, part::Horizontal, 0))
            control->SetValue(t, &request, 1, METHOD_RELATIVE);
    } else {
        SetPartValue(rig, part, link, t, request, 1, METHOD_RELATIVE, nullptr);
    }
    // Reset after the value is set, so that marks left by the scaling itself are cleared too.
    rig.edits.editedDuringDrag = 0;
    rig.records.record->evaluatedAtTime = 0;
}

}  // namespace kavel
