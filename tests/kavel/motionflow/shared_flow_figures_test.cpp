// Rigs of other sizes and builds play the clips of a shared motion flow.
#include <algorithm>

#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/script/parser.h"
#include "platform/host/track_view/track_tree.h"
#include "tests/fixtures/panel_test.h"
#include "tests/kavel/motionflow/shared_flows.h"

namespace {

using namespace kavel;

// Their own motion is fitted to it: they stand and walk on the ground.
TEST_F(SharedFlows, GiveTheirFigureToRigsThatStandAndWalk) {
    MakeWalkingRig(6, {.height = 220});
    GlobalMoFlow& flow = *static_cast<GlobalMoFlow*>(ClassDescriptor(PluginClass::GlobalMoFlow)->Create());
    EnsureTrackViewGlobalNodes();
    GetSharedFlows().Insert(flow);
    flow.AddParticipants(Rigs());
    flow.ApplyFigureToParticipants();
    const float ankle = Rigs()[0]->GetNode(part::LeftLeg, 2)->WorldMatrix(0).Translation().z;
    for (KavMaster* rig : Rigs()) {
        float lowest = 1000;
        for (int t = 0; t < 100 * 160; t += 160)
            for (int leg : {part::LeftLeg, part::RightLeg})
                lowest = std::min(lowest, rig->GetNode(leg, 2)->WorldMatrix(t).Translation().z);
        EXPECT_NEAR(lowest, ankle, 1) << rig->GetRootName();
    }
    Rigs()[0]->EnterMode(ModeMixer, false);
    constexpr float kSlow = 300;
    Rigs().back()->SetGravAccel(kSlow);
    flow.ApplyFigureToParticipants();
    EXPECT_NEAR(Rigs().back()->GetGravAccel(), kSlow, 1) << "which belongs to its motion";
    EXPECT_TRUE(Rigs()[0]->modes.mixerMode) << "it comes back to its mode";
}

TEST_F(SharedFlows, LetRigsWalkOnLegsOfTheirOwn) {
    ShareAll();
    for (KavMaster* rig : Rigs()) {
        const float leg = rig->records.record->legs[0].totalLength;
        float before = 0;
        Point3 feet[2];
        for (int t = 0; t < FlowOf(*rig).GetEndFrame(); t += 160) {
            core->SetTime(t);
            const float foot = GetLowestToeHeight(*rig);
            ASSERT_NEAR(foot, 2, 4) << rig->GetRootName() << " at " << t / 160;
            if (t > 0) {
                ASSERT_NEAR(foot, before, 1.5f) << rig->GetRootName() << " at " << t / 160;
            }
            before = foot;
            float steps[2];
            for (int side : {0, 1}) {
                const Point3 now = rig->GetNode(part::LeftToes + side, 0)->WorldMatrix(t).Translation();
                steps[side] = Length(now - std::exchange(feet[side], now));
            }
            if (t > 0) {
                ASSERT_LT(std::min(steps[0], steps[1]), 0.01f * leg)
                    << rig->GetRootName() << " slides at " << t / 160;
            }
        }
    }
}

TEST_F(SharedFlows, GiveTheirFigureToRigsThatHoldOnToSomething) {
    KavMaster& rig = MakeRig({.toes = 3});
    run_script(
        ("box = newBox [9, 9, 9]; box.position = [0, 20, 20]\n"
         "foot = kavel.getNode (findNode \"" +
         std::string(rig.GetNode(part::Horizontal, 0)->Name()) +
         "\") #rleg link:3\n"
         "foot.selected = true; foot.controller.rootNode.controller.osObject = box; foot.selected = false\n"
         "within animate:true time:0f { kavel.setPlantedKey foot }")
            .c_str());
    GlobalMoFlow& flow = *static_cast<GlobalMoFlow*>(ClassDescriptor(PluginClass::GlobalMoFlow)->Create());
    EnsureTrackViewGlobalNodes();
    GetSharedFlows().Insert(flow);
    flow.AddParticipants({Rigs()[1]});  // whose figure it takes
    flow.AddParticipants({&rig});
    const auto foot = [&] { return rig.GetNode(part::RightLeg, 2)->WorldMatrix(0).Translation(); };
    const Point3 held = foot();
    flow.ApplyFigureToParticipants();
    EXPECT_LT(Length(foot() - held), 0.1f);
}

}  // namespace
