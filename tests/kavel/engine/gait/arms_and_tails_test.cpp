// What swings in a gait without touching the ground: arms and tails.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "platform/host/core/scene_time.h"
#include "tests/fixtures/footsteps.h"
#include "tests/fixtures/gaits.h"
#include "tests/kavel/engine/gait/footstep_motion.h"

namespace kavel {
namespace {

// As far as people's do, who are filmed and measured.
TEST(FootstepGeneration, ArmsSwingAgainstTheLegs) {
    for (const Gait gait : {Walking, Running}) {
        SCOPED_TRACE(gait);
        SkeletonRecord rig(true, false);
        SetFootsteps(rig, gait, 8);
        // Puts one arm into the state of a held hand, so the swing below also shows that
        // generation doesn't carry this over: side 0 has to meet the same limits as side 1.
        rig.arms[0].current.ikBlend = rig.arms[0].current.ikSpace = 1;  // held something before
        GenerateFootstepAnimation(rig);
        // Twenty frames at either end are left out, so that setting off and stopping don't count
        // in the sum and the extremes.
        const int frame = GetTicksPerFrame(), start = 20 * frame, end = rig.motionEndFrame - start;
        float together[2] = {0, 0}, farthest[2] = {-1e9f, -1e9f}, nearest[2] = {1e9f, 1e9f}, highest = 0;
        for (int time = start; time < end; time += frame) {
            EvaluatePosture(rig, time);
            RunForwardKinematics(rig, true);
            for (int side = 0; side < 2; ++side) {
                const float ahead =
                    rig.arms[side].hand.worldMatrix.origin.x - rig.arms[side].baseWorld.origin.x;
                // Negative while the hand and the foot of the same side are on opposite sides of
                // the body: a hand 10 ahead with the foot 20 behind gives -200. Only the sum is
                // tested, so single frames may go the other way.
                together[side] += ahead * (rig.legs[side].hand.worldMatrix.origin.x - rig.comMatrix.origin.x);
                farthest[side] = std::max(farthest[side], ahead);
                nearest[side] = std::min(nearest[side], ahead);
                highest = std::max(highest, rig.legs[side].hand.worldMatrix.origin.y);
            }
        }
        if (gait == Running) {
            EXPECT_GT(highest, 0.41f * rig.legs[0].totalLength) << "runners lift their feet";
        }
        for (int side = 0; side < 2; ++side) {
            EXPECT_LT(together[side], 0) << side;
            // In leg lengths, so that the limits don't depend on the figure's size: from 25 ahead
            // to 15 behind with a leg of 100 is 0.4, which passes.
            const float swing = (farthest[side] - nearest[side]) / rig.legs[side].totalLength;
            EXPECT_TRUE(swing > 0.31f && swing < 0.58f) << swing << " side " << side;
        }
    }
}

// Each footstep is on side 0 and lasts 11 of every 15 frames, which leaves 4 in the air. Leg 1
// never has a footstep, so it must be carried all the time.
TEST(FootstepGeneration, WhoHopsSwingsTheArmsAndCarriesTheOtherFoot) {
    SkeletonRecord rig(true, false);
    const float leg = rig.legs[0].totalLength;
    for (int i = 0; i < 6; ++i)
        rig.footsteps.InsertStep(i, 0, 15 * i * kFrame, 11 * kFrame,
                                 {0.7f * leg * float(i), 0, rig.pelvisDims[CentreToHip], 1}, 0);
    RebuildFootstepMatrices(rig.footsteps);
    rig.freeForm = 0;
    GenerateFootstepAnimation(rig);
    float farthest = -INFINITY, nearest = INFINITY;
    // From the second landing to the fifth: three whole hops, without the first stand and the end.
    for (int time = 15 * kFrame; time < 60 * kFrame; time += kFrame) {
        EvaluatePosture(rig, time);
        RunForwardKinematics(rig, true);
        for (const LimbRecord& arm : rig.arms) {
            const float ahead = (arm.hand.worldMatrix.origin.x - arm.baseWorld.origin.x) / leg;
            farthest = std::max(farthest, ahead);
            nearest = std::min(nearest, ahead);
        }
        for (int corner = 1; corner <= 6; ++corner)
            EXPECT_GT(GetFootPivotPosition(rig.legs[1], corner, 0, 0, false).y, 0.1f * leg);
    }
    EXPECT_GT(farthest - nearest, 0.31f);
}

// The links of a tail follow each other. A key that lay between two frames could only be edited beside it.
TEST(FootstepGeneration, TailsHaveTheirKeysOnFrames) {
    for (const int links : {3, 5}) {
        SkeletonRecord rig(Vec{0, 0, 0}, 0, {.tailLinks = links}, false, false);
        SetFootsteps(rig, Walking, 6);
        GenerateFootstepAnimation(rig);
        const KeyTrack& track = *rig.tail.keys.track;
        // Links count from zero, so this is the last one. Asking for more than four keys on it
        // keeps the loop below from passing on a track that is nearly empty.
        EXPECT_GT(track.CountKeysInLinkTracks(LinkTrackBit(links - 1)), 4);
        for (const Key& key : track.keys) EXPECT_EQ(key.time % kFrame, 0) << key.time;
    }
}

TEST(FootstepGeneration, LongTailsDontRollUp) {
    SkeletonRecord rig(Vec{0, 0, 0}, 0, {.tailLinks = 20}, false, false);
    SetFootsteps(rig, Walking, 6);
    GenerateFootstepAnimation(rig);
    for (int time = 0; time < rig.motionEndFrame; time += kFrame) {
        EvaluatePosture(rig, time);
        // The turns of all links multiplied in order give that of the tail's tip against its root.
        // Small bends add up if they go the same way: 20 links at 0.1 each make 2 radians, over
        // the limit, while bends to and fro cancel out.
        Rotation whole;
        for (int link = 0; link < 20; ++link) whole = whole * rig.tail.current.rotations[link];
        EXPECT_LT(TurnBetween(whole, Rotation()), 1.6f) << "at frame " << time / kFrame;
    }
}

TEST(FootstepGeneration, TailsSwayAboutTheirPoseInTheFigure) {
    SkeletonRecord rig(Vec{0, 0, 0}, 0, {.tailLinks = 5}, false, false);
    // Set before generation, which has to sway about it. Sway about an unturned link would leave
    // keys some 1.5 radians away from this, far beyond the 0.4 allowed below.
    const Rotation raised = rig.tail.second.rotations[0] = EulerToQuat({0, 1.5f, 0});
    SetFootsteps(rig, Walking, 6);
    GenerateFootstepAnimation(rig);
    for (const ChainKeyRecord& key : rig.tail.keys.records)
        EXPECT_LT(TurnBetween(key.rotations[0], raised), 0.4f);
}

}  // namespace
}  // namespace kavel
