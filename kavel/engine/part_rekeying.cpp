/*
 * Sets each key of a part anew from the posture the motion has at its time, going through the keys
 * in order, and leaves the record posed as before.
 */
#include "kavel/engine/part_rekeying.h"

#include <utility>

#include "kavel/engine/key_setting.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/posture_evaluation.h"
#include "kavel/engine/skeleton_copies.h"
#include "kavel/engine/skeleton_record.h"

namespace kavel {

void RekeyPartAtOwnKeys(SkeletonRecord& record, int part) {
    KeyTrack* track = GetPartKeyTrack(record, part);
    if (!track || track->keys.empty()) return;
    // EvaluatePosture poses the record itself, so its posture is kept here until the end.
    SkeletonRecord posture;
    CopyStructureAndPosture(posture, record, true);
    for (int i = 0; i < track->GetNumKeys(); ++i) {
        const int time = track->keys[i].time;
        EvaluatePosture(record, time, 1);
        const std::uint32_t linkTracks = track->keys[i].linkTracks;
        // The track counts as not separate only while the key is set; the switch and the key's own
        // link tracks are put back right after.
        const int separate = std::exchange(track->separateTracks, 0);
        SetPartKeyAtTime(record, part, time, SetKeyAndUpdate, 0);
        track->separateTracks = separate;
        track->keys[i].linkTracks = linkTracks;
        track->keys[i].partlyDeleted = 0;
    }
    CopyStructureAndPosture(record, posture, true);
}

}  // namespace kavel
