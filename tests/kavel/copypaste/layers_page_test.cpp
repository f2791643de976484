// The page of the layers.
#include <string>

#include "kavel/copypaste/layers_page.h"
#include "kavel/copypaste/resources.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/ui/general_actions.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/resources.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/windows/window.h"
#include "tests/fixtures/panel_test.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Presses the buttons of the layers page, reads the number and name it shows, and asks which layer
// actions the rig allows in that state. The helpers direct the general panel functions to this one
// page, which has to be opened, or shown again by the panel, before they are used.
class LayersPage : public PanelTest {
  protected:
    static bool Press(int control) { return PanelTest::Press(control, PageLayers); }
    static std::string Text(int control) {
        char text[200] = "";
        GetWindowText(GetDlgItem(Page(PageLayers), control), text, sizeof text);
        return text;
    }
};

TEST_F(LayersPage, ShowsAndChangesTheLayers) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    const HWND page = OpenPage(PageLayers);
    ASSERT_TRUE(page);
    // Number 0 is the rig without added layers, so there is nothing to delete.
    EXPECT_EQ(Text(layers_page::LayerNumber), "0");
    EXPECT_FALSE(IsLayerActionEnabled(rig, rig_actions::DeleteLayer));
    Press(layers_page::InsertLayer);
    EXPECT_EQ(Text(layers_page::LayerNumber), "1");
    EXPECT_EQ(Text(layers_page::LayerName), "Layer 1");
    EXPECT_TRUE(IsWindowEnabled(GetDlgItem(page, layers_page::IsActive)));
    Press(layers_page::RightArm);
    EXPECT_TRUE(rig.GetLimbRetargetState(part::RightArm));
    EXPECT_FALSE(IsLayerActionEnabled(rig, rig_actions::InsertLayer)) << "a limb is marked";
    // The button is a toggle. This second press takes the mark off the arm, without which the next
    // layer couldn't be inserted.
    Press(layers_page::RightArm);
    Press(layers_page::InsertLayer);
    EXPECT_FALSE(IsLayerActionEnabled(rig, rig_actions::RetargetRightArm)) << "two layers";
    // Goes from layer 2 back to 1.
    Press(layers_page::PreviousLayer);
    EXPECT_EQ(Text(layers_page::LayerNumber), "1");
}

TEST_F(LayersPage, IsThereAgainForALayerOverFootsteps) {
    KavMaster& rig = MakeWalkingRig();
    Open(rig);
    rig.EnterMode(ModeFootstep, 0);
    EXPECT_FALSE(Shows(PageLayers));
    // The action is run from the action table because the page with its button is hidden in
    // footstep mode. Inserting the layer leaves that mode.
    EXPECT_TRUE(HostUser::RunAction(GENERAL_ACTION_TABLE, rig_actions::InsertLayer));
    EXPECT_TRUE(Shows(PageLayers));
    EXPECT_FALSE(rig.modes.footstepMode);
    // One undo takes back the whole command, including the change of mode.
    Undo();
    EXPECT_TRUE(rig.modes.footstepMode);
}

}  // namespace
}  // namespace kavel
