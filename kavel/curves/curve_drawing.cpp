// A curve of up to three values: lines through its samples, with its keys on them.
#include "kavel/curves/curve_drawing.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "kavel/curves/curve_texts.h"
#include "kavel/curves/value_curve.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/key_painter.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/look.h"

namespace kavel {
namespace {

// Uses the pen and brush that are selected in dc, so the caller picks the key's pen first.
// Rectangle leaves out the right and bottom edges.
void DrawKeyAt(HDC dc, int x, int y) {
    constexpr int SIZE = 3;
    Rectangle(dc, x - SIZE, y - SIZE, x + SIZE, y + SIZE);
}

// Above the keys of x and z, below those of y: where curves meet, their labels don't.
void DrawKeyLabel(HDC dc, int x, int y, int axis, int t, float value) {
    constexpr int ABOVE = -20, BELOW = 8, Y_AXIS = 1;
    char text[64];
    // The division drops any part of a frame, so a key between two frames is labelled with the
    // earlier one when t is positive.
    std::snprintf(text, sizeof text, "%d,%5.3f", t / GetTicksPerFrame(), double(value));
    DrawCurveLabelText(dc, x, y + (axis == Y_AXIS ? BELOW : ABOVE), text);
}

// The times in which an object holds a limb, from key to key.
struct Stretch {
    // Both are the key's own time at first; end moves on when the next key is found, so the last
    // stretch has no length.
    int start, end;
    bool isHeld;
    bool hasOtherPivot = false;  // than the stretch before
};
// Makes one stretch per key of this track. Held keys at 0 and 10 and a free one at 20 give 0 to 10
// held, 10 to 20 not held, and 20 to 20 not held. The result is empty for a part without a limb or
// off the limb's track, which PaintLines treats as not held.
std::vector<Stretch> FindStretches(const KavSlaveControl& track) {
    std::vector<Stretch> stretches;
    const NodeKeys keys(track);
    const LimbRecord* limb = GetLimbRecordOfPart(*keys.record, track.part);
    if (!limb || !SharesLimbTrack(*keys.record, track.part)) return stretches;
    // The index of the last key that belongs to this track. It need not be i - 1, as keys of other
    // link tracks are skipped.
    int before = -1;
    for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
        if (!keys.Has(i)) continue;
        const LimbKeyRecord& key = limb->keys.records[i];
        const int t = keys.TimeOf(keys.track->keys[i]);
        const bool isHeld = key.ikSpace == kObjectSpace;
        Stretch next{t, t, isHeld};
        if (before >= 0) {
            const LimbKeyRecord& former = limb->keys.records[before];
            stretches.back().end = t;
            // A stretch counts as held only if the keys at both its ends are.
            stretches.back().isHeld &= isHeld;
            next.hasOtherPivot =
                isHeld && former.ikSpace == kObjectSpace && LimbKeyIKStateDiffers(former, key);
        }
        stretches.push_back(next);
        before = i;
    }
    return stretches;
}

// Keys are being copied in time: the samples don't match them any more. Lines join the keys, and the copies
// with the values that they were taken from.
void DrawLockedCurve(ValueBaseCurve& curve, const CurveView& view, HDC dc, int first, int last,
                     unsigned flags) {
    // The key pointers lead into the track's keys and the controller's clones, so neither list may
    // change while places is in use.
    struct Place {
        int t;
        Point3 value;
        const Key* key;
        bool isMoved;
    };
    const NodeKeys keys(*curve.controller);
    std::vector<Place> places;
    for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        const int t = keys.TimeOf(key);
        if (keys.Has(i)) places.push_back({t, curve.GetValueAt(t), &key, false});
    }
    for (const KeyClone& clone : curve.controller->clones)
        places.push_back({keys.TimeOf(clone.key), curve.GetValueAt(clone.sourceTime), &clone.key, true});
    // Stable, so that at equal times a key stays ahead of its copy and the copy is drawn over it.
    std::ranges::stable_sort(places, {}, &Place::t);

