/*
 * Checks that head keys, which hold the turns of seven neck links and of the head, are
 * interpolated to the right pose in two modes and several euler orders. Nod builds a pose whose
 * angles grow link by link, two such poses become keys one second apart, and ExpectNod compares
 * the evaluated pose with a freshly built one.
 */
#include "kavel/engine/posture/head_keys.h"

#include <gtest/gtest.h>

#include <cmath>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/quaternions.h"

namespace kavel {
namespace {

constexpr int kSecond = 4800;
constexpr int kNeckLinks = 7;

// Link l of the neck turns about its second axis, by more the farther up it is; the head comes last.
HeadKeyRecord Nod(float angle, int order) {
    const Rotation straight;
    HeadKeyRecord key;
    key.neck.valueCount = 3 * kNeckLinks;
    for (int l = 0; l < kNeckLinks; ++l) {
        key.neck.eulers[3 * l + 1] = angle * float(l + 1);
        // Angles and rotations are written in the same order, so either form gives the same pose,
        // whichever one a mode reads.
        key.neck.rotations[l] = EulerToQuatAligned(straight, LoadVec(key.neck.eulers + 3 * l), order);
    }
    key.euler[1] = angle * (kNeckLinks + 1);
    key.rotation = EulerToQuatAligned(straight, key.euler, order);
    return key;
}

void ExpectNod(const HeadKeyRecord& found, float angle, int order) {
    const HeadKeyRecord wanted = Nod(angle, order);
    EXPECT_NEAR(std::abs(Dot(found.rotation, wanted.rotation)), 1, 1e-5);
    for (int l = 0; l < kNeckLinks; ++l)
        EXPECT_NEAR(std::abs(Dot(found.neck.rotations[l], wanted.neck.rotations[l])), 1, 1e-5) << l;
}

TEST(HeadKeys, HeadAndNeckTurnBetweenKeysInBothModes) {
    for (int mode : {0, 1})
        for (int order : {0, 2, 5}) {
            HeadKeyList list;
            list.track = NewKeyTrack(kNeckLinks + 1, true, 0, 0, 0);
            list.track->SetTangentMode(mode, true);
            list.eulerMode = mode;
            list.eulerOrder = order;
            for (int i = 0; i < 2; ++i) {
                HeadKeyRecord key = Nod(0.1f * float(i), order);
                key.headBlend = float(i);
                // The same pose by the other quaternions must not take the long way.
                if (i == 1) {
                    key.rotation = -key.rotation;
                    for (Rotation& link : key.neck.rotations) link = -link;
                }
                list.InsertKey(key, i, i * kSecond);
            }
            // Comes after both insertions, because the sign of a key can only be matched to a
            // neighbour that is already there.
            list.EnforceQuatContinuity();
            HeadKeyRecord pose;
            // Half-way between the keys the angle is 0.05, and past the last key, at one second,
            // the pose stays at 0.1.
            for (auto [time, angle] :
                 {std::pair{0, 0.0f}, {kSecond / 2, 0.05f}, {kSecond, 0.1f}, {2 * kSecond, 0.1f}}) {
                SCOPED_TRACE(testing::Message() << "mode " << mode << ", order " << order << " at " << time);
                EvaluateHeadKeysAtTime(list, time, pose, 3 * kNeckLinks);
                ExpectNod(pose, angle, order);
                // The blend runs from 0 to 1 while the angle runs from 0 to 0.1.
                EXPECT_NEAR(pose.headBlend, 10 * angle, 1e-4);
                EXPECT_EQ(pose.neck.valueCount, 3 * kNeckLinks);
            }

            // Here pose is still the one from the last time in the list, with angle 0.1; mirroring
            // it twice has to restore it.
            MirrorHeadKey(pose);
            MirrorHeadKey(pose);
            ExpectNod(pose, 0.1f, order);
        }
}

}  // namespace
}  // namespace kavel
