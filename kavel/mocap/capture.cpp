#include "kavel/mocap/capture.h"

#include <algorithm>
#include <utility>

#include "kavel/mocap/marker_table.h"

namespace kavel {
namespace {

template <typename Change>
void ForEachSampleList(Capture& capture, Change change) {
    for (CaptureTrack& track : capture.tracks) {
        change(track.positions);
        change(track.rotations);
    }
}

// On the ground, from the first frame to the last.
Point3 Travel(const CaptureTrack& track) {
    if (track.positions.empty()) return {};
    const Point3 way = track.positions.back() - track.positions.front();
    return {way.x, 0, way.z};
}

// The first frame of a repetition is the last one before it, and there is one repetition's first frame less
// at the end.
void Repeat(std::vector<Point3>& samples, int repetitions, const Point3& travel) {
    const size_t count = samples.size();
    if (count == 0) return;
    const size_t wanted = count + count * repetitions - 1;
    samples.reserve(wanted);
    for (size_t k = count; k < wanted; ++k)
        samples.push_back(samples[count > 1 ? k - count + 1 : 0] + travel);
}

}  // namespace

int Capture::AddTrack(std::string name) {
    tracks.emplace_back().name = std::move(name);
    return int(tracks.size()) - 1;
}

void DecimateCaptureFrames(Capture& capture, double step) {
    const int every = int(std::min(step, double(capture.frameCount)) + 0.5);
    if (every < 2) return;
    capture.frameCount /= every;
    ForEachSampleList(capture, [&](std::vector<Point3>& samples) {
        if (samples.empty()) return;
        for (int i = 0; i < capture.frameCount; ++i) samples[i] = samples[size_t(i) * every];
        samples.resize(capture.frameCount);
    });
}

Capture CropCaptureFrames(const Capture& capture, int first, int last) {
    Capture cropped = capture;
    first = std::clamp(first, 0, capture.frameCount);
    last = std::clamp(last, first, capture.frameCount);
    cropped.frameCount = last - first;
    ForEachSampleList(cropped, [&](std::vector<Point3>& samples) {
        if (!samples.empty()) samples = std::vector(samples.begin() + first, samples.begin() + last);
    });
    return cropped;
}

Capture LoopCaptureMotion(const Capture& capture, int repetitions) {
    Capture looped = capture;
    if (repetitions < 1 || capture.frameCount < 1) return looped;
    const Point3 travel = Travel(capture.Marker(marker::RFWT));
    for (CaptureTrack& track : looped.tracks) {
        Repeat(track.positions, repetitions, capture.hasMarkerData ? travel : Travel(track));
        Repeat(track.rotations, repetitions, {});
    }
    looped.frameCount = (repetitions + 1) * capture.frameCount - 1;
    return looped;
}

}  // namespace kavel
