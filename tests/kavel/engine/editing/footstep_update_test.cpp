// Keys follow their footsteps when these are edited.
#include "kavel/engine/editing/footstep_update.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/engine/structure/structure_changes.h"
#include "platform/host/core/scene_time.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"

namespace kavel {
namespace {

// Places in the world. Side 0 is the right foot and side 1 the left one, as in the legs of the
// rig.
struct Pose {
    Point com;
    Point ankles[2];
};

// Each test starts with a generated walk and its poses in `before_`, one for each frame. Edit
// changes footsteps the way an edit does, and ExpectPoses compares the new poses with the former
// ones after moving these by what the test expects.
class FootstepUpdate : public ::testing::Test {
  protected:
    FootstepUpdate() {
        SetFootsteps(rig_, Walking, 6);
        GenerateFootstepAnimation(rig_);
        before_ = Poses();
    }
    // The locks are global, so a test that sets them would otherwise hold keys in the tests that
    // follow.
    ~FootstepUpdate() override { std::fill_n(adaptLocks, AdaptLockCount, 0); }

    // As an edit does it: keys remember their places, footsteps move, keys follow.
    void Edit(const std::function<void(FootprintTrack&)>& edit, int first, int last) {
        // Both calls have to come before the edit, as long as the footsteps still lie where the
        // keys were made for them. Afterwards the distance between a key and its footstep would
        // already contain the move, and the key would not follow.
        UpdateLegKeysFromFootsteps(rig_, 0, rig_.motionEndFrame);
        RefitComKeysToFootsteps(rig_);
        edit(rig_.footsteps);
        // An edit changes positions and headings alone. The matrices are derived from them and
        // have to be renewed before the keys are moved.
        RebuildFootstepMatrices(rig_.footsteps);
        UpdateFootstepMotion(rig_, first, last);
    }

    Pose At(int time) {
        // The order matters: the posture at this time is worked out first, and the matrices read
        // below are then brought up to it. A leg is the same record as an arm, so its foot is
        // called `hand`.
        EvaluatePosture(rig_, time);
        RunForwardKinematics(rig_, true);
        Pose pose;
        pose.com = Vec(rig_.comMatrix.origin);
        for (int side = 0; side < 2; ++side) pose.ankles[side] = Vec(rig_.legs[side].hand.worldMatrix.origin);
        return pose;
    }
    std::vector<Pose> Poses() {
        std::vector<Pose> poses;
        // The end is included, and the index of a pose is its frame.
        for (int t = 0; t <= rig_.motionEndFrame; t += GetTicksPerFrame()) poses.push_back(At(t));
        return poses;
    }
    void ExpectPoses(const std::function<void(Vec&)>& move, float tolerance) {
        const std::vector<Pose> after = Poses();
        // Besides guarding the indices below, this fails when an update changes the length of the
        // motion.
        ASSERT_EQ(after.size(), before_.size());
        for (size_t f = 0; f < after.size(); ++f) {
            Pose wanted = before_[f];
            for (Vec* point : {&wanted.com, &wanted.ankles[0], &wanted.ankles[1]}) move(*point);
            EXPECT_LT(Distance(after[f].com, wanted.com), tolerance) << "body at frame " << f;
            for (int side = 0; side < 2; ++side)
                EXPECT_LT(Distance(after[f].ankles[side], wanted.ankles[side]), tolerance)
                    << "foot " << side << " at frame " << f;
        }
    }

