// The handles of keys that keep tangents: the curve leaves and reaches a key along them.
#include <algorithm>
#include <cmath>

#include "kavel/curves/curve_edits.h"
#include "kavel/curves/position_curve.h"
#include "kavel/curves/quiet_edit.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/drawing_object.h"
#include "kavel/plugin/keying/node_keys.h"
#include "platform/host/base/tab.h"
#include "platform/host/controllers/key_defaults.h"
#include "platform/host/panels/look.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

bool HasHandle(int type) {
    return type == TANGENT_CUSTOM || type == TANGENT_AUTOMATIC_OLD;
}

}  // namespace

// Places that belong to no single link have tangents of the whole key.
bool PosCurve::ShowsWholeTangents() const {
    return objectSpaceKeysOnly || (IsXtraId(controller->part) && displayKind == SHOWS_POSITION);
}

const KeyTangents* PosCurve::GetTangentsOf(int key) const {
    const NodeKeys keys(*controller);
    // Callers test the result for null before they use GetTangentHandle, which dereferences it
    // unchecked.
    if (!keys) return nullptr;
    const int link = GetCombinedLinkIndex(*keys.record, controller->part, controller->link);
    return keys.track->GetTangents(key, link, ShowsWholeTangents());
}

PosCurve::TangentHandle PosCurve::GetTangentHandle(int key, int axis, bool isOut) {
    const KeyTangents& tangents = *GetTangentsOf(key);
    int component = axis;
    // Handles of Euler curves are kept in radians: a value offset of 0.5 is shown as about 28.6
    // degrees. The scale applies to the value, not to the time offset.
    float scale = displayKind == SHOWS_EULER_ANGLES ? kDegreesPerRadian : 1;
    if (IsXtraId(controller->part) && displayKind == SHOWS_POSITION) {
        constexpr int BASE[] = {1, 0, 2};  // kept in the axes of the chain
        component = BASE[axis];
        if (axis == 2) scale = -1;
    }
    return {key,       axis,
            isOut,     isOut ? tangents.outType : tangents.inType,
            component, isOut ? tangents.outHandle[component] : tangents.inHandle[component],
            scale};
}

std::vector<PosCurve::TangentHandle> PosCurve::FindTangentHandles(bool ofAllKeys) {
    std::vector<TangentHandle> handles;
    const NodeKeys keys(*controller);
    // With fewer than two keys there is no stretch of curve for a handle to shape.
    if (!keys || !CurveHasEditableKeys(*controller) || controller->NumKeys() < 2) return handles;
    const int first = keys.track->FirstKeyInLinkTracks(keys.linkTracks),
              last = keys.track->LastKeyInLinkTracks(keys.linkTracks);
    for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
        if (!HasKeyShown(i) || !(ofAllKeys || keys.IsSelected(keys.track->keys[i])) || !GetTangentsOf(i))
            continue;
        for (int axis = 0; axis < 3; ++axis) {
            for (bool isOut : {false, true}) {
                const TangentHandle handle = GetTangentHandle(i, axis, isOut);
                // The first key has nothing before it and the last nothing after it, so their
                // outward handles are left out.
                if (IsShown(axis) && i != (isOut ? last : first) && HasHandle(handle.type))
                    handles.push_back(handle);
            }
        }
    }
    return handles;
}

int PosCurve::HitTestTangents(TrackHitTab& hits, int firstTime, int lastTime, float low, float high,
                              unsigned flags) {
    if (!(flags & CurveRequests::HIT_TANGENTS)) return CurveRequests::HIT_NOTHING;
    // Needs no test here: FindTangentHandles returns nothing when the keys are unusable, so the
    // loop does not run. The same holds in PaintTangents.
    const NodeKeys keys(*controller);
    int result = CurveRequests::HIT_NOTHING;
    for (const TangentHandle& handle : FindTangentHandles(flags & CurveRequests::HIT_TANGENTS_OF_ALL)) {
        // A handle is kept as an offset from its key, so its place is the key's time and sampled
        // value plus that offset. The samples have to be up to date for this.
        const int keyTime = keys.TimeOf(keys.track->keys[handle.key]), t = keyTime + int(handle.offset[0]);
        const float value = samples.GetSampleAtTime(keyTime)[handle.axis] + handle.offset[1] * handle.scale;
        if (t < firstTime || t > lastTime || value < low || value > high) continue;
        // The hit names the key by the host's index; AdjustTangents turns it back with FromHost
        // and splits the kind into axis and side.
        const TrackHit found = {keys.ToHost(handle.key), handle.Code()};
        hits.Append(1, &found);
        result = CurveRequests::HIT_TANGENT;
        if (flags & TRACK_HIT_FIRST) break;
    }
    return result;
}

