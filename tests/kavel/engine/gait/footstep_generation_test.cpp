// Footsteps alone give a motion that obeys the ground, gravity and the figure's joints.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/legs/leg_footstep_fitting.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "platform/host/core/scene_time.h"
#include "tests/fixtures/footsteps.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"
#include "tests/kavel/engine/gait/footstep_motion.h"

namespace kavel {
namespace {

// The hips rise evenly, and the leg that carries them straightens as they do. On the last stair the figure
// stands as upright as on the first.
TEST(FootstepGeneration, StairsAreClimbedSmoothly) {
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Walking, 10);
    const float leg = rig.legs[0].totalLength, rise = 0.2f * leg;
    LayOnStairs(rig, rise, 0.5f);
    GenerateFootstepAnimation(rig);
    const int frame = GetTicksPerFrame(), cycle = 15;
    float before = 0;
    for (int f = 4 * cycle; f < 9 * cycle; ++f) {
        EvaluatePosture(rig, f * frame);
        const float height = rig.comMatrix.origin.y;
        if (f > 4 * cycle) {
            EXPECT_LT(height - before, 2 * rise / cycle) << "at frame " << f;
        }
        before = height;
    }
    const auto heightOver = [&](float ground, int time) {
        EvaluatePosture(rig, time);
        return rig.comMatrix.origin.y - ground;
    };
    const float last = rig.footsteps.positions.back().y;
    EXPECT_NEAR(heightOver(last, rig.motionEndFrame), heightOver(0, 0), 0.02f * leg);
}

// From a straight leg behind he would sink again until that leaves the ground.
TEST(FootstepGeneration, NobodySinksOnTheWayUp) {
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Walking, 8);
    const float leg = rig.legs[0].totalLength;
    LayOnStairs(rig, 0.17f * leg);
    GenerateFootstepAnimation(rig);
    UpdateFootstepMotion(rig);
    float before = 0;
    for (int time = rig.footsteps.EntryOf(3).start; time < rig.footsteps.EntryOf(7).start; time += kFrame) {
        EvaluatePosture(rig, time);
        EXPECT_GT(rig.comMatrix.origin.y, before - 0.002f * leg) << "at frame " << time / kFrame;
        before = rig.comMatrix.origin.y;
    }
}

// Who climbs stairs or goes down swings each foot over that of the other one: no point of it gets into a
// stair, which ends half-way between two feet. It doesn't fall there within a frame, either.
TEST(FootstepGeneration, FeetSwingOverTheEdgesOfStairs) {
    struct Stairs {
        float rise, deep;  // in leg lengths
        int rate, legLinks;
    };
    for (const auto& [rise, deep, rate, legLinks] :
         {Stairs{0.17f, 0.37f, 30, 3}, Stairs{-0.17f, 0.37f, 30, 3}, Stairs{-0.25f, 0.37f, 15, 3},
          Stairs{-0.25f, 0.37f, 120, 3}, Stairs{-0.3f, 0.37f, 30, 3}, Stairs{-0.3f, 0.75f, 30, 4}}) {
        SCOPED_TRACE(testing::Message()
                     << rise << " at " << rate << " frames a second, " << legLinks << " leg links");
        SkeletonRecord rig(Vec(), 0, Structure({{Walking}, Path::Straight, legLinks}), false, false);
        SetFootsteps(rig, Walking, 8);
        std::vector<Point>& steps = rig.footsteps.positions;
        const float length = rig.legs[0].totalLength, depth = deep * length;
        for (int i = 2; i < rig.footsteps.count; ++i) {
            steps[i].x = float(i - 1) * depth;
            steps[i].y = float(i - 1) * rise * length;
        }
        SetFootstepMatrices(rig.footsteps);
        SetFrameRate(rate);
        GenerateFootstepAnimation(rig);
        const float edge = (rig.legs[0].hand.size[FrontLength] - depth) / 2;  // of the first stair
        const float near = 0.03f * length;
        const auto heightAt = [&](float x) {
            return std::clamp(std::floor((x - edge) / depth), 0.0f, 8.0f) * rise * length;
        };
        const int frame = GetTicksPerFrame();
        const float fastest = 0.75f * std::max(float(frame) / kGaitFrame, 0.5f);
        float knees[2] = {};
        for (int time = 0; time <= rig.footsteps.GetEndTime(); time += frame) {
            EvaluatePosture(rig, time);
            RunForwardKinematics(rig, true);
            for (LimbRecord& leg : rig.legs) {
                for (int corner = 1; corner <= 6; ++corner) {
                    const Point point = GetFootPivotPosition(leg, corner, 0, 0, false);
                    EXPECT_GT(point.y, std::min(heightAt(point.x - near), heightAt(point.x + near)) - near)
                        << "at frame " << time / frame;
                }
                float& knee = knees[&leg - rig.legs];
                if (time > 0) {
                    EXPECT_NEAR(leg.current.joint[ElbowOrKnee], knee, fastest) << "at frame " << time / frame;
                }
                knee = leg.current.joint[ElbowOrKnee];
            }
        }
        SetFrameRate(30);
    }
}

