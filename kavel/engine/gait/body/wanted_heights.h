// How high the body was meant to be over its footsteps, for an edit after which its keys would measure that
// anew from where they are.
#pragma once

#include "kavel/engine/gait/values_by_time.h"

namespace kavel {

struct SkeletonRecord;

class WantedHeights {
  public:
    explicit WantedHeights(const SkeletonRecord& record);

    // Whichever footsteps are left. On stairs others lie under the body then: measured from these it would be
    // lower than it walks, or higher, and stay so over all later ones.
    void RestoreOverFootsteps(SkeletonRecord& record) const;
    // Beside a footstep that is out of reach the body comes down, also where it is posed. New motion leaves
    // poses at the height that they have, and would make that their own.
    void RestorePoses(SkeletonRecord& record) const;

  private:
    struct Height {
        float legFraction;
        bool isPosed;
    };
    ValuesByTime<Height> heights;
};

}  // namespace kavel
