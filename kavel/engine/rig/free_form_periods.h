// The free-form periods that footsteps are marked to be followed by.
#pragma once

#include "kavel/engine/rig/footprint_track.h"

namespace kavel {

struct FreeFormPeriod {
    int footstep = 0, next = 0;  // around it
    int start = 0, end = 0;
};

// One after the other, until visit answers true. False when it never does.
template <typename Visit>
bool VisitFreeFormPeriods(const FootprintTrack& track, Visit visit) {
    if (!track.freeFormSteps.AnySet()) return false;
    FreeFormPeriod period;
    for (int i = 0; i < track.count; ++i) {
        period.footstep = i;
        if (track.freeFormSteps.Test(i) &&
            track.GetFreeFormPeriod(i, &period.start, &period.end, &period.next) && visit(period))
            return true;
    }
    return false;
}

}  // namespace kavel
