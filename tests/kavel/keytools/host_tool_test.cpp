// The host's tool says what of the centre of mass is edited, and how the selected nodes turn.
#include "kavel/keytools/host_tool.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/ui/motion_panel.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

class HostTool : public RigTest {
  protected:
    // As the motion panel does when it opens for the rig.
    HostTool() {
        // The callbacks let the rig hear of changes of tool and axis. The rig member is
        // initialised before this body runs, so its address can be handed out here.
        core->AddModeChangedCallback(&rig);
        core->AddAxisChangeCallback(&rig);
        GetMotionPanel().panelInterface = core;
    }
    // Runs before the base class is destroyed, so the host no longer calls the rig when the
    // fixture is taken down.
    ~HostTool() override {
        core->RemoveModeChangedCallback(&rig);
        core->RemoveAxisChangeCallback(&rig);
        GetMotionPanel().panelInterface = nullptr;
    }
    KavMaster& rig = MakeRig();
};

TEST_F(HostTool, ChoosesTheTracksOfTheCentreOfMass) {
    INode* body = rig.GetNode(part::Horizontal, 0);
    struct {
        int tool, system, limit, tracks;
    } const CASES[] = {
        {Interface::TOOL_MOVE, Interface::REF_WORLD, Interface::AXIS_XY, COMHorizontal},
        {Interface::TOOL_MOVE, Interface::REF_WORLD, Interface::AXIS_Z, COMVertical},
        {Interface::TOOL_MOVE, Interface::REF_WORLD, Interface::AXIS_YZ, COMHorizontal | COMVertical},
        {Interface::TOOL_ROTATE, Interface::REF_WORLD, Interface::AXIS_Z, COMTurn},
        {Interface::TOOL_MOVE, Interface::REF_LOCAL, Interface::AXIS_XY, COMVertical},
        {Interface::TOOL_SELECT, Interface::REF_WORLD, Interface::AXIS_Z, 0}};
    core->Select(body);
    // The mask is read after tool, system and limit are all set, as each of them may change it on
    // the way.
    for (const auto& [tool, system, limit, tracks] : CASES) {
        core->SetTool(tool);
        core->SetRefSystem(system);
        core->SetAxisLimit(limit);
        EXPECT_EQ(comTrackSelection.trackMask, tracks) << tool << " " << system << " " << limit;
    }
    core->SetTool(Interface::TOOL_ROTATE);
    // The last case left the world system and the Z axis, so the rotate tool has chosen COMTurn.
    // Unlocked, the move tool would now choose COMVertical; the lock has to keep the turn.
    comTrackSelection.lock = 1;
    core->SetTool(Interface::TOOL_MOVE);
    EXPECT_EQ(comTrackSelection.trackMask, COMTurn) << "locked";
    comTrackSelection.lock = 0;
    core->Select(rig.GetNode(part::Head, 0));
    SyncCOMTrackMaskFromHostTool(rig);
    EXPECT_EQ(comTrackSelection.trackMask, 0) << "something else is selected";
}

TEST_F(HostTool, TurnsHingesAboutTheirOwnAxes) {
    struct {
        int part, link;
        bool isHinge;
    } const CASES[] = {{part::RightArm, 2, true},     {part::RightArm, 1, false},
                       {part::LeftArm, 0, true},      {part::LeftLeg, 1, true},
                       {part::LeftLeg, 2, false},     {part::LeftFingers, 4, true},
                       {part::LeftFingers, 3, false}, {part::Spine, 1, false}};
    for (const auto& [part, link, isHinge] : CASES) {
        // Puts the rotate tool back to the world system and leaves it again, so a hinge in the
        // case before can't pass its local system on. The selection is then evaluated under the
        // move tool, and its effect is read once rotating is chosen.
        core->SetTool(Interface::TOOL_ROTATE);
        core->SetRefSystem(Interface::REF_WORLD);
        core->SetTool(Interface::TOOL_MOVE);
        core->Select(rig.GetNode(part, link));
        UpdateLocalCoordsFlagFromSelection(rig);
        core->SetTool(Interface::TOOL_ROTATE);
        EXPECT_EQ(core->RefSystem(), isHinge ? Interface::REF_LOCAL : Interface::REF_WORLD)
            << part << " " << link;
        core->SetTool(Interface::TOOL_MOVE);
        EXPECT_EQ(core->RefSystem(), Interface::REF_WORLD) << "the next move goes where the last one went";
    }
}

}  // namespace
