/*
 * Samples a track and derives its speed, acceleration and jerk. Both ways of sampling end in
 * Derive, where each array comes from the one before, so all three have one value for each sample.
 */
#include "kavel/workbench/derivatives.h"

#include <algorithm>

#include "kavel/plugin/controllers/slave_control.h"

namespace kavel {

std::vector<float> DeriveValues(const std::vector<float>& values, int window) {
    const int count = int(values.size());
    std::vector<float> changes(count);
    for (int i = 0; i < count; ++i) {
        // The steps between two values add up to the way from the first to the last.
        const int first = std::max(i - window, 0);
        const int last = std::min(i + window, count - 1);
        // Scaled to a full window where the ends cut it short. With window 2 and values 0, 1, 2,
        // 3, 4, index 0 gives 2 * 2 / 2 = 2 and index 2 gives 4 * 2 / 4 = 2. A lone value keeps 0.
        if (last > first) changes[i] = (values[last] - values[first]) * window / (last - first);
    }
    return changes;
}

template <class Samples>
void DerivativeCalculator<Samples>::Calculate(KavSlaveControl& track, INode* reference, Interval range,
                                              int samplesPerFrame) {
    samples.SampleRange(track, reference, range, 0, samplesPerFrame, fromNodes);
    Derive(samplesPerFrame);
}

template <class Samples>
void DerivativeCalculator<Samples>::CalculateKeySpan(KavSlaveControl& track, INode* reference,
                                                     bool selectedOnly, int samplesPerFrame) {
    constexpr int kKeysAround = 3;
    if (track.NumKeys() < 2) {
        // Drops the samples of an earlier calculation, which Derive would otherwise use again.
        samples = Samples();
    } else {
        samples.SampleKeyRange(track, reference, selectedOnly, kKeysAround, samplesPerFrame, fromNodes);
    }
    Derive(samplesPerFrame);
}

template <class Samples>
void DerivativeCalculator<Samples>::Derive(int window) {
    speed.resize(samples.samples.size());
    for (size_t i = 0; i < speed.size(); ++i) speed[i] = samples.SpeedAt(int(i), window);
    accel = DeriveValues(speed, window);
    jerk = DeriveValues(accel, window);
}

// The members are defined here and not in the header, so each sample type in use must be
// instantiated here.
template class DerivativeCalculator<QuatTime>;
template class DerivativeCalculator<PosTime>;

}  // namespace kavel
