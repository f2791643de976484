/*
 * Finds the frames in which a track moves or turns unusually fast, by the derivative that the
 * limits choose. Run samples the track as rotations or positions, takes the values far above the
 * mean and turns their indices into times. Rotation times also pass through Sift, where the spike
 * detector keeps only turns that reverse.
 */
#include <algorithm>
#include <cmath>
#include <type_traits>

#include "kavel/engine/rig/leg_length.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/workbench/analyses.h"
#include "kavel/workbench/derivatives.h"

namespace kavel {
namespace {

// What lies that far above the mean. Values that hardly differ hold no noise.
std::vector<int> FindOutliers(const std::vector<float>& values, float deviation, float leastSpread) {
    constexpr int kFewestValues = 3;
    const int count = int(values.size());
    if (count < kFewestValues) return {};
    double sum = 0, squares = 0;
    for (const float value : values) sum += value;
    const double mean = sum / count;
    for (const float value : values) squares += (value - mean) * (value - mean);
    // For 1, 1, 1, 1 and 6 the mean is 2 and the spread is sqrt(20 / 4), about 2.24. The 6 lies 4
    // above the mean, so it is found with a deviation of 1.5 (3.35) but not with 2 (4.47). Values
    // far below the mean don't count.
    const double spread = std::sqrt(squares / (count - 1));
    std::vector<int> found;
    if (!(spread > leastSpread)) return found;
    for (int i = 0; i < count; ++i) {
        if (values[i] - mean > deviation * spread) found.push_back(i);
    }
    return found;
}

}  // namespace

template <class Samples>
void NoiseAnalysis::Run(KavSlaveControl& track, const Interval* range, bool selectedOnly) {
    constexpr float kLeastAngularSpread = 0.0001f, kLeastSpread = 1e-5f;  // in degrees, and of a leg's length
    constexpr bool kIsRotation = std::is_same_v<Samples, QuatTime>;
    DerivativeCalculator<Samples> calculator(!kIsRotation);
    if (range) {
        calculator.Calculate(track, refNode, *range, 1);
    } else {
        calculator.CalculateKeySpan(track, refNode, selectedOnly, 1);
    }
    const Samples& samples = calculator.GetSamples();
    // Positions are measured against the leg, so that a rig's size doesn't decide what counts as
    // noise.
    const float leastSpread =
        kIsRotation ? kLeastAngularSpread : kLeastSpread * GetLegLength(*track.master->records.record);
    std::vector<int> times;
    for (const int i :
         FindOutliers(calculator.GetDerivative(limits.noiseType), limits.deviation, leastSpread))
        times.push_back(samples.start + i * samples.frameTicks);
    if constexpr (kIsRotation) Sift(times, samples);
    SetResults(times);
}

void NoiseAnalysis::Analyze(KavSlaveControl& track, const Interval& range) {
    limits.angular ? Run<QuatTime>(track, &range, false) : Run<PosTime>(track, &range, false);
}

void NoiseAnalysis::AnalyzeTrack(KavSlaveControl& track, bool selectedOnly) {
    limits.angular ? Run<QuatTime>(track, nullptr, selectedOnly) : Run<PosTime>(track, nullptr, selectedOnly);
}

void SpikeDetector::Sift(std::vector<int>& times, const QuatTime& rotations) const {
    const std::vector<Quat>& q = rotations.samples;
    std::erase_if(times, [&](int t) {
        // This reverses the step from index to time in Run. The first and last samples lack a
        // neighbour on one side and can't show a reversal.
        const int i = (t - rotations.start) / rotations.frameTicks;
        if (i < 1 || i + 1 >= int(q.size())) return true;
        // Both steps are taken the short way round. Angles of 0, 10 and 0 degrees about one axis
        // give opposite steps and a negative product, so the time stays; 0, 10 and 25 go on the
        // same way and are dropped.
        const Quat there = LogN(Inverse(q[i - 1]) * MakeClosest(q[i], q[i - 1]));
        const Quat back = LogN(Inverse(q[i]) * MakeClosest(q[i + 1], q[i]));
        return there % back > 0;
    });
}

}  // namespace kavel
