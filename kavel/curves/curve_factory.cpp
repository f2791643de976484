/*
 * Builds the curve object for a track from the kind that the workbench shows, and puts it into the
 * track's handler. CreateCurve tests the track and hands over what MakeCurve returns, null where
 * rotations or places cannot be shown. Angles and places get curves of their own, and the
 * remaining kinds share one float curve with a calculator for derivatives.
 */
#include "kavel/curves/curve_factory.h"

#include <memory>

#include "kavel/curves/curve_handler.h"
#include "kavel/curves/curve_label.h"
#include "kavel/curves/float_curve.h"
#include "kavel/curves/position_curve.h"
#include "kavel/curves/resources.h"
#include "kavel/curves/rotation_curve.h"
#include "kavel/curves/shown_values.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/derivatives.h"

namespace kavel {
namespace {

// Speed, acceleration or jerk: of angles where the track turns, else of places.
std::unique_ptr<TVBaseCurve> MakeFloatCurve(KavSlaveControl& track, int kind) {
    constexpr int ANGULAR_TEXTS[] = {text::AngularSpeed, text::AngularAcceleration, text::AngularJerk},
                  TEXTS[] = {text::Speed, text::Acceleration, text::Jerk};
    // The order picks the text, so it must lie within 0 to 2. CURVES_ANGULAR_SPEED itself gives 0,
    // and the remainder lets the positional kinds use the same orders.
    const int order = (kind - CURVES_ANGULAR_SPEED) % CURVES_POSITION;
    const bool isTurn = track.part == part::Turn, isBodyPlace = IsComPositionPart(track.part);
    // A turn track is angular and a body place is not, whatever the kind says; for the others the
    // kind decides.
    const bool isAngular = isTurn || !(isBodyPlace || IsPositionalCurveKind(kind));
    const bool isFromNodes = !isAngular && !isBodyPlace;
    std::unique_ptr<DerivativeCallback> calculator;
    // Euler angles are three plain numbers, so they go through the same calculator as places, not
    // the one for quaternions.
    if (isAngular && !IsEulerCurveTrack(track))
        calculator = std::make_unique<DerivativeCalculator<QuatTime>>(isFromNodes);
    else
        calculator = std::make_unique<DerivativeCalculator<PosTime>>(isFromNodes);
    std::string label = MakeCurveLabel(track, (isAngular ? ANGULAR_TEXTS : TEXTS)[order]);
    return std::make_unique<BasicFloatCurve>(&track, std::move(label), std::move(calculator), order);
}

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
    return MakeFloatCurve(track, curveDisplay.curveKind);
}

}  // namespace

void CreateCurve(KavSlaveControl& track) {
    // On this early return the handler keeps what it had, which is why EnsureCurve drops the old
    // curve before it calls.
    if (!track.master || !track.master->records.record || !track.GetNode()) return;
    TakePositionSpace(*track.curveHandler);
    track.curveHandler->SetCurve(MakeCurve(track));
}

}  // namespace kavel
