// Clips of a track go over into each other.
#include <cmath>
#include <filesystem>
#include <string>
#include <vector>

#include "kavel/engine/clips/path_steps.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/tilted_footsteps.h"
#include "tests/kavel/mixer/mixing.h"

namespace {

using namespace kavel;

// Plays saved motions through the mixer of a rig and measures in world space how the figure moves
// where one clip goes over into the next. A test typically writes motion files, appends them to a
// transition track, trims, moves or scales the clips, and reads the places of body parts back at
// chosen times. Appended clips alternate between the two rows of the track, so a first clip is
// rowA[0], a second rowB[0] and a third rowA[1]. Times are ticks, 160 to a frame at rate 30 and
// 192 at rate 25, and limits on steps or on changes of step tell a jump from smooth motion.
TEST_F(Mixing, TheBodyComesToAStandWhereAClipWasCutOff) {
    KavMaster& rig = MakeWalkingRig(8);
    const std::string walk = SaveMotion(rig, "walk.kav");
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    EnterMixerMode(rig, true);
    for (int i = 0; i < 2; ++i) ASSERT_TRUE(track.AppendClip(walk.c_str(), 1, 0));
    MXclip& first = *track.rowA[0];
    // Ends the clip 20 frames early. The loop below reads globend after this, so its window lies
    // around the new end.
    first.SetTrimTimes(first.trimstart, first.trimend - 20 * 160);
    // The way covered in the frame that ends at t, in other words the speed per frame.
    const auto wayAt = [&](int t) { return Place(rig, part::Pelvis, t) - Place(rig, part::Pelvis, t - 160); };
    // Compares each frame's way with the next over 25 frames on both sides of the cut. A body that
    // goes 4 units in one frame and 0 in the next changes by 4 and fails, while slowing by 2 per
    // frame passes.
    for (int t = first.globend - 25 * 160; t < first.globend + 25 * 160; t += 160)
        EXPECT_LT(Length(wayAt(t + 160) - wayAt(t)), 3) << t / 160;
}

TEST_F(Mixing, FeetDoNotLeapIntoAClipBehindOneThatWasCutOff) {
    KavMaster& rig = MakeWalkingRig(8);
    const std::string walk = SaveMotion(rig, "walk.kav");
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    EnterMixerMode(rig, true);
    ASSERT_TRUE(track.AppendClip(walk.c_str(), 1, 0));
    MXclip& first = *track.rowA[0];
    // Leaves three frames of the clip behind its transition point. This comes before the second
    // append, so that the new clip is placed behind one that is short already.
    first.SetTrimTimes(first.trimstart, first.transInpt + 3 * 160);
    ASSERT_TRUE(track.AppendClip(walk.c_str(), 1, 0));
    // The second difference of three neighbouring frames is 0 for steady motion, however fast. A
    // foot at 0, 5 and 10 gives 0, but one at 0, 5 and 30 gives 30 - 10 + 0 = 20 and fails.
    for (int foot : {part::LeftLeg, part::RightLeg})
        for (int t = first.GlobalInpoint() - 160; t < first.globend + 25 * 160; t += 160)
            EXPECT_LT(Length(Place(rig, foot, t + 160) - 2 * Place(rig, foot, t) + Place(rig, foot, t - 160)),
                      10)
                << foot << " at " << t / 160;
}

TEST_F(Mixing, StandsBetweenClipsThatAreApart) {
    KavMaster& rig = MakeRig();
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    for (const char* gait : {"walk", "run"}) ASSERT_TRUE(track.AppendClip(SaveGait(gait).c_str(), 1, 0));
    MXclip &first = *track.rowA[0], &second = *track.rowB[0];
    // MoveClip takes a distance, not a time, hence the subtraction. The second clip ends up
    // starting 60 frames after the first one ends.
    second.MoveClip(first.globend + 60 * 160 - second.globstart);
    EnterMixerMode(rig, true);
    // Ten frames at either side of the gap are left out, so the body has time to settle, and the
    // middle 40 frames are compared end to end.
    const Point3 way = Place(rig, part::Pelvis, second.globstart - 10 * 160) -
                       Place(rig, part::Pelvis, first.globend + 10 * 160);
    // Height is left out, because what counts here is that the body doesn't travel over the
    // ground.
    EXPECT_LT(std::hypot(way.x, way.y), 5);
}

TEST_F(Mixing, ATransitionTrackGoesOverWithoutAJump) {
    KavMaster& rig = MakeWalkingRig(8);
    const std::string path = SaveMotion(rig, "mix_walk.kav");
    Mixer& mixer = *rig.sources.mixer;
    MXtrack& track = AddTrack(mixer, kTransitionTrack);
    ASSERT_TRUE(track.AppendClip(path.c_str(), 1, 0) && track.AppendClip(path.c_str(), 1, 0));
    MXclip &first = *track.rowA[0], &second = *track.rowB[0];
    // In step: half a cycle later the other foot would be in front.
    second.TakeSnapshot();
    // The distance from the present start to frame 30 is handed over, not the frame itself.
    second.ShiftBy(30 * 160 - second.globstart);
    first.transInpt = 80 * 160;
    second.prevTransOutpt = 60 * 160;
    // The two transition points above are written straight into the clips, so the mixer has to be
    // told that what it worked out is stale.
    mixer.SetDirty(true);
    EnterMixerMode(rig, true);
    Point3 body, step;
    for (int t = 160; t < 180 * 160; t += 160) {
        const Point3 now = Place(rig, part::Pelvis, t);
        // The place at 160 has none before it, so the first real step is the one from 160 to 320.
        // The comparisons start at 640, when both steps are known.
        if (t > 480) {
            EXPECT_LT(Length(now - body - step), 1.5f) << t / 160;
        }
        // The step has to be taken before body is overwritten, or it would be zero and the check
        // would measure speed instead of a change of speed.
        step = now - body;
        body = now;
    }
    // A figure that stood still would pass the loop above, so this makes sure that it has walked.
    EXPECT_GT(body.x, 500);

    // A clip that holds still then does so where the transition begins, whatever its speed.
    first.ScaleClip(2);
    second.MoveClip(80 * 160);
    // The foot must be in the same place at frames 0 and 1, although the first clip has just been
    // stretched to twice its length.
    EXPECT_LT(Length(Place(rig, part::RightLeg, 160) - Place(rig, part::RightLeg, 0)), 0.01f)
        << "it stands when the walk begins";
    // Kept from before the switch below, so that both readings ask about the same moment.
    const int start = first.GlobalInpoint();
    // The time within the outgoing clip that the track shows at the start of the transition.
    const auto shown = [&] { return track.GetTransitionStateAtTime(start).fromTime.time; };
    const int playing = shown();
    first.SetTransRollingOff();
    // At its first moment a held clip must show the very time it would have played. If the scale
    // of 2 were left out of the conversion, or applied twice, the two times would differ.
    EXPECT_EQ(shown(), playing);
}

// Who lands from a jump stands much as a walk begins, but the hands are still on their way.
TEST_F(Mixing, HandsDoNotLeapWhereOtherClipsNearlyMeet) {
    KavMaster& rig = MakeRig();
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    // The assignments are run as script after the row is fetched. Negative stride lengths make the
    // figure walk backwards.
    const std::string jump = SaveGait("jump", "row.numFootsteps = 6"),
                      back = SaveGait("walk", "row.paramStrideLength1 = row.paramStrideLength2 = -0.4");
    for (const std::string& clip : {jump, back}) ASSERT_TRUE(track.AppendClip(clip.c_str(), 1, 0));
    ASSERT_TRUE(track.OptimizeTransitions(15, 1, 0, 0));
    EnterMixerMode(rig, true);
    // The hand is measured from the pelvis, so the travel of the whole body drops out and just the
    // arm's own motion is left.
    const auto hand = [&](int t) { return Place(rig, part::LeftArm, t) - Place(rig, part::Pelvis, t); };
    // Again the second difference, here over the first 80 frames, which takes in the jump and what
    // follows it.
    for (int t = 160; t < 80 * 160; t += 160)
        EXPECT_LT(Length(hand(t + 160) - 2 * hand(t) + hand(t - 160)), 10) << t / 160;
}

TEST_F(Mixing, OptimisedTransitionsLoseNoClip) {
    const std::string shortWalk = testing::TempDir() + "short.kav";
    // SaveGait names its file after the test and the gait, so the next walk would overwrite this
    // one. Renaming it first keeps both the walk of four steps and the one of eight.
    std::filesystem::rename(SaveGait("walk", "row.numFootsteps = 4"), shortWalk);
    const std::string walk = SaveGait("walk"), run = SaveGait("run", "row.numFootsteps = 3");
    MXtrack& track = AddTrack(*MakeRig().sources.mixer, kTransitionTrack);
    for (const std::string& clip : {walk, run, shortWalk, walk})
        ASSERT_TRUE(track.AppendClip(clip.c_str(), 1, 0));
    ASSERT_TRUE(track.OptimizeTransitions(15, 1, 0, 0));
    // The list is built anew from the clips where the optimisation left them, so the count below
    // can't come from an older list.
    track.RebuildTransitions();
    // There is one entry for each of the four clips. One that had been pushed out of the sequence
    // would make it three.
    EXPECT_EQ(track.NumTransitions(), 4);
}

TEST_F(Mixing, AStretchedClipKeepsItsTransitions) {
    KavMaster& rig = MakeWalkingRig(6);
    const std::string path = SaveMotion(rig, "mix_walk.kav");
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(track.AppendClip(path.c_str(), 1, 0));
    MXclip &before = *track.rowA[0], &clip = *track.rowB[0], &after = *track.rowA[1];
    // The two transitions around the middle clip, as the start and end of each in global time. A
    // stretched clip can have its in point between two frames, so that one is rounded before it is
    // compared.
    const auto times = [&] {
        return std::vector{before.GlobalInpoint(), clip.GlobalOutpoint(),
                           SnapTimeToFrame(clip.GlobalInpoint()), after.GlobalOutpoint()};
    };
    const std::vector<int> placed = times();
    const int start = clip.globstart, end = clip.globend;
    // The factors cancel out: 1.5 and then 1 / 1.5 bring the clip back to its first length, and
    // the transitions have to stay put at both stages.
    for (float factor : {1.5f, 1 / 1.5f}) {
        clip.ScaleClip(factor);
        EXPECT_EQ(times(), placed) << factor;
    }
    // Moves the clip half its length earlier and then back. A clip from 100 to 300 would start at
    // 0 and then at 100 again.
    for (int t : {start - (end - start) / 2, start}) {
        clip.SetGlobalStart(t);
        EXPECT_EQ(times(), placed) << t;
    }
    clip.TakeSnapshot();
    // Both offsets count from the snapshot, not from each other, which is why 0 brings the edge
    // back after the first drag.
    for (int offset : {end - start, 0}) {
        clip.DragScaleEdge(offset, false, nullptr, nullptr, nullptr);
        EXPECT_EQ(times(), placed) << offset;
    }
    const int former = after.transInpt;
    after.ScaleClip(2);
    // With no clip behind it there is no transition to hold on to, so the point goes along with
    // the stretched motion: 3200 would become 6400, give or take a frame.
    EXPECT_NEAR(after.transInpt, 2 * former, 160) << "nothing follows the last one yet";
}

// A foot is down on a slope for a moment only, which may lie between two frames.
TEST_F(Mixing, TheGroundOfAClipIsTheSameAtEveryFrameRate) {
    // Defines the script function that the second script calls, so it has to run first.
    run_script(kTiltFootsteps);
    // The file isn't used. The call is made for the figure it creates, which the script variable
    // com goes on naming afterwards.
    SaveGait("walk");
    // The footsteps are tilted while footstep mode is on. The figure is converted after the mode
    // is left, so the ground has to be found from the motion and not from the footsteps.
    run_script(
        "com.footstepMode = true; tilt (kavel.getNode com #footprints).controller 0.17\n"
        "com.footstepMode = false; kavel.convertToFreeForm com keyPerFrame:false");
    SkeletonRecord& clip = *CollectSceneRigs().back()->records.record;
    const auto see = [&clip] {
        std::vector<float> heights;
        // Steps of 32 ticks divide both a frame of 160 and one of 192, so at either rate samples
        // fall on frames as well as between them.
        for (int t = 30 * 160; t < 60 * 160; t += 32) heights.push_back(GetGroundUnder(clip, t));
        return heights;
    };
    const std::vector<float> heights = see();
    SetFrameRate(25);
    // The heights must be equal to the last digit, since the same ticks are asked for and the
    // frame rate may not enter into the result.
    EXPECT_EQ(see(), heights);
}

TEST_F(Mixing, ATrackThatKeepsHeightsStaysOnFlatGround) {
    KavMaster& rig = MakeRig();
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    const std::string run = SaveGait("run");
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(track.AppendClip(run.c_str(), 1, 0));
    track.SetTransPreserveHgt(1);
    EnterMixerMode(rig, true);
    const auto lowestIn = [&](MXclip& clip) {
        float lowest = INFINITY;
        // From the end of the transition into the clip up to the start of the one out of it, where
        // the clip plays by itself.
        for (int t = clip.GlobalOutpoint(); t < clip.GlobalInpoint(); t += 160)
            lowest = std::min({lowest, Place(rig, part::LeftToes, t).z, Place(rig, part::RightToes, t).z});
        return lowest;
    };
    // Two transitions lie between these clips, so height that was gained or lost in each would add
    // up here.
    EXPECT_NEAR(lowestIn(*track.rowA[1]), lowestIn(*track.rowA[0]), 0.5f);
}

// The run was cut at its start, and stands there while the walk goes over into it. One foot hands over to the
// other.
TEST_F(Mixing, AFootStandsUntilTheNextClipBegins) {
    KavMaster &rig = MakeWalkingRig(6), &runner = MakeRig();
    SetFootsteps(*runner.records.record, Running, 6);
    GenerateFootstepAnimation(*runner.records.record);
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    for (const std::string& motion : {SaveMotion(rig, "walk.kav"), SaveMotion(runner, "run.kav")})
        ASSERT_TRUE(track.AppendClip(motion.c_str(), 1, 0));
    MXclip &walk = *track.rowA[0], &run = *track.rowB[0];
    walk.SetTrimTimes(walk.trimstart, walk.trimend - 8 * 160);
    run.SetTrimTimes(run.trimstart + 20 * 160, run.trimend);
    EnterMixerMode(rig, true);
    // How far a part moves over the ground in one frame. Lifting a foot straight up doesn't count
    // as a step.
    const auto step = [&](int part, int t) {
        const Point3 way = Place(rig, part, t) - Place(rig, part, t - 160);
        return std::hypot(way.x, way.y);
    };
    int frames = 0;
    for (int t = 0; t <= run.globstart; t += 160) {
        const float weight = track.GetTransitionStateAtTime(t).weight;
        // Looks at the first half of the transition, where the outgoing walk still has at least
        // half the weight. At 0.3 a frame is checked, at 0.7 it is passed over.
        if (weight <= 0 || weight > 0.5f) continue;
        ++frames;
        // The smaller step of the two is taken, so it is enough that one foot stands. That allows
        // the feet to change roles from one frame to the next.
        EXPECT_LT(std::min(step(part::LeftToes, t), step(part::RightToes, t)), 1.5f) << t / 160;
    }
    // Without this the test would pass when no frame had a weight in that range.
    EXPECT_GT(frames, 3);
    // The first frame in which the run plays gives the measure. If the body goes 10 units there,
    // it must go more than 7 in the frames just before.
    const double speed = step(part::Pelvis, run.globstart + 160);
    for (int t : {run.globstart - 160, run.globstart})
        EXPECT_GT(step(part::Pelvis, t), 0.7 * speed) << "the body stops at " << t;
}

// The transition begins as the walk's last foot comes down.
TEST_F(Mixing, AFootStandsUntilItIsLiftedThoughTheOtherOneLands) {
    KavMaster& rig = MakeRig();
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    for (const char* gait : {"walk", "run"}) ASSERT_TRUE(track.AppendClip(SaveGait(gait).c_str(), 1, 0));
    EnterMixerMode(rig, true);
    const int start = track.transitions[0].clip->GlobalInpoint();
    // Takes the first link of the toes, where Place would take the last, so the rolling of the
    // toes themselves doesn't enter.
    const auto toes = [&](int t) { return rig.GetNode(part::LeftToes, 0)->WorldMatrix(t).Translation(); };
    const Point3 way = toes(start + 3 * 160) - toes(start);  // it may roll meanwhile
    EXPECT_LT(std::hypot(way.x, way.y), 1.5f);
}

// The walk ends as a foot is lifted, and the next one begins with a stand.
TEST_F(Mixing, AFootThatIsFarFromItsPlaceTakesTimeToGetThere) {
    KavMaster& rig = MakeRig();
    const std::string path = SaveGait("walk");
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    for (int i = 0; i < 2; ++i) ASSERT_TRUE(track.AppendClip(path.c_str(), 1, 0));
    MXclip& first = *track.rowA[0];
    // Takes 12 frames off the end, so the foot is far from where the stand of the next clip wants
    // it.
    first.SetTrimTimes(first.trimstart, first.trimend - 12 * 160);
    EnterMixerMode(rig, true);
    // A limit of 13 units per frame forces a long way to be spread out: 50 units need at least
    // four frames.
    for (int t = first.GlobalInpoint(); t < first.globend + 12 * 160; t += 160)
        for (int foot : {part::LeftToes, part::RightToes})
            EXPECT_LT(Length(Place(rig, foot, t) - Place(rig, foot, t - 160)), 13)
                << foot << " at " << t / 160;
}

// It doesn't take the whole flight for that.
TEST_F(Mixing, AFlyingFigureStretchesTheLegsThatSatBefore) {
    const std::string folder = testing::TempDir() + "flying_";
    // Writes two files from one figure. In the first it sits, with the feet 25 ahead and 40 below,
    // about 48 from the body. In the second body and feet both go 270 units in 90 frames, and the
    // feet trail 80 behind at the same height, about 80.5 away. Clearing the animation in between
    // matters, since the key at frame 50 would otherwise lie within the flight.
    run_script(("com = (kavel.createNew 180 0 [0, 0, 0]).controller\n"
                "function put t place lean feet {\n"
                "    within animate:true time:t {\n"
                "        for part in #[#horizontal, #vertical] {\n"
                "            kavel.setTransform (kavel.getNode com part) #pos place true\n"
                "        }\n"
                "        kavel.setTransform (kavel.getNode com #turn) #rotation lean true\n"
                "        for side in #[#lleg, #rleg] {\n"
                "            kavel.setTransform (kavel.getNode com side link:3) #pos feet true\n"
                "        }\n"
                "    }\n"
                "}\n"
                "for t in #[0f, 50f] { put t [-25, 0, 50] (quat 0 0 0 1) [0, 9, 10] }\n"
                "kavel.saveKavFile com \"" +
                folder +
                "sit.kav\"\n"
                "kavel.clearAllAnimation com\n"
                "put 0f [0, 0, 50] (quat 0 -0.64 0 0.77) [-80, 9, 50]\n"
                "put 90f [270, 0, 50] (quat 0 -0.64 0 0.77) [190, 9, 50]\n"
                "kavel.saveKavFile com \"" +
                folder + "fly.kav\"")
                   .c_str());
    KavMaster& rig = MakeRig();
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    for (const char* name : {"sit.kav", "fly.kav"})
        ASSERT_TRUE(track.AppendClip((folder + name).c_str(), 0, 0));
    EnterMixerMode(rig, true);
    const auto reach = [&](int t) {
        return Length(Place(rig, part::LeftLeg, t) - Place(rig, part::Pelvis, t));
    };
    // The transition into the flight is over here, and the legs get 20 more frames.
    const int flying = track.rowB[0]->GlobalOutpoint();
    // The end of the flight shows the legs as the clip has them, so it serves as the measure for
    // the stretched length.
    EXPECT_NEAR(reach(flying + 20 * 160), reach(track.rowB[0]->globend), 2);
}

// Both feet have to get to where the next clip has them, and have no time in the air.
TEST_F(Mixing, FeetStepOneAfterTheOther) {
    constexpr float kOnGround = 2;
    KavMaster& rig = MakeRig();
    const std::string path = SaveGait("walk");
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    ASSERT_TRUE(track.AppendClip(path.c_str(), 1, 0));
    MXclip& first = *track.rowA[0];
    // Trimmed before the next clip is appended, so that the append already sees the early end.
    first.SetTrimTimes(first.trimstart, first.trimend - 9 * 160);
    ASSERT_TRUE(track.AppendClip(path.c_str(), 1, 0));
    MXclip& second = *track.rowB[0];
    EnterMixerMode(rig, true);
    // The lower of the two feet is checked in each frame, so one may be in the air but not both at
    // once.
    for (int t = first.GlobalInpoint(); t < second.GlobalOutpoint(); t += 160)
        EXPECT_LT(std::min(Place(rig, part::LeftToes, t).z, Place(rig, part::RightToes, t).z), kOnGround)
            << t / 160;
}

TEST_F(Mixing, GoesTheSameWayAtEveryFrameRate) {
    KavMaster& rig = MakeWalkingRig(8);
    const std::string path = SaveMotion(rig, "mix_walk.kav");
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(track.AppendClip(path.c_str(), 1, 0));
    // At 1.2 a frame of 160 ticks covers about 133.3 ticks of the source, so rounding would show.
    track.rowA[0]->ScaleClip(1.2f);  // its frames lie between two ticks of the source
    EnterMixerMode(rig, true);
    // A sample every 800 ticks falls on a frame at each of the rates below, whose frames are 80,
    // 40 and 160 ticks long.
    const std::vector<Point3> way = Places(rig, {part::Pelvis}, 0, 64000);
    for (int rate : {60, 120, 30}) {
        SetFrameRate(rate);
        EXPECT_LT(Farthest(way, Places(rig, {part::Pelvis}, 0, 64000)), 1) << rate;
    }
}

// It waits for the next flight of the run, which begins as a foot comes down.
TEST_F(Mixing, AFootIsLetGoAtTheSameTimeAtEveryFrameRate) {
    // Six frames are 960 ticks, which is five frames of 192 at rate 25.
    constexpr int kFrames = 6;  // after so many, the other rate has a frame, too
    run_script("kavel.createNew 220 0 [0, 0, 0] legLinks:4 toes:1 toeLinks:1");
    // The declarators are worked out from left to right, so back() still finds the figure from the
    // script before MakeRig adds another.
    KavMaster &rig = *CollectSceneRigs().back(), &standing = MakeRig();
    // Two equal keys 60 frames apart make a stand that lasts, where a single key would be a pose.
    for (int frame : {0, 60}) KeyAllParts(*standing.records.record, frame * 160);
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    for (const std::string& motion : {SaveMotion(standing, "stand.kav"), SaveGait("run")})
        ASSERT_TRUE(track.AppendClip(motion.c_str(), 1, 0));
    MXclip& run = *track.rowB[0];
    run.SetTrimTimes(run.trimstart + 15 * 160, run.trimend);
    EnterMixerMode(rig, true);
    const auto feet = [&] { return Places(rig, {part::LeftLeg, part::RightLeg}, 0, run.globend, kFrames); };
    const std::vector<Point3> way = feet();
    SetFrameRate(25);
    EXPECT_LT(Farthest(way, feet()), 0.5f);
}

// Of two frames at one rate it has a single one at the other.
TEST_F(Mixing, ShortTransitionsAreAlikeAtEveryFrameRate) {
    constexpr int kFrames = 6;
    KavMaster &rig = MakeRig(), &standing = MakeRig();
    for (int frame : {0, 60}) KeyAllParts(*standing.records.record, frame * 160);
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    for (const std::string& motion : {SaveMotion(standing, "stand.kav"), SaveGait("walk")})
        ASSERT_TRUE(track.AppendClip(motion.c_str(), 1, 0));
    MXclip &first = *track.rowA[0], &second = *track.rowB[0];
    EnterMixerMode(rig, true);
    const auto feet = [&] {
        return Places(rig, {part::LeftLeg, part::RightLeg}, 0, second.globend, kFrames);
    };
    // Moves the first clip later by all but two frames of the transition. If that lasted 20
    // frames, a shift of 18 leaves 2.
    first.MoveClip(ClipTransitionTimes(first, second).length - 2 * 160);
    for (int angle : {-45, 45}) {
        first.SetTransAngle(angle);
        const std::vector<Point3> way = feet();
        SetFrameRate(25);
        EXPECT_LT(Farthest(way, feet()), 3) << angle;
        // The next angle takes its own reference first, and that has to be at rate 30 again.
        SetFrameRate(30);
    }
}

TEST_F(Mixing, GoesAsFarWhereClipsBeginAndEndBetweenFrames) {
    KavMaster& rig = MakeRig();
    SetFootsteps(*rig.records.record, Running, 6);
    GenerateFootstepAnimation(*rig.records.record);
    const std::string run = SaveMotion(rig, "mix_run.kav");
    const std::string stand = SaveMotion(MakeMovingRig(), "mix_stand.kav");
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    ASSERT_TRUE(track.AppendClip(run.c_str(), 1, 0));
    MXclip& first = *track.rowA[0];
    first.SetTrimTimes(first.trimstart, first.trimend - 20 * 160);  // left in full run
    ASSERT_TRUE(track.AppendClip(stand.c_str(), 1, 0));
    // 41 frames are 6560 ticks, or 34 frames of 192 and 32 ticks over, so a shift that is whole at
    // one rate isn't at the other.
    track.transitions[1].clip->MoveClip(41 * 160);  // the body slows down before it begins
    EnterMixerMode(rig, true);
    // Read once and used at both rates, so that the two lists have the same times in them.
    const int end = track.transitions[1].clip->globend;
    const std::vector<Point3> way = Places(rig, {part::Pelvis}, 0, end);
    SetFrameRate(25);
    EXPECT_LT(Farthest(way, Places(rig, {part::Pelvis}, 0, end)), 3);
}

TEST_F(Mixing, AClipThatIsCutInTwoGoesOnAsBefore) {
    KavMaster& rig = MakeRig();
    SetFootsteps(*rig.records.record, Running, 6);
    GenerateFootstepAnimation(*rig.records.record);
    const std::string run = SaveMotion(rig, "mix_run.kav");
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    ASSERT_TRUE(track.AppendClip(run.c_str(), 1, 0));
    EnterMixerMode(rig, true);
    MXclip& first = *track.rowA[0];
    const int end = first.globend, cut = 24 * 160;
    // The reference is the uncut clip, so it has to be taken before the second one joins it.
    const std::vector<Point3> whole = Places(rig, {part::Pelvis, part::LeftLeg, part::RightLeg}, 0, end);
    ASSERT_TRUE(track.AppendClip(run.c_str(), 1, 0));
    MXclip& second = *track.rowB[0];
    first.SetTrimTimes(0, cut);
    second.SetTrimTimes(cut, second.trimend);
    second.MoveClip(cut - second.globstart);
    // The first clip's point goes to its end and the second's to its start. They meet at the cut,
    // so no time is left for blending, and the cut shouldn't be seen.
    first.SetTransInpt(cut);
    second.SetPrevTransOutpt(0);
    // If the ends differed, the places below would be compared beyond the end of the motion.
    ASSERT_EQ(second.globend, end);
    EXPECT_LT(Farthest(whole, Places(rig, {part::Pelvis, part::LeftLeg, part::RightLeg}, 0, end)), 0.1f);
}

TEST_F(Mixing, PlaysOnBehindAClipWhoseFileIsMissing) {
    KavMaster& rig = MakeWalkingRig(6);
    const std::string walk = SaveMotion(rig, "mix_walk.kav"), lost = SaveMotion(rig, "mix_lost.kav");
    MXtrack& track = AddTrack(*rig.sources.mixer, kTransitionTrack);
    for (const std::string& file : {walk, lost, walk}) ASSERT_TRUE(track.AppendClip(file.c_str(), 1, 0));
    const MXclip& last = *track.rowA[1];
    // The clip to be lost has a file of its own, so marking its source leaves the walks before and
    // behind it alone.
    track.rowB[0]->source->unloaded = 1;
    EnterMixerMode(rig, true);
    // The head has to travel while the last clip plays. A track that stopped at the missing clip
    // would leave it standing.
    EXPECT_GT(Length(Place(rig, part::Head, last.globend) - Place(rig, part::Head, last.globstart)), 50);
}

}  // namespace
