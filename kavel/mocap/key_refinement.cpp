#include "kavel/mocap/key_refinement.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "kavel/mocap/reduced_keys.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

struct Worst {
    float error = 0;
    int time = 0;
};

class Refinement {
  public:
    Refinement(ReducedKeys& keys, const RefinementLimits& limits, bool hasKeys)
        : keys(keys),
          tolerance(limits.tolerance),
          farOff(std::max(limits.farOff, tolerance)),
          gap(std::max(limits.spacing, 1) * GetTicksPerFrame()),
          hasKeys(hasKeys) {}

    // Returns how many keys there are then. They never get denser than frames.
    int Refine(int first, int end) {
        KeyTrack& track = keys.Track();
        const int last = std::min(end, track.GetNumKeys() - 1);
        const int frames = (track.keys[last].time - track.keys[first].time) / GetTicksPerFrame();
        for (int linkTrack = 0; linkTrack < keys.LinkTracks(); ++linkTrack) {
            while (!hasKeys && end - first < frames) {
                const Worst worst = FindWorst(first, end, linkTrack);
                if (!(worst.error > 0)) break;
                const int former = track.GetNumKeys();
                const bool wasKey = track.HasLinkKeyAtTime(worst.time, LinkTrackBit(linkTrack));
                keys.PutBack(worst.time, linkTrack);
                keys.MakeContinuous();
                const int added = track.GetNumKeys() - former;
                end += added;
                if (worst.error <= tolerance || (added == 0 && wasKey)) break;
            }
            if (track.separateTracks) end += PutBackWhatWasMissed(first, end, linkTrack);
        }
        return track.separateTracks ? end - first : PutBackWhatWasMissed(first, end);
    }

    // A key of all links bends the way of each: they are looked at together.
    int PutBackWhatWasMissed(int first, int end) {
        return end - first + PutBackWhatWasMissed(first, end, ReducedKeys::ALL_LINKS);
    }

  private:
    Worst FindWorst(int first, int end, int linkTrack) {
        KeyTrack& track = keys.Track();
        Worst worst;
        const auto sample = [&](int time) {
            time = RoundToFrame(time);
            const float error = keys.Error(time, linkTrack);
            if (error > worst.error) worst = {error, time};
        };
        for (int key = first; key < end; ++key) {
            if (track.separateTracks && !track.IsKeyInLinkTrack(key, linkTrack)) continue;
            const int time = track.keys[key].time;
            const int length = track.keys[track.NextKeyInLinkTrack(key, linkTrack)].time - time;
            if (length >= 3 * gap) {
                sample(time + int(0.333 * length));
                sample(time + int(0.666 * length));
            } else if (length >= 2 * gap) {
                sample(time + length / 2);
            }
        }
        return worst;
    }

    // A move that begins and ends where the motion is anyway, such as a whole turn, may lie between the
    // samples. Returns how many keys there are more.
    int PutBackWhatWasMissed(int first, int end, int linkTrack) {
        KeyTrack& track = keys.Track();
        const int former = track.GetNumKeys(), frame = GetTicksPerFrame();
        std::vector<int> added;
        for (std::vector<int> missed;; added = std::exchange(missed, {})) {
            const int last = std::min(end + track.GetNumKeys() - former, track.GetNumKeys() - 1);
            for (int key = first; key < last; ++key) {
                if (track.separateTracks && !track.IsKeyInLinkTrack(key, linkTrack)) continue;
                const int next = track.keys[track.NextKeyInLinkTrack(key, linkTrack)].time;
                if (!IsNear(added, key)) continue;
                const int start = track.keys[key].time;
                Worst worst;
                int time = RoundToFrame(start);  // the reference tells nothing between frames
                if (time <= start) time += frame;
                for (; time < next; time += frame) {
                    const bool isClose = time < start + gap || time > next - gap;
                    const float error = keys.Error(time, linkTrack);
                    if (error > std::max(worst.error, isClose ? farOff : tolerance)) worst = {error, time};
                }
                if (worst.error > 0) missed.push_back(worst.time);
            }
            if (missed.empty()) return track.GetNumKeys() - former;
            for (int time : missed) keys.PutBack(time, std::max(linkTrack, 0));
            keys.MakeContinuous();
        }
    }

