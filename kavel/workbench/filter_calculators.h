// Convolutions of a track's samples with a short kernel.
//
//     LinearQuatFilterCalculator blur;
//     SetBinomialKernel(5, 1, blur);
//     blur.SetInput(samples);
//     blur.Calculate(filter);
//     ... blur.GetOutput();   // as many samples, at the same times
//
// Beyond either end the samples run back: the end samples are mirrors. With less than three rotations, or
// without a position, there is no output.
#pragma once

#include <vector>

#include "kavel/workbench/sample_arrays.h"

namespace kavel {

class BasicFilter;

// Where sample i of `count` is found; beyond an end it is mirrored there.
int MirroredIndex(int i, int count);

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
    virtual void SetInput(const QuatTime& samples);
    const QuatTime& GetOutput() const { return output; }

  protected:
    QuatTime input;  // neighbours have the same sign
    QuatTime output;
    std::vector<Quat> increments;  // logarithms of the turns from sample to sample; the last one runs back
};

// Works on the turns between neighbouring samples.
class LinearQuatFilterCalculator : public QuatFilterCalculator {
  public:
    void SetKernel(const std::vector<float>& coefficients) override;
    void Calculate(const BasicFilter& filter) override;

  private:
    std::vector<float> incrementWeights;  // those of the turns that lead from the middle to each tap
};

// Works on the way that the rotation goes, and lets a NonLinearQuatFilter weigh the samples around each one anew.
// Three passes.
class NonLinearQuatFilterCalculator : public QuatFilterCalculator {
  public:
    void SetInput(const QuatTime& samples) override;
    void Calculate(const BasicFilter& filter) override;

  private:
    void CalculatePass(const BasicFilter& filter);

    std::vector<Quat> path;  // sums of the increments, from zero at the first sample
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
