// Which times the mixer's track pane shows: zoom, scrolling, and fitting to what there is.
#include <algorithm>
#include <cmath>

#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_main.h"
#include "kavel/mixer/picking.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// Scroll positions run from 0 to this, spread over the padded interval whatever its length.
constexpr int kLastScrollPos = 500;
constexpr float kNearestZoom = 10;  // pixels for a tick

int WidthOf(HWND window) {
    RECT area;
    return GetClientRect(window, &area) ? area.right - area.left : 0;
}

// A twentieth of the range, in whole frames.
Interval WithMargin(const Interval& range) {
    const int frame = GetTicksPerFrame();
    // With 160 ticks to a frame and a Length of 9999, 10000 / 20 = 500 ticks, cut to three whole
    // frames: 480. A short range still gets one frame.
    const int margin = std::max(int((range.Length() + 1) / 20) / frame * frame, frame);
    return Interval(range.Start() - margin, range.End() + margin);
}

}  // namespace

// ---- Ranges

Interval MixerMain::GetDisplayedInterval(bool includeSelected) const {
    // Stays empty when no mixer adds a range, which the callers test for.
    Interval all;
    ForEachMixer([&](const BaseMixer& mixer) {
        Interval range;
        mixer.ComputeInterval(range, includeSelected);
        all += range;
    });
    return all;
}

// Widens the range evenly until it fills the ruler. 800 pixels at 0.1 pixels for a tick show 8000
// ticks; a range from 0 to 3999 lacks 4000, so it becomes -2000 to 5999. A range longer than the
// view stays as it is, and an empty one is padded around time 0.
Interval MixerMain::GetPaddedInterval() const {
    const Interval range = GetDisplayedInterval(true);
    const double width = WidthOf(windows.timeRuler) / view.pixelsPerTick;
    const double start = range.IsEmpty() ? 0 : range.Start(), end = range.IsEmpty() ? 0 : range.End();
    const double missing = std::max(width - (end - start + 1), 0.0) / 2;
    return Interval(int(start - missing), int(end + missing));
}

int MixerMain::LastVisibleTime() const {
    return ScreenXToTime(WidthOf(windows.trackPane));
}

// ---- Zoom

float MixerMain::ZoomedBy(float zoom, int steps) const {
    const float frame = float(GetTicksPerFrame());
    for (int i = 0; i < std::abs(steps); ++i) {
        // Up to a zoom of 0.1 the step grows with the zoom; above that it stays the same.
        const float step = std::min(zoom, 0.1f) / frame;
        zoom = steps > 0 ? std::min(zoom + step, kNearestZoom) : zoom - step;
        // Gives back the view's present zoom, not the limit, so steps that lead too far out are
        // dropped as a whole.
        if (zoom < 0.05f / frame) return view.pixelsPerTick;
    }
    return zoom;
}

// About the middle of the view.
void MixerMain::SetZoom(float newPixelsPerTick) {
    const float half = WidthOf(windows.timeRuler) * 0.5f;
    // Needs the old zoom, so it comes before the change. With a ruler of 800 pixels, origin 0 and
    // zoom 0.1, the middle is tick 4000; at 0.2 the origin becomes 800 - 400 = 400, and tick 4000
    // is still in the middle.
    const float middle = (half + view.scrollOriginX) / view.pixelsPerTick;
    view.scrollOriginX = middle * newPixelsPerTick - half;
    view.pixelsPerTick = newPixelsPerTick;
    UpdateHorizontalScroll();
    InvalidateTrackPane();
}

void MixerMain::BeginZoomAt() {
    drag.pressZoom = view.pixelsPerTick;
}

void MixerMain::ZoomByWheel(int delta) {
    constexpr int kDeltaOfStep = 20;
    drag.pressZoom = view.pixelsPerTick;
    // A usual wheel notch of 120 makes six steps. Less than 20 makes none and leaves the zoom as
    // it is.
    SetZoom(ZoomedBy(view.pixelsPerTick, delta / kDeltaOfStep));
}

