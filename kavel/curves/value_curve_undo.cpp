/*
 * Stores and puts back the selection and range handles of a rig's value curves, for undo and for
 * redo apart. Capture walks the links and keeps copies; Restore finds the curves again by part and
 * link. The curve pointer itself isn't kept, because a track may have no curve by then.
 */
#include "kavel/curves/value_curve_undo.h"

#include "kavel/curves/curve_handler.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"

namespace kavel {
namespace {

ValueBaseCurve* FindValueCurve(KavMaster& master, int part, int link) {
    KavSlaveControl* track = part == part::Footprints ? nullptr : GetTrackControl(master, part, link);
    TVBaseCurve* curve = track && track->curveHandler ? track->curveHandler->GetCurve() : nullptr;
    // The cast is unchecked and rests on the curve type: a curve that isn't FLOAT_CURVE is taken
    // to be a ValueBaseCurve.
    return curve && curve->GetCurveType() != FLOAT_CURVE ? static_cast<ValueBaseCurve*>(curve) : nullptr;
}

std::vector<CurveSelectionSnapshot> Capture(KavMaster& master) {
    std::vector<CurveSelectionSnapshot> snapshots;
    ForEachLink(master, [&](int part, int link) {
        const ValueBaseCurve* curve = FindValueCurve(master, part, link);
        // Curves with neither a selected key nor a selected handle add no snapshot.
        if (curve && (!curve->selection.empty() || curve->IsRangeHandleSelected()))
            snapshots.push_back({part, link, curve->selection, curve->range.handles});
    });
    return snapshots;
}

void Restore(KavMaster& master, const std::vector<CurveSelectionSnapshot>& snapshots) {
    for (const CurveSelectionSnapshot& snapshot : snapshots) {
        ValueBaseCurve* curve = FindValueCurve(master, snapshot.part, snapshot.link);
        if (!curve) continue;
        curve->selection = snapshot.selection;
        curve->range.handles = snapshot.range;
        // The handles were replaced from outside the range, so what it derived from the old ones
        // has to be worked out again.
        curve->range.dirty = true;
    }
}

}  // namespace

void ValueCurveUndoRedo::CaptureForUndo(KavMaster& master) {
    undoSnapshots = Capture(master);
}

void ValueCurveUndoRedo::CaptureForRedo(KavMaster& master) {
    redoSnapshots = Capture(master);
}

void ValueCurveUndoRedo::RestoreForUndo(KavMaster& master) {
    Restore(master, undoSnapshots);
}

void ValueCurveUndoRedo::RestoreForRedo(KavMaster& master) {
    Restore(master, redoSnapshots);
}

}  // namespace kavel
