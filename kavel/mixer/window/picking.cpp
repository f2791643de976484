/*
 * Converts between scene times and pixel columns of the track pane, and tests clips, weight keys
 * and warp points against a mouse point or a selection band. Both conversions read the zoom and
 * scroll origin of the one mixer editor, so a column holds only until the view changes. The band
 * functions build a small rectangle for each marker, pass it to MeetsBand and then to
 * ChangeSelection, while the point functions allow a few pixels of distance. Key and warp times
 * are relative to their clip, so its start is added before a time becomes a column.
 */
#include "kavel/mixer/window/picking.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

int TimeToScreenX(int t) {
    const MixerView& view = GetMixerMain().view;
    // The product is rounded before the origin comes off. At 0.5 pixels a tick and origin 10, time
    // 25 gives 13 - 10 = 3.
    return int(float(std::floor(t * view.pixelsPerTick + 0.5)) - view.scrollOriginX);
}

int ScreenXToTime(int x) {
    const MixerView& view = GetMixerMain().view;
    // Rounds to the nearest tick, so below one pixel a tick the way back is not exact: in the same
    // view column 3 gives 26, not 25.
    return int(std::floor((x + view.scrollOriginX) / view.pixelsPerTick + 0.5));
}

bool MeetsBand(const RECT& item, const RECT& band) {
    // Touching edges count as meeting. The band must be in order, left before right and top before
    // bottom.
    if (item.right < band.left || item.left > band.right || item.bottom < band.top || item.top > band.bottom)
        return false;
    const bool isInside =
        band.left > item.left && band.right < item.right && band.top > item.top && band.bottom < item.bottom;
    return !isInside;
}

void ChangeSelection(int& selected, unsigned mouseFlags) {
    // Alt is looked at first, so it wins when Ctrl is held too.
    selected = mouseFlags & MouseAlt ? 0 : mouseFlags & MouseCtrl ? !selected : 1;
}

// ---- Weight curves

namespace {

constexpr int kMarker = 2;  // from its middle to its edge

bool IsNear(int a, int b, int distance) {
    return std::abs(a - b) <= distance;
}

POINT MarkerOf(const WeightKey& key, const CurvePlace& place) {
    return {TimeToScreenX(key.time + place.origin), WeightToRow(key.weight, place)};
}

}  // namespace

int WeightToRow(float weight, const CurvePlace& place) {
    // The zero row is an excluded bottom edge. With rows 100 and 70, weight 0 lands on 99, weight
    // 1 on 70 and weight 0.5 on 84.
    return int(weight * (place.oneRow - place.zeroRow + 1) + (place.zeroRow - 1));
}

int HitWeightKey(const WeightCurve& curve, POINT point, const CurvePlace& place, bool& onCurve) {
    onCurve = false;
    for (int i = 0; i < int(curve.keys.size()); ++i) {
        const POINT marker = MarkerOf(curve.keys[i], place);
        // A key wins over the curve beneath it and leaves onCurve false; of overlapping keys the
        // first one counts.
        if (IsNear(point.x, marker.x, 3) && IsNear(point.y, marker.y, 3)) return i;
    }
    const float weight = curve.GetWeightAtTime(ScreenXToTime(point.x) - place.origin);
    onCurve = IsNear(point.y, WeightToRow(weight, place), 2);
    return -1;
}

void SelectWeightKeysInBand(WeightCurve& curve, const CurvePlace& place, unsigned mouseFlags,
                            const RECT& band) {
    for (WeightKey& key : curve.keys) {
        const POINT marker = MarkerOf(key, place);
        if (MeetsBand({marker.x - kMarker, marker.y - kMarker, marker.x + kMarker, marker.y + kMarker}, band))
            ChangeSelection(key.selected, mouseFlags);
    }
}

void AddWeightKeyAtPoint(WeightCurve& curve, POINT point, const CurvePlace& place) {
    // With rows 100 and 70, a click on row 85 gives -15 / -30 = 0.5. The two rows must differ.
    const float weight = float(point.y - place.zeroRow) / (place.oneRow - place.zeroRow);
    // The origin comes off before snapping, so the key falls on a whole frame of the curve's own
    // time.
    const int index = curve.SetWeightAtTime(std::clamp(weight, 0.0f, 1.0f),
                                            SnapTimeToFrame(ScreenXToTime(point.x) - place.origin));
    curve.DeselectAll();
    curve.keys[index].selected = 1;
}

