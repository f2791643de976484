#include "kavel/plugin/extra_tracks/footstep_motion.h"

#include <optional>

#include "kavel/engine/gait/footstep_update.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"

namespace kavel {

void FollowFootsteps(KavMaster& rig, int firstFootstep, int lastFootstep) {
    std::optional<KeysWithoutExtraTracks> own;
    if (HasExtraTracks(rig)) own.emplace(rig);
    UpdateFootstepMotion(*rig.records.record, firstFootstep, lastFootstep);
}

}  // namespace kavel
