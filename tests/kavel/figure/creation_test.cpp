// The user draws a rig up in the viewport.
#include <filesystem>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/figure/creation_manager.h"
#include "kavel/figure/xtra_list.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/views/view_exp.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

class Creation : public PluginTest {
  protected:
    Creation() {
        structureParams = StructureParams();
        GetXtraList().xtras.clear();
    }
    ~Creation() override { HostUser::ShowTask(-1); }

    // The rigs that are there afterwards.
    std::vector<KavMaster*> Draw(std::vector<IPoint2> drag, bool accept = true) {
        HostUser::Create(ClassDescriptor(PluginClass::Master), drag, accept);
        return CollectSceneRigs();
    }
    static constexpr int X = 320, Y = 300;
};

TEST_F(Creation, GivesTheRigTheHeightOfTheDrag) {
    const unsigned steps = theHold.StepsMade();
    ASSERT_EQ(Draw({{X, Y}, {X, Y - 20}, {X, Y - 90}}).size(), 1u);
    KavMaster& rig = *CollectSceneRigs()[0];
    EXPECT_EQ(theHold.StepsMade(), steps + 1);
    EXPECT_STREQ(theHold.UndoName(), "Create Kavel");
    EXPECT_GT(rig.GetHeight(), 2);
    EXPECT_TRUE(rig.IsBeingCreated());
    EXPECT_TRUE(rig.GetNode(part::Horizontal, 0)->Selected());

    ViewExp* view = core->ActiveView();
    const Point3 place = view->PlaneToWorld(view->SnapToPlane({X, Y}));
    core->ReleaseView(view);
    const Point3 pelvis = PlaceOf(rig.GetNode(part::Pelvis, 0));
    EXPECT_NEAR(pelvis.x, place.x, 0.05f * rig.GetHeight());
    EXPECT_NEAR(pelvis.y, place.y, 0.05f * rig.GetHeight());
    const float sole = rig.records.record->comScaleMatrix.origin.z;
    EXPECT_NEAR(sole, place.z, 0.01f * rig.GetHeight());

    // The next one ends the creation of the first.
    ASSERT_EQ(Draw({{X + 90, Y}, {X + 90, Y - 60}}).size(), 2u);
    EXPECT_FALSE(rig.IsBeingCreated());
    const RigImage second(*CollectSceneRigs()[1]);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(CollectSceneRigs().size(), 1u);
    ASSERT_TRUE(theHold.Redo());
    ASSERT_EQ(CollectSceneRigs().size(), 2u);
    ExpectSame(second, RigImage(*CollectSceneRigs()[1]));
    for (int i = 0; i < 2; ++i) ASSERT_TRUE(theHold.Undo());
    EXPECT_TRUE(CollectSceneRigs().empty());
}

TEST_F(Creation, CanBeSavedBeforeItsPanelGoes) {
    ASSERT_EQ(Draw({{X, Y}, {X, Y - 90}}).size(), 1u);
    const auto arm = [this] { return PlaceOf(CollectSceneRigs()[0]->GetNode(part::LeftArm, 1)); };
    const Point3 drawn = arm();
    const std::string file = testing::TempDir() + "drawn.scene";
    ASSERT_TRUE(core->SaveScene(file.c_str()) && core->OpenScene(file.c_str()));
    EXPECT_LT(Length(arm() - drawn), 0.001f * CollectSceneRigs()[0]->GetHeight());
}

TEST_F(Creation, IsGivenUpWithoutATrace) {
    const size_t nodes = SceneTree::Nodes().size();
    const unsigned steps = theHold.StepsMade();
    const float height = structureParams.height;
    EXPECT_TRUE(Draw({{X, Y}, {X + 10, Y - 10}}).empty()) << "a click is no drag";
    EXPECT_TRUE(Draw({{X, Y}, {X, Y - 90}}, false).empty()) << "the right button aborts";
    EXPECT_EQ(SceneTree::Nodes().size(), nodes);
    EXPECT_EQ(theHold.StepsMade(), steps);
    EXPECT_EQ(structureParams.height, height) << "that the next one would get where the drag places it";
    EXPECT_EQ(Draw({{X, Y}, {X, Y - 90}}).size(), 1u) << "and the next one works";
}

