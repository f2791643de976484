// Convolutions of a track's samples with a short kernel.
//
//     LinearQuatFilterCalculator blur;
//     SetBinomialKernel(5, 1, blur);
//     blur.SetInput(samples);
//     blur.Calculate(filter);
//     ... blur.GetOutput();   // as many samples, at the same times
//
// With less than three rotations, or without a position, there is no output.
#pragma once

#include <algorithm>
#include <vector>

#include "kavel/workbench/sample_arrays.h"

namespace kavel {

class BasicFilter;

// Beyond its ends a way goes on as it came there. One that turned back would pull them inwards.
template <class Place>
Place PlaceOnWay(const std::vector<Place>& way, int i) {
    const int last = int(way.size()) - 1;
    if (i < 0) return 2 * way.front() - way[std::min(-i, last)];
    return i <= last ? way[i] : 2 * way.back() - way[std::max(2 * last - i, 0)];
}

class BasicFilterCalculator {
  public:
    virtual ~BasicFilterCalculator() = default;
    virtual void SetKernel(const std::vector<float>& coefficients) { kernel = coefficients; }
    int GetWidth() const { return int(kernel.size()); }
    virtual void Calculate(const BasicFilter& filter) = 0;

  protected:
    std::vector<float> kernel;
};

class QuatFilterCalculator : public BasicFilterCalculator {
  public:
    // Always an odd number, and at least three: what the caller leaves out counts nothing.
    void SetKernel(const std::vector<float>& coefficients) override;
    void SetInput(const QuatTime& samples);
    const QuatTime& GetOutput() const { return output; }

  protected:
    // Sample i turned by the mean of the ways from it to those around it.
    void SetOutput(int i, const std::vector<float>& weights);

    QuatTime input;  // neighbours have the same sign
    QuatTime output;
    std::vector<Quat> path;  // sums of the logarithms of the turns from sample to sample
};

class LinearQuatFilterCalculator : public QuatFilterCalculator {
  public:
    void Calculate(const BasicFilter& filter) override;
};

// Lets a NonLinearQuatFilter weigh the samples around each one anew. Three passes.
class NonLinearQuatFilterCalculator : public QuatFilterCalculator {
  public:
    void Calculate(const BasicFilter& filter) override;

  private:
    void CalculatePass(const BasicFilter& filter);
};

class PosFilterCalculator : public BasicFilterCalculator {
  public:
    void SetInput(const PosTime& samples) { input = samples; }
    void Calculate(const BasicFilter& filter) override;
    const PosTime& GetOutput() const { return output; }

  private:
    PosTime input;
    PosTime output;
};

}  // namespace kavel
