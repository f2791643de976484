// What an arm or a leg takes over from one that is longer or shorter.
#pragma once

#include "kavel/engine/rig/limb_record.h"

namespace kavel {

// Whether the same angles bring the hand, or the sole, of both to the same place.
bool ReachAlike(const LimbRecord& limb, const LimbRecord& other);

// Poses of the other limb with which the first one has its hand or foot in the same place, turned as there.
class ReachOfOther {
  public:
    // growth: from the other one's figure to that of the limb.
    ReachOfOther(const LimbRecord& limb, const LimbRecord& other, float growth = 1);

    LimbKeyRecord Fit(const LimbKeyRecord& pose);

  private:
    void StandOnSole();
    void TurnHandBack();

    LimbRecord limb, other;  // without keys
    const float growth;
};

}  // namespace kavel
