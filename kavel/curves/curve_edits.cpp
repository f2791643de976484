/*
 * Turns a value edited on a curve into a key of the rig, and then tells those who show the track.
 * Both writers ask MayKey first and do nothing where it refuses. Rotations and angles go to their
 * keys directly, while a place goes through a key writer or, for a track without position curves,
 * through a request on the part's link.
 */
#include "kavel/curves/curve_edits.h"

#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/plugin/transforms/part_moves.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/key_writers.h"
#include "platform/host/controllers/part_transform_record.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// A track without a master is refused here, so the callers may dereference master afterwards.
bool MayKey(KavSlaveControl& track, int t) {
    return track.master && MayKeyPart(*track.master, track.part, t, false);
}

}  // namespace

void SetRotationKeyIfAllowed(int t, KavSlaveControl& track, const Quat& rotation) {
    if (MayKey(track, t)) SetRotationKeyAtTime(t, rotation, track);
}

void WriteCurveOffset(int t, KavSlaveControl& track, const Point3& offset) {
    INode* node = track.GetNode();
    if (!node || !MayKey(track, t)) return;
    if (curveDisplay.curveKind == CURVES_ROTATION) return SetValueKeyAtTime(t, offset, track, true, true);
    // Derived kinds, such as speed, are not written back: only angles and places reach a key.
    if (curveDisplay.curveKind != CURVES_POSITION) return;
    if (track.HasPositionCurves()) {
        KeyWriter writer(track);
        writer.AddKeys({t});
        return writer.WritePosition(t, offset, true);
    }
    const WhereMotionIs motion;
    PoseRigAt(*track.master, t);
    PartTransformRecord request;
    request.InitKind0(node->ParentMatrix(t), Matrix3(), offset);
    SetLinkValue(*track.master, request, t, track.part,
                 GetLinkToPlace(*track.master->records.record, track.part, track.link));
}

// The track must have a master.
void MarkCurveTrackChanged(KavSlaveControl& track) {
    KavMaster& master = *track.master;
    track.valuesEdited = master.edits.linksSynced = 1;
    ForgetPose(master);
    TellChanged(&track);
}

}  // namespace kavel
