// A clip's own motion is edited where the script plays it.
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/keytools/path_bend.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/dialog.h"
#include "platform/windows/user.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

// Plays a copy of a walking rig's own motion as the only clip of a script, and checks what editing
// that clip in place changes. While EditClip is in force, rig.records.record points at the clip's
// motion instead of the rig's own record, so comparing the pointers tells which of the two is
// being worked on. EndClipEdit or EndGraphClipEdit has to close what EditClip or
// BeginGraphClipEdit opened. Most tests measure a hand, a foot or the pelvis in the world before
// and after, since the figure should stand where the script plays it.
class ClipEditing : public RigScriptTest {
  protected:
    ClipEditing() : rig(MakeWalkingRig(6)), flow(*rig.sources.moflow) {
        OwnedMotion motion(new SkeletonRecord(true, false));
        // A copy and not the record itself, so that keys set in the clip can be counted apart from
        // the rig's own.
        CopyAllLayers(*motion, *rig.records.record);
        clip = flow.AddSnippetFromRecord("walk.kav", std::move(motion), 0, 0);
        clip->end = GetMotionEndTime(*clip->motion);
        flow.AddScript("walk", 1);
        flow.activeScript->AddSnippet(clip);
        theHold.Accept("script");
        // Away from the origin and turned, so that a clip standing at its own place can be told
        // from one standing where the script plays it.
        flow.activeScript->startPos = Point3(100, 50, 0);
        flow.activeScript->startRot = 90;
        EnterMotionFlowMode(rig);
        flow.ComputeAnimation(1, 0);
    }
    // By default at tick 6400, which is frame 40 at 160 ticks a frame.
    Point3 Hand(int t = kTime) { return rig.GetNode(part::LeftArm, 3)->WorldMatrix(t).Translation(); }

    static constexpr int kTime = 40 * 160;
    KavMaster& rig;
    MoFlow& flow;
    Snippet* clip;
};

TEST_F(ClipEditing, ChangesWhatTheScriptPlaysAndNotTheRigsOwnMotion) {
    // Both the address and the number of keys are kept: the first shows that the rig gets its own
    // record back, the second that nothing was written into it meanwhile.
    const SkeletonRecord* own = rig.records.record;
    const std::size_t ownKeys = own->arms[1].keys.records.size();
    const Point3 played = Hand();
    flow.BeginGraphClipEdit(clip);
    EXPECT_GT(Length(Hand() - played), 50) << "a clip from the graph stands at its own place";
    flow.EndGraphClipEdit(true, true);
    flow.EditClip(*clip, 0);
    ASSERT_EQ(rig.records.record, clip->motion.get());
    EXPECT_LT(Length(Hand() - played), 0.1f);

    const Point3 raised = played + Point3(0, 0, 30);
    // The raise is a step of its own in the undo list, which the undos and redos below count on.
    theHold.Begin();
    rig.SetKavelPosition(raised, kTime, rig.GetNode(part::LeftArm, 3), true);
    theHold.Accept("raise");
    EXPECT_LT(Length(Hand() - raised), 1);
    EXPECT_TRUE(clip->motion->clipEdited);
    // Counted after the raise, which may have set keys itself, so that the script has to account
    // for exactly one more.
    const std::size_t clipKeys = clip->motion->arms[1].keys.records.size();
    Use(rig);
    Run("within time:50f { kavel.setKey (kavel.getNode com #larm) true true true }");
    EXPECT_EQ(clip->motion->arms[1].keys.records.size(), clipKeys + 1) << "scripts set keys in it, too";
    // Takes back the key that the script set, not the raise: the hand is still expected at the
    // raised place below.
    theHold.Undo();
    flow.EndClipEdit(true, false);
    EXPECT_EQ(rig.records.record, own);
    EXPECT_LT(Length(Hand() - raised), 1);
    EXPECT_EQ(own->arms[1].keys.records.size(), ownKeys);

    // Ending the edit was a step, too. The first undo opens the edit again, the second lowers the
    // hand, and the two redos run through the same steps forwards.
    theHold.Undo();
    EXPECT_EQ(rig.records.record, clip->motion.get()) << "editing again";
    theHold.Undo();
    EXPECT_LT(Length(Hand() - played), 0.1f) << "the hand is back";
    theHold.Redo();
    theHold.Redo();
    EXPECT_EQ(rig.records.record, own);
    EXPECT_LT(Length(Hand() - raised), 1);
}

