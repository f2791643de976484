// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/curves/curve_edits.h"
#include "kavel/curves/curve_factory.h"
#include "kavel/curves/curve_sampling.h"
#include "kavel/curves/rig_sample_cache.h"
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

// ValueBaseCurve::WriteValues calls this once after its whole batch of values, not once for each
// key.
void MarkCurveTrackChanged(KavSlaveControl&) {
    Unbuilt("MarkCurveTrackChanged");
}

void WriteCurveOffset(int, KavSlaveControl&, const Point3&) {
    Unbuilt("WriteCurveOffset");
}

void SetRotationKeyIfAllowed(int, KavSlaveControl&, const Quat&) {
    Unbuilt("SetRotationKeyIfAllowed");
}

void FillPositionCurveSamples(KavSlaveControl&, PosTime&) {
    Unbuilt("FillPositionCurveSamples");
}

QuatTime* RigSampleCache::GetQuatSamples(int, int) {
    Unbuilt("RigSampleCache::GetQuatSamples");
    // There are no samples to hand out, so a caller that gets here must test the result for null
    // before reading from it.
    return nullptr;
}

// RefreshAfterEdit calls this as its last step, after the samples of the rig.
void ResampleTrack(KavSlaveControl&) {
    Unbuilt("ResampleTrack");
}

// RefreshAfterEdit calls this only while the curve handler's state isn't SAMPLES_CURRENT, and
// before ResampleTrack.
void RebuildRigCurveSamples(RigSampleCache&, bool) {
    Unbuilt("RebuildRigCurveSamples");
}

}  // namespace kavel
