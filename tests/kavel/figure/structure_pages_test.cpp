// The structure pages: what is set there the rig has, at once and in one undo step.
#include "kavel/figure/structure_pages.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/plugin/class_descriptors.h"
#include "platform/host/core/class_desc.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

using StructurePages = PanelTest;

TEST_F(StructurePages, ShapeTheRigInFigureMode) {
    KavMaster& rig = MakeMovingRig();
    Open(rig);
    ASSERT_TRUE(Press(1079));
    const HWND page = OpenPage(PageFigureStructure);
    ASSERT_TRUE(page);
    Draw("structure");
    const struct {
        int spinner, part, count;
    } COUNTS[] = {{1065, part::Tail, 3},        {1045, part::Spine, 6},    {1071, part::LeftLeg, 4},
                  {1077, part::LeftFingers, 2}, {1075, part::LeftToes, 1}, {1043, part::Neck, 2}};
    for (const auto& [spinner, part, count] : COUNTS) {
        SCOPED_TRACE(spinner);
        const int before = rig.GetNumLinks(part);
        ASSERT_TRUE(HostUser::TypeValue(page, spinner, std::to_string(count)));
        EXPECT_EQ(rig.GetNumLinks(part), count);
        ASSERT_TRUE(theHold.Undo());
        EXPECT_EQ(rig.GetNumLinks(part), before);
        EXPECT_EQ(ReadSpinner(page, spinner), before);
    }
    const float height = rig.GetHeight();
    ASSERT_TRUE(HostUser::Spin(page, 1017, {10, 40}));
    EXPECT_NEAR(rig.GetHeight(), height + 40, 0.1);
    ASSERT_TRUE(HostUser::Spin(page, 1017, {10}, false));
    EXPECT_NEAR(rig.GetHeight(), height + 40, 0.1);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_NEAR(rig.GetHeight(), height, 0.1);

    ASSERT_TRUE(User::Press(page, 1021));
    EXPECT_FALSE(rig.GetArms());
    EXPECT_FALSE(User::Press(page, 1675)) << "there are no knuckles without arms";
    ASSERT_TRUE(theHold.Undo());
    EXPECT_TRUE(rig.GetArms());
    EXPECT_TRUE(IsDlgButtonChecked(page, 1021));
    ASSERT_TRUE(User::Press(page, 1024));
    EXPECT_TRUE(rig.GetProp1Exists());
    ASSERT_TRUE(User::Press(page, 1393));
    EXPECT_TRUE(rig.GetTwists());
    ASSERT_TRUE(HostUser::TypeValue(page, 1638, "3"));
    EXPECT_EQ(rig.GetNumLinks(part::LeftThighTwist), 3);
}

TEST_F(StructurePages, TellHowTheNextRigWillBe) {
    ChooseCreateClass(ClassDescriptor(PluginClass::Master));
    const HWND page = Page(PageCreationStructure);
    ASSERT_TRUE(page);
    Draw("creation");
    ASSERT_TRUE(HostUser::TypeValue(page, 1065, "3"));
    EXPECT_EQ(structureParams.tailLinks, 3);
    ASSERT_TRUE(HostUser::Create(ClassDescriptor(PluginClass::Master), {{400, 400}, {400, 250}}));
    ASSERT_TRUE(GetMotionPanel().panelMaster);
    KavMaster& rig = static_cast<KavMaster&>(*GetMotionPanel().panelMaster);
    EXPECT_EQ(rig.GetNumLinks(part::Tail), 3);
    ASSERT_TRUE(HostUser::TypeValue(Page(PageCreationStructure), 1045, "6"));
    EXPECT_EQ(rig.GetNumLinks(part::Spine), 6) << "it can still be shaped";
    structureParams = {};
}

}  // namespace
}  // namespace kavel
