// A mix comes back from its file and from the scene.
#include <cstdio>
#include <fstream>
#include <iterator>
#include <sstream>
#include <utility>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/hold.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Saves mixes to mix files and scenes, loads them again and compares the results, mostly as text
// that the two describing functions write. The fixture builds a mix with many settings off their
// defaults, so that a value lost on the way shows up as a difference. Some tests damage or remove
// files in between, others compare the places of limbs where the motion itself matters. Clips
// refer to a motion file on disk, and a shared reservoir holds loaded motions, so tests that want
// a fresh read empty it first.
void Describe(std::ostream& text, const WeightCurve& curve) {
    text << " weight " << curve.defaultWeight;
    for (const WeightKey& key : curve.keys) text << ' ' << key.weight << '@' << key.time;
}

// Two mixes count as equal when these texts are equal. Fractions are written with the stream's
// usual six digits, so smaller differences don't show. Balance propagation and the balance weight
// curve are left out here and need checks of their own.
std::string Describe(const BaseMixer& mixer) {
    std::ostringstream text;
    text << mixer.balanceMute << mixer.balanceLateralRatio << mixer.minimized << ' '
         << mixer.trackgroups.size() << '\n';
    for (const auto& group : mixer.trackgroups) {
        text << group->name << group->minimized << ' ';
        for (int i = 0; i < group->filter.Size(); ++i) text << group->filter.Get(i);
        for (const auto& track : group->tracks) {
            text << "\n track " << track->tracktype << track->mute << track->solo;
            Describe(text, track->weightCurve);
            for (const ClipRow* row : {&track->rowA, &track->rowB}) {
                for (const auto& clip : *row) {
                    text << "\n  " << clip->source->file.FileName() << clip->source->unloaded;
                    for (int value : {clip->orgstart, clip->orgend, clip->trimstart, clip->trimend,
                                      clip->globstart, clip->globend, clip->transInpt, clip->prevTransOutpt,
                                      clip->transRolling, clip->prevTransRolling, clip->transFocus,
                                      clip->preserveHeight, clip->timeWarpActive})
                        text << ' ' << value;
                    text << ' ' << clip->transAngle << ' ' << clip->transEasein << ' ' << clip->transEaseout;
                    Describe(text, clip->weightCurve);
                    for (const WarpPoint& point : clip->timeWarps.points)
                        text << " warp " << point.org << '>' << point.warp;
                }
                // Ends a row, so that a clip which moves from one row to the other changes the
                // text.
                text << " |";
            }
        }
        text << '\n';
    }
    return text.str();
}

class MixFiles : public RigTest {
  protected:
    // Tests run side by side.
    std::string FilePath(const char* name) {
        return testing::TempDir() + testing::UnitTest::GetInstance()->current_test_info()->name() + name;
    }

    // The lower group gets a track with two clips and changed transitions, the upper one a filter
    // and a trimmed, weighted and warped clip. The tests rely on this layout and on the upper
    // clip's trim end of 8000.
    Mixer& MakeMix() {
        KavMaster& rig = MakeWalkingRig(6);
        walk = FilePath("mix files walk.kav");
        EXPECT_TRUE(rig.SaveKavFile(walk.c_str(), false, false, nullptr, nullptr));
        Mixer& mixer = *rig.sources.mixer;
        mixer.InsertTrackgroup(0);
        mixer.InsertTrackgroup(1);
        MXtrack& below = *mixer.trackgroups[0]->tracks[0];
        below.SetTrackType(kTransitionTrack);
        EXPECT_TRUE(below.AppendClip(walk.c_str(), 1, 0) && below.AppendClip(walk.c_str(), 1, 0));
        below.SetWeightAtTime(1600, 0.5f);
        below.SetTransPreserveHgt(1);
        below.rowA[0]->SetTransFocus(2);
        below.rowA[0]->SetTransAngle(30);
        below.rowA[0]->SetTransEase(0.25f, 0.5f);
        MXtrackgroup& above = *mixer.trackgroups[1];
        // The blanks in the name test that the file keeps a text whole.
        above.SetName("the upper body");
        above.SetFilter(part::LeftLeg, 0);
        MXtrack& layer = *above.tracks[0];
        EXPECT_TRUE(layer.AppendClip(walk.c_str(), 1, 0));
        layer.rowA[0]->SetTrimTimes(800, 8000);
        layer.rowA[0]->SetWeightAtTime(1600, 0.25f);
        layer.rowA[0]->InitializeTimeWarp();
        layer.rowA[0]->InsertWarpAtOrgTime(3200);
        // The point put in at 3200 has index 1. Moving it to 2400 makes that moment of the clip
        // play earlier.
        layer.rowA[0]->SetTwWarpTime(1, 2400);
        return mixer;
    }
    // Kept because a test deletes the motion file and writes it again under the same name.
    std::string walk;
};

