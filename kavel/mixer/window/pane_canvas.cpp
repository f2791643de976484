/*
 * Draws a pane's shapes and text into a picture of just the visible part: callers give pane
 * coordinates, which are shifted by the corner of visible. The constructor sets the drawing mode,
 * background mode and font that the other methods rely on, so a method that changes the drawing
 * mode must set it back. Pens and brushes are created on first use, kept in tools and deleted with
 * the canvas, so their handles must not outlive it.
 */
#include "kavel/mixer/window/pane_canvas.h"

#include <algorithm>

#include "platform/host/core/core_interface.h"
#include "platform/host/panels/look.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

enum ToolKind { SolidPen, DottedPen, SolidBrush, HatchBrush };

}  // namespace

PaneCanvas::PaneCanvas(HDC dc, const RECT& visible) : dc(dc), visible(visible) {
    SetROP2(dc, R2_COPYPEN);
    // Keeps the gaps of dotted lines, hatching and text from being filled with the background
    // colour.
    SetBkMode(dc, TRANSPARENT);
    SelectObject(dc, GetCOREInterface()->ApplicationFont());
}

PaneCanvas::~PaneCanvas() {
    // Stock tools replace ours first, as a pen or brush must not be deleted while the DC has it
    // selected.
    SelectObject(dc, GetStockObject(BLACK_PEN));
    SelectObject(dc, GetStockObject(WHITE_BRUSH));
    for (const Tool& tool : tools) DeleteObject(tool.object);
}

HPEN PaneCanvas::Pen(COLORREF colour, int style) {
    const int kind = style == PS_DOT ? DottedPen : SolidPen;
    for (const Tool& tool : tools)
        if (tool.kind == kind && tool.colour == colour) return HPEN(tool.object);
    tools.push_back({kind, colour, CreatePen(style, 1, colour)});
    return HPEN(tools.back().object);
}

HBRUSH PaneCanvas::Brush(COLORREF colour, bool hatched) {
    const int kind = hatched ? HatchBrush : SolidBrush;
    for (const Tool& tool : tools)
        if (tool.kind == kind && tool.colour == colour) return HBRUSH(tool.object);
    tools.push_back(
        {kind, colour, hatched ? CreateHatchBrush(HS_BDIAGONAL, colour) : CreateSolidBrush(colour)});
    return HBRUSH(tools.back().object);
}

// In the picture. What lies far outside is cut there, where nobody sees it.
RECT PaneCanvas::Placed(RECT area) const {
    constexpr int kBeside = 2;
    // Two pixels outside are enough to hide a cut frame: with visible from 100 to 500, an area
    // from 50 to 700 becomes -2 to 402, so its side edges fall outside the 400 wide picture.
    const auto x = [&](int at) { return std::clamp(at, visible.left - kBeside, visible.right + kBeside); };
    const auto y = [&](int at) { return std::clamp(at, visible.top - kBeside, visible.bottom + kBeside); };
    return {x(area.left) - visible.left, y(area.top) - visible.top, x(area.right) - visible.left,
            y(area.bottom) - visible.top};
}

void PaneCanvas::Fill(const RECT& area, HBRUSH brush) {
    const RECT placed = Placed(area);
    if (placed.left < placed.right && placed.top < placed.bottom) FillRect(dc, &placed, brush);
}

void PaneCanvas::Fill(const RECT& area, COLORREF colour) {
    Fill(area, Brush(colour));
}

void PaneCanvas::Hatch(const RECT& area, COLORREF lines, COLORREF ground) {
    Fill(area, ground);
    Fill(area, Brush(lines, true));
}

void PaneCanvas::Frame(const RECT& area, COLORREF colour) {
    const RECT placed = Placed(area);
    if (placed.left < placed.right && placed.top < placed.bottom) FrameRect(dc, &placed, Brush(colour));
}

void PaneCanvas::Line(POINT from, POINT to, COLORREF colour) {
    const POINT points[] = {from, to};
    Lines(points, colour);
}

void PaneCanvas::DottedAcross(int left, int right, int y, COLORREF colour) {
    if (!Shows(y, y + 1)) return;
    // LineTo leaves out its end point, hence one more at the right.
    const RECT area = Placed({std::min(left, right), y, std::max(left, right) + 1, y});
    SelectObject(dc, Pen(colour, PS_DOT));
    MoveToEx(dc, area.left, area.top, nullptr);
    LineTo(dc, area.right, area.top);
}

void PaneCanvas::Lines(std::span<const POINT> points, COLORREF colour) {
    if (points.size() < 2) return;
    placed.clear();
    // Points aren't cut as areas are, since moving one end would change the slope.
    for (const POINT& point : points) placed.push_back({point.x - visible.left, point.y - visible.top});
    SelectObject(dc, Pen(colour, PS_SOLID));
    Polyline(dc, placed.data(), int(placed.size()));
    // Polyline leaves the last point out: from 10 to 20 it sets 10 to 19.
    SetPixel(dc, placed.back().x, placed.back().y, colour);
}

void PaneCanvas::Diamond(POINT middle, COLORREF colour) {
    const int x = middle.x - visible.left, y = middle.y - visible.top;
    const POINT corners[] = {{x - 2, y}, {x, y + 2}, {x + 2, y}, {x, y - 2}};
    SelectObject(dc, Pen(colour, PS_SOLID));
    SelectObject(dc, Brush(colour));
    Polygon(dc, corners, 4);
}

void PaneCanvas::Invert(const RECT& area, COLORREF colour) {
    const RECT placed = Placed(area);
    // Drawing twice over the same area with the same colour restores it. The copy mode must return
    // at the end, or later shapes would be combined with what lies beneath.
    SetROP2(dc, R2_XORPEN);
    SelectObject(dc, Pen(colour, PS_SOLID));
    for (int x = placed.left; x < placed.right; ++x) {
        MoveToEx(dc, x, placed.top, nullptr);
        LineTo(dc, x, placed.bottom);
    }
    SetROP2(dc, R2_COPYPEN);
}

int PaneCanvas::TextWidth(const std::string& text) const {
    return DLGetTextExtent(dc, text.c_str()).cx;
}

void PaneCanvas::Text(int x, int y, const std::string& text, COLORREF colour) {
    SetTextColor(dc, colour);
    DLTextOut(dc, x - visible.left, y - visible.top, text.c_str());
}

}  // namespace kavel
