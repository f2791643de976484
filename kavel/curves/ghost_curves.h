// A track's curve as it was before a filter or fixer changed it, drawn dotted behind the present one.
#pragma once

#include <vector>

#include "kavel/curves/curve_view.h"
#include "kavel/workbench/sample_arrays.h"

namespace kavel {

class GhostCurve {
  public:
    virtual ~GhostCurve() = default;
    virtual bool Draw(const CurveView& view, HDC dc) const = 0;  // false: there is nothing to draw
};

// Three values over time.
class GhostCurvePosTime : public GhostCurve {
  public:
    GhostCurvePosTime(const PosTime& samples, int axes) : samples(samples), axes(axes) {}  // 1 x, 2 y, 4 z
    bool Draw(const CurveView& view, HDC dc) const override;

  private:
    PosTime samples;
    int axes;
};

// Evenly spaced numbers.
class GhostCurveFloatVal : public GhostCurve {
  public:
    GhostCurveFloatVal(std::vector<float> values, int start, int step)
        : values(std::move(values)), start(start), step(step) {}
    bool Draw(const CurveView& view, HDC dc) const override;

  private:
    std::vector<float> values;
    int start, step;
};

}  // namespace kavel
