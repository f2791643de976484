#include "kavel/mocap/key_refinement.h"

#include <algorithm>
#include <vector>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/mocap/reduced_keys.h"

namespace kavel {
namespace {

struct Worst {
    float error = 0;
    int time = 0;
};

class Refinement {
  public:
    Refinement(ReducedKeys& keys, float tolerance, int spacing)
        : keys(keys), tolerance(tolerance), gap(std::max(spacing, 1) * KavGetTicksPerFrame()) {}

    // Returns how many keys there are then. They never get denser than frames.
    int Refine(int first, int end) {
        KeyTrack& track = keys.Track();
        const int last = std::min(end, track.GetNumKeys() - 1);
        const int frames = (track.keys[last].time - track.keys[first].time) / KavGetTicksPerFrame();
        for (int linkTrack = 0; linkTrack < keys.LinkTracks(); ++linkTrack) {
            while (end - first < frames) {
                const Worst worst = FindWorst(first, end, linkTrack);
                if (!(worst.error > 0)) break;
                const int former = track.GetNumKeys();
                const bool wasKey = track.HasLinkKeyAtTime(worst.time, LinkTrackBit(linkTrack));
                keys.PutBack(worst.time, linkTrack);
                const int added = track.GetNumKeys() - former;
                end += added;
                if (worst.error <= tolerance || (added == 0 && wasKey)) break;
            }
            end += PutBackWhatWasMissed(first, end, linkTrack);
        }
        return end - first;
    }

    void PutBackWhatWasMissed(int first, int end) {
        for (int linkTrack = 0; linkTrack < keys.LinkTracks(); ++linkTrack)
            end += PutBackWhatWasMissed(first, end, linkTrack);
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
        const int former = track.GetNumKeys(), frame = KavGetTicksPerFrame();
        for (std::vector<int> missed;; missed.clear()) {
            const int last = std::min(end + track.GetNumKeys() - former, track.GetNumKeys() - 1);
            for (int key = first; key < last; ++key) {
                if (track.separateTracks && !track.IsKeyInLinkTrack(key, linkTrack)) continue;
                const int next = track.keys[track.NextKeyInLinkTrack(key, linkTrack)].time;
                Worst worst{tolerance, 0};
                for (int time = track.keys[key].time + gap; time <= next - gap; time += frame) {
                    const float error = keys.Error(time, linkTrack);
                    if (error > worst.error) worst = {error, time};
                }
                if (worst.error > tolerance) missed.push_back(worst.time);
            }
            if (missed.empty()) return track.GetNumKeys() - former;
            for (int time : missed) keys.PutBack(time, linkTrack);
        }
    }

    ReducedKeys& keys;
    const float tolerance;
    const int gap;
};

}  // namespace

void RefineKeys(ReducedKeys& keys, float tolerance, int spacing, const int* range) {
    KeyTrack& track = keys.Track();
    int first = 0, end = track.GetNumKeys();
    if (end == 0) return;
    if (range) {
        if (range[0] >= track.GetLastKeyTime() || range[1] < track.GetFirstKeyTime()) return;
        first = track.FindKeyBeforeTime(range[0]);
        end = std::min(track.FindKeyAfterTime(range[1]) + 1, end);
    }
    Refinement refinement(keys, tolerance, spacing);
    // Links with keys of their own have their neighbours anywhere.
    if (track.separateTracks) {
        refinement.Refine(first, end);
        return;
    }
    // A few keys at a time, so that the work grows with the motion only.
    constexpr int STRETCH = 20;
    const int former = track.GetNumKeys();
    const int count = end - first, stretches = std::max(count / STRETCH, 1), length = count / stretches;
    keys.BeginStretches();
    for (int i = 0; i < stretches; ++i) {
        const int start = first + i * length;
        keys.OpenStretch(start, i + 1 < stretches ? start + length : end);
        keys.MakeContinuous();
        const int own = (i + 1 < stretches ? length : end - start);
        keys.CloseStretch(refinement.Refine(keys.StretchStart(), keys.StretchStart() + own));
    }
    keys.EndStretches();
    keys.MakeContinuous();
    // Keys of the next stretch bend the way to it.
    end += track.GetNumKeys() - former;
    refinement.PutBackWhatWasMissed(first, std::min(end, track.GetNumKeys() - 1));
}

}  // namespace kavel
