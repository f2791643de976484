#include "kavel/workbench/filter_calculators.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "kavel/workbench/filters.h"

namespace kavel {
namespace {

constexpr int kFewestRotations = 3;
constexpr int kPasses = 3;

bool IsFinite(const Quat& q) {
    return std::isfinite(q.x) && std::isfinite(q.y) && std::isfinite(q.z) && std::isfinite(q.w);
}

bool IsFinite(const Point3& p) {
    return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
}

constexpr Quat kNoTurn(0, 0, 0, 0);

}  // namespace

int MirroredIndex(int i, int count) {
    if (i < 0) i = -i;
    if (i >= count) i = 2 * count - i - 2;
    return std::clamp(i, 0, count - 1);
}

void QuatFilterCalculator::SetKernel(const std::vector<float>& coefficients) {
    kernel = coefficients;
    kernel.resize(std::max<size_t>(kernel.size(), 3) | 1);
}

void QuatFilterCalculator::SetInput(const QuatTime& samples) {
    input = samples;
    output.samples.clear();
    increments.clear();
    const int count = int(input.samples.size());
    if (count < kFewestRotations) return;
    output = input;
    std::vector<Quat>& q = input.samples;
    for (int i = 1; i < count; ++i) {
        q[i] = MakeClosest(q[i], q[i - 1]);
        increments.push_back(LogN(Inverse(q[i - 1]) * q[i]));
    }
    increments.push_back(LogN(Inverse(q[count - 1]) * q[count - 2]));
}

void LinearQuatFilterCalculator::SetKernel(const std::vector<float>& coefficients) {
    QuatFilterCalculator::SetKernel(coefficients);
    const int half = GetWidth() / 2;
    incrementWeights.assign(2 * half, 0);
    for (int k = 0; k < half; ++k) {
        incrementWeights[k] = -std::accumulate(kernel.begin(), kernel.begin() + k + 1, 0.0f);
        incrementWeights[half + k] = std::accumulate(kernel.begin() + half + k + 1, kernel.end(), 0.0f);
    }
}

void LinearQuatFilterCalculator::Calculate(const BasicFilter&) {
    const int count = int(increments.size());
    const int half = GetWidth() / 2;
    for (int i = 0; i < count; ++i) {
        Quat turn = kNoTurn;
        for (int k = -half; k < half; ++k)
            turn = turn + incrementWeights[k + half] * increments[MirroredIndex(i + k, count)];
        Quat filtered = input.samples[i] * Exp(turn);
        if (!IsFinite(filtered)) filtered = input.samples[i];
        output.samples[i] = i > 0 ? MakeClosest(filtered, output.samples[i - 1]) : filtered;
    }
}

void NonLinearQuatFilterCalculator::SetInput(const QuatTime& samples) {
    QuatFilterCalculator::SetInput(samples);
    path.assign(increments.size(), kNoTurn);
    for (size_t i = 1; i < path.size(); ++i) path[i] = path[i - 1] + increments[i - 1];
}

void NonLinearQuatFilterCalculator::Calculate(const BasicFilter& filter) {
    for (int pass = 0; pass < kPasses; ++pass) {
        if (pass > 0) SetInput(QuatTime(output));
        CalculatePass(filter);
    }
}

void NonLinearQuatFilterCalculator::CalculatePass(const BasicFilter& filter) {
    const auto* adaptive = dynamic_cast<const NonLinearQuatFilter*>(&filter);
    const int count = int(path.size());
    const int width = GetWidth();
    std::vector<float> weights;
    for (int i = 0; i < count; ++i) {
        weights = kernel;
        if (adaptive) adaptive->AdaptWeights(i, path, weights);
        float sum = 0;
        for (int k = 0; k < width; ++k) sum += weights[k] *= kernel[k];
        Quat place = kNoTurn;
        for (int k = 0; k < width; ++k)
            place = place + weights[k] / sum * path[MirroredIndex(i + k - width / 2, count)];
        Quat filtered = input.samples[i] * Exp(place - path[i]);
        if (!IsFinite(filtered)) filtered = input.samples[i];
        output.samples[i] = i > 0 ? MakeClosest(filtered, output.samples[i - 1]) : filtered;
    }
}

void PosFilterCalculator::Calculate(const BasicFilter&) {
    output = input;
    const int count = int(input.samples.size());
    const int width = GetWidth();
    // A way goes on beyond its ends: one that turned back there would pull them inwards.
    const auto placeAt = [&](int i) {
        const Point3& place = input.samples[MirroredIndex(i, count)];
        if (i < 0) return 2 * input.samples.front() - place;
        return i < count ? place : 2 * input.samples.back() - place;
    };
    for (int i = 0; i < count; ++i) {
        Point3 sum;
        for (int k = 0; k < width; ++k) sum += kernel[k] * placeAt(i + k - width / 2);
        if (IsFinite(sum)) output.samples[i] = sum;
    }
}

}  // namespace kavel
