// The one road of every edit of a node's transform, whether the user drags the node or a script sets it.
#include "kavel/plugin/transforms/transform_setting.h"
#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/whole_figure.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/extra_track_edits.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/changed_nodes.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/limbs_in_place.h"
#include "kavel/plugin/transforms/link_resizing.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/plugin/transforms/part_moves.h"
#include "kavel/plugin/transforms/part_turns.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

void ReplantForeFeetFingers(KavMaster& rig, int handPart, int t);

using Request = PartTransformRecord;

// A clone is put in its place with its footsteps.
void MoveFootsteps(KavMaster& master, const Request& request) {
    SkeletonRecord& record = *master.records.record;
    // The step comes in scene axes, where z is up, while the footsteps have y up. A step of (1, 2,
    // 3) therefore adds 1 to x and 3 to y, and takes 2 from z.
    const Point3 step = GetMoveInRig(master, request);
    for (int i = 0; i < record.footsteps.count; ++i) {
        Point& place = record.footsteps.positions[i];
        place.x += step.x;
        place.y += step.z;
        place.z -= step.y;
    }
    // Each of these steps builds on the one before: matrices from the places, the motion from the
    // footsteps, then the keys of limbs that follow objects, and last the posture.
    RebuildFootstepMatrices(record.footsteps);
    UpdateFootstepMotion(record);
    UpdateAllIKObjectKeys(master);
    EvaluatePosture(record, GetCOREInterface()->GetTime());
    ShowEditedPosture(master);
    if (Control* centre = GetNodeControl(master, part::Horizontal, 0))
        centre->NotifyDependents(Interval::AllTime(), PART_VALUE, MESSAGE_CHANGED);
}

bool IsTabDown() {
    // The state is a signed short whose top bit is set while the key is down, which makes it
    // negative.
    return GetKeyState(VK_TAB) < 0;
}

// With the Tab key the body moves about the edited part, which itself is put back.
void MoveBodyAboutPart(KavMaster& master, int part, int link, int t, Request& request, bool setKeys) {
    INode *centre = master.GetNode(part::Horizontal, 0), *node = master.GetNode(part, link);
    if (!centre || !node) return;
    const WhereMotionIs motion;
    // Both are read before the body moves: pivot is the place that the part has to come back to.
    // Scale is taken out, since a quaternion can only hold a turn.
    Matrix3 body = centre->WorldMatrix(t), pivot = node->WorldMatrix(t);
    body.NoScale();
    pivot.NoScale();
    if (request.command == Request::ROTATE) {
        const Matrix3 turn(TransformQuat(request.axis, request.rotation));
        const Point3 place = pivot.Translation();
        // Brings the pivot to the origin, turns there and goes back, so the body swings about the
        // part and not about its own centre.
        body = body * TranslationMatrix(-place) * turn * TranslationMatrix(place);
        master.SetKavelRotation(Quat(body), t, centre, setKeys);
        // The place is set after the turn, because turning the body can move it.
        master.SetKavelPosition(body.Translation(), t, centre, setKeys);
        Matrix3 moved = node->WorldMatrix(t);
        moved.NoScale();
        // What is still missing between the part as the body has carried it and the part as it
        // was. The request is rewritten with this turn, so the caller's ordinary solving brings
        // the part back.
        const Quat back = Inverse(Quat(moved)) * Quat(pivot);
        request.rotation = TransformQuat(Inverse(request.axis), back);
        // The request holds its turn in two forms, which have to agree.
        AngAxisFromQ(request.rotation, request.angleAxis.angle, request.angleAxis.axis);
    } else {
        const Point3 step = TransformVector(request.point, request.axis);
        master.SetKavelPosition(body.Translation() + step, t, centre, setKeys);
        // If the body rises by 5 and takes the part along, the request becomes a move of -5. A
        // part that stayed in its place gets a move of zero.
        const Point3 back = pivot.Translation() - node->WorldMatrix(t).Translation();
        request.point = TransformVector(back, Inverse(request.axis));
    }
}

