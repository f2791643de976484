/*
 * Does to a controller what a user's mouse and keyboard would do to its curve. A Graph fits the
 * curve into a bitmap and paints it; the same zoom and scroll then turn times and values into
 * pixels for hit tests and tangent drags. Drags and typed values are refused when the track shows
 * no curve. Each drag runs inside one MouseEdit, clicks and typed values inside theHold, and
 * messages are processed once the edit is closed.
 */
#include "platform/host/track_view/curve_editor.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/drag.h"
#include "platform/host/edit/hold.h"
#include "platform/host/host_user.h"
#include "platform/host/track_view/drawn_picture.h"
#include "platform/host/track_view/track_view.h"
#include "platform/windows/window.h"

namespace {

constexpr int WIDTH = 800, HEIGHT = 300, MARGIN = 20;
constexpr int CLICK_SIZE = 5;  // pixels on each side of a click

// Halves go up, as in the formula for places in track_requests.h: -2.5 gives -2, where std::round
// would give -3. Another rounding could put a click one pixel beside the place the controller
// computes.
int Round(double value) {
    return int(std::floor(value + 0.5));
}

// A track's curve, fitted into a graph and painted: only what the user has before them can be worked on.
class Graph {
  public:
    Graph(Control& track, Interval range) : track(track) {
        float low = 0, high = 0;
        isShown = track.GetFCurveExtents(PlainDimension(), low, high, 0) != 0;
        if (!isShown) return;
        // The range fills the width between the margins: 7600 ticks over 760 pixels give a zoom of
        // 0.1. A length of 0 counts as one tick, so that nothing is divided by zero.
        timeZoom = float(double(WIDTH - 2 * MARGIN) / double(std::max<int64_t>(range.Length(), 1)));
        // Scroll is subtracted from x, so taking the margin off here puts the start of the range
        // at x = 20.
        timeScroll = Round(double(range.Start()) * timeZoom) - MARGIN;
        // Values from 0 to 100 give a zoom of 2.6 and a scroll of 20, so 0 lies at y = 280 and 100
        // at y = 20. A flat curve is treated as 0.001 high to keep the division finite.
        valueZoom = (HEIGHT - 2 * MARGIN) / std::max(high - low, 0.001f);
        valueScroll = MARGIN - Round(double(low) * valueZoom);
        track.PaintFCurves(PlainDimension(), canvas.dc, canvas.area, canvas.area, timeZoom, timeScroll,
                           valueZoom, valueScroll,
                           CurveRequests::VALUE_LABELS | CurveRequests::TANGENTS_OF_SELECTED);
    }
    explicit Graph(Control& track) : Graph(track, KeyRange(track)) {}

    POINT Place(CurvePoint at) const {
        return {Round(double(at.t) * timeZoom) - timeScroll,
                HEIGHT - valueScroll - Round(double(at.value) * valueZoom)};
    }
    int Click(CurvePoint at, TrackHitTab& hits, unsigned flags) const {
        if (!isShown) return CurveRequests::HIT_NO_CURVE;
        const POINT place = Place(at);
        // 10 x 10 pixels, just under the size from which a controller takes the rectangle for a
        // region.
        RECT click{place.x - CLICK_SIZE, place.y - CLICK_SIZE, place.x + CLICK_SIZE, place.y + CLICK_SIZE};
        return track.HitCurves(PlainDimension(), hits, click, canvas.area, timeZoom, timeScroll, valueZoom,
                               valueScroll, flags | TRACK_HIT_FIRST);
    }

    Control& track;
    DrawnPicture canvas{WIDTH, HEIGHT};
    bool isShown = false;
    float timeZoom = 1, valueZoom = 1;
    int timeScroll = 0, valueScroll = 0;

  private:
    // Takes the first and the last key as the ends, so the keys must be in order of time. Without
    // keys the animation range is used.
    static Interval KeyRange(Control& track) {
        const int count = track.NumKeys();
        return count > 0 ? Interval(track.GetKeyTime(0), track.GetKeyTime(count - 1))
                         : GetCOREInterface()->GetAnimRange();
    }
};

// Calls the change once per step, in order, then accepts or aborts them all as one edit. The inner
// block destroys the MouseEdit before messages are processed.
template <class Steps, class Change>
void DragOnCurve(const char* name, Control* track, const Steps& steps, bool accept, Change change) {
    {
        MouseEdit drag(name);
        drag.Start({track});
        for (const auto& step : steps) drag.Step([&] { change(step); });
        accept ? drag.Accept() : drag.Abort();
    }
    ProcessMessages();
}

// What was typed into one of the two fields for selected keys: a number, or a formula.
bool IsNumber(const std::string& text, float& number) {
    // The whole text has to be used up: "12" is a number, "12+3" stops at the plus and is left to
    // the formula path. Empty text is no number either, so callers test for it separately. The
    // output is overwritten even when the answer is false.
    char* end = nullptr;
    number = std::strtof(text.c_str(), &end);
    return end && end != text.c_str() && *end == 0;
}

}  // namespace

