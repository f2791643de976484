// What the animator has the body do over footsteps beside what their gait does: a duck, a bow, a lean. It
// stays when new motion follows.
#pragma once

#include <vector>

#include "kavel/engine/editing/merged_keys.h"

namespace kavel {

struct SkeletonRecord;

// So long nobody hurries on from where he acted.
constexpr int kAfterStand = 10 * kGaitFrame;

class PosesOverFootsteps {
  public:
    // Of a rig that gets new motion from a time on.
    PosesOverFootsteps(const SkeletonRecord& record, const FormerWalk& walk, int time);

    // Among the body's keys of the new gait.
    void Keep(SkeletonRecord& next, SkeletonRecord& record) const;
    // The last pose beside the way on footsteps that had motion, before which the body doesn't go on to the
    // new ones. Nobody posed it: just before the time.
    int GetEndOfPlaces() const { return placesEnd; }
    // Who acts on one foot for long stays where he is until then, and so does his other foot.
    int GetEndOfStand() const { return standEnd; }

  private:
    const int start;
    int placesEnd, standEnd;
    std::vector<KeyRow> heights, places;  // of the rig's keys
};

}  // namespace kavel
