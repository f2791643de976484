/*
 * Finds the flights in a motion from the phases of its vertical keys, and works out the speeds at
 * both ends from gravity, duration and height difference. A flight runs from its first airborne
 * key to the first later key that isn't airborne.
 */
#include "kavel/engine/rig/airborne_period.h"

#include <algorithm>

#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr float kGravityFrame = 160;  // ticks
constexpr float kLowestSpeed = 0.000625f;
constexpr float kLowestSpeedFrames = 0.1f;  // of falling; for small figures, whose gravity is small too

}  // namespace

float GravityPerTick(const SkeletonRecord& record) {
    // Gravity is kept per frame squared, so it is divided by the frame length twice: 256 becomes
    // 0.01 per tick squared.
    return record.gravity / (kGravityFrame * kGravityFrame);
}

// Keys outside the list count as not airborne, which lets the searches step past either end.
bool IsAirborneKey(const VerticalKeyList& heights, int key) {
    const SharedList<VerticalKeyRecord>& keys = heights.records;
    return key >= 0 && key < int(keys.size()) && keys[key].phase[0] >= LiftOff &&
           keys[key].phase[1] >= LiftOff;
}

bool IsInFlight(const VerticalKeyList& heights, int key) {
    return IsAirborneKey(heights, key) || IsAirborneKey(heights, key - 1);
}

std::optional<AirbornePeriod> FindAirbornePeriod(const SkeletonRecord& record, int key) {
    const VerticalKeyList& list = record.verticalKeys;
    if (!IsAirborneKey(list, key)) return std::nullopt;
    AirbornePeriod flight;
    flight.firstAirKey = flight.landingKey = key;
    while (IsAirborneKey(list, flight.firstAirKey - 1)) --flight.firstAirKey;
    while (IsAirborneKey(list, flight.landingKey)) ++flight.landingKey;
    if (flight.landingKey >= int(list.records.size())) return std::nullopt;
    flight.liftOffTime = list.track->keys[flight.firstAirKey].time;
    flight.landingTime = list.track->keys[flight.landingKey].time;

    const float gravity = GravityPerTick(record);
    const float lowestSpeed = std::min(kLowestSpeed, gravity * kGravityFrame * kLowestSpeedFrames);
    // At least one tick, so that keys at the same time don't divide by zero.
    const float duration = float(std::max(flight.landingTime - flight.liftOffTime, 1));
    const float climb =
        (list.records[flight.landingKey].height - list.records[flight.firstAirKey].height) / duration;
    // Under constant gravity, 0.01 over 100 ticks with a rise of 20 gives 0.5 + 0.2 = 0.7 upwards
    // at lift-off and 0.5 - 0.2 = 0.3 downwards at landing.
    flight.liftOffSpeed = gravity * duration * 0.5f + climb;
    flight.landingSpeed = gravity * duration * 0.5f - climb;
    // A height difference too steep for the duration makes one speed negative; a rise of 80 above
    // would land at -0.3. That speed gets the small positive minimum instead.
    for (float* speed : {&flight.liftOffSpeed, &flight.landingSpeed})
        if (*speed < 0) *speed = lowestSpeed;
    return flight;
}

std::vector<AirbornePeriod> FindAirbornePeriods(const SkeletonRecord& record) {
    std::vector<AirbornePeriod> flights;
    for (int key = 0; key < int(record.verticalKeys.records.size()); ++key) {
        if (!IsAirborneKey(record.verticalKeys, key)) continue;
        const std::optional<AirbornePeriod> flight = FindAirbornePeriod(record, key);
        if (!flight) break;  // the motion ends in the air
        flights.push_back(*flight);
        // The landing key isn't airborne, so the loop's own step past it misses no flight.
        key = flight->landingKey;
    }
    return flights;
}

}  // namespace kavel
