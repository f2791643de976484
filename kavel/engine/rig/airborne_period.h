// A flight of the centre of mass between two stretches on the ground.
#pragma once

namespace kavel {

struct AirbornePeriod {
    int groundTime = 0;  // since the last landing
    int liftOffTime = 0;
    int firstAirKey = 0;
    int flightTime = 0;
    int landingTime = 0;
    int landingKey = 0;
    float liftOffSpeed = 0;  // units per tick
    float landingSpeed = 0;
};

}  // namespace kavel
