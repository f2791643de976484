// A node's curves in the host's curve editor. Its handler draws and edits them; this says when it may.
#include "kavel/curves/curve_action_callback.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/core/core_interface.h"

namespace kavel {
namespace {

// This is a bit to test, not a mode to compare: flags of 2 or 3 both contain it and stop an edit
// of the values, while 0 and 1 let it through.
constexpr unsigned NOT_THE_VALUES = 2;  // the host moves or scales only times

// The order of the tests matters: the master and its record must exist before IsMotionFromClips
// gets the dereferenced master. A rig whose motion comes from clips shows no curves.
bool ShowsCurves(const KavSlaveControl& control) {
    return control.master && control.master->records.record && !IsMotionFromClips(*control.master);
}

// Narrower than ShowsCurves: on a base with layers and switches the curves are still painted, but
// hits, the reading of selected keys and typed values are refused. Since ShowsCurves comes first,
// the master is known to exist when it is asked here.
bool MaySelectOnCurves(const KavSlaveControl& control) {
    return ShowsCurves(control) && !control.master->IsBaseWithLayersAndSwitches();
}

}  // namespace

int KavSlaveControl::PaintFCurves(ParamDimension* dimension, HDC dc, const RECT& graph, const RECT& paint,
                                  float timeZoom, int timeScroll, float valueZoom, int valueScroll,
                                  unsigned flags) {
    return ShowsCurves(*this) ? curveHandler->PaintFCurves(dimension, dc, graph, paint, timeZoom, timeScroll,
                                                           valueZoom, valueScroll, flags)
                              : 0;
}

int KavSlaveControl::GetFCurveExtents(ParamDimension* dimension, float& low, float& high, unsigned flags) {
    return curveHandler->GetFCurveExtents(dimension, low, high, flags);
}

int KavSlaveControl::HitCurves(ParamDimension* dimension, TrackHitTab& hits, RECT& hit, const RECT& graph,
                               float timeZoom, int timeScroll, float valueZoom, int valueScroll,
                               unsigned flags) {
    // HIT_NO_CURVE is the answer for a refusal, so a click on curves that are only shown selects
    // nothing.
    return MaySelectOnCurves(*this) ? curveHandler->HitCurves(dimension, hits, hit, graph, timeZoom,
                                                              timeScroll, valueZoom, valueScroll, flags)
                                    : HIT_NO_CURVE;
}

void KavSlaveControl::MoveValues(ParamDimension* dimension, float delta, unsigned flags) {
    // Besides the right to edit keys, a move needs a rig that is neither waiting for its clone nor
    // being created. A return here leaves the keys as they are.
    if (!MayEditKeys(*this) || clonePending || master->life.beingCreated || flags & NOT_THE_VALUES) return;
    curveHandler->MoveValues(dimension, delta, flags);
}

void KavSlaveControl::ScaleValues(ParamDimension* dimension, float origin, float scale, unsigned flags) {
    if (MayEditKeys(*this) && !(flags & NOT_THE_VALUES))
        curveHandler->ScaleValues(dimension, origin, scale, flags);
}

void KavSlaveControl::AdjustTangents(TrackHit hit, ParamDimension* dimension, const RECT& graph,
                                     float timeZoom, int timeScroll, float valueZoom, int valueScroll, int dx,
                                     int dy, unsigned flags) {
    if (MayEditKeys(*this))
        curveHandler->AdjustTangents(hit, dimension, graph, timeZoom, timeScroll, valueZoom, valueScroll, dx,
                                     dy, flags);
}

// While a curve of the rig is selected, the commands for curves work on it.
void KavSlaveControl::SelectCurve(bool on) {
    if (!master) return;
    // The callback belongs to the master, so the controllers of one rig share it. It is made at
    // the first selection and kept after a deselection, because Deactivate must get the same
    // object that Activate got. A deselection before any selection finds none and does nothing.
    std::unique_ptr<CurveActionCB>& callback = master->life.actionCallback;
    ActionManager* actions = GetCOREInterface()->Actions();
    if (on) {
        if (!callback) callback = std::make_unique<CurveActionCB>();
        actions->Activate(callback.get(), CURVE_ACTION_TABLE);
    } else if (callback) {
        actions->Deactivate(callback.get(), CURVE_ACTION_TABLE);
    }
}

int KavSlaveControl::IsCurveSelected() {
    return 1;
}

// Reduces the selected keys of the track to one time. Keys selected at 160 and 160 count as one
// time; 160 and 320 give SELECTED_SEVERAL_TIMES, with t and value untouched.
int KavSlaveControl::GetSelKeyValue(ParamDimension*, int& t, float& value, unsigned flags) {
    constexpr unsigned ONLY_TIMES = 1;
    const NodeKeys keys(*this);
    if (!keys || !MaySelectOnCurves(*this)) return SELECTED_NONE;
    const Key* selected = nullptr;
    for (const Key& key : keys.track->keys) {
        if (!keys.IsSelected(key)) continue;
        // Comparing with the last selected key is enough, since those before it have already
        // proved to share its time.
        if (selected && keys.TimeOf(key) != keys.TimeOf(*selected)) return SELECTED_SEVERAL_TIMES;
        selected = &key;
    }
    if (!selected) return SELECTED_NONE;
    if (flags & ONLY_TIMES) return SELECTED_ONE_TIME;
    t = keys.TimeOf(*selected);
    // The handler looks up the value at t, so t is set first; its own result bits are joined with
    // the one for a single time.
    return curveHandler->GetSelKeyValue(t, value) | SELECTED_ONE_TIME;
}

void KavSlaveControl::SetSelKeyValue(int t, float value, unsigned flags) {
    if (MaySelectOnCurves(*this)) curveHandler->SetSelKeyValue(t, value, flags);
}

int KavSlaveControl::SetSelKeyValueExpr(ParamDimension* dimension, const char* time, const char* value,
                                        unsigned flags) {
    return MaySelectOnCurves(*this) ? curveHandler->SetSelKeyValueExpr(dimension, time, value, flags)
                                    : EXPRESSION_NO_KEY;
}

}  // namespace kavel