TEST_F(MixFiles, BringEverythingBack) {
    Mixer& mixer = MakeMix();
    // 0.25 goes into the file while the old ratio is kept aside and put back before loading. Were
    // it not put back, the comparison would pass even if the file lost the ratio.
    const float balance = std::exchange(mixer.balanceLateralRatio, 0.25f);
    const std::string before = Describe(mixer), path = FilePath("test.mix");
    ASSERT_TRUE(mixer.SaveMixFile(path.c_str()));
    mixer.ClearMixer();
    mixer.balanceLateralRatio = balance;
    // Without this the load could use motions still in memory instead of reading them from disk.
    GetReservoir().Clear();
    ASSERT_TRUE(mixer.LoadMixFile(path.c_str(), 0));
    EXPECT_EQ(Describe(mixer), before);
    EXPECT_EQ(mixer.trackgroups[0]->tracks[0]->NumTransitions(), 2);
    theHold.Undo();
    // The load is one step: undoing it gives the cleared mix from before, not the mix that was
    // saved.
    EXPECT_EQ(mixer.NumTrackgroups(), 0);
    theHold.Redo();
    EXPECT_EQ(Describe(mixer), before);

    // Damaged files change nothing, or bring what can be read.
    std::ifstream file(path, std::ios::binary);
    const std::string sound{std::istreambuf_iterator<char>(file), {}};
    // The fixed seed makes the same damage in every run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
        std::string text = sound;
        const std::string damage = DamageText(text, random);
        // The unnamed stream is destroyed at the end of this statement, which writes and closes
        // the file before it is loaded.
        std::ofstream(path, std::ios::binary) << text;
        // Taken anew in each round, as an earlier damaged file may have loaded and changed the
        // mix. A refused file must leave exactly this state.
        const std::string former = Describe(mixer);
        if (!mixer.LoadMixFile(path.c_str(), 0)) {
            EXPECT_EQ(Describe(mixer), former) << damage;
        }
        // Whatever did load must also bear being played.
        mixer.EvaluateMix(3200);
    }
}

TEST_F(MixFiles, KeepThePlaceOfAMissingClip) {
    Mixer& mixer = MakeMix();
    const std::string path = FilePath("test.mix");
    ASSERT_TRUE(mixer.SaveMixFile(path.c_str()));
    const int start = mixer.trackgroups[1]->tracks[0]->rowA[0]->globstart;
    std::remove(walk.c_str());
    GetReservoir().Clear();
    // The load succeeds without the motion file. The clip stays in its place and is marked as
    // unloaded.
    ASSERT_TRUE(mixer.LoadMixFile(path.c_str(), 0));
    const MXclip& clip = *mixer.trackgroups[1]->tracks[0]->rowA[0];
    EXPECT_TRUE(clip.source->unloaded);
    EXPECT_EQ(clip.globstart, start);
    EXPECT_TRUE(mixer.UsesMissingSource());

    // It comes back, and is longer.
    ASSERT_TRUE(MakeWalkingRig(8).SaveKavFile(walk.c_str(), false, false, nullptr, nullptr));
    // Copied now, since the next load replaces the clips and the reference must not be used after
    // it.
    const int end = clip.orgend;
    ASSERT_TRUE(mixer.LoadMixFile(path.c_str(), 0));
    EXPECT_FALSE(mixer.UsesMissingSource());
    const MXclip& found = *mixer.trackgroups[1]->tracks[0]->rowA[0];
    EXPECT_GT(found.orgend, end);
    // The trim stays as saved and doesn't stretch with the longer motion.
    EXPECT_EQ(found.trimend, 8000);
}

