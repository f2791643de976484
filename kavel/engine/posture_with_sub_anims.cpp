/*
 * Evaluates the sub-animations, then the posture, and applies the former to it only when there is
 * extra track contribution.
 */
#include "kavel/engine/posture_evaluation.h"
#include "kavel/plugin/master.h"

namespace kavel {

void EvaluatePostureWithSubAnims(SkeletonRecord& record, KavMaster& master, int time, int mode) {
    master.EvaluateSubAnims(time);
    EvaluatePosture(record, time, mode);
    if (master.evaluation.extraTrackContribution) master.ApplySubAnimsToPosture(time, nullptr);
}

}  // namespace kavel
