// A foot that is moved where it stands stays there until it is lifted, and rolls over its toes when the leg
// gets too short for that. One that is turned by a key stays so, too: at the next one it would turn back, and
// slide.
#pragma once

#include <array>

#include "kavel/engine/math/values.h"

namespace kavel {

struct SkeletonRecord;

// Both operations change the record's posture.
class StandingFeet {
  public:
    StandingFeet(SkeletonRecord& record, int time);      // before legs are keyed at that time
    void StayUntilLifted(SkeletonRecord& record) const;  // after that

  private:
    const int time;
    const bool stands;
    std::array<Matrix, 2> feet;
};

}  // namespace kavel
