// Lines and filled shapes.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "platform/windows/drawing_record.h"

namespace {

constexpr int dotLength = 3;       // pixels drawn, then as many left out
// Two clamped points differ by at most 2^29, so the product 2 * slope * i in MarkLine stays within
// 2^59.
constexpr int farthest = 1 << 28;  // keeps the arithmetic of a line in 64 bits

// Filled takes the brush, Drawn the pen and Gap the background colour, for the space between dots.
// Nothing must stay zero, because resizing the marks sets them to it.
enum Mark : unsigned char { Nothing, Filled, Drawn, Gap };

// The part of a shape that lies in the picture, marked first and painted afterwards, so that each pixel is
// drawn once whatever overlaps: in exclusive-or mode a second time would take it back.
class Shape {
  public:
    // Only the part of the bounds inside the picture gets marks, so memory depends on the picture
    // and not on how far the shape reaches. When the two do not meet, marks stays empty and the
    // other methods do nothing.
    Shape(Picture& picture, RECT bounds) : picture(picture), area(Within(picture, bounds)) {
        if (area.left < area.right && area.top < area.bottom)
            marks.resize(std::size_t(area.right - area.left) * (area.bottom - area.top));
    }
    const RECT& Area() const { return area; }
    bool Empty() const { return marks.empty(); }

    // A later mark replaces an earlier one, so callers mark the inside first and the outline after
    // it. Points outside the area are dropped, which lets callers pass thick lines unclipped.
    void Put(int x, int y, Mark mark) {
        if (marks.empty() || x < area.left || y < area.top || x >= area.right || y >= area.bottom) return;
        marks[std::size_t(y - area.top) * (area.right - area.left) + x - area.left] = mark;
    }

    void Paint(const DeviceContext& context) {
        if (marks.empty()) return;
        const DrawingObject& pen = context.Selected(DrawingObject::Pen);
        const DrawingObject& brush = context.Selected(DrawingObject::Brush);
        // Runs in step with x and y, in the same row order that Put uses for its index.
        auto mark = marks.begin();
        for (int y = area.top; y < area.bottom; ++y) {
            for (int x = area.left; x < area.right; ++x, ++mark) {
                COLORREF colour = *mark == Drawn ? pen.colour : context.backColour;
                // BrushColour replaces the colour for a filled pixel, or answers false when the
                // brush leaves that pixel alone.
                if (*mark == Nothing || (*mark == Filled && !BrushColour(brush, context, x, y, colour)))
                    continue;
                PutPixel(picture, x, y, colour, context.drawMode);
            }
        }
    }

