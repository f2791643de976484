// Whatever a mix is made into plays as it did, on rigs of any figure and with layers.
#include <random>

#include "kavel/engine/clips/transition_feet.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/footsteps/motion_unification.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/controllers/control.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/script/parser.h"
#include "platform/windows/user.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Mixes are put together at random but repeatably from seeds. The usual course is to record where
// the nodes are while the mix plays, turn the mix into keys in some way, and measure how far the
// nodes have moved from there. Tolerances are small where each frame gets a key, and larger where
// few keys have to do.
class BakedMixes : public RigTest {
  protected:
    // Both ends are included: Any(1, 3) is 1 plus a remainder of 0, 1 or 2. The standard fixes the
    // output of mt19937 for a seed, but not that of its distributions, hence the remainder. The
    // low end must not be above the high one.
    int Any(int low, int high) { return low + int(random() % unsigned(high - low + 1)); }
    // The draws follow the order of the statements. Adding or moving one changes the figures, and
    // what is drawn after them, for each seed used below.
    RigStructure AnyStructure() {
        RigStructure structure;
        structure.height = Any(0, 1) ? 180 : 150;
        structure.spineLinks = Any(1, 5);
        structure.neckLinks = Any(1, 3);
        structure.legLinks = Any(3, 4);
        structure.tailLinks = Any(0, 4);
        structure.ponytailLinks[0] = Any(0, 2);
        structure.fingers = Any(1, 5);
        structure.fingerLinks = Any(1, 3);
        structure.toes = Any(1, 5);
        structure.props[0] = Any(0, 1);
        return structure;
    }
    // It bends, turns and carries off what lies below.
    void AddMovingLayer(KavMaster& rig) {
        rig.CreateLayer(rig.NumLayers() + 1, "moves");
        // Taken after the layer is created, as the rig's current record is then that of the new
        // layer.
        SkeletonRecord& layer = *rig.records.record;
        const auto turned = [&](Rotation& rotation) { rotation = RandomTurn(random, 0.2f) * rotation; };
        for (int time : {0, 2400, 4800}) {
            // The posture is evaluated at the time, then changed as it appears, and last turned
            // into its difference from the layer below. A layer stores this difference, so the
            // keys may be set only after DiffSkeletonPostures.
            EvaluatePosture(layer, time);
            for (LimbRecord& arm : layer.arms) turned(arm.current.upperRotation);
            for (Rotation& link : layer.spine.current.rotations) turned(link);
            turned(layer.turnCurrent.rotation);
            for (int axis = 0; axis < 3; ++axis) layer.comMatrix.origin[axis] += Any(0, 9);
            layer.horizontalCurrent.position = layer.comMatrix.origin;
            DiffSkeletonPostures(layer, *layer.layerBelow, layer);
            // Keys just for the parts that were changed above. The mask covers all link tracks, so
            // a part with separate tracks gets a complete key.
            for (int part :
                 {part::Vertical, part::Horizontal, part::Turn, part::Spine, part::LeftArm, part::RightArm})
                SetPartKeyAtTime(layer, part, time, SetKeyOnly, GetPartAllLinkTracksMask(layer, part));
        }
        // The changes went straight into the layer's record, so the rig must evaluate afresh.
        rig.evaluation.evalValid = 0;
    }
    std::string SaveMotion(KavMaster& rig) {
        // The counter gives each file of a test its own name, since clips of several motions are
        // used side by side.
        const std::string path = testing::TempDir() + "motion" + std::to_string(++files) + ".kav";
        // An EXPECT, because the fatal checks can be used only in functions that return nothing.
        EXPECT_TRUE(rig.SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
        return path;
    }
    void FillMix(Mixer& mixer, const std::vector<std::string>& motions) {
        // The limit is drawn again before each pass. The first group is made in any case, as 0 is
        // below the least limit; a second needs a draw of 2 or 3, and a third needs another draw
        // of 3.
        for (int i = 0; i < Any(1, 3); ++i) {
            mixer.InsertTrackgroup(i);
            MXtrackgroup& group = *mixer.trackgroups[i];
            // Two times in three an upper group gives up the body's tracks and the legs, so that
            // these come from below and the mix has several sources at once.
            if (i > 0 && Any(0, 2))
                for (int part : {part::Vertical, part::Horizontal, part::Turn, part::LeftLeg, part::RightLeg})
                    group.filter.Set(part, 0);
            MXtrack& track = *group.tracks[0];
            // The type is set before clips are added, and it also decides below where weights go:
            // to the clips of a layer track, but to a transition track as a whole.
            track.SetTrackType(Any(0, 1) ? kTransitionTrack : kLayerTrack);
            for (int clips = Any(1, 3); clips > 0; --clips)
                ASSERT_TRUE(track.AppendClip(motions[Any(0, int(motions.size()) - 1)].c_str(), Any(0, 1), 0));
            track.ForEachClip([&](MXclip& clip) {
                // One clip in three or so is stretched or shortened, to between 0.7 and 1.5 times
                // its length.
                if (!Any(0, 2)) clip.ScaleClip(0.7f + 0.1f * Any(0, 8));
                if (track.tracktype == kLayerTrack) clip.SetWeightAtTime(Any(0, 40) * 160, 0.1f * Any(0, 10));
            });
            if (track.tracktype == kTransitionTrack)
                track.SetWeightAtTime(Any(0, 100) * 160, 0.1f * Any(0, 10));
        }
    }

    using Places = std::vector<Point3>;
    // Places of the nodes at every third frame of the range, both ends possible. Nodes that a
    // figure lacks are skipped, so the number of places depends on the figure, and two lists fit
    // only if they come from the same figure and range.
    static Places SeeAll(KavMaster& rig, const Interval& range, bool withCentre = true) {
        const auto isSeen = [&](int part) {
            // Footprints are no part of the posture. The tracks of the centre of mass can be left
            // out where only the visible body matters.
            return part != part::Footprints && (withCentre || !IsBodyTrackPartId(part));
        };
        Places places;
        for (int t = range.Start(); t <= range.End(); t += 3 * 160)
            for (int part = 0; part < part::StandardCount; ++part)
                for (int link = 0; link < kMaxLinks && isSeen(part); ++link)
                    if (INode* node = rig.GetNode(part, link))
                        places.push_back(node->WorldMatrix(t).Translation());
        return places;
    }
    static float Farthest(const Places& a, const Places& b) {
        // A difference in size is a failure by itself. The loop then stays within the shorter
        // list, so that the test can go on without reading past an end.
        EXPECT_EQ(a.size(), b.size());
        float farthest = 0;
        for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i)
            farthest = std::max(farthest, Length(a[i] - b[i]));
        return farthest;
    }