// Nobody raises the foot high to set it down behind the edge.
TEST(FootstepGeneration, WhoStepsDownFarLiftsTheFootLittle) {
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Walking, 5);
    const float leg = rig.legs[0].totalLength;
    for (int i = 2; i < rig.footsteps.count; ++i) {
        rig.footsteps.positions[i].x = 0.43f * leg;
        rig.footsteps.positions[i].y = -0.4f * leg;
    }
    SetFootstepMatrices(rig.footsteps);
    GenerateFootstepAnimation(rig);
    for (LimbRecord& foot : rig.legs) {
        EvaluatePosture(rig, 0);
        RunForwardKinematics(rig, true);
        const float standing = foot.hand.worldMatrix.origin.y;
        for (int time = 0; time <= rig.footsteps.GetEndTime(); time += kFrame) {
            EvaluatePosture(rig, time);
            RunForwardKinematics(rig, true);
            EXPECT_LT(foot.hand.worldMatrix.origin.y, standing + 0.1f * leg) << "at frame " << time / kFrame;
        }
    }
}

// The other foot, which is yet to come down on a lower stair, doesn't draw the body down to that.
TEST(FootstepGeneration, AWalkDownStairsStartsUpright) {
    float heights[2];
    for (const bool isStairs : {false, true}) {
        SkeletonRecord rig(true, false);
        SetFootsteps(rig, Walking, 8);
        rig.footsteps.DeleteStep(0);
        const float leg = rig.legs[0].totalLength, drop = isStairs ? 0.2f * leg : 0;
        for (int i = 0; i < rig.footsteps.count; ++i) rig.footsteps.positions[i].y = -drop * i;
        SetFootstepMatrices(rig.footsteps);
        GenerateFootstepAnimation(rig);
        EvaluatePosture(rig, rig.footsteps.GetStartTime());
        heights[isStairs] = rig.comMatrix.origin.y / leg;
    }
    EXPECT_NEAR(heights[true], heights[false], 0.02f);
}

// He jumps onto a box with one foot, and off it with the same one. The other foot, which comes from the floor
// and goes back there, doesn't draw the body down to that.
TEST(FootstepGeneration, WhoRunsOverABoxStaysUprightOnIt) {
    constexpr int kOnBox = 4;
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Running, 8);
    const float leg = rig.legs[0].totalLength;
    FootprintTrack& track = rig.footsteps;
    track.positions[kOnBox].y = 0.75f * leg;
    SetFootstepMatrices(track);
    GenerateFootstepAnimation(rig);
    const StepEntry& step = track.EntryOf(kOnBox);
    for (int time = step.start; time <= step.End(); time += GetTicksPerFrame()) {
        EvaluatePosture(rig, time);
        EXPECT_GT(rig.comMatrix.origin.y - track.positions[kOnBox].y, 0.8f * leg) << "at tick " << time;
    }
}

void ExpectBentKnees(SkeletonRecord& rig) {
    for (int time = 0; time <= rig.motionEndFrame; time += GetTicksPerFrame()) {
        EvaluatePosture(rig, time);
        for (const LimbRecord& leg : rig.legs)
            EXPECT_LT(leg.current.joint[ElbowOrKnee], 3) << "at tick " << time;
    }
}

