// How densely keys lie in a time, compared with the rest of their tracks. Recorded ones lie evenly, many or
// few: where time was taken away or given they don't.
#pragma once

#include "platform/host/base/interval.h"

namespace kavel {

struct KeyTrack;

class KeyDensity {
  public:
    explicit KeyDensity(const Interval& time) : time(time) {}

    // What an animator posed elsewhere doesn't matter.
    void Add(const KeyTrack& track);
    // Of all tracks together: 1 as elsewhere, 2 twice as densely.
    double Get() const;

  private:
    const Interval time;
    // Ways from one key to the next. A longer one is shared.
    double within = 0, beside = 0, length = 0, lengthBeside = 0;
};

}  // namespace kavel
