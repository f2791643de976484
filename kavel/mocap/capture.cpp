#include "kavel/mocap/capture.h"

#include <algorithm>
#include <cmath>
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

Point3 WayBetween(const Point3& from, const Point3& to) {
    return to - from;
}

// Angles in degrees, each the shorter way. Where they leap the rotation itself may go on smoothly, but no
// angles between them tell it.
Point3 TurnBetween(const Point3& from, const Point3& to) {
    constexpr float LEAP = 60;
    Point3 turn;
    for (int axis = 0; axis < 3; ++axis) {
        turn[axis] = std::remainder(to[axis] - from[axis], 360.0f);
        if (std::abs(turn[axis]) > LEAP) return {};
    }
    return turn;
}

void Resample(std::vector<Point3>& samples, int count, double step,
              Point3 (*difference)(const Point3&, const Point3&)) {
    if (samples.empty()) return;
    std::vector<Point3> resampled;
    resampled.reserve(count);
    const size_t last = samples.size() - 1;
    for (int i = 0; i < count; ++i) {
        const double place = i * step;
        const size_t frame = std::min(size_t(place), last), next = std::min(frame + 1, last);
        resampled.push_back(samples[frame] +
                            float(place - double(frame)) * difference(samples[frame], samples[next]));
    }
    samples = std::move(resampled);
}

}  // namespace

int Capture::AddTrack(std::string name) {
    tracks.emplace_back().name = std::move(name);
    return int(tracks.size()) - 1;
}

void ResampleCaptureFrames(Capture& capture, double step) {
    constexpr double ROUNDED = 0.01;  // files tell their frame time by few digits
    const double whole = std::max(std::round(step), 1.0);
    if (std::abs(step / whole - 1) < ROUNDED) step = whole;
    if (step == 1 || capture.frameCount < 1) return;
    constexpr double NEARLY = 0.01;
    const int count = int((capture.frameCount - 1) / step + NEARLY) + 1;
    for (CaptureTrack& track : capture.tracks) {
        Resample(track.positions, count, step, WayBetween);
        Resample(track.rotations, count, step, TurnBetween);
    }
    capture.frameCount = count;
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
