/*
 * Changes the length and timing of a whole capture: brings it to another frame step, cuts a range
 * out of it or joins it to itself. Resampling works in place, the other two on a copy. A list
 * without samples stays empty throughout, and the rest must hold one sample for each frame, since
 * indices are taken from frameCount. Whoever changes the lists must set frameCount to match, and
 * firstSeen where frames are dropped.
 */
#include "kavel/mocap/capture.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kavel/engine/math/scalars.h"
#include "kavel/mocap/joint_transforms.h"
#include "kavel/mocap/markers/marker_table.h"
#include "platform/host/base/quat.h"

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
    // Height is left out, or a person who ends higher than they began would climb with every
    // repetition.
    return {way.x, 0, way.z};
}

// The first frame of a repetition is the last one before it, and there is one repetition's first frame less
// at the end.
void Repeat(std::vector<Point3>& samples, int repetitions, const Point3& travel) {
    const size_t count = samples.size();
    if (count == 0) return;
    const size_t wanted = count + count * repetitions - 1;
    samples.reserve(wanted);
    // Reads from samples this loop has itself added, so the travel adds up. Of 10 samples, 10
    // takes number 1 moved once, and 19 takes number 10, which makes it moved twice. A single
    // sample must take index 0, as k - count + 1 would be the one about to be written.
    for (size_t k = count; k < wanted; ++k)
        samples.push_back(samples[count > 1 ? k - count + 1 : 0] + travel);
}

Point3 RotationBetween(const CaptureTrack& track, int frame, int next, float share) {
    constexpr float LEAP = 60;
    const Point3 from = track.rotations[frame], to = track.rotations[next];
    Point3 turn;
    bool leaps = false;
    for (int axis = 0; axis < 3; ++axis) {
        // The short way round: from 170 to -170 is a turn of 20, not of -340, and half of it gives
        // 180.
        turn[axis] = std::remainder(to[axis] - from[axis], 360.0f);
        leaps = leaps || std::abs(turn[axis]) > LEAP;
    }
    if (!leaps) return from + share * turn;

    // The joint may go on smoothly all the same: the same rotation has several angles.
    std::vector<int> axes;
    for (const CaptureChannel& channel : track.channels)
        if (channel.isRotation) axes.push_back(channel.axis);
    // Without three different axes there are no angles to work out, so the earlier frame is held.
    if (axes.size() != 3 || axes[0] == axes[1] || axes[1] == axes[2] || axes[0] == axes[2]) return from;
    const Quat start(JointRotationMatrix(track, frame));
    const Quat end = MakeClosest(Quat(JointRotationMatrix(track, next)), start);
    return AnglesAbout(axes.data(), Matrix3(Slerp(start, end, share)));
}

// between: a sample so far from one frame to the next.
template <typename Between>
void Resample(std::vector<Point3>& samples, int count, double step, Between between) {
    if (samples.empty()) return;
    std::vector<Point3> resampled;
    resampled.reserve(count);
    const int last = int(samples.size()) - 1;
    for (int i = 0; i < count; ++i) {
        const double place = i * step;
        // Past the last frame both indices are the same, and the share no longer matters.
        const int frame = std::min(int(place), last), next = std::min(frame + 1, last);
        resampled.push_back(between(frame, next, float(place - frame)));
    }
    // Replaced only now, because between reads the old samples from this same list.
    samples = std::move(resampled);
}

}  // namespace

int Capture::AddTrack(std::string name) {
    tracks.emplace_back().name = std::move(name);
    return int(tracks.size()) - 1;
}

int Capture::FirstFrameWith(std::initializer_list<int> ids) const {
    int first = 0;
    for (int id : ids) first = std::max(first, Marker(id).firstSeen);
    return std::clamp(first, 0, std::max(frameCount - 1, 0));
}

void ResampleCaptureFrames(Capture& capture, double step) {
    constexpr double ROUNDED = 0.01;  // files tell their frame time by few digits
    const double whole = std::max(std::round(step), 1.0);
    // A step of 3.99 becomes 4, but 2.5 stays and gets frames in between.
    if (std::abs(step / whole - 1) < ROUNDED) step = whole;
    if (step == 1 || capture.frameCount < 1) return;
    constexpr double NEARLY = 0.01;
    const int count = int((capture.frameCount - 1) / step + NEARLY) + 1;
    for (CaptureTrack& track : capture.tracks) {
        // Rounded up to the first new frame that isn't a guess: 10 at a step of 4 gives 3, which
        // is old frame 12.
        track.firstSeen = int(std::ceil(track.firstSeen / step));
        Resample(track.positions, count, step, [&](int frame, int next, float share) {
            return track.positions[frame] + share * (track.positions[next] - track.positions[frame]);
        });
        Resample(track.rotations, count, step, [&](int frame, int next, float share) {
            return RotationBetween(track, frame, next, share);
        });
    }
    capture.frameCount = count;
}

Capture CropCaptureFrames(const Capture& capture, int first, int last) {
    Capture cropped = capture;
    first = std::clamp(first, 0, capture.frameCount);
    // A last before the first gives an empty capture.
    last = std::clamp(last, first, capture.frameCount);
    cropped.frameCount = last - first;
    for (CaptureTrack& track : cropped.tracks) track.firstSeen = std::max(track.firstSeen - first, 0);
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
        // Markers all take the travel of one, so that they keep their distances.
        Repeat(track.positions, repetitions, capture.hasMarkerData ? travel : Travel(track));
        Repeat(track.rotations, repetitions, {});
    }
    looped.frameCount = (repetitions + 1) * capture.frameCount - 1;
    return looped;
}

}  // namespace kavel
