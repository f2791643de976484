#include "kavel/plugin/transforms/present_pose.h"

#include <utility>

#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/core/core_interface.h"

namespace kavel {

PresentPose::PresentPose(const KavMaster& master)
    : time(master.evaluation.evalTime), layers(*master.records.record) {}

bool ReturnToPresentPose(KavMaster& master, int t) {
    EvaluationState& evaluation = master.evaluation;
    const int now = GetCOREInterface()->GetTime();
    if (t != now) {
        if (evaluation.isEdited && evaluation.evalValid && evaluation.evalTime == now)
            evaluation.presentPose = std::make_shared<PresentPose>(master);
        return false;
    }
    const std::shared_ptr<const PresentPose> pose = std::exchange(evaluation.presentPose, nullptr);
    if (!pose || pose->time != now) return false;
    SkeletonRecord* layer = &GetBaseLayer(*master.records.record);
    for (const SkeletonRecord* edited = pose->layers.base.get(); edited && layer; edited = edited->layerAbove) {
        CopyPostureOfSameFigure(*layer, *edited, true);
        layer = layer->layerAbove;
    }
    evaluation.evalTime = now;
    evaluation.isEdited = 1;
    return true;
}

}  // namespace kavel
