/*
 * Finds stretches in which two markers have swapped their tracks and swaps them back. Each pair of
 * tracks is cut into runs wherever a marker appears anew or jumps. For each run, the distances to
 * other markers of the same body part tell whether the places would fit better exchanged; where
 * they don't tell clearly, the way the two move on decides. Pairs are treated one after another on
 * one shared copy of the places, so a later pair sees what earlier ones put right. At the end the
 * copy goes back into the capture.
 */
#include "kavel/mocap/markers/marker_exchanges.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "kavel/mocap/capture.h"
#include "kavel/mocap/markers/marker_places.h"

namespace kavel {
namespace {

// Where a marker comes next if it goes on as it does.
class Course {
  public:
    std::optional<Point3> At(int frame) const {
        constexpr int LONGEST = 6;  // frames; later it may be anywhere
        if (seen < 0 || frame - seen > LONGEST) return {};
        // Seen at x 1 in frame 10 and at 1.2 in frame 11, it is expected at 1.8 in frame 14.
        return place + float(frame - seen) * way;
    }
    void GoTo(const Point3& next, int frame) {
        // After a gap the last step is unknown, so the marker is expected to stay until it is seen
        // in two frames running.
        way = seen == frame - 1 ? next - place : Point3();
        place = next;
        seen = frame;
    }

  private:
    Point3 place, way;
    int seen = -1;
};

// As long as both go on from where they were.
struct Run {
    // The run goes up to end but doesn't include it.
    int first, end;
    bool isExchanged;    // since the first run
    bool jumps = false;  // it began with one that came where it wasn't expected, or where the other was
    bool showsBoth = false;
};

std::vector<Run> FindRuns(const MarkerPlaces& a, const MarkerPlaces& b, float apart) {
    constexpr float CLEARLY = 0.25f;
    // The places of b are read and swapped by the same frame numbers, so both tracks must be
    // equally long.
    const int count = int(a.size());
    std::vector<Run> runs = {{0, count, false}};
    Course courses[2];
    bool isExchanged = false;
    for (int i = 0; i < count; ++i) {
        const MarkerPlaces* places[2] = {&a, &b};
        // From here places[k] is the track on which course k is believed to go on, not always a or
        // b.
        if (isExchanged) std::swap(places[0], places[1]);
        const std::optional<Point3> expected[2] = {courses[0].At(i), courses[1].At(i)};
        const bool isKnown = expected[0] && expected[1];
        const auto isWhere = [&](int k, const std::optional<Point3>& place) {
            return place && Length((*places[k])[size_t(i)] - *place) < CLEARLY * apart;
        };
        bool isAnew = false, jumps = false;
        // With only one course known, or none, the two can't be weighed against each other, so
        // each seen marker is judged by itself.
        for (int k = 0; k < 2 && !isKnown; ++k) {
            if (!IsSeen(*places[k], i)) continue;
            isAnew |= !expected[k];
            // A jump is a marker away from its own course or, if it has none, close to the
            // other's.
            jumps |= expected[k] ? !isWhere(k, expected[k]) : isWhere(k, expected[1 - k]);
        }
        float own = 0, others = 0;
        for (int k = 0; k < 2 && isKnown; ++k) {
            if (!IsSeen(*places[k], i)) continue;
            const Point3& place = (*places[k])[size_t(i)];
            own += Length(place - *expected[k]);
            others += Length(place - *expected[1 - k]);
        }
        // If the places are 8 off their own courses in sum and 1 off the other's, 1 is less than a
        // quarter of 8 and the tracks were exchanged. When both fit exactly, or a course isn't
        // known, this stays false.
        const bool isOther = others < CLEARLY * own;
        jumps |= isOther;
        if (isOther) {
            isExchanged = !isExchanged;
            // Swapped at once, so that the courses below go on with the right markers in this same
            // frame.
            std::swap(places[0], places[1]);
        }
        if (isAnew || jumps) {
            // In frame 0 this leaves an empty run in front, which TakeBack passes over, as it
            // neither jumps nor shows both.
            runs.back().end = i;
            runs.push_back({i, count, isExchanged, jumps});
        }
        runs.back().showsBoth |= IsSeen(a, i) && IsSeen(b, i);
        for (int k = 0; k < 2; ++k)
            if (IsSeen(*places[k], i)) courses[k].GoTo((*places[k])[size_t(i)], i);
    }
    return runs;
}

// Where others on it expect a marker.
class BodyPart {
  public:
    BodyPart(const std::vector<MarkerPlaces>& all, size_t marker) {
        for (size_t other : FindCompanions(all, marker)) {
            constexpr size_t ENOUGH = 4;
            if (companions.size() == ENOUGH) break;
            companions.push_back({other, MeasureDistance(all[marker], all[other])});
        }
    }