    SkeletonRecord rig_{true, false};
    std::vector<Pose> before_;
};

constexpr float kClose = 0.2f;  // a thousandth of a leg

TEST_F(FootstepUpdate, NothingMovesWhenNoFootstepDid) {
    // Even without a change the notes are taken and the keys are placed anew, so this measures
    // what the round trip alone loses.
    Edit([](FootprintTrack&) {}, 0, rig_.footsteps.count - 1);
    ExpectPoses([](Vec&) {}, kClose);
}

// As after footsteps were read from a file.
TEST_F(FootstepUpdate, TheUpdateOfAllFootstepsKeepsAMotionThatFits) {
    UpdateAllFootstepMotion(rig_);
    ExpectPoses([](Vec&) {}, 8 * kClose);  // feet roll by more keys than before
}

TEST_F(FootstepUpdate, TheMotionGoesWithAllItsFootsteps) {
    constexpr float kTurn = 1, kShift[3] = {300, 40, -200};
    // Turns a point about the vertical and then shifts it. Both x and z are read first because p.x
    // is overwritten before p.z is worked out. With a turn of 1, a point at z = 1 goes to x = 0.84
    // and z = 0.54 before the shift.
    const auto move = [&](Vec& p) {
        const float x = p.x, z = p.z;
        p.x = x * std::cos(kTurn) + z * std::sin(kTurn) + kShift[0];
        p.y += kShift[1];
        p.z = z * std::cos(kTurn) - x * std::sin(kTurn) + kShift[2];
    };
    Edit(
        [&](FootprintTrack& track) {
            for (Point& p : track.positions) move(p);
            // The feet take their direction from the heading, so positions alone would leave them
            // pointing the former way.
            for (float& heading : track.headings) heading += kTurn;
        },
        0, rig_.footsteps.count - 1);
    // The same function moves the footsteps and the expected poses, so body and feet have to go
    // along as one rigid whole.
    ExpectPoses(move, kClose);
}

TEST_F(FootstepUpdate, OneFootstepTakesItsFootAlongAndLeavesTheRest) {
    constexpr int kMoved = 4;  // right
    const StepEntry step = rig_.footsteps.EntryOf(kMoved);
    Edit([](FootprintTrack& track) { track.positions[kMoved].z += 15; }, kMoved, kMoved);
    const std::vector<Pose> after = Poses();
    const int frame = GetTicksPerFrame();
    for (size_t f = 0; f < after.size(); ++f) {
        const int time = int(f) * frame;
        const float moved = after[f].ankles[0].z - before_[f].ankles[0].z;
        // The full 15 are expected while the foot is on the moved footstep. In the swings beside
        // it the foot goes over from one place to another, so nothing is asked there.
        if (time >= step.start && time <= step.End()) {
            EXPECT_NEAR(moved, 15, 1) << "at frame " << f;
        }
        // Phases below InAir are those with the foot on the ground. The other foot has to stand
        // still there, although the body above it may shift.
        if (rig_.footsteps.GetPhaseAt(1, time) < InAir) {
            EXPECT_LT(Distance(after[f].ankles[1], before_[f].ankles[1]), 1) << "at frame " << f;
        }
    }
    EXPECT_LT(Distance(after.front().com, before_.front().com), kClose);
}

// A leg that cannot reach its footstep any more would hang above it: the body comes down instead.
TEST_F(FootstepUpdate, FeetStayOnFootstepsThatMoveApart) {
    Edit(
        [](FootprintTrack& track) {
            // Footsteps 100 apart come to lie 130 apart, while their heights stay, so the ground
            // remains at 0 for the check below.
            for (Point& p : track.positions) p.x *= 1.3f;
        },
        0, rig_.footsteps.count - 1);
    for (int time = 0; time <= rig_.motionEndFrame; time += GetTicksPerFrame()) {
        At(time);
        for (int side = 0; side < 2; ++side) {
            if (rig_.footsteps.GetPhaseAt(side, time) >= InAir) continue;
            Point pivot;
            Vec toEnd;
            GetLimbPivotWorldPosition(rig_, rig_.legs[side], pivot, toEnd);
            // The pivot is the point on which the foot stands. A leg that is too short would lift
            // it, and half a percent of the leg's length is allowed.
            EXPECT_NEAR(pivot.y, 0, 0.005f * rig_.legs[0].totalLength)
                << "foot " << side << " at tick " << time;
        }
    }
}

TEST_F(FootstepUpdate, SwingingArmsAndSomersaultsGoAllTheWayRound) {
    ASSERT_GE(rig_.arms[0].keys.records.size(), 2u);
    SetRotationMode(rig_, 0);
    // The record is fetched again with each call, as the update may have replaced the list or its
    // records in the meantime.
    const auto arm = [this]() -> float& {
        auto& keys = rig_.arms[0].keys.records;
        return keys.Edit(keys.size() - 1).upperEuler[0];
    };
    const auto body = [this]() -> float& {
        auto& keys = rig_.turnKeys.records;
        return keys.Edit(keys.size() - 1).eulers[0];
    };
    // A whole turn leads to the same rotation, so poses can't show whether it was lost. The angles
    // can: an angle of 0.4 becomes 6.68 here, and an update that works it out anew from the
    // rotation would bring back 0.4.
    const float formerArm = arm() += kTwoPi, formerBody = body() += kTwoPi;
    Edit([](FootprintTrack& track) { track.positions[3].x += 5; }, 3, 3);
    EXPECT_EQ(arm(), formerArm);
    // The body may turn a little with the moved footstep. Half a radian is still far from the 6.28
    // that a lost turn would make.
    EXPECT_NEAR(body(), formerBody, 0.5f);
}

// Gives four points for each frame, joints 1 and 2 of the first leg and then of the second. Other
// functions rely on this order: i / 4 is the frame, and i - 4 the same joint one frame earlier.
std::vector<Point> JointsOfLegs(SkeletonRecord& rig) {
    std::vector<Point> places;
    for (int time = 0; time <= rig.motionEndFrame; time += GetTicksPerFrame()) {
        EvaluatePosture(rig, time);
        for (const LimbRecord& leg : rig.legs)
            for (int joint : {1, 2}) places.push_back(AffineTransformPoint(leg.joints[joint], leg.baseWorld));
    }
    return places;
}

void ExpectJoints(const std::vector<Point>& joints, const std::vector<Point>& wanted, float tolerance) {
    ASSERT_EQ(joints.size(), wanted.size());
    for (size_t i = 0; i < joints.size(); ++i)
        EXPECT_LT(Distance(joints[i], wanted[i]), tolerance) << "at frame " << i / 4;
}

// A foot high in the air only follows in part. The next update must not take it further, nor one of a single
// footstep change how the body comes down for those beside it.
TEST(RunOnMovedFootsteps, StaysWhenUpdatedAgain) {
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Running, 6);
    GenerateFootstepAnimation(rig);
    const int last = rig.footsteps.count - 1;
    // From footstep 4 on each goes further aside than the one before it, by 20, 40, 60 and so on,
    // which no shift of the whole body could follow.
    for (int i = 4; i <= last; ++i) rig.footsteps.positions[i].z += 20.0f * float(i - 3);
    RebuildFootstepMatrices(rig.footsteps);
    UpdateFootstepMotion(rig);
    // The motion after the first update is what later ones have to keep, not the one before the
    // footsteps moved.
    const std::vector<Point> moved = JointsOfLegs(rig);
    UpdateFootstepMotion(rig);
    ExpectJoints(JointsOfLegs(rig), moved, kClose);
    // Going through the footsteps one by one has to lead to the same motion as the update of all.
    for (int i = 0; i <= last; ++i) UpdateFootstepMotion(rig, i, i);
    ExpectJoints(JointsOfLegs(rig), moved, kClose);
}

// Also the knees, which have turned with a foot that went far aside, and the horse links of stretched legs.
TEST(RunOnMovedFootsteps, IsAsBeforeOnceTheyAreBack) {
    constexpr int kMoved = 4, kTimes = 20;
    for (const int links : {3, 4}) {
        SkeletonRecord rig(true, false);
        // Comes before the animation is made, so that its keys are already made for a leg with
        // this number of links.
        ChangePartStructure(rig, part::RightLeg, links);
        SetFootsteps(rig, Running, 6);
        GenerateFootstepAnimation(rig);
        const std::vector<Point> before = JointsOfLegs(rig);
        for (const Vec& way : {Vec{-40, 0, 0}, Vec{0, 0, 100}}) {
            SCOPED_TRACE(testing::Message() << links << " links, by " << way.x << " " << way.z);
            for (int i = 0; i < 2 * kTimes; ++i) {
                // Even rounds move the footstep away and odd ones bring it back, so it ends where
                // it began after 40 updates. What a single update would lose unseen adds up over
                // them.
                rig.footsteps.positions[kMoved] += i % 2 == 0 ? way : way * -1;
                RebuildFootstepMatrices(rig.footsteps);
                UpdateFootstepMotion(rig, kMoved, kMoved);
            }
            ExpectJoints(JointsOfLegs(rig), before, 10 * kClose);
        }
    }
}

// With a key in every frame, as recordings have them. A foot goes over from its footsteps to the body in a
// flight, and back.
TEST(RunOnMovedFootsteps, ShakesNoFootOnItsWay) {
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Running, 6);
    GenerateFootstepAnimation(rig);
    // The posture of each frame is turned into keys at the same frame, which leaves the motion as
    // it is but gives an update a key to move in every frame.
    for (int time = 0; time <= rig.motionEndFrame; time += GetTicksPerFrame()) {
        EvaluatePosture(rig, time);
        KeyAllParts(rig, time);
    }
    // As in Edit, the places of the keys are noted before the footstep moves.
    UpdateLegKeysFromFootsteps(rig, 0, rig.motionEndFrame);
    RefitComKeysToFootsteps(rig);
    rig.footsteps.positions[3].z += 15;
    RebuildFootstepMatrices(rig.footsteps);
    UpdateFootstepMotion(rig, 3, 3);
    const std::vector<Point> joints = JointsOfLegs(rig);
    // Compares a joint with itself one and two frames earlier. Even motion such as 10, 12, 14
    // gives 24 on both sides, while a jerk such as 10, 16, 14 gives 24 against 32. The frame named
    // is the middle one of the three.
    for (size_t i = 8; i < joints.size(); ++i)
        EXPECT_NEAR(joints[i].z + joints[i - 8].z, 2 * joints[i - 4].z, 3.5f) << "at frame " << i / 4 - 1;
}

