// Clips on tracks become one motion.
#include <cmath>
#include <vector>

#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/sources/clip_source.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/edit/hold.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/mixer/mixing.h"

namespace {

using namespace kavel;

// Checks the motion that the mixer makes of clips on one or more tracks, and the keys that a
// mixdown makes of it. Most comparisons sample the same parts twice, before and after a change,
// and limit the farthest distance between the two lists. Asking for a place is also what brings
// the rig to that time, so the order of the samples matters: several tests visit other times in
// between to show that no earlier frame has left its mark. Where a weight is written straight into
// a curve during play, the mixer is marked dirty before the next sample.
constexpr int kBody[] = {part::Pelvis,   part::Head,    part::LeftArm,
                         part::RightArm, part::LeftLeg, part::RightLeg};

// The order counts for those who index into a sample: the head is entry 1 of six.
const std::vector<int> kParts(std::begin(kBody), std::end(kBody));

TEST_F(Mixing, AClipAloneIsShownAsItIs) {
    KavMaster& rig = MakeWalkingRig(6);
    const int end = GetMotionEndTime(*rig.records.record);
    // Taken while the rig still plays its own motion, as the measure for the mixer.
    const std::vector<Point3> alone = Places(rig, kParts, 0, end);
    const std::string path = SaveMotion(rig, "mix_walk.kav");
    Mixer& mixer = *rig.sources.mixer;
    MXtrack& track = AddTrack(mixer, kLayerTrack);
    ASSERT_TRUE(track.AppendClip(path.c_str(), 1, 0));
    EnterMixerMode(rig, true);
    const std::vector<Point3> mixed = Places(rig, kParts, 0, end);
    EXPECT_LT(Farthest(alone, mixed), 0.05f);
    const int parts = int(kParts.size());
    // Goes backwards and asks for one sample at a time. The result must match the forward pass
    // exactly, so nothing may depend on which frame came before.
    for (int i = int(mixed.size()) / parts - 1; i >= 0; --i)  // a straight leg shows the last digit
        EXPECT_EQ(Places(rig, kParts, i * 800, i * 800),
                  std::vector<Point3>(mixed.begin() + i * parts, mixed.begin() + (i + 1) * parts))
            << "frames depend on those shown before: " << i * 5;

    // Later, and half as fast.
    MXclip& clip = *track.rowA[0];
    clip.MoveClip(1600);
    clip.ScaleClip(2);
    // After the shift and the stretch, source time t is shown at 1600 + 2 * t. For t = 1600 that
    // is 4800, and the head at the source time is entry 1600 / 800 * 6 + 1 = 13.
    for (int t = 0; t < end; t += 1600)
        EXPECT_LT(Length(Place(rig, part::Head, 1600 + 2 * t) - alone[t / 800 * 6 + 1]), 0.3f) << t;
    // One undo for the stretch and one for the move, after which the clip must play as at first.
    theHold.Undo();
    theHold.Undo();
    EXPECT_LT(Farthest(alone, Places(rig, kParts, 0, end)), 0.05f);
}

TEST_F(Mixing, ClipsFitTheFigureThatAMotionFileBrings) {
    KavMaster &tall = MakeWalkingRig(6), &rig = MakeWalkingRig(6);
    const std::string own = SaveMotion(rig, "own_walk.kav");
    // The height is changed in figure mode, and the rig that loads its file later has the old
    // height until then.
    EnterFigureMode(tall);
    tall.SetHeight(tall.GetHeight() * 1.3f, 1);
    ExitFigureMode(tall, false);
    MXtrack& track = AddTrack(*rig.sources.mixer, kLayerTrack);
    ASSERT_TRUE(track.AppendClip(own.c_str(), 1, 0));
    // Looks the clip up anew each time instead of holding a reference, as loading and undoing may
    // change what the track holds.
    const auto fits = [&rig] {
        const MXclip& clip = *rig.sources.mixer->trackgroups[0]->tracks[0]->rowA[0];
        return static_cast<const RsvrClip&>(*clip.source).FitsFigure(*rig.records.record);
    };
    ASSERT_TRUE(LoadMotionFile(rig, SaveMotion(tall, "tall_walk.kav").c_str(),
                               {.options = {.MatchFileStructure = 1}, .promptMode = ReportNothing}));
    EXPECT_NEAR(rig.GetHeight(), tall.GetHeight(), 0.1f);
    EXPECT_TRUE(fits());
    // Undo brings the old height back, and the clip has to be fitted again along with it, not just
    // when the file is loaded.
    theHold.Undo();
    EXPECT_LT(rig.GetHeight(), tall.GetHeight() - 1);
    EXPECT_TRUE(fits());
}

TEST_F(Mixing, ATailThatItsFileLacksSwaysAsTheFigureCarriesIt) {
    KavMaster& walker = MakeWalkingRig(6);
    enum Added { Before, Meanwhile, Afterwards };
    // Builds the same rig three times over, with the clip appended at a different moment in
    // relation to the change of the tail.
    const auto play = [&](Added added) {
        const std::string path =
            SaveMotion(walker, (std::to_string(added) + ".kav").c_str());  // rigs share what they read
        KavMaster& rig = MakeRig({.tailLinks = 3});
        MXtrack& track = AddTrack(*rig.sources.mixer, kLayerTrack);
        const auto add = [&](Added when) {
            // The append runs just at the chosen moment. At the other two the left side is true
            // already and the call is skipped.
            EXPECT_TRUE(when != added || track.AppendClip(path.c_str(), 1, 0));
        };
        add(Before);
        EnterFigureMode(rig);
        // Turns the base of the tail in figure mode, so the figure itself changes and not an
        // animation of it.
        run_script((std::string("kavel.setTransform (findNode \"") + rig.GetNode(part::Tail, 0)->Name() +
                    "\") #rotation (quat 0.1 0.2 0.3 0.9) false")
                       .c_str());
        add(Meanwhile);
        ExitFigureMode(rig, false);
        add(Afterwards);
        EnterMixerMode(rig, true);
        return Places(rig, {part::Tail}, 0, 90 * 160);
    };
    // Here the clip arrives when the figure is finished, so it can't have picked up an older tail.
    // The other two orders must give the same.
    const std::vector<Point3> expected = play(Afterwards);
    EXPECT_LT(Farthest(play(Before), expected), 0.01f);
    EXPECT_LT(Farthest(play(Meanwhile), expected), 0.01f);
}

TEST_F(Mixing, BesideItsClipsTheRigStandsAsTheyLeaveIt) {
    KavMaster& rig = MakeWalkingRig(6);
    const int end = GetMotionEndTime(*rig.records.record);
    const std::vector<Point3> first = Places(rig, kParts, 0, 0), last = Places(rig, kParts, end, end);
    const std::string path = SaveMotion(rig, "mix_walk.kav");
    Mixer& mixer = *rig.sources.mixer;
    MXtrack& track = AddTrack(mixer, kLayerTrack);
    ASSERT_TRUE(track.AppendClip(path.c_str(), 1, 0));
    track.rowA[0]->MoveClip(1600);
    EnterMixerMode(rig, true);
    // The clip was moved by 1600 and ends at about end + 1600, so this is well beyond it.
    const int later = end + 16000;
    const auto at = [&](int t) { return Places(rig, kParts, t, t); };
    EXPECT_LT(Farthest(last, at(later)), 0.05f);
    EXPECT_LT(Farthest(first, at(0)), 0.05f);
    // Asked a second time after a visit to the start. If the rig just kept the pose shown last, it
    // would now stand as the clip begins.
    EXPECT_LT(Farthest(last, at(later)), 0.05f);
}

TEST_F(Mixing, AnArmMovesAboveAWalk) {
    const RigStructure withProp = {.props = {1}};
    KavMaster& rig = MakeWalkingRig(6, withProp);
    const std::string walk = SaveMotion(rig, "mix_walk.kav");
    // The right arm is missing because the upper track drives it, and the head isn't compared here
    // either.
    const std::vector<int> others = {part::Pelvis, part::LeftArm, part::LeftLeg, part::RightLeg};
    const std::vector<Point3> alone = Places(rig, others, 0, 9600);
    const auto reach = [&] {
        return Length(Place(rig, part::Prop1, 2400) - Place(rig, part::RightArm, 2400));
    };
    const float held = reach();
    KavMaster& waving = MakeMovingRig(withProp);
    // Moves the prop 40 units away in the upper clip's file. If that track drove the prop, its
    // distance from the hand would change visibly.
    for (PropKeyRecord& key : waving.records.record->props[0].keys.records.EditAll())
        for (Point& point : key.points) point.y += 40;
    const std::string wave = SaveMotion(waving, "mix_wave.kav");
    Mixer& mixer = *rig.sources.mixer;
    ASSERT_TRUE(AddTrack(mixer, kLayerTrack).AppendClip(walk.c_str(), 1, 0));
    MXtrack& above = AddTrack(mixer, kLayerTrack, {part::RightArm, part::RightFingers});
    ASSERT_TRUE(above.AppendClip(wave.c_str(), 1, 0));
    EnterMixerMode(rig, true);
    EXPECT_LT(Farthest(alone, Places(rig, others, 0, 9600)), 0.05f);
    MXclip& clip = *above.rowA[0];
    const auto bend = [&] {
        // The comma matters: Place brings the rig to time 2400 first, and then the joint is read
        // from the record's current pose.
        return Place(rig, part::RightArm, 2400), rig.records.record->arms[0].current.joint[ElbowOrKnee];
    };
    EXPECT_NEAR(reach(), held, 0.01f) << "the track above doesn't drive what the hand holds";
    const float waved = bend();
    EXPECT_NEAR(waved, clip.Motion().arms[0].current.joint[ElbowOrKnee], 1e-4f);
    // Muting the upper track shows what the walk below does with the same joint, which is needed
    // for the mean further down.
    above.SetMute(1);
    const float walked = bend();
    above.SetMute(0);
    clip.weightCurve = WeightCurve();
    // A curve without keys gives its default weight. With a waved bend of 1.0 and a walked one of
    // 0.4, half the weight has to give 0.7.
    clip.weightCurve.defaultWeight = 0.5f;
    mixer.SetDirty(true);
    EXPECT_NEAR(bend(), (waved + walked) / 2, 1e-3f);
}

TEST_F(Mixing, APoseIsRepeatedInEveryFrame) {
    KavMaster& rig = MakeRig();
    rig.SetKey(0, rig.GetNode(part::RightArm, 0), 0, 0, 0);
    const std::string pose = SaveMotion(rig, "pose.kav");
    for (int type : {kLayerTrack, kTransitionTrack})
        for (int length : {160, 1}) {  // a tick in former files
            MXtrack& track = AddTrack(*rig.sources.mixer, type);
            ASSERT_TRUE(track.AppendClip(pose.c_str(), 1, 0));
            MXclip& clip = *track.rowA[0];
            // One key has no length of its own, so the clip is given one frame.
            EXPECT_EQ(clip.globend, 160);
            clip.globend = length;
            clip.selected = 1;
            ASSERT_TRUE(track.CycleSelectedClip(20 * 160, true));
            // Twenty frames take about twenty copies, spread over both rows. If the length of one
            // tick were taken as it is, it would be 3200.
            EXPECT_NEAR(int(track.rowA.size() + track.rowB.size()), 20, 1) << type << ", " << length;
        }
}

TEST_F(Mixing, TheNeckGoesWithTheHead) {
    KavMaster& rig = MakeWalkingRig(6);
    const std::string walk = SaveMotion(rig, "mix_walk.kav");
    KavMaster& nodding = MakeMovingRig();
    // A unit quaternion about z. Its half angle has a sine of 0.5, which is 30 degrees, so the
    // neck turns by 60.
    for (HeadKeyRecord& key : nodding.records.record->headKeys.records.EditAll())
        key.neck.rotations[0] = {0, 0, 0.5f, std::sqrt(0.75f)};
    const std::string nod = SaveMotion(nodding, "mix_nod.kav");
    Mixer& mixer = *rig.sources.mixer;
    ASSERT_TRUE(AddTrack(mixer, kLayerTrack).AppendClip(walk.c_str(), 1, 0));
    MXtrack& above = AddTrack(mixer, kLayerTrack);
    ASSERT_TRUE(above.AppendClip(nod.c_str(), 1, 0));
    EnterMixerMode(rig, true);
    const auto bend = [&](float weight) {
        above.rowA[0]->weightCurve = WeightCurve();
        above.rowA[0]->weightCurve.defaultWeight = weight;
        mixer.SetDirty(true);
        Place(rig, part::Head, 2400);
        // Twice the arc sine of z gives the angle back: for 0.5 that is 1.047 radians, or 60
        // degrees.
        return 2 * std::asin(rig.records.record->neck.current.rotations[0].z);
    };
    const float walked = bend(0), nodded = bend(1);
    EXPECT_GT(nodded - walked, 0.5f);
    EXPECT_NEAR(bend(0.5f), (walked + nodded) / 2, 1e-3f);
    // Switching off the head in the filter takes the neck along, so even at full weight the walk
    // below shows through.
    mixer.trackgroups[1]->SetFilter(part::Head, 0);
    EXPECT_NEAR(bend(1), walked, 1e-4f) << "the neck alone can't be chosen";
}

TEST_F(Mixing, ATrackOfLittleWeightIsTheSameWhateverWasShownBefore) {
    KavMaster& rig = MakeWalkingRig(8);
    const std::string path = SaveMotion(rig, "mix_walk.kav");
    Mixer& mixer = *rig.sources.mixer;
    MXtrack& track = AddTrack(mixer, kTransitionTrack);
    ASSERT_TRUE(track.AppendClip(path.c_str(), 1, 0) && track.AppendClip(path.c_str(), 1, 0));
    track.weightCurve.defaultWeight = 0.3f;
    EnterMixerMode(rig, true);
    // Ten frames before the end of the second clip, so a transition lies between this time and
    // frame 0.
    const int late = track.rowB[0]->globend - 1600;
    const std::vector<Point3> places = Places(rig, kParts, late, late);
    Place(rig, part::Head, 0);
    for (int t : {0, late}) {
        Place(rig, part::Head, t);
        // Marks the mix as stale while the rig stands at t, so it is worked out anew with that
        // pose as the one shown last.
        mixer.SetDirty(true);
        EXPECT_LT(Farthest(places, Places(rig, kParts, late, late)), 0.01f) << t;
    }
    // Another one above it goes its own way.
    MXtrack& above = AddTrack(mixer, kTransitionTrack);
    ASSERT_TRUE(above.AppendClip(path.c_str(), 1, 0) && above.AppendClip(path.c_str(), 1, 0));
    // The shift puts the transition of the upper track at another time than that of the lower, so
    // the two can't share what they remember.
    above.rowA[0]->MoveClip(3200);
    above.weightCurve.defaultWeight = 0.5f;
    mixer.SetDirty(true);
    const std::vector<Point3> both = Places(rig, kParts, late, late);
    Place(rig, part::Head, 0);
    EXPECT_LT(Farthest(both, Places(rig, kParts, late, late)), 0.01f) << "two tracks";
}

// The balance of the body moves them too.
TEST_F(Mixing, LegsThatNoTrackDrivesAreTheSameWhateverWasShownBefore) {
    KavMaster& rig = MakeWalkingRig(6);
    const std::string walk = SaveMotion(rig, "mix_walk.kav");
    const std::string pose = SaveMotion(MakeMovingRig(), "mix_pose.kav");
    Mixer& mixer = *rig.sources.mixer;
    ASSERT_TRUE(AddTrack(mixer, kLayerTrack, {part::Vertical, part::Horizontal, part::Turn})
                    .AppendClip(walk.c_str(), 1, 0));
    // Between them the two tracks drive the trunk and the head. The legs are in neither filter,
    // yet follow when the body is shifted for balance.
    ASSERT_TRUE(AddTrack(mixer, kLayerTrack, {part::Spine, part::Head}).AppendClip(pose.c_str(), 1, 0));
    EnterMixerMode(rig, true);
    const std::vector<Point3> places = Places(rig, kParts, 800, 800);
    // Comes to frame 5 from an earlier time and from two later ones. The undriven legs may not
    // carry over anything from there.
    for (int t : {0, 2400, 4800}) {
        Place(rig, part::Head, t);
        EXPECT_LT(Farthest(places, Places(rig, kParts, 800, 800)), 0.01f) << t;
    }
}

TEST_F(Mixing, WhatNoTrackDrivesStandsAsTheRigsOwnMotionBegins) {
    KavMaster& rig = MakeWalkingRig(6);
    const std::string walk = SaveMotion(rig, "mix_walk.kav");
    const std::vector<Point3> start = Places(rig, kParts, 0, 0);
    // Leaves the rig in a pose from the middle of the walk, so that entering the mixer with
    // whatever is on show would be noticed.
    Place(rig, part::Head, 4800);
    EnterMixerMode(rig, true);
    const auto expectStill = [&](const char* what) {
        // The times are out of order on purpose of the check: a pose left over from the sample
        // before would differ from the start.
        for (int t : {4800, 0, 2400})
            EXPECT_LT(Farthest(start, Places(rig, kParts, t, t)), 0.05f) << what << t;
    };
    expectStill("without tracks at ");
    Mixer& mixer = *rig.sources.mixer;
    MXtrack& track = AddTrack(mixer, kLayerTrack);
    expectStill("without clips at ");
    ASSERT_TRUE(track.AppendClip(walk.c_str(), 1, 0));
    // Shows that the clip really moves the rig. Otherwise standing still when muted would prove
    // nothing.
    EXPECT_GT(Farthest(start, Places(rig, kParts, 4800, 4800)), 50);
    track.SetMute(1);
    expectStill("muted at ");
    track.SetMute(0);
    // Shows the walk once more before the undo, so that its pose would be seen if it stayed
    // behind.
    Place(rig, part::Head, 4800);
    theHold.Undo();
    expectStill("after undo at ");
}

TEST_F(Mixing, FeetStayOverTheGroundWhereAClipFadesIn) {
    std::vector<std::string> clips;
    for (const Gait gait : {Walking, Jumping}) {
        KavMaster& rig = MakeRig();
        SetFootsteps(*rig.records.record, gait, 8);
        GenerateFootstepAnimation(*rig.records.record);
        clips.push_back(SaveMotion(rig, gait == Walking ? "walk.kav" : "jump.kav"));
    }
    KavMaster& rig = MakeRig();
    Mixer& mixer = *rig.sources.mixer;
    // Each clip gets a track group of its own, so the jump lies above the walk and not behind it.
    for (const std::string& clip : clips) AddTrack(mixer, kLayerTrack).AppendClip(clip.c_str(), 0, 0);
    WeightCurve& fade = mixer.trackgroups[1]->tracks[0]->rowA[0]->weightCurve;
    // The upper clip's weight goes from 0 to 1 within the first 60 frames, which are the ones
    // checked below. Mixing two leg poses can put a foot lower than either clip has it.
    fade.SetWeightAtTime(0, 0);
    fade.SetWeightAtTime(1, 60 * 160);
    EnterMixerMode(rig, true);
    for (int t = 0; t < 60 * 160; t += 160)
        for (int toes : {part::LeftToes, part::RightToes}) EXPECT_GT(Place(rig, toes, t).z, -1) << t / 160;
}

TEST_F(Mixing, AMixdownWithFewKeysPlaysAsTheMixDid) {
    KavMaster& rig = MakeWalkingRig(6);
    const std::string walk = SaveMotion(rig, "mix_walk.kav");
    KavMaster& running = MakeRig();
    SetFootsteps(*running.records.record, Running, 6);
    GenerateFootstepAnimation(*running.records.record);
    const std::string run = SaveMotion(running, "mix_run.kav");
    const std::string wave = SaveMotion(MakeMovingRig(), "mix_wave.kav");
    Mixer& mixer = *rig.sources.mixer;
    MXtrack& legs = AddTrack(mixer, kTransitionTrack);
    ASSERT_TRUE(legs.AppendClip(walk.c_str(), 1, 0) && legs.AppendClip(run.c_str(), 1, 0) &&
                legs.AppendClip(walk.c_str(), 1, 0));
    MXclip& first = *legs.rowA[0];
    first.SetTrimTimes(first.trimstart + 7 * 160, first.trimend);  // it begins between its keys
    MXtrack& above = AddTrack(mixer, kLayerTrack, {part::RightArm, part::RightFingers});
    ASSERT_TRUE(above.AppendClip(wave.c_str(), 1, 0));
    // The arm's clip begins in the course of the others, so the mixdown has to cope with an arm
    // that is driven for part of the time.
    above.rowA[0]->MoveClip(40 * 160);
    EnterMixerMode(rig, true);
    for (int type : {kTransitionTrack, kLayerTrack}) {  // on this one the figure jumps back to its start
        // The second round starts with the mixdown of the first still on show, so the live mix has
        // to come back before it is sampled.
        mixer.SetRawMixMode();
        legs.SetTrackType(type);
        Interval range;
        // Worked out after the track type is set, so sampling and counting use the range that
        // belongs to this round.
        mixer.ComputeInterval(range, true);
        const auto places = [&] { return Places(rig, kParts, range.Start(), range.End()); };
        const std::vector<Point3> mixed = places();
        ASSERT_TRUE(mixer.Mixdown(0, 1, 6, 1, 2.9f));
        // From here on the same samples read the keyed result instead of the live mix.
        mixer.SetMixdownMode();
        // Each part stays within a degree. A hand hangs from some four that may add up.
        EXPECT_LT(Farthest(mixed, places()), 5) << type;
        // Fewer keys than half the frames proves that keys were left out. A range of 96 frames
        // allows at most 47.
        EXPECT_LT(mixer.MixdownAnim().spine.keys.track->GetNumKeys(),
                  (range.End() - range.Start()) / 160 / 2);
    }
}

// Slowed down, a clip has its keys between frames.
TEST_F(Mixing, AFootThatIsLiftedTurnsWithFewKeysAsItDid) {
    KavMaster& running = MakeRig();
    SetFootsteps(*running.records.record, Running, 6);
    GenerateFootstepAnimation(*running.records.record);
    KavMaster& rig = MakeRig();
    Mixer& mixer = *rig.sources.mixer;
    MXtrack& track = AddTrack(mixer, kLayerTrack);
    ASSERT_TRUE(track.AppendClip(SaveMotion(running, "mix_run.kav").c_str(), 1, 0));
    // A key on frame 1 moves to 1.7 * 160 = 272 ticks, between the frames at 160 and 320.
    track.rowA[0]->ScaleClip(1.7f);
    EnterMixerMode(rig, true);
    // Samples every frame instead of every fifth, since a foot is off the ground briefly and an
    // error there would slip through.
    const auto toes = [&] {
        return Places(rig, {part::LeftToes, part::RightToes}, 0, track.rowA[0]->globend, 1);
    };
    const std::vector<Point3> mixed = toes();
    ASSERT_TRUE(mixer.Mixdown(0, 0, 6, 0, 2.9f));
    mixer.SetMixdownMode();
    EXPECT_LT(Farthest(mixed, toes()), 2);
}

// Both clips begin in one place, which the feet left in between.
TEST_F(Mixing, FeetAreHeldWhereAClipCutsInAboveAnother) {
    KavMaster& running = MakeRig();
    SetFootsteps(*running.records.record, Running, 8);
    GenerateFootstepAnimation(*running.records.record);
    const std::string run = SaveMotion(running, "mix_run.kav"),
                      walk = SaveMotion(MakeWalkingRig(8), "mix_walk.kav");
    KavMaster& rig = MakeRig();
    Mixer& mixer = *rig.sources.mixer;
    ASSERT_TRUE(AddTrack(mixer, kLayerTrack).AppendClip(run.c_str(), 1, 0));
    MXtrack& above = AddTrack(mixer, kTransitionTrack);
    ASSERT_TRUE(above.AppendClip(walk.c_str(), 1, 0));
    // Drops the first 18 frames of the walk. Until it begins the run below is seen, and its feet
    // have moved on by then, so there is a cut from one place to another.
    above.rowA[0]->SetTrimTimes(18 * 160, above.rowA[0]->trimend);
    EnterMixerMode(rig, true);
    const auto feet = [&] { return Places(rig, {part::LeftLeg, part::RightLeg}, 0, 60 * 160, 1); };
    const std::vector<Point3> mixed = feet();
    ASSERT_TRUE(mixer.Mixdown(0, 1, 6, 0, 2.9f));
    mixer.SetMixdownMode();
    // Feet that were held across the cut in the keyed motion, or slid over from one place to the
    // other, would be far from the live mix.
    EXPECT_LT(Farthest(mixed, feet()), 3);
}

// The second clip waits in the middle of a stride until it begins.
TEST_F(Mixing, AFootThatHangsInTheAirIsNotHeldThere) {
    KavMaster& rig = MakeRig();
    SetFootsteps(*rig.records.record, Running, 6);
    GenerateFootstepAnimation(*rig.records.record);
    const std::string run = SaveMotion(rig, "mix_run.kav");
    Mixer& mixer = *rig.sources.mixer;
    MXtrack& track = AddTrack(mixer, kTransitionTrack);
    ASSERT_TRUE(track.AppendClip(run.c_str(), 1, 0) && track.AppendClip(run.c_str(), 1, 0));
    track.rowA[0]->SetTransFocus(1);
    MXclip& second = *track.rowB[0];
    // The start of the run is cut off, so the first pose of the clip has a foot in the air.
    second.SetTrimTimes(second.trimstart + 14 * 160, second.trimend);
    EnterMixerMode(rig, true);
    const auto feet = [&] { return Places(rig, {part::LeftLeg, part::RightLeg}, 0, second.globend, 1); };
    const std::vector<Point3> mixed = feet();
    ASSERT_TRUE(mixer.Mixdown(0, 1, 6, 0, 2.9f));
    mixer.SetMixdownMode();
    // Holding that foot as if it stood would take it away from where the mix has it.
    EXPECT_LT(Farthest(mixed, feet()), 4);
}

TEST_F(Mixing, IsKeyedAsItIsOnARigThatHadNoMotion) {
    const std::string walk = SaveMotion(MakeWalkingRig(6), "mix_walk.kav");
    KavMaster& rig = MakeRig();
    Mixer& mixer = *rig.sources.mixer;
    ASSERT_TRUE(AddTrack(mixer, kLayerTrack).AppendClip(walk.c_str(), 1, 0));
    EnterMixerMode(rig, true);
    // The horizontal part is sampled beside the pelvis, so the track of the body's travel is
    // compared directly too.
    const auto places = [&] { return Places(rig, {part::Horizontal, part::Pelvis}, 0, 9600); };
    const std::vector<Point3> mixed = places();
    ASSERT_TRUE(mixer.Mixdown(1, 0, 6, 0, 2.9f));
    mixer.SetMixdownMode();
    // Much closer than the limits for mixdowns with few keys, as the motion has to come out as it
    // was.
    EXPECT_LT(Farthest(mixed, places()), 0.05f);
}

// An upper body that bows over the feet of another clip: the hips go back, and the feet stay where they are.
TEST_F(Mixing, BalanceKeepsABowingBodyOverItsFeet) {
    KavMaster& rig = MakeWalkingRig(6);
    const std::string stand = SaveMotion(rig, "mix_stand.kav");
    KavMaster& bowing = MakeMovingRig();
    for (int t : {0, 4800}) {
        INode* spine = bowing.GetNode(part::Spine, 0);
        // The bow of 0.8 radians, about 46 degrees, is added to the rotation the spine has at this
        // time, and both keys get it, so the body stays bowed in between.
        const Quat bow = QFromAngAxis(0.8f, Point3(1, 0, 0)) * bowing.GetKavelRotation(t, spine, 0);
        bowing.SetKavelRotation(bow, t, spine, 1);
    }
    const std::string bow = SaveMotion(bowing, "mix_bow.kav");
    Mixer& mixer = *rig.sources.mixer;
    ASSERT_TRUE(AddTrack(mixer, kLayerTrack).AppendClip(stand.c_str(), 1, 0));
    // The upper body comes from the bowing figure, while the hips and legs are left to the clip
    // below.
    ASSERT_TRUE(AddTrack(mixer, kLayerTrack, {part::Spine, part::Head, part::LeftArm, part::RightArm})
                    .AppendClip(bow.c_str(), 1, 0));
    EnterMixerMode(rig, true);
    struct Stance {
        Point3 hips, head, feet[2];
    };
    const auto stance = [&](int t) {
        return Stance{Place(rig, part::Pelvis, t),
                      Place(rig, part::Head, t),
                      {Place(rig, part::LeftLeg, t), Place(rig, part::RightLeg, t)}};
    };
    for (int t : {800, 2400}) {
        SCOPED_TRACE(t);
        // Without balance first, to have the stance that the correction starts from.
        mixer.SetBalanceMute(1);
        const Stance alone = stance(t);
        Point3 lean = alone.head - alone.hips;
        lean.z = 0;
        // The head has to be well ahead of the hips, measured over the ground, or there would be
        // nothing to balance.
        ASSERT_GT(Length(lean), 20);
        mixer.SetBalanceMute(0);
        const Stance balanced = stance(t);
        const Point3 shift = balanced.hips - alone.hips;
        // The part of the shift along the lean. For a lean of (30, 0, 0) and a shift of (-4, 0, 0)
        // it is -120 / 30 = -4, so the hips went back.
        EXPECT_LT(Dot(shift, lean) / Length(lean), -1);
        for (int foot = 0; foot < 2; ++foot) EXPECT_LT(Length(balanced.feet[foot] - alone.feet[foot]), 0.1f);

        // Without weight nothing happens. At the ends of the ratio the body gives way only ahead, along x, or
        // only sideways.
        mixer.balanceWeightCurve.defaultWeight = 0;
        // The weight was written straight into the curve, and without this the balanced pose could
        // still be shown.
        mixer.SetDirty(true);
        EXPECT_LT(Length(stance(t).hips - alone.hips), 0.01f);
        mixer.balanceWeightCurve.defaultWeight = 1;
        mixer.SetBalanceLateralRatio(0);
        EXPECT_LT(std::abs(stance(t).hips.y - alone.hips.y), 0.1f);
        mixer.SetBalanceLateralRatio(1);
        EXPECT_LT(std::abs(stance(t).hips.x - alone.hips.x), 0.1f);
        // Puts the ratio in the middle again, so the next time isn't measured with a body that
        // gives way sideways only.
        mixer.SetBalanceLateralRatio(0.5f);
    }
}

}  // namespace
