// Rectangles as the mouse meets them. Their edges belong to them.
#pragma once

#include <algorithm>

#include "platform/windows/handles.h"

namespace kavel {

inline bool IsBetween(int value, int low, int high) {
    return value >= low && value <= high;
}

inline bool Contains(const RECT& area, POINT point) {
    return IsBetween(point.x, area.left, area.right) && IsBetween(point.y, area.top, area.bottom);
}

// From corner to corner, wherever these lie.
inline RECT AreaBetween(POINT a, POINT b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

}  // namespace kavel