  private:
    Picture& picture;
    RECT area;
    std::vector<Mark> marks;
};

// Marks the pixels from one point up to, not including, another. step counts them for the dots.
void MarkLine(Shape& shape, const DeviceContext& context, POINT from, POINT to, std::int64_t& step) {
    const DrawingObject& pen = context.Selected(DrawingObject::Pen);
    if (pen.fill == DrawingObject::Hollow) return;
    const std::int64_t dx = std::int64_t(to.x) - from.x, dy = std::int64_t(to.y) - from.y;
    const bool steep = std::abs(dy) > std::abs(dx);
    const std::int64_t length = std::max(std::abs(dx), std::abs(dy));
    // Two equal points mark nothing. This also keeps the division by length below from dividing by
    // zero.
    if (length == 0) return;

    // Only steps whose main coordinate lies in the shape matter.
    const std::int64_t start = steep ? from.y : from.x, direction = (steep ? dy : dx) > 0 ? 1 : -1;
    // The range, both ends included, that the main coordinate can take inside the area.
    const std::int64_t low = steep ? shape.Area().top : shape.Area().left;
    const std::int64_t high = (steep ? shape.Area().bottom : shape.Area().right) - 1;
    // For a line from x -1000 to 50 and an area from 0 to 19, first is 1000 and last is 1019, so
    // 20 steps run instead of 1050. Counting still begins at the true start, so clipping moves
    // neither the slope nor the dots.
    const std::int64_t first = std::max<std::int64_t>(0, direction > 0 ? low - start : start - high);
    const std::int64_t last = std::min(length - 1, direction > 0 ? high - start : start - low);

    const std::int64_t slope = steep ? dx : dy, side = steep ? from.x : from.y;
    for (std::int64_t i = first; i <= last; ++i) {
        std::int64_t twice = 2 * slope * i + length;  // rounds to the nearest pixel
        // Division in C++ cuts towards zero, but here it must round down on both sides of it, or
        // lines that fall and lines that rise would bend differently. With length 4 and slope -1,
        // step 3 has twice = -2 and gives -1, where plain division would give 0.
        const int across =
            static_cast<int>(side + (twice >= 0 ? twice / (2 * length) : -((-twice - 1) / (2 * length)) - 1));
        const int along = static_cast<int>(start + direction * i);
        Mark mark = Drawn;
        // Steps 0 to 2 are drawn and 3 to 5 left out, then it repeats.
        if (pen.style == PS_DOT && (step + i) / dotLength % 2 == 1) {
            if (context.backMode != OPAQUE) continue;
            mark = Gap;
        }
        for (int thick = 0; thick < pen.width; ++thick) {
            // The thickness lies across the main direction: width 3 covers across - 1 to across +
            // 1, and width 2 covers across - 1 and across.
            const int place = across - pen.width / 2 + thick;
            shape.Put(steep ? place : along, steep ? along : place, mark);
        }
    }
    // Adds the whole length, also of steps outside the area, so that the dots run on evenly round
    // a corner.
    step += length;
}

// Must be applied before the points reach Bounds or MarkLine, whose arithmetic counts on this
// range.
POINT Near(POINT point) {
    return {std::clamp(point.x, -farthest, farthest), std::clamp(point.y, -farthest, farthest)};
}

// Right and bottom lie one past the last pixel, as in the other rectangles here. The margin makes
// room for a thick pen.
RECT Bounds(const std::vector<POINT>& points, int margin) {
    RECT bounds = {farthest, farthest, -farthest, -farthest};
    for (const POINT& point : points) {
        bounds.left = std::min(bounds.left, point.x - margin);
        bounds.top = std::min(bounds.top, point.y - margin);
        bounds.right = std::max(bounds.right, point.x + margin + 1);
        bounds.bottom = std::max(bounds.bottom, point.y + margin + 1);
    }
    return bounds;
}

// Answers 1 also when the lines lie wholly outside the picture; 0 means no picture or fewer than
// two points.
int DrawLines(HDC dc, std::vector<POINT> points) {
    auto context = FindContext(dc);
    Picture* picture = context ? context->Target() : nullptr;
    if (!picture || points.size() < 2) return 0;
    for (POINT& point : points) point = Near(point);
    Shape shape(*picture, Bounds(points, context->Selected(DrawingObject::Pen).width));
    // One counter for all the lines, so a polyline has a single dot pattern from its first point
    // on.
    std::int64_t step = 0;
    for (std::size_t i = 1; !shape.Empty() && i < points.size(); ++i)
        MarkLine(shape, *context, points[i - 1], points[i], step);
    shape.Paint(*context);
    return 1;
}

// Marks what lies inside by the even-odd rule, measured at the middle of each row.
void MarkInside(Shape& shape, const std::vector<POINT>& points) {
    std::vector<double> crossings;
    for (int y = shape.Area().top; y < shape.Area().bottom; ++y) {
        crossings.clear();
        const double middle = y + 0.5;
        for (std::size_t i = 0; i < points.size(); ++i) {
            // The last point joins the first, so callers need not close the shape.
            const POINT a = points[i], b = points[(i + 1) % points.size()];
            // Corners have whole coordinates and the middle lies half way between, so no corner
            // falls on it. Level edges drop out, the number of crossings is even, and the division
            // below is never by zero.
            if ((a.y > middle) == (b.y > middle)) continue;
            crossings.push_back(a.x + (middle - a.y) * (double(b.x) - a.x) / (double(b.y) - a.y));
        }
        std::sort(crossings.begin(), crossings.end());
        for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
            // Cutting to the area before the loop spares a walk over pixels far outside the
            // picture.
            const double left = std::max<double>(crossings[i], shape.Area().left);
            const double right = std::min<double>(crossings[i + 1], shape.Area().right);
            // A pixel counts when its centre lies between the crossings. From 2.0 to 5.0 that is x
            // = 2, 3 and 4, so two shapes with a common edge do not both fill the same pixels.
            for (int x = static_cast<int>(std::ceil(left - 0.5)); x + 0.5 < right; ++x)
                shape.Put(x, y, Filled);
        }
    }
}

}  // namespace

