// Drawing that curves share.
#pragma once

#include "kavel/curves/curve_view.h"

class Interval;

namespace kavel {

class LayerEditRange;

// Three handles on a curve and the line that the middle one bends, over the time from first to last.
void DrawLayerEditRange(LayerEditRange& range, const CurveView& view, HDC dc, int first, int last);

}  // namespace kavel
