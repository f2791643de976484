/*
 * Maps the time at which a clip's frame is shown to where the frame lies in the clip, and edits
 * the points of that curve. ToOrg and ToWarped both go through Map, which finds the segment around
 * a time and runs a cubic Bezier curve through it, with handles that depend on the neighbouring
 * points. Shifts, scalings and drags compute from the saved times, so Snapshot has to come before
 * them; InsertAt and Trim work on the current ones. The points have to stay in the order of their
 * times, as the search and the handles compare neighbours in the list.
 */
#include "kavel/mixer/time_warp.h"

#include <algorithm>
#include <cmath>

#include "kavel/mixer/mixer_options.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

int Rounded(float time) {
    return int(time + 0.5f);
}

struct Handle {
    int warp;
    int org;
};

// The slope of the curve at a point is that from neighbour to neighbour; at the ends it is exaggerated.
float SlopeAt(const WarpPoint& before, const WarpPoint& point, const WarpPoint& after) {
    const auto slope = [](const WarpPoint& a, const WarpPoint& b) {
        // Two points shown at the same time would divide by zero; they count as slope 1.
        return b.warp > a.warp ? float(b.org - a.org) / (b.warp - a.warp) : 1.0f;
    };
    // Slopes below 1 get flatter, the others steeper: 0.5 becomes 0.425 and 2 becomes 2.4.
    const auto exaggerated = [](float s) { return s < 1 ? s * 0.85f : s * 1.2f; };
    // Map passes an end point as its own neighbour, which shows here as an equal warp.
    if (point.warp == before.warp) return exaggerated(slope(point, after));
    if (point.warp == after.warp) return exaggerated(slope(before, point));
    return slope(before, after);
}

constexpr float kThird = 0.33333334f;

// Neither lies beyond the other point: the clip would run back on its way there.
Handle HandleBefore(const WarpPoint& before, const WarpPoint& point, const WarpPoint& after) {
    // The handle lies a third of the way back and follows the slope. With org/warp 0/0, 300/600
    // and 900/1200 the slope is 0.75, so the handle gets warp 400 and org 300 - 200 * 0.75 = 150.
    const int warp = int(point.warp - (point.warp - before.warp) * kThird);
    return {warp, std::max(int(point.org - (point.warp - warp) * SlopeAt(before, point, after)), before.org)};
}

Handle HandleAfter(const WarpPoint& before, const WarpPoint& point, const WarpPoint& after) {
    const int warp = int(point.warp + (after.warp - point.warp) * kThird);
    return {warp, std::min(int(point.org + (warp - point.warp) * SlopeAt(before, point, after)), after.org)};
}

// Interpolates repeatedly, from four values to three, two and one. It gives a at u = 0 and d at u
// = 1.
float Bezier(float a, float b, float c, float d, float u) {
    const float ab = std::lerp(a, b, u), bc = std::lerp(b, c, u), cd = std::lerp(c, d, u);
    return std::lerp(std::lerp(ab, bc, u), std::lerp(bc, cd, u), u);
}

}  // namespace

void TimeWarp::Initialize(int length) {
    points = {WarpPoint{}, WarpPoint{length, length, length, length}};
}

bool TimeWarp::Map(int time, Time from, Time to, int& result) const {
    const int last = int(points.size()) - 1;
    for (int i = 0; i < last; ++i) {
        const WarpPoint &start = points[i], &end = points[i + 1];
        // Both ends belong to the segment, so a time right on an inner point is answered by the
        // segment before it.
        if (time < start.*from || time > end.*from) continue;
        // Without this, the exaggerated slopes at the ends would bend a clip whose points were
        // never moved.
        if (start.org == start.warp && end.org == end.warp) {
            result = time;
            return true;
        }
        const Handle out = HandleAfter(points[std::max(i - 1, 0)], start, end);
        const Handle in = HandleBefore(start, end, points[std::min(i + 2, last)]);
        const int span = end.*from - start.*from;
        // The warp handles lie at thirds, so on the way to org the shown time runs about evenly
        // with u: in a segment shown from 0 to 600, time 150 gives 0.25. An empty span gives its
        // start instead of dividing by zero.
        const float u = span > 0 ? float(time - start.*from) / span : 0;
        const bool toOrg = to == &WarpPoint::org;
        result = int(Bezier(float(start.*to), float(toOrg ? out.org : out.warp),
                            float(toOrg ? in.org : in.warp), float(end.*to), u));
        return true;
    }
    return false;
}

