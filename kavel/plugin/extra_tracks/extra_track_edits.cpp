/*
 * Sends moves, turns and sizes of a node to the active entry of its extra track lists instead of
 * the rig's own keys. EditExtraTrack takes moves and rotations, EditExtraScale takes sizes, and
 * both find the lists through the node's controller. Moves pass through GetExtraMove, which
 * changes them from the scene's axes to those the track is kept in. Relative rotations are
 * measured against the node as it is without its track.
 */
#include "kavel/plugin/extra_tracks/extra_track_edits.h"
#include "kavel/plugin/controllers/part_controls.h"

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/host_axes.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/changed_nodes.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

using Request = PartTransformRecord;

// The class is compared before the cast, so null and controllers of other classes give null.
KavelSubAnims* GetExtraTracks(Control* controller) {
    const bool isSlave = controller && controller->ClassID() == SLAVE_CONTROL_CLASS_ID;
    return isSlave ? static_cast<KavSlaveControl*>(controller)->subAnims : nullptr;
}

IListControl* AsList(Control* track) {
    return track ? static_cast<IListControl*>(track->GetInterface(IListControl::INTERFACE_ID)) : nullptr;
}

// What an extra track is edited through; null while it has no entries.
Control* ActiveEntry(Control* track) {
    // The active index is only used when the list has entries.
    IListControl* list = AsList(track);
    return list && list->Count() > 0 ? static_cast<Control*>(track->SubAnim(list->Active())) : nullptr;
}

// The offset of a part's base is kept as the part's parent sees it.
Point3 GetBaseOffsetFor(const SkeletonRecord& record, int part, const Point3& move) {
    // With a fourth component of 0 this is a direction: the inverses below turn it but don't shift
    // it.
    Point offset = {move.x, move.y, move.z, 0};
    PointToEngineAxes(offset);
    Matrix inverse;
    if (part == part::LeftArm || part == part::RightArm) {
        inverse = InverseRigid(record.spine.endWorld);
        offset = inverse * offset;
        // The left arm's offset is kept with the opposite sign, the right arm's as it is.
        if (part == part::LeftArm) offset *= -1;
    } else {
        // The part must have a chain or a limb record here; GetExtraMove checks that before it
        // calls.
        const ChainRecord* chain = GetChainRecord(record, part);
        const LimbRecord* leg = GetLimbRecordOfPart(record, part);
        inverse = InverseRigid(chain ? chain->baseWorld : leg->baseWorld);
        offset = inverse * offset;
        offset = (chain ? chain->baseOffset : leg->baseInBody) * offset;
    }
    return {offset.x, offset.y, offset.z};
}

void MoveExtraTrackEntry(KavMaster& rig, int part, int link, int t, PartTransformRecord& request, int commit,
                         int method, Control* entry) {
    // An absolute place goes to the entry as given, without the request's axis or GetExtraMove.
    if (method == METHOD_ABSOLUTE) {
        Point3 place = request.point;
        entry->SetValue(t, &place, commit, method);
        return;
    }
    Point3 move = TransformVector(request.point, request.axis);
    // The centre of mass is moved through both of its tracks, which share this one.
    if (part == part::Horizontal) move.z = 0;
    // Masked while the move is still in the scene's axes. With an unturned axis, a move of (3, 4,
    // 5) gives (3, 4, 0) for Horizontal and (0, 0, 5) for Vertical, which together make the whole
    // move.
    if (part == part::Vertical) move.x = move.y = 0;
    move = GetExtraMove(rig, part, link, move);
    entry->SetValue(t, &move, commit, method);
}

}  // namespace

// The first link of a limb or chain takes its move as an offset of its base. For the others the
// move stays as it is, except in place mode, where it goes through the rig's frame and placement.
Point3 GetExtraMove(const KavMaster& master, int part, int link, const Point3& move) {
    const SkeletonRecord& record = *master.records.record;
    const bool hasBase = IsLimbPartId(part) || (IsChainPartId(part) && GetChainRecord(record, part));
    const Point3 inRig = TransformVector(move, master.placement.rigFrameInverse);
    if (link == 0 && hasBase) return GetBaseOffsetFor(record, part, inRig);
    return IsInPlaceMode(master) ? TransformVector(inRig, GetPlacement(record)) : move;
}

// False means that there is no scale list at all. An empty list still gives true, so the caller
// can take the edit as dealt with.
bool EditExtraScale(KavMaster& master, int part, int link, int t, const PartTransformRecord& request,
                    int commit, int method, Control* controller) {
    const KavelSubAnims* tracks = GetExtraTracks(controller);
    if (!tracks || !AsList(tracks->scaleTrack)) return false;
    Control* entry = ActiveEntry(tracks->scaleTrack);
    if (!entry) return true;  // there is nothing to scale
    SaveUndo(master, 0);      // the sizes of links without keys move their posture
    ScaleValue scale(request.point);
    entry->SetValue(t, &scale, commit, method);
    // The old pose is dropped first, so that the rig is posed with the new size before the nodes
    // are notified.
    ForgetPose(master);
    PoseRigAt(master, t);
    NotifyChangedNodes(master, part, link, &request, t);
    return true;
}

// Returns 1 when an entry took the edit and 0 when nothing was changed, as with the option off, an
// empty list or another command.
int EditExtraTrack(KavMaster& rig, int part, int link, int t, PartTransformRecord& request, int commit,
                   int method, Control* controller) {
    if (subAnimOptions.manipSubAnims != 1) return 0;
    if (request.command == Request::MOVE) {
        // Both parts of the centre of mass are kept in the position track of Horizontal.
        if (part == part::Vertical) controller = GetPartController(rig, part::Horizontal, 0);
        const KavelSubAnims* tracks = GetExtraTracks(controller);
        Control* entry = tracks ? ActiveEntry(tracks->positionTrack) : nullptr;
        if (entry) MoveExtraTrackEntry(rig, part, link, t, request, commit, method, entry);
        return entry != nullptr;
    }
    KavelSubAnims* tracks = request.command == Request::ROTATE ? GetExtraTracks(controller) : nullptr;
    Control* entry = tracks ? ActiveEntry(tracks->rotationTrack) : nullptr;
    INode* node = rig.GetNode(part, link);
    if (!entry || !node) return 0;
    Quat rotation = request.rotation;
    if (method == METHOD_RELATIVE) {
        // The goal is read while the track still counts: the rotation shown now, with the
        // requested turn added.
        const Quat goal = rig.GetKavelRotation(t, node, 0) * TransformQuat(request.axis, request.rotation);
        const SuspendedHold noUndo;
        const SolvingWaits untilItIsBack;
        tracks->SetRotSubAnimParam(false);  // the node as it is without the track
        // Called for its effect, not its result: the node is evaluated with the track off before
        // the remaining rotation is measured.
        node->WorldMatrix(t);
        rotation = GetExtraRotation(*static_cast<KavSlaveControl*>(controller), *node, goal, t);
        tracks->SetRotSubAnimParam(true);
    }
    // Absolute even for a relative request, because the rotation worked out above already replaces
    // the entry's whole value.
    entry->SetValue(t, &rotation, commit, METHOD_ABSOLUTE);
    return 1;
}

}  // namespace kavel
