/*
 * Holds the start, middle and end handles of a range and builds two smooth curves through them:
 * one through the dragged middle value, one through the curve's own. The handles are placed one by
 * one through SelectHandle, or all at once on the track's first and last key by SetEnabled. Drags
 * change the handles and set dirty; the curves are rebuilt when a paint or hit test next calls
 * BringUpToDate. Both work only while the state is ACTIVE.
 */
#include "kavel/curves/layer_edit_range.h"

#include <algorithm>

#include "kavel/curves/curve_edits.h"
#include "kavel/curves/quiet_edit.h"
#include "kavel/curves/value_curve.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int PLACING = 101, PLACING_LAST = 199;

// The component that a handle's code names.
int AxisOf(int code) {
    // Gives 0, 1, 2 for 301, 302, 303: for 302, 301 % 100 is 1, and 1 % 3 is 1. Codes must be at
    // least 1, as the result is used as an index.
    return (code - 1) % 100 % 3;
}

// From one point to another, leaving with one slope and arriving with the next.
Point3 Hermite(float u, const Point3& from, const Point3& leaving, const Point3& to, const Point3& arriving) {
    // The weights leave just the first point at u = 0 and just the second at u = 1. Slopes are per
    // whole run of u, not per tick.
    const float u2 = u * u, u3 = u2 * u;
    return from * (2 * u3 - 3 * u2 + 1) + leaving * (u3 - 2 * u2 + u) + to * (3 * u2 - 2 * u3) +
           arriving * (u3 - u2);
}

// Joins two Hermite pieces at the middle. Each end's slope is half the way to the middle, and the
// middle's is half the way from first to last. With values 0, 10, 0 the slopes are 5, 0 and -5,
// and halfway through the first piece the curve is at 5 * 0.125 + 10 * 0.5 = 5.625.
PosTime FillHermiteThroughMiddle(const Interval& range, const Point3& first, const Point3& last,
                                 int middleTime, const Point3& middle) {
    PosTime curve;
    curve.LayOut(range, 1);
    const Point3 start = (middle - first) * 0.5f, through = (last - first) * 0.5f,
                 end = (last - middle) * 0.5f;
    for (int i = 0; i < int(curve.samples.size()); ++i) {
        const int t = curve.TimeOf(i), from = t <= middleTime ? range.Start() : middleTime,
                  to = t <= middleTime ? middleTime : range.End();
        // A middle on the start leaves the first piece without length. The 1 keeps the division
        // off zero, and that one sample takes the middle value below.
        const float u = float(t - from) / float(std::max(to - from, 1));
        curve.samples[i] = to == from        ? middle
                           : t <= middleTime ? Hermite(u, first, start, middle, through)
                                             : Hermite(u, middle, through, last, end);
    }
    return curve;
}

// Who draws the handles hears of it; the samples stay.
void TellMoved(ValueBaseCurve& curve) {
    // Has to live until TellChanged returns, since its destructor puts the old notification state
    // back.
    const QuietEdit quiet;
    TellChanged(curve.controller);
}

}  // namespace

void LayerEditRange::ClearHandles() {
    startSelected = endSelected = false;
    std::fill_n(middleSelected, 3, false);
}

// The wish is stored before the keys are counted, so a track with too few keys stays idle but
// enabled, and the next paint can ask again. Switching off keeps the handles' times, and switching
// on later finds them there.
void LayerEditRange::SetEnabled(bool on) {
    if (curve->samples.samples.size() < 2) return;
    enabled = on;
    if (on) {
        KavSlaveControl& track = *curve->controller;
        const int keys = track.NumKeys();
        if (keys < 2 || state == ACTIVE) return;
        // Has to be set before Rebuild, which does nothing in other states.
        state = ACTIVE;
        // Just handles that were never placed go to the outer keys: with keys at 160 and 480 the
        // middle comes to 320.
        if (handles.startTime < 0 && handles.endTime < 0 && handles.middleTime < 0) {
            handles.startTime = track.GetKeyTime(0);
            handles.endTime = track.GetKeyTime(keys - 1);
            handles.middleTime = handles.startTime + (handles.endTime - handles.startTime) / 2;
            handles.middleValue = curve->GetValueAt(handles.middleTime);
            ClearHandles();
        }
        fitPending = true;
    } else {
        if (state == IDLE) return;
        state = IDLE;
    }
    Rebuild();
    TellMoved(*curve);
}

// ---- Selection.