// A recording may end while a foot swings. It goes where the body goes, whatever its last footstep does.
TEST(SwingBehindTheLastFootstep, GoesWithTheBody) {
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Walking, 6);
    const int last = rig.footsteps.count - 1, side = 1 - int(rig.footsteps.sides[last]);
    // The other foot leaves its last footstep 12 frames earlier, so that it is still in the air
    // when the motion ends. This has to be done before the animation is made from these times.
    rig.footsteps.sideLists[side].back().duration -= 12 * GetTicksPerFrame();
    GenerateFootstepAnimation(rig);
    const int end = rig.footsteps.GetEndTime();
    ASSERT_EQ(rig.footsteps.GetPhaseAt(side, end), InAir);
    // The ankle as seen from the body. A shift or turn of the body drops out, and what remains is
    // whether the foot went along with it.
    const auto ankleFromBody = [&] {
        EvaluatePosture(rig, end);
        RunForwardKinematics(rig, true);
        return InverseRigid(rig.comMatrix) * rig.legs[side].hand.worldMatrix.origin;
    };
    const Vec before = ankleFromBody();
    rig.footsteps.positions[last].z += 30;
    rig.footsteps.headings[last] += 0.5f;
    RebuildFootstepMatrices(rig.footsteps);
    UpdateFootstepMotion(rig, last, last);
    EXPECT_LT(Distance(ankleFromBody(), before), 10 * kClose);
}