TEST_F(ClipEditing, LooksAsItPlaysWhateverTheRigHoldsOnTo) {
    KavMaster& other = MakeMovingRig();
    INode* foot = rig.GetNode(part::RightLeg, 2);
    // SetOsObject is given only the node to hold on to, so the foot is selected beforehand.
    core->Select(foot);
    rig.SetOsObject(other.GetNode(part::Head, 0));
    const Matrix3 played = foot->WorldMatrix(kTime);
    flow.EditClip(*clip, 0);
    EXPECT_TRUE(foot->WorldMatrix(kTime).Equals(played, 0.1f));
}

TEST_F(ClipEditing, LeavesFeetAsTheyPlayedBesideExtraTracks) {
    Use(rig);
    Run("plain = newBox [1, 1, 1]; kavel.createPosSubAnims com plain.controller[1] false; delete plain");
    Run("within animate:true time:20f { kavel.setPosSubAnim com [4, 2, 0] (kavel.getNode com #lleg) false }");
    // One place of the left toes for each 160 ticks up to and including the clip's end; an end at
    // 6400 gives 41 of them.
    const auto feet = [this] {
        std::vector<Point3> places;
        for (int t = 0; t <= clip->end; t += 160)
            places.push_back(rig.GetNode(part::LeftToes, 0)->WorldMatrix(t).Translation());
        return places;
    };
    const std::vector<Point3> played = feet();
    flow.EditClip(*clip, 0);
    flow.EndClipEdit(true, false);
    const std::vector<Point3> now = feet();
    for (std::size_t i = 0; i < played.size(); ++i) EXPECT_LT(Length(now[i] - played[i]), 0.5f) << i;
}

TEST_F(ClipEditing, IsMovedWithItsScriptAlsoWhenAnotherHoldsOnToTheRig) {
    KavMaster& other = MakeMovingRig();
    core->Select(other.GetNode(part::RightArm, 3));
    other.SetOsObject(rig.GetNode(part::Head, 0));
    other.SetPlantedKey(0, other.GetNode(part::RightArm, 3));
    INode *foot = rig.GetNode(part::RightLeg, 2), *knee = rig.GetNode(part::RightLeg, 1);
    // The knee is followed as well as the foot, because a leg that bends differently could still
    // have its foot in the right place.
    const Point3 way(-7, 0, 3), at = foot->WorldMatrix(0).Translation(),
                                kneeAt = knee->WorldMatrix(0).Translation();
    rig.EnterMode(ModeMoveAll, 0);
    theHold.Begin();
    rig.GetNode(part::Horizontal, 0)->Move(0, Matrix3(), way);
    theHold.Accept("move");
    rig.ExitMode(ModeMoveAll, 0);
    EXPECT_LT(Length(foot->WorldMatrix(0).Translation() - at - way), 0.1f);
    EXPECT_LT(Length(knee->WorldMatrix(0).Translation() - kneeAt - way), 0.1f);
}

TEST_F(ClipEditing, HandsReachWhatTheyHoldWhenThePathIsBent) {
    // A tenth of a second is 480 ticks, so this is tick 5920, three frames before the key.
    constexpr int kBetweenKeys = kTime - TicksPerSecond / 10;
    flow.EditClip(*clip, 0);
    rig.SetSlidingKey(kTime, rig.GetNode(part::LeftArm, 0));
    // Keys at 0 and at kTime stay unselected, and so does all that lies after them. Assigning the
    // result also clears any former selection.
    for (Key& key : rig.records.record->horizontalKeys.track->keys.EditAll())
        key.selected = key.time > 0 && key.time < kTime;
    BendHorizontalKeys(rig, 0.05f);
    const Point3 hand = Hand(kBetweenKeys);
    // Works the keys of held objects out anew. Had the bend left them out of date, the hand would
    // jump here.
    UpdateAllIKObjectKeys(rig);
    EXPECT_LT(Length(Hand(kBetweenKeys) - hand), 0.01f);
}

