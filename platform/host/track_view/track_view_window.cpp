// What the user sees of an embedded track view, and does in it.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/look.h"
#include "platform/host/track_view/drawn_picture.h"
#include "platform/host/track_view/track_sets.h"
#include "platform/host/track_view/track_view.h"
#include "platform/windows/control_look.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace {

// Pixels around the curves: for their title, and for the scales of value and time.
constexpr RECT MARGINS{40, 36, 16, 18};
// Rows for one wheel message, however far the wheel was turned.
constexpr int WHEEL_ROWS = 3;

// The smallest of 1, 2, 5, 10, 20, ... that is no smaller.
double RoundStep(double least) {
    // The largest power of ten that is not above least, which must be positive for the logarithm.
    // For 30 it is 10; the steps 10 and 20 are too small, so 50 is returned.
    const double power = std::pow(10.0, std::floor(std::log10(least)));
    for (const double step : {power, 2 * power, 5 * power})
        if (step >= least * 0.999) return step;
    // Reached when even five powers are too small: 70 gives 100.
    return 10 * power;
}

// Lines across the graph at round numbers between two values. placeOf tells where a value lies.
template <class PlaceOf>
void DrawScale(HDC dc, const RECT& graph, bool isUpright, double from, double to, double step,
               PlaceOf placeOf) {
    constexpr COLORREF LINE = RGB(186, 186, 186), TEXT = RGB(80, 80, 80);
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, TEXT);
    // Counting whole steps keeps rounding errors from adding up from line to line. The thousandth
    // of a step on both sides keeps a line that lies exactly on an end of the range.
    for (double n = std::ceil(from / step - 0.001); n * step <= to + step * 0.001; ++n) {
        const int place = placeOf(n * step);
        // An upright scale, the one for values, has level lines; the scale for time has vertical
        // ones that begin in the top margin.
        const POINT line[] = {
            {isUpright ? MARGINS.left : place, isUpright ? place : MARGINS.top / 2},
            {isUpright ? graph.right : place, isUpright ? place : graph.bottom - MARGINS.bottom + 2}};
        DrawLines(dc, line, 2, LINE);
        char text[32];
        // Adding 0.0 turns a negative zero, which ceil gives for -0.3, into a plain one; otherwise
        // the label would read "-0".
        std::snprintf(text, sizeof text, "%g", n * step + 0.0);
        const SIZE size = DLGetTextExtent(dc, text);
        // Value labels end 4 pixels left of the graph, but a long one starts at pixel 1 at the
        // earliest so that its first digits stay visible.
        if (isUpright)
            DLTextOut(dc, std::max<int>(MARGINS.left - 4 - size.cx, 1), place - size.cy / 2, text);
        else
            DLTextOut(dc, place - size.cx / 2, graph.bottom - size.cy - 1, text);
    }
}

// All of them to one scale, as high and wide as they fit.
void PaintCurves(const std::vector<Control*>& tracks, HDC dc, const RECT& graph) {
    const Interval range = GetCOREInterface()->GetAnimRange();
    float low = 0, high = 0;
    std::vector<Control*> drawn;
    for (Control* track : tracks) {
        float from = 0, to = 0;
        // A track that reports no extents is neither drawn nor counted in the common scale.
        if (!track->GetFCurveExtents(PlainDimension(), from, to, 0)) continue;
        // The first track replaces the initial zeros; otherwise curves between 50 and 60 would be
        // squeezed into a scale from 0 to 60.
        low = drawn.empty() ? from : std::min(low, from);
        high = drawn.empty() ? to : std::max(high, to);
        drawn.push_back(track);
    }
    const int width = graph.right - MARGINS.left - MARGINS.right,
              height = graph.bottom - MARGINS.top - MARGINS.bottom;
    if (drawn.empty() || width <= 0 || height <= 0) return;
    // What keeps still is a line in the middle, not the trembling of its last digits.
    const float around = std::max({0.001f, std::abs(low) / 100, std::abs(high) / 100}) - (high - low);
    // Widens a range that is too narrow, evenly on both sides. For a constant 50, around is 0.5
    // and the scale runs from 49.75 to 50.25, so the division for valueZoom never meets a zero
    // height.
    if (around > 0) low -= around / 2, high += around / 2;
    const double timeZoom = width / double(std::max<int64_t>(range.Length(), 1));
    const double valueZoom = height / double(high - low);
    // The scrolls put the start of the range at the left margin and low at the bottom margin. With
    // low = -10 and a zoom of 2, valueScroll is 18 + 20 = 38, and low lies at bottom - 38 + 20,
    // which is 18 above the edge.
    const int timeScroll = int(double(range.Start()) * timeZoom) - MARGINS.left,
              valueScroll = MARGINS.bottom - int(double(low) * valueZoom);

    constexpr int FRAME_DISTANCE = 60, VALUE_DISTANCE = 30;  // pixels between two lines at least
    const double frame = GetTicksPerFrame();
    // At 12 pixels a frame, 60 pixels need 5 frames, so every fifth frame gets a line. The step is
    // at least 1, so the labels are whole frames.
    DrawScale(dc, graph, false, range.Start() / frame, range.End() / frame,
              std::max(RoundStep(FRAME_DISTANCE / (timeZoom * frame)), 1.0),
              [&](double at) { return int(at * frame * timeZoom) - timeScroll; });
    DrawScale(dc, graph, true, low, high, RoundStep(VALUE_DISTANCE / valueZoom),
              [&](double at) { return graph.bottom - valueScroll - int(at * valueZoom); });
    // Painted after both scales, so the curves lie over their lines.
    for (Control* track : drawn) {
        track->PaintFCurves(PlainDimension(), dc, graph, graph, float(timeZoom), timeScroll, float(valueZoom),
                            valueScroll, CurveRequests::VALUE_LABELS | CurveRequests::TANGENTS_OF_SELECTED);
    }
}

}  // namespace

