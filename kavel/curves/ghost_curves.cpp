/*
 * Keeps a dotted copy of a curve from before a change. CreateGhostCurves asks the handler's curve
 * for one; the ghost holds its own samples, so later edits of the curve don't reach it, and its
 * Draw sends them through the view to a dotted line.
 */
#include "kavel/curves/ghost_curves.h"

#include "kavel/curves/base_curve.h"
#include "kavel/curves/curve_drawing.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/drawing_object.h"

namespace kavel {
namespace {

template <typename Value>
void DrawDotted(const CurveView& view, HDC dc, COLORREF colour, int count, int start, int step, Value value) {
    const Drawing<HPEN> pen(CreatePen(PS_DOT, 1, colour));
    CurveLine line(dc);
    for (int i = 0; i < count; ++i) {
        const int x = view.X(start + i * step), y = view.Y(value(i));
        i == 0 ? line.Begin(x, y) : line.Go(pen, x, y);
    }
}

}  // namespace

bool GhostCurvePosTime::Draw(const CurveView& view, HDC dc) const {
    constexpr COLORREF COLOURS[] = {RGB(225, 0, 0), RGB(0, 255, 0), RGB(0, 0, 255)};
    const int count = static_cast<int>(samples.samples.size());
    if (count < 2) return false;
    for (int axis = 0; axis < 3; ++axis) {
        // The bits of axes choose the components: 5 draws x and z, since 5 & 2 is 0.
        if (!(axes & 1 << axis)) continue;
        DrawDotted(view, dc, COLOURS[axis], count, samples.start, samples.step,
                   [&](int i) { return samples.samples[i][axis]; });
    }
    return true;
}

bool GhostCurveFloatVal::Draw(const CurveView& view, HDC dc) const {
    constexpr COLORREF GREY = RGB(10, 10, 10);
    DrawDotted(view, dc, GREY, static_cast<int>(values.size()), start, step,
               [&](int i) { return values[i]; });
    return !values.empty();
}

void TVCurveHandler::DeleteGhostCurve() {
    ghost.reset();
}

// The old ghost goes first, so that none is left when there is no curve or controller to make a
// new one.
void TVCurveHandler::CreateGhostCurves() {
    DeleteGhostCurve();
    if (curve && controller) ghost = curve->MakeGhost();
    isGhostShown = false;
}

}  // namespace kavel
