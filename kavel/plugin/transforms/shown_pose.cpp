#include "kavel/plugin/transforms/shown_pose.h"

#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"

namespace kavel {

ShownPose::ShownPose(KavMaster& master) : master(master), time(GetCOREInterface()->GetTime()) {
    const SkeletonRecord* record = master.records.record;
    if (!record || record->figureMode || !record->evaluatedAtTime || !master.evaluation.evalValid) return;
    time = master.evaluation.evalTime;
    edited = std::make_unique<SkeletonRecord>(true, record->scaledDisplay != 0);
    CopyStructureAndPosture(*edited, *record, true);
}

ShownPose::~ShownPose() {
    const EvaluationState& now = master.evaluation;
    const SkeletonRecord* record = master.records.record;
    if (!record || record->figureMode) return;
    // Undo tells of a change while the nodes above the rig still are where they were: no pose without need.
    if (now.evalTime == time && (!edited || (now.evalValid && record->evaluatedAtTime))) return;
    PoseRigAt(master, time);
    if (!edited) return;
    CopyStructureAndPosture(*master.records.record, *edited, true);
    master.evaluation.evalValid = 1;
}

void ShownPose::PoseByKeys() {
    if (edited) master.records.record->evaluatedAtTime = 0;
    master.evaluation.evalValid = 0;
}

}  // namespace kavel