bool TimeWarp::ToOrg(int warped, int& org) const {
    if (!IsUsable()) return false;
    const WarpPoint &first = points.front(), &last = points.back();
    if (last.warp == first.org && warped >= first.org && warped <= last.org) {
        org = last.org;  // cut down to where the last frame is held
        return true;
    }
    // Holds the first and last frames. With a last point of org 3200 and warp 2400, time 3000
    // becomes 2400 and so gives org 3200. Times outside the clip aren't moved, so that Map can
    // still refuse them.
    if (warped >= first.org) warped = std::max(warped, first.warp);
    if (warped <= last.org) warped = std::min(warped, last.warp);
    return Map(warped, &WarpPoint::warp, &WarpPoint::org, org);
}

bool TimeWarp::ToWarped(int org, int& warped) const {
    return Map(org, &WarpPoint::org, &WarpPoint::warp, warped);
}

namespace {

// Moves a time to a frame between the two others.
bool SnapBetween(int low, int high, int& t) {
    // Tries the nearest frame, then the one after and the one before; t stays as it was when none
    // fits. With 160 ticks to a frame and 480 as the nearest, between 0 and 480 both 480 and 640
    // fail and 320 is taken.
    const int frame = GetTicksPerFrame(), snapped = SnapTimeToFrame(t);
    for (int place : {snapped, snapped + frame, snapped - frame}) {
        if (place <= low || place >= high) continue;
        t = place;
        return true;
    }
    return false;
}

}  // namespace

int TimeWarp::InsertAt(int warped) {
    int org = 0;
    if (!ToOrg(warped, org)) return -1;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        const WarpPoint &before = points[i], &after = points[i + 1];
        // The new point needs room in both times, so one that would fall on an existing point in
        // either is refused.
        if (org <= before.org || org >= after.org || warped <= before.warp || warped >= after.warp) continue;
        if (!SnapBetween(before.org, after.org, org) || !SnapBetween(before.warp, after.warp, warped))
            continue;
        // The saved times are filled in too, so a drag can start from the new point without
        // another snapshot.
        points.insert(points.begin() + i + 1, WarpPoint{org, warped, org, warped});
        return int(i) + 1;
    }
    return -1;
}

void TimeWarp::Snapshot() {
    for (WarpPoint& point : points) point.savedOrg = point.org, point.savedWarp = point.warp;
}

void TimeWarp::ShiftFromSnapshot(int offset) {
    // Counted from the saved times, repeated calls don't add up: offsets of 10 and then 30 leave
    // the points 30 away, not 40.
    for (WarpPoint& point : points)
        point.org = point.savedOrg + offset, point.warp = point.savedWarp + offset;
}

void TimeWarp::ScaleFromSnapshot(float factor) {
    for (WarpPoint& point : points) {
        point.org = Rounded(point.savedOrg * factor);
        point.warp = Rounded(point.savedWarp * factor);
    }
}

void TimeWarp::ScaleAbout(int origin, float factor, int newEnd) {
    if (!IsUsable()) return;
    // An end that was never moved off isn't scaled, as it marks the clip's own border. A moved one
    // is scaled like an inner point.
    const auto isEnd = [&](const WarpPoint& point) {
        return (&point == &points.front() || &point == &points.back()) && point.org == point.warp;
    };
    for (WarpPoint& point : points) {
        if (isEnd(point)) continue;
        // The saved times count from the origin here: 200 with factor 1.5 and origin 100 becomes
        // 400.
        point.org = Rounded(point.savedOrg * factor + origin);
        point.warp = Rounded(point.savedWarp * factor + origin);
    }
    // Ends that were scaled as inner points no longer mark the clip's borders, so new ones are put
    // around them. The last point is then set to the new end in either case.
    if (points.front().org != 0) points.insert(points.begin(), WarpPoint{});
    if (points.back().org != points.back().warp) points.emplace_back();
    points.back() = {newEnd, newEnd, newEnd, newEnd};
}

