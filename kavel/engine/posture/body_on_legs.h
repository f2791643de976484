// The posture for who looks at feet and knees, time after time.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The body and the legs as the whole posture has them, with their matrices. The upper body stays as it was.
void EvaluateBodyOnLegs(SkeletonRecord& record, int time, int mode);

}  // namespace kavel
