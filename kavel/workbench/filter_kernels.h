// The kernels of the workbench's filters. Widths are in frames; an even one counts as the odd one above it.
#pragma once

namespace kavel {

class BasicFilterCalculator;

// Takes out what changes from frame to frame, and leaves slower motion alone. The width has no effect.
void SetSmoothingKernel(int width, float damping, BasicFilterCalculator& calculator);
// A mean over the neighbours, times the scale.
void SetBinomialKernel(int width, float scale, BasicFilterCalculator& calculator);
// The opposite of a blur: adds what that would take away, so many times.
void SetBoostingKernel(int width, float amount, BasicFilterCalculator& calculator);

}  // namespace kavel