void LayerEditRange::SelectHandle(int t, int code) {
    if (curve->samples.samples.empty()) return;
    if (code < PLACING || code > PLACING_LAST) {
        KavSlaveControl& track = *curve->controller;
        const int keys = track.NumKeys();
        if (keys < 2) return;
        const int first = track.GetKeyTime(0), last = track.GetKeyTime(keys - 1);
        const bool isStart = t == handles.startTime, isEnd = t == handles.endTime;
        if (isStart) startSelected = true;
        if (isEnd) endSelected = true;
        if (t != handles.middleTime) return;
        // Where handles lie on each other, the one that can leave is taken.
        if (isStart && isEnd) {
            // All three lie here. At the first key just the end can move away, at the last key
            // just the start; between them both stay selected, and the middle is left out.
            if (t == first) {
                startSelected = false;
                endSelected = true;
            }
            if (t == last) {
                endSelected = false;
                startSelected = true;
            }
            return;
        }
        // An end that can still move outwards wins over the middle. One that sits on its outer key
        // can't, as MapHandles clamps to the keys, so the middle is taken instead.
        if ((isStart && t != first) || (isEnd && t != last)) return;
        if (isStart) startSelected = false;
        if (isEnd) endSelected = false;
        middleSelected[AxisOf(code)] = true;
        return;
    }

    // Goes from IDLE through START_PLACED and ENDS_PLACED to ACTIVE. A time that doesn't fit
    // leaves the state as it is, and placing once more when active drops the range.
    switch (state) {
        case IDLE:
            state = START_PLACED;
            handles.startTime = t;
            handles.startValue = curve->GetValueAt(t);
            ClearHandles();
            startSelected = true;
            break;
        case START_PLACED:
            // Leaves room for a middle: with 160 ticks to a frame and a start at 0, a time of 320
            // is refused and 480 is taken.
            if (t <= handles.startTime + 2 * GetTicksPerFrame()) break;
            state = ENDS_PLACED;
            handles.endTime = t;
            handles.endValue = curve->GetValueAt(t);
            ClearHandles();
            endSelected = true;
            break;
        case ENDS_PLACED:
            if (t <= handles.startTime || t >= handles.endTime) break;
            state = ACTIVE;
            handles.middleTime = t;
            handles.middleValue = curve->GetValueAt(t);
            Rebuild();
            ClearHandles();
            break;
        default: state = IDLE;
    }
}

// Handles that lie on each other are all deselected, unlike in SelectHandle, which picks among
// them. The code matters just for the middle, which is selected by component.
void LayerEditRange::DeselectHandle(int t, int code) {
    if (t == handles.startTime) startSelected = false;
    if (t == handles.endTime) endSelected = false;
    if (t == handles.middleTime) middleSelected[AxisOf(code)] = false;
}

bool LayerEditRange::IsHandleSelected(int t, int code) const {
    return (t == handles.startTime && startSelected) || (t == handles.endTime && endSelected) ||
           (t == handles.middleTime && middleSelected[AxisOf(code)]);
}

int LayerEditRange::HitTestHandles(const CurveView& view, TrackHitTab& hits, RECT& hit, unsigned flags) {
    constexpr int HANDLE = 301, MARGIN = 4;
    if (curve->samples.samples.empty() || state == IDLE) return CurveRequests::HIT_NOTHING;
    // Widens the caller's own rectangle, so it stays larger after the call.
    hit = {hit.left - MARGIN, hit.top - MARGIN, hit.right + MARGIN, hit.bottom + MARGIN};
    const int first = view.Time(hit.left), last = view.Time(hit.right);
    // Window y runs downwards, so the bottom edge gives the low value.
    const float low = view.Value(hit.bottom), high = view.Value(hit.top);
    int result = CurveRequests::HIT_NOTHING;
    const auto test = [&](int t, const Point3& value) {
        for (int axis = 0; axis < 3; ++axis) {
            // With TRACK_HIT_FIRST the first hit ends the search, so the start goes before the end
            // and the end before the middle.
            const bool isDone = result == CurveRequests::HIT_KEY && flags & TRACK_HIT_FIRST;
            if (isDone || t < first || t > last || !curve->IsShown(axis) || value[axis] < low ||
                value[axis] > high)
                continue;
            // The code is outside the placing range, so SelectHandle selects with it, and AxisOf
            // gets the axis back.
            const TrackHit found = {t, HANDLE + axis};
            hits.Append(1, &found);
            result = CurveRequests::HIT_KEY;
        }
    };
    test(handles.startTime, curve->GetValueAt(handles.startTime));
    if (state != START_PLACED) test(handles.endTime, curve->GetValueAt(handles.endTime));
    // A middle that lies on an end is left to that end's test. Otherwise it is looked for on the
    // displaced curve, where it is painted, which must be current first.
    if (state == ACTIVE && handles.middleTime != handles.startTime && handles.middleTime != handles.endTime) {
        BringUpToDate();
        test(handles.middleTime, displacedCurve.GetSampleAtTime(handles.middleTime));
    }
    return result;
}