TEST_F(ClipEditing, FollowsTheFigureOfTheRig) {
    flow.RefitClipsToFigure(true);
    ExitMotionFlowMode(rig);
    EnterFigureMode(rig);
    rig.SetHeight(rig.GetHeight() / 2, 1);
    ExitFigureMode(rig, false);
    const auto stride = [&] {
        return Length(rig.GetNode(part::Pelvis, 0)->WorldMatrix(kTime).Translation() -
                      rig.GetNode(part::Pelvis, 0)->WorldMatrix(0).Translation());
    };
    // Taken from the own motion of the halved rig, outside the flow, as the measure for the clip
    // that is played next.
    const float own = stride();
    EnterMotionFlowMode(rig);
    flow.ComputeAnimation(1, 0);
    EXPECT_NEAR(stride(), own, 0.5f);
}

// From the clip's file it would be gone. What was edited is written nowhere else.
TEST_F(ClipEditing, SurvivesWhenTheFigureOfTheRigChanges) {
    const std::string path = ::testing::TempDir() + "walk.kav";
    ASSERT_TRUE(MakeWalkingRig(4).SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
    clip = flow.NewSnippet(path.c_str(), 0, 0, 1, 0);
    const int end = clip->end;
    flow.BeginGraphClipEdit(clip);
    EXPECT_FALSE(clip->motion->clipEdited);
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    rig.NewFootprintKeys();
    flow.EndGraphClipEdit(true, false);
    const int longer = GetMotionEndTime(*clip->motion);
    EXPECT_GT(longer, end);
    // The clip's file still has the short motion, so a clip read from it again would lose the
    // added footsteps and show the old end.
    flow.RefitClipsToFigure(false);
    EXPECT_EQ(GetMotionEndTime(*clip->motion), longer);

    flow.BeginGraphClipEdit(clip);
    User::ChooseFile({});
    User::AnswerBox(IDYES);
    EXPECT_TRUE(rig.SaveFileDlg());
    EXPECT_FALSE(clip->motion->clipEdited) << "its own file is proposed";
    // Leaves the clip with less motion than its end asks for, so that closing the edit has to pull
    // the end in.
    rig.ClearAllAnimation();
    flow.EndGraphClipEdit(true, false);
    EXPECT_LT(clip->end, end) << "the script plays no more than there is";
    theHold.Undo();
    EXPECT_EQ(clip->end, end);
}

TEST_F(ClipEditing, IsNothingThatAScenePutsInPlaceOfTheRigsMotion) {
    const std::size_t ownKeys = rig.records.record->arms[0].keys.records.size();
    ASSERT_GT(ownKeys, 0u);
    // Without keys for this arm the clip's motion can't be mistaken for the rig's own, which has
    // some.
    clip->motion->arms[0].keys.Clear();
    flow.EditClip(*clip, 0);
    const std::string path = ::testing::TempDir() + "clip_editing.scene";
    Run("saveScene \"" + path + "\"");
    EXPECT_EQ(rig.records.record, clip->motion.get()) << "still editing";
    Run("openScene \"" + path + "\"");
    ASSERT_EQ(CollectSceneRigs().size(), 1u);
    // The rig is looked up anew, as opening a scene replaces the one of the fixture. A count of 0
    // here would mean that the clip's motion had been saved as the rig's.
    EXPECT_EQ(CollectSceneRigs()[0]->records.record->arms[0].keys.records.size(), ownKeys);
}

}  // namespace
