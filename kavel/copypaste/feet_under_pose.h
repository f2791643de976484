// Feet that stand on footsteps while a pose is pasted, from whatever moment of a walk that is: footsteps say
// where they stand.
#pragma once

#include <vector>

#include "kavel/engine/keys/key_records.h"

namespace kavel {

struct LimbRecord;
struct PastedPart;
struct SkeletonRecord;

class FeetUnderPose {
  public:
    // Before the paste. Who pastes legs without the body wants them elsewhere.
    FeetUnderPose(SkeletonRecord& record, const std::vector<PastedPart>& parts, int time);
    void StandOnFootsteps() const;  // after it

  private:
    struct Stand {
        int side;
        LimbKeyRecord pose;
        Point ankle;
    };

    SkeletonRecord& record;
    std::vector<Stand> stands;
};

}  // namespace kavel
