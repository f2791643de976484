// The arms and legs among the parts, where all of them are meant.
#pragma once

#include <array>

#include "kavel/engine/keys/part_ids.h"

namespace kavel {

inline constexpr std::array<int, 4> kLimbs = {part::LeftArm, part::RightArm, part::LeftLeg, part::RightLeg};

// Where limbs are solved one after the other. One may hold on to another, so the order tells in the motion.
inline constexpr std::array<int, 4> kRightLimbsFirst = {part::RightArm, part::LeftArm, part::RightLeg,
                                                        part::LeftLeg};

// By side: the right one comes first.
inline constexpr std::array<int, 2> kArmOfSide = {part::RightArm, part::LeftArm};
inline constexpr std::array<int, 2> kLegOfSide = {part::RightLeg, part::LeftLeg};

}  // namespace kavel
