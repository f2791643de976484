// Commands of menus and keys do what the panel's buttons do.
#include "kavel/ui/general_actions.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/resources.h"
#include "kavel/ui/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/actions.h"
#include "platform/host/core/progress.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

using namespace rig_actions;

using Actions = PanelTest;

// Runs commands of the general action table by their ids and looks at what they change in the rig,
// the panel and the prompt. RunIt hands an id to the table and returns whether the command ran, so
// a refusal can be tested as well. The tests open a rig in the panel first, because with none
// selected even FigureMode is refused. The checked, enabled and described states are asked of the
// table itself.
bool RunIt(int id) {
    return HostUser::RunAction(GENERAL_ACTION_TABLE, id);
}

TEST_F(Actions, SwitchWhatTheyNameAndSayWhetherItIsOn) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    ActionTable& table = *GeneralActionTable();
    // Running each command twice puts its switch back before the next one is tried, so no mode is
    // left on to influence another.
    for (const int id : {FigureMode, MotionFlowMode, MixerMode, MoveAllMode, InPlace, InPlaceX, Trajectories,
                         BendLinks, ExtraTracks, CombineTracks}) {
        SCOPED_TRACE(id);
        const bool before = table.IsChecked(id);
        ASSERT_TRUE(RunIt(id));
        EXPECT_NE(table.IsChecked(id), before);
        ASSERT_TRUE(RunIt(id));
        EXPECT_EQ(table.IsChecked(id), before);
    }
    // The rubber band works on figures only, so figure mode stays on around the loop. The first
    // run has to check the button and the second to release it.
    ASSERT_TRUE(RunIt(FigureMode));
    for (const bool isOn : {true, false}) {
        ASSERT_TRUE(RunIt(RubberBand));
        EXPECT_EQ(IsToolbarChecked(PageMain, main_page::AidToolbar, main_page::RubberBand), isOn);
    }
    ASSERT_TRUE(RunIt(FigureMode));
    for (int i = 0; i < table.Count(); ++i) {
        CStr text;
        EXPECT_TRUE(table.GetDescriptionText(table.Action(i)->commandId, text)) << table.Action(i)->commandId;
    }
    HostUser::Click(rig.GetNode(part::Spine, 0));  // modes select the centre of mass
    core->SetTime(2400);
    ASSERT_TRUE(RunIt(SetKey));
    EXPECT_EQ(GetPartKeyTrack(*rig.records.record, part::Spine)->GetNumKeys(), 3);
    ASSERT_TRUE(theHold.Undo());
    HostUser::Click(nullptr);
    EXPECT_FALSE(table.IsItemVisible(40144));
    EXPECT_FALSE(RunIt(FigureMode)) << "no rig is selected";
}

TEST_F(Actions, SelectEdgesOfSelectedFootsteps) {
    KavMaster& rig = MakeWalkingRig();
    Open(rig);
    FootprintTrack& track = rig.records.record->footsteps;
    // With nothing else selected, footstep 0 can show below that a command does not spread to its
    // neighbours.
    track.ClearSelection();
    track.Select(1, true);
    // The rows build on each other: the first leaves the start selected, so the second has to
    // clear it as well as select the end.
    const struct {
        int action;
        bool start, end;
    } EDGES[] = {{SelectStartOfFootsteps, true, false},
                 {SelectEndOfFootsteps, false, true},
                 {SelectWholeFootsteps, true, true}};
    for (const auto& [action, start, end] : EDGES) {
        ASSERT_TRUE(RunIt(action)) << action;
        EXPECT_EQ(track.startSelected.Test(1), start) << action;
        EXPECT_EQ(track.endSelected.Test(1), end) << action;
        EXPECT_FALSE(track.IsSelected(0)) << action;
    }
}

TEST_F(Actions, SayWhyNothingIsSeenToHappen) {
    Open(MakeMovingRig(), part::LeftArm);
    for (const int id : {ZeroTwist, ZeroAll, SelectWholeFootsteps, CheckMotion, Retarget}) {
        // The prompt is emptied before each command, so a text found afterwards was put there by
        // it. The command still counts as run, although it had nothing to work on.
        core->ShowPrompt("", 0);
        ASSERT_TRUE(RunIt(id)) << id;
        EXPECT_FALSE(CurrentPrompt().empty()) << id;
    }
    core->ShowPrompt("", 0);
    ASSERT_TRUE(HostUser::Spin(OpenPage(PageKeyframingTools), keyframing_tools_page::BendSpinner, {10}));
    EXPECT_FALSE(CurrentPrompt().empty()) << "no key of the path is selected";
    ASSERT_TRUE(RunIt(InsertLayer));
    EXPECT_FALSE(GeneralActionTable()->IsEnabled(Mirror));
}

}  // namespace
}  // namespace kavel
