/*
 * Softens the jumps that a change of keys leaves where a limb passes between being held and being
 * free. The constructor notes where the hand or foot is at each key, the caller then changes the
 * keys, and Ease() measures again and compares. A free key less than six frames from a holding one
 * gets a mixture of its own change and the change there, and is posed and stored anew. The two
 * measurements are matched by index, so the keys must stay the same in number.
 */
#include "kavel/workbench/eased_limb.h"

#include <algorithm>
#include <cstdlib>

#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/base/matrix3.h"

namespace kavel {
namespace {

constexpr int kFrames = 6;  // that a change takes to come in

// The hand or foot at a time.
Matrix3 PoseEnd(KavMaster& master, int part, int time) {
    // The steps build on each other: IK objects, then the posture, then the links, of which the
    // last is read. The record is left posed at this time, so callers finish with ForgetPose().
    SkeletonRecord& record = *master.records.record;
    UpdateIKObjectMatrices(master, time);
    EvaluatePostureFor(*GetLimbRecordOfPart(record, part), record, time);
    RunForwardKinematics(record, true);
    Matrix3 end;
    GetLinkTransform(record, part, GetLinkCount(record, part) - 1, end);
    return end;
}

// A change at a key that holds the limb, as seen from another one: less the farther away that is.
struct HeldChange {
    Point3 change;
    float weight = 0;
};

}  // namespace

LimbRecord* EasedLimb::FindLimb() const {
    SkeletonRecord& record = *track.master->records.record;
    LimbRecord* limb = IsLimbPartId(track.part) ? GetLimbRecordOfPart(record, track.part) : nullptr;
    if (!limb || (record.layerBelow && !limb->retargetState))
        return nullptr;  // offsets of a layer hold nothing
    const auto& keys = limb->keys.records;
    // With only holding keys, or only free ones, there is no passage between the two to soften.
    return std::ranges::any_of(keys, HoldsPlace) && !std::ranges::all_of(keys, HoldsPlace) ? limb : nullptr;
}

// One place for each key, in the order of the keys. The list is empty where FindLimb() finds
// nothing.
std::vector<Point3> EasedLimb::FindEnds() const {
    std::vector<Point3> ends;
    const LimbRecord* limb = FindLimb();
    if (!limb) return ends;
    for (const Key& key : limb->keys.track->keys)
        ends.push_back(PoseEnd(*track.master, track.part, key.time).Translation());
    ForgetPose(*track.master);
    return ends;
}

// FindEnds() reads track, so that member must stay declared before former.
EasedLimb::EasedLimb(KavSlaveControl& track) : track(track), former(FindEnds()) {}

void EasedLimb::Ease() {
    const std::vector<Point3> ends = FindEnds();
    // Another count means that indices no longer match. Past this line the list has entries, so
    // FindLimb() has found a limb.
    if (ends.size() != former.size() || ends == former) return;
    SaveUndo(*track.master, 0);
    // Fetched after SaveUndo(), which may replace the record.
    SkeletonRecord& record = *track.master->records.record;
    LimbRecord& limb = *FindLimb();
    const SharedList<Key>& keys = limb.keys.track->keys;
    const auto& poses = limb.keys.records;
    const int count = int(ends.size());

    const auto findHeld = [&](int key, int step) {
        // Walks from a free key to the nearest holding one on that side. If there is none, the
        // weight stays 0.
        int held = key;
        while (held >= 0 && held < count && !HoldsPlace(poses[held])) held += step;
        if (held < 0 || held >= count) return HeldChange();
        const float way =
            float(std::abs(keys[held].time - keys[key].time)) / float(kFrames * KavGetTicksPerFrame());
        // The weight falls from 1 at the holding key to 0 at six frames: three frames away, way is
        // 0.5 and so is the weight.
        return way < 1 ? HeldChange{ends[held] - former[held], CosineEaseLerp(way, 1, 0)} : HeldChange();
    };
    for (int key = 0; key < count; ++key) {
        if (HoldsPlace(poses[key])) continue;
        const HeldChange before = findHeld(key, -1), after = findHeld(key, 1);
        if (before.weight == 0 && after.weight == 0) continue;
        const int time = keys[key].time;
        Matrix3 end = PoseEnd(*track.master, track.part, time);
        // Only the place is mixed; the rotation stays as posed. If a key did not move itself and
        // the one holding key near it moved by 4 with weight 0.5, the end lies 2 from its former
        // place.
        end.SetTranslation(former[key] +
                           (ends[key] - former[key]) * ((1 - before.weight) * (1 - after.weight)) +
                           before.change * before.weight + after.change * after.weight);
        PutLimbEnd(record, track.part, end);
        SetPartKeyAtTime(record, track.part, time, SetKeyOnly, keys[key].linkTracks);
        StoreEditedLimbKey(record, limb, key);
    }
    // Keys were stored one by one, so the signs of neighbouring quaternions are matched once all
    // of them are written.
    limb.keys.EnforceQuatContinuity();
    limb.keys.EnforceLinkQuatContinuity();
    ForgetPose(*track.master);
}

}  // namespace kavel
