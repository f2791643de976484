/*
 * Finds and mends two troubles in a leg's keys: knee bends that follow each other too closely, and
 * knees stretched beyond an angle. The Collect functions return key times and change nothing.
 * RemoveKneeWobble deletes the keys at such times, while FixKneeExtension goes through a range of
 * key numbers and rewrites keys in place. Both end by making the quaternions continuous again,
 * since neighbouring keys may differ in sign after a change.
 */
#include "kavel/engine/posture/limbs/knee_tools.h"

#include <algorithm>

#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/leg_ground.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// The second of two bends that lie too close together; 0: none. lastBend is the bend before, and goes along.
// Before any bend the first key stands for it.
int FindKneeWobble(const LimbRecord& leg, const KneeWobbleSearch& search, int* lastBend) {
    const auto& poses = leg.keys.records;
    const int count = int(poses.size());
    // Each rise reads the key after it, so last may be the list's last key but not beyond.
    if (search.first < 0 || search.first > count - 2 || search.last > count - 1 ||
        search.first >= search.last)
        return 0;
    const auto rise = [&poses](int k) {
        return poses[k + 1].joint[ElbowOrKnee] - poses[k].joint[ElbowOrKnee];
    };
    const auto timeOf = [&leg](int k) { return leg.keys.track->keys[k].time; };
    const auto isOfFootstep = [&poses](int k) {
        return poses[k].footstepPhase == TouchDown || poses[k].footstepPhase == LiftOff;
    };
    float former = rise(search.first);
    for (int k = search.first; k < search.last; ++k) {
        // With a threshold not below zero, a bend is where the angle turns from falling to rising:
        // at 0.05, angles of 2.5, 2.3 and 2.6 bend at the middle key. At search.first now equals
        // former, so no bend is found there, and a search resumed at its last result moves on.
        const float now = rise(k);
        if (now > search.threshold && now * former < 0) {
            // Without a key between them they are one bend. Without a footstep's key the foot would slide.
            if (k > *lastBend + 1 && timeOf(k) - timeOf(*lastBend) < search.minimumGap &&
                !isOfFootstep(k - 1))
                return k;
            *lastBend = k;
        }
        former = now;
    }
    return 0;
}

void MakeContinuous(LimbKeyList& keys) {
    keys.EnforceQuatContinuity();
    keys.EnforceLinkQuatContinuity();
}

}  // namespace

void RemoveKneeWobble(SkeletonRecord& record, LimbRecord& leg, const std::vector<int>& times) {
    // Keys are looked up by time, because deleting shifts their numbers. Each time should be that
    // of a key, or the key before it is deleted.
    for (auto time = times.rbegin(); time != times.rend(); ++time) {
        const int key = leg.keys.track->FindKeyAtOrBeforeTime(*time);
        leg.keys.DeleteKey(key);
        // The key that followed now has this number. After the list's last key is deleted there is
        // none to adjust.
        if (key < int(leg.keys.records.size())) FollowFormerPivot(record, leg, key);
    }
    MakeContinuous(leg.keys);
}

std::vector<int> CollectKneeWobbleTimes(const LimbRecord& leg, KneeWobbleSearch search) {
    std::vector<int> times;
    int lastBend = 0;
    while (const int key = FindKneeWobble(leg, search, &lastBend)) {
        // The key just before the second bend is the one to go; it lies between the two.
        times.push_back(leg.keys.track->keys[key - 1].time);
        search.first = key;
    }
    return times;
}

std::vector<int> CollectKneeExtensionTimes(const LimbRecord& leg, int first, int last, float maximumAngle) {
    std::vector<int> times;
    const auto& poses = leg.keys.records;
    for (int k = std::max(first, 0); k < std::min(last, int(poses.size())); ++k)
        if (poses[k].joint[ElbowOrKnee] > maximumAngle && poses[k].ikBlend == 1)
            times.push_back(leg.keys.track->keys[k].time);
    return times;
}

void FixKneeExtension(SkeletonRecord& record, LimbRecord& leg, int first, int last, float maximumAngle) {
    constexpr float kHeld = 0.99f;
    const auto& poses = leg.keys.records;
    for (int k = std::max(first, 0); k < std::min(last, int(poses.size())); ++k) {
        if (poses[k].joint[ElbowOrKnee] > maximumAngle && poses[k].ikBlend > kHeld)
            FixKneeExtensionAtKey(record, leg, maximumAngle, k);
        // Done before the next key is evaluated from its surroundings. The range may reach past
        // the list's start: -2 to 2 for key 0.
        leg.keys.EnforceQuatContinuityNear(k - 2, k + 2);
        leg.keys.EnforceLinkQuatContinuityInRange(k - 2, k + 2);
    }
    MakeContinuous(leg.keys);
}

void FixKneeExtensionAtKey(SkeletonRecord& record, LimbRecord& leg, float maximumAngle, int key) {
    LimbKeyList& keys = leg.keys;
    LimbKeyRecord& pose = leg.current;
    // leg must be a limb of record, as its current posture is read right after this.
    EvaluatePosture(record, keys.track->keys[key].time);
    if (!pose.digitPivot) return;

    RunForwardKinematics(record, false);
    const Point pivot = LimbPointFromLocal(leg, record.rootMatrix, keys.records[key].firstPivot);
    const Point end = pose.endPosition;
    // Strict, so a leg near its limits is refused, and the key then stays as it was.
    if (!AdjustLegForGround(leg, maximumAngle, pose.joint[ElbowOrKnee], end, record.comMatrix, pivot, false,
                            true))
        return;

    // Key 0 is compared with itself here, so its pivot is kept.
    if (keys.records[std::max(key - 1, 0)].digitPivot != keys.records[key].digitPivot) {
        // The foot rolls on until here about the pivot of the key before.
        pose.ikJoinedPivot = keys.records.Edit(key).ikJoinedPivot = 0;
        ComputeLimbPivotAtTime(record, leg, keys.track->keys[key].time);
    }
    // The adjustment leaves the orientation in the rig's space, but the key keeps it in the
    // object's. The Euler values are refreshed after this, so that they match what is stored.
    pose.pose.orientation = LimbRotationToLocal(leg, record.rootMatrix, pose.pose.orientation);
    RefreshLimbEulerValues(leg, pose, keys.track->keys[key].time);
    keys.SetKey(pose, key, keys.track->GetAllLinkTracksMask(), true, leg.hasExtraLink);
}

}  // namespace kavel
