// The lists of extra tracks on a node, whoever fills and collapses them: scripts, pages or the whole rig.
#pragma once

#include <vector>

#include "kavel/plugin/controllers/rig_tracks.h"

namespace kavel {

// Whether the lists of that kind take such a controller. None: no.
bool IsSubAnimControllerAllowed(ExtraTrack kind, Control* controller);
// Appends a copy to the list. onlyIfMissing: one of its class that is there becomes the active one instead.
void AppendExtraTrack(KavSlaveControl& control, ExtraTrack kind, Control& controller, bool onlyIfMissing);
// What the position or rotation list adds goes into the rig's keys. keep: the list keeps its own.
void CollapseExtraTrack(KavSlaveControl& control, ExtraTrack kind, bool perFrame, bool keep);
// Those that have anything to collapse, of rigs that take keys now. The user hears once for each rig why it
// doesn't.
std::vector<KavSlaveControl*> ChooseTracksToCollapse(const std::vector<KavSlaveControl*>& tracks);

}  // namespace kavel
