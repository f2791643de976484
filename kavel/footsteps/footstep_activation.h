// New footsteps become motion.
#pragma once

namespace kavel {

class KavMaster;

void ApplyPendingFootstepChanges(KavMaster& rig);  // ends a floating paste

}  // namespace kavel
