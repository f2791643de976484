// Puts keys of the full motion back where the reduced one strays from it.
#pragma once

namespace kavel {

class ReducedKeys;

struct RefinementLimits {
    float tolerance;  // of each frame
    int spacing;      // frames between the keys, unless the motion in between would be
    float farOff;     // by more than this: a quick turn would go the other way round
};

// range: first and last time, or null for all keys. hasKeys: most keys are there, so that a few are added
// everywhere at once.
void RefineKeys(ReducedKeys& keys, const RefinementLimits& limits, const int* range, bool hasKeys);

}  // namespace kavel