CurvePlace PlaceOfWeights(const MXtrack& track, const MXclip* clip) {
    // On a transition track the curve spans both rows, from the top of row B down to the bottom of
    // row A.
    const int top = track.tracktype == kTransitionTrack ? track.rowB.rect.top : track.rowA.rect.top;
    return {track.rowA.rect.bottom, top, clip ? clip->globstart : 0};
}

// ---- Time warps

namespace {

int MiddleOf(const RECT& row) {
    return (row.top + row.bottom) / 2;
}

template <class Action>
void ForEachWarpMarker(const TimeWarp& warps, const RECT& row, Action action) {
    const int last = int(warps.points.size()) - 1;
    for (int i = 0; i <= last; ++i) {
        // The end points have no org marker. In a row from 100 to 126 the warped half is 100 to
        // 113 and the org half 114 to 126. The columns stay 0, for the caller to work out.
        if (i > 0 && i < last) action(i, WarpOrg, RECT{0, MiddleOf(row) + 1, 0, row.bottom});
        action(i, WarpWarped, RECT{0, row.top, 0, MiddleOf(row)});
    }
}

const TimeWarp::Marker& MarkerOf(int side) {
    return side == WarpOrg ? TimeWarp::kOrg : TimeWarp::kWarp;
}

}  // namespace

int HitTimeWarpPoint(const MXclip& clip, POINT point, const RECT& row, int& side) {
    int hit = -1;
    if (!clip.timeWarpActive) return hit;
    ForEachWarpMarker(clip.timeWarps, row, [&](int i, int markerSide, const RECT& half) {
        const int x = TimeToScreenX(clip.globstart + clip.timeWarps.points[i].*MarkerOf(markerSide).time);
        // The walk can't be stopped, so once something is hit the remaining markers are passed
        // over. The side is written only on a hit.
        if (hit >= 0 || point.y < half.top || point.y > half.bottom || !IsNear(point.x, x, 3)) return;
        hit = i;
        side = markerSide;
    });
    return hit;
}

bool IsOnTimeWarpLine(const MXclip& clip, POINT point, const RECT& row) {
    if (!clip.timeWarpActive || !clip.timeWarps.IsUsable()) return false;
    const int margin = (row.bottom - row.top - 5) / 2;
    const auto& points = clip.timeWarps.points;
    return point.y >= row.top + margin && point.y <= row.bottom - margin &&
           point.x >= TimeToScreenX(clip.globstart + points.front().warp) &&
           point.x <= TimeToScreenX(clip.globstart + points.back().warp);
}

bool SelectTimeWarpsInBand(MXclip& clip, const RECT& row, unsigned mouseFlags, const RECT& band) {
    bool found = false;
    if (!clip.timeWarpActive) return found;
    ForEachWarpMarker(clip.timeWarps, row, [&](int i, int side, RECT marker) {
        const int x = TimeToScreenX(clip.globstart + clip.timeWarps.points[i].*MarkerOf(side).time);
        marker.left = x - kMarker;
        marker.right = x + kMarker;
        if (!MeetsBand(marker, band)) return;
        ChangeSelection(clip.timeWarps.points[i].*MarkerOf(side).selected, mouseFlags);
        // Any marker that the band meets counts, even one that Alt has just deselected.
        found = true;
    });
    return found;
}

// ---- Clips

HitPart HitClip(const MXclip& clip, POINT point, const RECT& row) {
    constexpr int kEdge = 10;
    const int left = TimeToScreenX(clip.globstart), right = TimeToScreenX(clip.globend);
    if (point.y < row.top || point.y > row.bottom || point.x < left || point.x > right) return HitPart::None;
    const int width = right - left;
    // Clips under 20 pixels are split into thirds: width 9 gives edges of 3. Widths 0 and 1 give
    // no edge and are all body. Where the two edges overlap, the start wins.
    const int edge = width < 2 * kEdge ? (width + 1) / 3 : kEdge;
    if (edge < 1) return HitPart::Body;
    if (point.x <= left + edge) return HitPart::Start;
    return point.x >= right - edge ? HitPart::End : HitPart::Body;
}

}  // namespace kavel
