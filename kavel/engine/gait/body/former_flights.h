// The body's flights before footsteps get other times.
#pragma once

#include <vector>

#include "kavel/engine/rig/airborne_period.h"

namespace kavel {

struct SkeletonRecord;

class FormerFlights {
  public:
    explicit FormerFlights(const SkeletonRecord& record);

    // Who stays in the air for a shorter time rises less: heights above the way from lift-off to landing go
    // with its square. Keys within a flight keep theirs otherwise, and the body would shoot up to them. Who
    // ducks meanwhile does so as deeply as before, and who was raised is as far above his flight. A footstep
    // that comes into the flight parts it in two. Where it is posed freely the body keeps its heights. For
    // when the keys have their new times, each still in its place.
    void FitHeights(SkeletonRecord& record) const;

  private:
    struct Flight {
        AirbornePeriod period;
        std::vector<float>
            raises;  // how far the animator raised the body above it at each key, in leg lengths
    };
    std::vector<Flight> flights;
};

}  // namespace kavel
