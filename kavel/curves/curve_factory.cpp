#include "kavel/curves/curve_factory.h"

#include <memory>

#include "kavel/curves/curve_handler.h"
#include "kavel/curves/position_curve.h"
#include "kavel/curves/rotation_curve.h"
#include "kavel/curves/shown_values.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/workbench/curve_display.h"
#include "platform/windows/unbuilt.h"

namespace kavel {
namespace {

std::unique_ptr<TVBaseCurve> MakeCurve(KavSlaveControl& track) {
    if (curveDisplay.curveKind == CURVES_ROTATION) {
        if (!HasRotationSamples(track)) return nullptr;
        if (IsEulerCurveTrack(track)) return std::make_unique<PosCurve>(&track, SHOWS_EULER_ANGLES);
        return std::make_unique<FCurve>(&track);
    }
    if (curveDisplay.curveKind == CURVES_POSITION) {
        if (track.part == part::Turn) return nullptr;
        return std::make_unique<PosCurve>(&track, SHOWS_POSITION);
    }
    Unbuilt("BasicFloatCurve");
    return nullptr;
}

}  // namespace

void CreateCurve(KavSlaveControl& track) {
    if (!track.master || !track.master->records.record || !track.GetNode()) return;
    std::unique_ptr<TVBaseCurve> curve = MakeCurve(track);
    if (curve) curve->UpdateSpace();
    track.curveHandler->SetCurve(std::move(curve));
}

}  // namespace kavel