// A heel that has left the ground doesn't come down again before its foot is lifted.
void ExpectFeetThatRollOn(SkeletonRecord& rig) {
    constexpr int kFrame = 160;
    float highest[2] = {0, 0};  // of the ankles since they came down
    for (int time = 0; time <= rig.footsteps.GetEndTime(); time += kFrame) {
        EvaluatePosture(rig, time);
        RunForwardKinematics(rig, true);
        for (int side = 0; side < 2; ++side) {
            const int phase = rig.footsteps.GetPhaseAt(side, time);
            const float height = rig.legs[side].hand.worldMatrix.origin.y;
            highest[side] = phase == TouchDown ? height : std::max(highest[side], height);
            if (phase < InAir) {
                EXPECT_GT(height, highest[side] - 0.02f * rig.legs[side].totalLength)
                    << "at frame " << time / kFrame;
            }
        }
    }
}

// The first steps of the walk are long and quick: the body must not rise above what the foremost leg reaches.
TEST(FootstepGeneration, KneesStayBentWhenARunEndsInAWalk) {
    constexpr Vec kOrigin = {0, 0, 0};
    SkeletonRecord rig(kOrigin, 0, Structure({{Running}, Path::Straight}), false, false);
    SetFootsteps(rig, Running, 4);
    AddFootsteps(rig, Walking, 4);
    GenerateFootstepAnimation(rig);
    ExpectBentKnees(rig);
    ExpectFeetThatRollOn(rig);
}

TEST(FootstepGeneration, KneesStayBentOnStairs) {
    constexpr Vec kOrigin = {0, 0, 0};
    for (const float rise : {40, -40}) {
        SkeletonRecord rig(kOrigin, 0, Structure({{Walking}, Path::Straight}), false, false);
        SetFootsteps(rig, Walking, 8);
        LayOnStairs(rig, rise, 0.7f);
        GenerateFootstepAnimation(rig);
        ExpectBentKnees(rig);
    }
}

// Scenes in metres have figures that are two units tall.
TEST(FootstepGeneration, FiguresOfAllSizesMoveAlike) {
    constexpr Vec kOrigin = {0, 0, 0};
    constexpr int kFrames = 60;
    for (const float drop : {0.0f, 0.4f, 0.8f}) {  // of a footstep below the one before, in leg lengths
        std::vector<float> places[2];
        for (const bool small : {false, true}) {
            StructureParams structure = Structure({{Running}, Path::Straight});
            if (small) structure.height = 1.8f;
            SkeletonRecord rig(kOrigin, 0, structure, false, false);
            const float leg = rig.legs[0].totalLength;
            SetFootsteps(rig, Running, 6);
            for (int i = 0; i < rig.footsteps.count; ++i) rig.footsteps.positions[i].y = -drop * leg * i;
            SetFootstepMatrices(rig.footsteps);
            GenerateFootstepAnimation(rig);
            for (int f = 0; f < kFrames; ++f) {
                EvaluatePosture(rig, f * GetTicksPerFrame());
                places[small].push_back(rig.comMatrix.origin.y / leg);
            }
        }
        for (int f = 0; f < kFrames; ++f)
            EXPECT_NEAR(places[1][f], places[0][f], 0.01) << "at frame " << f << ", drop " << drop;
    }
}

// They may be tilted before their motion is made or after.
TEST(FootstepGeneration, FeetLieOnTiltedFootsteps) {
    constexpr int kTilted = 4;
    constexpr float kTilt = 0.35f;
    for (const bool tiltedFirst : {true, false}) {
        SkeletonRecord rig(true, false);
        SetFootsteps(rig, Walking, 6);
        FootprintTrack& track = rig.footsteps;
        if (!tiltedFirst) GenerateFootstepAnimation(rig);
        const Point3 place = track.matrices[kTilted].Translation();
        track.matrices[kTilted] = RotateYMatrix(kTilt);
        track.matrices[kTilted].SetTranslation(place);
        tiltedFirst ? GenerateFootstepAnimation(rig) : UpdateFootstepMotion(rig, kTilted, kTilted);

        const StepEntry& step = track.EntryOf(kTilted);
        const Matrix& foot =
            rig.legs[track.sides[kTilted]].hand.worldMatrix;  // its second axis runs to the toes
        for (int f = 4; f <= 11; ++f) {
            EvaluatePosture(rig, step.start + f * kFrame);
            RunForwardKinematics(rig, true);
            EXPECT_NEAR(std::asin(foot.y.y), -kTilt, 0.03)
                << "tilted first: " << tiltedFirst << ", frame " << f;
        }
    }
}

