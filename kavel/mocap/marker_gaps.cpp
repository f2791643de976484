#include "kavel/mocap/marker_gaps.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/math/values.h"
#include "kavel/mocap/capture.h"

namespace kavel {
namespace {

using Places = std::vector<Point3>;

bool IsSeen(const Places& marker, int frame) {
    return frame >= 0 && frame < int(marker.size()) && marker[size_t(frame)].x != kDropout;
}

// Of two markers on one part of the body, whose distance hardly changes. Frames in which some were mixed up
// don't count.
std::optional<float> GetSteadyDistance(const Places& a, const Places& b) {
    constexpr int LOOKS = 200;
    const int count = int(std::min(a.size(), b.size())), step = count / LOOKS + 1;
    std::vector<float> distances;
    for (int i = 0; i < count; i += step)
        if (IsSeen(a, i) && IsSeen(b, i)) distances.push_back(Length(a[size_t(i)] - b[size_t(i)]));
    if (int(distances.size()) * step * 2 < count) return {};
    std::ranges::sort(distances);
    const size_t odd = distances.size() / 10;
    const float median = distances[distances.size() / 2],
                play = distances[distances.size() - 1 - odd] - distances[odd];
    return 4 * play < median ? std::optional(median) : std::nullopt;
}

// The other markers of the body part, the nearest first: they turn the least against it.
std::vector<const Places*> FindCompanions(const std::vector<Places>& seen, const Places& marker) {
    std::vector<std::pair<float, const Places*>> found;
    for (const Places& other : seen)
        if (&other != &marker)
            if (const std::optional<float> distance = GetSteadyDistance(marker, other))
                found.push_back({*distance, &other});
    std::ranges::sort(found);
    std::vector<const Places*> companions;
    for (const auto& [distance, companion] : found) companions.push_back(companion);
    return companions;
}

// On a smooth path from where the marker was to where it will be, as its body part sees it: a foot that
// swings takes its ankle along. Neither frame need be there, but one of them is.
void FillGap(const Places& own, const std::vector<const Places*>& companions, int first, int end,
             Places& filled) {
    const int from = IsSeen(own, first - 1) ? first - 1 : end, to = IsSeen(own, end) ? end : first - 1;
    const auto isSeenThroughout = [&](const Places* other) {
        for (int i = std::min(from, first); i <= std::max(to, end - 1); ++i)
            if (!IsSeen(*other, i)) return false;
        return true;
    };
    const auto found = std::ranges::find_if(companions, isSeenThroughout);
    const Places* const companion = found == companions.end() ? nullptr : *found;
    const auto partAt = [&](int i) { return companion ? (*companion)[size_t(i)] : Point3(0, 0, 0); };
    const auto placeOnPart = [&](int i, int otherwise) {
        const bool isKnown = IsSeen(own, i) && (!companion || IsSeen(*companion, i));
        const int frame = isKnown ? i : otherwise;
        const Point3 place = own[size_t(frame)] - partAt(frame);
        return LoadVec(&place.x);
    };
    const Vec before = placeOnPart(from - 1, from), start = placeOnPart(from, from);
    const Vec goal = placeOnPart(to, to), after = placeOnPart(to + 1, to);
    for (int i = first; i < end; ++i) {
        const float u = from < to ? float(i - from) / float(to - from) : 0;
        Point3 place;
        Store(CatmullRomVector(before, start, goal, after, u), &place.x);
        filled[size_t(i)] = partAt(i) + place;
    }
}

}  // namespace

void FillMarkerGaps(Capture& capture) {
    std::vector<Places> seen;
    for (const CaptureTrack& track : capture.tracks) seen.push_back(track.positions);
    for (size_t t = 0; t < seen.size(); ++t) {
        const Places& own = seen[t];
        const int count = int(own.size());
        std::optional<std::vector<const Places*>> companions;  // most markers need none
        for (int first = 0, end; first < count; first = end + 1) {
            end = first;
            while (end < count && !IsSeen(own, end)) ++end;
            if (end == first) continue;
            if (end - first == count) break;
            if (first == 0) capture.tracks[t].firstSeen = end;
            if (!companions) companions = FindCompanions(seen, own);
            FillGap(own, *companions, first, end, capture.tracks[t].positions);
        }
    }
}

}  // namespace kavel
