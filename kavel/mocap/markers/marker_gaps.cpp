/*
 * Fills the frames where a marker wasn't seen by letting it ride on the markers that move with it.
 * FindGaps lists the gaps, BodyPart makes a moving frame from a marker's companions, and FillGap
 * draws a path within that frame and brings it back. Results go into filled, which later gaps
 * read, while seen stays as recorded.
 */
#include "kavel/mocap/markers/marker_gaps.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <utility>
#include <vector>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/math/values.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/markers/marker_places.h"
#include "platform/host/base/matrix3.h"

namespace kavel {
namespace {

using Places = MarkerPlaces;

// The part of the body that a marker is on, as others on it show: where it is, and how it is turned if there
// are three that don't lie in line.
class BodyPart {
  public:
    // Companions come best first. Those lost anywhere in the range are left out, since a change of
    // markers midway would make the path jump. If no three span a plane, the part moves but
    // doesn't turn.
    BodyPart(const std::vector<const Places*>& companions, int first, int last) {
        std::vector<const Places*> seen;
        const auto isSeenThroughout = [&](const Places* other) {
            for (int i = first; i <= last; ++i)
                if (!IsSeen(*other, i)) return false;
            return true;
        };
        std::ranges::copy_if(companions, std::back_inserter(seen), isSeenThroughout);
        if (seen.empty()) return;
        origin = seen[0];
        for (size_t b = 1; b < seen.size() && !along; ++b)
            for (size_t c = b + 1; c < seen.size() && !along; ++c)
                if (SpanPlane(*seen[b], *seen[c], first, last)) along = seen[b], beside = seen[c];
    }

    Matrix3 At(int frame) const {
        Matrix3 part;
        if (!origin) return part;
        const size_t i = size_t(frame);
        if (along) {
            const Point3 x = Normalize((*along)[i] - (*origin)[i]);
            // Made from cross products, so the axes are square whatever the angle between the
            // markers.
            const Point3 z = Normalize(CrossProd(x, (*beside)[i] - (*origin)[i]));
            part = Matrix3(x, CrossProd(z, x), z, {});
        }
        part.SetTranslation((*origin)[i]);
        return part;
    }

    // For frames outside the range that the constructor looked at.
    bool IsSeenAt(int frame) const {
        for (const Places* marker : {origin, along, beside})
            if (marker && !IsSeen(*marker, frame)) return false;
        return !along || SpanPlane(*along, *beside, frame, frame);
    }

  private:
    bool SpanPlane(const Places& b, const Places& c, int first, int last) const {
        // About 11.5 degrees. Closer to a line, small shakes would spin the part around it.
        constexpr float LEAST = 0.2f;  // sine of the angle between them
        for (int frame = first; frame <= last; ++frame) {
            const size_t i = size_t(frame);
            const Point3 toB = Normalize(b[i] - (*origin)[i]), toC = Normalize(c[i] - (*origin)[i]);
            if (Length(CrossProd(toB, toC)) < LEAST) return false;
        }
        return true;
    }

    const Places *origin = nullptr, *along = nullptr, *beside = nullptr;
};

// On a smooth path from where the marker was to where it will be, as its body part sees it: a foot that
// swings takes its ankle along. Neither frame need be there, but one of them is.
void FillGap(Places& own, const std::vector<const Places*>& companions, int first, int end) {
    // For a gap of 4 to 6, from is 3 and to is 7. At the start or end of the recording both are
    // the one seen neighbour and u stays 0: the marker keeps its place on the part and still moves
    // with it.
    const int from = IsSeen(own, first - 1) ? first - 1 : end, to = IsSeen(own, end) ? end : first - 1;
    const BodyPart part(companions, std::min(from, first), std::max(to, end - 1));
    const auto placeOnPart = [&](int i, int otherwise) {
        // The outermost points may lie beyond the part's range, so marker and part are both asked;
        // failing that, the end of the path is used twice.
        const int frame = IsSeen(own, i) && part.IsSeenAt(i) ? i : otherwise;
        const Point3 place = own[size_t(frame)] * Inverse(part.At(frame));
        return LoadVec(&place.x);
    };
    const Vec before = placeOnPart(from - 1, from), start = placeOnPart(from, from);
    const Vec goal = placeOnPart(to, to), after = placeOnPart(to + 1, to);
    for (int i = first; i < end; ++i) {
        const float u = from < to ? float(i - from) / float(to - from) : 0;
        Point3 place;
        Store(CatmullRomVector(before, start, goal, after, u), &place.x);
        own[size_t(i)] = place * part.At(i);
    }
}

struct Gap {
    size_t marker;
    int first, end;
};

std::vector<Gap> FindGaps(const std::vector<Places>& seen) {
    std::vector<Gap> gaps;
    for (size_t marker = 0; marker < seen.size(); ++marker) {
        const int count = int(seen[marker].size());
        for (int first = 0, end; first < count; first = end + 1) {
            end = first;
            while (end < count && !IsSeen(seen[marker], end)) ++end;
            // A marker lost in every frame has no place to start from, so it isn't listed.
            if (end > first && end - first < count) gaps.push_back({marker, first, end});
        }
    }
    return gaps;
}

}  // namespace

void FillMarkerGaps(Capture& capture) {
    std::vector<Places> seen;
    for (const CaptureTrack& track : capture.tracks) seen.push_back(track.positions);
    std::vector<Gap> gaps = FindGaps(seen);
    // The shortest first: what fills them helps with the others.
    std::ranges::stable_sort(gaps, {}, [](const Gap& gap) { return gap.end - gap.first; });
    std::vector<Places> filled = seen;
    // Chosen once for each marker, from seen, so that filled places have no say in it. The
    // pointers lead into filled, which must not be resized while they are in use.
    std::map<size_t, std::vector<const Places*>> companions;
    for (const Gap& gap : gaps) {
        const auto [found, isNew] = companions.try_emplace(gap.marker);
        if (isNew)
            for (size_t other : FindCompanions(seen, gap.marker)) found->second.push_back(&filled[other]);
        FillGap(filled[gap.marker], found->second, gap.first, gap.end);
        // Noted here because filled frames can't be told from recorded ones afterwards.
        if (gap.first == 0) capture.tracks[gap.marker].firstSeen = gap.end;
    }
    for (size_t t = 0; t < filled.size(); ++t) capture.tracks[t].positions = std::move(filled[t]);
}

}  // namespace kavel