// One frame on one foot still carries the body: without it the body would already be at the next footstep.
TEST(FootstepGeneration, FeetMayLeaveTheGroundAFrameApart) {
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Jumping, 5);
    rig.footsteps.sideLists[0][1].duration += kFrame;
    GenerateFootstepAnimation(rig);
    ExpectSoundGait(rig, LegReach::AsFarAsItGoes);
}

// He bends his knees before, and is on his way up by then.
TEST(FootstepGeneration, WhoJumpsPushesOffAlsoWithFeetAFrameApart) {
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Jumping, 5);
    StepEntry& stand = rig.footsteps.sideLists[0][1];
    stand.start += kFrame;
    GenerateFootstepAnimation(rig);
    const auto heightAt = [&rig](int time) {
        EvaluatePosture(rig, time);
        return rig.comMatrix.origin.y;
    };
    EXPECT_LT(heightAt(stand.End() - kFrame), heightAt(stand.End()));
}

// A foot has the whole swing to rise, however short the step.
TEST(FootstepGeneration, KneesBendGentlyInSmallSteps) {
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Walking, 8);
    for (Point& footstep : rig.footsteps.positions) footstep.x *= 0.2f;
    SetFootstepMatrices(rig.footsteps);
    GenerateFootstepAnimation(rig);
    float before = 0;
    for (int time = 0; time <= rig.footsteps.GetEndTime(); time += kFrame) {
        EvaluatePosture(rig, time);
        const float knee = rig.legs[0].current.joint[ElbowOrKnee];
        if (time > 0) {
            EXPECT_NEAR(knee, before, 0.17f) << "at frame " << time / kFrame;
        }
        before = knee;
    }
}

// On a catwalk all footsteps lie on one line.
TEST(FootstepGeneration, FeetPassBesideEachOther) {
    for (const Gait gait : {Walking, Running})
        for (const float crossed : {0.0f, 0.5f, 1.0f}) {
            SkeletonRecord rig(true, false);
            SetFootsteps(rig, gait, 8);
            const float width = rig.legs[0].hand.size[FrontWidth],
                        length = rig.legs[0].hand.size[FrontLength];
            for (int i = 0; i < rig.footsteps.count; ++i)
                rig.footsteps.positions[i].z = crossed * width * (rig.footsteps.sides[i] == 0 ? -0.5f : 0.5f);
            SetFootstepMatrices(rig.footsteps);
            GenerateFootstepAnimation(rig);
            int passed = 0;
            for (int time = rig.footsteps.EntryOf(2).start; time < rig.footsteps.EntryOf(6).start;
                 time += kFrame) {
                EvaluatePosture(rig, time);
                RunForwardKinematics(rig, true);
                const Vec apart = rig.legs[0].hand.worldMatrix.origin - rig.legs[1].hand.worldMatrix.origin;
                if (std::abs(apart.x) > length / 2) continue;
                EXPECT_GT(apart.z, width) << gait << " crossed by " << crossed << " at " << time / kFrame;
                ++passed;
            }
            EXPECT_GE(passed, 4);
        }
}