void ScaleNodeLink(KavMaster& master, int part, int link, int t, const Request& request) {
    // A factor of zero or less can't give a link a size, so it counts as 1 and that side stays as
    // it is.
    const auto factor = [](float f) { return f > 0 ? f : 1; };
    ScaleLink(master, part, link, t, factor(request.point.x), factor(request.point.y),
              factor(request.point.z));
    const bool isArmOrToes = IsArmGroupPartId(part) || IsToesPartId(part);
    if (!isArmOrToes && !IsBodyTrackPartId(part)) RefreshHeightSpinner(master);
}

// False when the edit was refused.
bool Solve(KavMaster& master, int part, int link, int t, Request& request, int method) {
    const bool isRelative = method == METHOD_RELATIVE, drag = master.edits.dragActive;
    if (isRelative && request.command != Request::SCALE && !master.edits.multipleKeys) {
        constexpr int MOVED_IN_THIS_DRAG = 2;
        SetLinkState(master, part, link, MOVED_IN_THIS_DRAG);
    }
    // Relative requests add to the present posture, absolute ones replace it. Only a move, or a
    // command that isn't known here, can be refused.
    switch (request.command) {
        case Request::MOVE:
        case Request::SET:
            return isRelative ? SolveMoveRelative(master, part, link, t, request,
                                                  {.drag = drag, .movesRig = MovesAsAWhole(master)})
                              : SolveMoveAbsolute(master, part, link, t, request);
        case Request::ROTATE:
            if (isRelative)
                RotatePart(master, part, link, t, request, drag);
            else
                SetTurnFromRotation(master, part, link, t, request);
            return true;
        case Request::SCALE:
            if (isRelative)
                ScaleNodeLink(master, part, link, t, request);
            else
                SetLinkSize(*master.records.record, part, link, t, request, true, &master);
            return true;
        default: return false;
    }
}

// A hand goes on holding its place also where the turned clavicle takes it out of reach: another link of the
// same drag may bring it back.
void KeyClavicle(KavMaster& master, int part, int t) {
    LimbRecord& arm = *GetLimbRecordOfPart(*master.records.record, part);
    // Noted before the key is made, since the solving for the key may already pull the hand away
    // from here.
    const Point held = arm.current.firstPivot;
    KeyEditedPart(master, part, t, GetEditedLinkTracks(master, part, 0));
    if (!IsHeld(arm)) return;
    // The edit has just been keyed at this time, so there is a key to be found.
    LimbKeyRecord& key = arm.keys.records.Edit(arm.keys.track->FindKeyAtOrBeforeTime(t));
    // If the hand was held at 10 and the key only reached 8, the missing 2 is added to the target
    // and the pivot is set to 10 again. Target and pivot so keep their distance from each other.
    const Vec missed = held - key.firstPivot;
    key.ikTarget += missed;
    key.firstPivot = held;
}

// Chooses which tracks get a key. A clavicle goes its own way because of the hand that hangs from
// it, and the body is split into its three tracks.
void KeyEdit(KavMaster& master, int part, int link, int t) {
    if (IsLimbPartId(part) && GetPartLinkRole(*master.records.record, part, link) == ClavicleLink)
        return KeyClavicle(master, part, t);
    if (!IsBodyTrackPartId(part))
        return KeyEditedPart(master, part, t, GetEditedLinkTracks(master, part, link));
    // The other tracks add nothing on a layer.
    if (master.records.record->layerBelow) return KeyEditedPart(master, part, t, LinkTrackBit(0));
    constexpr struct {
        int part, track;
    } TRACKS[] = {{part::Horizontal, COMHorizontal}, {part::Vertical, COMVertical}, {part::Turn, COMTurn}};
    for (const auto& [track, bit] : TRACKS) {
        // A drag keys just the chosen tracks, unless the whole body is to be keyed: with only the
        // vertical one chosen, the other two get nothing. Outside a drag all three are keyed.
        if (!master.edits.dragActive || keyToolOptions.keyWholeBody || comTrackSelection.trackMask & bit)
            KeyEditedPart(master, track, t, LinkTrackBit(0));
    }
}

