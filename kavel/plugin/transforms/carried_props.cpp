/*
 * Recomputes keys of props from the posture that the rig has at their times. One function goes
 * through all props and renews the keys near a change of hands, the other gives a single key new
 * parents. Both pose the rig by its keys, write through Edit, make the rotations continuous again
 * and then drop the pose, which no longer fits the keys.
 */
#include "kavel/plugin/transforms/carried_props.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/shown_pose.h"

namespace kavel {
namespace {

// Whether a curve through this key goes on to one on another hand.
bool IsNearChangeOfHands(const PropKeyList& list, int key) {
    constexpr int REACH = 2;  // keys on either side
    // For key 5 of 10 the pairs from 3 and 4 up to 6 and 7 are compared. Near the ends of the list
    // there are fewer, and a lone key has none.
    const int last = std::min(key + REACH, int(list.records.size()) - 1);
    for (int i = std::max(key - REACH, 0); i < last; ++i) {
        const PropKeyRecord &a = list.records[i], &b = list.records[i + 1];
        if (a.posSpace != b.posSpace || a.rotSpace != b.rotSpace) return true;
    }
    return false;
}

// But for the last digits, which differ each time.
bool IsSame(const PropKeyRecord& a, const PropKeyRecord& b) {
    constexpr float NEARLY = 1e-4f;
    // The tolerance grows with the value: 0.0001 at 0, about 0.01 at 100.
    const auto isSame = [](float x, float y) { return std::abs(x - y) <= NEARLY * (1 + std::abs(x)); };
    for (int i = 0; i < 4; ++i) {
        // A quaternion and its negative are the same rotation, so the signs are matched before the
        // numbers are compared.
        const Rotation turned = Aligned(b.rotations[i], a.rotations[i]);
        for (int k = 0; k < 4; ++k)
            if (!isSame(a.rotations[i][k], turned[k])) return false;
    }
    for (int i = 0; i < kHandToHand; ++i)
        for (int k = 0; k < 3; ++k)
            if (!isSame(a.points[i][k], b.points[i][k])) return false;
    return true;
}

}  // namespace

void FollowHandsOfProps(KavMaster& rig) {
    SkeletonRecord& record = *rig.records.record;
    if (record.layerBelow || rig.modes.mixerMode || rig.modes.motionFlowMode) return;
    // Made at the first key that needs it, so that a rig whose props never change hands isn't
    // posed at all.
    std::optional<ShownPose> shown;
    bool isRenewed = false;
    for (int i = 0; i < 3; ++i) {
        PropKeyList& list = record.props[i].keys;
        for (int key = 0; record.propExists[i] && key < int(list.records.size()); ++key) {
            if (!IsNearChangeOfHands(list, key)) continue;
            if (!shown) shown.emplace(rig).PoseByKeys();
            PoseRigAt(rig, list.track->keys[key].time);
            const PropKeyRecord renewed = GetPropKeyInPosture(record, list, key);
            // Keys that come out the same are left unwritten, so that a run without real changes
            // doesn't discard the pose at the end.
            if (IsSame(list.records[key], renewed)) continue;
            list.records.Edit(key) = renewed;
            list.EnforceQuatContinuity();
            isRenewed = true;
        }
    }
    // The borrowed pose is given back before the rig is told to forget its own.
    shown.reset();
    if (isRenewed) ForgetPose(rig);
}

void HangPropKey(KavMaster& rig, PropKeyList& list, int key, int posSpace, int rotSpace) {
    const SkeletonRecord& record = *rig.records.record;
    PropKeyRecord hung = list.records[key];
    if (hung.posSpace == posSpace && hung.rotSpace == rotSpace) return;
    // With layers below or motion from clips, only the parents change and the key's offsets stay
    // as they are.
    if (!record.layerBelow && !IsMotionFromClips(rig)) {
        ShownPose shown(rig);
        shown.PoseByKeys();
        PoseRigAt(rig, list.track->keys[key].time);
        // Both calls need the key with its former parents, from which the prop's place is found.
        // The new ones are therefore set only afterwards.
        ComputePropFromParents(record, hung);
        ComputePropParentOffsetsEx(record, hung, true);
    }
    hung.posSpace = posSpace;
    hung.rotSpace = rotSpace;
    list.records.Edit(key) = hung;
    list.EnforceQuatContinuity();
    ForgetPoseOfKeys(rig);
}

}  // namespace kavel