void MixerMain::SetVisibleRange(int a, int b) {
    const int width = WidthOf(windows.trackPane), low = std::min(a, b);
    // The two times may come in either order, as a drag can go both ways. Equal times or a pane
    // without width leave the view alone, which also keeps the division below from dividing by
    // zero.
    if (a == b || width == 0) return;
    view.pixelsPerTick = std::min(float(width / std::abs(double(b) - a)), kNearestZoom);
    view.scrollOriginX = low * view.pixelsPerTick;
    UpdateHorizontalScroll();
    InvalidateTrackPane();
}

void MixerMain::FitViewToRange() {
    if (!windows.window) return;
    Interval range = GetDisplayedInterval(true);
    // The scene's range is always included here, while ZoomExtents turns to it only when the
    // mixers have none.
    range += GetCOREInterface()->GetAnimRange();
    if (range.IsEmpty()) return;
    range = WithMargin(range);
    SetVisibleRange(range.Start(), range.End());
}

void MixerMain::ZoomExtents() {
    Interval range = GetDisplayedInterval(true);
    if (range.IsEmpty()) range = GetCOREInterface()->GetAnimRange();
    if (range.IsEmpty()) return;
    range = WithMargin(range);
    SetVisibleRange(range.Start(), range.End());
}

void MixerMain::ZoomToDragRegion() {
    SetVisibleRange(ScreenXToTime(drag.pressPoint.x), ScreenXToTime(drag.currentPoint.x));
}

// ---- Scrolling

void MixerMain::SetOriginFromScroll() {
    const Interval range = GetPaddedInterval();
    // Position 0 puts the start of the padded interval in the middle of the view, 250 its middle
    // and 500 its end.
    const double middle = range.Start() + double(range.Length()) * view.hScrollPos / kLastScrollPos;
    view.scrollOriginX = float(middle * view.pixelsPerTick - WidthOf(windows.timeRuler) * 0.5);
}

void MixerMain::UpdateHorizontalScroll() {
    if (!windows.window) return;
    const Interval range = GetPaddedInterval();
    if (range.Length() == 0) return;
    const double middle = (view.scrollOriginX + WidthOf(windows.timeRuler) * 0.5) / view.pixelsPerTick;
    // The reverse of SetOriginFromScroll: from the origin to the position. An interval without
    // length has left above, so this doesn't divide by zero.
    const double place = (middle - range.Start()) / double(range.Length()) * kLastScrollPos;
    view.hScrollPos = int(std::clamp(place, 0.0, double(kLastScrollPos)));
    SetScrollPos(windows.hScrollHost, SB_HORZ, view.hScrollPos, 1);
    // The middle of the view lies outside the interval. The clamped position then decides, and the
    // origin is moved back to match it.
    if (place < 0 || place >= kLastScrollPos + 1) {
        SetOriginFromScroll();
        InvalidateTrackPane();
    }
    InvalidateRuler();
}

void MixerMain::ApplyHorizontalScroll() {
    // Here the position leads and the origin follows, so hScrollPos must be set before the call.
    SetOriginFromScroll();
    SetScrollPos(windows.hScrollHost, SB_HORZ, view.hScrollPos, 1);
    InvalidateTrackPane();
    InvalidateRuler();
}

// Follows a drag that has left the pane.
void MixerMain::AutoScroll(POINT point) {
    constexpr int kFastest = 10;
    const int right = WidthOf(windows.trackPane);
    // Positive to the right of the pane, negative to the left, 0 inside.
    const int beyond = point.x > right ? point.x - right : std::min(point.x, 0);
    if (beyond == 0) return;
    // The farther out, the faster, up to 10 positions for each call: 30 pixels past the right edge
    // add 10, and 4 past the left take away 4.
    view.hScrollPos =
        std::clamp(view.hScrollPos + std::clamp(beyond, -kFastest, kFastest), 0, kLastScrollPos);
    ApplyHorizontalScroll();
}

}  // namespace kavel