    std::mt19937 random;
    int files = 0;
};

TEST_F(BakedMixes, PlayAsTheMixDidOnAnyRig) {
    for (unsigned seed : {1, 4, 8, 25, 47}) {
        SCOPED_TRACE(seed);
        random.seed(seed);
        // The elements in braces are evaluated from left to right, so the three figures are drawn
        // in a fixed order for each seed. The motions come from figures other than the rig that
        // plays them.
        const std::vector<std::string> motions = {SaveMotion(MakeWalkingRig(5, AnyStructure())),
                                                  SaveMotion(MakeMovingRig(AnyStructure())),
                                                  SaveMotion(MakeWalkingRig(4, AnyStructure()))};
        KavMaster& rig = MakeMovingRig(AnyStructure());
        for (int i = 1; i <= Any(0, 2); ++i) rig.CreateLayer(i, "above");
        Mixer& mixer = *rig.sources.mixer;
        FillMix(mixer, motions);
        Interval range;
        mixer.ComputeInterval(range, true);
        // Three frames more at both ends, where no clip plays. What the mix shows there has to be
        // in the keys as well.
        range = Interval(range.Start() - 480, range.End() + 480);  // beside all clips, too
        // Recorded before the mixer takes over, as the state to which the undos at the end must
        // return.
        const Places own = SeeAll(rig, range);
        EnterMixerMode(rig, true);
        // Moved away from where its clips lie, so a mixdown that forgets the place of the mix is
        // off by more than 200 units.
        MoveWholeRig(rig, {200, 100, 30});
        const Places mix = SeeAll(rig, range);

        // The first argument chooses between few keys and one in each frame. The sparse version
        // may differ by up to 2 units, the dense one must match. Both are compared with the same
        // recording of the mix.
        ASSERT_TRUE(mixer.Mixdown(0, 0, 6, 0, 2.9f));
        mixer.SetMode(Mixer::MixdownMode);
        EXPECT_LT(Farthest(mix, SeeAll(rig, range)), 2) << "with few keys";
        ASSERT_TRUE(mixer.Mixdown(1, 0, 6, 0, 2.9f));
        EXPECT_LT(Farthest(mix, SeeAll(rig, range)), 0.01f);
        ExitMixerMode(rig, true);
        // Copied outside the mixer mode, so that what is seen next are the rig's own keys. No
        // layer above may stay active, even if the rig had some before.
        mixer.CopyMixdownToKavel();
        EXPECT_FALSE(rig.IsUpperLayerActive()) << "keys in the former layers would not be seen";
        // Back to the mix itself, so the comparison after the mode is entered again sees the clips
        // and not the mixdown.
        mixer.SetMode(Mixer::RawMix);
        EXPECT_LT(Farthest(mix, SeeAll(rig, range)), 0.01f);
        EnterMixerMode(rig, true);
        EXPECT_LT(Farthest(mix, SeeAll(rig, range)), 0.01f) << "the mix itself, after it was copied";
        // Two steps back have to restore the motion that the rig had before it played the mix.
        for (int i = 0; i < 2; ++i) theHold.Undo();
        EXPECT_LT(Farthest(own, SeeAll(rig, range)), 0.01f);

        // Each motion is also copied directly from its clip, without a mixdown. The range is
        // computed anew as it depends on the clip, and the mode is left before comparing so that
        // the copied keys are seen.
        for (const std::string& motion : motions) {
            mixer.ClearMixer();
            mixer.InsertTrackgroup(0);
            ASSERT_TRUE(mixer.trackgroups[0]->tracks[0]->AppendClip(motion.c_str(), 1, 0));
            EnterMixerMode(rig, true);
            mixer.ComputeInterval(range, true);
            const Places clip = SeeAll(rig, range);
            mixer.CopyClipSourceToKavel(mixer.trackgroups[0]->tracks[0]->rowA[0].get());
            ExitMixerMode(rig, true);
            EXPECT_LT(Farthest(clip, SeeAll(rig, range)), 0.01f);
        }
    }
}

