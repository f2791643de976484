/*
 * Sets each key of a part again from the posture that evaluating the motion at its time gives. The
 * record itself serves as workspace, so its posture is copied aside first and put back after the
 * last key.
 */
#include "kavel/engine/editing/part_rekeying.h"

#include <utility>

#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

void RekeyPartAtOwnKeys(SkeletonRecord& record, int part) {
    KeyTrack* track = GetPartKeyTrack(record, part);
    if (!track || track->keys.empty()) return;
    SkeletonRecord posture;
    CopyStructureAndPosture(posture, record, true);
    for (int i = 0; i < track->GetNumKeys(); ++i) {
        const int time = track->keys[i].time;
        EvaluatePosture(record, time, 1);
        // In a layer the key takes only the difference from the layer below.
        if (record.layerBelow) DiffSkeletonPostures(record, *record.layerBelow, record);
        const LinkTrackSet linkTracks = track->keys[i].linkTracks;
        // Zero while the key is set, then restored, so the part is keyed without separate tracks.
        const int separate = std::exchange(track->separateTracks, 0);
        SetPartKeyAtTime(record, part, time, SetKeyAndUpdate, {});
        track->separateTracks = separate;
        track->keys.Edit(i).linkTracks = linkTracks;
        track->keys.Edit(i).partlyDeleted = 0;
    }
    CopyStructureAndPosture(record, posture, true);
}

}  // namespace kavel