    constexpr COLORREF COLOURS[] = {RGB(225, 0, 0), RGB(0, 255, 0), RGB(0, 0, 255)};
    KavKeyPainter painter(dc, *curve.controller);
    for (int axis = 0; axis < 3; ++axis) {
        if (!curve.IsShown(axis)) continue;
        {
            // The inner block ends the use of this pen before the painter selects its own. The
            // order of the two declarations matters as well: line is destroyed first, and a pen
            // must not be deleted while it is selected in dc.
            const Drawing<HPEN> pen(CreatePen(PS_SOLID, 1, COLOURS[curve.ColourOf(axis)]));
            const Drawn line(dc, HGDIOBJ(HPEN(pen)));
            for (const Place& place : places) {
                const int x = view.X(place.t), y = view.Y(place.value[axis]);
                &place == &places[0] ? MoveToEx(dc, x, y, nullptr) : LineTo(dc, x, y);
            }
        }
        for (const Place& place : places) {
            // Only the markers are limited to the painted times. The lines above also need the
            // keys outside, or they would stop short of the edges.
            if (place.t < first || place.t > last) continue;
            const int x = view.X(place.t), y = view.Y(place.value[axis]);
            painter.SelectCurveKeyPen(place.isMoved ? KavKeyPainter::SELECTED : KavKeyPainter::RESTING,
                                      *place.key);
            DrawKeyAt(dc, x, y);
            if (flags & CurveRequests::VALUE_LABELS && place.isMoved)
                DrawKeyLabel(dc, x, y, axis, place.t, place.value[axis]);
        }
    }
}

}  // namespace

// Gives 0 when there are no keys to work on, before dc is touched. Otherwise either the locked
// curve is drawn or the samples are renewed, and the background mode is put back at the end in
// both cases.
int ValueBaseCurve::Paint(const CurveView& view, HDC dc, const RECT& paint, unsigned flags) {
    const NodeKeys keys(*controller);
    if (!keys) return 0;
    if (label.empty()) BuildLabel();
    const int first = view.Time(paint.left), last = view.Time(paint.right);
    const int modeBefore = SetBkMode(dc, TRANSPARENT);
    if (controller->clonePending || keys.track->clonePending) {
        DrawLockedCurve(*this, view, dc, first, last, flags);
    } else {
        // Comes before anything that reads the samples, as they may be stale until then. The
        // edited range is drawn ahead of the lines and keys, so these lie on top of it.
        RefreshAfterEdit();
        FollowKeySelection();
        if (layerEdit) DrawLayerEditRange(range, view, dc, first, last);
        if (!samples.samples.empty()) {
            PaintLines(view, dc, first, last);
            PaintKeys(view, dc, first, last, flags);
            if (flags & (CurveRequests::TANGENTS_OF_SELECTED | CurveRequests::TANGENTS_OF_ALL))
                PaintTangents(view, dc, flags);
        }
    }
    SetBkMode(dc, modeBefore);
    return 1;
}

// True while there are edited values that are not to be drawn live: PaintLines then joins the keys
// with straight lines instead of following the samples. A selected range handle rules this out.
bool ValueBaseCurve::DrawsKeyPolygon() const {
    return !drawDuringMove && edited && !range.IsAnyHandleSelected();
}

// shownBefore counts the shown keys ahead of this one and is the index into moveSnapshot. Callers
// must therefore count every key that passes HasKeyShown. Beyond the end of the snapshot the value
// at t is used.
Point3 ValueBaseCurve::ValueAtKey(int t, size_t shownBefore) const {
    return snapshotPending && shownBefore < moveSnapshot.size() ? moveSnapshot[shownBefore] : GetValueAt(t);
}

// A single point makes no line. The points are kept; Begin and Go replace them.
void CurveLine::Draw() {
    if (points.size() < 2) return;
    const Drawn line(dc, HGDIOBJ(pen));
    Polyline(dc, points.data(), int(points.size()));
}

void CurveLine::Begin(int x, int y) {
    Draw();
    points = {{x, y}};
}

// Needs a Begin before it, as a change of pen reads the last point. That point also starts the new
// run, so no gap appears where the pen changes.
void CurveLine::Go(HPEN with, int x, int y) {
    if (with != pen) {
        Draw();
        points = {points.back()};
        pen = with;
    }
    points.push_back({x, y});
}

