#include "kavel/plugin/transforms/present_pose.h"

#include <utility>

#include "kavel/engine/structure/layers.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/core/core_interface.h"

namespace kavel {

PresentPose::PresentPose(const KavMaster& master)
    : time(master.evaluation.evalTime),
      record(master.records.record),
      layers(*record),
      sizes(*master.evaluation.postMatrices) {}

bool ReturnToPresentPose(KavMaster& master, int t) {
    EvaluationState& evaluation = master.evaluation;
    const int now = GetCOREInterface()->GetTime();
    if (t != now) {
        if (evaluation.evalValid && evaluation.evalTime == now)
            evaluation.presentPose = std::make_shared<PresentPose>(master);
        return false;
    }
    const std::shared_ptr<const PresentPose> pose = std::exchange(evaluation.presentPose, nullptr);
    if (!pose || pose->time != now || pose->record != master.records.record) return false;
    master.records.record = &CopyAllLayers(*master.records.record, *pose->layers.current);
    *evaluation.postMatrices = pose->sizes;
    evaluation.evalTime = now;
    return true;
}

}  // namespace kavel
