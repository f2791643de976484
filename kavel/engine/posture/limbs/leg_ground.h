// Legs that bend while the foot stays on a support point: the end of the leg turns about that point.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct LimbRecord;

// 1 with the sole on the point, 0 from a tenth of the foot's length above it.
float FootGroundWeight(const LimbRecord& leg, const Vec& point);

// Bends the leg from one angle to another about the support point. With needGround an ankle below the point
// is refused, with strict every case that would have to be blended back to the former end position. False
// leaves the leg as it was. The frame is the centre of mass, to which the foot's rotation is relative.
bool AdjustLegForGround(LimbRecord& leg, float bend, float formerBend, const Vec& formerEnd,
                        const Matrix& frame, const Vec& point, bool needGround, bool strict);

// Between two keys: the knee follows its own curve, as far as ankle tension and ground allow.
void EvaluateLegBendWithGround(LimbRecord& leg, int time, const Matrix& frame, const Vec& point);

// Turns the end about the point until it lies at a distance from the hip, drawn by the weight towards the
// former end.
bool PivotLimbToDistance(LimbRecord& leg, float distance, const Matrix& frame, const Vec& point,
                         const Vec& formerEnd, float weight);

}  // namespace kavel
