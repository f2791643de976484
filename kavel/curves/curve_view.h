// Where a curve editor shows times and values.
#pragma once

#include <cmath>
#include <cstdlib>

#include "platform/host/track_view/track_requests.h"

namespace kavel {

struct CurveView {
    ParamDimension* dimension;  // may be null
    RECT graph;
    float timeZoom;  // pixels per tick
    int timeScroll;
    float valueZoom;  // pixels per displayed unit
    int valueScroll;

    int X(int t) const { return Round(t * double(timeZoom)) - timeScroll; }
    int Y(float value) const { return Height() - valueScroll - Round(ToDisplay(value) * double(valueZoom)); }
    int Time(int x) const { return timeZoom != 0 ? Round((double(x) + timeScroll) / timeZoom) : 0; }
    float Value(int y) const {
        return valueZoom != 0 ? FromDisplay((Height() - float(y) - valueScroll) / valueZoom) : 0;
    }

    float ToDisplay(float value) const { return dimension ? dimension->ToDisplay(value) : value; }
    float FromDisplay(float value) const { return dimension ? dimension->FromDisplay(value) : value; }
    int Height() const { return std::abs(graph.bottom - graph.top); }

  private:
    // What lies far outside the graph stays there.
    static int Round(double value) {
        constexpr double MOST = 1 << 28;
        return static_cast<int>(std::floor(std::fmin(std::fmax(value, -MOST), MOST) + 0.5));
    }
};

}  // namespace kavel
