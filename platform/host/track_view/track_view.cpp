/*
 * Lets a caller work on a controller's row as a user would with the mouse, but without a window.
 * It makes up a row 800 pixels wide, asks the controller what lies there, and hands it clicks,
 * drags, a request for its parameters or a canvas. Selecting and dragging are enclosed in theHold
 * or a MouseEdit, and messages are processed once that has ended. SaveTrackPicture only paints, so
 * it needs neither.
 */
#include "platform/host/track_view/track_view.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/host/base/cstr.h"
#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/drag.h"
#include "platform/host/edit/hold.h"
#include "platform/host/host_user.h"
#include "platform/host/track_view/curve_editor.h"
#include "platform/host/track_view/drawn_picture.h"
#include "platform/windows/window.h"

namespace {

constexpr int PIXELS_PER_FRAME = 12;
constexpr int CLICK_SIZE = 5;  // pixels on each side of a click
constexpr int PICTURE_WIDTH = 800;

class SameValue : public ParamDimension {
  public:
    float ToDisplay(float value) override { return value; }
    float FromDisplay(float value) override { return value; }
};

class Shift : public TimeMap {
  public:
    explicit Shift(int ticks) : ticks(ticks) {}
    int MapTime(int t) override { return t + ticks; }
    int UnmapTime(int t) override { return t - ticks; }

  private:
    int ticks;
};

int PlaceOf(int t, float zoom) {
    return int(std::floor(double(t) * zoom + 0.5));
}

}  // namespace

bool RectInRect(const RECT& inner, const RECT& outer) {
    return inner.left >= outer.left && inner.right <= outer.right && inner.top >= outer.top &&
           inner.bottom <= outer.bottom;
}

ParamDimension* PlainDimension() {
    static SameValue dimension;
    return &dimension;
}

int HostUser::ClickTrack(Control* track, int t, int flags) {
    if (!track || track->HideFromTrackView()) return 0;
    PluginCall call;
    float zoom = float(PIXELS_PER_FRAME) / GetTicksPerFrame();
    int lines = track->RowLines();
    // Puts t in the middle of the row, where the click is made. At 160 ticks a frame the zoom is
    // 0.075, so t = 1600 lies at 120, the scroll is -280, and 120 + 280 = 400.
    int scroll = PlaceOf(t, zoom) - PICTURE_WIDTH / 2;
    RECT row{0, 0, PICTURE_WIDTH, lines * TRACK_LINE_HEIGHT};
    TrackHitTab hits;
    // Keys may lie on any line of a row.
    for (int line = 0; line < lines && hits.Count() == 0; ++line) {
        // With lines of 14 pixels the click covers 2 to 12 of its line, so it does not reach into
        // the next one.
        int x = PICTURE_WIDTH / 2, y = line * TRACK_LINE_HEIGHT + TRACK_LINE_HEIGHT / 2;
        RECT click{x - CLICK_SIZE, y - CLICK_SIZE, x + CLICK_SIZE, y + CLICK_SIZE};
        track->HitTrack(hits, click, row, zoom, scroll, 0);
    }
    // Runs even without hits, so the controller also learns of a click on an empty place.
    theHold.Begin();
    track->SelectKeys(hits, flags);
    theHold.Accept("Select Keys");
    ProcessMessages();
    return hits.Count();
}

void HostUser::DragKeys(Control* track, std::vector<int> shifts, bool clone, bool accept) {
    if (!track) return;
    {
        // The block destroys the edit before messages are processed.
        MouseEdit drag(clone ? "Copy Keys" : "Move Keys");
        drag.Start({track});
        for (int shift : shifts) {
            drag.Step([&] {
                if (clone) track->CloneSelectedKeys(false);
                Shift map(shift);
                track->MapKeys(&map, KEYS_SELECTED);
            });
        }
        accept ? drag.Accept() : drag.Abort();
    }
    ProcessMessages();
}

bool HostUser::OpenTrackParams(Control* track) {
    constexpr int WHOLE_TRACK = 2;
    if (!track || track->TrackParamsKind() != WHOLE_TRACK) return false;
    Interface* core = GetCOREInterface();
    CStr name;
    track->GetClassName(name);
    {
        PluginCall call;
        track->EditTrackParams(core->GetTime(), PlainDimension(), name.Data(), core->MainWindow(), core, 0);
    }
    ProcessMessages();
    return true;
}

bool HostUser::SaveTrackPicture(Control* track, Interval range, bool curves, std::string path) {
    if (!track || range.IsEmpty()) return false;
    PluginCall call;
    if (curves) return SaveCurvePicture(*track, range, path);
    constexpr unsigned SHOW_SELECTION = 1;
    constexpr int MARGIN = 20;
    // Fits the range between the margins: 7600 ticks on 760 pixels give 0.1. A length of zero
    // counts as one tick, which avoids a division by zero.
    const float zoom =
        float(double(PICTURE_WIDTH - 2 * MARGIN) / double(std::max<int64_t>(range.Length(), 1)));
    DrawnPicture canvas(PICTURE_WIDTH, track->RowLines() * TRACK_LINE_HEIGHT);
    track->PaintTrack(PlainDimension(), canvas.dc, canvas.area, canvas.area, zoom,
                      PlaceOf(range.Start(), zoom) - MARGIN, SHOW_SELECTION);
    return canvas.Save(path);
}
