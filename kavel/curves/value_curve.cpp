// What is selected on a curve, and how edits of it reach the rig. Hits are in curve_hits.cpp, drawing in
// curve_drawing.cpp.
#include "kavel/curves/value_curve.h"

#include <algorithm>
#include <utility>

#include "kavel/curves/curve_edits.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/curves/curve_sampling.h"
#include "kavel/curves/ghost_curves.h"
#include "kavel/curves/quiet_edit.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/workbench/curve_display.h"
#include "platform/host/base/expr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int HANDLES = 100;  // codes above name those of the range
constexpr int ALL_AXES = 7;

// Code 0 means the whole key and gives 7. Codes 1, 2 and 3 give the single bits 1, 2 and 4 for x,
// y and z.
constexpr int MaskOf(int code) {
    return code == 0 ? ALL_AXES : 1 << (code - 1);
}

// Reads through the master without a test, so the track must have one.
bool HasLayers(const KavSlaveControl& track) {
    const SkeletonRecord& record = *track.master->records.record;
    return HasOtherLayers(record);
}

// Moves one time and leaves the others as they are: with from 320 and to 480, a key at 320 goes to
// 480 and one at 640 stays.
class MoveToTime : public TimeMap {
  public:
    MoveToTime(int from, int to) : from(from), to(to) {}
    int MapTime(int t) override { return t == from ? to : t; }
    int UnmapTime(int t) override { return t == to ? from : t; }

  private:
    int from, to;
};

// A formula over frames.
class MoveByFormula : public TimeMap {
  public:
    explicit MoveByFormula(const Expr& formula) : formula(formula) {}
    int MapTime(int t) override {
        const int frame = GetTicksPerFrame();
        constexpr float LATEST = 1e6f;
        // The clamp comes before the cast because a float beyond the range of int has no defined
        // conversion. The cast drops the fraction, so keys land on whole frames: at 160 ticks per
        // frame a result of 12.7 becomes frame 12, tick 1920.
        return int(std::clamp(formula.Evaluate(float(t) / float(frame)), -LATEST, LATEST)) * frame;
    }
    int UnmapTime(int t) override { return t; }

  private:
    const Expr& formula;
};

}  // namespace

// The gate for edits of values: ApplyValueOp and ApplyLayerOffset do nothing without it.
// Footprints have no such keys, and a rig with selected or inactive footsteps is refused as a
// whole, whichever track is asked.
bool CanEditCurveKeys(KavSlaveControl& track) {
    const NodeKeys keys(track);
    return keys && track.part != part::Footprints && track.NumKeys() > 0 &&
           !HasSelectedFootsteps(*keys.record) && !keys.record->footsteps.HasInactiveFootsteps();
}

bool CurveHasEditableKeys(KavSlaveControl& track) {
    if (curveDisplay.curveKind == CURVES_ROTATION) return track.UsesEulerCurves();
    if (curveDisplay.curveKind != CURVES_POSITION) return false;
    // Link 0 of an extra part skips this test and is judged below by its rotation settings
    // instead, which need a master.
    if (!IsXtraId(track.part) || track.link != 0)
        return track.IsEulerHandFootLink() || track.HasPositionCurves();
    int order = 0;
    return track.master && GetPartRotationSettings(*track.master->records.record, track.part, &order) != 0;
}

ValueBaseCurve::ValueBaseCurve(KavSlaveControl* controller, DisplayKind displayKind)
    : TVBaseCurve(controller),
      displayKind(displayKind),
      showX(curveDisplay.showX),
      showY(curveDisplay.showY),
      showZ(curveDisplay.showZ),
      drawDuringMove(curveDisplay.drawDuringMove),
      layerEdit(curveDisplay.layerEdit) {
    // The range points back at this object, so the curve must stay at the address where it was
    // built.
    range.curve = this;
}

// ---- Samples.

void ValueBaseCurve::RebuildSamples() {
    ReadSamples();
    FindColours();
    // MeasureExtents dereferences the lowest and highest sample, so an empty curve has to leave
    // here.
    if (samples.samples.empty()) return;
    MeasureExtents();
    // Selected keys take their values from the new samples, since the next step of a drag starts
    // from the record and not from the curve.
    for (KeySelRecord& record : selection) record.value = GetValueAt(record.time);
    // During an edit the middle handle keeps its own value, so that new samples don't pull it away
    // from the drag.
    if (!edited) range.handles.middleValue = GetValueAt(range.handles.middleTime);
    range.dirty = true;
    if (!layerEdit) return;
    range.enabled ? range.BringUpToDate() : range.SetEnabled(true);
}