    // Two keys on each side shape a segment: what lies farther from those that were put back is as it was.
    bool IsNear(const std::vector<int>& added, int key) {
        constexpr int AROUND = 1;
        const KeyTrack& track = keys.Track();
        if (added.empty() || track.separateTracks) return true;
        const int from = track.keys[std::max(key - AROUND, 0)].time;
        const int until = track.keys[std::min(key + AROUND + 1, track.GetNumKeys() - 1)].time;
        const auto next = std::lower_bound(added.begin(), added.end(), from);
        return next != added.end() && *next <= until;
    }

    ReducedKeys& keys;
    const float tolerance, farOff;
    const int gap;
    const bool hasKeys;
};

// What the clips at the beginning or end have no keys for: the motion goes on outside the keys that there
// are. The first one may have been set where the motion was cut, in another pose than it is shown there.
void PutBackEnds(ReducedKeys& keys, float tolerance) {
    const KeyTrack &track = keys.Track(), &reference = keys.ReferenceTrack();
    if (reference.keys.empty()) return;
    const int first = reference.GetFirstKeyTime(), last = reference.GetLastKeyTime();
    const auto strays = [&](int from, int until, int link) {
        for (int t = from; t <= until; t += GetTicksPerFrame())
            if (keys.Error(t, link) > tolerance) return true;
        return false;
    };
    const auto putBack = [&](int time, int link) {
        keys.PutBack(time, link);
        keys.MakeContinuous();
    };
    for (int link = 0; link < keys.LinkTracks(); ++link) {
        if (track.keys.empty() || strays(first, track.GetFirstKeyTime(), link)) putBack(first, link);
        if (strays(track.GetLastKeyTime() + 1, last, link)) putBack(last, link);
    }
}

}  // namespace

void RefineKeys(ReducedKeys& keys, const RefinementLimits& limits, const int* range, bool hasKeys) {
    if (hasKeys) PutBackEnds(keys, limits.tolerance);
    KeyTrack& track = keys.Track();
    int first = 0, end = track.GetNumKeys();
    if (end == 0) return;
    if (range) {
        if (range[0] >= track.GetLastKeyTime() || range[1] < track.GetFirstKeyTime()) return;
        first = track.FindKeyBeforeTime(range[0]);
        end = std::min(track.FindKeyAfterTime(range[1]) + 1, end);
    }
    Refinement refinement(keys, limits, hasKeys);
    // Links with keys of their own have their neighbours anywhere.
    if (track.separateTracks) {
        refinement.Refine(first, end);
        return;
    }
    // A few keys at a time, so that the work grows with the motion only.
    constexpr int STRETCH = 20;
    const int count = end - first, stretches = std::max(count / STRETCH, 1), length = count / stretches;
    std::vector<int> ends;
    keys.BeginStretches();
    for (int i = 0; i < stretches; ++i) {
        const int start = first + i * length;
        keys.OpenStretch(start, i + 1 < stretches ? start + length : end);
        keys.MakeContinuous();
        const int own = (i + 1 < stretches ? length : end - start);
        const int refined = refinement.Refine(keys.StretchStart(), keys.StretchStart() + own);
        keys.CloseStretch(refined);
        ends.push_back((ends.empty() ? first : ends.back()) + refined);
    }
    keys.EndStretches();
    // Keys of the next stretch have bent the way to it.
    constexpr int NEAR = 3;
    keys.BeginStretches();
    for (int i = 0, done = first; i + 1 < stretches; ++i) {
        const int start = std::max(ends[i] - NEAR, done);
        done = std::min(ends[i] + NEAR, ends.back());
        if (start >= done) continue;
        keys.OpenStretch(start, done);
        keys.MakeContinuous();
        keys.CloseStretch(
            refinement.PutBackWhatWasMissed(keys.StretchStart(), keys.StretchStart() + done - start));
    }
    keys.EndStretches();
    keys.MakeContinuous();
}

}  // namespace kavel
