// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/curves/curve_handler.h"
#include "kavel/curves/value_curve_undo.h"

namespace kavel {

void TVCurveHandler::MouseCycleCompleted(int) {
    Unbuilt("TVCurveHandler::MouseCycleCompleted");
}

void TVCurveHandler::SelectCurveKey(int, int) {
    Unbuilt("TVCurveHandler::SelectCurveKey");
}

void TVCurveHandler::DeselectCurveKey(int, int) {
    Unbuilt("TVCurveHandler::DeselectCurveKey");
}

void TVCurveHandler::SelectAllCurveKeys() {
    Unbuilt("TVCurveHandler::SelectAllCurveKeys");
}

void TVCurveHandler::DeselectAllCurveKeys() {
    Unbuilt("TVCurveHandler::DeselectAllCurveKeys");
}

void TVCurveHandler::SetCurveKeyTime(int, int) {
    Unbuilt("TVCurveHandler::SetCurveKeyTime");
}

void ValueCurveUndoRedo::CaptureForUndo(KavMaster&) {
    Unbuilt("ValueCurveUndoRedo::CaptureForUndo");
}

void ValueCurveUndoRedo::CaptureForRedo(KavMaster&) {
    Unbuilt("ValueCurveUndoRedo::CaptureForRedo");
}

void ValueCurveUndoRedo::RestoreForUndo(KavMaster&) {
    Unbuilt("ValueCurveUndoRedo::RestoreForUndo");
}

void ValueCurveUndoRedo::RestoreForRedo(KavMaster&) {
    Unbuilt("ValueCurveUndoRedo::RestoreForRedo");
}

bool TVCurveHandler::HasPendingEdit() const {
    Unbuilt("TVCurveHandler::HasPendingEdit");
    return false;
}

void TVCurveHandler::InvalidateKeyAt(int) {
    Unbuilt("TVCurveHandler::InvalidateKeyAt");
}

void TVCurveHandler::Invalidate() {
    Unbuilt("TVCurveHandler::Invalidate");
}

void TVCurveHandler::RefreshCurveLabel() {
    Unbuilt("TVCurveHandler::RefreshCurveLabel");
}

bool TVCurveHandler::IsCurveKeySelected(int, int) const {
    Unbuilt("TVCurveHandler::IsCurveKeySelected");
    return false;
}

void TVCurveHandler::InvalidateKeys(const Interval&) {
    Unbuilt("TVCurveHandler::InvalidateKeys");
}

bool TVCurveHandler::IsRangeHandleSelected() const {
    Unbuilt("TVCurveHandler::IsRangeHandleSelected");
    return false;
}

void TVCurveHandler::MapKeys(TimeMap&, unsigned) {
    Unbuilt("TVCurveHandler::MapKeys");
}

void TVCurveHandler::SnapshotKeyValues() {
    Unbuilt("TVCurveHandler::SnapshotKeyValues");
}

void TVCurveHandler::OnKeysMapped(KavSlaveControl&, bool, int, bool) {
    Unbuilt("TVCurveHandler::OnKeysMapped");
}

}  // namespace kavel