    // How much farther off than it is the marker would be at the other's places, in distances between the
    // two. Where one isn't seen, the other's place alone fits or doesn't: what it usually plays says nothing.
    float LossBy(const std::vector<MarkerPlaces>& all, size_t marker, size_t other, float usuallyApart,
                 const Run& run) const {
        constexpr int LOOKS = 100;
        // A run of 450 frames is looked at in every fifth, which makes 90 looks.
        const size_t step = size_t((run.end - run.first) / LOOKS + 1);
        float loss = 0, apart = 0;
        for (const auto& [companion, distance] : companions) {
            // The other marker can't bear witness: its own place is what is in question.
            if (companion == other) continue;
            for (size_t i = size_t(run.first); i < size_t(run.end); i += step) {
                const Point3 &own = all[marker][i], &others = all[other][i], &from = all[companion][i];
                const bool isSeen = own.x != kDropout, isOtherSeen = others.x != kDropout;
                if (from.x == kDropout || (!isSeen && !isOtherSeen)) continue;
                // With a median of 10 and a play of 0.1, a marker at 12 is 1 too far off. If both
                // are seen, the full 2 counts, since the two are compared with each other.
                const float usual = isSeen && isOtherSeen ? 0 : distance.play * distance.median;
                const auto farOff = [&](const Point3& place) {
                    return std::max(std::abs(Length(place - from) - distance.median) - usual, 0.0f);
                };
                // The sum is above 0 where the marker's own places fit better and below 0 where
                // the other's do.
                if (isOtherSeen) loss += farOff(others);
                if (isSeen) loss -= farOff(own);
                apart += isSeen && isOtherSeen ? Length(own - others) : usuallyApart / 2;
            }
        }
        // Without a single usable look the answer is 0, which TakeBack takes as knowing nothing.
        return apart > 0 ? loss / apart : 0;
    }

  private:
    std::vector<std::pair<size_t, MarkerDistance>> companions;
};

class Exchanges {
  public:
    explicit Exchanges(std::vector<MarkerPlaces>& all) : all(all) {
        for (size_t marker = 0; marker < all.size(); ++marker) parts.emplace_back(all, marker);
    }

    void TakeBack(size_t a, size_t b) {
        const float apart = MeasureDistance(all[a], all[b]).median;
        if (apart == 0) return;
        const std::vector<Run> runs = FindRuns(all[a], all[b], apart);
        int frames[2] = {0, 0};
        for (const Run& run : runs) frames[run.isExchanged] += run.end - run.first;
        // With equally many frames in both states, the unexchanged one counts as the rarer.
        const bool rarer = frames[1] < frames[0];
        std::vector<Run> exchanged;
        for (const Run& run : runs) {
            // Two on one wrist are as far from everything: then it counts how they go on, if both were seen.
            constexpr float CLEARLY = 0.25f;
            if (!run.showsBoth && !run.jumps) continue;
            const float loss =
                parts[a].LossBy(all, a, b, apart, run) + parts[b].LossBy(all, b, a, apart, run);
            const bool goesOnExchanged =
                run.showsBoth && loss != 0 && frames[1] > 0 && run.isExchanged == rarer;
            // A loss of -0.6 exchanges the run and one of 0.6 keeps it. One of -0.1 is unclear, so
            // the run is exchanged only if it is in the rarer state.
            if (std::abs(loss) > CLEARLY ? loss < 0 : goesOnExchanged) exchanged.push_back(run);
        }
        // Swapping waits until all runs are judged, because LossBy reads these same places.
        for (const Run& run : exchanged)
            std::swap_ranges(all[a].begin() + run.first, all[a].begin() + run.end,
                             all[b].begin() + run.first);
        if (exchanged.empty()) return;
        // The distances were measured with the exchanged stretches in them, so both parts are
        // measured anew for the pairs still to come.
        parts[a] = BodyPart(all, a);
        parts[b] = BodyPart(all, b);
    }

  private:
    std::vector<MarkerPlaces>& all;
    std::vector<BodyPart> parts;
};

}  // namespace

void TakeBackMarkerExchanges(Capture& capture) {
    std::vector<MarkerPlaces> all;
    for (const CaptureTrack& track : capture.tracks) all.push_back(track.positions);
    Exchanges exchanges(all);
    for (size_t a = 0; a < all.size(); ++a)
        for (size_t b = a + 1; b < all.size(); ++b) exchanges.TakeBack(a, b);
    for (size_t t = 0; t < all.size(); ++t) capture.tracks[t].positions = std::move(all[t]);
}

}  // namespace kavel
