/*
 * Smooths the bends and poles of limb keys and writes the resulting poses back into the same keys.
 * For each limb, the bends and poles of all keys are first copied and smoothed apart from the
 * record, so that keys already rewritten don't feed into later ones. Then each key is loaded into
 * the limb's current pose, changed and stored again. Legs take a longer way than arms, because a
 * standing foot has to stay where it is. Rotations are made continuous once all limbs are done.
 */
#include "kavel/mocap/limb_smoothing.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/leg_ground.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/part_keys.h"

namespace kavel {
namespace {

// They add up to 1, so a steady value stays as it is.
constexpr float kWeights[5] = {0.1f, 0.2f, 0.4f, 0.2f, 0.1f};
constexpr float kNearlyStraight = 2.8f;

// In many takes the first key is a pose apart. That is left out.
size_t FindFirstOfMotion(const LimbKeyList& list) {
    constexpr float kStill = 0.1f, kFaster = 3;  // radians, and times
    // The test below reads three keys. With two, the first is left out; with one or none, nothing
    // is smoothed.
    if (list.records.size() < 3) return 1;
    const auto change = [&](size_t key) {
        return std::abs(list.records[key].joint[ElbowOrKnee] - list.records[key + 1].joint[ElbowOrKnee]);
    };
    // If the bend changes by 0.5 and then by 0.1, 0.5 is more than 0.1 + 3 * 0.1 and smoothing
    // starts at key 1.
    return change(0) > kStill + kFaster * change(1) ? 1 : 0;
}

// The bend and pole of each key.
struct Bends {
    explicit Bends(const LimbKeyList& list) : first(FindFirstOfMotion(list)) {
        for (const LimbKeyRecord& key : list.records) {
            angles.push_back(key.joint[ElbowOrKnee]);
            poles.push_back(key.pole);
        }
    }

    size_t Neighbour(size_t key, int tap) const {
        // Taps beyond either end repeat the end key, and a left-out first key is never read. At
        // key first, three taps fall on it and weigh 0.7 together.
        return size_t(std::clamp(int(key) + tap - 2, int(first), int(angles.size()) - 1));
    }
    float SmoothAngle(size_t key) const {
        // The test is on this key alone; its neighbours weigh in even when they are more bent.
        if (angles[key] < kNearlyStraight) return angles[key];
        float sum = 0;
        for (int tap = 0; tap < 5; ++tap) sum += kWeights[tap] * angles[Neighbour(key, tap)];
        return sum;
    }
    Point SmoothPole(size_t key) const {
        Point sum = poles[key];
        sum = Vec();
        for (int tap = 0; tap < 5; ++tap)
            for (int i = 0; i < 3; ++i) sum[i] += kWeights[tap] * poles[Neighbour(key, tap)][i];
        return sum;
    }
    void Smooth() {
        // All keys of a pass must read the values from before it, or each would drag the already
        // smoothed ones along.
        const Bends former = *this;
        for (size_t key = first; key < angles.size(); ++key) {
            angles[key] = former.SmoothAngle(key);
            poles[key] = former.SmoothPole(key);
        }
    }

    size_t first;
    std::vector<float> angles;
    std::vector<Point> poles;
};

Bends SmoothBends(const LimbKeyList& list) {
    constexpr int PASSES = 3;
    Bends bends(list);
    // Callers smooth once more as they read, which makes four passes in all, so a key can feel
    // others up to eight keys away.
    for (int pass = 0; pass < PASSES; ++pass) bends.Smooth();
    return bends;
}

void TakeKey(LimbRecord& limb, const LimbKeyRecord& key) {
    AssignLimbKeyBody(limb.current, key);
    LimbForwardKinematics(limb);
}

// A foot that stands stays on the ground while its knee gets another angle.
bool AdjustStandingLeg(const SkeletonRecord& record, LimbRecord& leg, const LimbKeyRecord& key, float bend) {
    constexpr float kSameBend = 0.001f, kStands = -0.1f;
    const Point& toe = leg.hand.digits[0].linkEnd.origin;
    const bool isLevel = leg.hand.worldMatrix.x.y <= kStands;
    // False means that nothing was adjusted here and the caller has to set the bend: the angle is
    // nearly the same, the foot isn't level or the toe isn't low enough.
    if (std::abs(bend - key.joint[ElbowOrKnee]) < kSameBend || !isLevel ||
        !(leg.hand.size[AnkleHeight] > toe.y))
        return false;
    return AdjustLegForGround(leg, bend, key.joint[ElbowOrKnee], key.endPosition, record.comMatrix, toe,
                              false, true);
}

void SmoothLeg(SkeletonRecord& record, LimbRecord& leg) {
    constexpr float kBent = 2.7f, kStraightest = 3.12f;
    const Bends bends = SmoothBends(leg.keys);
    for (size_t i = bends.first; i < leg.keys.records.size(); ++i) {
        LimbKeyRecord& key = leg.keys.records.Edit(i);
        // Keys from 2.7 up to kNearlyStraight keep their angle, but their pole is smoothed.
        if (key.joint[ElbowOrKnee] < kBent) continue;
        // The ground test needs the foot's matrix and toe in the world at this key, so the whole
        // body is posed first.
        EvaluatePosture(record, leg.keys.track->keys[i].time);
        RunForwardKinematics(record, false);
        leg.current.pole = bends.SmoothPole(i);
        float bend = std::min(bends.SmoothAngle(i), kStraightest);
        if (!AdjustStandingLeg(record, leg, key, bend)) {
            TakeKey(leg, key);
            // TakeKey has just written the key's body over leg.current, so the pole is set again,
            // before the bend that uses this pose.
            leg.current.pole = bends.SmoothPole(i);
            SetLimbBendAngle(leg, bend);
        }
        AssignLimbKeyBody(key, leg.current);
    }
}

void SmoothArm(LimbRecord& arm) {
    const Bends bends = SmoothBends(arm.keys);
    for (size_t i = bends.first; i < arm.keys.records.size(); ++i) {
        LimbKeyRecord& key = arm.keys.records.Edit(i);
        TakeKey(arm, key);
        // The pole is smoothed at any bend; the angle changes only when the elbow is nearly
        // straight.
        arm.current.pole = bends.SmoothPole(i);
        SetLimbBendAngle(arm, bends.SmoothAngle(i));
        AssignLimbKeyBody(key, arm.current);
    }
}

}  // namespace

void SmoothLimbBendKeys(SkeletonRecord& record) {
    for (LimbRecord& leg : record.Legs()) SmoothLeg(record, leg);
    for (LimbRecord& arm : record.Arms()) SmoothArm(arm);
    MakeRotationsContinuous(record);
}

}  // namespace kavel