bool SaveCurvePicture(Control& track, Interval range, const std::string& path) {
    const Graph graph(track, range);
    return graph.isShown && graph.canvas.Save(path);
}

int HostUser::ClickCurve(Control* track, CurvePoint at, int flags) {
    if (!track) return 0;
    PluginCall call;
    TrackHitTab hits;
    const int hit = Graph(*track).Click(at, hits, 0);
    // Comes before the hold begins, so it is not part of "Select Keys". A click that hits neither
    // key nor curve deselects the curve, and SelectKeys still gets the empty list.
    track->SelectCurve(hit == CurveRequests::HIT_KEY || hit == CurveRequests::HIT_CURVE);
    theHold.Begin();
    track->SelectKeys(hits, flags);
    theHold.Accept("Select Keys");
    ProcessMessages();
    return hits.Count();
}

void HostUser::DragValues(Control* track, std::vector<float> deltas, bool accept) {
    if (!track || !Graph(*track).isShown) return;
    DragOnCurve("Move Key Values", track, deltas, accept,
                [&](float delta) { track->MoveValues(PlainDimension(), delta, 0); });
}

void HostUser::ScaleValues(Control* track, float origin, std::vector<float> scales, bool accept) {
    if (!track || !Graph(*track).isShown) return;
    DragOnCurve("Scale Key Values", track, scales, accept,
                [&](float scale) { track->ScaleValues(PlainDimension(), origin, scale, 0); });
}

bool HostUser::DragTangent(Control* track, CurvePoint handle, std::vector<CurvePoint> to, bool accept) {
    if (!track) return false;
    // One graph serves the whole drag: its scale stays fixed while the curve changes under it.
    const Graph graph(*track);
    TrackHitTab hits;
    if (graph.Click(handle, hits, CurveRequests::HIT_TANGENTS) != CurveRequests::HIT_TANGENT) return false;
    const TrackHit hit = hits[0];
    const POINT from = graph.Place(handle);
    DragOnCurve("Move Tangent", track, to, accept, [&](CurvePoint there) {
        // The offset is measured from where the handle was grabbed, not from the previous step.
        const POINT place = graph.Place(there);
        track->AdjustTangents(hit, PlainDimension(), graph.canvas.area, graph.timeZoom, graph.timeScroll,
                              graph.valueZoom, graph.valueScroll, place.x - from.x, place.y - from.y, 0);
    });
    return true;
}

bool HostUser::TypeKey(Control* track, std::string frame, std::string value) {
    if (!track || !Graph(*track).isShown) return false;
    PluginCall call;
    int t = 0;
    float shown = 0;
    if (track->GetSelKeyValue(PlainDimension(), t, shown, 0) == CurveRequests::SELECTED_NONE) return false;
    theHold.Begin();
    bool isTaken = true;
    float number = 0;
    // One refused formula makes the final answer false, even if the other field was taken.
    const auto formula = [&](const char* time, const char* of, unsigned what) {
        isTaken &=
            track->SetSelKeyValueExpr(PlainDimension(), time, of, what) == CurveRequests::EXPRESSION_DONE;
    };
    // An empty field leaves its part of the key alone.
    if (IsNumber(value, number))
        track->SetSelKeyValue(t, number, CurveRequests::SET_VALUE);
    else if (!value.empty())
        formula(nullptr, value.c_str(), CurveRequests::SET_VALUE);
    // Frames become whole ticks, cut towards zero: at 160 ticks per frame, 2.5 gives 400. The
    // value passed along is the one read before the edit; SET_TIME asks for the time alone.
    if (IsNumber(frame, number))
        track->SetSelKeyValue(int(number * GetTicksPerFrame()), shown, CurveRequests::SET_TIME);
    else if (!frame.empty())
        formula(frame.c_str(), nullptr, CurveRequests::SET_TIME);
    theHold.Accept("Set Key");
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
    ProcessMessages();
    return isTaken;
}
