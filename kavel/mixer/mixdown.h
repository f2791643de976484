#pragma once

#include <memory>

#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/interval.h"

namespace kavel {

class Mixer;

// A rig of another size has to compute its mixdown anew. In other units of the scene it is the same rig:
// while this lives, it grows, and with it what was computed.
class MixdownInOtherUnits {
  public:
    MixdownInOtherUnits(Mixer& mixer, float factor);
    ~MixdownInOtherUnits();
    MixdownInOtherUnits(const MixdownInOtherUnits&) = delete;
    MixdownInOtherUnits& operator=(const MixdownInOtherUnits&) = delete;

  private:
    Mixer& mixer;
    const float factor;
    const int mode;
    const Interval range;
    std::unique_ptr<SkeletonRecord> mixdown;  // null: there is none
};

}  // namespace kavel