// Clips of any length, with gaps between them: a transition may be a long way, or two clips may lie above
// each other.
TEST_F(BakedMixes, HoldFeetWhereTheMixHasThem) {
    random.seed(145);
    const std::vector<std::string> motions = {SaveMotion(MakeWalkingRig(5)), SaveMotion(MakeMovingRig())};
    KavMaster& rig = MakeMovingRig(AnyStructure());
    Mixer& mixer = *rig.sources.mixer;
    FillMix(mixer, motions);
    int gap = 0;
    // Changed after filling, so that each track blends its clips, whatever FillMix chose.
    mixer.ForEachTrack([](MXtrack& track) { track.SetTrackType(kTransitionTrack); });
    mixer.ForEachClip([&](MXclip& clip) {
        const int last = clip.orgend / 160, first = Any(0, last);
        // In about half of the cases a clip is cut. The end may be the same frame as the start,
        // which leaves the shortest possible piece; otherwise it is a later or equal frame, never
        // one before the start.
        if (Any(0, 1)) clip.SetTrimTimes(first * 160, (Any(0, 1) ? first : Any(first, last)) * 160);
        // The sum grows from clip to clip and is not reset for the next track, so the clips are
        // spread irregularly.
        clip.MoveClip((gap += Any(0, 40)) * 160);
    });
    EnterMixerMode(rig, true);
    Interval range;
    // The range is taken after the clips were cut and moved, as both change where the mix begins
    // and ends.
    mixer.ComputeInterval(range, true);
    MoveWholeRig(rig, {200, 100, 30});
    const Places mix = SeeAll(rig, range);
    ASSERT_TRUE(mixer.Mixdown(Any(0, 1), 1, 6, 0, 2.9f));
    mixer.SetMode(Mixer::MixdownMode);
    EXPECT_LT(Farthest(mix, SeeAll(rig, range)), 3);
}