// Needs at least one sample. Each axis is compared by itself, so the lows in slots 0 to 2 and the
// highs in 3 to 5 may come from six different samples.
void ValueBaseCurve::MeasureExtents() {
    for (int axis = 0; axis < 3; ++axis) {
        const auto isLess = [axis](const Point3& a, const Point3& b) { return a[axis] < b[axis]; };
        const auto [low, high] = std::minmax_element(samples.samples.begin(), samples.samples.end(), isLess);
        extents[axis] = (*low)[axis];
        extents[axis + 3] = (*high)[axis];
    }
}

void ValueBaseCurve::RefreshAfterEdit() {
    // An edit that isn't drawn while it goes on exists only in this curve's samples, and
    // resampling from the rig would overwrite it. MouseCycleCompleted clears the edited flag
    // before it writes, which opens this path again.
    if (!controller->master || (edited && !drawDuringMove)) return;  // the drag goes on
    MarkChangedMotion(*controller);
    if (controller->curveHandler->state != SAMPLES_CURRENT)
        RebuildRigCurveSamples(*controller->master->evaluation.curveRegistry);
    ResampleTrack(*controller);
}

// Hidden axes leave their slot of the array untouched, so the caller has to fill it beforehand.
// The result is 1 wherever there are samples, even if no axis is shown.
int ValueBaseCurve::GetShownValueAt(int t, float (&value)[3]) {
    if (samples.samples.empty()) return 0;
    const Point3 sample = GetValueAt(t);
    for (int axis = 0; axis < 3; ++axis)
        if (IsShown(axis)) value[axis] = sample[axis];
    return 1;
}

std::unique_ptr<GhostCurve> ValueBaseCurve::MakeGhost() const {
    // A ghost has the colours of x, y and z, in that order.
    PosTime coloured = samples;
    int shown = 0;
    for (int axis = 0; axis < 3; ++axis) {
        // Both the bit and the values move from the axis to its colour. With colours {1, 0, 2} the
        // x values go into slot 1, and a shown x sets bit 1, which is mask 2.
        shown |= IsShown(axis) << colours[axis];
        for (size_t i = 0; i < samples.samples.size(); ++i)
            coloured.samples[i][colours[axis]] = samples.samples[i][axis];
    }
    return std::make_unique<GhostCurvePosTime>(coloured, shown);
}

// ---- What is shown.

// The switches belong to the colours.
bool ValueBaseCurve::IsShown(int axis) const {
    const bool isOn[] = {showX, showY, showZ};
    // An axis needs both the switch of its colour and its own bit among the active axes of the
    // controller; the first is indexed by colour, the second by axis.
    return isOn[colours[axis]] && controller->GetActiveAxes(displayKind == SHOWS_POSITION) & 1 << axis;
}

void ValueBaseCurve::SetShowAxes(bool x, bool y, bool z) {
    showX = x;
    showY = y;
    showZ = z;
}

void ValueBaseCurve::SetLayerEdit(bool on) {
    layerEdit = on;
    range.SetEnabled(on);
}

// ---- Selection.

KeySelRecord* ValueBaseCurve::FindSelected(int t) {
    const auto found = std::ranges::lower_bound(selection, t, {}, &KeySelRecord::time);
    return found != selection.end() && found->time == t ? &*found : nullptr;
}

// Selecting adds to what is there: a record with mask 1 that gets code 3 ends with mask 5, x and
// z. A time without a record gets one at its sorted place.
void ValueBaseCurve::SelectKey(int t, int code) {
    if (code > HANDLES) return range.SelectHandle(t, code);
    const Point3 value = GetValueAt(t);
    if (KeySelRecord* record = FindSelected(t)) {
        record->mask |= MaskOf(code);
        record->value = value;
    } else {
        selection.insert(std::ranges::lower_bound(selection, t, {}, &KeySelRecord::time),
                         {value, t, MaskOf(code)});
    }
}

void ValueBaseCurve::DeselectKey(int t, int code) {
    if (code > HANDLES) return range.DeselectHandle(t, code);
    KeySelRecord* record = FindSelected(t);
    if (!record) return;
    // The record goes with its last axis. With mask 5, taking away code 1 leaves 4 and the record
    // stays; taking away code 3 as well leaves 0 and removes it.
    record->mask &= ~MaskOf(code);
    if (!record->mask) selection.erase(selection.begin() + (record - selection.data()));
}

bool ValueBaseCurve::IsKeySelected(int t, int code) const {
    if (code > HANDLES) return range.IsHandleSelected(t, code);
    const KeySelRecord* record = const_cast<ValueBaseCurve*>(this)->FindSelected(t);
    return record && record->mask & MaskOf(code);
}

