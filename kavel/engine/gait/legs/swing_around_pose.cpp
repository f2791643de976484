/*
 * Spreads the change that an animator makes to a swinging foot over the gait's keys beside it, and
 * takes it back when that pose is deleted. The constructor has to run while the rig still shows
 * the new pose, since it stores how far ankle and foot are from where the keys have them; Follow
 * comes once the pose is keyed. A side of -1 means that nothing follows. GiveSwingBack needs no
 * stored change: it has the swing made anew and copies the poses into the former keys.
 */
#include "kavel/engine/gait/legs/swing_around_pose.h"

#include <algorithm>
#include <cstdlib>

#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/rotation_mode.h"

namespace kavel {
namespace {

constexpr int kWay = 8 * kGaitFrame;  // for which it goes to the pose, and back

bool IsOfGait(const LimbRecord& leg, int key) {
    const LimbKeyRecord& pose = leg.keys.records[key];
    return leg.keys.track->keys[key].posedBy == PosedBy::Gait && pose.footstepPhase == InAir &&
           !IsHeldByIKObject(leg, pose);
}

}  // namespace

SwingAroundPose::SwingAroundPose(SkeletonRecord& record, int part, int time) : record(record), time(time) {
    if (!IsLegGroupPartId(part) || IsToesPartId(part) || record.layerBelow || IsFreeFormAtTime(record, time))
        return;
    const LimbRecord& leg = *GetLimbRecordOfPart(record, part);
    const int ofLeg = &leg == &record.legs[1];
    if (record.footsteps.sideLists[ofLeg].empty() || record.footsteps.GetPhaseAt(ofLeg, time) != InAir)
        return;
    // Read first, since EvaluatePosture puts the pose of the keys into the same leg.current.
    const Point ankle = leg.current.endPosition;
    const Rotation foot = leg.current.pose.rotation;
    const KeptPosture posed(record);
    EvaluatePosture(record, time);
    side = ofLeg;
    moved = ankle - leg.current.endPosition;
    turned = Aligned(foot * Inverse(leg.current.pose.rotation), Rotation{0, 0, 0, 1});
}

void SwingAroundPose::Follow() const {
    if (side < 0) return;
    const SolvedLegs legs(record);
    const KeptPosture posed(record);
    const KeyTrack& track = *record.legs[side].keys.track;
    const int pose = track.FindKeyAtOrBeforeTime(time);
    if (IsKeyedFrameByFrame(track, pose)) return;  // each key is moved by itself
    for (int way : {-1, 1}) FollowOn(pose, way);
}

void SwingAroundPose::FollowOn(int pose, int way) const {
    LimbRecord& leg = record.legs[side];
    LimbKeyList& list = leg.keys;
    const SharedList<Key>& keys = list.track->keys;
    // The first key that isn't the gait's in the air stays as it is, and the change fades out
    // towards it. Where the keys run out before one, nothing follows on that side.
    int end = pose + way;
    while (end >= 0 && end < int(keys.size()) && IsOfGait(leg, end)) end += way;
    if (end < 0 || end >= int(keys.size())) return;
    for (int k = pose + way; k != end; k += way) {
        const int away = std::abs(keys[k].time - time);
        // The share falls to 0 at kWay or at the end key, whichever is nearer. With the end 10
        // gait frames off, far is 8 of them: a key 2 away gets a part of 0.84, one 4 away 0.5.
        const int far = std::min(std::abs(keys[end].time - time), kWay);
        const float near = std::max(1 - float(away) / float(far), 0.0f);
        const float part = near * near * (3 - 2 * near);
        leg.current = list.records[k];
        LimbForwardKinematics(leg);
        const LegTurns turns = GetLegTurns(leg);
        leg.current.endPosition += moved * part;
        leg.current.pose.rotation =
            SlerpAligned(Rotation{0, 0, 0, 1}, turned, part) * leg.current.pose.rotation;
        SolveLegIK(leg, turns);
        list.records.Edit(k) = leg.current;
        StoreLegKeyOnFootsteps(record, side, k);
    }
}

void GiveSwingBack(SkeletonRecord& record, int part, int time) {
    if (!IsLegGroupPartId(part) || record.freeForm || record.layerBelow) return;
    LimbRecord& leg = *GetLimbRecordOfPart(record, part);
    LimbKeyList& list = leg.keys;
    const int count = int(list.records.size());
    int first = list.track->FindKeyAtOrAfterTime(time), next = first;
    while (first > 0 && IsOfGait(leg, first - 1)) --first;
    while (next < count && IsOfGait(leg, next)) ++next;
    // The run has to reach from lift-off to touch-down. Another's pose in between ends it early,
    // and then the swing keeps its keys.
    if (first == next || first == 0 || next == count || list.records[first - 1].footstepPhase != LiftOff ||
        list.records[next].footstepPhase != TouchDown)
        return;
    LimbKeyList former[2];
    // RenewLostSwings gets the whole record, so both legs are put back below, and just the poses
    // of this swing are taken over.
    for (int side = 0; side < 2; ++side) former[side].Assign(record.legs[side].keys);
    for (int k = next - 1; k >= first; --k) list.DeleteKey(k);
    RenewLostSwings(record);
    LimbKeyList& own = former[&leg == &record.legs[1]];
    for (int k = first; k < next; ++k) {
        // The keys keep their former times. One without a new key at its time keeps its pose, too.
        const int at = own.track->keys[k].time;
        if (list.track->HasKeyAtTime(at))
            own.records.Edit(k) = list.records[list.track->FindKeyAtOrBeforeTime(at)];
    }
    for (int side = 0; side < 2; ++side) record.legs[side].keys.Assign(former[side]);
}

}  // namespace kavel
