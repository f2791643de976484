// Feet stand while one clip goes over into the next, in mixes as in motion flows.
#include <cmath>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "kavel/engine/clips/held_feet.h"
#include "kavel/engine/clips/transition_feet.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/script_path.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// The order counts: Play and GetTransition take everything from InAFlow on for a motion flow and
// the values before it for the mixer, so a new way to play belongs on its own side of that border.
// Failures print the value as its number.
enum class Played { Mixed, MixedAtBest, InAFlow, InAFlowThatWaits, InAFlowThatStops, InAShortFlow };

class FeetInTransitions : public RigTest {
  protected:
    // Puts two generated motions one behind the other and leaves the rig in the mode that plays
    // them. MakeMotion makes a rig of its own for each clip, so the rig that plays is made first
    // and kept by reference.
    KavMaster& Play(const std::string& first, const std::string& second, Played played) {
        KavMaster& rig = MakeRig();
        if (played >= Played::InAFlow) {
            MoFlow& flow = *rig.sources.moflow;
            flow.AddScript("both", 1);
            for (const std::string& name : {first, second}) {
                const SkeletonRecord& motion = *MakeMotion(name).records.record;
                // The snippet takes over this copy, while the original stays with the rig that
                // MakeMotion made. Start and end are therefore read from the original, as the copy
                // has been moved away by then.
                OwnedMotion copy(new SkeletonRecord(true, false));
                CopyAllLayers(*copy, motion);
                Snippet& clip = *flow.AddSnippetFromRecord((name + ".kav").c_str(), std::move(copy), 0, 0);
                clip.start = GetMotionStartTime(motion);
                clip.end = GetMotionEndTime(motion);
                flow.activeScript->AddSnippet(&clip);
            }
            // Both snippets must be in the script by now, as the next line already takes up the
            // transition between them.
            flow.ActivateTransitions();
            TranInfo& way = flow.activeScript->items[0].snippet->transitions.at(0)->tranInfos[0];
            // Both states are true but for the two ways that exist to clear one of them: the
            // waiting flow clears that of the second clip, the stopping flow that of the first.
            way.destState = played != Played::InAFlowThatWaits;
            way.sourceState = played != Played::InAFlowThatStops;
            // Times are in ticks, 160 to a frame, so this transition lasts 4 frames or 640 ticks.
            if (played == Played::InAShortFlow) way.length = 4 * 160;
            EnterMotionFlowMode(rig);
            // Comes after all changes to the transition, so that the computed animation has them.
            flow.ComputeAnimation(1, 0);
            return rig;
        }
        Mixer& mixer = *rig.sources.mixer;
        mixer.InsertTrackgroup(0);
        MXtrack& track = *mixer.trackgroups[0]->tracks[0];
        track.SetTrackType(kTransitionTrack);
        for (const std::string& name : {first, second}) {
            // The mixer gets its clips by path, so each motion goes through a file first. For a
            // pair such as walk and walk the same file is written twice and appended twice.
            const std::string path = testing::TempDir() + "feet_in_transitions_" + name + ".kav";
            EXPECT_TRUE(MakeMotion(name).SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
            EXPECT_TRUE(track.AppendClip(path.c_str(), 1, 0));
        }
        if (played == Played::MixedAtBest) {
            EXPECT_TRUE(track.OptimizeTransitions(15, 1, 0, 0));
        }
        EnterMixerMode(rig, true);
        return rig;
    }

    // The first clip plays once more, from so many frames behind the first transition. Returns when.
    static int PlayAgain(KavMaster& rig, int behind, int skipped) {
        // Both clips are in the script already, so the repeated one becomes items[2] and the
        // transition into it belongs to items[1]. The animation is computed twice: first to learn
        // when that clip would start, then with the transition moved.
        MoFlow& flow = *rig.sources.moflow;
        Script& script = *flow.activeScript;
        script.AddSnippet(script.items[0].snippet);
        flow.ActivateTransitions();
        flow.ComputeAnimation(1, 0);
        TranInfo& way = script.items[1].snippet->transitions.at(0)->tranInfos[0];
        // Moves the transition earlier by the time the third clip comes too late. If it would
        // start at frame 100, the first transition ends at frame 40 and behind is 20, that is 100
        // - 40 - 20 = 40 frames, which brings the start to frame 60.
        way.sourceStart -= script.items[2].startTime - flow.GetTransitionFeet().at(0).end - behind * 160;
        way.destStart += skipped * 160;
        flow.ComputeAnimation(1, 0);
        return script.items[2].startTime;
    }

    // In it, and as long as a foot may be on its way to its place behind it.
    static std::pair<int, int> GetTransition(KavMaster& rig, Played played) {
        // 30 frames, added to the end in both branches so that the checks also cover steps which
        // finish after the transition.
        constexpr int kBehind = 30 * 160;
        if (played >= Played::InAFlow) {
            const TransitionFeet feet = rig.sources.moflow->GetTransitionFeet().at(0);
            return {feet.start, feet.end + kBehind};
        }
        const auto& clips = rig.sources.mixer->trackgroups[0]->tracks[0]->transitions;
        const ClipTransitionTimes times(*clips.at(0).clip, *clips.at(1).clip);
        return {times.start, times.start + times.length + kBehind};
    }

  private:
    KavMaster& MakeMotion(const std::string& name) {
        // Each name stands for a gait and a number of footsteps. Standing is a walk with none,
        // which still leaves each side a first step to lengthen below.
        const std::map<std::string, std::pair<Gait, int>> gaits = {
            {"stand", {Walking, 0}}, {"walk", {Walking, 8}}, {"run", {Running, 8}}, {"jump", {Jumping, 8}}};
        KavMaster& rig = MakeRig();
        SetFootsteps(*rig.records.record, gaits.at(name).first, gaits.at(name).second);
        if (name == "stand")
            for (StepList& steps : rig.records.record->footsteps.sideLists) steps[0].duration = 60 * 160;
        // Has to follow the change of the durations, as the animation is made from the footsteps.
        // A standing figure thus gets 60 frames on both feet.
        GenerateFootstepAnimation(*rig.records.record);
        return rig;
    }
};

// Eight pairs, each played in four ways, with both legs checked in every frame of the transition
// and for 30 frames after it. A foot on the ground must stay about where it is, and no knee may
// snap from one frame to the next.
TEST_F(FeetInTransitions, StandOrStep) {
    constexpr float kToesDown = 0.7f, kFootDown = 1.5f, kSlide = 4, kKneeTurn = 0.5f;
    const std::pair<const char*, const char*> pairs[] = {
        {"walk", "walk"}, {"walk", "run"},   {"run", "walk"},   {"run", "stand"},
        {"stand", "run"}, {"walk", "stand"}, {"stand", "walk"}, {"jump", "walk"}};
    for (const auto& [first, second] : pairs)
        for (const Played played :
             {Played::Mixed, Played::MixedAtBest, Played::InAFlow, Played::InAFlowThatStops}) {
            SCOPED_TRACE(std::string(first) + " to " + second + ", played " + std::to_string(int(played)));
            KavMaster& rig = Play(first, second, played);
            const auto [start, end] = GetTransition(rig, played);
            for (int side = 0; side < 2; ++side) {
                const auto place = [&](int part, int link, int t) {
                    return rig.GetNode(part, link)->WorldMatrix(t).Translation();
                };
                const int leg = side == 0 ? part::RightLeg : part::LeftLeg,
                          toes = side == 0 ? part::RightToes : part::LeftToes;
                // The heights at time 0 serve as the ground for this leg, so both feet have to be
                // down when the first clip begins.
                const float ground = place(toes, 0, 0).z, ankle = place(leg, 2, 0).z;
                // Toes and ankle must both be low. A foot that rolls off, with its toes still on
                // the ground but its ankle 2 units higher than at the start, does not count as
                // down and may move.
                const auto isDown = [&](int t) {
                    return place(toes, 0, t).z < ground + kToesDown && place(leg, 2, t).z < ankle + kFootDown;
                };
                const auto knee = [&](int t) {
                    // Called only to bring the figure to time t, since the joint is read from the
                    // record's current posture. Without it both calls in a difference could read
                    // the same posture, and the check would see no turn.
                    place(leg, 2, t);
                    return rig.records.record->legs[side].current.joint[ElbowOrKnee];
                };
                float slide = 0;
                for (int t = start + 160; t <= end; t += 160) {
                    // The way adds up for as long as the foot is down in both frames, and starts
                    // again from 0 once it is up. A slow drag is found as well: 0.5 units a frame
                    // reach the limit of 4 after 8 frames.
                    slide = isDown(t - 160) && isDown(t)
                                ? slide + Length(place(toes, 0, t) - place(toes, 0, t - 160))
                                : 0;
                    EXPECT_LT(slide, kSlide) << "side " << side << " at " << t / 160;
                    EXPECT_LT(std::abs(knee(t) - knee(t - 160)), kKneeTurn)
                        << "side " << side << " at " << t / 160;
                }
            }
        }
}

// It stands where the second clip begins, and would be dragged along until it is lifted there.
TEST_F(FeetInTransitions, AFootThatFallsTooFarBehindTakesAStep) {
    constexpr float kToesDown = 0.7f;
    KavMaster& rig = Play("walk", "walk", Played::InAFlowThatWaits);
    const int end = rig.sources.moflow->GetTransitionFeet().at(0).end;
    const auto height = [&](int t) { return rig.GetNode(part::LeftToes, 0)->WorldMatrix(t).Translation().z; };
    // Looks at the ten frames from the end of the transition on. The left toes must stay as low as
    // at time 0, give or take the tolerance, so no step may be under way there.
    for (int t = end; t < end + 10 * 160; t += 160) EXPECT_LT(height(t), height(0) + kToesDown) << t / 160;
}

// Also where the next clip comes in with a foot in the air.
TEST_F(FeetInTransitions, AFigureThatStopsGetsBothFeetToTheirPlaces) {
    const auto findFeet = [&](int skipped) {
        KavMaster& rig = Play("walk", "stand", Played::InAFlow);
        // One frame before the repeated clip starts, which is the last moment that belongs to the
        // standing clip alone.
        const int t = PlayAgain(rig, 20, skipped) - 160;
        const auto place = [&](int part) { return rig.GetNode(part, 0)->WorldMatrix(t).Translation(); };
        // Feet are compared relative to the body, so it doesn't matter where in the scene the
        // figure has come to a stop.
        const Point3 body = place(part::Horizontal);
        return std::pair(place(part::RightToes) - body, place(part::LeftToes) - body);
    };
    const auto [right, left] = findFeet(0);
    // The first result has the next clip begin where its transition puts it, these have it begin
    // 10 and 20 frames later. What comes next must not change where the feet stand before it.
    for (int skipped : {10, 20}) {
        const auto [otherRight, otherLeft] = findFeet(skipped);
        EXPECT_LT(Length(otherRight - right) + Length(otherLeft - left), 0.1f) << skipped;
    }
}

// A crowd's script grows while it plays, also where feet are still on the way to their places.
TEST_F(FeetInTransitions, LeadOnAlikeInAScriptThatGrows) {
    KavMaster& rig = Play("walk", "run", Played::InAFlow);
    // With 0 frames behind, the walk returns just as the first transition ends, when feet may not
    // have reached their places yet.
    const int start = PlayAgain(rig, 0, 0);
    const auto findToes = [&] {
        std::vector<Point3> toes;
        // 41 frames, from one before the start of the third clip to 39 after it. Right and left
        // toes alternate, so i / 2 below is the number of the frame within this range.
        for (int t = start - 160; t < start + 40 * 160; t += 160)
            for (int part : {part::RightToes, part::LeftToes})
                toes.push_back(rig.GetNode(part, 0)->WorldMatrix(t).Translation());
        return toes;
    };
    const std::vector<Point3> whole = findToes();
    // The whole script was sampled before this, as the animation is now computed anew from the
    // start of the third clip. Toes must come out within half a unit of where they were.
    rig.sources.moflow->ContinueScriptAnimation(start);
    TellPathChanged(rig);
    const std::vector<Point3> grown = findToes();
    for (std::size_t i = 0; i < whole.size(); ++i) EXPECT_LT(Length(grown[i] - whole[i]), 0.5f) << i / 2;
}

// It follows one standing foot and then the other, which are on both sides of its way.
TEST_F(FeetInTransitions, ABodyThatTurnsDoesNotJerkFromFootToFoot) {
    constexpr float kShareOfLeg = 0.015f;
    KavMaster& rig = Play("walk", "walk", Played::InAFlow);
    MoFlow& flow = *rig.sources.moflow;
    flow.activeScript->items[0].snippet->transitions.at(0)->tranInfos[0].angle = 40;
    flow.ComputeAnimation(1, 0);
    const auto body = [&](int t) { return rig.GetNode(part::Horizontal, 0)->WorldMatrix(t).Translation(); };
    const TransitionFeet feet = flow.GetTransitionFeet().at(0);
    // The sum is the change of the body's step between two neighbouring frames. Positions 10, 12,
    // 14 give 0 however fast the body goes, while 10, 12, 15 give 1. The limit grows with the leg,
    // so it holds for figures of other sizes.
    for (int t = feet.start; t <= feet.end; t += 160)
        EXPECT_LT(Length(body(t + 160) - 2 * body(t) + body(t - 160)),
                  kShareOfLeg * rig.records.record->legs[0].totalLength)
            << t / 160;
}

// One foot has just come down where the other one is about to.
TEST_F(FeetInTransitions, AFootThatStepsBetweenClipsOutOfStepIsNotThrownForward) {
    constexpr float kShareOfLeg = 0.25f;
    KavMaster& rig = Play("walk", "walk", Played::InAFlow);
    MoFlow& flow = *rig.sources.moflow;
    TranInfo& way = flow.activeScript->items[0].snippet->transitions.at(0)->tranInfos[0];
    // The walk leaves its frame 45 for frame 27 of the same walk, within 10 frames. These times
    // are set by hand to get the two clips out of step, and the animation has to be computed again
    // to follow them.
    way.sourceStart = 45 * 160;
    way.destStart = 27 * 160;
    way.length = 10 * 160;
    flow.ComputeAnimation(1, 0);
    for (int leg : {part::RightLeg, part::LeftLeg}) {
        const auto foot = [&](int t) { return rig.GetNode(leg, 2)->WorldMatrix(t).Translation(); };
        for (int t = way.sourceStart; t <= way.sourceStart + way.length; t += 160)
            EXPECT_LT(Length(foot(t + 160) - 2 * foot(t) + foot(t - 160)),
                      kShareOfLeg * rig.records.record->legs[0].totalLength)
                << t / 160;
    }
}

// The transition has only 4 frames, and the toes may rise by no more than a tenth of the leg's
// length in them. A foot lifted as high as in an unhurried step would have to shoot up and down.
TEST_F(FeetInTransitions, AStepThatHasLittleTimeStaysLow) {
    constexpr float kShareOfLeg = 0.1f;
    KavMaster& rig = Play("walk", "stand", Played::InAShortFlow);
    const TransitionFeet feet = rig.sources.moflow->GetTransitionFeet().at(0);
    for (int toes : {part::RightToes, part::LeftToes}) {
        const auto height = [&](int t) { return rig.GetNode(toes, 0)->WorldMatrix(t).Translation().z; };
        for (int t = feet.start; t <= feet.end; t += 160)
            EXPECT_LT(height(t), height(0) + kShareOfLeg * rig.records.record->legs[0].totalLength)
                << t / 160;
    }
}

// The second clip has the right foot elsewhere, where it slips for a frame: it leapt there all the way.
TEST_F(FeetInTransitions, AFootThatSlipsIsNotTakenForOneInTheAir) {
    // The folder goes in as a global of the script, because the raw string below cannot have a
    // path put into it.
    run_script(("folder = \"" + testing::TempDir() + "\"").c_str());
    // Each clip keys the foot at frames 0, 40, 41 and 80. With 30 ahead it stands at 30 and slips
    // to 33 between frames 40 and 41; with 0 it never moves. The transition meets frame 10 of the
    // second clip at frame 20, so the slip shows between frames 50 and 51.
    run_script(R"(
        function stand ahead file {
            rig = (kavel.createNew 180 0 [0, 0, 0]).controller
            foot = kavel.getNode rig #rleg link:3
            place = foot.position
            for way in #[[0, ahead], [40, ahead], [41, ahead * 1.1], [80, ahead * 1.1]] {
                within animate:true time:way[1] {
                    kavel.setTransform foot #pos [place[1] + way[2], place[2], place[3]] true
                    for part in #[#spine, #vertical, #horizontal, #turn] {
                        kavel.setKey (kavel.getNode rig part) true true true
                    }
                    for part in #[#lleg, #rleg] { kavel.setSlidingKey (kavel.getNode rig part link:3) }
                }
            }
            kavel.saveKavFile rig (folder + file)
            resetScene()
        }
        stand 0 "together.kav"
        stand 30 "apart.kav"
        rig = (kavel.createNew 180 0 [0, 0, 0]).controller
        both = addScript rig.motionFlow "both"
        for file in #["together.kav", "apart.kav"] {
            addSnippet both (newSnippet rig.motionFlow (folder + file) [20, 20])
        }
        way = both.snippets[1].transitions[1].tranInfos[1]
        way.sourceStart = 20
        way.destStart = 10
        way.length = 10
        rig.motionFlow.activeScript = both
        rig.motionMode = true
    )");
    INode* foot = CollectSceneRigs().at(0)->GetNode(part::RightLeg, 2);
    const auto place = [&](int frame) { return foot->WorldMatrix(frame * 160).Translation(); };
    // Makes sure that the foot has covered most of the 30 units between the clips; one that stayed
    // behind would pass the check of single frames below.
    EXPECT_GT(place(60).x, place(20).x + 25);
    // The slip itself is 3 units, well below the limit, whereas crossing the whole distance in one
    // frame would be about 30.
    for (int frame = 21; frame <= 60; ++frame)
        EXPECT_LT(Length(place(frame) - place(frame - 1)), 10) << frame;
}

