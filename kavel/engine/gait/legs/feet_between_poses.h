// Feet that go over the ground between poses where footsteps were deleted. What lifts them is made anew with
// each edit: the poses stay as they were keyed.
#pragma once

#include <array>
#include <vector>

class Interval;

namespace kavel {

struct SkeletonRecord;

// Keys of feet that are lifted on their way between poses. Once the legs follow their footsteps again these
// are back where they were keyed, and have to be lifted anew.
struct LiftedFeet {
    LiftedFeet() = default;
    explicit LiftedFeet(const SkeletonRecord& record);

    std::array<std::vector<int>, 2> times;
};

// Where the edit was, and where the legs only followed the body since, on ways that were lifted before.
void LiftFeetBetweenPoses(SkeletonRecord& record, int side, const Interval& adapted, const Interval& edited,
                          const LiftedFeet& lifted);

}  // namespace kavel
