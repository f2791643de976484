// Motion that was made at another frame rate keeps its frames or its speed, as the user likes.
#include <filesystem>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/files/resources.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/script/parser.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Saves motion at one frame rate and loads it at another, answering the dialog through User, which
// needs its answer before the load begins. Places then samples the rig at a spacing that fits the
// answer: converted motion keeps its frame numbers, kept motion its ticks. A second has 4800
// ticks, so a frame has 160 at a rate of 30 and 200 at 24.
class OtherFrameRate : public RigTest {
  protected:
    // The rate belongs to the host and outlives the test, so it goes back to 30.
    ~OtherFrameRate() override { SetFrameRate(30); }

    // Where the nodes are with all layers, every so many ticks.
    static std::vector<Point3> Places(KavMaster& rig, int ticks) {
        // The record at hand may be of any layer, so this climbs to the topmost, whose snapshot
        // includes those below.
        SkeletonRecord* top = rig.records.record;
        while (top->layerAbove) top = top->layerAbove;
        std::vector<Point3> places;
        // Samples every second frame from 0 to 48, with all nodes of one frame together.
        for (int i = 0; i < 25; ++i)
            for (const Matrix3& node : SnapshotAt(*top, 2 * i * ticks)) places.push_back(node.Translation());
        return places;
    }
    const std::string file = core->Folder(Interface::FOLDER_TEMPORARY) + "/motion.kav";
};

TEST_F(OtherFrameRate, IsAskedForOnceForAllLayers) {
    enum { OLD_FRAME = 160, NEW_FRAME = 200 };
    for (const bool walks : {true, false}) {
        for (const int answer : {frame_rate_dialog::ConvertTimes, frame_rate_dialog::KeepTimes}) {
            SCOPED_TRACE(testing::Message() << (walks ? "walking" : "in free form") << ", answer " << answer);
            // The pass before has left the rate at 24.
            SetFrameRate(30);
            KavMaster& model = walks ? MakeWalkingRig() : MakeMovingRig();
            if (!walks) {
                model.CreateLayer(1, "upper");
                SkeletonRecord& layer = *model.records.record;
                // A turn of about 11 degrees, as the sine of half the angle is 0.1. It is there to
                // make the upper layer visible in the result.
                layer.spine.current.rotations[1] = {0, 0, 0.1f, 0.995f};
                // Frame 20, or tick 3200, which is the eleventh sample in Places. Converted, it
                // belongs at 20 * 200 = 4000.
                KeyAllParts(layer, 20 * OLD_FRAME);
                // The file is saved with the lower layer current; Places still finds the upper
                // one.
                model.SetCurrentLayer(0);
            }
            const std::vector<Point3> wanted = Places(model, OLD_FRAME);
            ASSERT_TRUE(model.SaveKavFile(file.c_str(), false, false, nullptr, nullptr));

            SetFrameRate(24);
            KavMaster& rig = MakeRig();
            User::Reset();
            // The dialog opens within LoadMotionFile, so the presses are laid ready here: first
            // the answer, then OK.
            User::InDialog(frame_rate_dialog::Dialog, [&](HWND dialog) {
                User::Press(dialog, answer);
                User::Press(dialog, IDOK);
            });
            ASSERT_TRUE(LoadMotionFile(rig, file.c_str(),
                                       {.options = {.ZeroFootHeight = 0}, .promptMode = ReportNothing}));
            // One dialog for the whole file, also when it has two layers.
            EXPECT_EQ(User::log.size(), 1u);
            const std::vector<Point3> found =
                Places(rig, answer == frame_rate_dialog::ConvertTimes ? NEW_FRAME : OLD_FRAME);
            ASSERT_EQ(found.size(), wanted.size());
            float apart = 0;
            for (size_t i = 0; i < wanted.size(); ++i) apart = std::max(apart, Length(found[i] - wanted[i]));
            EXPECT_LT(apart, 1);  // a foot lifts off within a frame, which is longer now
        }
    }
}

