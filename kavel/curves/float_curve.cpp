/*
 * Keeps a curve of single values that a calculator derives from a track, draws it, and answers
 * questions about its values and keys. Painting, hit testing and the value queries call
 * RefreshAfterEdit before they read values; it resamples the track, and that pass calls
 * RebuildSamples on the curve. Value i belongs to the time start + i * step. The changed times are
 * filled only during a refresh; when they are empty, RebuildSamples derives the whole curve.
 */
#include "kavel/curves/float_curve.h"

#include <algorithm>

#include "kavel/curves/curve_handler.h"
#include "kavel/curves/curve_sampling.h"
#include "kavel/curves/ghost_curves.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/drawing_object.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/workbench/derivatives.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

BasicFloatCurve::BasicFloatCurve(KavSlaveControl* controller, std::string text,
                                 std::unique_ptr<DerivativeCallback> calculator, int order)
    : TVBaseCurve(controller), calculator(std::move(calculator)), order(order) {
    label = std::move(text);
}

BasicFloatCurve::~BasicFloatCurve() = default;

// ---- Values.

std::vector<float> BasicFloatCurve::Derive(const Interval& times) {
    // The last argument is the number of samples per frame: 160 ticks and a step of 40 give 4.
    // GetDerivative then reads what this call has worked out.
    calculator->Calculate(*controller, controller->curveHandler->GetReferenceNode(), times,
                          std::max(1, GetTicksPerFrame() / GetSampleStep()));
    return calculator->GetDerivative(order);
}

// Around changed keys the values are derived anew, a few frames further than these reach.
void BasicFloatCurve::RebuildSamples() {
    const Interval range = GetCurveTimeRange(*controller);
    const int count = range.IsEmpty() ? 0 : int((int64_t(range.End()) - range.Start()) / GetSampleStep()) + 1;
    // Stretches can be replaced only while each index keeps its time, so a moved start, another
    // step or another count has everything derived.
    if (changed.empty() || range.Start() != start || step != GetSampleStep() || count != int(values.size())) {
        start = range.Start();
        step = GetSampleStep();
        values = count > 0 ? Derive(range) : std::vector<float>();
        return;
    }
    // Take 160 ticks per frame, the same step, a curve from 0 to 4800 and a key changed at 1600:
    // values 2 to 18 are derived but only 6 to 14 replaced, value 6 by derived[4]. What is derived
    // near the ends of the span is thus left out, unless the curve itself ends there.
    const int reach = 4 * GetTicksPerFrame(), margin = 2 * reach;
    // Takes 64 bits, because a stretch near the limits of int would overflow once the margin is
    // added.
    const auto indexOf = [&](int64_t t) {
        return int((std::clamp<int64_t>(t, start, range.End()) - start) / step);
    };
    for (const Interval& stretch : changed) {
        const int from = indexOf(int64_t(stretch.Start()) - margin),
                  to = indexOf(int64_t(stretch.End()) + margin);
        const int first = indexOf(int64_t(stretch.Start()) - reach),
                  last = indexOf(int64_t(stretch.End()) + reach);
        const std::vector<float> derived = Derive({start + from * step, start + to * step});
        for (int i = first; i <= last && i - from < int(derived.size()); ++i) values[i] = derived[i - from];
    }
}

void BasicFloatCurve::RefreshAfterEdit() {
    TVCurveHandler& handler = *controller->curveHandler;
    MarkChangedMotion(*controller);
    // Copied before ResampleTrack, which clears the handler's list and only then calls
    // RebuildSamples. When the whole track is due, the list here stays empty.
    if (!PrepareIncrementalSampling(handler)) changed = handler.changedTimes;
    ResampleTrack(*controller);
    changed.clear();
}

const float* BasicFloatCurve::ValueAt(int t) const {
    // A time between two samples gets the earlier one: with a start of 0 and a step of 40, time
    // 130 gives value 3, that of 120. Division rounds towards zero, so a time just before the
    // start would give 0 as well, hence the test of t. The pointer holds until the values are
    // rebuilt.
    const int64_t i = (int64_t(t) - start) / step;
    return t >= start && i < int64_t(values.size()) ? &values[i] : nullptr;
}

