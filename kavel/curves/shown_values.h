// What curves show of a rig's keys, and the way back.
#pragma once

namespace kavel {

class KavSlaveControl;

// Shown as three angles: keys in Euler mode, and links that turn about one or two axes only.
bool IsEulerCurveTrack(KavSlaveControl& track);
bool HasRotationCurveTrack(KavSlaveControl& track);  // turns freely
bool HasRotationSamples(KavSlaveControl& track);     // turns at all

}  // namespace kavel