// A mixdown replaces an earlier one that lies elsewhere, and undo and redo have to bring back the
// right one of the two along with its place.
TEST_F(BakedMixes, AreRedoneWhereTheyLay) {
    KavMaster& rig = MakeMovingRig();
    Mixer& mixer = *rig.sources.mixer;
    mixer.InsertTrackgroup(0);
    ASSERT_TRUE(mixer.trackgroups[0]->tracks[0]->AppendClip(SaveMotion(rig).c_str(), 1, 0));
    ASSERT_TRUE(mixer.Mixdown(1, 0, 0, 0, 2.9f));
    mixer.SetMode(Mixer::MixdownMode);
    EnterMixerMode(rig, true);
    MoveWholeRig(rig, {200, 100, 0});  // the next one lies where the mix does
    ASSERT_TRUE(mixer.Mixdown(1, 0, 0, 0, 2.9f));
    const Places mixdown = SeeAll(rig, {0, 4800});
    theHold.Undo();
    // The move by 200 and 100 is a distance of about 224 on the ground. After the undo the first
    // mixdown is shown at its old place, so it must be more than 200 away.
    EXPECT_GT(Farthest(mixdown, SeeAll(rig, {0, 4800})), 200);
    theHold.Redo();
    EXPECT_LT(Farthest(mixdown, SeeAll(rig, {0, 4800})), 0.01f);
}

// A mixdown with few keys of one unchanged clip should find the clip's keys again: as many, at the
// same times and with the same tension.
TEST_F(BakedMixes, NeedNoMoreKeysThanASingleClip) {
    KavMaster& walker = MakeWalkingRig(8);
    // Made into free form before saving, so that the clip holds plain keys and no footsteps.
    walker.ConvertToFreeForm(0);
    const std::string walk = SaveMotion(walker);
    KavMaster& rig = MakeRig();
    Mixer& mixer = *rig.sources.mixer;
    mixer.InsertTrackgroup(0);
    ASSERT_TRUE(mixer.trackgroups[0]->tracks[0]->AppendClip(walk.c_str(), 0, 0));
    ASSERT_TRUE(mixer.Mixdown(0, 0, 6, 0, 2.9f));
    for (int part : {part::Spine, part::Head, part::Pelvis, part::LeftArm, part::LeftLeg, part::RightLeg}) {
        const KeyTrack& own = *GetPartKeyTrack(*walker.records.record, part);
        const KeyTrack& mixed = *GetPartKeyTrack(mixer.MixdownAnim(), part);
        // Stops here if the counts differ, since the loop uses one index for both tracks.
        ASSERT_EQ(mixed.GetNumKeys(), own.GetNumKeys()) << part;
        for (int i = 0; i < own.GetNumKeys(); ++i) {
            EXPECT_EQ(mixed.keys[i].time, own.keys[i].time);
            EXPECT_EQ(mixed.keys[i].tcb.tension, own.keys[i].tcb.tension)
                << part << " at " << own.keys[i].time;
        }
    }
}

// A foot that stands is held by all the keys that it gets meanwhile: else it would seem to have taken more
// steps.
TEST_F(BakedMixes, StandOnTheFootstepsOfTheirClips) {
    // Two copies of the same walk or run follow each other on a transition track. The result is
    // converted back to footsteps, whose number tells whether a standing foot was cut into several
    // steps.
    for (const Gait gait : {Walking, Running}) {
        KavMaster& walker = MakeRig();
        SetFootsteps(*walker.records.record, gait, 9);
        GenerateFootstepAnimation(*walker.records.record);
        const std::string clip = SaveMotion(walker);
        KavMaster& rig = MakeRig();
        Mixer& mixer = *rig.sources.mixer;
        mixer.InsertTrackgroup(0);
        MXtrack& track = *mixer.trackgroups[0]->tracks[0];
        track.SetTrackType(kTransitionTrack);
        for (int i : {0, 1}) ASSERT_TRUE(track.AppendClip(clip.c_str(), 1, 0)) << i;
        int found = 0;  // one more or less where the one clip goes over into the other
        // The dense mixdown comes first because its count is the measure for the sparse one. Its
        // own check compares the number with itself.
        for (int keyEveryFrame : {1, 0}) {
            ASSERT_TRUE(mixer.Mixdown(keyEveryFrame, 0, 0, 0, 180));
            mixer.CopyMixdownToKavel();
            rig.ConvertToFootSteps(0, 1);
            const int steps = rig.records.record->footsteps.count;
            if (keyEveryFrame) found = steps;
            EXPECT_NEAR(steps, found, 1) << gait;
        }
    }
}