// Leaves a record with an empty mask. FollowKeySelection then finds the key known and keeps the
// mask at 0, where an unknown key would get all three axes.
void ValueBaseCurve::LeaveKey(int t) {
    if (!FindSelected(t))
        selection.insert(std::ranges::lower_bound(selection, t, {}, &KeySelRecord::time),
                         {GetValueAt(t), t, 0});
}

void ValueBaseCurve::RetimeSelectedKey(int from, int to) {
    if (KeySelRecord* record = FindSelected(from)) record->time = to;
    std::ranges::stable_sort(selection, {}, &KeySelRecord::time);
}

void ValueBaseCurve::ClearKeySelection() {
    selection.clear();
    range.ClearHandles();
}

// Makes the selection match the keys selected in the track. Known times keep their mask and value,
// new ones start with all axes, and records whose key is no longer selected are dropped. The new
// list is in key order, which must be time order for FindSelected to work on it.
void ValueBaseCurve::FollowKeySelection() {
    const NodeKeys keys(*controller);
    std::vector<KeySelRecord> followed;
    for (int i = 0; keys && i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        if (!HasKeyShown(i) || !keys.IsSelected(key)) continue;
        const int t = keys.TimeOf(key);
        const KeySelRecord* known = FindSelected(t);
        followed.push_back(known ? *known : KeySelRecord{GetValueAt(t), t, ALL_AXES});
    }
    // Replaced only now, because the loop still looks up masks in the old selection.
    selection = std::move(followed);
}

// ---- Edits of values.

void ValueBaseCurve::MoveValues(ParamDimension* dimension, float delta, unsigned flags) {
    edited = true;
    // An edit of values ends the state of a drag in time that OnKeysMapped set.
    snapshotPending = false;
    // A selected middle handle takes the drag for itself, and the selected keys aren't offset as
    // well.
    if (range.IsMiddleSelected())
        range.DragMiddle(dimension, delta, flags);
    else
        ApplyValueOp({ValueOp::OFFSET, delta}, dimension, flags);
}

void ValueBaseCurve::ScaleValues(ParamDimension* dimension, float origin, float scale, unsigned flags) {
    edited = true;
    snapshotPending = false;
    if (!range.IsMiddleSelected()) ApplyValueOp({ValueOp::SCALE, scale, origin}, dimension, flags);
}

// Works out the new values without writing them. The operation is applied in display units where
// there is a dimension, and its result is converted back before weighting. Scaling 4 by 3 about
// origin 2 gives (4 - 2) * 3 + 2 = 8.
std::vector<ValueBaseCurve::EditedValue> ValueBaseCurve::FindEditedValues(const ValueOp& op,
                                                                          ParamDimension* dimension,
                                                                          unsigned flags) {
    const auto toDisplay = [dimension](float value) {
        return dimension ? dimension->ToDisplay(value) : value;
    };
    const auto change = [&](float value) {
        switch (op.kind) {
            case ValueOp::OFFSET: return toDisplay(value) + op.operand;
            case ValueOp::EXPRESSION: return op.expression->Evaluate(toDisplay(value));
            case ValueOp::SCALE: return (toDisplay(value) - op.origin) * op.operand + op.origin;
            default: return toDisplay(op.operand);
        }
    };
    FollowKeySelection();
    int allAxes = 0;
    // The axes of all selected keys together, used for soft-selected neighbours, which have no
    // mask of their own.
    for (const KeySelRecord& record : selection) allAxes |= record.mask;

    std::vector<EditedValue> values;
    const NodeKeys keys(*controller);
    for (int i = 0; keys && i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        if (key.footstepLocked || !HasKeyShown(i)) continue;
        const int t = keys.TimeOf(key);
        // Keys beside the selected ones follow them by their weights.
        const KeySelRecord* record = FindSelected(t);
        const float weight = record                                  ? 1
                             : flags & CurveRequests::SOFT_SELECTION ? controller->Weight(keys.ToHost(i))
                                                                     : 0;
        // A record with mask 0 gives no axes, so a key whose values were selected on another curve
        // is skipped below.
        const int axes = record ? record->mask : allAxes;
        if (weight <= 0 || !axes) continue;
        const Point3 before = record ? record->value : GetValueAt(t);
        Point3 value = before;
        for (int axis = 0; axis < 3; ++axis) {
            if (!(axes & 1 << axis)) continue;
            const float changed = change(before[axis]);
            // The weight blends between the old and the changed value: a value of 4 offset by 10
            // with weight 0.5 moves to 4 + 0.5 * (14 - 4) = 9. A selected key has weight 1 and
            // takes the change in full.
            value[axis] += weight * ((dimension ? dimension->FromDisplay(changed) : changed) - before[axis]);
        }
        values.push_back({t, Constrain(value, before), before});
    }
    return values;
}