// The first files had no transitions, no text with blanks, and only mixes of rigs.
TEST_F(MixFiles, OfTheFirstVersionAreRead) {
    Mixer& mixer = *MakeRig().sources.mixer;
    const std::string path = FilePath("first.mix");
    std::ofstream file(path);
    // A text is led by its length, as in 4 for arms. The lines behind that name give a filter of
    // two entries, 0 and 1, and then one track.
    file << "MIXER\n1\n10 TRACKGROUP\n4 arms\n2\n0\n1\n1\n5 TRACK\n2\n0\n0\n11 WEIGHTCURVE\n1.0\n0\n"
            "7 CLIPROW\n1\n4 CLIP\n0\n1600\n0\n1600\n3200\n4800\n0\n11 WEIGHTCURVE\n1.0\n1\n0.5\n160\n"
            "8 TIMEWARP\n0\n4 walk\n8 walk.kav\n1\n";
    // Closed so that the whole text is on disk before it is read.
    file.close();
    ASSERT_TRUE(mixer.LoadMixFile(path.c_str(), 0));
    const MXtrackgroup& group = *mixer.trackgroups[0];
    EXPECT_EQ(group.name, "arms");
    EXPECT_EQ(group.filter.Size(), 2);
    const MXclip& clip = *group.tracks[0]->rowA[0];
    // The file gives no transition points, so defaults are set: the clip is 1600 long, and the
    // points lie 240 from either end, at 240 and 1600 - 240 = 1360.
    EXPECT_EQ(clip.prevTransOutpt, 240);
    EXPECT_EQ(clip.transInpt, 1360);
    EXPECT_FLOAT_EQ(clip.weightCurve.GetWeightAtTime(160), 0.5f);
}

TEST_F(MixFiles, GoWithTheScene) {
    Mixer& mixer = MakeMix();
    mixer.SetBalancePropagation(0.25f);
    mixer.balanceWeightCurve.SetWeightAtTime(0.75f, 320);
    const std::unique_ptr<Control> track(CreateInterpPosition());
    mixer.master->CreatePosSubAnims(track.get(), false);
    mixer.master->SetPosSubAnim(Point3(3, 4, 5), 0, mixer.master->GetNode(part::LeftArm, 0), 0);
    mixer.master->GetNode(part::LeftArm, 0)->WorldMatrix(0);
    const auto shoulder = [](KavMaster& rig, int t) {
        return rig.GetNode(part::LeftArm, 0)->WorldMatrix(t).Translation();
    };
    // The rig's own motion, read before mixer mode takes over. It differs from the mix's place
    // below, and the scene has to keep both.
    const Point3 ownPlace = shoulder(*mixer.master, 4800);
    EnterMixerMode(*mixer.master, true);
    MoveWholeRig(*mixer.master, {200, 100, 30});  // only the mix
    const std::string before = Describe(mixer), path = FilePath("mix.scene");
    const Point3 place = shoulder(*mixer.master, 4800);
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    // Opening the scene makes new rigs, so the rig and its mix are looked up again.
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    ASSERT_EQ(rigs.size(), 1u);
    Mixer& loaded = *rigs[0]->sources.mixer;
    EXPECT_EQ(Describe(loaded), before);
    EXPECT_FLOAT_EQ(loaded.balancePropagation, 0.25f);
    EXPECT_FLOAT_EQ(loaded.balanceWeightCurve.GetWeightAtTime(320), 0.75f);
    EXPECT_TRUE(rigs[0]->modes.mixerMode);
    EXPECT_LT(Length(shoulder(*rigs[0], 4800) - place), 0.05f);
    // Leaving and entering the mode again shows that both motions came back and that switching
    // damages neither.
    ExitMixerMode(*rigs[0], false);
    EXPECT_LT(Length(shoulder(*rigs[0], 4800) - ownPlace), 0.05f);
    EnterMixerMode(*rigs[0], true);
    EXPECT_LT(Length(shoulder(*rigs[0], 4800) - place), 0.05f);
    core->ResetScene();
    // With the scene gone, no motion may stay behind in the reservoir.
    EXPECT_TRUE(GetReservoir().motionGroups.empty());
}

TEST_F(MixFiles, TheMixdownGoesWithTheSceneToo) {
    Mixer& mixer = MakeMix();
    EnterMixerMode(*mixer.master, true);
    ASSERT_TRUE(mixer.Mixdown(0, 1, 6, 1, 2.9f));
    theHold.Undo();
    // The mixdown is an undo step of its own; redoing it has to bring it back before its mode is
    // set.
    EXPECT_FALSE(mixer.HasMixdown());
    theHold.Redo();
    mixer.SetMixdownMode();
    const auto foot = [](KavMaster& rig, int t) {
        return rig.GetNode(part::LeftLeg, 2)->WorldMatrix(t).Translation();
    };
    const Point3 place = foot(*mixer.master, 4800);
    const std::string path = FilePath("mixdown.scene");
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    KavMaster& rig = *CollectSceneRigs().at(0);
    Mixer& loaded = *rig.sources.mixer;
    ASSERT_TRUE(loaded.HasMixdown());
    EXPECT_TRUE(loaded.IsMixdownMode());
    // With the clips cleared, the foot can keep its place just from the stored mixdown and not
    // from a mix computed anew.
    loaded.ClearMixer();
    EXPECT_LT(Length(foot(rig, 4800) - place), 0.05f);
}

}  // namespace
