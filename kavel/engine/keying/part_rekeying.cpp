/*
 * Sets the keys of one part again at their own times, with the pose that the motion had there
 * before the first of them changed. Rekey goes over the track twice: one pass evaluates the
 * posture at each key and stores the pose, the next evaluates again, puts the stored pose in and
 * sets the key. The record's current pose fields, passed by reference, carry the pose from
 * evaluation to keying.
 */
#include "kavel/engine/keying/part_rekeying.h"

#include <algorithm>
#include <tuple>
#include <utility>
#include <vector>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/object_space_keys.h"

namespace kavel {
namespace {

// Keys of a layer add to the layers below, but for a retargeted limb.
void ShowPostureAt(SkeletonRecord& record, int part, int time) {
    EvaluatePosture(record, time);
    const LimbRecord* limb = GetLimbRecordOfPart(record, part);
    if (record.layerBelow && !(limb && limb->retargetState))
        DiffSkeletonPostures(record, *record.layerBelow, record);
}

// Keys that are set anew change the way to the next ones: all poses are taken before.
template <typename... Poses>
void Rekey(SkeletonRecord& record, int part, KeyTrack& track, const std::function<LinkTrackSet(int)>& wanted,
           Poses&... shown) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, part);
    // One key that holds its place is enough to treat the whole limb as held.
    const bool isHeld = limb && std::ranges::any_of(limb->keys.records, HoldsPlace);
    std::vector<std::tuple<Poses...>> poses;
    for (const Key& key : track.keys) {
        ShowPostureAt(record, part, key.time);
        poses.emplace_back(shown...);
    }
    for (int i = 0; i < track.GetNumKeys(); ++i) {
        if (!(track.GetAllLinkTracksMask() - track.keys[i].linkTracks)) continue;  // it holds them all
        const int time = track.keys[i].time;
        ShowPostureAt(record, part, time);
        // Keys set earlier in this loop may have changed what evaluation gives here, so the stored
        // pose replaces it. Index i must still mean the same key as in the first pass.
        std::tie(shown...) = poses[i];
        if (!record.layerBelow) RunForwardKinematics(record, true);
        if (!isHeld) {
            // A key that has track 0 where 0 and 2 are wanted is set for 2 alone.
            const LinkTrackSet missing = wanted(i) - track.keys[i].linkTracks;
            if (missing) SetPartKeyAtTime(record, part, time, SetKeyAndUpdate, missing);
            continue;
        }
        const LinkTrackSet linkTracks = track.keys[i].linkTracks;
        // Separate tracks are off during the call, so that the key is set as a whole. The key's
        // own link tracks are copied before it and put back after it.
        const int separate = std::exchange(track.separateTracks, 0);
        SetPartKeyAtTime(record, part, time, SetKeyAndUpdate, {});
        track.separateTracks = separate;
        track.keys.Edit(i).linkTracks = linkTracks;
        track.keys.Edit(i).partlyDeleted = 0;
    }
}

}  // namespace

void RekeyPartAtOwnKeys(SkeletonRecord& record, int part,
                        const std::function<LinkTrackSet(int key)>& wanted) {
    KeyTrack* track = GetPartKeyTrack(record, part);
    if (!track || track->keys.empty()) return;
    const KeptPosture shown(record);
    if (LimbRecord* limb = GetLimbRecordOfPart(record, part))
        Rekey(record, part, *track, wanted, limb->current);
    else if (part == part::Head || part == part::Neck)
        Rekey(record, part, *track, wanted, record.headCurrent, record.neck.current);
    else
        Rekey(record, part, *track, wanted, GetChainRecord(record, part)->current);
}

}  // namespace kavel
