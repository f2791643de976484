#include "kavel/plugin/extra_tracks/footstep_motion.h"

#include "kavel/engine/gait/footstep_update.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"

namespace kavel {

void FollowFootsteps(KavMaster& rig, int firstFootstep, int lastFootstep) {
    const KeysWithoutExtraTracks own(rig);
    UpdateFootstepMotion(*rig.records.record, firstFootstep, lastFootstep);
}

}  // namespace kavel
