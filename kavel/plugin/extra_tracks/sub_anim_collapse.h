// Baking a node's extra tracks into the rig's own keys.
#pragma once

class Control;
class Interval;

namespace kavel {

class KavSlaveControl;

// The entry of an extra track that is edited; null for a track that holds no motion.
Control* EntryToCollapse(Control* track);

// The animation range and all keys of the track.
Interval GetCollapseRange(KavSlaveControl& track);

}  // namespace kavel
