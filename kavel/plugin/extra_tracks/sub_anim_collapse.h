// Baking a node's extra tracks into the rig's own keys.
#pragma once

class Interval;

namespace kavel {

class KavSlaveControl;

// The animation range and all keys of the track.
Interval GetCollapseRange(KavSlaveControl& track);

}  // namespace kavel