TEST_F(Creation, MovesARigOfGivenHeight) {
    structureParams.creationDragHeight = 0;
    structureParams.height = 60;
    structureParams.tailLinks = 3;
    structureParams.arms = 0;
    structureParams.twistLinks = 1;
    structureParams.thighTwistLinks = 2;
    GetXtraList().xtras.push_back(
        {.name = "Horn", .linkCount = 2, .parentPart = part::Head, .parentLink = 0});
    ASSERT_EQ(Draw({{X, Y}, {X + 60, Y}}).size(), 1u);
    KavMaster& rig = *CollectSceneRigs()[0];
    EXPECT_NEAR(rig.GetHeight(), 60, 0.1f);
    ViewExp* view = core->ActiveView();
    const Point3 place = view->PlaneToWorld(view->SnapToPlane({X + 60, Y}));
    core->ReleaseView(view);
    EXPECT_NEAR(PlaceOf(rig.GetNode(part::Pelvis, 0)).x, place.x, 3);

    EXPECT_EQ(GetPartLinkCount(rig, part::Tail), 3);
    EXPECT_EQ(GetPartLinkCount(rig, part::LeftArm), 0);
    EXPECT_TRUE(rig.GetNode(part::LeftThighTwist, 1));
    EXPECT_EQ(rig.NumTwistPoses(part::LeftLeg), 6);
    INode* horn = rig.GetNode(part::FirstXtra, 0);
    ASSERT_TRUE(horn);
    EXPECT_EQ(horn->Parent(), rig.GetNode(part::Head, 0));
}

TEST_F(Creation, TakesTheFigureFromAFile) {
    structureParams.tailLinks = 3;
    const std::string file = (std::filesystem::temp_directory_path() / "creation_test.fig").string();
    ASSERT_EQ(Draw({{X, Y}, {X, Y - 90}}).size(), 1u);
    ASSERT_TRUE(CollectSceneRigs()[0]->SaveFigFile(file.c_str()));
    structureParams = StructureParams();
    structureParams.creationStructureSource = 0;
    FigureFilePath = file;
    ASSERT_EQ(Draw({{X + 90, Y}, {X + 90, Y - 45}}).size(), 2u);
    KavMaster& rig = *CollectSceneRigs()[1];
    EXPECT_EQ(GetPartLinkCount(rig, part::Tail), 3);
    EXPECT_LT(rig.GetHeight(), CollectSceneRigs()[0]->GetHeight()) << "the drag still gives the height";
    EXPECT_TRUE(User::log.empty());

    std::filesystem::remove(file);
    structureParams.tailLinks = 0;
    ASSERT_EQ(Draw({{X - 90, Y}, {X - 90, Y - 45}}).size(), 3u) << "it is made as the panel says";
    EXPECT_EQ(GetPartLinkCount(*CollectSceneRigs()[2], part::Tail), 0);
    ASSERT_FALSE(User::log.empty());
    EXPECT_NE(User::log.back().text.find(file), std::string::npos) << User::log.back().text;
}

TEST_F(Creation, KeepsWhatThePanelMadeOfTheRig) {
    ASSERT_EQ(Draw({{X, Y}, {X, Y - 90}}).size(), 1u);
    KavMaster& rig = *CollectSceneRigs()[0];
    rig.SetHeight(3 * rig.GetHeight(), 1);
    ASSERT_EQ(Draw({{X + 90, Y}, {X + 90, Y - 60}}).size(), 2u);
    const Point3 head = PlaceOf(rig.GetNode(part::Head, 0));
    EnterFigureMode(rig);
    ExitFigureMode(rig, false);
    EXPECT_NEAR(Length(PlaceOf(rig.GetNode(part::Head, 0)) - head), 0, 0.01f);
}

TEST_F(Creation, GoesOnAfterItIsUndone) {
    ASSERT_EQ(Draw({{X, Y}, {X, Y - 90}}).size(), 1u);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_FALSE(GetCreationManager().attached);
    ASSERT_EQ(Draw({{X, Y}, {X, Y - 60}}).size(), 1u) << "the undone rig is gone for good";
    EXPECT_TRUE(CollectSceneRigs()[0]->IsBeingCreated());
    ASSERT_TRUE(theHold.Undo());
    ASSERT_TRUE(theHold.Redo());
    EXPECT_FALSE(CollectSceneRigs()[0]->IsBeingCreated());
}

TEST_F(Creation, GoesOnAfterTheRigIsDeleted) {
    ASSERT_EQ(Draw({{X, Y}, {X, Y - 90}}).size(), 1u);
    HostUser::PressDelete();
    EXPECT_TRUE(CollectSceneRigs().empty());
    EXPECT_FALSE(GetCreationManager().attached);
    EXPECT_EQ(Draw({{X, Y}, {X, Y - 60}}).size(), 1u);
    HostUser::ShowTask(-1);
    EXPECT_FALSE(CollectSceneRigs()[0]->IsBeingCreated());
}

}  // namespace
