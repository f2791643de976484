/*
 * Judges by how steady the distance between two markers is whether they move together, and ranks a
 * marker's companions by it.
 */
#include "kavel/mocap/markers/marker_places.h"

#include <algorithm>
#include <utility>

namespace kavel {

MarkerDistance MeasureDistance(const MarkerPlaces& a, const MarkerPlaces& b) {
    constexpr size_t LOOKS = 200, ENOUGH = 10;  // in fewer frames nothing moves
    std::vector<int> common;
    for (int i = 0; i < int(std::min(a.size(), b.size())); ++i)
        if (IsSeen(a, i) && IsSeen(b, i)) common.push_back(i);
    if (common.size() < ENOUGH) return {};
    std::vector<float> distances;
    // At most 200 looks: 1000 common frames are taken in steps of 6.
    for (size_t k = 0; k < common.size(); k += common.size() / LOOKS + 1) {
        const size_t i = size_t(common[k]);
        distances.push_back(Length(a[i] - b[i]));
    }
    std::ranges::sort(distances);
    // A fifth at either end is left out of the spread, so a few wrong places don't count.
    const size_t odd = distances.size() / 5;
    const float median = distances[distances.size() / 2];
    if (median == 0) return {};
    return {median, (distances[distances.size() - 1 - odd] - distances[odd]) / median};
}

std::vector<size_t> FindCompanions(const std::vector<MarkerPlaces>& seen, size_t marker) {
    constexpr float STEADY = 0.4f, TURNS = 0.1f, NEAR = 8;
    std::vector<std::pair<float, size_t>> found;
    for (size_t other = 0; other < seen.size(); ++other) {
        if (other == marker) continue;
        const MarkerDistance distance = MeasureDistance(seen[marker], seen[other]);
        // Near and steady come first: a play of 0.05 at 10 scores 1.5, one of 0.02 at 20 scores
        // 2.4. TURNS keeps distance counting when the play is 0.
        if (distance.play < STEADY) found.push_back({(distance.play + TURNS) * distance.median, other});
    }
    std::ranges::sort(found);
    std::vector<size_t> companions;
    for (const auto& [distance, companion] : found)
        if (distance < NEAR * found[0].first) companions.push_back(companion);
    return companions;
}

}  // namespace kavel
