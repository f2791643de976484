// The body goes evenly where its horizontal keys lie close to each other.
#pragma once

#include <utility>
#include <vector>

namespace kavel {

struct HorizontalKeyList;
struct KeyTrack;

// Keys that came near to each other when their footsteps got other times would jerk the body from one place
// to the other: rows of them, from the first to the last.
std::vector<std::pair<int, int>> FindSqueezedKeys(const KeyTrack& path, const std::vector<int>& formerTimes);
void GoEvenlyBetweenSqueezedKeys(HorizontalKeyList& path, const std::vector<std::pair<int, int>>& squeezed);

}  // namespace kavel