TEST_F(FootstepUpdate, LockedKeysStay) {
    const SharedList<HorizontalKeyRecord> path = rig_.horizontalKeys.records;
    const SharedList<LimbKeyRecord> leg = rig_.legs[0].keys.records;
    // The path of the body and the right leg are locked, while other keys may still follow.
    adaptLocks[AdaptLockHorizontal] = adaptLocks[AdaptLockRightLeg] = 1;
    Edit(
        [](FootprintTrack& track) {
            for (Point& p : track.positions) p.z += 30;
        },
        0, rig_.footsteps.count - 1);
    ASSERT_EQ(rig_.horizontalKeys.records.size(), path.size());
    for (size_t i = 0; i < path.size(); ++i)
        EXPECT_EQ(rig_.horizontalKeys.records[i].position.z, path[i].position.z);
    for (size_t i = 0; i < leg.size(); ++i) {
        const LimbKeyRecord& key = rig_.legs[0].keys.records[i];
        // Even with a locked leg its keys on the ground go along with their footstep, by the full
        // 30. The lock shows in the air, where the end of the leg stays.
        if (key.footstepPhase == InAir)
            EXPECT_LT(Distance(key.endPosition, leg[i].endPosition), 1e-3);
        else
            EXPECT_NEAR(key.firstPivot.z, leg[i].firstPivot.z + 30, 0.1);
    }

    // What they didn't follow then they don't follow later.
    std::fill_n(adaptLocks, AdaptLockCount, 0);
    // Taken with the locks gone but before another update. That update has no new move to follow,
    // so the 30 that the locked keys stayed behind must not be made up for.
    const std::vector<Pose> before = Poses();
    UpdateFootstepMotion(rig_);
    const std::vector<Pose> after = Poses();
    for (size_t f = 0; f < before.size(); ++f) {
        EXPECT_LT(Distance(after[f].com, before[f].com), kClose) << "body at frame " << f;
        EXPECT_LT(Distance(after[f].ankles[0], before[f].ankles[0]), 2 * kClose) << "foot at frame " << f;
    }
}