// ---- Drags.

void LayerEditRange::MapHandles(TimeMap& map, unsigned flags) {
    constexpr unsigned SELECTED = 1;
    KavSlaveControl& track = *curve->controller;
    const int keys = track.NumKeys();
    if (!(flags & SELECTED) || keys < 1 || !IsAnyHandleSelected()) return;
    // Undo keeps a copy of the handles, so this must come before they change.
    track.SaveUndo(0);
    const int first = track.GetKeyTime(0), last = track.GetKeyTime(keys - 1);
    const auto mapped = [&](bool isSelected, int t) {
        return isSelected ? std::clamp(map.MapTime(t), first, last) : t;
    };
    const bool isMiddle = middleSelected[0] || middleSelected[1] || middleSelected[2];
    const int start = mapped(startSelected, handles.startTime), end = mapped(endSelected, handles.endTime),
              middle = mapped(isMiddle, handles.middleTime);
    // An end stops at the middle, but the middle pushes an end along: a start dragged to 400 with
    // the middle at 320 stays at 320, and a middle dragged to 600 takes an end at 480 with it.
    handles.startTime = std::min(start, middle);
    handles.endTime = std::max(end, middle);
    handles.middleTime = middle;
    // GetKeyState is negative while a key is down. Unless Escape is held, the middle gives up its
    // dragged value for the curve's at the new time.
    if (GetKeyState(VK_ESCAPE) >= 0) handles.middleValue = curve->GetValueAt(middle);
    dirty = true;
    TellMoved(*curve);
}

void LayerEditRange::DragMiddle(ParamDimension* dimension, float delta, unsigned) {
    if (curve->samples.samples.empty() || GetKeyState(VK_ESCAPE) >= 0 || !IsMiddleSelected() ||
        !CanEditCurveKeys(*curve->controller))
        return;
    curve->controller->SaveUndo(0);
    for (int axis = 0; axis < 3; ++axis) {
        if (!middleSelected[axis]) continue;
        float& value = handles.middleValue[axis];
        // The delta is in display units. If the dimension shows twice the stored value, 3 moved by
        // 2 becomes 6 + 2 = 8 and is stored as 4.
        value = dimension ? dimension->FromDisplay(dimension->ToDisplay(value) + delta) : value + delta;
    }
    dirty = true;
    const QuietEdit quiet;
    MarkCurveTrackChanged(*curve->controller);
}

// ---- The two curves.

void LayerEditRange::Rebuild() {
    // Returning here leaves dirty set, so the next BringUpToDate tries again.
    if (state != ACTIVE || handles.startTime == handles.endTime) return;
    handles.startValue = curve->GetValueAt(handles.startTime);
    handles.endValue = curve->GetValueAt(handles.endTime);
    handles.middleRest = curve->GetValueAt(handles.middleTime);
    // Components that aren't selected follow the curve, so a drag bends just the selected ones.
    for (int axis = 0; axis < 3; ++axis)
        if (!middleSelected[axis]) handles.middleValue[axis] = handles.middleRest[axis];
    const auto through = [this](const Point3& middle) {
        return FillHermiteThroughMiddle({handles.startTime, handles.endTime}, handles.startValue,
                                        handles.endValue, handles.middleTime, middle);
    };
    // Both curves share ends and times. With the middle between the ends, they differ there by the
    // drag and at the ends not at all.
    displacedCurve = through(handles.middleValue);
    restCurve = through(handles.middleRest);
    dirty = false;
}

void LayerEditRange::FitToWindow(int first, int last) {
    fitPending = false;
    // Takes whole frames inside the window: with 160 ticks to a frame, 100 to 1000 gives 160 to
    // 960. A first time that is on a frame moves to the next one.
    const int frame = GetTicksPerFrame(), from = (first + frame) / frame * frame, to = last / frame * frame;
    if (handles.startTime >= from && handles.endTime <= to) return;
    const int start = std::max(handles.startTime, from), end = std::min(handles.endTime, to);
    // Handles wholly outside leave start after end, and then take the whole window: 0 to 320 in a
    // window of 480 to 960 becomes 480 to 960. Either way the middle is centred anew and loses its
    // dragged value.
    handles.startTime = start <= end ? start : from;
    handles.endTime = start <= end ? end : to;
    handles.middleTime = handles.startTime + (handles.endTime - handles.startTime) / 2;
    handles.middleValue = curve->GetValueAt(handles.middleTime);
    Rebuild();
}

}  // namespace kavel
