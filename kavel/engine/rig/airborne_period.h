// A flight of the centre of mass between two stretches on the ground. Flights follow from the vertical keys,
// so nobody keeps them.
#pragma once

#include <optional>
#include <vector>

namespace kavel {

struct SkeletonRecord;
struct VerticalKeyList;

struct AirbornePeriod {
    int liftOffTime = 0;
    int firstAirKey = 0;
    int landingTime = 0;
    int landingKey = 0;
    float liftOffSpeed = 0;  // units per tick
    float landingSpeed = 0;
};

// Both feet leave the ground there, or are off it. The key need not exist.
bool IsAirborneKey(const VerticalKeyList& heights, int key);
bool IsInFlight(const VerticalKeyList& heights, int key);  // or comes down there

// The one that an airborne key lies in. A motion that ends in the air has none there.
std::optional<AirbornePeriod> FindAirbornePeriod(const SkeletonRecord& record, int key);
std::vector<AirbornePeriod> FindAirbornePeriods(const SkeletonRecord& record);

float GravityPerTick(const SkeletonRecord& record);

}  // namespace kavel
