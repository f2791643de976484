// Which times the mixer's track pane shows: zoom, scrolling, and fitting to what there is.
#include <algorithm>
#include <cmath>

#include "kavel/mixer/mixer.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/picking.h"
#include "kavel/mixer/window/time_view.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// The scroll bar runs from 0 to this, whatever the length of the range it stands for.
constexpr int kLastScrollPos = 500;
constexpr float kNearestZoom = 10;  // pixels for a tick

int WidthOf(HWND window) {
    RECT area;
    // Without a window the width is 0, which callers have to allow for.
    return GetClientRect(window, &area) ? area.right - area.left : 0;
}

// A twentieth of the range, in whole frames.
Interval WithMargin(const Interval& range) {
    const int frame = GetTicksPerFrame();
    // At least one frame. With 160 ticks a frame and a Length() of 9999, the twentieth is 500 and
    // the margin 3 frames, 480.
    const int margin = std::max(int((range.Length() + 1) / 20) / frame * frame, frame);
    return Interval(range.Start() - margin, range.End() + margin);
}

Interval GetPaddedInterval(const MixerMain& editor) {
    const Interval range = GetDisplayedInterval(editor);
    const double width = WidthOf(editor.windows.timeRuler) / editor.view.pixelsPerTick;
    const double start = range.IsEmpty() ? 0 : range.Start(), end = range.IsEmpty() ? 0 : range.End();
    // Makes the range at least as long as the view, half on either side. Times 0 to 99 in a view
    // of 300 ticks become -100 to 199. Without content the range lies about time 0.
    const double missing = std::max(width - (end - start + 1), 0.0) / 2;
    return Interval(int(start - missing), int(end + missing));
}

void SetOriginFromScroll(MixerMain& editor) {
    const Interval range = GetPaddedInterval(editor);
    // The scroll position stands for the middle of the view, not its left edge: from start 0 with
    // a length of 1000, position 250 puts time 500 in the middle.
    const double middle = range.Start() + double(range.Length()) * editor.view.hScrollPos / kLastScrollPos;
    editor.view.scrollOriginX =
        float(middle * editor.view.pixelsPerTick - WidthOf(editor.windows.timeRuler) * 0.5);
}

void SetVisibleRange(MixerMain& editor, int a, int b) {
    const int width = WidthOf(editor.windows.trackPane), low = std::min(a, b);
    // Equal times would divide by zero, and a pane without width would give a zoom of 0.
    if (a == b || width == 0) return;
    // 800 pixels for 1600 ticks give 0.5. The difference is taken in double so that distant times
    // can't overflow.
    editor.view.pixelsPerTick = std::min(float(width / std::abs(double(b) - a)), kNearestZoom);
    // The earlier time goes to the left edge, also when the zoom was capped. The scroll bar is
    // worked out from both values, so it is updated after them.
    editor.view.scrollOriginX = low * editor.view.pixelsPerTick;
    UpdateHorizontalScroll(editor);
    InvalidateTrackPane(editor);
}

}  // namespace

// ---- Ranges

Interval GetDisplayedInterval(const MixerMain& editor) {
    Interval all;
    editor.ForEachMixer([&](const BaseMixer& mixer) {
        Interval range;
        mixer.ComputeInterval(range, true);
        all += range;
    });
    return all;
}

int LastVisibleTime(const MixerMain& editor) {
    return ScreenXToTime(WidthOf(editor.windows.trackPane));
}

// ---- Zoom

float ZoomedBy(const MixerMain& editor, float zoom, int steps) {
    const float frame = float(GetTicksPerFrame());
    for (int i = 0; i < std::abs(steps); ++i) {
        // One step makes a frame wider or narrower by a tenth of a pixel, or by less when the zoom
        // itself is below 0.1.
        const float step = std::min(zoom, 0.1f) / frame;
        zoom = steps > 0 ? std::min(zoom + step, kNearestZoom) : zoom - step;
        // When a frame would get narrower than a twentieth of a pixel, all steps are dropped and
        // the view's present zoom is returned, not the one passed in.
        if (zoom < 0.05f / frame) return editor.view.pixelsPerTick;
    }
    return zoom;
}

