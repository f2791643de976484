// A gait's keys are made from its footsteps. Where these change the gait, or come to lie far apart, its keys
// are never mended but made anew; what the animator keyed keeps its place in the gait.
#pragma once

#include <map>
#include <optional>

#include "kavel/engine/editing/renewal/regenerated_motion.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

struct ChangedStrides {
    FootstepSpan span = {};    // with the footsteps around them
    bool isOtherGait = false;  // by far, or a foot still goes to a footstep that was deleted
    bool closesGap = false;    // steps that were made there are gone
};

// Nothing happens where a part's keys are locked. Recorded ones only follow their footsteps, but for the
// stride over a gap that closed. So do arms, spine and head, but for those that swung for steps which are
// gone.
void RenewGait(SkeletonRecord& record, const ChangedStrides& changed);

// Those that last longer or shorter than in the saved gait. Whoever goes on later, or elsewhere, strides as
// he did.
ChangedStrides GetRetimedStrides(const SkeletonRecord& record);

// Where feet come down, by their keys.
class Landings {
  public:
    explicit Landings(const SkeletonRecord& record);
    // Strides that are much longer or shorter now: feet roll and swing otherwise there.
    std::optional<ChangedStrides> FindMovedApart(const SkeletonRecord& record) const;

  private:
    std::map<int, Vec> places;  // by footstep
};

}  // namespace kavel
