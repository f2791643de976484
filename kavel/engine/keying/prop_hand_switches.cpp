#include "kavel/engine/keying/prop_hand_switches.h"

#include <algorithm>
#include <vector>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr float kOff = 1e-3f;  // of half an arm's length

bool HasHandToHandSwitch(const PropKeyList& list) {
    for (std::size_t i = 1; i < list.records.size(); ++i) {
        const int from = list.records[i - 1].posSpace, to = list.records[i].posSpace;
        if (std::min(from, to) == PropOnRightHand && std::max(from, to) == PropOnLeftHand) return true;
    }
    return false;
}

// The first key that lost its parent; -1: none did.
int FindFirstUnsetParentKey(const PropKeyList& list) {
    for (std::size_t i = 1; i < list.records.size(); ++i)
        if (!list.records[i].posSpace && list.records[i - 1].posSpace) return int(i);
    return -1;
}

// Counts wholly up to the near distance, and no more at twice that.
float WeightOf(float distance, float near) {
    return std::clamp(2 - distance / near, 0.0f, 1.0f);
}

// Gives the hands the distance that the prop's keys ask for. The farther that is, the less it counts: hands
// that are two arms' lengths apart don't hold one thing. Nor do those that are elsewhere now: one of them
// swings a sword, say, until the other one takes it. False where they have the distance, or needn't.
bool ApplyTwoHandGrip(SkeletonRecord& record, const PropKeyRecord& prop) {
    const Point& handToHand = prop.points[kHandToHand];
    const Matrix toBody = InverseRigid(record.comMatrix);
    const Vec right = AffineTransformPoint(record.arms[0].current.ikTarget, toBody);
    const Vec left = AffineTransformPoint(record.arms[1].current.ikTarget, toBody);
    const float* lengths = record.arms[0].linkLength;
    const float near = 0.5f * (lengths[0] + lengths[1]);
    const float off = float(Length(left - right - handToHand));
    const float weight = WeightOf(float(Length(handToHand)), near) * WeightOf(off, 0.5f * near);
    if (!(weight * off > kOff * near)) return false;

    const Vec middle = Lerp(right, left, 0.5f);
    for (int i = 0; i < 2; ++i) {
        LimbRecord& arm = record.arms[i];
        Vec end;
        for (int c = 0; c < 3; ++c) end[c] = middle[c] + (i == 0 ? -0.5f : 0.5f) * handToHand[c];
        end = AffineTransformPoint(end, record.comMatrix);
        const Matrix toArm = InverseRigid(arm.baseWorld);
        end = AffineTransformPoint(end, toArm);
        arm.current.endPosition = Lerp(arm.current.endPosition, end, weight);
        arm.current.endPosition.w = 1;
        SolveLimbIK(arm);
    }
    return true;
}

// Of both arms, in order, each once.
std::vector<int> ArmKeyTimes(const SkeletonRecord& record) {
    std::vector<int> times;
    for (const LimbRecord& arm : record.Arms())
        for (const Key& key : arm.keys.track->keys)
            if (key.time >= 0 && key.time <= record.motionEndFrame) times.push_back(key.time);
    std::sort(times.begin(), times.end());
    times.erase(std::unique(times.begin(), times.end()), times.end());
    return times;
}

void KeyArmsWithGrip(SkeletonRecord& record, const std::vector<const PropRecord*>& props) {
    for (const int time : ArmKeyTimes(record)) {
        EvaluatePosture(record, time);
        bool isMoved = false;
        for (const PropRecord* prop : props) isMoved |= ApplyTwoHandGrip(record, prop->current);
        if (!isMoved) continue;
        RunForwardKinematics(record, true);
        for (int i = 0; i < 2; ++i) {
            const KeyTrack& track = *record.arms[i].keys.track;
            if (track.HasKeyAtTime(time))
                SetPartKeyAtTime(record, kArmOfSide[i], time, SetKeyOnly, track.GetAllLinkTracksMask());
        }
    }
    for (LimbRecord& arm : record.Arms()) arm.keys.EnforceQuatContinuity();
}

// A key without a parent is placed as the one before it.
void RecomputeAllOffsets(SkeletonRecord& record, PropKeyList& list) {
    const int count = int(list.records.size()), unset = FindFirstUnsetParentKey(list);
    if (unset < 0) return RecomputePropKeyOffsets(record, list, 0, count);
    PropKeyRecord& key = list.records.Edit(unset);
    const PropKeyRecord& before = list.records[unset - 1];
    const int rotSpace = key.rotSpace;
    key.posSpace = before.posSpace;
    if (!key.rotSpace) key.rotSpace = before.rotSpace;
    RecomputePropKeyOffsets(record, list, 0, count);
    key.posSpace = NoPropParent;
    key.rotSpace = rotSpace;
}

}  // namespace

void UpdatePropHandSwitches(SkeletonRecord& record) {
    std::vector<const PropRecord*> switching;
    for (int i = 0; i < 3; ++i)
        if (record.propExists[i] && HasHandToHandSwitch(record.props[i].keys))
            switching.push_back(&record.props[i]);
    if (!switching.empty()) KeyArmsWithGrip(record, switching);
    for (int i = 0; i < 3; ++i)
        if (record.propExists[i] && !record.props[i].keys.records.empty())
            RecomputeAllOffsets(record, record.props[i].keys);
}

void RekeyPropKeysWithPreviousParents(SkeletonRecord& record, PropKeyList& list, int part) {
    for (std::size_t i = 1; i < list.records.size(); ++i) {
        const PropKeyRecord& before = list.records[i - 1];
        const int posSpace = list.records[i].posSpace, rotSpace = list.records[i].rotSpace;
        list.records.Edit(i).posSpace = before.posSpace;
        list.records.Edit(i).rotSpace = before.rotSpace;
        const int time = list.track->keys[i].time;
        EvaluatePosture(record, time);
        RunForwardKinematics(record, true);
        SetPartKeyAtTime(record, part, time, SetKeyAndUpdate, LinkTrackBit(0));
        list.records.Edit(i).posSpace = posSpace;
        list.records.Edit(i).rotSpace = rotSpace;
    }
}

}  // namespace kavel
