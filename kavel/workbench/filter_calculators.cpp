/*
 * Runs a kernel over evenly handled samples of rotations or positions. For rotations SetInput()
 * sums logarithms into a path, on which differences can be weighted like vectors, and SetOutput()
 * turns a sample by their weighted sum. The linear calculator uses the kernel as it is; the other
 * one weighs each sample's neighbours anew and feeds its result in again. Kernel and input must be
 * set before Calculate().
 */
#include "kavel/workbench/filter_calculators.h"

#include <algorithm>
#include <cmath>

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

void QuatFilterCalculator::SetKernel(const std::vector<float>& coefficients) {
    kernel = coefficients;
    // Widths 0 to 3 become 3 and 4 becomes 5, with zeros added at the end.
    kernel.resize(std::max<size_t>(kernel.size(), 3) | 1);
}

void QuatFilterCalculator::SetInput(const QuatTime& samples) {
    input = samples;
    output.samples.clear();
    path.clear();
    const int count = int(input.samples.size());
    // The path stays empty, so the loops over it do nothing.
    if (count < kFewestRotations) return;
    output = input;
    std::vector<Quat>& q = input.samples;
    path.push_back(kNoTurn);
    for (int i = 1; i < count; ++i) {
        // A quaternion and its negative are the same rotation; with the wrong sign the logarithm
        // would go the long way round.
        q[i] = MakeClosest(q[i], q[i - 1]);
        path.push_back(path[i - 1] + LogN(Inverse(q[i - 1]) * q[i]));
    }
}

void QuatFilterCalculator::SetOutput(int i, const std::vector<float>& weights) {
    const int width = int(weights.size());
    Quat turn = kNoTurn;
    // The kernel's middle falls on sample i: with width 3 and i = 5 it reads 4, 5 and 6. The
    // middle adds nothing, as its difference is zero.
    for (int k = 0; k < width; ++k)
        turn = turn + weights[k] * (PlaceOnWay(path, i + k - width / 2) - path[i]);
    Quat filtered = input.samples[i] * Exp(turn);
    if (!IsFinite(filtered)) filtered = input.samples[i];
    // Needs the output before it, so samples must be set in ascending order.
    output.samples[i] = i > 0 ? MakeClosest(filtered, output.samples[i - 1]) : filtered;
}

void LinearQuatFilterCalculator::Calculate(const BasicFilter&) {
    for (int i = 0; i < int(path.size()); ++i) SetOutput(i, kernel);
}

void NonLinearQuatFilterCalculator::Calculate(const BasicFilter& filter) {
    for (int pass = 0; pass < kPasses; ++pass) {
        if (pass > 0) SetInput(QuatTime(output));
        CalculatePass(filter);
    }
}

void NonLinearQuatFilterCalculator::CalculatePass(const BasicFilter& filter) {
    const auto* adaptive = dynamic_cast<const NonLinearQuatFilter*>(&filter);
    std::vector<float> weights;
    for (int i = 0; i < int(path.size()); ++i) {
        weights = kernel;
        if (adaptive) adaptive->AdaptWeights(i, path, weights);
        float sum = 0;
        // The kernel counts twice: without adapting, 1/4, 1/2, 1/4 become 1/16, 1/4, 1/16 and,
        // divided by their sum, 1/6, 2/3, 1/6.
        for (size_t k = 0; k < weights.size(); ++k) sum += weights[k] *= kernel[k];
        for (float& weight : weights) weight /= sum;
        SetOutput(i, weights);
    }
}

void PosFilterCalculator::Calculate(const BasicFilter&) {
    output = input;
    const int width = GetWidth();
    for (int i = 0; i < int(input.samples.size()); ++i) {
        Point3 sum;
        for (int k = 0; k < width; ++k) sum += kernel[k] * PlaceOnWay(input.samples, i + k - width / 2);
        // The output began as a copy of the input, so a sum that isn't finite leaves that sample
        // alone.
        if (IsFinite(sum)) output.samples[i] = sum;
    }
}

}  // namespace kavel
