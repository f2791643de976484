// Puts keys of the full motion back where the reduced one strays from it.
#pragma once

namespace kavel {

class ReducedKeys;

// Gaps of twice the spacing, in frames, are searched. range: first and last time, or null for all keys. hasKeys: most
// keys are there, so that a few are added everywhere at once.
void RefineKeys(ReducedKeys& keys, float tolerance, int spacing, const int* range, bool hasKeys);

}  // namespace kavel