void ValueBaseCurve::WriteValues(const std::vector<EditedValue>& values) {
    // The time edit begins on the track before the first value is written, since WriteValue may be
    // called for times that have no key yet.
    if (const NodeKeys keys(*controller); keys) BeginTimeEdit(*controller->master, *keys.track);
    {
        const QuietEdit quiet;
        const AnimateScope setsKeys(true);
        const WithoutExtraTracks ownMotion(*controller->master);
        EndAnchorOf(*controller->master, controller->part);
        for (const EditedValue& edit : values) WriteValue(edit.time, edit.value, edit.before);
    }
    const QuietEdit quiet;
    MarkCurveTrackChanged(*controller);
}

void ValueBaseCurve::ApplyValueOp(const ValueOp& op, ParamDimension* dimension, unsigned flags) {
    // Each step replaces the list of the step before instead of adding to it, as the records
    // already carry the values reached so far.
    editedValues.clear();
    if (!CanEditCurveKeys(*controller)) return;
    // Places are solved, and layers summed up, once at the end.
    if (HasLayers(*controller) || curveDisplay.curveKind == CURVES_POSITION) drawDuringMove = false;
    controller->SaveUndo(0);
    std::vector<EditedValue> values = FindEditedValues(op, dimension, flags);
    if (values.empty()) return;
    // Live drawing writes into the rig at each step. Otherwise the values go into the samples and
    // records, and wait in editedValues until MouseCycleCompleted writes them.
    if (drawDuringMove) return WriteValues(values);
    for (const EditedValue& edit : values) {
        samples.SetSampleAtTime(edit.time, edit.value);
        // The next step starts here: two offsets of 5 on a value of 10 give 15 and then 20.
        if (KeySelRecord* record = FindSelected(edit.time)) record->value = edit.value;
    }
    editedValues = std::move(values);
    MeasureExtents();
}

// With animation on, keys appear at the handles.
void ValueBaseCurve::ApplyLayerOffset(const PosTime& rest, const PosTime& displaced, int middleTime) {
    const NodeKeys keys(*controller);
    if (!keys || !CanEditCurveKeys(*controller) || rest.samples.empty()) return;
    std::vector<int> keyTimes;
    for (int i = 0; i < keys.track->GetNumKeys(); ++i)
        if (keys.Has(i)) keyTimes.push_back(keys.TimeOf(keys.track->keys[i]));
    if (keyTimes.empty()) return;
    std::vector<int> times = {middleTime, rest.start, rest.end};
    // Handles later than the last key get no key. The back of the list is the last key only
    // because keys are gathered in time order, which the binary search below needs too.
    std::erase_if(times, [&](int t) { return t > keyTimes.back(); });

    std::vector<EditedValue> values;
    // New keys come first, where the curve was: it bends with its neighbours.
    for (int t : times) {
        const Point3 value = GetValueAt(t);
        // Before and after are equal, so this entry adds a key without moving the curve. The
        // displaced value for the same time follows further down the list and is written later.
        if (!std::ranges::binary_search(keyTimes, t)) values.push_back({t, value, value});
    }
    // Keys inside the range move along; the ends are excluded because the handles supply them.
    // With keys at 0, 100 and 200, a range of 50 to 150 and its middle at 100, the times become
    // 50, 100 and 150.
    std::ranges::copy_if(keyTimes, std::back_inserter(times),
                         [&](int t) { return t > rest.start && t < rest.end; });
    std::ranges::sort(times);
    // Unique removes only neighbours that are equal, so the sort has to come first. Without it a
    // key under the middle handle would be written twice.
    times.erase(std::unique(times.begin(), times.end()), times.end());
    for (int t : times) {
        const Point3 before = GetValueAt(t);
        // Only the difference between the two curves is used and added to the present value, so
        // neither has to agree with this curve in absolute height.
        const Point3 offset = displaced.GetSampleAtTime(t) - rest.GetSampleAtTime(t);
        values.push_back({t, Constrain(before + offset, before), before});
    }
    if (values.empty()) return;
    controller->SaveUndo(0);
    WriteValues(values);
}

