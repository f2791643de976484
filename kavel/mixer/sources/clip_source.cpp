#include "kavel/mixer/sources/clip_source.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"

namespace kavel {

bool RsvrClip::GetTimeRange(ClipSpan& range) const {
    if (!motion) return false;
    range = {GetMotionStartTime(*motion), GetMotionEndTime(*motion)};
    return true;
}

bool RsvrClip::FitsFigure(const SkeletonRecord& figure) const {
    constexpr float kTolerance = 0.001f;
    return motion && IsSameFigure(*motion, figure, kTolerance);
}

}  // namespace kavel