// Fingers of a hand that serves as a foot stay as they were on the ground when the drag began.
void ReplantFingers(KavMaster& master, int t) {
    const PendingEdits& edits = master.edits;
    if (!master.records.record->foreFeet || master.records.record->figureMode || !edits.dragActive) return;
    if (edits.handRotated[0]) ReplantForeFeetFingers(master, part::RightFingers, t);
    if (edits.handRotated[1]) ReplantForeFeetFingers(master, part::LeftFingers, t);
}

void SetNodeWorldTransform(KavMaster& rig, int part, int link, int t, const Matrix3& world) {
    INode* node = rig.GetNode(part, link);
    if (!node || !rig.records.record) return;
    constexpr float SAME = 1e-4f;
    const bool setKey = MayKeyEdit(rig, part, t);
    // A node that is already there needs no edit, but only when no key is wanted. Otherwise an
    // unchanged place still has to go through, or its key would be missing.
    if (!setKey && node->WorldMatrix(t).Equals(world, SAME)) return;
    AffineParts parts;
    // Only the place and the turn are used below. Scale in the given matrix is ignored.
    decomp_affine(world, &parts);
    // The body's balance moves it as it turns, and a hand turns with the arm that reaches for its place.
    const bool turnsFirst = IsBodyTrackPartId(part);
    if (turnsFirst) SetNodeWorldRotation(rig, parts.q, t, node, setKey);
    SetNodePosition(rig, parts.t, t, node, setKey);
    if (!turnsFirst) SetNodeWorldRotation(rig, parts.q, t, node, setKey);
    rig.records.record->evaluatedAtTime = 1;
}

void ReplantForeFeetFingers(KavMaster& rig, int handPart, int t) {
    const int links = GetPartLinkCount(rig, handPart), hand = handPart == part::LeftFingers ? 0 : 1;
    // The saved matrices have room for kMaxDigits per hand, so further digits are left out.
    const int digits = std::min(GetPartDigitCount(rig, handPart), kMaxDigits);
    for (int digit = 0; digit < digits; ++digit) {
        Matrix3 finger;
        // Links are counted through all digits, so a digit begins at its number times the links of
        // each: with 3 links, digit 2 begins at link 6.
        GetLinkTransform(*rig.records.record, handPart, digit * links, finger);
        Matrix3& saved = rig.edits.foreFootSaved[hand][digit];
        // The finger takes its place from the present hand and its turn from the saved matrix.
        // That way it moves with the hand but doesn't tilt with it.
        saved.SetTranslation(finger.Translation());
        // Saved matrices are relative to the rig, and its frame brings them into the scene.
        SetNodeWorldTransform(rig, handPart, digit * links, t, saved * rig.placement.rigFrame);
    }
}

}  // namespace