// The feet of a transition that another clip covers are nobody's business.
TEST_F(BakedMixes, HoldOnlyFeetThatAreSeen) {
    const std::string walk = SaveMotion(MakeWalkingRig(8));
    KavMaster& rig = MakeRig();
    Mixer& mixer = *rig.sources.mixer;
    // The lower group blends three walks, and the upper one lies over it with three more. What the
    // lower feet do during their transitions can't be seen there, and must not pull at the feet
    // that are.
    for (int i : {0, 1}) {
        mixer.InsertTrackgroup(i);
        MXtrack& track = *mixer.trackgroups[i]->tracks[0];
        if (i == 0) track.SetTrackType(kTransitionTrack);
        for (int clips = 3; clips > 0; --clips) ASSERT_TRUE(track.AppendClip(walk.c_str(), 0, 0));
    }
    mixer.ForEachClip([&](MXclip& clip) { clip.SetTransFocus(NoFootPlants); });
    for (auto& clip : mixer.trackgroups[1]->tracks[0]->rowA) clip->MoveClip(8 * 160);
    EnterMixerMode(rig, true);
    // Begins eight frames in, where the shifted upper track starts, and ends with its last clip,
    // to look just at the time that the upper clips cover.
    const Interval range(8 * 160, mixer.trackgroups[1]->tracks[0]->rowA.back()->globend);
    const Places mix = SeeAll(rig, range);
    ASSERT_TRUE(mixer.Mixdown(1, 1, 6, 0, 2.9f));
    mixer.SetMode(Mixer::MixdownMode);
    EXPECT_LT(Farthest(mix, SeeAll(rig, range)), 0.01f);
}

TEST_F(BakedMixes, LinksKeepKeysOfTheirOwnInACopiedClip) {
    const std::string motion = testing::TempDir() + "links_apart.kav";
    // The script builds a rig whose arm links have keys at different times: link 2 at frames 0, 10
    // and 30, link 3 at 0, 15 and 30, link 4 at 0, 20 and 30. A clip from it keeps its motion only
    // if the copy leaves these times apart.
    run_script(("com = (kavel.createNew 180 0 [0, 0, 0]).controller\n"
                "com.sepArmsTracks = true\n"
                "for link in range 2 4 {\n"
                "    for t in #[0f, 5f * link, 30f] {\n"
                "        turned = quat 0 (t / 60f) 0.3 0.9\n"
                "        within animate:true time:t {\n"
                "            kavel.setTransform (kavel.getNode com #rarm link:link) #rotation turned true\n"
                "        }\n"
                "    }\n"
                "}\n"
                "kavel.saveKavFile com \"" +
                motion + "\"")
                   .c_str());
    // The rig that takes the clip has joined arm tracks, so the copy must change the setting as
    // well as the keys, and the undo must restore both.
    KavMaster& rig = MakeWalkingRig(4);
    const auto see = [&] { return SeeAll(rig, Interval(0, 4800), false); };
    const Places former = see();
    Mixer& mixer = *rig.sources.mixer;
    mixer.InsertTrackgroup(0);
    MXtrack& track = *mixer.trackgroups[0]->tracks[0];
    ASSERT_TRUE(track.AppendClip(motion.c_str(), 0, 0));
    EnterMixerMode(rig, true);
    const Places mixed = see();
    ExitMixerMode(rig, true);
    mixer.CopyClipSourceToKavel(track.rowA[0].get());
    EXPECT_LT(Farthest(mixed, see()), 0.01f);
    EXPECT_TRUE(GetSeparateTracks(*rig.records.record, part::RightArm));
    theHold.Undo();
    EXPECT_LT(Farthest(former, see()), 0.01f);
    EXPECT_FALSE(GetSeparateTracks(*rig.records.record, part::RightArm));
}