void TrackView::SetOption(int option, int on) {
    // Other options are not kept here, but the window is still drawn anew.
    if (option == OPTION_WIDE) isWide = on;
    InvalidateRect(window, nullptr, 1);
}

void TrackView::Paint() {
    PAINTSTRUCT paint;
    HDC dc = BeginPaint(window, &paint);
    RECT area{};
    GetClientRect(window, &area);
    // A wide view has no column of names, so the graph takes the whole window.
    const RECT names{0, 0, isWide ? 0 : std::min<int>(NAME_WIDTH, area.right), area.bottom};
    FillRect(dc, &names, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    const auto isSelected = [this](const ReferenceMaker* track) {
        return std::any_of(selected.begin(), selected.end(),
                           [track](const WeakReference& one) { return one.Get() == track; });
    };
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, GetColorManager()->Colour(COLOUR_TEXT));
    for (int row = topRow; row < int(shown.size()) && !isWide; ++row) {
        const int top = (row - topRow) * TRACK_LINE_HEIGHT;
        const RECT line{0, top, names.right, top + TRACK_LINE_HEIGHT};
        // The rows are weak references. A track that is gone leaves its row blank, so the rows
        // below keep their places and still match what ClickName works out.
        if (!shown[row].Get()) continue;
        if (isSelected(shown[row].Get())) DrawBox(dc, line, selectedColour, selectedColour);
        DLTextOut(dc, line.left + 3, line.top + 2, shownNames[row].c_str());
    }
    if (area.right > names.right) {
        PluginCall call;
        // The graph is drawn in a picture of its own, with its left edge at 0, and then copied
        // beside the names in one go. In another mode than curves the picture is copied without
        // curves.
        const DrawnPicture graph(area.right - names.right, area.bottom);
        std::vector<Control*> tracks;
        for (int i = 0; i < SelectedCount(); ++i) {
            // The cast leaves out selected tracks that are not controllers, and null references.
            if (auto* track = dynamic_cast<Control*>(Selected(i))) tracks.push_back(track);
        }
        if (mode == MODE_CURVES) PaintCurves(tracks, graph.dc, graph.area);
        BitBlt(dc, names.right, 0, graph.area.right, graph.area.bottom, graph.dc, 0, 0, SRCCOPY);
    }
    EndPaint(window, &paint);
}

void TrackView::ClickName(int row, bool add) {
    if (row < 0 || row >= int(shown.size()) || !shown[row].Get()) return;
    ReferenceMaker* track = shown[row].Get();
    // With add, a click on a selected track takes it out of the selection, and SelectTrack is then
    // not called. Without add, nothing is erased here.
    const bool taken =
        add && std::erase_if(selected, [track](const WeakReference& one) { return one.Get() == track; }) > 0;
    if (!taken) SelectTrack(track, !add);
    InvalidateRect(window, nullptr, 1);
}

void TrackView::ScrollNames(int row) {
    RECT area{};
    GetClientRect(window, &area);
    // Stops when the last row reaches the bottom: 50 rows in a window of 10 lines scroll to row 40
    // at most. A list that fits stays at 0.
    topRow = std::clamp(row, 0, std::max(int(shown.size()) - area.bottom / TRACK_LINE_HEIGHT, 0));
    InvalidateRect(window, nullptr, 1);
}

LRESULT TrackView::Procedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    // The window carries its view in its user data. Until that is set, messages are left
    // unhandled.
    auto* view = reinterpret_cast<TrackView*>(GetWindowLong(window, GWL_USERDATA));
    if (!view) return 0;
    if (message == WM_PAINT) {
        view->Paint();
        return 1;
    }
    if (message == WM_LBUTTONDOWN && !view->isWide && GET_X_LPARAM(lParam) < NAME_WIDTH) {
        // The height of the click counts from the first visible row: 30 pixels down with topRow 5
        // is row 5 + 30 / 14 = 7. ClickName turns away rows past the end of the list.
        view->ClickName(view->topRow + GET_Y_LPARAM(lParam) / TRACK_LINE_HEIGHT, wParam & MK_CONTROL);
        return 1;
    }
    if (message == WM_MOUSEWHEEL) {
        view->ScrollNames(view->topRow + (GET_WHEEL_DELTA_WPARAM(wParam) > 0 ? -WHEEL_ROWS : WHEEL_ROWS));
        return 1;
    }
    return 0;
}
