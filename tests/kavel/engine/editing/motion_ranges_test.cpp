/*
 * Checks what copies, cuts out, puts in, joins and regenerates stretches of a motion. Results are
 * mostly judged by the places of nodes in snapshots, so keys may be set differently as long as the
 * figure moves the same. Where a part is cut out, an empty figure first takes over the structure
 * of the walker and then the range. Its footsteps have to be rebuilt and their end time stored
 * before it is played or put in elsewhere.
 */
#include "kavel/engine/editing/motion_ranges.h"

#include <gtest/gtest.h>

#include <random>

#include "kavel/engine/editing/renewal/continued_motion.h"
#include "kavel/engine/editing/renewal/regenerated_motion.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"

namespace kavel {
namespace {

// Ticks in a frame. Times of keys and footsteps count in ticks, so frames are multiplied by this.
constexpr int kFrame = 160;

std::unique_ptr<SkeletonRecord> Walker(int footsteps) {
    auto figure = KeylessFigure();
    figure->footsteps.allFreeForm = 0;
    SetFootsteps(*figure, Walking, footsteps);
    GenerateFootstepAnimation(*figure);
    return figure;
}

// The largest distance between nodes of two postures, the second seen from an offset.
float Distance(const std::vector<Matrix3>& a, const std::vector<Matrix3>& b, const Point3& offset = {}) {
    float most = 0;
    for (std::size_t i = 0; i < a.size(); ++i)
        most = std::max(most, Length(a[i].Translation() + offset - b[i].Translation()));
    return most;
}

TEST(MotionRanges, ACopyMovesAsTheOriginal) {
    const auto walker = Walker(6), copy = KeylessFigure();
    CopyFigureWithMotion(*copy, *walker);
    for (int time = 0; time < walker->motionEndFrame; time += 7 * kFrame)
        EXPECT_LT(Distance(SnapshotAt(*walker, time), SnapshotAt(*copy, time)), 0.01f) << time;
}

TEST(MotionRanges, ATailThatTheOriginalLacksKeepsItsKeys) {
    const auto tailless = KeylessFigure(), copy = KeylessFigure();
    tailless->tailExists = 0;
    copy->tailExists = 1;
    // The key is put in beforehand, and copying from a figure without a tail must not take it
    // away.
    copy->tail.keys.InsertKey(ChainKeyRecord(), 0, 5 * kFrame);
    CopySkeletonRecord(*copy, *tailless);
    EXPECT_EQ(copy->tail.keys.records.size(), 1u);
}

TEST(MotionRanges, ACutOutWalkEndsWithTheFootstepThatLastsLongest) {
    const auto walker = Walker(6), part = KeylessFigure();
    CopyStructureAndPosture(*part, *walker, true);
    FootprintTrack& track = walker->footsteps;
    StepList& last = track.sideLists[track.sides[track.count - 1]];
    // With two frames left, the last footstep ends before that of the other foot, which is still
    // on the ground. The end of the walk is then no longer the end of the last footstep.
    last.back().duration = 2 * kFrame;
    ASSERT_LT(last.back().End(), track.GetEndTime());
    ExtractMotionRange(*walker, *part, 0, track.count - 1);
    // Keys are counted up to the end of the whole track. With the last of them at index 9 the part
    // needs 10, and a cut at the end of the last footstep could miss some.
    const int lastKey = walker->verticalKeys.track->FindKeyAtOrBeforeTime(track.GetEndTime());
    EXPECT_EQ(part->verticalKeys.records.size(), lastKey + 1u);
}

TEST(MotionRanges, ACutOutWalkGoesOnAsBefore) {
    const auto walker = Walker(10), part = KeylessFigure();
    CopyStructureAndPosture(*part, *walker, true);
    // The start of footstep 4 becomes time 0 of the part, so a time in the part is compared with
    // start + time in the walker.
    const int start = walker->footsteps.EntryOf(4).start;
    ExtractMotionRange(*walker, *part, 4, 11);
    part->footsteps.Rebuild();
    part->footsteps.StoreEndTime(*part);
    for (int time = 20 * kFrame; time < 60 * kFrame; time += 5 * kFrame)
        EXPECT_LT(Distance(SnapshotAt(*walker, start + time), SnapshotAt(*part, time)), 0.5f)
            << time / kFrame;

    // Put back where it was, it changes nothing.
    const auto restored = Walker(10);
    ASSERT_TRUE(InsertMotionAtFootstep(*part, *restored, 4));
    // Footsteps 0 to 3 stay in front, and the eight from 4 to 11 are put in behind them.
    EXPECT_EQ(restored->footsteps.count, 12);
    for (int time = 0; time < walker->motionEndFrame - 30 * kFrame; time += 5 * kFrame)
        EXPECT_LT(Distance(SnapshotAt(*walker, time), SnapshotAt(*restored, time)), 0.5f) << time / kFrame;
}

// An arm swings right round before the cut, and again behind it.
TEST(MotionRanges, WholeTurnsStayInMotionsThatAreCutOutAndPutIn) {
    // How far the angle goes from the first key to the last. Whole turns count here, although they
    // don't show in a pose.
    const auto turnOf = [](SkeletonRecord& figure) {
        const SharedList<LimbKeyRecord>& keys = figure.arms[0].keys.records;
        return keys.back().upperEuler[2] - keys.front().upperEuler[2];
    };
    const auto walker = Walker(10), part = KeylessFigure();
    SetRotationMode(*walker, 0);
    const float swing = turnOf(*walker);
    SharedList<LimbKeyRecord>& keys = walker->arms[0].keys.records;
    // Keys 0 and 1 stay, those from 2 to 6 get one turn and those from 7 on get two. The arm thus
    // goes round once between keys 1 and 2 and again between 6 and 7, and the total grows by
    // 12.57.
    for (std::size_t k = 0; k < keys.size(); ++k)
        keys.Edit(k).upperEuler[2] += (k >= 2 ? kTwoPi : 0) + (k >= 7 ? kTwoPi : 0);
    CopyStructureAndPosture(*part, *walker, true);
    ExtractMotionRange(*walker, *part, 4, 11);
    part->footsteps.Rebuild();
    part->footsteps.StoreEndTime(*part);
    // The part goes back into the walker that it came from. Turns in front of the cut and those
    // within it have to add up again, neither lost nor counted twice.
    ASSERT_TRUE(InsertMotionAtFootstep(*part, *walker, 4));
    EXPECT_NEAR(turnOf(*walker), swing + 2 * kTwoPi, 0.01f);
}

// A raised arm doesn't fall in a moment where other footsteps follow, nor fly up to a pose on them.
TEST(MotionRanges, ArmsGoOverFromPosesBesideTheSeam) {
    const auto walker = Walker(10), part = KeylessFigure();
    CopyStructureAndPosture(*part, *walker, true);
    ExtractMotionRange(*walker, *part, 4, 7);
    part->footsteps.Rebuild();
    part->footsteps.StoreEndTime(*part);
    const int seam = walker->footsteps.EntryOf(6).start;
    const auto raise = [](LimbKeyList& arm, int time) {
        // A key that is already there is removed first, so that the raised pose is the one found
        // at this time.
        if (arm.track->HasKeyAtTime(time)) arm.DeleteKey(arm.track->FindKeyAtOrBeforeTime(time));
        LimbKeyRecord pose = arm.records[0];
        pose.upperRotation = QuatRotateByEuler(pose.upperRotation, {0, 0, 2});
        arm.InsertKeyAtTime(pose, time);
        // Marks the key as the animator's, so it has to survive where generated keys may be
        // replaced.
        arm.track->keys.Set(arm.track->FindKeyAtOrBeforeTime(time), &Key::posedBy, PosedBy::Animator);
        return pose.upperRotation;
    };
    const Rotation before = raise(walker->arms[0].keys, seam - 2 * kFrame);
    const Rotation behind = raise(part->arms[1].keys, 0);
    // The other arm gets a pose that isn't raised just in front of the seam. It then has two
    // frames to reach the raised one, which the part brings at its time 0.
    walker->arms[1].keys.InsertKeyAtTime(walker->arms[1].keys.records[1], seam - 2 * kFrame);
    ASSERT_TRUE(InsertMotionAtFootstep(*part, *walker, 6));
    ExpectSoundGait(*walker, LegReach::AsFarAsItGoes);
    SnapshotAt(*walker, seam - 2 * kFrame);
    // A dot product of 1 or -1 means the same rotation, since a quaternion and its negative turn
    // alike. Hence the absolute value.
    EXPECT_NEAR(std::abs(Dot(walker->arms[0].current.upperRotation, before)), 1, 0.001f);
    SnapshotAt(*walker, seam);
    EXPECT_NEAR(std::abs(Dot(walker->arms[1].current.upperRotation, behind)), 1, 0.001f);
}

TEST(MotionRanges, JoinedMotionsGoOnWhereTheFirstEnds) {
    // A fixed seed gives the same poses in each run.
    std::mt19937 random(3);
    const auto first = KeylessFigure(), second = KeylessFigure(), joined = KeylessFigure();
    for (const int time : {0, 10 * kFrame, 20 * kFrame}) {
        for (SkeletonRecord* figure : {&*first, &*second}) {
            PoseAtRandom(*figure, random);
            // The bodies are put at different places, so joining them has to shift the second
            // motion. Forward kinematics then carries the new place to the limbs before the keys
            // are set.
            figure->comMatrix.origin.x += figure == &*first ? 40 : -70;
            figure->comMatrix.origin.z += 30;
            RunForwardKinematics(*figure, false);
            KeyAllParts(*figure, time);
        }
    }
    AppendMotion(*first, *second, *joined);
    SnapshotAt(*first, first->motionEndFrame);
    const Matrix end = first->comMatrix;
    SnapshotAt(*second, 0);
    // The second motion has to start where the first ends. The matrices of the body have y upwards
    // and the snapshots z, so a difference of 5 along z becomes -5 along y. The height gets no
    // offset.
    const Point3 offset(end.origin.x - second->comMatrix.origin.x,
                        -(end.origin.z - second->comMatrix.origin.z), 0);
    for (const int time : {0, 10, 20}) {
        EXPECT_LT(Distance(SnapshotAt(*first, time * kFrame), SnapshotAt(*joined, time * kFrame)), 0.1f);
        // The first motion ends at frame 20 and the second begins one frame later, so its frame 10
        // is found at 31.
        EXPECT_LT(
            Distance(SnapshotAt(*second, time * kFrame), SnapshotAt(*joined, (21 + time) * kFrame), offset),
            0.1f);
    }
}

// Regenerating footsteps that stayed as they were changes nothing, and the animator's keys outside the range
// stay in any case.
TEST(MotionRanges, RegeneratedFootstepsMergeWithKeysMadeByHand) {
    const auto walker = Walker(10), regenerated = KeylessFigure(), merged = KeylessFigure();
    for (SkeletonRecord* figure : {&*regenerated, &*merged}) CopyStructureAndPosture(*figure, *walker, true);
    const int start = walker->footsteps.EntryOf(5).start, end = walker->footsteps.EntryOf(7).End();
    // Stands for work by hand on the first keys of a leg, which generated footsteps would not
    // bring back.
    for (int k = 0; k < 4; ++k) walker->legs[0].keys.records.Edit(k).joint[ElbowOrKnee] -= 0.2f;
    merged->changeRange = {start, end, 1};
    MergeRegeneratedMotion(*walker, *regenerated, *merged, TakenKeys::All);
    merged->motionEndFrame = walker->motionEndFrame;
    for (int time = 0; time < walker->motionEndFrame; time += 5 * kFrame)
        EXPECT_LT(Distance(SnapshotAt(*walker, time), SnapshotAt(*merged, time)), 0.5f) << time / kFrame;
}

// A foot that has less time for its step still goes through all the poses that it had on its way.
TEST(MotionRanges, ShorterSwingsKeepTheirPosesInOrder) {
    constexpr int kGap = 30 * kFrame;
    const auto walker = Walker(10), late = KeylessFigure(), regenerated = KeylessFigure(),
               merged = KeylessFigure();
    late->footsteps.allFreeForm = 0;
    // The footsteps behind number 4 start 30 frames later while the animation is made, so the
    // swing towards them has more time. Then the former footsteps are put back and the keys stay,
    // which leaves poses for a long swing above a short one.
    late->footsteps.CopyFrom(walker->footsteps);
    for (StepList& steps : late->footsteps.sideLists)
        for (StepEntry& step : steps)
            if (step.step > 4) step.start += kGap;
    GenerateFootstepAnimation(*late);
    for (SkeletonRecord* figure : {&*regenerated, &*merged}) CopyStructureAndPosture(*figure, *walker, true);
    late->footsteps.CopyFrom(walker->footsteps);
    merged->changeRange = {0, walker->motionEndFrame, 1};
    MergeRegeneratedMotion(*late, *regenerated, *merged, TakenKeys::All);
    for (const LimbRecord& leg : merged->legs)
        for (std::size_t k = 1; k < leg.keys.records.size(); ++k) {
            const LimbKeyRecord &before = leg.keys.records[k - 1], &key = leg.keys.records[k];
            // Both keys have to be in the air, since a foot on the ground may well have two keys
            // at the same place.
            if (before.footstepPhase != InAir || key.footstepPhase != InAir) continue;
            // Two keys in a row with the foot at one place would mean that poses were dropped or
            // pressed together.
            EXPECT_GT(Length(Vec(key.endPosition) - before.endPosition), 0.1f)
                << "at frame " << leg.keys.track->keys[k].time / kFrame;
        }
}

TEST(MotionRanges, MotionRebuiltFromATimeOnKeepsWhatIsBefore) {
    const auto walker = Walker(10), rebuilt = Walker(10);
    const int from = walker->footsteps.EntryOf(6).start;
    LimbKeyList& arm = rebuilt->arms[0].keys;
    // Bends the arm differently in the keys before `from`. This mark shows which part of the
    // motion was kept and which was made anew.
    for (int k = 0; arm.track->keys[k].time < from; ++k) arm.records.Edit(k).joint[ElbowOrKnee] -= 0.5f;
    RebuildMotionFromFootsteps(*rebuilt, from);
    for (int time = 0; time < walker->motionEndFrame; time += 5 * kFrame) {
        const float distance = Distance(SnapshotAt(*walker, time), SnapshotAt(*rebuilt, time));
        // Well before that time the changed arm must still be seen, so here the distance has to be
        // large. Behind it the motion has to equal the untouched walk, and the frames between are
        // left to the transition.
        if (time < from - 20 * kFrame) {
            EXPECT_GT(distance, 10) << time / kFrame;
        }
        if (time > from + 30 * kFrame) {  // the arms come over during a swing
            EXPECT_LT(distance, 0.5f) << time / kFrame;
        }
    }
}

}  // namespace
}  // namespace kavel
