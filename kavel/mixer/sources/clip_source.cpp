#include "kavel/mixer/sources/clip_source.h"

#include <cmath>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

bool RsvrClip::GetTimeRange(ClipSpan& range) const {
    if (!motion) return false;
    range = {GetMotionStartTime(*motion), GetMotionEndTime(*motion)};
    return true;
}

bool RsvrClip::FitsFigure(const SkeletonRecord& figure) const {
    constexpr float kTolerance = 0.001f;
    if (!motion) return false;
    for (int i = 0; i < 2; ++i) {
        const LimbRecord &own = motion->legs[i], &other = figure.legs[i];
        if (own.hasExtraLink != other.hasExtraLink) return false;
        for (int link = 0; link < 3; ++link)
            if (std::abs(own.linkLength[link] - other.linkLength[link]) > kTolerance) return false;
    }
    return true;
}

}  // namespace kavel
