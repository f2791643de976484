/*
 * Fills the gaps between keys so that each part has a key at every frame from its first key to its
 * last. KeyEveryFrame poses an untouched copy of the rig at each frame and sets the missing keys
 * in the caller's copy from that posture. FollowNodesAt must run before each posing, as it brings
 * placement, head target and limb matrices up to that time.
 */
#include "kavel/workbench/full_motion.h"

#include <algorithm>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// The ends are excluded: with keys at 0 and 800, time 320 lacks one, but 0, 800 and 960 don't.
bool LacksKeyAt(const KeyTrack& track, int time) {
    return track.GetNumKeys() > 1 && time > track.GetFirstKeyTime() && time < track.GetLastKeyTime() &&
           !track.HasKeyAtTime(time);
}

}  // namespace

// The followed nodes are read into the master's record first; only then can the copy's layers take
// the values over.
void FollowNodesAt(KavMaster& master, int time, SkeletonRecord& copy) {
    ReadFollowedNodes(master, time);
    const SkeletonRecord& rig = *master.records.record;
    PlaceRecord(copy, GetPlacement(rig));
    for (SkeletonRecord& layer : LayersOf(copy)) {
        layer.headTargetPoint = rig.headTargetPoint;
        for (const int limb : kLimbs)
            GetLimbRecordOfPart(layer, limb)->limbMatrix = GetLimbRecordOfPart(rig, limb)->limbMatrix;
    }
}

void KeyEveryFrame(KavMaster& master, LayersCopy& copy, const std::vector<int>& parts) {
    SkeletonRecord& rig = *master.records.record;
    // Postures come from this copy, so keys already added to `keyed` can't change the motion still
    // to be sampled.
    const LayersCopy former(rig);
    SkeletonRecord &source = *former.current, &keyed = *copy.current;
    int start = LatestTime, end = EarliestTime;
    for (const int part : parts) {
        const KeyTrack& track = *GetPartKeyTrack(rig, part);
        if (track.GetNumKeys() < 2) continue;
        start = std::min(start, track.GetFirstKeyTime());
        end = std::max(end, track.GetLastKeyTime());
    }
    // Without a part that has two keys, the limits keep their crossed starting values.
    if (start > end) return;
    for (int time = RoundToFrame(start); time <= end; time += GetTicksPerFrame()) {
        std::vector<int> missing;
        for (const int part : parts)
            if (LacksKeyAt(*GetPartKeyTrack(keyed, part), time)) missing.push_back(part);
        if (missing.empty()) continue;

        for (SkeletonRecord* record : {&source, &keyed}) FollowNodesAt(master, time, *record);
        EvaluatePosture(source, time);
        RunForwardKinematics(source, true);
        if (source.layerBelow) DiffSkeletonPostures(source, *source.layerBelow, source);
        // The posture is copied anew for each part, so each key starts from the same one.
        for (const int part : missing) {
            CopyStructureAndPosture(keyed, source, true);
            if (!keyed.layerBelow) RunForwardKinematics(keyed, true);
            SetPartKeyAtTime(keyed, part, time, SetKeyOnly, GetPartAllLinkTracksMask(keyed, part));
        }
    }
}

}  // namespace kavel
