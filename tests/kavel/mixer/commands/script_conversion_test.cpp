// A script of a motion flow becomes clips that play the same motion.
#include <algorithm>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/user.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;
// Of the last motion only the end may play: as a clip it then begins before the others. Where clips
// play shortly, every other one lies over the next in its row, and they are cut. What goes on behind stairs
// stays at their height, but for a stair: where two clips blend, each takes a share of its step.
enum Entered { AtTheBeginning, Late, Soon, BehindStairs };
// Plays three saved motions as a motion flow script, turns that script into mixer clips through
// the menu command and checks that the rig moves as before. The parameter picks the trims, the
// transition times or the stairs. The same sampling function runs once while the flow drives the
// rig and again after the conversion, so the two lists match index by index. The files must be
// saved before the script is built, and the script must be evaluated before its end frame is read.
class ScriptConversion : public RigTest, public testing::WithParamInterface<Entered> {};
constexpr const char* kNames[] = {"AtTheBeginning", "Late", "Soon", "BehindStairs"};
INSTANTIATE_TEST_SUITE_P(Entered, ScriptConversion, testing::Values(AtTheBeginning, Late, Soon, BehindStairs),
                         [](const auto& test) { return kNames[test.param]; });

TEST_P(ScriptConversion, GivesClipsThatPlayAsTheScriptDid) {
    constexpr float kStair = 8;
    KavMaster& rig = MakeWalkingRig(18);
    if (GetParam() == BehindStairs) {
        LayOnStairs(*rig.records.record, kStair);
        GenerateFootstepAnimation(*rig.records.record);
    }
    SkeletonRecord& runner = *MakeRig().records.record;
    SetFootsteps(runner, Running, 18);
    GenerateFootstepAnimation(runner);
    const std::string walk = testing::TempDir() + "converted walk.kav",
                      run = testing::TempDir() + "converted run.kav";
    ASSERT_TRUE(rig.SaveKavFile(walk.c_str(), false, false, nullptr, nullptr));
    // The runner was made last, so it is taken from the back of the scene's rigs.
    ASSERT_TRUE(CollectSceneRigs().back()->SaveKavFile(run.c_str(), false, false, nullptr, nullptr));
    MoFlow& flow = *rig.sources.moflow;
    flow.AddScript("goes", 1);
    for (const std::string& file : {walk, run, walk}) {
        // Read before this file's snippet is added: with two items in the script, the third file
        // is at hand.
        const bool isLast = flow.activeScript->items.size() == 2;
        Snippet& clip = *flow.NewSnippet(file.c_str(), 0, 0, 1, 0);
        // The last clip starts at its frame 200 and the others stop at frame 90, at 160 ticks a
        // frame.
        if (GetParam() == Late && isLast)
            clip.start = 200 * 160;
        else if (GetParam() == Late)
            clip.end = 90 * 160;
        flow.activeScript->AddSnippet(&clip);
    }
    // The run is added once more as a fourth item, which gives the loop below its three
    // transitions.
    if (GetParam() == Soon) flow.activeScript->AddSnippet(flow.activeScript->items[1].snippet);
    flow.ActivateTransitions();
    flow.activeScript->GetTransitionFrom(0)->tranInfos[0].destState = 0;  // held meanwhile
    // Leaving at frame 60 and entering at frame 35 puts successive clips 60 - 35 = 25 frames
    // apart. The third clip thus begins at frame 50 of the first, which is still playing until its
    // transition at 60.
    for (int item = 0; GetParam() == Soon && item < 3; ++item) {
        TranInfo& way = flow.activeScript->GetTransitionFrom(item)->tranInfos[0];
        way.sourceStart = 60 * 160;
        way.destStart = 35 * 160;
        way.length = 2 * 160;
    }
    theHold.Accept("Make the script");  // flows leave that to their callers
    EnterMotionFlowMode(rig);
    flow.ComputeAnimation(1, 0);
    const int end = flow.GetEndFrame();
    const auto places = [&] {
        std::vector<Point3> found;
        for (int t = 0; t < end; t += 3 * 160)
            for (int part : {part::Pelvis, part::Head, part::LeftLeg, part::RightLeg})
                found.push_back(rig.GetNode(part, GetLinkCount(*rig.records.record, part) - 1)
                                    ->WorldMatrix(t)
                                    .Translation());
        return found;
    };
    const std::vector<Point3> script = places();

    MixerMain& editor = GetMixerMain();
    ShowKavelInMixer(editor, rig);
    MXtrack& track = *rig.sources.mixer->trackgroups[0]->tracks[0];
    track.selected = 1;
    // The answer is set up before the command that opens the dialog. It picks the first script and
    // presses button 1, which is OK.
    User::InDialog(script_picker::Dialog, [](HWND dialog) {
        User::Select(dialog, script_picker::List, {0});
        User::Press(dialog, 1);
    });
    const bool lacksEdits = GetParam() == Soon;  // the files, which the mixer plays
    flow.GetSnippet(0)->motion->clipEdited = lacksEdits;
    // Emptied so that the count below sees just the messages of the conversion. The bool compares
    // as 1 or 0 messages.
    User::log.clear();
    HandleCommand(editor, mixer_menu::ConvertMotionFlowScript);
    EXPECT_EQ(std::ranges::count_if(User::log,
                                    [](const Shown& shown) {
                                        return shown.text.find("lack the changes") != std::string::npos;
                                    }),
              lacksEdits);
    ASSERT_EQ(track.NumTransitions(), int(flow.activeScript->items.size()));
    const std::vector<Point3> mix = places();
    // Taking away the first sample drops a constant offset between script and mix. In the failure
    // text, i = 10 gives 10 / 4 * 3 = frame 6 and part 2, the left leg.
    for (std::size_t i = 0; i < script.size(); ++i)
        EXPECT_LT(Length(mix[i] - mix[0] - (script[i] - script[0])),
                  GetParam() == BehindStairs ? 2 * kStair : 1)
            << i / 4 * 3 << " part " << i % 4;
    // One undo has to take back the whole conversion.
    theHold.Undo();
    EXPECT_EQ(track.NumClips(IMXtrack::RowA), 0);
}

}  // namespace
