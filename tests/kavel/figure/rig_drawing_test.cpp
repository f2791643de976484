// What a rig shows in the viewports beside its body.
#include "kavel/figure/rig_drawing.h"
#include "kavel/copypaste/layer_display.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/views/view_exp.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

class RigDrawing : public PanelTest {
  protected:
    RigDrawing() { layerDisplay = {}; }
    ~RigDrawing() override {
        core->ReleaseView(view);
        layerDisplay = {};
    }

    void Save(const char* name, int t = 0) {
        if (const char* folder = std::getenv("PICTURES"))
            view->SavePicture((folder + ("/" + std::string(name)) + ".png").c_str(), t, 900, 900);
    }
    Box3 BoxOf(KavMaster& rig, int part, int link) {
        Box3 box;
        GetNodeWorldBox(rig, part, link, core->GetTime(), rig.GetNode(part, link), view, box);
        return box;
    }

    ViewExp* view = core->ActiveView();
};

TEST_F(RigDrawing, ShowsTheNeighboursOfALayer) {
    KavMaster& rig = MakeMovingRig();
    EXPECT_TRUE(BoxOf(rig, part::Horizontal, 0).IsEmpty()) << "a rig without layers has no ghosts";
    rig.CreateLayer(1, "Higher");
    core->SetTime(0);
    MoveWholeRig(rig, Point3(100, 0, 0));
    INode* spine = rig.GetNode(part::Spine, 0);
    const Point3 body = PlaceOf(spine);
    const Box3 ghost = BoxOf(rig, part::Horizontal, 0);
    for (int axis = 0; axis < 3; ++axis)
        EXPECT_TRUE(ghost.Min()[axis] <= body[axis] && body[axis] <= ghost.Max()[axis]) << axis;
    EXPECT_LT(ghost.Width().x, 3 * rig.GetHeight());
    Save("ghost");
    layerDisplay.keyHighlight = 1;
    Save("ghost_keys");
    layerDisplay.visibleBefore = 0;
    EXPECT_TRUE(BoxOf(rig, part::Horizontal, 0).IsEmpty());
    layerDisplay = {};
    rig.EnterMode(ModeFigure, 1);
    EXPECT_TRUE(BoxOf(rig, part::Horizontal, 0).IsEmpty());
}

TEST_F(RigDrawing, NamesWhatTheLegsDo) {
    for (int legLinks : {3, 4}) {
        SCOPED_TRACE(legLinks);
        core->ResetScene();
        KavMaster& rig = MakeWalkingRig(4, {.legLinks = legLinks});
        MoveWholeRig(rig, Point3(0, 50, 0));
        rig.display.displayLegStates = 1;
        const int foot = legLinks - 1;
        const Point3 place = PlaceOf(rig.GetNode(part::LeftLeg, foot));
        const Box3 label = BoxOf(rig, part::LeftLeg, foot);
        EXPECT_LT(std::abs(label.Min().x - place.x), 1e-2f);
        EXPECT_LT(std::abs(label.Min().y - place.y), 1e-2f);
        EXPECT_LT(label.Max().z, place.z);
        EXPECT_TRUE(BoxOf(rig, part::LeftLeg, foot - 1).IsEmpty());
        Save("leg_states", 20 * GetTicksPerFrame());
        rig.ConvertToFreeForm(false);
        EXPECT_TRUE(BoxOf(rig, part::LeftLeg, foot).IsEmpty());
    }
}

TEST_F(RigDrawing, MarksWhereAHandIsHeld) {
    KavMaster& rig = MakeMovingRig();
    core->SetTime(0);
    INode* hand = rig.GetNode(part::RightArm, 3);
    Open(rig, part::RightArm, 3);
    Save("free_hand");
    const auto draws = [&] {
        return DrawLimbPivotMarker(rig, part::RightFingers, 0, rig.GetNode(part::RightFingers, 0), view, 0);
    };
    rig.SetPlantedKey(0, hand);
    EXPECT_TRUE(draws());
    Save("held_hand");
    HostUser::Click(rig.GetNode(part::Spine, 0));
    EXPECT_FALSE(draws()) << "nothing of the arm is selected";
}

}  // namespace
}  // namespace kavel
