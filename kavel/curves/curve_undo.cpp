/*
 * Marks a curve's times stale on undo and redo alike and leaves the sampling to a later pass. The
 * track is held by a weak reference, so the record may outlive it.
 */
#include "kavel/curves/curve_undo.h"

#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/controllers/slave_control.h"

namespace kavel {

BaseCurveUndoRedo::BaseCurveUndoRedo(KavSlaveControl& controller) : controller(&controller) {}

BaseCurveUndoRedo::~BaseCurveUndoRedo() {
    EndHold();  // a cancelled hold ends without a word
}

TVCurveHandler* BaseCurveUndoRedo::Handler() const {
    auto* track = static_cast<KavSlaveControl*>(controller.Get());
    return track ? track->curveHandler.get() : nullptr;
}

void BaseCurveUndoRedo::EndHold() {
    TVCurveHandler* handler = Handler();
    // A handler that already points to another record keeps it.
    if (handler && handler->undoRecord == this) handler->undoRecord = nullptr;
}

void BaseCurveUndoRedo::MakeStale() {
    TVCurveHandler* handler = Handler();
    if (!handler) return;
    if (wholeCurve)
        handler->Invalidate();
    else
        handler->InvalidateRanges(changedTimes);
}

}  // namespace kavel
