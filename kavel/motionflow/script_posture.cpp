// Poses a rig from its active script. The path through the scene was worked out before: here it is looked up.
#include <cmath>

#include "kavel/engine/clips/held_feet.h"
#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/key_marks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/motionflow/crowd_choice.h"
#include "kavel/motionflow/edited_clips.h"
#include "kavel/motionflow/fingerprint.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/script_path.h"
#include "kavel/motionflow/script_timeline.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/record_placement.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// The clip that is left. One that goes over into itself is posed twice, so that the first posture is set
// aside.
SkeletonRecord& PoseOutgoingClip(const ScriptMoment& at) {
    SkeletonRecord& clip = PoseWholeMotion(*at.from->motion, at.fromTime);
    if (at.from != at.to || !at.transition) return clip;
    SkeletonRecord& copy = GetWorkRecord(WorkRecord::ClipPosture);
    CopyStructureAndPosture(copy, clip, true);
    CopyPostureKeys(copy, clip);
    copy.balanceFactor = clip.balanceFactor;
    copy.balanceVector = clip.balanceVector;
    return copy;
}

// Of a clip that lies so much higher than the one that is left.
Stance MeasureRaisedStance(SkeletonRecord& clip, float rise) {
    const Stance own = MeasureStance(clip);
    return {own.body + rise, {own.feet[0] + rise, own.feet[1] + rise}, own.lowest + rise};
}

bool HasBodyOf(const SkeletonRecord& figure, const SkeletonRecord& rig) {
    Fingerprint wanted, own;
    AddBodyAndLegs(wanted, figure);
    AddBodyAndLegs(own, rig);
    return own.Value() == wanted.Value();
}

}  // namespace

void PoseAlongPath(const MoFlow& flow, const ScriptMoment& at, SkeletonRecord& record, bool bake) {
    const Script& script = *flow.activeScript;
    SkeletonRecord& from = PoseOutgoingClip(at);
    SkeletonRecord& to = at.transition ? PoseWholeMotion(*at.to->motion, at.toTime) : from;
    const float weight = GetTransitionWeight(at);
    const int time = at.sceneTime - script.startFrame;
    record.extraTrackEffects.clear();  // of the posture before
    // The body first: the other parts hang from it.
    const auto blend = [&](int part) { BlendPartPosture(part, from, to, weight, record); };
    SetPartFromFlowPath(part::Horizontal, time, record);
    SetPartFromFlowPath(part::Turn, time, record);
    const float ground = record.horizontalCurrent.position.y;  // that a crowd walks on
    blend(part::Vertical);
    for (int part = -1; NextPartId(record, part);)
        if (part != part::Horizontal && part != part::Turn && part != part::Vertical) blend(part);
    record.comMatrix.origin.y += script.startPos.z + ground;
    record.horizontalCurrent.position.y = record.comMatrix.origin.y;
    const GlobalMoFlow* const shared = flow.sharedFlow;
    // So much higher the next clip lies, by the stairs that were climbed.
    const float rise =
        at.transition ? script.items[at.nextItem].startPos.y - script.items[at.item].startPos.y : 0;
    const bool hasOtherFigure = shared && !HasBodyOf(*shared->figure, record);
    if (bake) MarkBakeKeys(*at.from->motion, at.fromTime, *at.to->motion, at.toTime, from, record);
    ApplyBalanceOffset(weight, from, to, record);
    if (hasOtherFigure) {
        const Stance left = MeasureStance(from, true),
                     entered = at.transition ? MeasureStance(to, true) : left;
        StandAsHigh(
            {std::lerp(left.body, entered.body, weight), {}, std::lerp(left.lowest, entered.lowest, weight)},
            record);
    } else if (at.transition) {
        KeepFeetOverGround(weight, MeasureStance(from), MeasureRaisedStance(to, rise), record);
    }
    for (int leg : {part::LeftLeg, part::RightLeg})
        if (script.heldFeet) script.heldFeet->Hold(leg, time, record);
}

float GetTransitionWeight(const ScriptMoment& at) {
    if (!at.transition) return 1;
    const int frame = GetTicksPerFrame();
    const double x = at.transition->length > frame ? double(at.elapsed) / (at.transition->length - frame) : 1;
    return ComputeEaseInOutWeight(x, at.transition->easeFrom, at.transition->easeTo);
}

void MoFlow::EvaluateScriptAtTime(SkeletonRecord& record, int t, bool bake) {
    if (master && &record == GetOwnRecord(*master)) UpdatePath();
    ScriptMoment at;
    if (activeScript) at = FindScriptMoment(*activeScript, t);
    if (at.item < 0) {
        if (master && &record == master->records.record) PoseOwnStart(*master);
        return;
    }
    const KeptClipPoses poses(Clips());
    const bool isCrowd = record.crowdFlow && !bake && master && &record == master->records.record;
    if (isCrowd && UpdateCrowdScript(*this, at, t)) at = FindScriptMoment(*activeScript, t);
    if (!isCrowd || !record.retrace) {
        PoseAlongPath(*this, at, record, bake);
        // Parts that a clip lacks stand as they do where none plays.
        const auto isMissing = [&at](int part) {
            return !PartExists(*at.from->motion, part) || !PartExists(*at.to->motion, part);
        };
        if (ownStart) TakePosture(*ownStart, isMissing, record);
    }
    at.from->currentTime = at.fromTime;
    at.to->currentTime = at.toTime;
}

}  // namespace kavel
