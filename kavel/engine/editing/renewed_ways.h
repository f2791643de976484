// Where edited footsteps lead feet astray, they and the body go as for new ones.
#pragma once

#include <array>
#include <vector>

#include "kavel/engine/math/vectors.h"

namespace kavel {

class SwingWays;
struct SkeletonRecord;

// With the body's way, but for where that is posed, or only the swings.
void RenewWaysAstray(SkeletonRecord& record, const SwingWays& ways, bool withBody);

// Where the feet come down, by side.
std::array<std::vector<Vec>, 2> GetLandings(const SkeletonRecord& record);

// Where footsteps were moved far apart, and nobody posed the legs, nor the body beside its way, both go as
// for new footsteps.
void RenewMotionOfGaits(SkeletonRecord& record, int first, int last,
                        const std::array<std::vector<Vec>, 2>& formerLandings);

}  // namespace kavel