void ValueBaseCurve::PaintLines(const CurveView& view, HDC dc, int first, int last) {
    const Drawing<HPEN> magenta(CreatePen(PS_DOT, 1, RGB(255, 0, 255)));
    const std::vector<Stretch> stretches = FindStretches(*controller);
    const int count = int(samples.samples.size());
    // One sample beyond the last painted time is included, so that the line reaches the right
    // edge. Both ends are kept within the samples.
    const int from = std::max(samples.IndexAtTime(first), 0),
              to = std::min(samples.IndexAtTime(last) + 1, count - 1);
    for (int axis = 0; axis < 3; ++axis) {
        if (!IsShown(axis)) continue;
        const COLORREF colour = GetColorManager()->Colour(COLOUR_CURVE_X + colours[axis]);
        const Drawing<HPEN> solid(CreatePen(PS_SOLID, 2, colour)), dotted(CreatePen(PS_DOT, 1, colour));
        CurveLine line(dc);

        // Goes through all keys, whether or not their times are painted, so that lines to keys
        // outside the view are drawn too.
        if (DrawsKeyPolygon()) {
            const NodeKeys keys(*controller);
            size_t shown = 0;
            for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
                if (!HasKeyShown(i)) continue;
                const int t = keys.TimeOf(keys.track->keys[i]), x = view.X(t),
                          y = view.Y(ValueAtKey(t, shown)[axis]);
                shown++ == 0 ? line.Begin(x, y) : line.Go(solid, x, y);
            }
            continue;
        }

        const auto yAt = [&](int i) { return view.Y(samples.samples[i][axis]); };
        // Ahead of the first sample its value is shown as a flat dotted line, and likewise after
        // the last one below. The path of a held limb has no such extensions.
        if (first < samples.start && !objectSpaceKeysOnly) {
            line.Begin(view.X(first), yAt(0));
            line.Go(dotted, view.X(samples.start), yAt(0));
        }
        line.Begin(view.X(samples.TimeOf(from)), yAt(from));
        size_t stretch = 0;
        // Moves on by one stretch at most, so it is called in a loop: several stretches may begin
        // between two samples.
        const auto enter = [&](int t) {  // true: the next stretch begins
            const bool begins = stretch + 1 < stretches.size() && stretches[stretch + 1].start <= t;
            stretch += begins;
            return begins;
        };
        // Passes the stretches that began before the first painted sample, without drawing their
        // jumps.
        while (enter(samples.TimeOf(from))) {
        }
        for (int i = from + 1; i <= to; ++i) {
            const int t = samples.TimeOf(i), x = view.X(t);
            // Read before enter moves on, because the line that ends at t belongs to the stretch
            // being left.
            const bool isHeld = !stretches.empty() && stretches[stretch].isHeld;
            // Solid where this curve applies: in held stretches for the path of a held limb, in
            // the others for an ordinary curve. Without stretches an ordinary curve is solid
            // throughout.
            const HPEN pen = isHeld == objectSpaceKeysOnly ? solid : dotted;
            bool jumps = false;
            while (enter(t)) {
                const Stretch& next = stretches[stretch];
                if (!objectSpaceKeysOnly) continue;
                // The path of a held limb goes to another point when that takes over, and begins anew where
                // an object takes the limb.
                if (next.hasOtherPivot) {
                    // The old path runs on level to x, and then a magenta line leads from its last
                    // value to the new one.
                    line.Go(pen, x, yAt(i - 1));
                    line.Go(magenta, x, yAt(i));
                }
                jumps |= next.hasOtherPivot || next.isHeld != isHeld;
            }
            // After a jump the line starts afresh at this sample, so nothing joins it to the one
            // before.
            jumps ? line.Begin(x, yAt(i)) : line.Go(pen, x, yAt(i));
        }
        if (last > samples.end && !objectSpaceKeysOnly) {
            line.Begin(view.X(samples.end), yAt(count - 1));
            line.Go(dotted, view.X(last), yAt(count - 1));
        }
    }
}

void ValueBaseCurve::PaintKeys(const CurveView& view, HDC dc, int first, int last, unsigned flags) {
    const NodeKeys keys(*controller);
    KavKeyPainter painter(dc, *controller);
    size_t shown = 0;
    for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
        if (!HasKeyShown(i)) continue;
        const Key& key = keys.track->keys[i];
        const int t = keys.TimeOf(key);
        // Counted before the test of the time: keys outside the view have their place in the
        // snapshot too, and skipping them would give later keys the wrong values.
        const Point3 value = ValueAtKey(t, shown++);
        if (t < first || t > last) continue;
        for (int axis = 0; axis < 3; ++axis) {
            if (!IsShown(axis)) continue;
            // Selection codes 1 to 3 stand for x, y and z, hence the 1 added to the axis.
            const bool isSelected = IsKeySelected(t, axis + 1);
            const int x = view.X(t), y = view.Y(value[axis]);
            painter.SelectCurveKeyPen(isSelected ? KavKeyPainter::SELECTED : KavKeyPainter::UNSELECTED, key);
            DrawKeyAt(dc, x, y);
            if (flags & CurveRequests::VALUE_LABELS && isSelected)
                DrawKeyLabel(dc, x, y, axis, t, value[axis]);
        }
    }
}

}  // namespace kavel