// A clip has all layers of its motion. Its centre of mass, a mere mark, follows the spine that is shown.
TEST_F(BakedMixes, PlayTheLayersOfTheirClips) {
    for (unsigned seed : {1, 2, 3, 4}) {
        SCOPED_TRACE(seed);
        random.seed(seed);
        const Interval range(0, 4800);
        const auto see = [&](KavMaster& rig) { return SeeAll(rig, range, false); };
        // Odd seeds use a walk with footsteps, even ones a free motion, so layers are tried on
        // both.
        KavMaster& rig = seed % 2 ? MakeWalkingRig(6) : MakeMovingRig();
        const Places base = see(rig);
        for (int i = Any(1, 2); i > 0; --i) AddMovingLayer(rig);
        if (seed == 3) {  // its feet stay where the base has them
            for (int leg : {part::LeftLeg, part::RightLeg}) rig.SetLimbRetargetState(leg, true);
            rig.RetargetToBaseLayer(false);
        }
        // The topmost layer is switched off. The recording below is made without it, so the clip
        // must leave it out too.
        if (seed == 4) {
            AddMovingLayer(rig);
            rig.SetLayerActive(rig.NumLayers(), false);
        }
        const std::string motion = SaveMotion(rig);
        const Places own = see(rig);
        // Makes sure that the layers do something: if they hardly moved the body, a clip of the
        // base alone would pass the comparisons that follow.
        ASSERT_GT(Farthest(base, own), 5);

        KavMaster& other = MakeRig();
        Mixer& mixer = *other.sources.mixer;
        mixer.InsertTrackgroup(0);
        MXtrack& track = *mixer.trackgroups[0]->tracks[0];
        ASSERT_TRUE(track.AppendClip(motion.c_str(), 0, 0));
        EnterMixerMode(other, true);
        EXPECT_LT(Farthest(own, see(other)), 0.01f);
        // Dense and sparse mixdowns of a clip with layers. Few keys may stray up to 4 units here,
        // as the layers add movement of their own.
        for (const int keyPerFrame : {1, 0}) {
            ASSERT_TRUE(mixer.Mixdown(keyPerFrame, 0, 6, 0, 2.9f));
            mixer.SetMode(Mixer::MixdownMode);
            EXPECT_LT(Farthest(own, see(other)), keyPerFrame ? 0.01f : 4);
        }
        ExitMixerMode(other, true);
        mixer.CopyClipSourceToKavel(track.rowA[0].get());
        EXPECT_LT(Farthest(own, see(other)), 0.01f);

        // A script begins at a place of its own.
        MoFlow& flow = *other.sources.moflow;
        flow.NewSnippet(motion.c_str(), 0, 0, 1, 0);
        flow.AddScript("clips", 1);
        flow.activeScript->AddSnippet(flow.GetSnippet(0));
        EnterMotionFlowMode(other);
        // The shift between the first node at time 0 in the recording and in the script. It can be
        // measured only once the script plays, and the animation is computed again afterwards for
        // the new start to take effect.
        flow.activeScript->startPos = own[0] - see(other)[0];
        flow.ComputeAnimation(1, 0);
        EXPECT_LT(Farthest(own, see(other)), 0.05f);
    }
}

// Its feet were brought down to the ground from where they are as the motion begins, not the clip.
TEST_F(BakedMixes, PlayClipsAsBeforeFromFilesOfTheirOwn) {
    // Writes a trimmed clip of a layered walk to a file that holds just what was played, and
    // compares the clip that then plays with the former one.
    random.seed(2);
    KavMaster& mover = MakeWalkingRig(6);
    AddMovingLayer(mover);
    const std::string motion = SaveMotion(mover);
    KavMaster& rig = MakeRig();
    Mixer& mixer = *rig.sources.mixer;
    mixer.InsertTrackgroup(0);
    MXtrack& track = *mixer.trackgroups[0]->tracks[0];
    ASSERT_TRUE(track.AppendClip(motion.c_str(), 1, 0));
    // Cuts off the first ten frames, so that the clip begins at another posture than its motion
    // does. Then it is put at 0, and the range is read from the clip itself.
    track.rowA[0]->SetTrimTimes(10 * 160, track.rowA[0]->trimend);
    track.rowA[0]->SetGlobalStart(0);  // as long as all of the file
    EnterMixerMode(rig, true);
    const Interval range(track.rowA[0]->globstart, track.rowA[0]->globend);
    const Places played = SeeAll(rig, range);
    for (const int keyPerFrame : {1, 0}) {
        mixdownOptions.keyPerFrame = keyPerFrame;
        // The name is arranged before baking, since the function asks for the file by a dialog
        // while it runs.
        User::ChooseFile({testing::TempDir() + "as_played" + std::to_string(keyPerFrame) + ".kav"});
        ASSERT_TRUE(mixer.BakeClipToFile(*mixer.trackgroups[0], *track.rowA[0]));
        EXPECT_LT(Farthest(played, SeeAll(rig, range)), keyPerFrame ? 0.05f : 2);
        // Brings back the clip from the original file, so that the sparse bake starts from the
        // same state as the dense one.
        theHold.Undo();
        EXPECT_LT(Farthest(played, SeeAll(rig, range)), 0.01f);
    }
    // These options are global and would otherwise stay changed for later tests.
    mixdownOptions = {};
}

