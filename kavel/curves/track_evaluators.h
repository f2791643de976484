// Samples of a track from its keys alone, exactly as the rig interpolates them, without posing the rig.
// Each fills those samples of the array whose times lie in the range.
#pragma once

#include "platform/host/base/interval.h"

namespace kavel {

class KavSlaveControl;
struct PosTime;
struct QuatTime;

void SampleEulerCurve(KavSlaveControl& track, PosTime& samples, const Interval& range);  // degrees
void SampleQuatCurve(KavSlaveControl& track, QuatTime& samples, const Interval& range);
void SamplePositionCurve(KavSlaveControl& track, PosTime& samples,
                         const Interval& range);  // centre of mass, Xtras
void SampleIKHandFootPosition(KavSlaveControl& track, PosTime& samples, const Interval& range);

}  // namespace kavel