// An edit first passes those that may take it over or refuse it: the footsteps of a clone, extra
// tracks and scripted flow. What remains is saved for undo, solved, shown and at last keyed. The
// request may be rewritten on the way, so callers can't count on finding it as they gave it.
void SetPartValue(KavMaster& rig, int part, int link, int t, PartTransformRecord& request, int commit,
                  int method, Control* controller) {
    if (!rig.records.record || rig.IsBaseWithLayersAndSwitches()) return;
    if (!IsStandardPartId(part) && !IsXtraId(part)) return;
    SkeletonRecord& record = *rig.records.record;
    // The edit starts from the posture of its own time, so the rig has to be posed there before
    // anything is read from it.
    PoseRigAt(rig, t);
    const ChangedLinksScope changedLinks;
    // A turn isn't among these: it goes the ordinary way also for a clone.
    if (rig.edits.justCloned && IsBodyTrackPartId(part) && part != part::Turn && record.footsteps.count > 0 &&
        !record.figureMode && !IsDrivenByMotionFlow(rig)) {
        if (part == part::Vertical) return;  // the footsteps take the body along, also upwards
        SaveUndo(rig, 0);
        return MoveFootsteps(rig, request);
    }

    if (!controller) controller = GetPartController(rig, part, link);
    const bool shapesFigure = record.figureMode || record.talentFigMode;
    // While the figure is being shaped, scaling means the size of the link itself and passes by
    // the extra scale tracks.
    if (!shapesFigure && request.command == Request::SCALE &&
        EditExtraScale(rig, part, link, t, request, commit, method, controller))
        return;
    if (EditExtraTrack(rig, part, link, t, request, commit, method, controller)) return;
    if (request.command != Request::SCALE && IsScriptedEditRefused(rig, part, t)) return;

    EditScope edit;
    if (IsDrivenByMotionFlow(rig) && request.command != Request::SCALE &&
        rig.sources.moflow->GetActiveScript())
        rig.sources.moflow->PutUndo(false, true);
    // Must stay ahead of the changes to the record below, which undo has to bring back.
    SaveUndo(rig, 0);
    // What the keys pose is posed by them again once the whole rig moved: those of held limbs have been
    // solved anew.
    const bool isPosedAnew = MovesAsAWhole(rig) && !record.figureMode && !ShowsEditedPose(rig);
    record.evaluatedAtTime = 0;
    if (shapesFigure) {
        // While the figure is shaped, the body and both legs count as in the air, whatever the
        // footsteps say of this time.
        record.horizontalCurrent.supportState = InAir;
        for (LimbRecord& leg : record.legs) leg.current.footstepPhase = InAir;
    }
    if (part == part::Head) record.headCurrent.headBlend = 0;

    const bool isTurnOrMove = request.command == Request::MOVE || request.command == Request::ROTATE;
    // The body has moved when this returns, and the request now holds the way back for the part,
    // which Solve carries out below.
    if (isTurnOrMove && method == METHOD_RELATIVE && !IsBodyTrackPartId(part) && IsTabDown())
        MoveBodyAboutPart(rig, part, link, t, request, commit && Animating());

    // A whole matrix is handed on as a turn and a place. If the part has no node outside figure
    // mode, the request goes on to Solve, which treats it like a move.
    if (request.command == Request::SET && (record.figureMode || rig.GetNode(part, link))) {
        if (!record.figureMode) SetNodeWorldTransform(rig, part, link, t, request.axis);
        return ReplantFingers(rig, t);
    }
    // Neither dragged nor applied to several keys at once.
    const bool isTyped = !rig.edits.dragActive && !rig.edits.multipleKeys;
    if (isTyped && request.command == Request::MOVE) {
        link = GetLinkToPlace(record, part, link);
        if (method == METHOD_RELATIVE && IsBodyTrackPartId(part) && IsInPlaceMode(rig)) {
            const Point3 way = GetMoveOffSpot(rig, part, TransformVector(request.point, request.axis));
            // GetMoveOffSpot works on the move in scene axes, while Solve will apply the request's
            // axes once more. So the result is turned back into them.
            request.point = TransformVector(way, Inverse(request.axis));
        }
    }
    // Made before the solving and put back right after it, before the posture is shown or anybody
    // is told of it.
    PosedLimbs posedLimbs(rig, part, t);
    const bool solved = Solve(rig, part, link, t, request, method);
    if (solved) {
        posedLimbs.PutBack();
        // Forgetting the pose leaves it to the keys at the next request. In the other case the
        // edited posture is what has to be seen, as no key may hold it yet.
        isPosedAnew ? ForgetPose(rig) : ShowEditedPosture(rig);
        NotifyChangedNodes(rig, part, link, &request, t);
    }
    if (rig.edits.dragActive && !rig.edits.justCloned) rig.edits.editedDuringDrag = 1;
    // Keys are taken from the solved posture, so this comes after it, and a refused edit leaves
    // none.
    if (solved && MayKeyEdit(rig, part, t)) KeyEdit(rig, part, link, t);
    // The hand may have turned by now, so its fingers are set on the ground last.
    ReplantFingers(rig, t);
}

}  // namespace kavel
