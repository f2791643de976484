// A rig plays the clips of a script one after the other.
#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "kavel/engine/clips/transition_feet.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/motion_unification.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "tests/fixtures/allocations.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/motionflow/played_scripts.h"

namespace {

using namespace kavel;

// The rig's own motion is sampled first, then the same motion as the only clip of a script that
// begins at frame 10. Both must agree up to the placement of the script.
TEST_F(ScriptPlaying, ShowsASingleClipAsItIsWhereverTheScriptBegins) {
    KavMaster& rig = MakeWalkingRig(6);
    MoFlow& flow = *rig.sources.moflow;
    const SkeletonRecord& own = *rig.records.record;
    const int end = GetMotionEndTime(own);
    const auto places = [&](int from) {
        // Every fourth frame gives the last link of five parts. The pelvis comes first, so
        // found[0] is where the body begins.
        std::vector<Point3> found;
        for (int t = from; t <= from + end; t += 4 * 160)
            for (int part : {part::Pelvis, part::Head, part::LeftArm, part::LeftLeg, part::RightLeg})
                found.push_back(Place(rig, part, GetLinkCount(own, part) - 1, t));
        return found;
    };
    // Has to be sampled before motion flow mode is entered, while the rig still follows its own
    // keys.
    const std::vector<Point3> alone = places(0);
    Snippet& walk = AddClip(flow, own, "walk.kav");
    flow.AddScript("walk", 1);
    flow.activeScript->AddSnippet(&walk);
    flow.activeScript->startFrame = 1600;
    EnterMotionFlowMode(rig);
    // The difference at the first sample is taken as a constant offset, which must stay below 1.
    // All other samples have to show the same offset within 0.05, so the shape of the motion is
    // tested apart from its place.
    const auto expectMoved = [&](const Matrix3& placement) {
        const std::vector<Point3> played = places(1600);
        ASSERT_EQ(played.size(), alone.size());
        // The centre of mass begins at the script's place, whatever the clip's own place is.
        const Point3 offset = played[0] - alone[0] * placement;
        EXPECT_LT(Length(offset), 1);
        for (std::size_t i = 0; i < alone.size(); ++i)
            ASSERT_LT(Length(played[i] - alone[i] * placement - offset), 0.05f) << i;
    };
    flow.ComputeAnimation(1, 0);
    expectMoved(Matrix3());
    MoveWholeRig(rig, Point3(100, 50, 20));
    expectMoved(TranslationMatrix(Point3(100, 50, 20)));
    // The shift is taken back first, so that the turn by one radian can be compared with a plain
    // rotation about the origin.
    MoveWholeRig(rig, Point3(-100, -50, -20));
    flow.TurnScriptStart(1);
    expectMoved(RotateZMatrix(1));

    walk.end = 25 * 160;  // in the middle of a stride
    flow.ComputeAnimation(1, 0);
    // The script begins at tick 1600 and the clip now ends at 4000, so the last pose is at 5600,
    // which is frame 35. Frame 36 must show the same.
    const int last = 1600 + walk.end;
    EXPECT_LT(Length(Place(rig, part::Pelvis, 0, last + 160) - Place(rig, part::Pelvis, 0, last)), 0.01f)
        << "who holds the last pose goes no further";
}

// Two copies of one walk are joined by hand at matching strides. The body's step may change only a
// little from frame to frame, and a foot on the ground may hardly move.
TEST_F(ScriptPlaying, GoesOverFromClipToClipWithoutAJump) {
    KavMaster& rig = MakeWalkingRig(8);
    MoFlow& flow = *rig.sources.moflow;
    Snippet& first = AddClip(flow, *rig.records.record, "first.kav");
    Snippet& second = AddClip(flow, *rig.records.record, "second.kav");
    flow.AddScript("both", 1);
    flow.activeScript->AddSnippet(&first);
    flow.activeScript->AddSnippet(&second);
    flow.ActivateTransitions();
    TranInfo& way = first.GetTransitionTo(&second)->tranInfos[0];
    // Half a walk cycle of 30 frames earlier or later the other foot would be in front.
    way.sourceStart = 80 * 160;
    // Left at frame 80 and entered at frame 50, the clips are 30 frames apart, one whole cycle, so
    // the same foot is in front in both.
    way.destStart = 50 * 160;
    way.length = 10 * 160;
    EnterMotionFlowMode(rig);
    flow.ComputeAnimation(1, 0);
    // The second clip's frame 50 falls on script frame 80, so its end comes 30 frames later than
    // in the clip itself. One more frame is added because the end lies behind the last pose.
    EXPECT_EQ(flow.GetEndFrame(), 80 * 160 + second.end + 160 - 50 * 160);

    constexpr float kLeastStep = 0.5f;
    Point3 body, feet[2], bodyStep;
    for (int t = 0; t < flow.GetEndFrame(); t += 160) {
        const Point3 nowBody = Place(rig, part::Pelvis, 0, t), step = nowBody - body;
        // The step at frame 0 has no earlier place to start from, and at frame 1 it would be the
        // one compared with. Frame 2 is the first with two real steps.
        if (t > 160) {
            EXPECT_LT(Length(step - bodyStep), 1.5f) << t / 160;
        }
        for (int side = 0; side < 2; ++side) {
            const Point3 now = Place(rig, part::LeftLeg + side, 2, t);
            // A foot counts as standing only if it is low in this frame and in the one before; a
            // foot that is just landing or lifting may move. LeftLeg + side relies on the right
            // leg's id following the left one's.
            const bool isStanding = t > 0 && now.z < 10.2f && feet[side].z < 10.2f;
            if (isStanding) {
                EXPECT_LT(Length(now - feet[side]), kLeastStep) << t / 160 << " foot " << side;
            }
            feet[side] = now;
        }
        bodyStep = step;
        body = nowBody;
    }
    // A clip that was held goes on from there, and those behind it begin on frames too.
    way.destState = 0;
    // The second clip waits through the 10 frames of the transition, so the end moves from 30 to
    // 40 frames beyond second.end, plus the last frame.
    EXPECT_EQ(flow.GetEndFrame(), (80 + 10 - 50) * 160 + second.end + 160);
}

// Plays the same 30 frames twice, and only the second pass is counted, so buffers that are filled
// once and kept do not matter. This is done for the rig's own motion and again for the flow.
TEST_F(ScriptPlaying, AllocatesNothingOnceWarm) {
    if (!CanCountAllocations()) GTEST_SKIP() << "needs the address sanitizer";
    KavMaster& rig = MakeWalkingRig(6);
    const std::unique_ptr<Control> move(CreateInterpPosition()), turn(CreateInterpRotation());
    Point3 way(4, -9, 6);
    Quat lean = QFromAngAxis(0.2f, Point3(1, 0, 0));
    move->SetValue(0, &way);
    turn->SetValue(0, &lean);
    // Controllers that move and turn the rig are added, so that their evaluation is part of what
    // is counted.
    rig.CreatePosSubAnims(move.get(), false);
    rig.CreateRotSubAnims(turn.get(), false);
    const auto play = [&] {
        for (int frame = 0; frame < 30; ++frame) Place(rig, part::RightArm, 3, frame * 160);
    };
    play();
    EXPECT_EQ(CountAllocations(play), 0) << "its own motion";
    MoFlow& flow = *rig.sources.moflow;
    Snippet& clip = AddClip(flow, *rig.records.record, "walk.kav");
    flow.AddScript("walk", 1);
    flow.activeScript->AddSnippet(&clip);
    EnterMotionFlowMode(rig);
    flow.ComputeAnimation(1, 0);
    rig.SetEnableSubAnims(true);
    // Warms up again, since the flow takes another path through the code than the rig's own keys
    // did.
    play();
    EXPECT_EQ(CountAllocations(play), 0) << "its motion flow";
}

// However much their steps differ.
TEST_F(ScriptPlaying, KeepsStandingFeetInPlaceFromRunToWalkAndBack) {
    KavMaster& rig = MakeRigThatWalksRunsAndWalks();
    MoFlow& flow = *rig.sources.moflow;
    // Three clips have two transitions between them, and each reports when its feet are planted.
    const std::vector<TransitionFeet> transitions = flow.GetTransitionFeet();
    ASSERT_EQ(transitions.size(), 2u);
    for (const TransitionFeet& feet : transitions)
        for (int side = 0; side < 2; ++side) {
            const int toes = side == 0 ? part::RightToes : part::LeftToes;
            // A plantStart of -1 means that there is no plant, and the loop below would then have
            // no sensible range.
            ASSERT_NE(feet.plantStart[side], -1);
            // It comes to stand before, and leaves the ground behind.
            for (int t = feet.plantStart[side] + 2 * 160; t < feet.plantEnd[side] - 160; t += 160) {
                // With a plant from frame 60 to 80, frames 62 to 78 are each compared with the one
                // before.
                const float slide = Length(Place(rig, toes, 0, t) - Place(rig, toes, 0, t - 160));
                EXPECT_LT(slide, 0.5f) << t / 160 << " side " << side;
            }
        }
}

// A body that goes on while a clip is held leaves its feet behind: they step after it before the legs are
// stretched.
TEST_F(ScriptPlaying, StepsAfterTheBodyWhereClipsAreHeldInTransitions) {
    KavMaster& rig = MakeRigThatWalksRunsAndWalks();
    MoFlow& flow = *rig.sources.moflow;
    // The bend of the knee in degrees, as the angle between the first axes of the two leg links.
    // Rounding can bring the product slightly above 1, where acos gives no number, hence the
    // clamp.
    const auto kneeAt = [&](int leg, int t) {
        const auto bone = [&](int link) { return rig.GetNode(leg, link)->WorldMatrix(t).Row(0); };
        return std::acos(std::clamp(Dot(bone(0), bone(1)), -1.0f, 1.0f)) / kRadiansPerDegree;
    };
    // The clip that is entered is held in both rounds, while the one that is left first runs on
    // and then is held as well.
    for (const int isRunningOn : {1, 0}) {
        for (int item : {0, 1}) {
            TranInfo& way = flow.activeScript->GetTransitionFrom(item)->tranInfos[0];
            way.destState = 0;
            way.sourceState = isRunningOn;
        }
        for (int t = 160; t <= flow.GetEndFrame(); t += 160)
            for (int leg : {part::LeftLeg, part::RightLeg})
                EXPECT_LT(std::abs(kneeAt(leg, t) - kneeAt(leg, t - 160)), 25) << t / 160 << " leg " << leg;
    }
}

// Halfway between the legs of two clips one may be longer than in both.
TEST_F(ScriptPlaying, KeepsFeetOverTheGroundInTransitions) {
    // This rig only plays; each clip is generated on a rig of its own, so no gait leaves keys
    // behind for the next.
    KavMaster& rig = MakeRig();
    MoFlow& flow = *rig.sources.moflow;
    flow.AddScript("all", 1);
    // The order gives transitions from a jump into a run, from a run into a jump and from a jump
    // into a walk.
    for (const Gait gait : {Jumping, Running, Jumping, Walking}) {
        SkeletonRecord& motion = *MakeRig().records.record;
        SetFootsteps(motion, gait, 8);
        GenerateFootstepAnimation(motion);
        flow.activeScript->AddSnippet(&AddClip(flow, motion, "clip.kav"));
    }
    flow.ActivateTransitions();
    EnterMotionFlowMode(rig);
    flow.ComputeAnimation(1, 0);
    // Looks at all frames rather than only at the transitions; toes may sink less than 1 below the
    // ground.
    for (int t = 0; t <= flow.GetEndFrame(); t += 160)
        for (int toes : {part::LeftToes, part::RightToes}) EXPECT_GT(Place(rig, toes, 0, t).z, -1) << t / 160;
}

// There they are measured between frames, also where the body begins to turn over, whatever way it looks.
TEST_F(ScriptPlaying, KeepsItsFeetWhereASomersaultBeginsAtAnotherFrameRate) {
    // The rate is set before anything is built. A frame then has 200 ticks, while the keys below
    // are placed in steps of 1600.
    SetFrameRate(24);
    KavMaster& rig = MakeWalkingRig(8);
    MoFlow& flow = *rig.sources.moflow;
    Snippet& walk = AddClip(flow, *rig.records.record, "walk.kav");
    KavMaster& other = MakeMovingRig();
    INode* body = other.GetNode(part::Turn, 0);
    const Quat upright(body->WorldMatrix(0));
    // The keys stand at 0, 120, 240 and 360 degrees. A full turn needs those in between: a
    // rotation from 0 straight to 360 degrees has the same orientation at both ends and would not
    // turn at all.
    for (int third : {0, 1, 2, 3})
        other.SetKavelRotation(QFromAngAxis(float(third) * kTwoPi / 3, Point3(0, 1, 0)) * upright,
                               (third + 1) * 10 * 160, body, 1);
    Snippet& over = AddClip(flow, *other.records.record, "over.kav");
    flow.AddScript("over", 1);
    for (Snippet* clip : {&walk, &over}) flow.activeScript->AddSnippet(clip);
    flow.ActivateTransitions();
    TranInfo& way = walk.GetTransitionTo(&over)->tranInfos[0];
    // At this rate 21 frames are 4200 ticks, which is no whole number of frames of 160 ticks.
    way.length = 21 * GetTicksPerFrame();
    EnterMotionFlowMode(rig);
    const int frame = GetTicksPerFrame();
    // The headings are a third of a circle apart, so a result that depends on the way the body
    // looks shows up in at least one of them.
    for (const float heading : {0, 120, 240}) {
        flow.activeScript->startRot = heading;
        flow.ComputeAnimation(1, 0);
        // Only the first six frames of the transition are looked at, where the somersault sets in.
        // The wide limit lets feet step but not be thrown to another place.
        for (int t = way.sourceStart; t < way.sourceStart + 6 * frame; t += frame)
            for (int toes : {part::LeftToes, part::RightToes})
                EXPECT_LT(Length(Place(rig, toes, 0, t) - Place(rig, toes, 0, t - frame)), 25)
                    << t / frame << " heading " << heading;
    }
    SetFrameRate(30);
}

// The jump ends as its heels come down.
TEST_F(ScriptPlaying, GoesOnFromTheGroundBehindAJump) {
    // Two footsteps make a jump so short that its clip ends with the landing, and the walk has to
    // take over from there.
    SkeletonRecord& jump = *MakeRig().records.record;
    SetFootsteps(jump, Jumping, 2);
    GenerateFootstepAnimation(jump);
    KavMaster& rig = MakeWalkingRig(8);
    MoFlow& flow = *rig.sources.moflow;
    flow.AddScript("jump", 1);
    for (const SkeletonRecord* motion : {&jump, rig.records.record})
        flow.activeScript->AddSnippet(&AddClip(flow, *motion, "clip.kav"));
    flow.ActivateTransitions();
    EnterMotionFlowMode(rig);
    flow.ComputeAnimation(1, 0);
    const TranInfo& way = flow.activeScript->GetTransitionFrom(0)->tranInfos[0];
    // The check begins one frame after the transition is over. From then on the lower of both feet
    // must be within 1 of the ground, which holds for a walk since one foot is down at any time.
    for (int t = flow.activeScript->items[1].startTime + way.length + 160; t <= flow.GetEndFrame(); t += 160)
        EXPECT_NEAR(std::min(Place(rig, part::LeftToes, 0, t).z, Place(rig, part::RightToes, 0, t).z), 0, 1)
            << t / 160;
}

// A run of 7 steps lies between two walks, so it has a transition at each end, and both must fit
// into it without overlapping.
TEST_F(ScriptPlaying, LeavesAShortClipOnlyWhenItIsEntered) {
    SkeletonRecord& run = *MakeRig().records.record;
    SetFootsteps(run, Running, 7);
    GenerateFootstepAnimation(run);
    KavMaster& rig = MakeWalkingRig(8);
    SkeletonRecord& walk = *rig.records.record;
    MoFlow& flow = *rig.sources.moflow;
    flow.AddScript("run", 1);
    for (const SkeletonRecord* motion : {&walk, &run, &walk})
        flow.activeScript->AddSnippet(&AddClip(flow, *motion, "clip.kav"));
    flow.ActivateTransitions();
    // The points are those chosen by ActivateTransitions, so neither motion flow mode nor
    // ComputeAnimation is needed here.
    const TranInfo &in = *flow.activeScript->GetTranInfoFrom(0),
                   &out = *flow.activeScript->GetTranInfoFrom(1);
    // If the run is entered at its frame 10 over 15 frames, it may be left at frame 25 at the
    // earliest.
    EXPECT_GE(out.sourceStart, in.destStart + in.length);
}

// Its floor drifts. Who climbed stairs would fall where a cycle is cut and begins anew.
TEST_F(ScriptPlaying, RepeatsARecordingAtItsOwnHeightUnlessItIsCutUpTheStairs) {
    // A rise of 12 stands for the drift of a recording and one of 48 for stairs. Each is repeated
    // once with a transition and once with a plain cut.
    for (const float rise : {12.f, 48.f}) {
        KavMaster& rig = MakeWalkingRig(8);
        rig.ConvertToFreeForm(true);
        SkeletonRecord& walk = *rig.records.record;
        for (int leg : {part::LeftLeg, part::RightLeg}) ClearLimbObjectSpaceKeys(walk, leg);
        float height = 0;
        // The sum grows from key to key, so the walk rises evenly: with 4 keys and a rise of 12
        // they are lifted by 3, 6, 9 and 12. Both heights of a key get the same value.
        for (VerticalKeyRecord& key : walk.verticalKeys.records.EditAll())
            key.comHeight = key.height += height += rise / walk.verticalKeys.records.size();
        MoFlow& flow = *rig.sources.moflow;
        Snippet& clip = AddClip(flow, walk, "walk.kav");
        flow.AddScript("walk", 1);
        for (int i = 0; i < 3; ++i) flow.activeScript->AddSnippet(&clip);
        flow.ActivateTransitions();
        // One snippet follows itself, so this single transition governs both joints of the script.
        TranInfo& way = clip.GetTransitionTo(&clip)->tranInfos[0];
        way.destStart = clip.start;
        EnterMotionFlowMode(rig);
        for (const int length : {10 * 160, 0}) {
            // The clip is left by just the length of the transition before its end, so the
            // transition is over when the clip is.
            way.sourceStart = clip.end - length;
            way.length = length;
            flow.ComputeAnimation(1, 0);
            // Measured 40 frames into an item, well behind a transition of 10 frames and at the
            // same pose each time.
            const auto heightIn = [&](int item) {
                return Place(rig, part::Pelvis, 0, flow.activeScript->items[item].startTime + 40 * 160).z;
            };
            // Items 0 and 2 are two repeats apart. A cut with a rise of 48 must therefore gain 96,
            // give or take 9.7; in the other three cases the height has to return within 0.1.
            const float climbed = length == 0 && rise > 20 ? 2 * rise : 0;
            EXPECT_NEAR(heightIn(2) - heightIn(0), climbed, 0.1f + 0.1f * climbed) << rise << ", " << length;
        }
    }
}

TEST_F(ScriptPlaying, StaysOnTheStairsWhereTheNextClipIsOnFlatGround) {
    constexpr float kStair = 12;
    // Four clips are walk, climb, walk, climb, so the flat walk has to go on at the height
    // reached, and the second climb starts from there.
    KavMaster& rig = MakeRigThatWalksAndClimbs(kStair, 4);
    MoFlow& flow = *rig.sources.moflow;
    flow.ComputeAnimation(1, 0);
    float highest = 0;
    for (int t = 0; t <= flow.GetEndFrame(); t += 160) {
        // The lower foot carries the body. It may sink less than 3 below the highest place it has
        // had so far, so falling back by even one stair of 12 fails.
        const float foot = std::min(Place(rig, part::LeftToes, 0, t).z, Place(rig, part::RightToes, 0, t).z);
        ASSERT_GT(foot, highest - 3) << t / 160;
        highest = std::max(highest, foot);
    }
    // Guards against passing on flat ground: the script must have climbed more than 60 in all.
    EXPECT_GT(highest, 5 * kStair);
}

// Stairs go up or down, behind a generated or a recorded walk, and once with a transition set by
// hand. In each case both feet are followed through the whole script.
TEST_F(ScriptPlaying, HoldsStandingFeetAtTheirHeightBeforeAndBehindStairs) {
    struct Case {
        float stair;
        bool isWalkRecorded = false, isOptimised = false;
    };
    for (const auto& [stair, isWalkRecorded, isOptimised] :
         {Case{12}, {-12}, {12, true}, {-12, true}, {-12, false, true}}) {
        KavMaster& rig = MakeRigThatWalksAndClimbs(stair, 3, isWalkRecorded);
        MoFlow& flow = *rig.sources.moflow;
        if (isOptimised) {  // it is entered while one foot is down a stair already
            // The walk is left at frame 92 and the climb entered at frame 33, over 15 frames,
            // instead of where ActivateTransitions would have it.
            TranInfo& way = flow.activeScript->GetTransitionFrom(0)->tranInfos[0];
            way.sourceStart = 92 * 160;
            way.destStart = 33 * 160;
            way.length = 15 * 160;
            flow.ComputeAnimation(1, 0);
        }
        for (int toes : {part::LeftToes, part::RightToes}) {
            Point3 stands = Place(rig, toes, 0, 0), last = stands;
            for (int t = 160; t <= flow.GetEndFrame(); t += 160) {
                const Point3 now = Place(rig, toes, 0, t);
                const Point3 way = now - std::exchange(last, now);
                // A foot that moves sideways by more than 0.3 in a frame is on its way, so its
                // place becomes the new reference and the height check is met at once. Only a foot
                // that stays is compared with where it last came to rest. The limit of 5 is less
                // than half a stair.
                if (std::hypot(way.x, way.y) > 0.3f) stands = now;
                EXPECT_NEAR(now.z, stands.z, 5) << t / 160 << " stair " << stair << " part " << toes << " "
                                                << isWalkRecorded << isOptimised;
            }
        }
    }
}

// There the transition begins between two frames, or a foot is lifted within one.
TEST_F(ScriptPlaying, GoesTheSameWayOverStairsAtEveryFrameRateIntoAClipThatWaits) {
    KavMaster& rig = MakeRigThatWalksAndClimbs(12, 3);
    MoFlow& flow = *rig.sources.moflow;
    Script& script = *flow.activeScript;
    // Without the first walk the script goes from the climb straight into the walk.
    script.DeleteSnippet(0);
    TranInfo& way = script.items[0].snippet->GetTransitionTo(script.items[1].snippet)->tranInfos[0];
    way.sourceStart = 92 * 160;
    // These are 5200 ticks, which is 32.5 frames of 160, so the clip is entered between two frames
    // at 30 frames a second.
    way.destStart = 26 * 200;  // as a foot comes down, in a clip that was made at another rate
    way.length = 15 * 160;
    way.destState = 0;
    // Recomputes the script at the current frame rate but samples at the same ticks each time, so
    // places with the same index belong together. The 130 frames reach beyond the transition,
    // which runs from frame 92 to 107.
    const auto see = [&] {
        flow.ComputeAnimation(1, 0);
        std::vector<Point3> places;
        for (int t = 0; t < 130 * 160; t += 5 * 160)
            for (int toes : {part::LeftToes, part::RightToes}) places.push_back(Place(rig, toes, 0, t));
        return places;
    };
    const std::vector<Point3> places = see();
    for (int rate : {60, 24, 15}) {
        SetFrameRate(rate);
        const std::vector<Point3> others = see();
        // Each time has two places, one for each foot: index 14 belongs to sample 7, which is
        // frame 35.
        for (std::size_t i = 0; i < places.size(); ++i)
            EXPECT_LT(Length(others[i] - places[i]), 4) << rate << " " << i / 2 * 5;
    }
}

// Who runs without arms has them where the one who stands has his: as if the clips were made to follow each
// other.
TEST_F(ScriptPlaying, SetsOffSoftlyFromAStandAlsoWhenTheTransitionWasOptimised) {
    const std::string file = testing::TempDir() + "child.kav";
    // The child differs in height and has no arms, so its poses cannot match those of the standing
    // rig part by part. It is saved first because the snippet below is loaded from that file.
    KavMaster& child = MakeRig({.height = 120, .arms = 0});
    SetFootsteps(*child.records.record, Running, 8);
    GenerateFootstepAnimation(*child.records.record);
    ASSERT_TRUE(child.SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
    KavMaster& rig = MakeRig();
    SkeletonRecord& own = *rig.records.record;
    own.freeForm = own.footsteps.allFreeForm = 1;
    // Two equal sets of keys, at frames 0 and 60, make a clip that stands still for 60 frames.
    for (int time : {0, 60 * 160}) KeyAllParts(own, time);
    MoFlow& flow = *rig.sources.moflow;
    Snippet &stand = AddClip(flow, *rig.records.record, "stand.kav"),
            &run = *flow.NewSnippet(file.c_str(), 0, 0, 1, 0);
    flow.AddScript("run", 1);
    for (Snippet* clip : {&stand, &run}) flow.activeScript->AddSnippet(clip);
    flow.ActivateTransitions();
    Transition& way = *stand.GetTransitionTo(&run);
    // Replaces the points that ActivateTransitions chose by optimised ones.
    stand.ComputeOptimalTransitionPoints(1, 10, 20, 20, &way, &stand, &run);
    // A transition of a few frames would throw the figure from its stand into the run.
    EXPECT_GT(way.length, 5 * 160);
}

// Notes where parts are while the flow drives the rig, turns the flow into keys, leaves the mode
// and compares. Once there are keys in every frame, once only the few that are needed.
TEST_F(ScriptPlaying, PlaysTheSameOnceItIsUnifiedIntoKeys) {
    const int parts[] = {part::Pelvis, part::LeftArm, part::LeftToes, part::RightToes};
    for (const bool inEveryFrame : {true, false}) {
        KavMaster& rig = MakeRigThatWalksRunsAndWalks();
        if (inEveryFrame) rig.CreateLayer(1, "over");
        MoFlow& flow = *rig.sources.moflow;
        std::vector<Point3> played;
        for (int t = 0; t <= flow.GetEndFrame(); t += 160)
            for (int part : parts) played.push_back(Place(rig, part, 0, t));
        // The parameters are shared by all callers, so keyAllParts is set back to 1 after use.
        GetUnifyMotionParams().keyAllParts = inEveryFrame;
        theHold.Accept("the flow");
        ExpectStepUndoable(rig, [&] { UnifyMotion(rig, 0, flow.GetEndFrame(), true); });
        GetUnifyMotionParams().keyAllParts = 1;
        // Outside the mode the rig plays its own keys, which are now those that the unification
        // made.
        ExitMotionFlowMode(rig);
        for (std::size_t i = 0; i < played.size(); ++i) {
            // Places were stored in fours, frame by frame: index 10 is frame 2, left toes. With
            // keys in every frame the pelvis and the arm must match within 0.1 and the toes within
            // 1; with few keys, 3 is allowed for each.
            const float limit = !inEveryFrame ? 3 : i % 4 < 2 ? 0.1f : 1;  // feet are held where they stand
            ASSERT_LT(Length(Place(rig, parts[i % 4], 0, int(i / 4) * 160) - played[i]), limit)
                << "frame " << i / 4 << " part " << parts[i % 4];
        }
    }
}

TEST_F(ScriptPlaying, GoesOverIntoALastClipThatWasCutBeforeThat) {
    KavMaster& rig = MakeRigThatWalksRunsAndWalks();
    MoFlow& flow = *rig.sources.moflow;
    const TranInfo& way = flow.activeScript->GetTransitionFrom(1)->tranInfos[0];
    // The last clip now ends where it is entered, so nothing of it is left to play after the
    // transition. The first item uses the same snippet and is cut along with it.
    flow.activeScript->items[2].snippet->end = way.destStart;
    flow.ComputeAnimation(1, 0);
    // The script still has to last until the transition is complete, and then holds that pose: ten
    // frames later nothing may have moved.
    const int end = flow.activeScript->items[2].startTime + way.length;
    EXPECT_EQ(flow.GetEndFrame(), end + 160);
    for (int part : {part::Pelvis, part::LeftToes, part::RightToes})
        EXPECT_LT(Length(Place(rig, part, 0, end + 1600) - Place(rig, part, 0, end)), 0.01f) << part;
}

TEST_F(ScriptPlaying, EndsWithTheClipThatWouldGoOverIntoTheNextForHours) {
    MoFlow& flow = *MakeRigThatWalksRunsAndWalks().sources.moflow;
    Snippet& walk = *flow.activeScript->items[0].snippet;
    // A transition of three hours is longer than a script may last, so the clips behind it have no
    // place in it.
    flow.activeScript->GetTransitionFrom(0)->tranInfos[0].length = 3 * 3600 * TicksPerSecond;
    flow.ComputeAnimation(1, 0);
    // What remains is the first clip at its full length, not cut at the point where it would have
    // been left, plus the frame behind its last pose.
    EXPECT_EQ(flow.GetEndFrame(), walk.end - walk.start + 160);
}

// Where the body was to stay, feet slide through the transition, and are held as keys of their own.
TEST_F(ScriptPlaying, HoldsTheSameFeetInFewKeysAsInAllFrames) {
    KavMaster& rig = MakeRigThatWalksRunsAndWalks();
    MoFlow& flow = *rig.sources.moflow;
    TranInfo* ways[2];
    // Both transitions get the same focus and a length of 20 frames, which gives the feet a long
    // way to slide.
    for (int item : {0, 1}) {
        ways[item] = &flow.activeScript->GetTransitionFrom(item)->tranInfos[0];
        ways[item]->focus = 1;
        ways[item]->length = 20 * 160;
    }
    ways[0]->sourceStart = 64 * 160;
    ways[1]->destStart = 24 * 160;
    // Ends the undo step here, so that the undoing in the loop stops at the flow with its changed
    // transitions.
    theHold.Accept("the flow");
    std::vector<Point3> toes[2];
    for (const int inEveryFrame : {0, 1}) {
        GetUnifyMotionParams().keyAllParts = inEveryFrame;
        UnifyMotion(rig, 0, flow.GetEndFrame(), true);
        ExitMotionFlowMode(rig);
        for (int t = 0; t <= flow.GetEndFrame(); t += 160)
            for (int side : {part::LeftToes, part::RightToes})
                toes[inEveryFrame].push_back(Place(rig, side, 0, t));
        // Takes back what this round did, so that the second one also starts from the flow and not
        // from the keys of the first.
        theHold.Undo();
        theHold.Undo();
    }
    GetUnifyMotionParams().keyAllParts = 1;
    // Both rounds sampled the same frames in the same order, so equal indices can be compared
    // directly.
    for (std::size_t i = 0; i < toes[0].size(); ++i)
        ASSERT_LT(Length(toes[0][i] - toes[1][i]), 5) << "frame " << i / 2;
}

TEST_F(ScriptPlaying, KeepsItsFeetInPlaceWhenAClipIsAddedThatComesTooLate) {
    constexpr int LATEST = 2 * 3600 * TicksPerSecond;
    KavMaster& rig = MakeRigThatWalksRunsAndWalks();
    MoFlow& flow = *rig.sources.moflow;
    Script& script = *flow.activeScript;
    for (int item : {0, 1}) script.GetTransitionFrom(item)->tranInfos[0].focus = 1;
    // The script is moved so that its third clip begins 40 frames before the limit of two hours.
    // That clip still fits, but one added behind it comes too late.
    script.startFrame = LATEST - script.items[2].startTime - 40 * 160;
    flow.ComputeAnimation(1, 0);
    // Kept as a value, since both samplings must cover the same frames even if the start times are
    // computed again.
    const int lastBegins = script.items[2].startTime;
    const auto toes = [&] {
        std::vector<Point3> places;
        for (int t = script.startFrame; t < lastBegins; t += 160)
            for (int side : {part::LeftToes, part::RightToes}) places.push_back(Place(rig, side, 0, t));
        return places;
    };
    const std::vector<Point3> before = toes();
    // The run is added once more as a fourth item, behind the walk that begins just before the
    // limit.
    script.AddSnippet(script.items[1].snippet);
    flow.ActivateTransitions();
    // The animation is continued from 30 frames into the third clip, not computed from the start,
    // so all that was sampled lies before this point and must stay within 0.01.
    flow.ContinueScriptAnimation(lastBegins + 30 * 160);
    const std::vector<Point3> after = toes();
    for (std::size_t i = 0; i < before.size(); ++i)
        ASSERT_LT(Length(after[i] - before[i]), 0.01f) << "frame " << i / 2;
}

}  // namespace
