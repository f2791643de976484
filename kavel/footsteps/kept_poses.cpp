/*
 * Sets keys that hold the present poses of parts at one time, before the motion beside it is
 * changed. The public functions share one routine, which poses the whole rig at that time and then
 * keys the parts that a filter accepts. LastPoses works by its lifetime: it sets its keys when it
 * is made and tidies up when it is destroyed, so new footsteps have to be made in between.
 */
#include "kavel/footsteps/kept_poses.h"

#include <algorithm>
#include <array>
#include <functional>

#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"

namespace kavel {
namespace {

void KeyPartsAt(KavMaster& master, int time, const std::function<bool(int part, const KeyTrack&)>& isWanted) {
    SkeletonRecord& record = *master.records.record;
    UpdateIKObjectMatrices(master, time);
    EvaluatePosture(record, time, 1);
    RunForwardKinematics(record, true);
    for (int part = -1; NextPartId(record, part);) {
        const KeyTrack* track = GetPartKeyTrack(record, part);
        // Parts without keys get none, and an existing key at this time stays as it is. The filter
        // comes last, so it may rely on a track with at least one key, as LastPoses does with
        // keys.back().
        if (!track || track->keys.empty() || track->HasKeyAtTime(time) || !isWanted(part, *track)) continue;
        SetPartKeyAtTime(record, part, time, SetKeyOnly, GetPartAllLinkTracksMask(record, part));
    }
}

}  // namespace

void KeyAllPartsAt(KavMaster& master, int time) {
    KeyPartsAt(master, time, [](int, const KeyTrack&) { return true; });
}

void KeyHeldHands(KavMaster& master, int time) {
    SkeletonRecord& record = *master.records.record;
    if (time < record.footsteps.GetStartTime() || time > record.footsteps.GetEndTime()) return;
    const KeptPosture shown(record);
    KeyPartsAt(master, time, [&](int part, const KeyTrack&) {
        // Read after KeyPartsAt has posed the rig, so `current` is the arm's state at `time`.
        return IsLimbPartId(part) && !IsLegGroupPartId(part) &&
               HoldsPlace(GetLimbRecordOfPart(record, part)->current);
    });
}

LastPoses::LastPoses(KavMaster& master, int time) : record(*master.records.record), time(time) {
    constexpr std::array UPPER_BODY = {part::LeftArm, part::RightArm, part::Spine, part::Pelvis,
                                       part::Head,    part::Tail,     part::Pony1, part::Pony2};
    const KeptPosture shown(record);
    // With 160 ticks a frame and a time of 1600, the keys go to 1440.
    const int before = time - KavGetTicksPerFrame();
    KeyPartsAt(master, before, [&](int part, const KeyTrack& track) {
        const bool isLast =
            std::ranges::find(UPPER_BODY, part) != UPPER_BODY.end() && track.keys.back().time < before;
        if (isLast) parts.push_back(part);
        return isLast;
    });
}

// Each listed part had its last key before `time`, so a key found there now was set during this
// object's life. The pose key one frame earlier stays.
LastPoses::~LastPoses() {
    // They would jump to a new key at that time within a frame.
    for (int part : parts)
        if (GetPartKeyTrack(record, part)->HasKeyAtTime(time))
            SetPartKeyAtTime(record, part, time, RemoveKey, GetPartAllLinkTracksMask(record, part));
}

}  // namespace kavel
