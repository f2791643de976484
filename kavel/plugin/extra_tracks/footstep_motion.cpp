/*
 * Installs a function that, for a record with footsteps, returns a guard. The guard holds a
 * KeysWithoutExtraTracks for the rig of that record, and the static flag makes requests return
 * null while one lives.
 */
#include "kavel/plugin/extra_tracks/footstep_motion.h"

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/own_figure.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"
#include "kavel/plugin/master/living_masters.h"

namespace kavel {

static std::shared_ptr<void> TakeExtraTracksOff(SkeletonRecord& record) {
    static bool isTakenOff = false;
    if (isTakenOff || fileReading.readingFile || record.freeForm || record.footsteps.count == 0)
        return nullptr;
    // The record is given alone, so its rig is searched for among the living ones.
    for (KavMaster* rig : LivingMasters()) {
        if (rig->records.record != &record || !rig->evaluation.extraTrackEnable || !HasExtraTracks(*rig))
            continue;
        isTakenOff = true;
        return {new KeysWithoutExtraTracks(*rig), [](KeysWithoutExtraTracks* own) {
                    // The flag falls after the delete, so requests made during it still get null.
                    delete own;
                    isTakenOff = false;
                }};
    }
    return nullptr;
}

void LeaveExtraTracksOutOfFootsteps() {
    OnOwnFigure::takeOff = &TakeExtraTracksOff;
}

}  // namespace kavel
