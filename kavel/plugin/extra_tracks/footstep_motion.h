// The motion on footsteps that were edited.
#pragma once

namespace kavel {

class KavMaster;

// From one footstep to another, or with -1 on all of them. What extra tracks add to the rig comes on top of
// it.
void FollowFootsteps(KavMaster& rig, int firstFootstep, int lastFootstep);

}  // namespace kavel
