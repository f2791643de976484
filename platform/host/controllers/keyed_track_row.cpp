// The row of a host track in the track view: one mark for each key.
#include <cmath>

#include "platform/host/base/tab.h"
#include "platform/host/controllers/keyed_track.h"
#include "platform/windows/drawing.h"

namespace {

constexpr int HALF_WIDTH = 4, HALF_HEIGHT = 5;  // of a key's mark, in pixels

// Rounds to the nearest pixel before the scroll is taken off: time 90 at zoom 0.25 is 22.5,
// floor(23.0) gives 23, and scroll 10 leaves 13. The result stays a double, since a far key's
// place may not fit an int.
double PlaceOf(int t, float zoom, int scroll) {
    return std::floor(double(t) * zoom + 0.5) - scroll;
}
int MiddleOf(const RECT& track) {
    return int((track.top + track.bottom) / 2);
}

}  // namespace

int KeyedTrack::PaintTrack(ParamDimension* dimension, HDC dc, const RECT& track, const RECT& paint,
                           float zoom, int scroll, unsigned flags) {
    HGDIOBJ brushBefore = SelectObject(dc, GetStockObject(GRAY_BRUSH));
    HGDIOBJ penBefore = SelectObject(dc, GetStockObject(BLACK_PEN));
    int y = MiddleOf(track);
    for (const Key& key : keys_) {
        double place = PlaceOf(key.time, zoom, scroll);
        // The margin keeps marks that only reach into the paint area: with paint.left 0, a key at
        // -3 spans -7 to 1. Far places are dropped here, before the cast to int below.
        if (place < paint.left - HALF_WIDTH || place > paint.right + HALF_WIDTH) continue;
        bool selected = flags & 1 && key.Selected();
        SelectObject(dc, GetStockObject(selected ? WHITE_BRUSH : GRAY_BRUSH));
        int x = int(place);
        Ellipse(dc, x - HALF_WIDTH, y - HALF_HEIGHT, x + HALF_WIDTH, y + HALF_HEIGHT);
    }
    SelectObject(dc, penBefore);
    SelectObject(dc, brushBefore);
    return 1;
}

int KeyedTrack::HitTrack(TrackHitTab& hits, const RECT& hit, const RECT& track, float zoom, int scroll,
                         unsigned flags) {
    int y = MiddleOf(track);
    // All marks share one height, so a single test rejects the whole row.
    if (y < hit.top || y > hit.bottom) return 1;
    for (int i = 0; i < NumKeys(); ++i) {
        if (flags & TRACK_HIT_SELECTED && !keys_[i].Selected()) continue;
        if (flags & TRACK_HIT_UNSELECTED && keys_[i].Selected()) continue;
        double x = PlaceOf(keys_[i].time, zoom, scroll);
        if (x < hit.left || x > hit.right) continue;
        TrackHit found{i, 0};
        hits.Append(1, &found);
        // Keys are tried by index, so this leaves the lowest one that passed the filters.
        if (flags & TRACK_HIT_FIRST) break;
    }
    return 1;
}
