// The posture for who looks at feet and knees, time after time.
#pragma once

#include "kavel/engine/posture/limbs/limb_evaluation.h"

namespace kavel {

struct SkeletonRecord;

// The body and the legs as the whole posture has them, with their matrices. The upper body stays as it was.
void EvaluateBodyOnLegs(SkeletonRecord& record, int time, FootHold hold = FootHold::OnPivots);

}  // namespace kavel