// The first path ends at frame 10 and the second begins at 10.5, so frames 8 to 12 lie on both
// sides of the gap. The second gives the foot no raise of its own and must carry on the one it
// finds.
TEST(HeldFeet, StayWhereATransitionBeginsBetweenTwoFrames) {
    constexpr float kRaised = 20;
    const std::vector<FlowPathSample> path(20);
    FootSlide raised, stays;
    raised.legs[0].own = {{0, kRaised, 0, 0}};
    stays.legs[0].left = {1};
    HeldFeet held;
    held.Add(path, raised, 0, 10, 0);
    held.Add(path, stays, 10.5f, 20, 0);
    for (int frame = 8; frame < 13; ++frame) {
        // A fresh figure for each frame, so that what was held in one frame can't add to the next.
        const auto figure = KeylessFigure();
        RunForwardKinematics(*figure, true);
        const auto height = [&] { return GetLimbEndPosition(figure->legs[0]).y; };
        const float before = height();
        held.Hold(part::RightLeg, frame * 160, *figure);
        // Hold changes the posture, and the end of the leg is only measured anew after the
        // kinematics have run again. Height is y in the record, unlike the z of scene nodes above.
        RunForwardKinematics(*figure, true);
        EXPECT_NEAR(height() - before, kRaised, 0.1f) << "in frame " << frame;
    }
}

}  // namespace