// So does a script of clips. They were made for other figures, whose parts they have no keys for.
TEST_F(BakedMixes, ScriptsOfClipsPlayTheSameAsKeys) {
    for (unsigned seed : {6, 8}) {
        SCOPED_TRACE(seed);
        random.seed(seed);
        const std::vector<std::string> motions = {SaveMotion(MakeWalkingRig(5, AnyStructure())),
                                                  SaveMotion(MakeMovingRig(AnyStructure())),
                                                  SaveMotion(MakeWalkingRig(6, AnyStructure()))};
        KavMaster& rig = MakeMovingRig(AnyStructure());
        if (Any(0, 1)) rig.CreateLayer(1, "above");
        MoFlow& flow = *rig.sources.moflow;
        for (const std::string& motion : motions) flow.NewSnippet(motion.c_str(), 0, 0, 1, 0);
        flow.AddScript("clips", 1);
        // Four clips from three motions, so at least one motion occurs twice, possibly right after
        // itself.
        for (int i = 0; i < 4; ++i) flow.activeScript->AddSnippet(flow.GetSnippet(Any(0, 2)));
        flow.ActivateTransitions();
        for (const int keyAllParts : {1, 0}) {
            EnterMotionFlowMode(rig);
            MoveWholeRig(rig, {200, 100, 30});
            // The end is taken one frame earlier, and the same range is used for unifying and for
            // both recordings.
            const Interval range(flow.GetStartFrame(), flow.GetEndFrame() - 160);
            const Places played = SeeAll(rig, range);
            // With 1 all parts get keys and the match must be close; with 0 there are fewer keys
            // and 2 units are allowed. The corrections of legs and knees are off, because they
            // would change the motion on purpose and spoil the comparison.
            GetUnifyMotionParams().keyAllParts = keyAllParts;
            GetUnifyMotionParams().fixTransitionLegs = GetUnifyMotionParams().fixKnees = 0;
            ASSERT_TRUE(UnifyMotion(rig, range.Start(), range.End(), true));
            ExitMotionFlowMode(rig);
            EXPECT_FALSE(rig.IsUpperLayerActive());
            EXPECT_LT(Farthest(played, SeeAll(rig, range)), keyAllParts ? 0.01f : 2);
        }
    }
    // Shared by the whole program, so the defaults are put back.
    GetUnifyMotionParams() = {};
}

// Also one that was made for a smaller rig, whose legs were bent.
TEST_F(BakedMixes, StandOnTheSameGroundAsScripts) {
    // The figure is 150 high, and its motion is played on a rig of the standard height. The legs
    // then have another length than the clip was made for, so the height of the body above the
    // ground has to be worked out, and mixer and script must agree on it.
    const std::string motion = SaveMotion(MakeMovingRig({.height = 150}));
    KavMaster& rig = MakeRig();
    const Interval range(0, 4800);
    rig.sources.mixer->InsertTrackgroup(0);
    ASSERT_TRUE(rig.sources.mixer->trackgroups[0]->tracks[0]->AppendClip(motion.c_str(), 1, 0));
    EnterMixerMode(rig, true);
    const Places mix = SeeAll(rig, range);
    MoFlow& flow = *rig.sources.moflow;
    flow.AddScript("clip", 1);
    flow.activeScript->AddSnippet(flow.NewSnippet(motion.c_str(), 0, 0, 1, 0));
    EnterMotionFlowMode(rig);
    const Places script = SeeAll(rig, range);
    ASSERT_EQ(mix.size(), script.size());
    // Just the heights are compared, as a script may begin at another place on the ground than a
    // mix does.
    for (std::size_t i = 0; i < mix.size(); ++i) EXPECT_NEAR(mix[i].z, script[i].z, 0.01f) << i;
}

