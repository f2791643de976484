// The motion on footsteps is made from the rig's keys alone. What extra tracks add to the rig comes on top of
// it.
#pragma once

namespace kavel {

void LeaveExtraTracksOutOfFootsteps();  // once, for all rigs

}  // namespace kavel
