// What the user sees of an embedded track view, and does in it.
#include <algorithm>

#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/look.h"
#include "platform/host/track_view/drawn_picture.h"
#include "platform/host/track_view/track_sets.h"
#include "platform/host/track_view/track_view.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace {

constexpr int MARGIN = 16;  // pixels around the curves
constexpr int WHEEL_ROWS = 3;

// All of them to one scale, as high and wide as they fit.
void PaintCurves(const std::vector<Control*>& tracks, HDC dc, const RECT& graph) {
    const Interval range = GetCOREInterface()->GetAnimRange();
    float low = 0, high = 0;
    std::vector<Control*> drawn;
    for (Control* track : tracks) {
        float from = 0, to = 0;
        if (!track->GetFCurveExtents(PlainDimension(), from, to, 0)) continue;
        low = drawn.empty() ? from : std::min(low, from);
        high = drawn.empty() ? to : std::max(high, to);
        drawn.push_back(track);
    }
    const int width = graph.right - 2 * MARGIN, height = graph.bottom - 2 * MARGIN;
    if (width <= 0 || height <= 0) return;
    const float timeZoom = float(width / double(std::max<int64_t>(range.Length(), 1)));
    const float valueZoom = float(height) / std::max(high - low, 0.001f);
    const int timeScroll = int(double(range.Start()) * timeZoom) - MARGIN,
              valueScroll = MARGIN - int(double(low) * valueZoom);
    for (Control* track : drawn) {
        track->PaintFCurves(PlainDimension(), dc, graph, graph, timeZoom, timeScroll, valueZoom, valueScroll,
                            CurveRequests::VALUE_LABELS | CurveRequests::TANGENTS_OF_SELECTED);
    }
}

}  // namespace

void TrackView::SetOption(int option, int on) {
    if (option == OPTION_WIDE) isWide = on;
    InvalidateRect(window, nullptr, 1);
}

void TrackView::Paint() {
    PAINTSTRUCT paint;
    HDC dc = BeginPaint(window, &paint);
    RECT area{};
    GetClientRect(window, &area);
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
        if (!shown[row].Get()) continue;
        if (isSelected(shown[row].Get()))
            FillRect(dc, &line, static_cast<HBRUSH>(GetStockObject(LTGRAY_BRUSH)));
        DLTextOut(dc, line.left + 3, line.top + 2, shownNames[row].c_str());
    }
    if (area.right > names.right) {
        PluginCall call;
        const DrawnPicture graph(area.right - names.right, area.bottom);
        std::vector<Control*> tracks;
        for (int i = 0; i < SelectedCount(); ++i) {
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
    const bool taken =
        add && std::erase_if(selected, [track](const WeakReference& one) { return one.Get() == track; }) > 0;
    if (!taken) SelectTrack(track, !add);
    InvalidateRect(window, nullptr, 1);
}

void TrackView::ScrollNames(int row) {
    RECT area{};
    GetClientRect(window, &area);
    topRow = std::clamp(row, 0, std::max(int(shown.size()) - area.bottom / TRACK_LINE_HEIGHT, 0));
    InvalidateRect(window, nullptr, 1);
}

LRESULT TrackView::Procedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto* view = reinterpret_cast<TrackView*>(GetWindowLong(window, GWL_USERDATA));
    if (!view) return 0;
    if (message == WM_PAINT) {
        view->Paint();
        return 1;
    }
    if (message == WM_LBUTTONDOWN && !view->isWide && GET_X_LPARAM(lParam) < NAME_WIDTH) {
        view->ClickName(view->topRow + GET_Y_LPARAM(lParam) / TRACK_LINE_HEIGHT, wParam & MK_CONTROL);
        return 1;
    }
    if (message == WM_MOUSEWHEEL) {
        view->ScrollNames(view->topRow + (GET_WHEEL_DELTA_WPARAM(wParam) > 0 ? -WHEEL_ROWS : WHEEL_ROWS));
        return 1;
    }
    return 0;
}
