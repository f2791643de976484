// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/curves/curve_factory.h"
#include "kavel/curves/value_curve_undo.h"

namespace kavel {

void CreateCurve(KavSlaveControl&) {
    Unbuilt("CreateCurve");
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

}  // namespace kavel