// Needs no picture, as only the place in the context changes.
int MoveToEx(HDC dc, int x, int y, POINT* before) {
    auto context = FindContext(dc);
    if (!context) return 0;
    if (before) *before = context->place;
    context->place = {x, y};
    return 1;
}

int LineTo(HDC dc, int x, int y) {
    auto context = FindContext(dc);
    if (!context) return 0;
    const POINT from = context->place;
    // The place moves even if nothing can be drawn. As the end point itself is not drawn, a next
    // LineTo starts on it without drawing the joint twice.
    context->place = {x, y};
    return DrawLines(dc, {from, {x, y}});
}

int Polyline(HDC dc, const POINT* points, int count) {
    return points && count > 1 ? DrawLines(dc, std::vector<POINT>(points, points + count)) : 0;
}

int Polygon(HDC dc, const POINT* points, int count) {
    auto context = FindContext(dc);
    Picture* picture = context ? context->Target() : nullptr;
    if (!picture || !points || count < 2) return 0;
    std::vector<POINT> corners(points, points + count);
    for (POINT& corner : corners) corner = Near(corner);
    Shape shape(*picture, Bounds(corners, context->Selected(DrawingObject::Pen).width));
    if (shape.Empty()) return 1;
    // The inside must come before the lines, which then replace its marks along the edge.
    MarkInside(shape, corners);
    std::int64_t step = 0;
    for (std::size_t i = 0; i < corners.size(); ++i)
        MarkLine(shape, *context, corners[i], corners[(i + 1) % corners.size()], step);
    shape.Paint(*context);
    return 1;
}

int Rectangle(HDC dc, int left, int top, int right, int bottom) {
    auto context = FindContext(dc);
    Picture* picture = context ? context->Target() : nullptr;
    if (!picture) return 0;
    const POINT low = Near({std::min(left, right), std::min(top, bottom)});
    // Right and bottom are excluded: 0 to 10 covers the pixels 0 to 9. Corners may come in either
    // order, and a rectangle without width or height succeeds with nothing drawn.
    const POINT high = Near({std::max(left, right) - 1, std::max(top, bottom) - 1});
    if (low.x > high.x || low.y > high.y) return 1;
    const std::vector<POINT> corners = {low, {high.x, low.y}, high, {low.x, high.y}};
    const int penWidth = context->Selected(DrawingObject::Pen).width;
    Shape shape(*picture, Bounds(corners, penWidth / 2));
    if (shape.Empty()) return 1;
    // Limited to the area on both sides, so a huge rectangle costs no more than the picture.
    for (int y = std::max(low.y, shape.Area().top); y <= std::min(high.y, shape.Area().bottom - 1); ++y) {
        for (int x = std::max(low.x, shape.Area().left); x <= std::min(high.x, shape.Area().right - 1); ++x)
            shape.Put(x, y, Filled);
    }
    std::int64_t step = 0;
    for (std::size_t i = 0; i < corners.size(); ++i)
        MarkLine(shape, *context, corners[i], corners[(i + 1) % 4], step);
    // With one pixel all four sides have length zero and mark nothing, so a line of length one
    // stands in for them.
    if (low.x == high.x && low.y == high.y) MarkLine(shape, *context, low, {low.x + 1, low.y}, step);
    shape.Paint(*context);
    return 1;
}

