// Puts keys of the full motion back where the reduced one strays from it.
#pragma once

namespace kavel {

class ReducedKeys;

// Gaps of twice the spacing, in frames, are searched. range: first and last time, or null for all keys.
void RefineKeys(ReducedKeys& keys, float tolerance, int spacing, const int* range);

}  // namespace kavel
