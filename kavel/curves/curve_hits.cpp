// What lies under the mouse on a curve.
#include <algorithm>

#include "kavel/curves/value_curve.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

// With objectSpaceKeysOnly a limb's key counts only if it is held in object space; index i is the
// same in the track's keys and the limb's records. Parts without a limb record show each key they
// have.
bool ValueBaseCurve::HasKeyShown(int i) const {
    const NodeKeys keys(*controller);
    if (!keys || !keys.Has(i)) return false;
    const LimbRecord* limb =
        objectSpaceKeysOnly ? GetLimbRecordOfPart(*keys.record, controller->part) : nullptr;
    return !limb || limb->keys.records[i].ikSpace == kObjectSpace;
}

// Handles of the range win over everything else; then come keys, tangents and at last the curve
// itself. Only with TRACK_HIT_FIRST does a tangent end the search before the keys are looked at.
int ValueBaseCurve::HitTest(const CurveView& view, TrackHitTab& hits, RECT& hit, unsigned flags) {
    if (samples.samples.empty()) return CurveRequests::HIT_NOTHING;
    const int handle = range.HitTestHandles(view, hits, hit, flags);
    if (handle != CurveRequests::HIT_NOTHING) return handle;
    const NodeKeys keys(*controller);
    if (!keys) return CurveRequests::HIT_NO_CURVE;
    if (keys.record->footsteps.HasInactiveFootsteps()) return CurveRequests::HIT_NOTHING;

    const int first = view.Time(hit.left), last = view.Time(hit.right);
    // The bottom is the larger y on the screen but the smaller value.
    const float low = view.Value(hit.bottom), high = view.Value(hit.top);
    const auto isInside = [=](float value) { return value >= low && value <= high; };
    const bool onlyFirst = flags & TRACK_HIT_FIRST;
    const int tangent = HitTestTangents(hits, first, last, low, high, flags);
    if (tangent == CurveRequests::HIT_TANGENT && onlyFirst) return tangent;

    bool isKeyHit = false;
    for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
        const int t = keys.TimeOf(keys.track->keys[i]);
        if (t < first || t > last || !HasKeyShown(i)) continue;
        const Point3 value = GetValueAt(t);
        for (int axis = 0; axis < 3; ++axis) {
            // A selected value is skipped if unselected ones are asked for, and the other way
            // round; with neither flag set both pass.
            const unsigned unwanted = IsKeySelected(t, axis + 1) ? TRACK_HIT_UNSELECTED : TRACK_HIT_SELECTED;
            if (!IsShown(axis) || !isInside(value[axis]) || flags & unwanted) continue;
            const TrackHit found = {keys.ToHost(i), axis + 1};
            hits.Append(1, &found);
            isKeyHit = true;
            if (onlyFirst) return CurveRequests::HIT_KEY;
        }
    }
    if (isKeyHit) return CurveRequests::HIT_KEY;
    if (tangent == CurveRequests::HIT_TANGENT) return tangent;
    // These flags ask about keys, so the bare curve does not count as a hit.
    if (flags & (TRACK_HIT_SELECTED | TRACK_HIT_UNSELECTED)) return CurveRequests::HIT_NOTHING;

    const int frame = GetTicksPerFrame();
    // Division rounds toward zero: with 160 ticks to a frame, first at 1000 starts the search at
    // 960. The 64 bits keep t from overflowing when last is near the largest int.
    for (int64_t t = int64_t(first / frame) * frame; t <= last; t += frame) {
        const Point3 value = GetValueAt(int(t));
        for (int axis = 0; axis < 3; ++axis)
            if (IsShown(axis) && isInside(value[axis])) return CurveRequests::HIT_CURVE;
    }
    return CurveRequests::HIT_NOTHING;
}

// The array extents holds three lows and then three highs. Axes from -5 to 10 and from 0 to 20
// give -5 to 20. With no samples or no axis shown the answer is 0, and low and high stay
// untouched.
int ValueBaseCurve::GetExtents(float& low, float& high) {
    RefreshAfterEdit();
    bool isFirst = true;
    for (int axis = 0; axis < 3; ++axis) {
        if (samples.samples.empty() || !IsShown(axis)) continue;
        low = isFirst ? extents[axis] : std::min(low, extents[axis]);
        high = isFirst ? extents[axis + 3] : std::max(high, extents[axis + 3]);
        isFirst = false;
    }
    return isFirst ? 0 : 1;
}

}  // namespace kavel