TEST_F(FootstepUpdate, RigsThatDontFollowFootstepsAreLeftAlone) {
    const auto moveAll = [](FootprintTrack& track) {
        for (Point& p : track.positions) p.x += 100;
    };
    // Two reasons not to follow are tried in turn, first free form and then cleared active steps.
    // The footsteps move by 100 both times, and the poses have to be those from before either
    // edit.
    rig_.freeForm = 1;
    Edit(moveAll, 0, rig_.footsteps.count - 1);
    rig_.freeForm = 0;
    rig_.footsteps.activeSteps.Clear(2);
    Edit(moveAll, 0, rig_.footsteps.count - 1);
    ExpectPoses([](Vec&) {}, kClose);
}

// A foot whose footsteps are all gone goes along with the body: there is nothing else to follow.
TEST(FootWithoutFootsteps, StaysBesideTheBody) {
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Walking, 6);
    GenerateFootstepAnimation(rig);
    const LimbRecord& leg = rig.legs[0];
    // Looks at the foot at the time of a key, not at each frame, since the keys are what is
    // adapted below.
    const auto footAt = [&](int key) {
        EvaluatePosture(rig, leg.keys.track->keys[key].time);
        RunForwardKinematics(rig, true);
        return leg.hand.worldMatrix.origin;
    };
    std::vector<Point> places;
    // All places are taken before the footsteps are deleted, as there is nothing to compare with
    // later.
    for (int k = 0; k < int(leg.keys.records.size()); ++k) places.push_back(footAt(k));
    while (!rig.footsteps.sideLists[0].empty()) rig.footsteps.DeleteStep(rig.footsteps.sideLists[0][0].step);
    for (int k = 0; k < int(places.size()); ++k) {
        // Each key is checked straight after it was adapted, while those behind it are still as
        // they were.
        AdaptLegKeyToFootsteps(rig, 0, k);
        EXPECT_LT(Distance(footAt(k), places[k]), 0.02f * leg.totalLength) << k;
    }
}

}  // namespace
}  // namespace kavel
