/*
 * Turns clips and transitions into boxes and polylines in view pixels, and tells which of them a
 * point or a frame hits. Drawing and hit tests both take their lines from TransitionArrow, so what
 * can be hit follows what is drawn. An arrow is computed afresh from the places and widths of its
 * two clips and nothing is cached here, so a moved clip needs no further update. Pixel y grows
 * downwards, and the signs of the offsets rely on that.
 */
#include "kavel/motionflow/windows/graph_shapes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

#include "kavel/motionflow/moflow.h"
#include "kavel/ui/areas.h"

namespace kavel {
namespace {

// Stands for no hit, and is where the searches for the nearest begin, so a candidate at this
// distance or beyond isn't taken.
constexpr float kFar = 100000;

float Distance(POINT a, POINT b) {
    return std::hypot(float(a.x - b.x), float(a.y - b.y));
}

// Keeps to the right of the way from a to b; on top of each other, one goes down and the other up.
POINT GetPairOffset(POINT a, POINT b, bool goesDown) {
    constexpr int kOffset = 4;
    const int dx = b.x - a.x, dy = b.y - a.y;
    const auto signOf = [](int value) { return (value > 0) - (value < 0); };
    if (dx == 0 && dy == 0) return {0, goesDown ? kOffset : -kOffset};
    const bool isFlat = std::abs(dx) > 2 * std::abs(dy), isSteep = 2 * std::abs(dx) < std::abs(dy);
    // From (0,0) to (100,0) this gives (0,4), below the line, and the way back gives (0,-4). A
    // slanted way to (100,100) moves along both axes, by (-4,4).
    return {isFlat ? 0 : -signOf(dy) * kOffset, isSteep ? 0 : signOf(dx) * kOffset};
}

// Where the segment leaves the box that it begins in: the first edge that it crosses.
POINT LeaveBox(POINT from, const RECT& box, POINT to) {
    const float dx = float(to.x - from.x), dy = float(to.y - from.y);
    const auto crossing = [&](bool isVertical, int edge) -> std::optional<POINT> {
        const float way = isVertical ? dx : dy;
        if (way == 0) return std::nullopt;
        // The share of the way at which the edge is reached: going from x 50 to 200, an edge at 80
        // gives 0.2. Below 0 it lies behind the start, above 1 past the end.
        const float at = float(edge - (isVertical ? from.x : from.y)) / way;
        const float x = float(from.x) + at * dx, y = float(from.y) + at * dy;
        const bool isInside = isVertical ? y >= float(box.top) && y <= float(box.bottom)
                                         : x >= float(box.left) && x <= float(box.right);
        if (at < 0 || at > 1 || !isInside) return std::nullopt;
        return POINT{int(x), int(y)};
    };
    for (const auto& [isVertical, edge] : {std::pair(true, box.left), std::pair(true, box.right),
                                           std::pair(false, box.top), std::pair(false, box.bottom)})
        if (const auto found = crossing(isVertical, edge)) return *found;
    return from;
}

bool SegmentTouchesRect(POINT a, POINT b, const RECT& area) {
    if (Contains(area, a) || Contains(area, b)) return true;
    const POINT left = LeaveBox(a, area, b);
    // Both ends lie outside by now, so a crossing means that the segment runs through; LeaveBox
    // gives back the start if there is none.
    return left.x != a.x || left.y != a.y;
}

// Only beside the segment, not beyond its ends; far away elsewhere.
float DistanceToSegment(POINT point, POINT a, POINT b) {
    const auto between = [](int value, int from, int to) {
        return value >= std::min(from, to) && value <= std::max(from, to);
    };
    const bool isBesideX = between(point.x, a.x, b.x), isBesideY = between(point.y, a.y, b.y);
    // Upright and level segments have no breadth, so the test of both spans further down would
    // refuse the points beside them.
    if (a.x == b.x) return isBesideY ? float(std::abs(point.x - a.x)) : kFar;
    if (a.y == b.y) return isBesideX ? float(std::abs(point.y - a.y)) : kFar;
    if (!isBesideX || !isBesideY) return kFar;
    const float dx = float(b.x - a.x), dy = float(b.y - a.y);
    // Cross product over length: for (0,0) to (30,40) and the point (15,10) it is |300 - 600| / 50
    // = 6.
    return std::fabs(dx * float(point.y - a.y) - dy * float(point.x - a.x)) / std::hypot(dx, dy);
}

template <class Action>
void ForEachSegment(const Transition& transition, Action action) {
    // TransitionArrow dereferences both ends, so a transition that lacks one has no segments.
    if (!transition.fromSnippet || !transition.toSnippet) return;
    const TransitionArrow arrow(transition);
    for (std::size_t i = 0; i + 1 < arrow.points.size(); ++i) action(arrow.points[i], arrow.points[i + 1]);
}

}  // namespace

RECT GetClipBox(const Snippet& clip) {
    return {clip.posX, clip.posY, clip.posX + clip.boxWidth, clip.posY + kClipBoxHeight};
}

POINT GetClipCentre(const Snippet& clip) {
    return {clip.posX + clip.boxWidth / 2, clip.posY + kClipBoxHeight / 2};
}

POINT ClipLineToBox(POINT from, const RECT& box, POINT through) {
    if (from.x == through.x)
        return {from.x, std::abs(from.y - box.top) < std::abs(from.y - box.bottom) ? box.top : box.bottom};
    if (from.y == through.y)
        return {std::abs(from.x - box.left) < std::abs(from.x - box.right) ? box.left : box.right, from.y};
    // Neither difference is zero here, so dividing by the slope works too. From (0,0) through
    // (130,49), a box from (100,40) to (160,58) has its sides passed at y 37.7 and 60.3, both
    // outside; the top is met at x 106.1 and the bottom at 153.9, so the nearer (106,40) wins. If
    // no edge is met, the result is the point passed as through.
    const float slope = float(through.y - from.y) / float(through.x - from.x);
    POINT nearest = through;
    float distance = kFar;
    const auto take = [&](float x, float y) {
        const float away = std::hypot(x - float(from.x), y - float(from.y));
        if (x < float(box.left) || x > float(box.right) || y < float(box.top) || y > float(box.bottom) ||
            away >= distance)
            return;
        distance = away;
        nearest = {int(x), int(y)};
    };
    for (int x : {box.left, box.right}) take(float(x), float(from.y) + slope * float(x - from.x));
    for (int y : {box.top, box.bottom}) take(float(from.x) + float(y - from.y) / slope, float(y));
    return nearest;
}

TransitionArrow::TransitionArrow(const Transition& transition) {
    const Snippet &source = *transition.fromSnippet, &destination = *transition.toSnippet;
    POINT from = GetClipCentre(source), to = GetClipCentre(destination);
    const RECT box = GetClipBox(source);
    if (&source == &destination) {
        constexpr int kBeside = 5, kAbove = 9;
        const int right = box.right + kBeside, top = box.top - kAbove;
        isLoop = true;
        leaves = {box.right, from.y};
        // For a box from (100,50) to (160,68): (160,59), (165,59), (165,41), (130,41) and
        // (130,49), so the tip ends just above the box.
        points = {leaves, {right, from.y}, {right, top}, {from.x, top}, {from.x, box.top - 1}};
        return;
    }
    const POINT centre = from;
    isPair = destination.IsChild(&source);
    if (isPair) {
        // The ids matter only when the centres coincide: the two directions compare them the
        // opposite way, so one line goes up and the other down.
        const POINT offset = GetPairOffset(from, to, destination.id < source.id);
        for (POINT* point : {&from, &to}) *point = {point->x + offset.x, point->y + offset.y};
    }
    RECT target = GetClipBox(destination);
    // A filled box leaves out its right and bottom edges but covers the left and top ones. Growing
    // these two by a pixel keeps the tip from vanishing under the box, which is drawn later.
    --target.left;
    --target.top;
    to = ClipLineToBox(from, target, to);
    // Measured from the unshifted centre, so for a pair it lies near the drawn line, not exactly
    // on it. If the tip is inside the source's box, this stays at the centre.
    leaves = LeaveBox(centre, box, to);
    points = {from, to};
}

std::vector<POINT> GetArrowHead(POINT tip, POINT from) {
    constexpr float kSize = 3;
    // At least 1, so a tip that coincides with its origin doesn't divide by zero.
    const float length = std::max(Distance(tip, from), 1.0f);
    const float x = float(from.x - tip.x) / length * kSize, y = float(from.y - tip.y) / length * kSize;
    return {tip, {tip.x + int(x - y), tip.y + int(y + x)}, {tip.x + int(x + y), tip.y + int(y - x)}};
}

Snippet* FindClipAtPoint(MoFlow& flow, POINT point) {
    Snippet* found = nullptr;
    float distance = kFar;
    for (const auto& clip : flow.Clips()) {
        const RECT box = GetClipBox(*clip);
        const float away = Distance(point, GetClipCentre(*clip));
        // Where boxes overlap, the nearest centre wins, and the earlier clip if they are equally
        // near.
        if (!Contains(box, point) || point.x == box.right || point.y == box.bottom || away >= distance)
            continue;
        distance = away;
        found = clip.get();
    }
    return found;
}

Transition* FindTransitionAtPoint(MoFlow& flow, POINT point) {
    constexpr float kReach = 3;
    for (const auto& clip : flow.Clips()) {
        Transition* found = nullptr;
        float distance = kReach;
        for (const auto& transition : clip->transitions)
            ForEachSegment(*transition, [&](POINT a, POINT b) {
                const float away = DistanceToSegment(point, a, b);
                if (away >= distance) return;
                distance = away;
                found = transition.get();
            });
        // Nearness decides among the transitions of one clip; the first clip with a line in reach
        // ends the search, even if a later one has a nearer line.
        if (found) return found;
    }
    return nullptr;
}

bool IsClipCaught(const Snippet& clip, const RECT& area) {
    const RECT box = GetClipBox(clip);
    const bool isApart =
        area.right < box.left || area.left > box.right || area.bottom < box.top || area.top > box.bottom;
    // A frame drawn wholly within the box misses its border and catches nothing, while one around
    // the box does catch it. Both tests expect left <= right and top <= bottom.
    const bool isInside =
        area.left > box.left && area.right < box.right && area.top > box.top && area.bottom < box.bottom;
    return !isApart && !isInside;
}

bool IsTransitionCaught(const Transition& transition, const RECT& area) {
    if (!transition.fromSnippet || !transition.toSnippet) return false;
    TransitionArrow arrow(transition);
    if (!arrow.isLoop) arrow.points[0] = arrow.leaves;  // what the box hides can't be meant
    for (std::size_t i = 0; i + 1 < arrow.points.size(); ++i)
        if (SegmentTouchesRect(arrow.points[i], arrow.points[i + 1], area)) return true;
    return false;
}

}  // namespace kavel
