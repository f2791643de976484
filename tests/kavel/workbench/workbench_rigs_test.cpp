// The workbench knows the rigs of the scene as they come and go, and its modes reach their curves without a
// window.
#include "kavel/workbench/workbench_rigs.h"
#include "kavel/plugin/controllers/part_controls.h"

#include "kavel/curves/base_curve.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/workbench_interfaces.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// curveDisplay is shared by the whole process, so it is reset before and after each test. Without
// that, the hidden axis and the display kind chosen in one test would reach the next.
class KnownRigs : public RigTest {
  protected:
    KnownRigs() { curveDisplay = {}; }
    ~KnownRigs() override { curveDisplay = {}; }
    const WorkbenchRigs& known = GetWorkbenchRigs();
};

TEST_F(KnownRigs, FollowTheScene) {
    KavMaster &first = MakeRig(), &second = MakeRig({.spineLinks = 2});
    ASSERT_EQ(known.rigs.size(), 2u);
    EXPECT_EQ(known.nodes[known.rigs[1].firstNode].Node(), second.GetNode(part::Horizontal, 0));
    // All rigs share one flat node list, in which a rig's nodes begin at its firstNode. The second
    // rig is the last one, so its share runs to the end of the list.
    const size_t ofSecond = known.nodes.size() - known.rigs[1].firstNode;
    EXPECT_EQ(ofSecond, CollectRigNodesOfMaster(second).size());
    AddRigToWorkbench(second, true);
    EXPECT_EQ(known.rigs.size(), 2u) << "it was known";

    GetWorkbenchRigs().tracks.emplace_back(GetPartController(first, part::Head, 0));
    GetWorkbenchRigs().tracks.emplace_back(GetPartController(second, part::Head, 0));
    // Deleting this one node is enough to lose the rig. Its slot stays in rigs with a null master,
    // so the second rig keeps its index, while its nodes and its track leave their lists.
    core->Select(first.GetNode(part::Horizontal, 0));
    HostUser::PressDelete();
    EXPECT_EQ(known.rigs[0].master, nullptr);
    EXPECT_EQ(known.nodes.size(), ofSecond);
    ASSERT_EQ(known.tracks.size(), 1u);
    EXPECT_EQ(known.tracks[0].Controller()->master, &second);

    core->ResetScene();
    EXPECT_TRUE(known.rigs.empty());
    EXPECT_FALSE(known.holder);
    MakeRig();
    EXPECT_EQ(known.rigs.size(), 1u);
}

TEST_F(KnownRigs, ShowWhatScriptsChoose) {
    auto& workBench = static_cast<IWorkBench2&>(*GetCOREInterface(WORKBENCH_INTERFACE));
    KavMaster& rig = MakeMovingRig();
    auto& handler = *GetPartController(rig, part::LeftArm, 1)->curveHandler;
    handler.EnsureCurve();
    ASSERT_TRUE(handler.GetCurve());
    const auto kindAfter = [&](void (IWorkBench::*show)()) {
        (workBench.*show)();
        return handler.GetCurve()->GetDisplayKind();
    };
    EXPECT_EQ(kindAfter(&IWorkBench::ShowPosCurve), SHOWS_POSITION);
    EXPECT_EQ(kindAfter(&IWorkBench::ShowQuatCurve), SHOWS_ROTATION);

    EXPECT_TRUE(workBench.GetShowY());
    workBench.ToggleShowY();
    EXPECT_FALSE(workBench.GetShowY());
    handler.GetCurve()->RefreshAfterEdit();
    constexpr float kHidden = -1000;
    float before[3] = {kHidden, kHidden, kHidden}, after[3] = {};
    // A hidden component is not written, so it still holds kHidden afterwards. With Y off, exactly
    // one of the three does.
    handler.GetCurve()->GetShownValueAt(2400, before);
    EXPECT_EQ(std::count(before, before + 3, kHidden), 1);
    workBench.ShowQuatXYZ();
    handler.GetCurve()->GetShownValueAt(2400, after);
    EXPECT_EQ(curveDisplay.rotationOrder, 0);
    // Component 1 is left out because before[1] still holds -1000 there, which would pass the
    // limit by itself.
    EXPECT_GT(std::abs(before[0] - after[0]) + std::abs(before[2] - after[2]), 0.1f);
}

}  // namespace
}  // namespace kavel