void PosCurve::PaintTangents(const CurveView& view, HDC dc, unsigned flags) {
    constexpr COLORREF GREY = RGB(100, 100, 100);
    constexpr int SIZE = 2;
    const COLORREF colour = GetColorManager()->Colour(COLOUR_TANGENT_HANDLE);
    int hue, saturation, brightness;
    RGBtoHSV(colour, &hue, &saturation, &brightness);
    const Drawing<HPEN> automatic(CreatePen(PS_SOLID, 1, colour)),
        darkAutomatic(CreatePen(PS_SOLID, 1, HSVtoRGB(hue, saturation, brightness / 2))),
        grey(CreatePen(PS_SOLID, 1, GREY));
    const NodeKeys keys(*controller);
    for (const TangentHandle& handle : FindTangentHandles(flags & CurveRequests::TANGENTS_OF_ALL)) {
        const Key& key = keys.track->keys[handle.key];
        const bool isSelected = keys.IsSelected(key), isCustom = handle.type == TANGENT_CUSTOM;
        // A selected custom handle is black, a selected automatic one has the host's colour.
        // Unselected, they are grey and the host's colour at half brightness.
        const HGDIOBJ pen = isSelected ? (isCustom ? GetStockObject(BLACK_PEN) : HGDIOBJ(HPEN(automatic)))
                                       : HGDIOBJ(HPEN(isCustom ? grey : darkAutomatic));
        const Drawn line(dc, pen), square(dc, GetStockObject(isSelected ? BLACK_BRUSH : GRAY_BRUSH));
        const int t = keys.TimeOf(key);
        const float value = samples.GetSampleAtTime(t)[handle.axis];
        const int x = view.X(t + int(handle.offset[0])), y = view.Y(value + handle.offset[1] * handle.scale);
        MoveToEx(dc, view.X(t), view.Y(value), nullptr);
        LineTo(dc, x, y);
        // Rectangle leaves out its right and bottom edges, so a SIZE of 2 gives a square of 4 by 4
        // pixels.
        Rectangle(dc, x - SIZE, y - SIZE, x + SIZE, y + SIZE);
    }
}

void PosCurve::AdjustTangents(TrackHit hit, const CurveView& view, int dx, int dy, unsigned flags) {
    constexpr unsigned ALL_SELECTED = 1;
    const NodeKeys keys(*controller);
    const int hitKey = keys ? keys.FromHost(hit.index) : -1;
    if (hitKey < 0 || hit.kind < 0 || hit.kind > 5 || !CurveHasEditableKeys(*controller)) return;
    // Kinds 0 to 2 are the in handles of x, y and z, kinds 3 to 5 the out handles: kind 4 is the
    // out handle of y.
    const int axis = hit.kind % 3;
    const bool isOut = hit.kind >= 3;
    edited = true;
    snapshotPending = false;
    editedValues.clear();
    // Comes after the guards, so a stray hit does not reach it, and before the first tangent is
    // changed.
    controller->SaveUndo(0);

    for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        if (!GetTangentsOf(i) ||
            !(i == hitKey || (flags & ALL_SELECTED && HasKeyShown(i) && keys.IsSelected(key))))
            continue;
        KeyTangents& tangents = *keys.track->EditTangents(
            i, GetCombinedLinkIndex(*keys.record, controller->part, controller->link), ShowsWholeTangents());
        // Both sides are looked up before either is changed, because the turn is measured from the
        // old way to the new one.
        const TangentHandle handle = GetTangentHandle(i, axis, isOut),
                            opposite = GetTangentHandle(i, axis, !isOut);
        if (!HasHandle(handle.type)) continue;
        const int t = keys.TimeOf(key);
        const float value = samples.GetSampleAtTime(t)[axis];

        // The way from the key to a handle on the screen.
        const auto wayTo = [&](const TangentHandle& to) {
            // Pixels grow downwards, hence the minus on the value.
            return Point2(to.offset[0] * view.timeZoom,
                          -view.ToDisplay(to.offset[1] * to.scale) * view.valueZoom);
        };
        const Point2 before = wayTo(handle), facing = wayTo(opposite);
        Point2 after = before + Point2(float(dx), float(dy));
        after.x = isOut ? std::max(after.x, 0.0f) : std::min(after.x, 0.0f);  // it stays on its side
        float* offset = (isOut ? tangents.outHandle : tangents.inHandle)[handle.component];
        offset[0] = after.x / view.timeZoom;
        // Undoes wayTo, starting from the key's full value. If ToDisplay changes nothing, a
        // valueZoom of 2 and an after.y of -10 raise the value by 5, which is then divided by the
        // scale for the record.
        offset[1] =
            (view.FromDisplay(view.ToDisplay(value) - after.y / view.valueZoom) - value) / handle.scale;
        // Dragging one side makes automatic tangents custom on both.
        for (int* type : {&tangents.inType, &tangents.outType})
            if (*type == TANGENT_AUTOMATIC_OLD) *type = TANGENT_CUSTOM;

        // With Shift the two part; else the other one turns along.
        if (GetKeyState(VK_SHIFT) < 0) tangents.componentType[axis] = 1;
        // Once Shift has set componentType to 1, nothing here clears it, so later drags without
        // Shift leave the other side alone too.
        if (tangents.componentType[axis] == 0 && HasHandle(opposite.type)) {
            constexpr float STEEPEST = 1000;
            // The facing handle turns by the angle of the drag but keeps its length in time, so
            // just its value changes. From (10, 0) to (10, 10) the turn is 45 degrees; a facing of
            // (-20, 0) goes to about (-14.1, -14.1), which is slope 1, and the handle ends at
            // (-20, -20).
            const float turn = std::atan2(after.y, after.x) - std::atan2(before.y, before.x);
            const float x = facing.x * std::cos(turn) - facing.y * std::sin(turn),
                        y = facing.x * std::sin(turn) + facing.y * std::cos(turn);
            // An almost upright handle would divide by nearly zero, so its slope is held at 1000
            // with the sign of y.
            const float slope = std::abs(x) < 1e-4f ? std::copysign(STEEPEST, y) : y / x;
            (isOut ? tangents.inHandle : tangents.outHandle)[opposite.component][1] =
                (view.FromDisplay(view.ToDisplay(value) - slope * facing.x / view.valueZoom) - value) /
                opposite.scale;
        }
    }
    // Has to live until MarkCurveTrackChanged returns.
    const QuietEdit quiet;
    MarkCurveTrackChanged(*controller);
}

}  // namespace kavel
