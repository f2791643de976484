/*
 * Lets somebody pose a rig at other times, or by its keys alone, and then shows again what it
 * showed before. ShownPose notes the time and any edited pose when it is made, and its destructor
 * poses the rig there and puts the edited pose back. MotionByKeys does so for the sampled rig and
 * for others in the scene whose pose has no keys. In figure mode nothing is noted or put back.
 */
#include "kavel/plugin/transforms/shown_pose.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/present_pose.h"

namespace kavel {

void ForgetPose(KavMaster& rig) {
    rig.evaluation.evalValid = 0;
    rig.evaluation.postMatrices->plainAt.reset();
}

void ForgetPoseOfKeys(KavMaster& rig) {
    if (!ShowsEditedPose(rig)) ForgetPose(rig);
}

ShownPose::ShownPose(KavMaster& master) : master(master), time(GetCOREInterface()->GetTime()) {
    const SkeletonRecord* record = master.records.record;
    const EvaluationState& evaluation = master.evaluation;
    if (!record || record->figureMode) return;
    const std::shared_ptr<const PresentPose>& kept = evaluation.presentPose;
    const bool isElsewhere = kept && kept->time != evaluation.evalTime,
               canBeShown = kept && kept->CanBeShown();
    if (ShowsEditedPose(master))
        edited = std::make_shared<PresentPose>(master);
    else if (isElsewhere && canBeShown && kept->time == time)
        edited = kept;
    // A kept pose that isn't the one on show is remembered apart, because PoseByKeys drops it from
    // the rig.
    if (kept && kept != edited && (isElsewhere || !canBeShown)) presentPose = kept;
    if (edited) time = edited->time;
}

ShownPose::~ShownPose() {
    const SkeletonRecord* record = master.records.record;
    if (!record || record->figureMode) return;
    // Undo tells of a change while the nodes above the rig still are where they were: no pose without need.
    const bool isKept = !presentPose || master.evaluation.presentPose == presentPose;
    // Nothing to do if the rig still shows the same time and has lost neither pose.
    if (master.evaluation.evalTime == time && isKept && (!edited || ShowsEditedPose(master))) return;
    PoseRigAt(master, time);
    if (edited) edited->Show(master);
    if (presentPose) master.evaluation.presentPose = presentPose;
}

void ShownPose::PoseByKeys() {
    if (edited) master.records.record->evaluatedAtTime = 0;
    // Without this the rig could return to its edited pose at the present time.
    master.evaluation.presentPose = nullptr;
    ForgetPose(master);
}

MotionByKeys::MotionByKeys(KavMaster& sampled) : sampled(sampled), shown(sampled) {
    for (KavMaster* rig : CollectSceneRigs()) {
        const bool hasPoseWithoutKeys =
            rig->records.record && (rig->evaluation.presentPose || ShowsEditedPose(*rig));
        // The sampled rig has its own ShownPose in the member shown.
        if (rig == &sampled || !hasPoseWithoutKeys) continue;
        others.push_back(std::make_unique<ShownPose>(*rig));
        others.back()->PoseByKeys();
    }
    if (!others.empty()) PlayClipsAnew(sampled);  // where none plays it may hold on to them
    shown.PoseByKeys();
}

// The others are shown again before the one that follows them.
MotionByKeys::~MotionByKeys() {
    if (others.empty()) return;
    // The sampled rig comes last by itself, as members are destroyed after this body.
    others.clear();
    PlayClipsAnew(sampled);
}

}  // namespace kavel