void ValueBaseCurve::MouseCycleCompleted(int) {
    // The flag is cleared before anything is written, so that RefreshAfterEdit no longer holds
    // back during the writes below.
    if (std::exchange(edited, false)) {
        const WaitCursor wait;
        if (range.IsMiddleSelected() && GetKeyState(VK_ESCAPE) < 0) {
            range.BringUpToDate();
            ApplyLayerOffset(range.restCurve, range.displacedCurve, range.handles.middleTime);
        }
        if (!editedValues.empty()) {
            controller->SaveUndo(0);
            // The exchange empties the member before the writes start, so the list can't change
            // under the loop that reads it.
            WriteValues(std::exchange(editedValues, {}));
        }
        controller->curveHandler->MarkStale();  // the rig may not have taken what was drawn
    }
    snapshotPending = false;
    editedValues.clear();
    moveSnapshot.clear();
    // An edit may have forced this off for layers or positions; the next one starts again from the
    // setting of the workbench.
    drawDuringMove = curveDisplay.drawDuringMove;
}

// ---- Values and times that are typed.

int ValueBaseCurve::GetSelKeyValue(int t, float& value) {
    const KeySelRecord* record = FindSelected(t);
    if (!record || samples.samples.empty()) return 0;
    for (int axis = 0; axis < 3; ++axis) {
        // A value is given only if exactly one axis is selected: mask 2 returns y, while mask 3
        // has two candidates and ends in 0.
        if (record->mask != 1 << axis) continue;
        value = GetValueAt(t)[axis];
        return CurveRequests::SELECTED_VALUE_VALID;
    }
    return 0;
}

// The rig has the values before their keys go to another time.
void ValueBaseCurve::TypeValues(const ValueOp& op, ParamDimension* dimension) {
    edited = true;
    ApplyValueOp(op, dimension, 0);
    controller->MouseCycleCompleted(GetCOREInterface()->GetTime());
}

void ValueBaseCurve::TypeTimes(TimeMap& map) {
    controller->MapKeys(&map, KEYS_SELECTED);
    controller->MouseCycleCompleted(GetCOREInterface()->GetTime());
}

bool ValueBaseCurve::TakesWhatIsTyped() {
    if (controller->NumSelectedKeys() == 0) return false;
    FollowKeySelection();
    // An empty selection passes: the track has selected keys, though none that this curve shows.
    // If there are records, at least one needs an axis.
    return selection.empty() || std::ranges::any_of(selection, &KeySelRecord::mask);
}

void ValueBaseCurve::SetSelKeyValue(int t, float value, unsigned flags) {
    if (!TakesWhatIsTyped()) return;
    if (flags != CurveRequests::SET_TIME) TypeValues({ValueOp::SET, value}, nullptr);
    // A single time can't be given to several keys without stacking them on one another, so it is
    // ignored unless exactly one is selected.
    if (flags == CurveRequests::SET_VALUE || selection.size() != 1) return;
    MoveToTime map(selection[0].time, t);
    TypeTimes(map);
}

int ValueBaseCurve::SetSelKeyValueExpr(ParamDimension* dimension, const char* time, const char* value,
                                       unsigned flags) {
    if (!TakesWhatIsTyped()) return CurveRequests::EXPRESSION_NO_KEY;
    Expr newTime, newValue;
    // Both formulas are loaded before either is applied, so a bad time formula doesn't leave the
    // values already changed.
    if ((time && !newTime.Load(time)) || (value && !newValue.Load(value)))
        return CurveRequests::EXPRESSION_BAD;
    if (value && flags != CurveRequests::SET_TIME)
        TypeValues({ValueOp::EXPRESSION, 0, 0, &newValue}, dimension);
    if (time && flags != CurveRequests::SET_VALUE) {
        MoveByFormula map(newTime);
        TypeTimes(map);
    }
    return CurveRequests::EXPRESSION_DONE;
}

// ---- Keys are dragged in time.

void ValueBaseCurve::SnapshotKeyValues() {
    if (HasLayers(*controller) || curveDisplay.curveKind == CURVES_POSITION) drawDuringMove = false;
    const NodeKeys keys(*controller);
    // Taken once per drag: a filled snapshot is kept, or later steps would store values at times
    // already moved. Live drawing needs none, and pending clones prevent it.
    if (drawDuringMove || !keys || controller->clonePending || keys.track->clonePending ||
        !moveSnapshot.empty())
        return;
    for (int i = 0; i < keys.track->GetNumKeys(); ++i)
        if (HasKeyShown(i)) moveSnapshot.push_back(GetValueAt(keys.TimeOf(keys.track->keys[i])));
}

void ValueBaseCurve::OnKeysMapped() {
    if (HasLayers(*controller) || curveDisplay.curveKind == CURVES_POSITION) drawDuringMove = false;
    // Marks a drag in time as an edit, so that MouseCycleCompleted does its closing work and
    // RefreshAfterEdit waits if the move isn't drawn live.
    edited = snapshotPending = true;
}

}  // namespace kavel
