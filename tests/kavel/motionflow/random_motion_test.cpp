// Scripts that chance puts together.
#include <filesystem>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/footsteps/resources.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/random_motion.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/param_block.h"
#include "platform/windows/dialog.h"
#include "platform/windows/user.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

using RandomMotion = RigTest;

// Three copies of one walk are joined by transitions that leave chance a single way through, so
// the random script can be checked item by item. Undo, a start in mid-stride and writing to a file
// follow on the same flow.
TEST_F(RandomMotion, GoesFromClipToClipAsLongAsWantedFromWhereTheRigStands) {
    KavMaster& rig = MakeWalkingRig(6);
    MoFlow& flow = *rig.sources.moflow;
    Snippet* clips[3];
    for (Snippet*& clip : clips) {
        OwnedMotion motion(new SkeletonRecord(true, false));
        CopyAllLayers(*motion, *rig.records.record);
        clip = flow.AddSnippetFromRecord("walk.kav", std::move(motion), 0, 0);
        clip->end = GetMotionEndTime(*clip->motion);
        clip->loaded = 1;
    }
    // The second clip is never chosen: nothing leads there.
    clips[0]->randomStart = 1;
    // From clip 0 the only way leads to clip 2, and from there the way to clip 1 has probability
    // 0. What remains is 0, 2, 0, 2 and so on.
    clips[0]->AddTransition(clips[2], 0);
    clips[2]->AddTransition(clips[0], 0);
    clips[2]->AddTransition(clips[1], 0);
    clips[2]->GetTransitionTo(clips[1])->tranInfos[0].probability = 0;
    // Left early and entered late, two clips end before the first alone would.
    const auto setWay = [&](int from, int to, int left, int entered) {
        TranInfo& way = clips[from]->GetTransitionTo(clips[to])->tranInfos[0];
        way.sourceStart = left;
        way.destStart = entered;
        way.length = 10 * 160;
    };
    // Clip 2 is entered 40 frames before its end and left 10 before it, so it plays for 30 frames;
    // clip 0 plays for 45. A round of both advances the script by 75 frames.
    setWay(0, 2, 45 * 160, clips[2]->end - 40 * 160);
    setWay(2, 0, clips[2]->end - 10 * 160, 0);

    EnterMotionFlowMode(rig);
    // This script puts the rig away from the origin and turns it, so a random script that ignored
    // where the rig stands would be noticed.
    flow.AddScript("before", 1);
    flow.activeScript->AddSnippet(clips[0]);
    flow.activeScript->startPos = Point3(200, 100, 0);
    flow.activeScript->startRot = 70;
    flow.ComputeAnimation(1, 0);
    const Matrix3 stood = rig.GetNode(part::Horizontal, 0)->WorldMatrix(0);
    // Closes the undo step here, so that the Undo below takes back the random script and leaves
    // this one.
    theHold.Accept("before");

    IParamBlock2& block = *rig.ParamBlockById(1);
    block.Set(6, 0);  // no motion of its own
    Matrix3 start;
    theHold.Begin();
    // The start is read from the rig before CreateRandomMotion makes another script the active
    // one.
    GetRandomStartTransform(rig, start, &block);
    CreateRandomMotion(rig, &block, nullptr, start, GetRandomStartTime(rig));
    theHold.Accept("random");

    ASSERT_STREQ(flow.activeScript->name.c_str(), "randscript");
    const auto& items = flow.activeScript->items;
    ASSERT_GT(items.size(), 3u);
    // The index i % 2 * 2 runs through 0, 2, 0, 2, the one order that the transitions allow.
    for (std::size_t i = 0; i < items.size(); ++i) EXPECT_EQ(items[i].snippet, clips[i % 2 * 2]) << i;
    EXPECT_GE(flow.GetEndFrame(), 500 * 160);
    const Matrix3 stands = rig.GetNode(part::Horizontal, 0)->WorldMatrix(0);
    // Place and heading are compared separately: the translation, then the first axis of the node.
    EXPECT_LT(Length(stands.Translation() - stood.Translation()), 0.1f);
    EXPECT_LT(Length(stands.Row(0) - stood.Row(0)), 0.01f);

    // A single Undo has to remove the new script and make the former one active again.
    theHold.Undo();
    EXPECT_EQ(flow.NumScripts(), 1);
    EXPECT_STREQ(flow.activeScript->name.c_str(), "before");

    // Within a step the body is lower than where a clip begins, over the same ground.
    core->SetTime(25 * 160);
    theHold.Begin();
    GetRandomStartTransform(rig, start, &block);
    CreateRandomMotion(rig, &block, nullptr, start, GetRandomStartTime(rig));
    theHold.Accept("random");
    EXPECT_NEAR(flow.activeScript->startPos.z, 0, 0.1f);

    // Who only wants a file finds the scene as before, whether the flow drives the rig or not.
    const std::string folder = testing::TempDir();
    // With these settings CreateRandomMotion writes rand.kav into the folder given as parameter 3,
    // which the loop below looks for.
    block.Set(3, folder.c_str());
    block.Set(5, 0);
    block.Set(7, 1);
    for (const bool isDriven : {true, false}) {
        if (!isDriven) ExitMotionFlowMode(rig);
        // The answer to the dialog is set up before the call that opens it, anew in each round.
        User::InDialog(unify_motion_dialog::Dialog, [](HWND dialog) { User::Press(dialog, IDOK); });
        theHold.Begin();
        EnterMotionFlowMode(rig);
        CreateRandomMotion(rig, &block, nullptr, start, 0);
        if (!isDriven) ExitMotionFlowMode(rig);
        theHold.Accept("random");
        // The removal returns true only if the file was there, so it checks the writing and also
        // clears the way for the next round.
        EXPECT_TRUE(std::filesystem::remove(folder + "/rand.kav"));
        EXPECT_STREQ(flow.activeScript->name.c_str(), "randscript") << isDriven;
        // The two are "before" and the random script made in mid-stride; writing the file may
        // leave no third one behind.
        EXPECT_EQ(flow.NumScripts(), 2);
    }
}

}  // namespace
