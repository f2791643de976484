/*
 * Paints the handles of a layer edit range over its curve and, once the range is active, the bent
 * curve that they make. Painting also moves the range on: it may switch it on, fit the handles
 * into the window and rebuild its curves, and these steps must come before what they change is
 * drawn.
 */
#include "kavel/curves/curve_drawing.h"
#include "kavel/curves/layer_edit_range.h"
#include "kavel/curves/value_curve.h"
#include "kavel/plugin/drawing_object.h"

namespace kavel {

void DrawLayerEditRange(LayerEditRange& range, const CurveView& view, HDC dc, int first, int last) {
    const ValueBaseCurve& curve = *range.curve;
    if (curve.samples.samples.empty()) return;
    // SetEnabled keeps the wish but stays idle while the track has fewer than two keys, so each
    // paint tries again.
    if (range.enabled && range.state == LayerEditRange::IDLE) range.SetEnabled(true);
    if (range.state == LayerEditRange::IDLE) return;
    if (range.fitPending) range.FitToWindow(first, last);

    const auto brushFor = [](bool isSelected) {
        return GetStockObject(isSelected ? WHITE_BRUSH : LTGRAY_BRUSH);
    };
    const auto drawEnd = [&](int t, bool isSelected) {
        constexpr int SIZE = 8;
        const Drawn brush(dc, brushFor(isSelected));
        for (int axis = 0; axis < 3; ++axis) {
            const int x = view.X(t), y = view.Y(curve.GetValueAt(t)[axis]);
            if (curve.IsShown(axis)) Rectangle(dc, x - SIZE, y - SIZE, x + SIZE, y + SIZE);
        }
    };
    const Drawn outline(dc, GetStockObject(BLACK_PEN));
    drawEnd(range.handles.startTime, range.startSelected);
    // Until the end is placed, endTime may still be -1 or left from an earlier range.
    if (range.state != LayerEditRange::START_PLACED) drawEnd(range.handles.endTime, range.endSelected);
    if (range.state != LayerEditRange::ACTIVE) return;

    // Drags just mark the curves dirty; without this the middle handle and the line would show the
    // state before the drag.
    range.BringUpToDate();
    const Drawing<HPEN> bent(CreatePen(PS_SOLID, 2, RGB(225, 255, 0)));
    const PosTime& displaced = range.displacedCurve;
    for (int axis = 0; axis < 3; ++axis) {
        if (!curve.IsShown(axis)) continue;
        constexpr int WIDTH = 3, HEIGHT = 12;
        const int middle = range.handles.middleTime, x = view.X(middle),
                  y = view.Y(displaced.GetSampleAtTime(middle)[axis]);
        const Drawn brush(dc, brushFor(range.middleSelected[axis]));
        Ellipse(dc, x - WIDTH, y - HEIGHT, x + WIDTH, y + HEIGHT);
        const Drawn line(dc, HGDIOBJ(HPEN(bent)));
        for (int i = 0; i < int(displaced.samples.size()); ++i) {
            const int atX = view.X(displaced.TimeOf(i)), atY = view.Y(displaced.samples[i][axis]);
            i == 0 ? MoveToEx(dc, atX, atY, nullptr) : LineTo(dc, atX, atY);
        }
    }
}

}  // namespace kavel