// Who turns in the air lands on the feet, and neither beside them nor on the way between the footsteps.
TEST(FootstepGeneration, TheBodyStaysOverFeetThatStand) {
    constexpr float kRight = 1.5707964f;
    for (const int framesApart : {0, 1, 3}) {
        SkeletonRecord rig(true, false);
        SetFootsteps(rig, Jumping, 6);
        FootprintTrack& track = rig.footsteps;
        const float stride = track.positions[2].x, leg = rig.legs[0].totalLength;
        Vec place = {0, 0, 0};
        for (int i = 0; i < track.count; ++i) {
            const float heading = kRight * float(i / 2), aside = track.positions[i].z;
            if (i > 0 && i % 2 == 0)
                place += Vec{std::cos(heading - kRight / 2), 0, -std::sin(heading - kRight / 2)} * stride;
            track.positions[i] = place + Vec{std::sin(heading), 0, std::cos(heading)} * aside;
            track.headings[i] = heading;
        }
        SetFootstepMatrices(track);
        track.sideLists[0][1].duration += framesApart * kFrame;
        GenerateFootstepAnimation(rig);
        for (int time = 0; time <= rig.motionEndFrame; time += kFrame) {
            EvaluatePosture(rig, time);
            for (int side = 0; side < 2; ++side) {
                if (track.GetPhaseAt(side, time) == InAir) continue;
                const Vec away = rig.comMatrix.origin - track.positions[track.GetFootstepIndexAt(side, time)];
                EXPECT_LT(std::hypot(away.x, away.z), 0.6f * leg)
                    << framesApart << " frames apart, side " << side << " at frame " << time / kFrame;
            }
        }
    }
}

// One that the legs hardly reach keeps the body back there, and little before that.
TEST(FootstepGeneration, ALongStepBeforeARunLeavesTheStartAsItWas) {
    constexpr Vec kOrigin = {0, 0, 0};
    std::vector<float> places[2];  // of the body while the first foot hasn't come down
    float leg = 0;
    for (const bool isLong : {false, true}) {
        SkeletonRecord rig(kOrigin, 0, Structure({{Walking}, Path::Straight}), false, false);
        SetFootsteps(rig, Walking, 4);
        AddFootsteps(rig, Running, 4);
        leg = rig.legs[0].totalLength;
        if (isLong) rig.footsteps.positions[4].x += 0.75f * leg;
        SetFootstepMatrices(rig.footsteps);
        GenerateFootstepAnimation(rig);
        for (int time = 0; time <= rig.footsteps.EntryOf(2).start; time += kFrame) {
            EvaluatePosture(rig, time);
            places[isLong].push_back(rig.comMatrix.origin.x);
        }
    }
    for (size_t i = 0; i < places[0].size(); ++i)
        EXPECT_NEAR(places[1][i], places[0][i], 0.1f * leg) << "at frame " << i;
}

TEST(FootstepGeneration, WhoTurnsInAJumpFacesWhereTheFeetPoint) {
    struct Jump {
        float turn;
        int framesApart;  // of the feet
    };
    for (const auto& [turn, framesApart] : {Jump{kHalfPi, 0}, {-kHalfPi, 0}, {kPi, 0}, {kPi, 5}}) {
        SCOPED_TRACE(testing::Message() << turn << ", " << framesApart << " frames apart");
        SkeletonRecord rig(true, false);
        SetFootsteps(rig, Jumping, 6);
        FootprintTrack& track = rig.footsteps;
        const Vec middle = (track.positions[2] + track.positions[3]) * 0.5f;
        for (const int footstep : {2, 3}) {  // there, and back again
            track.headings[footstep] = turn;
            const Vec aside = track.positions[footstep] - middle;
            track.positions[footstep].x = middle.x + aside.z * std::sin(turn);
            track.positions[footstep].z = middle.z + aside.z * std::cos(turn);
        }
        SetFootstepMatrices(track);
        for (StepEntry& step : track.sideLists[1]) step.start += framesApart * kFrame;
        GenerateFootstepAnimation(rig);
        for (int time = 0; time <= rig.motionEndFrame; time += GetTicksPerFrame()) {
            EvaluatePosture(rig, time);
            RunForwardKinematics(rig, true);
            for (const LimbRecord& leg : rig.legs) {
                const Vec toes = leg.hand.worldMatrix.y;
                const Vec ahead = Unit(Vec{toes.x, 0, toes.z});
                EXPECT_GT(Dot(ahead, rig.comMatrix.x), std::cos(0.7)) << time / GetTicksPerFrame();
            }
        }
    }
}