int Ellipse(HDC dc, int left, int top, int right, int bottom) {
    auto context = FindContext(dc);
    Picture* picture = context ? context->Target() : nullptr;
    if (!picture) return 0;
    const POINT low = Near({std::min(left, right), std::min(top, bottom)});
    const POINT high = Near({std::max(left, right), std::max(top, bottom)});
    const double width = high.x - low.x, height = high.y - low.y;
    if (width < 1 || height < 1) return 1;
    auto inside = [&](int x, int y) {
        // Places the centre of the pixel relative to that of the ellipse, in units of half the
        // width or height. Between 0 and 10, x = 0 gives -0.9 and x = 9 gives 0.9.
        const double dx = (2.0 * x + 1 - low.x - high.x) / width,
                     dy = (2.0 * y + 1 - low.y - high.y) / height;
        return dx * dx + dy * dy <= 1;
    };
    const bool outlined = context->Selected(DrawingObject::Pen).fill != DrawingObject::Hollow;
    Shape shape(*picture, {low.x, low.y, high.x, high.y});
    for (int y = shape.Area().top; y < shape.Area().bottom; ++y) {
        for (int x = shape.Area().left; x < shape.Area().right; ++x) {
            if (!inside(x, y)) continue;
            // A pixel is on the edge when one of its four neighbours is outside. The formula is
            // asked and not the marks, so the border of the picture does not pass for an outline.
            const bool edge =
                !inside(x - 1, y) || !inside(x + 1, y) || !inside(x, y - 1) || !inside(x, y + 1);
            shape.Put(x, y, edge && outlined ? Drawn : Filled);
        }
    }
    shape.Paint(*context);
    return 1;
}

// Overwrites whatever the drawing mode of the context, unlike the shapes that go through Paint.
int FillRect(HDC dc, const RECT* rectangle, HBRUSH handle) {
    auto context = FindContext(dc);
    auto brush = FindDrawingObject(handle);
    Picture* picture = context ? context->Target() : nullptr;
    if (!picture || !brush || brush->kind != DrawingObject::Brush || !rectangle) return 0;
    const RECT area = Within(*picture, *rectangle);
    if (brush->fill == DrawingObject::Solid) {
        FillPixels(*picture, area, brush->colour);
        return 1;
    }
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x) {
            COLORREF colour;
            // Where the brush gives no colour the pixel keeps what it had.
            if (BrushColour(*brush, *context, x, y, colour)) PutPixel(*picture, x, y, colour, R2_COPYPEN);
        }
    }
    return 1;
}

int FrameRect(HDC dc, const RECT* rectangle, HBRUSH brush) {
    if (!rectangle || rectangle->left >= rectangle->right || rectangle->top >= rectangle->bottom) return 0;
    const auto [left, top, right, bottom] = *rectangle;
    // The four sides share their corner pixels. Painting those twice changes nothing, because
    // FillRect overwrites.
    const RECT sides[] = {{left, top, right, top + 1},
                          {left, bottom - 1, right, bottom},
                          {left, top, left + 1, bottom},
                          {right - 1, top, right, bottom}};
    int drawn = 1;
    // One side that fails makes the answer 0, but the others are still tried.
    for (const RECT& side : sides) drawn &= FillRect(dc, &side, brush);
    return drawn;
}

COLORREF SetPixel(HDC dc, int x, int y, COLORREF colour) {
    auto context = FindContext(dc);
    Picture* picture = context ? context->Target() : nullptr;
    if (picture) PutPixel(*picture, x, y, colour, R2_COPYPEN);
    // Answers what the picture holds afterwards, or 0xFFFFFFFF for a place outside it or without a
    // picture.
    return GetPixel(dc, x, y);
}

COLORREF GetPixel(HDC dc, int x, int y) {
    auto context = FindContext(dc);
    const Picture* picture = context ? context->Target() : nullptr;
    if (!picture || x < 0 || y < 0 || x >= picture->width || y >= picture->height) return 0xFFFFFFFF;
    return picture->pixels[std::size_t(y) * picture->width + x];
}
