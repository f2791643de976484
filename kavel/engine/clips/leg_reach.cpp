#include "kavel/engine/clips/leg_reach.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/math/vectors.h"

namespace kavel {
namespace {

// So much of the way can be added to a leg. One that is longer already may stay so.
double GetShareWithin(double reach, const Point& leg, const Point& way) {
    reach = std::max(reach, double(Length(leg)));
    if (Length(leg + way) <= reach) return 1;
    const double a = Dot(way, way), b = Dot(leg, way), c = Dot(leg, leg) - reach * reach;
    return std::clamp((std::sqrt(std::max(b * b - a * c, 0.0)) - b) / a, 0.0, 1.0);
}

// The mean of the least around each frame: never more than was allowed there.
std::vector<double> FadeLeast(const std::vector<double>& shares) {
    constexpr int kFade = 4;  // frames: a knee would snap where its leg gives way at once
    const int last = int(shares.size()) - 1;
    const auto from = [](const std::vector<double>& all, int k) {
        return all.begin() + std::max(k - kFade, 0);
    };
    const auto to = [&](const std::vector<double>& all, int k) {
        return all.begin() + std::min(k + kFade, last) + 1;
    };
    std::vector<double> least, means;
    for (int k = 0; k <= last; ++k) least.push_back(*std::min_element(from(shares, k), to(shares, k)));
    for (int k = 0; k <= last; ++k)
        means.push_back(std::accumulate(from(least, k), to(least, k), 0.0) /
                        double(to(least, k) - from(least, k)));
    return means;
}

// What is left of each way, by its share or by its length, whichever is more: a stretched leg that lacks a
// hair of a short way takes no more than that from the long ones beside it.
std::vector<double> Fade(const std::vector<double>& shares, const std::vector<Point>& ways) {
    std::vector<double> lacking;  // below 0
    for (std::size_t k = 0; k < shares.size(); ++k) lacking.push_back((shares[k] - 1) * Length(ways[k]));
    std::vector<double> faded = FadeLeast(shares);
    lacking = FadeLeast(lacking);
    for (std::size_t k = 0; k < shares.size(); ++k)
        if (const double way = Length(ways[k]); way > 0) faded[k] = std::max(faded[k], 1 + lacking[k] / way);
    return faded;
}

}  // namespace

double MeasureDrag(const std::vector<Point>& legs, float length, const std::vector<Point>& ways) {
    double drag = 0;
    for (std::size_t k = 0; k < legs.size(); ++k)
        drag = std::max(drag,
                        Length(legs[k] + ways[k]) - std::max(kStretched * length, double(Length(legs[k]))));
    return drag;
}

void KeepWithinReach(const std::vector<Point>& legs, float length, const std::vector<float>& held,
                     std::vector<Point>& ways) {
    // Of a leg. From there on it is stretched little by little, or its knee would snap straight.
    constexpr double kBent = 0.96, kLeft = kStretched - kBent;
    const auto heldAt = [&](std::size_t k) { return k < held.size() ? std::min(2 * held[k], 1.0f) : 1; };
    std::vector<double> shares;
    for (std::size_t k = 0; k < legs.size(); ++k)
        shares.push_back(std::lerp(1.0, GetShareWithin(kStretched * length, legs[k], ways[k]), heldAt(k)));
    shares = Fade(shares, ways);
    for (std::size_t k = 0; k < legs.size(); ++k) {
        ways[k] *= float(shares[k]);
        const Point leg = legs[k] + ways[k];
        const double whole = Length(leg) / length;
        if (whole <= kBent) continue;
        const double bent = kBent + kLeft * (1 - std::exp((kBent - whole) / kLeft));
        const double reach = std::max(std::lerp(bent, whole, heldAt(k)), Length(legs[k]) / length);
        if (reach < whole) ways[k] = leg * float(reach / whole) - legs[k];
    }
}

}  // namespace kavel