// However long: before it starts, in the middle of a stride, between two jumps and at the end.
TEST(FootstepGeneration, TheBodyStandsUprightWhileBothFeetStand) {
    constexpr int kLonger = 60;
    for (const Gait gait : {Walking, Jumping})
        for (const int first : {0, 2, 4}) {  // the first of the two footsteps that last longer
            SCOPED_TRACE(testing::Message() << "gait " << gait << ", from footstep " << first);
            SkeletonRecord rig(true, false);
            SetFootsteps(rig, gait, 6);
            FootprintTrack& track = rig.footsteps;
            const int begin = std::max(track.EntryOf(first).start, track.EntryOf(first + 1).start);
            for (int i = first; i < track.count; ++i)
                (i < first + 2 ? track.EntryOf(i).duration : track.EntryOf(i).start) += kLonger * kFrame;
            GenerateFootstepAnimation(rig);
            ExpectSoundGait(rig, LegReach::AsFarAsItGoes);
            for (int frame = 20; frame <= kLonger - 20; ++frame) {
                EvaluatePosture(rig, begin + frame * kFrame);
                RunForwardKinematics(rig, true);
                EXPECT_GT(rig.comMatrix.origin.y, 0.95f * rig.legs[0].totalLength) << frame;
                for (const LimbRecord& arm : rig.arms)
                    EXPECT_LT(
                        std::abs(Dot(arm.hand.worldMatrix.origin - rig.comMatrix.origin, rig.comMatrix.x)),
                        0.14f * rig.legs[0].totalLength)
                        << "arms hang down, frame " << frame;
            }
        }
}

// As far as the distance of the feet lets him.
TEST(FootstepGeneration, WhoStopsInMidStrideStandsUp) {
    constexpr int kStand = 60, kUntilUpright = 15;
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Running, 7);
    FootprintTrack& track = rig.footsteps;
    for (Point& position : track.positions) position.x *= 0.9f;
    SetFootstepMatrices(track);
    const int last = track.count - 1, stops = track.EntryOf(last).start;
    for (int i : {last - 1, last})
        track.EntryOf(i).duration = stops + kStand * kFrame - track.EntryOf(i).start;
    GenerateFootstepAnimation(rig);
    ExpectSoundGait(rig, LegReach::AsFarAsItGoes);
    const double aside = Distance(track.positions[last - 1], track.positions[last]) / 2;
    const double leg = rig.legs[0].totalLength;
    for (int frame = kUntilUpright; frame <= kStand; ++frame) {
        EvaluatePosture(rig, stops + frame * kFrame);
        EXPECT_GT(rig.comMatrix.origin.y, std::sqrt(leg * leg - aside * aside)) << frame;
    }
}

// With long strides, too, and however soon he goes on: he went down for the foot that landed, as in a lunge.
TEST(FootstepGeneration, WhoRestsInAWalkStaysUpright) {
    constexpr float kStride = 0.8f, kHigher = 0.05f;  // in leg lengths; than a straight leg without its foot
    constexpr int kRests = 4;
    for (const int longer : {6, 15, 40}) {
        SkeletonRecord rig(true, false);
        SetFootsteps(rig, Walking, 8);
        FootprintTrack& track = rig.footsteps;
        const float leg = rig.legs[0].totalLength;
        const float stride = track.positions[kRests].x - track.positions[kRests - 1].x;
        for (Point& position : track.positions) position.x *= kStride * leg / stride;
        SetFootstepMatrices(track);
        for (int i = kRests - 1; i < track.count; ++i)
            (i <= kRests ? track.EntryOf(i).duration : track.EntryOf(i).start) += longer * kFrame;
        GenerateFootstepAnimation(rig);
        const double lowest = leg * (std::sqrt(1 - kStride * kStride / 4) + kHigher);
        for (int time = track.EntryOf(kRests - 1).start; time <= track.EntryOf(kRests).End();
             time += kFrame) {
            EvaluatePosture(rig, time);
            EXPECT_GT(rig.comMatrix.origin.y, lowest) << longer << " frames longer, at " << time / kFrame;
        }
    }
}

