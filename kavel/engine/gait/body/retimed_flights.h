// How high the body flies when leg keys give its footsteps other times.
#pragma once

#include <vector>

namespace kavel {

struct KeyTrack;
struct SkeletonRecord;

// Of the body's heights: where a gait leaves the ground or lands, and all of its keys between two of these.
// They go along with the feet.
std::vector<bool> FindKeysOfFlights(const KeyTrack& heights);

// The body leaves the ground for a flight and lands with its feet, as high as it did: a gait's keys that stay
// at these moments go along with them, and so do those between two of them. One that would pass a key that
// stays does so, too, with those beside it.
void FlyWithRetimedSteps(SkeletonRecord& record);

// When footsteps that were retimed before got a flight, its ends got keys. They go with it: among keys that
// somebody is known to have posed those that are nobody's, and a gait's where no foot lands or leaves any
// more, or right beside another one.
class KeysSetForFlights {
  public:
    explicit KeysSetForFlights(const SkeletonRecord& record);

    void DeleteWithoutFlight(SkeletonRecord& record) const;

  private:
    std::vector<int> nobodys, ofGait;  // their times
};

}  // namespace kavel
