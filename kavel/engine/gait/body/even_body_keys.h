// The body goes evenly where its horizontal keys lie close to each other.
#pragma once

#include <utility>
#include <vector>

namespace kavel {

struct HorizontalKeyList;
struct KeyTrack;
struct SkeletonRecord;

// Keys a moment apart, of which one lies over a foot and one on the way there, would jerk the body from one
// place to the other.
void GoEvenlyBetweenCloseKeys(SkeletonRecord& record);
// The same for keys that came so near to each other when their footsteps got other times: rows of them, from
// the first to the last.
std::vector<std::pair<int, int>> FindSqueezedKeys(const KeyTrack& path, const std::vector<int>& formerTimes);
void GoEvenlyBetweenSqueezedKeys(HorizontalKeyList& path, const std::vector<std::pair<int, int>>& squeezed);

}  // namespace kavel
