/*
 * Lets a rig be evaluated at another time and then get back the edited pose it showed, which
 * evaluating from keys would lose. ReturnToPresentPose saves the pose when another time is asked
 * for and puts it back when the shown time is asked for again. ShownState does the same for the
 * evaluation's flags and sizes, without the posture. The shown time is the host's unless an
 * OtherEditTime is alive, and that override is shared by all rigs.
 */
#include "kavel/plugin/transforms/present_pose.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "platform/host/core/core_interface.h"

namespace kavel {
namespace {

std::optional<int> shownTime;  // where it isn't the host's

}  // namespace

int GetShownTime() {
    return shownTime.value_or(GetCOREInterface()->GetTime());
}

// The outermost override wins: inside one for time 100, another for 200 still leaves 100. Each
// restores what it found, so they have to end in reverse order.
OtherEditTime::OtherEditTime(int time) : former(std::exchange(shownTime, shownTime.value_or(time))) {}

OtherEditTime::~OtherEditTime() {
    shownTime = former;
}

ExtraSizes::ExtraSizes(const KavMaster& master) {
    // No copy is made when nothing is scaled; the null pointer then tells PutBack to clear the
    // flag.
    if (master.evaluation.subAnimsScaled)
        scales = std::make_shared<const PostMatManager>(*master.evaluation.postMatrices);
}

void ExtraSizes::PutBack(KavMaster& master) const {
    master.evaluation.subAnimsScaled = scales != nullptr;
    if (scales) master.evaluation.postMatrices->TakeExtraScales(*scales);
}

PresentPose::PresentPose(KavMaster& master)
    : time(master.evaluation.evalTime),
      withExtraTracks(subAnimOptions.enableSubAnims),
      hasExtraTracks(HasExtraTracks(master)),
      layers(*master.records.record),
      sizes(master) {}

bool PresentPose::CanBeShown() const {
    return !hasExtraTracks || withExtraTracks == subAnimOptions.enableSubAnims;
}

void PresentPose::Show(KavMaster& master) const {
    SkeletonRecord& record = *master.records.record;
    // What carries the rig was elsewhere at the time that it was asked for.
    const Matrix3 place = GetPlacement(record);
    // Posing the layers brings back the old placement as well, so the current one was read before
    // and is applied after.
    layers.PoseLayersOf(record);
    PlaceRecord(record, place);
    sizes.PutBack(master);
    master.evaluation.evalTime = time;
    master.evaluation.isEdited = master.evaluation.evalValid = 1;
}

ShownState::ShownState(const KavMaster& master)
    : time(master.evaluation.evalTime),
      isValid(master.evaluation.evalValid),
      isEdited(master.evaluation.isEdited),
      limbMoved(std::to_array(master.ik.limbMoved)),
      sizes(master),
      presentPose(master.evaluation.presentPose) {}

void ShownState::PutBack(KavMaster& master) const {
    master.evaluation.evalTime = time;
    master.evaluation.evalValid = isValid;
    master.evaluation.isEdited = isEdited;
    std::ranges::copy(limbMoved, master.ik.limbMoved);
    sizes.PutBack(master);
    master.evaluation.presentPose = presentPose;
}

bool ShowsEditedPose(const KavMaster& master) {
    const EvaluationState& evaluation = master.evaluation;
    return evaluation.evalValid && (evaluation.isEdited || master.records.record->evaluatedAtTime);
}

bool ReturnToPresentPose(KavMaster& master, int t) {
    EvaluationState& evaluation = master.evaluation;
    const int now = GetShownTime();
    if (t != now) {
        // Only an edited pose of the shown time is saved. Going on from 160 to 170 while 100 is
        // shown therefore doesn't replace the pose saved for 100.
        if (evaluation.evalTime != now || !ShowsEditedPose(master)) return false;
        evaluation.presentPose = std::make_shared<PresentPose>(master);
        return false;
    }
    // This copy of the pointer keeps the pose alive after the reset below, since its time is read
    // once more.
    const std::shared_ptr<const PresentPose> pose = evaluation.presentPose;
    if (pose && pose->time != now) evaluation.presentPose.reset();
    if (!pose || pose->time != now || !pose->CanBeShown()) return false;
    pose->Show(master);
    evaluation.presentPose.reset();
    return true;
}

}  // namespace kavel
