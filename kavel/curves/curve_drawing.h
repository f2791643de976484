// Drawing that curves share.
#pragma once

#include <vector>

#include "kavel/curves/curve_view.h"

namespace kavel {

class LayerEditRange;

// A line of many short pieces. Dots run on from one to the next, as long as the pen stays.
class CurveLine {
  public:
    explicit CurveLine(HDC dc) : dc(dc) {}
    ~CurveLine() { Draw(); }
    CurveLine(const CurveLine&) = delete;
    CurveLine& operator=(const CurveLine&) = delete;

    void Begin(int x, int y);
    void Go(HPEN with, int x, int y);

  private:
    void Draw();

    HDC dc;
    HPEN pen = nullptr;
    std::vector<POINT> points;
};

// Three handles on a curve and the line that the middle one bends, over the time from first to last.
void DrawLayerEditRange(LayerEditRange& range, const CurveView& view, HDC dc, int first, int last);

}  // namespace kavel
