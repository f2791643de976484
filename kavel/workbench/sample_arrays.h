// The motion of one track as evenly spaced values, and the way back into keys.
//
// Samples say what they hold when they are taken. From keys: the values that curves show of them, rotations
// or angles in degrees or positions. From nodes: the node's rotation or place at each time, relative to a
// reference. They are written the same way back.
#pragma once

#include <algorithm>
#include <vector>

#include "platform/host/base/interval.h"
#include "platform/host/base/points.h"
#include "platform/host/base/quat.h"

class BitArray;
class INode;

namespace kavel {

class KavSlaveControl;

// One sample for each step from start to end.
template <class T>
struct BaseTime {
    std::vector<T> samples;
    int start = 0;
    int end = 0;
    int frameTicks = 0;  // the host's when the samples were laid out
    int step = 0;
    bool fromNodes = false;

    int TimeOf(int i) const { return start + i * step; }
    int IndexAtTime(int t) const;  // the nearest one for times outside, -1 without samples
    T GetSample(int i) const;      // the nearest one there is; without samples the default
    void SetSample(int i, const T& value);
    // Keys may lie between samples: after another frame rate, or scaled in time.
    T GetSampleAtTime(int t) const;
    void SetSampleAtTime(int t, const T& value);

    // Keeps the samples that there are. A reversed range holds none, and one too long for samples is cut to
    // the time in which the host and the track have motion.
    void LayOut(const Interval& range, int samplesPerFrame);
    void Resize(int count, int offset = 0);  // the former samples begin at the offset
    void MoveStart(int t);                   // every sample keeps its time
    void MoveEnd(int t);
};

struct QuatTime : BaseTime<Quat> {
    // The margin, in steps, widens the range.
    void SampleRange(KavSlaveControl& track, INode* reference, Interval& range, int margin,
                     int samplesPerFrame, bool fromNodes = false);
    // From the first to the last key, or to the last selected one; then the margin, in keys, widens the
    // range.
    void SampleKeyRange(KavSlaveControl& track, INode* reference, bool selectedOnly, int margin,
                        int samplesPerFrame, bool fromNodes = false);
    // How far it turns within so many samples, in degrees, as the samples around this one tell.
    float SpeedAt(int i, int halfWidth) const;

    void WriteKeys(KavSlaveControl& track, INode* reference, bool selectedOnly, bool perFrame);
    // In frames. Keys next to an interval are written too.
    void WriteKeysInIntervals(KavSlaveControl& track, INode* reference, const std::vector<Interval>& frames,
                              bool perFrame);
    void SetKeysAtSamples(KavSlaveControl& track, INode* reference, const BitArray& chosen);
};

struct PosTime : BaseTime<Point3> {
    void SampleRange(KavSlaveControl& track, INode* reference, Interval& range, int margin,
                     int samplesPerFrame, bool fromNodes = false);
    void SampleKeyRange(KavSlaveControl& track, INode* reference, bool selectedOnly, int margin,
                        int samplesPerFrame, bool fromNodes = false);
    float SpeedAt(int i, int halfWidth) const;

    void WriteKeys(KavSlaveControl& track, INode* reference, bool selectedOnly, bool perFrame);
    void WriteKeysInIntervals(KavSlaveControl& track, INode* reference, const std::vector<Interval>& frames,
                              bool perFrame);
    void SetKeysAtSamples(KavSlaveControl& track, INode* reference, const BitArray& chosen);
};

// Gives the track a key at every frame, with the motion that it has.
void KeyPerFrame(KavSlaveControl& track, Interval range);

// ---- BaseTime, which anybody may fill.

inline Point3 SampleBetween(const Point3& a, const Point3& b, float u) {
    return a + (b - a) * u;
}
inline Quat SampleBetween(const Quat& a, const Quat& b, float u) {
    return Slerp(a, MakeClosest(b, a), u);
}

template <class T>
int BaseTime<T>::IndexAtTime(int t) const {
    if (samples.empty()) return -1;
    if (t <= start || step <= 0) return 0;
    return static_cast<int>(std::min<int64_t>((int64_t(t) - start) / step, int64_t(samples.size()) - 1));
}

template <class T>
T BaseTime<T>::GetSample(int i) const {
    return samples.empty() ? T{} : samples[std::clamp<int>(i, 0, static_cast<int>(samples.size()) - 1)];
}

template <class T>
void BaseTime<T>::SetSample(int i, const T& value) {
    if (!samples.empty()) samples[std::clamp<int>(i, 0, static_cast<int>(samples.size()) - 1)] = value;
}

template <class T>
T BaseTime<T>::GetSampleAtTime(int t) const {
    const int i = IndexAtTime(t);
    const bool isBetween = i >= 0 && i + 1 < static_cast<int>(samples.size()) && t > TimeOf(i);
    return isBetween ? SampleBetween(samples[i], samples[i + 1], float(t - TimeOf(i)) / float(step))
                     : GetSample(i);
}

template <class T>
void BaseTime<T>::SetSampleAtTime(int t, const T& value) {
    const int i = IndexAtTime(t);
    SetSample(i, value);
    if (i >= 0 && t > TimeOf(i)) SetSample(i + 1, value);
}

template <class T>
void BaseTime<T>::Resize(int count, int offset) {
    count = std::max(count, 0);
    if (count == static_cast<int>(samples.size())) return;
    std::vector<T> sized(count);
    offset = std::clamp(offset, 0, count);
    const int kept = std::min<int>(static_cast<int>(samples.size()), count - offset);
    std::copy_n(samples.begin(), kept, sized.begin() + offset);
    samples = std::move(sized);
}

extern template struct BaseTime<Quat>;
extern template struct BaseTime<Point3>;

}  // namespace kavel
