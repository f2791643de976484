// Damaged files can be whole, and hold numbers that no rig has.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Places, sizes and footsteps of all layers are within reach of any scene.
bool HasPossibleNumbers(const SkeletonRecord& rig);

}  // namespace kavel