// About the middle of the view.
void SetZoom(MixerMain& editor, float newPixelsPerTick) {
    const float half = WidthOf(editor.windows.timeRuler) * 0.5f;
    // Has to be read before the zoom changes. With width 800, origin 100 and zoom 1 the middle is
    // 500; at zoom 2 the origin becomes 1000 - 400 = 600.
    const float middle = (half + editor.view.scrollOriginX) / editor.view.pixelsPerTick;
    editor.view.scrollOriginX = middle * newPixelsPerTick - half;
    editor.view.pixelsPerTick = newPixelsPerTick;
    UpdateHorizontalScroll(editor);
    InvalidateTrackPane(editor);
}

void BeginZoomAt(MixerMain& editor) {
    editor.drag.pressZoom = editor.view.pixelsPerTick;
}

void ZoomByWheel(MixerMain& editor, int delta) {
    constexpr int kDeltaOfStep = 20;
    editor.drag.pressZoom = editor.view.pixelsPerTick;
    // A usual wheel notch of 120 makes 6 steps, and a delta below 20 makes none.
    SetZoom(editor, ZoomedBy(editor, editor.view.pixelsPerTick, delta / kDeltaOfStep));
}

void FitViewToRange(MixerMain& editor) {
    if (!editor.windows.window) return;
    Interval range = GetDisplayedInterval(editor);
    // The animation range is always included here, while ZoomExtents uses it only when the mixers
    // show nothing.
    range += GetCOREInterface()->GetAnimRange();
    if (range.IsEmpty()) return;
    range = WithMargin(range);
    SetVisibleRange(editor, range.Start(), range.End());
}

void ZoomExtents(MixerMain& editor) {
    Interval range = GetDisplayedInterval(editor);
    if (range.IsEmpty()) range = GetCOREInterface()->GetAnimRange();
    if (range.IsEmpty()) return;
    range = WithMargin(range);
    SetVisibleRange(editor, range.Start(), range.End());
}

void ZoomToDragRegion(MixerMain& editor) {
    // Both times are worked out with the old zoom before it changes. The drag may run either way,
    // and one without width leaves the view alone.
    SetVisibleRange(editor, ScreenXToTime(editor.drag.pressPoint.x),
                    ScreenXToTime(editor.drag.currentPoint.x));
}

// ---- Scrolling

void UpdateHorizontalScroll(MixerMain& editor) {
    if (!editor.windows.window) return;
    const Interval range = GetPaddedInterval(editor);
    if (range.Length() == 0) return;
    const double middle =
        (editor.view.scrollOriginX + WidthOf(editor.windows.timeRuler) * 0.5) / editor.view.pixelsPerTick;
    const double place = (middle - range.Start()) / double(range.Length()) * kLastScrollPos;
    // The bar gets the clamped place, but the test below uses the unclamped one: if the middle has
    // left the range, the origin is pulled back to the end of the bar.
    editor.view.hScrollPos = int(std::clamp(place, 0.0, double(kLastScrollPos)));
    SetScrollPos(editor.windows.hScrollHost, SB_HORZ, editor.view.hScrollPos, 1);
    if (place < 0 || place >= kLastScrollPos + 1) {
        SetOriginFromScroll(editor);
        InvalidateTrackPane(editor);
    }
    InvalidateRuler(editor);
}

void ApplyHorizontalScroll(MixerMain& editor) {
    // The reverse of UpdateHorizontalScroll: the caller has set the scroll position, and the
    // origin follows it.
    SetOriginFromScroll(editor);
    SetScrollPos(editor.windows.hScrollHost, SB_HORZ, editor.view.hScrollPos, 1);
    InvalidateTrackPane(editor);
    InvalidateRuler(editor);
}

// Follows a drag that has left the pane.
void AutoScroll(MixerMain& editor, POINT point) {
    constexpr int kFastest = 10;
    const int right = WidthOf(editor.windows.trackPane);
    // Negative to the left of the pane, positive to the right, 0 inside.
    const int beyond = point.x > right ? point.x - right : std::min(point.x, 0);
    if (beyond == 0) return;
    // The distance sets the speed: 4 pixels to the left move the bar by -4, 25 to the right by the
    // most, 10.
    editor.view.hScrollPos =
        std::clamp(editor.view.hScrollPos + std::clamp(beyond, -kFastest, kFastest), 0, kLastScrollPos);
    ApplyHorizontalScroll(editor);
}

}  // namespace kavel