// It has to be far ahead a frame later. The body is between both then, as high as they let it.
TEST(FootstepGeneration, WhoseFootIsLateSinksNoDeeperThanInALunge) {
    constexpr float kStride = 0.8f, kLowest = 0.7f;  // in leg lengths
    constexpr int kLate = 2;
    SkeletonRecord rig(true, false);
    SetFootsteps(rig, Walking, 8);
    FootprintTrack& track = rig.footsteps;
    const float leg = rig.legs[0].totalLength, stride = track.positions[3].x - track.positions[2].x;
    for (Point& position : track.positions) position.x *= kStride * leg / stride;
    SetFootstepMatrices(track);
    track.EntryOf(kLate).duration = track.EntryOf(kLate + 2).start - kFrame - track.EntryOf(kLate).start;
    GenerateFootstepAnimation(rig);
    for (int time = 0; time <= track.GetEndTime(); time += kFrame) {
        EvaluatePosture(rig, time);
        EXPECT_GT(rig.comMatrix.origin.y, kLowest * leg) << "at " << time / kFrame;
    }
}

// Hopping, limping, standing, a single footstep, none at all.
TEST(FootstepGeneration, AnyFootstepsGiveAMotion) {
    std::mt19937 random(1);
    for (int round = 0; round < 30; ++round) {
        SkeletonRecord rig(true, false);
        rig.footsteps = MakeFootsteps(RandomSteps(random, 6));
        for (int i = 0; i < rig.footsteps.count; ++i) {
            Point& place = rig.footsteps.positions[i];
            place.x *= 80;
            place.z = rig.footsteps.sides[i] == 0 ? 20 : -20;
        }
        SetFootstepMatrices(rig.footsteps);
        rig.freeForm = 0;
        GenerateFootstepAnimation(rig);
        EXPECT_FALSE(rig.footsteps.HasInactiveFootsteps());
        for (int time = 0; time <= rig.motionEndFrame; time += kFrame) {
            EvaluatePosture(rig, time);
            RunForwardKinematics(rig, true);
            for (const LimbRecord& leg : rig.legs)
                EXPECT_LE(Distance(leg.hand.worldMatrix.origin, leg.baseWorld.origin),
                          leg.totalLength * 1.001)
                    << "round " << round << " at tick " << time;
        }
    }
}

// Locks are for keys that exist.
TEST(FootstepGeneration, LockedKeysDontChangeNewMotion) {
    std::vector<Rotation> turns[2];
    for (const bool locked : {false, true}) {
        SkeletonRecord rig(true, false);
        SetFootsteps(rig, Jumping, 6);
        Lead(rig.footsteps, Path::Curve);
        std::fill_n(adaptLocks, AdaptLockCount, locked);
        GenerateFootstepAnimation(rig);
        std::fill_n(adaptLocks, AdaptLockCount, 0);
        for (int time = 0; time <= rig.motionEndFrame; time += kFrame) {
            EvaluatePosture(rig, time);
            turns[locked].push_back(rig.turnCurrent.rotation);
        }
    }
    for (size_t f = 0; f < turns[0].size(); ++f)
        EXPECT_LT(TurnBetween(turns[1][f], turns[0][f]), 0.1f) << "at frame " << f;
}

// The heights at which a flight begins and ends belong to the footsteps, until there are none.
TEST(RunSetFree, HasNoLockedKeys) {
    constexpr Vec kOrigin = {0, 0, 0};
    SkeletonRecord rig(kOrigin, 0, Structure({{Running}, Path::Straight}), false, false);
    SetFootsteps(rig, Running, 8);
    GenerateFootstepAnimation(rig);
    const auto isLocked = [](const Key& key) { return key.footstepLocked != 0; };
    const SharedList<Key>& heights = rig.verticalKeys.track->keys;
    ASSERT_TRUE(std::any_of(heights.begin(), heights.end(), isLocked));
    InsertMidStepLegKeys(rig);
    EXPECT_TRUE(std::none_of(heights.begin(), heights.end(), isLocked));
}

}  // namespace
}  // namespace kavel
