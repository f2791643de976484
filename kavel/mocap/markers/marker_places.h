// Where a marker was in each frame, and how far it is from others: those on one part of the body keep their
// distance.
#pragma once

#include <cmath>
#include <vector>

#include "platform/host/base/points.h"

namespace kavel {

constexpr float kDropout = -800000;  // x of a marker that wasn't seen, in the file's own axes or the rig's

using MarkerPlaces = std::vector<Point3>;

inline bool IsSeen(const MarkerPlaces& marker, int frame) {
    return frame >= 0 && frame < int(marker.size()) && marker[size_t(frame)].x != kDropout;
}

struct MarkerDistance {
    float median = 0;
    float play = INFINITY;  // in medians: little between markers on one part of the body
};

// Frames in which some were mixed up don't count.
MarkerDistance MeasureDistance(const MarkerPlaces& a, const MarkerPlaces& b);

// The other markers of the body part, first those that move and turn the least against it: the nearest.
std::vector<size_t> FindCompanions(const std::vector<MarkerPlaces>& seen, size_t marker);

}  // namespace kavel