int BasicFloatCurve::GetShownValueAt(int t, float (&value)[3]) {
    RefreshAfterEdit();
    const float* found = ValueAt(t);
    if (found) value[0] = *found;
    return found ? 1 : 0;
}

int BasicFloatCurve::GetSelKeyValue(int t, float& value) {
    RefreshAfterEdit();
    const float* found = ValueAt(t);
    if (found) value = *found;
    return found ? CurveRequests::SELECTED_VALUE_VALID : 0;
}

int BasicFloatCurve::GetExtents(float& low, float& high) {
    const NodeKeys keys(*controller);
    if (!keys || keys.record->footsteps.HasInactiveFootsteps()) return 0;
    RefreshAfterEdit();
    if (values.empty()) return 0;
    const auto [least, most] = std::minmax_element(values.begin(), values.end());
    low = *least;
    high = *most;
    return 1;
}

std::unique_ptr<GhostCurve> BasicFloatCurve::MakeGhost() const {
    return std::make_unique<GhostCurveFloatVal>(values, start, step);
}

// ---- The curve editor.

int BasicFloatCurve::Paint(const CurveView& view, HDC dc, const RECT& paint, unsigned) {
    constexpr COLORREF ALMOST_BLACK = RGB(10, 10, 10);
    constexpr int SIZE = 3;
    RefreshAfterEdit();
    const int first = view.Time(paint.left), last = view.Time(paint.right);
    {
        // Locals are destroyed in reverse order, so line goes before pen; GDI does not delete a
        // pen that is still selected.
        const Drawing<HPEN> pen(CreatePen(PS_SOLID, 1, ALMOST_BLACK));
        const Drawn line(dc, HGDIOBJ(HPEN(pen)));
        bool begins = true;
        for (int i = 0; i < int(values.size()); ++i) {
            const int t = start + i * step;
            // Takes in a sample up to one step outside on either side, so that the line runs on to
            // the edges of the painted area.
            if (t + step < first || t - step > last) continue;
            const int x = view.X(t), y = view.Y(values[i]);
            begins ? MoveToEx(dc, x, y, nullptr) : LineTo(dc, x, y);
            begins = false;
        }
    }
    const NodeKeys keys(*controller);
    const Drawn outline(dc, GetStockObject(BLACK_PEN));
    for (int i = 0; keys && i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        const float* value = keys.Has(i) ? ValueAt(keys.TimeOf(key)) : nullptr;
        if (!value) continue;
        const Drawn brush(dc, GetStockObject(keys.IsSelected(key) ? WHITE_BRUSH : GRAY_BRUSH));
        const int x = view.X(keys.TimeOf(key)), y = view.Y(*value);
        Rectangle(dc, x - SIZE, y - SIZE, x + SIZE, y + SIZE);
    }
    return 1;
}

int BasicFloatCurve::HitTest(const CurveView& view, TrackHitTab& hits, RECT& hit, unsigned flags) {
    const NodeKeys keys(*controller);
    if (!keys || keys.record->footsteps.HasInactiveFootsteps()) return CurveRequests::HIT_NOTHING;
    RefreshAfterEdit();
    const int first = view.Time(hit.left), last = view.Time(hit.right);
    // Pixel rows count downwards, so the bottom of the rectangle gives the lower value.
    const float low = view.Value(hit.bottom), high = view.Value(hit.top);
    int result = CurveRequests::HIT_NOTHING;
    for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        const int t = keys.TimeOf(key);
        const float* value = keys.Has(i) && t >= first && t <= last ? ValueAt(t) : nullptr;
        // The flag that rules this key out: a selected key is passed over when unselected ones are
        // asked for, and the other way round. Without either flag both kinds count.
        const unsigned unwanted = keys.IsSelected(key) ? TRACK_HIT_UNSELECTED : TRACK_HIT_SELECTED;
        if (!value || *value < low || *value > high || flags & unwanted) continue;
        const TrackHit found = {keys.ToHost(i), 0};
        hits.Append(1, &found);
        result = CurveRequests::HIT_KEY;
        if (flags & TRACK_HIT_FIRST) break;
    }
    return result;
}

}  // namespace kavel