// Clips turn the head, also of a rig that looks at something itself.
TEST_F(BakedMixes, TurnHeadsAsTheirClipsDo) {
    const std::string motion = SaveMotion(MakeMovingRig());
    KavMaster& rig = MakeMovingRig();
    AddBox("Ball", Point3(40, 60, 120));
    const std::string name = rig.GetRootName();
    run_script(("(findNode \"" + name + "\").controller.headObject = findNode \"Ball\"").c_str());
    // A blend of 1 in each head key makes the rig's own head look fully at the ball. The keys are
    // changed directly, which is why the evaluation is marked as outdated next.
    for (HeadKeyRecord& key : rig.records.record->headKeys.records.EditAll()) key.headBlend = 1;
    rig.evaluation.evalValid = 0;
    INode* head = rig.GetNode(part::Head, 0);
    // A point 20 units out from the head. The head's turning moves this point, whereas its origin
    // would hardly show it.
    const auto faceTip = [head] { return head->WorldMatrix(2400) * Point3(0, 20, 0); };
    const Point3 atBall = faceTip();

    Mixer& mixer = *rig.sources.mixer;
    mixer.InsertTrackgroup(0);
    ASSERT_TRUE(mixer.trackgroups[0]->tracks[0]->AppendClip(motion.c_str(), 0, 0));
    EnterMixerMode(rig, true);
    const Point3 mixed = faceTip();
    // Proves that looking at the ball and playing the clip give clearly different heads. Without
    // that, the match after the mixdown could mean either.
    EXPECT_GT(Length(mixed - atBall), 5);
    ASSERT_TRUE(mixer.Mixdown(1, 1, 0, 0, 180));
    mixer.SetMode(Mixer::MixdownMode);
    EXPECT_LT(Length(faceTip() - mixed), 0.01f);
}

// And hold hands where these do, whatever the rig's own hand follows.
TEST_F(BakedMixes, HoldHandsWhereTheirClipsDo) {
    KavMaster& model = MakeMovingRig();
    // The hand is planted at both ends of the motion, so the saved clip holds it at a fixed place
    // in between.
    for (int time : {0, 4800}) model.SetPlantedKey(time, model.GetNode(part::LeftArm, 3));
    const std::string motion = SaveMotion(model);
    KavMaster& rig = MakeMovingRig();
    INode* ball = AddBox("Ball", Point3(30, 20, 110));
    // Moves made while animating become keys, so the ball wanders from its start by (10, 20, 30)
    // within a second. A hand that followed it would leave the place where the clip has it.
    SetAnimating(true);
    ball->Move(0, Matrix3(), {0, 0, 0});
    ball->Move(4800, Matrix3(), {10, 20, 30});
    SetAnimating(false);
    rig.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, ball);

    Mixer& mixer = *rig.sources.mixer;
    mixer.InsertTrackgroup(0);
    ASSERT_TRUE(mixer.trackgroups[0]->tracks[0]->AppendClip(motion.c_str(), 0, 0));
    EnterMixerMode(rig, true);
    const auto seeHand = [&] {
        std::vector<Point3> places;
        // Both ends and the middle, since a hand that is right at the keys could still drift
        // between them.
        for (int time : {0, 2400, 4800})
            places.push_back(rig.GetNode(part::LeftArm, 3)->WorldMatrix(time).Translation());
        return places;
    };
    const std::vector<Point3> mixed = seeHand();
    for (const int keyPerFrame : {0, 1}) {
        ASSERT_TRUE(mixer.Mixdown(keyPerFrame, 1, 0, 0, 180));
        mixer.SetMode(Mixer::MixdownMode);
        EXPECT_LT(Farthest(mixed, seeHand()), 0.05f) << keyPerFrame;
        // Shows the mix itself again, so the second mixdown starts from the same state as the
        // first.
        mixer.SetMode(Mixer::RawMix);
    }
}

}  // namespace
