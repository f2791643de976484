#include "kavel/workbench/filter_kernels.h"

#include <algorithm>
#include <vector>

#include "kavel/workbench/filter_calculators.h"

namespace kavel {
namespace {

constexpr int kLargestOrder = 10000;  // of a mean that any motion could need

// The row of Pascal's triangle for a width, with the sum 1. It grows from the middle outward: the numbers
// themselves would soon be too large.
std::vector<double> BinomialMean(int width) {
    const int order = width < 3 ? 2 : std::min(width, kLargestOrder) / 2 * 2;
    const int middle = order / 2;
    std::vector<double> taps(order + 1, 1);
    double sum = 1;
    for (int k = middle; k < order; ++k) {
        taps[k + 1] = taps[order - k - 1] = taps[k] * (order - k) / (k + 1);
        sum += 2 * taps[k + 1];
    }
    for (double& tap : taps) tap /= sum;
    return taps;
}

}  // namespace

void SetSmoothingKernel(int, float damping, BasicFilterCalculator& calculator) {
    calculator.SetKernel({-damping / 24, damping / 6, 1 - damping / 4, damping / 6, -damping / 24});
}

void SetBinomialKernel(int width, float scale, BasicFilterCalculator& calculator) {
    std::vector<float> kernel;
    for (const double tap : BinomialMean(width)) kernel.push_back(float(scale * tap));
    calculator.SetKernel(kernel);
}

void SetBoostingKernel(int width, float amount, BasicFilterCalculator& calculator) {
    std::vector<float> kernel;
    for (const double tap : BinomialMean(width)) kernel.push_back(float(-amount * tap));
    kernel[kernel.size() / 2] += amount + 1;
    calculator.SetKernel(kernel);
}

}  // namespace kavel