void TimeWarp::Trim(int offset, int start, int end) {
    if (!IsUsable()) return;
    const auto isOutside = [&](int time) { return time + offset < start || time + offset > end; };
    // Only inner points can go; one is dropped as soon as either of its times leaves the range.
    points.erase(
        std::remove_if(points.begin() + 1, points.end() - 1,
                       [&](const WarpPoint& point) { return isOutside(point.org) || isOutside(point.warp); }),
        points.end() - 1);
    // Taken only now, since erasing would have left these references invalid. Whether the ends are
    // held has to be read before their org times are reset below.
    WarpPoint &first = points.front(), &last = points.back();
    const bool startsLate = first.warp != first.org, endsEarly = last.warp != last.org;
    for (WarpPoint& point : points) point.org += offset - start, point.warp += offset - start;
    first.org = 0;
    last.org = end - start;
    // The order matters: last.org bounds first.warp, which in turn bounds last.warp. With a range
    // from 100 to 900, last.org is 800 and neither warp can go beyond it.
    first.warp = startsLate ? std::clamp(first.warp, 0, last.org) : 0;
    last.warp = endsEarly ? std::clamp(last.warp, first.warp, last.org) : last.org;
}

int TimeWarp::CountSelected() const {
    // A point with both markers selected counts once.
    return int(std::count_if(points.begin(), points.end(),
                             [](const WarpPoint& point) { return point.orgSelected || point.warpSelected; }));
}

void TimeWarp::ClearSelection() {
    for (WarpPoint& point : points) point.orgSelected = point.warpSelected = 0;
}

bool TimeWarp::DeleteSelected() {
    if (points.size() < 3) return false;
    const auto former = points.size();
    // The ends stay even when they are selected, so a selection of nothing but ends gives false.
    points.erase(
        std::remove_if(points.begin() + 1, points.end() - 1,
                       [](const WarpPoint& point) { return point.orgSelected || point.warpSelected; }),
        points.end() - 1);
    return points.size() != former;
}

void TimeWarp::SelectUpTo(int point, const Marker& marker) {
    // Extends from the first selected marker before the point up to it; without one, from the
    // point on to the next selected marker, or to the last point. With 1 selected, a click on 4
    // selects 1 to 4; with 5 selected, a click on 2 selects 2 to 5.
    const auto isSelected = [&](const WarpPoint& p) { return p.*marker.selected != 0; };
    if (isSelected(points[point]) && std::count_if(points.begin(), points.end(), isSelected) == 1) return;
    int i = 0;
    while (i < point && !isSelected(points[i])) ++i;
    const bool startsHere = i == point;
    for (; i < int(points.size()); ++i) {
        // Read before the marker is set, or each marker behind the point would look like the
        // selected one that ends the run.
        const bool ends = startsHere ? i != point && isSelected(points[i]) : i == point;
        points[i].*marker.selected = 1;
        if (ends) return;
    }
}

// Markers keep their order, and a frame between them when edits snap to frames.
void TimeWarp::ClampDelta(int length, int& delta) const {
    const int gap = mixerOptions.snapFrames ? GetTicksPerFrame() : 1;
    for (const Marker* marker : {&kWarp, &kOrg}) {
        for (std::size_t i = 0; i < points.size(); ++i) {
            if (!(points[i].*marker->selected)) continue;
            const int saved = points[i].*marker->saved;
            delta = std::max(std::min(delta, length - saved), -saved);
            // A selected neighbour moves along and sets no limit. From 480 with an unselected
            // neighbour at 800 and a gap of 160, a change of 300 is cut to 160.
            if (i > 0 && !(points[i - 1].*marker->selected))
                delta = std::max(delta, points[i - 1].*marker->time + gap - saved);
            if (i + 1 < points.size() && !(points[i + 1].*marker->selected))
                delta = std::min(delta, points[i + 1].*marker->time - gap - saved);
        }
    }
}

bool TimeWarp::MoveSelected(int delta, int length) {
    bool moved = false;
    for (const Marker* marker : {&kWarp, &kOrg}) {
        const Time time = marker->time;
        for (WarpPoint& point : points) {
            if (!(point.*marker->selected)) continue;
            // The change counts from the saved time, so it is the whole way since the snapshot,
            // not since the last call.
            point.*time = std::clamp(SnapTimeToFrame(point.*marker->saved + delta), 0, std::max(length, 0));
            moved = true;
        }
        // Snapping can carry a marker past its neighbour. These two passes push the selected ones
        // back into order and leave the others where they are.
        for (std::size_t i = 0; i + 1 < points.size(); ++i)
            if (points[i].*marker->selected) points[i].*time = std::min(points[i].*time, points[i + 1].*time);
        for (std::size_t i = 1; i < points.size(); ++i)
            if (points[i].*marker->selected) points[i].*time = std::max(points[i].*time, points[i - 1].*time);
    }
    return moved;
}

}  // namespace kavel
