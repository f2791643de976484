// A foot that is moved where it stands stays there until it is lifted. So does one that is turned by a key:
// at the next one it would turn back, and slide.
#pragma once

#include <array>

namespace kavel {

struct SkeletonRecord;

// Both operations change the record's posture.
class StandingFeet {
  public:
    StandingFeet(SkeletonRecord& record, int time);      // before legs are keyed at that time
    void TurnUntilLifted(SkeletonRecord& record) const;  // after that

  private:
    const int time;
    const bool stands;
    std::array<float, 2> headings = {};
};

}  // namespace kavel