// Clips of mixes and flows are read from their files with every scene.
TEST_F(OtherFrameRate, OfClipsIsAskedForOnlyOnce) {
    // Saved before the rate changes, so the file is one of 30 frames a second.
    ASSERT_TRUE(MakeWalkingRig().SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
    SetFrameRate(24);
    for (const int answer : {frame_rate_dialog::ConvertTimes, frame_rate_dialog::KeepTimes}) {
        core->ResetScene();
        KavMaster& rig = MakeRig();
        // Two answers, one for the clip in the mixer and one for the snippet in the flow, as each
        // reads the file for itself.
        for (int i = 0; i < 2; ++i)
            User::InDialog(frame_rate_dialog::Dialog, [&](HWND dialog) {
                User::Press(dialog, answer);
                User::Press(dialog, IDOK);
            });
        Mixer& mixer = *rig.sources.mixer;
        mixer.InsertTrackgroup(0);
        ASSERT_TRUE(mixer.trackgroups[0]->tracks[0]->AppendClip(file.c_str(), 0, 0));
        ASSERT_TRUE(rig.sources.moflow->NewSnippet(file.c_str(), 0, 0, 1, 0));
        MXclip& cut = *mixer.trackgroups[0]->tracks[0]->rowA[0];
        // Clip and snippet both lose five frames, 5 * 200 = 1000 ticks, at their end. The scene
        // therefore holds trims that belong to the times chosen in the dialog.
        cut.SetTrimTimes(0, cut.trimend - 5 * GetTicksPerFrame());
        rig.sources.moflow->GetSnippet(0)->end -= 5 * GetTicksPerFrame();
        // Compares the ends of the motions themselves, not of the trims; these tell whether the
        // times were converted.
        const auto ends = [](KavMaster& shown) {
            const MXclip& mixed = *shown.sources.mixer->trackgroups[0]->tracks[0]->rowA[0];
            return std::pair(GetMotionEndTime(mixed.Motion()),
                             GetMotionEndTime(*shown.sources.moflow->GetSnippet(0)->motion));
        };
        const std::pair<int, int> former = ends(rig);
        const std::string scene = core->Folder(Interface::FOLDER_TEMPORARY) + "/clips.scene";
        ASSERT_TRUE(core->SaveScene(scene.c_str()));
        User::Reset();
        // Becomes 1 after KeepTimes and 0 after ConvertTimes. No dialog answer is laid ready for
        // the scene.
        fileReading.FrameRateConversionChoice = answer == frame_rate_dialog::KeepTimes;
        ASSERT_TRUE(core->OpenScene(scene.c_str()));
        EXPECT_TRUE(User::log.empty());
        // The rig is looked up anew, since opening a scene replaces the one that rig belonged to.
        EXPECT_EQ(ends(*CollectSceneRigs().at(0)), former);

        // It was opened and saved without the file.
        std::filesystem::rename(file, file + ".away");
        // Saving while the file is away must not lose what was chosen for it, which shows once it
        // is back.
        ASSERT_TRUE(core->OpenScene(scene.c_str()) && core->SaveScene(scene.c_str()));
        // The next pass needs the file under its own name too.
        std::filesystem::rename(file + ".away", file);
        ASSERT_TRUE(core->OpenScene(scene.c_str()));
        EXPECT_EQ(ends(*CollectSceneRigs().at(0)), former);
    }
    // This setting is shared, so later tests must not find the last answer in it.
    fileReading.FrameRateConversionChoice = 0;
}

// A smaller rig bends its knees for its own footsteps.
TEST_F(OtherFrameRate, LeavesJumpsOfOtherRigsAsTheyAre) {
    // Makes a rig of height 180 with four jumping footsteps. Their keys are made before footstep
    // mode is left.
    run_script(R"(
        rig = (kavel.createNew 180 0 [0, 0, 0]).controller
        rig.footstepMode = true
        row = kavel.getMultipleFSParams #jump
        row.numFootsteps = 4
        kavel.addMultipleFootprints rig row
        kavel.newFootprintKeys rig
        rig.footstepMode = false
    )");
    ASSERT_TRUE(CollectSceneRigs().at(0)->SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
    const auto load = [&](int rate) {
        SetFrameRate(rate);
        // At 120 it has two thirds of the height of the rig in the file.
        KavMaster& rig = MakeRig({.height = 120});
        User::InDialog(frame_rate_dialog::Dialog, [&](HWND dialog) {
            User::Press(dialog, frame_rate_dialog::KeepTimes);
            User::Press(dialog, IDOK);
        });
        EXPECT_TRUE(LoadMotionFile(rig, file.c_str(), {.promptMode = ReportNothing}));
        // At a rate of 30 there is nothing to ask, so the answer laid ready may still be waiting;
        // it must not reach the next load.
        User::Reset();
        // Always every 320 ticks, whatever the rate. KeepTimes leaves the ticks alone, so both
        // loads are seen at the same moments, though at 60 that is every fourth frame.
        return Places(rig, TicksPerSecond / 30);
    };
    // The first load finishes before the second begins, which matters as both set the host's rate.
    const std::vector<Point3> wanted = load(30), found = load(60);
    float apart = 0;
    for (size_t i = 0; i < wanted.size(); ++i) apart = std::max(apart, Length(found[i] - wanted[i]));
    EXPECT_LT(apart, 0.1f);
}

// The rig was made at another frame rate; the file tells that of today, whichever layer is current.
TEST_F(OtherFrameRate, IsThatOfTheHostInNewFiles) {
    KavMaster& model = MakeWalkingRig();
    SetFrameRate(24);
    // The new layer is made after the change of rate and is current when saving, while layer 0
    // dates from before.
    model.CreateLayer(1, "upper");
    ASSERT_TRUE(model.SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
    KavMaster& rig = MakeRig();
    User::Reset();
    ASSERT_TRUE(
        LoadMotionFile(rig, file.c_str(), {.options = {.ZeroFootHeight = 0}, .promptMode = ReportNothing}));
    EXPECT_TRUE(User::log.empty()) << "nothing to convert";
    // Equal ends in ticks show that the footsteps of layer 0 were not stretched on the way.
    EXPECT_EQ(GetLayerRecord(*rig.records.record, 0)->footsteps.GetEndTime(),
              GetLayerRecord(*model.records.record, 0)->footsteps.GetEndTime());
}

}  // namespace
