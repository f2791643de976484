// A gait's keys are made from its footsteps. Where these change the gait, or come to lie far apart, its keys
// are never mended but made anew; what the animator keyed keeps its place in the gait.
#pragma once

#include <map>
#include <optional>

#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// Around these footsteps. False, and nothing happens, where a part's keys are locked, or recorded: these only
// follow their footsteps.
bool RenewGait(SkeletonRecord& record, const FootstepRow& changed);

// The footsteps around strides that last longer or shorter than in the saved gait. Whoever goes on later, or
// elsewhere, strides as he did.
FootstepRow GetRetimedStrides(const FootprintTrack& footsteps);

// Where feet come down, by their keys.
class Landings {
  public:
    explicit Landings(const SkeletonRecord& record);
    // The footsteps around strides that are much longer or shorter now: feet roll and swing otherwise there.
    std::optional<FootstepRow> FindMovedApart(const SkeletonRecord& record) const;

  private:
    std::map<int, Vec> places;  // by footstep
};

}  // namespace kavel
