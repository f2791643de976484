/*
 * Keeps marked times with a selection flag for each and draws them as vertical lines over a graph.
 * Times change only through SetResults, which rebuilds the flags, so both vectors keep one length
 * and share their indices.
 */
#include "kavel/workbench/analyses.h"

#include <algorithm>
#include <cmath>

#include "platform/windows/drawing.h"

namespace kavel {

std::unique_ptr<OurBaseAnalysis> OurBaseAnalysis::Clone() const {
    return std::make_unique<OurBaseAnalysis>(results);
}

void OurBaseAnalysis::SetResults(std::vector<int> times) {
    results = std::move(times);
    DeselectAll();
}

void OurBaseAnalysis::SelectTime(int t) {
    const auto found = std::find(results.begin(), results.end(), t);
    if (found != results.end()) selected[found - results.begin()] = true;
}

bool OurBaseAnalysis::Draw(HDC dc, const RECT& graph, float timeZoom, int timeScroll) const {
    if (results.empty()) return false;
    constexpr int kWidth = 2;
    const HPEN plain = CreatePen(PS_SOLID, kWidth, RGB(156, 128, 0));
    const HPEN bright = CreatePen(PS_SOLID, kWidth, RGB(255, 230, 0));
    const HGDIOBJ former = SelectObject(dc, plain);
    for (size_t i = 0; i < results.size(); ++i) {
        SelectObject(dc, selected[i] ? bright : plain);
        // Rounds to the nearest pixel, then scrolls: time 100 at zoom 0.25 and scroll 5 gives 25 -
        // 5 = 20.
        const int x = int(std::floor(double(results[i]) * timeZoom + 0.5)) - timeScroll;
        MoveToEx(dc, x, graph.bottom, nullptr);
        LineTo(dc, x, graph.top);
    }
    // A pen must not be deleted while it is selected into the device context.
    SelectObject(dc, former);
    DeleteObject(plain);
    DeleteObject(bright);
    return true;
}

}  // namespace kavel
