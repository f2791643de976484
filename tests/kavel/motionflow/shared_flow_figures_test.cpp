// Rigs of other sizes and builds play the clips of a shared motion flow.
#include <algorithm>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/script/parser.h"
#include "platform/host/track_view/track_tree.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/panel_test.h"
#include "tests/kavel/motionflow/shared_flows.h"

namespace {

using namespace kavel;

// Their own motion is fitted to it: they stand and walk on the ground.
TEST_F(SharedFlows, GiveTheirFigureToRigsThatStandAndWalk) {
    // The added rig is 220 high, so it has to change to take the figure. The flow is put together
    // by hand here, without the dialog, and must be in the list before it gets its rigs.
    MakeWalkingRig(6, {.height = 220});
    GlobalMoFlow& flow = *static_cast<GlobalMoFlow*>(ClassDescriptor(PluginClass::GlobalMoFlow)->Create());
    EnsureTrackViewGlobalNodes();
    GetSharedFlows().Insert(flow);
    flow.AddParticipants(Rigs());
    flow.ApplyFigureToParticipants();
    const float ankle = Rigs()[0]->GetNode(part::LeftLeg, 2)->WorldMatrix(0).Translation().z;
    for (KavMaster* rig : Rigs()) {
        // The start lies far above any ankle, so the first frame replaces it. Over 100 frames the
        // lowest of both ankles has to match the first rig's ankle at time 0, which holds for rigs
        // that stand and for those that walk.
        float lowest = 1000;
        for (int t = 0; t < 100 * 160; t += 160)
            for (int leg : {part::LeftLeg, part::RightLeg})
                lowest = std::min(lowest, rig->GetNode(leg, 2)->WorldMatrix(t).Translation().z);
        EXPECT_NEAR(lowest, ankle, 1) << rig->GetRootName();
    }
    // One rig is in the mixer mode and another has a gravity of its own when the figure is given a
    // second time. Neither may be lost by it.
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
        // The leg's length is the measure for sliding, so that small and large rigs are judged
        // alike.
        const float leg = rig->records.record->legs[0].totalLength;
        float before = 0;
        Point3 feet[2];
        for (int t = 0; t < FlowOf(*rig).GetEndFrame(); t += 160) {
            core->SetTime(t);
            const float foot = GetLowestToeHeight(*rig);
            ASSERT_NEAR(foot, 2, 4) << rig->GetRootName() << " at " << t / 160;
            // The first frame has nothing before it to compare with. It only fills before and feet
            // for the next one.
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
                // While one foot swings, the other has to stand, so the smaller of the two steps
                // counts. It stays under a hundredth of the leg, for example under 1 for a leg of
                // 100.
                ASSERT_LT(std::min(steps[0], steps[1]), 0.01f * leg)
                    << rig->GetRootName() << " slides at " << t / 160;
            }
        }
    }
}

// From one somersault right into the next, bodies are upside down in the one clip and upright in the other.
TEST_F(SharedFlows, LetRigsOfAnySizeTurnOver) {
    const std::string somersault = testing::TempDir() + "shared_somersault.kav";
    // Keys are set at frames 0 to 40, ten apart. The body turns about y by 0, 120 and 240 degrees
    // and is upright again at frame 30, while its height goes from 95 to 155 and back. The arrays
    // are read from index 1.
    run_script(R"(
rig = (kavel.createNew 180 0 [0, 0, 0]).controller
for i in range 1 5 {
    within animate:true time:(10 * i - 10) {
        kavel.setKey (kavel.getNode rig #vertical) true true true
        kavel.setKey (kavel.getNode rig #turn) true true true
        for part in #[#lleg, #rleg] { kavel.setFreeKey (kavel.getNode rig part link:3) }
        body = kavel.getNode rig #vertical
        place = kavel.getTransform body #pos
        kavel.setTransform body #pos [place[1], place[2], #[95, 155, 155, 95, 95][i]] true
        kavel.setTransform body #rotation (quat 0 #[0, 0.866, 0.866, 0, 0][i] 0 #[1, 0.5, -0.5, 1, 1][i]) true
    }
})");
    KavMaster& acrobat = *Rigs().back();
    ASSERT_TRUE(acrobat.SaveKavFile(somersault.c_str(), false, false, nullptr, nullptr));
    HostUser::Click(acrobat.GetNode(part::Horizontal, 0));
    // The rig was needed only for the file. Without it the flow is shared by the rigs of the
    // fixture alone.
    HostUser::PressDelete();
    ShareAll();
    Snippet* clip = FlowOf(*Rigs()[0]).NewSnippet(somersault.c_str(), 0, 0, 1, 0);
    // The clip leads to itself: it is left at frame 16, between the keys for 120 and 240 degrees,
    // and entered at frame 0, where the body is upright. The script plays it twice to pass through
    // this.
    clip->AddTransition(clip, 0);
    TranInfo& way = clip->transitions[0]->tranInfos[0];
    way.sourceStart = 16 * 160;
    way.destStart = 0;
    way.length = 10 * 160;
    for (KavMaster* rig : Rigs()) {
        MoFlow& flow = FlowOf(*rig);
        flow.AddScript("over", 1);
        for (int i = 0; i < 2; ++i) flow.activeScript->AddSnippet(clip);
        flow.ComputeAnimation(1, 0);
    }
    // No limb reaches farther from the hips than so many legs.
    constexpr float kReach = 1.4f;
    for (int t = 0; t < FlowOf(*Rigs()[0]).GetEndFrame(); t += 160) {
        const auto hips = [&](int rig) {
            return Rigs()[rig]->GetNode(part::Pelvis, 0)->WorldMatrix(t).Translation().z;
        };
        const auto leg = [](int rig) { return Rigs()[rig]->records.record->legs[0].totalLength; };
        // Rig 1 is the measure for the other two. If their legs differ by 10, for example, their
        // hips may differ by less than 14 in height at the same frame.
        for (int rig : {0, 2})
            EXPECT_LT(std::abs(hips(rig) - hips(1)), kReach * std::abs(leg(rig) - leg(1)))
                << rig << " at " << t / 160;
    }
}

TEST_F(SharedFlows, PutFeetInTheSamePlacesWhateverTheirLegsConsistOf) {
    // This rig comes fourth, as index 3, and has one more link in its legs than the usual three.
    // Its toes are compared with those of rig 1 at each frame, so the split of the leg must not
    // show on the ground.
    MakeRig({.legLinks = 4}, Point3(300, 0, 0));
    ShareAll();
    MakeScript(*Rigs()[3], 100, 30);
    for (int t = 0; t < FlowOf(*Rigs()[3]).GetEndFrame(); t += 160)
        for (int part : {part::LeftToes, part::RightToes}) {
            const auto place = [&](int rig) {
                return Rigs()[rig]->GetNode(part, 0)->WorldMatrix(t).Translation();
            };
            ASSERT_LT(Length(place(3) - place(1)), 0.5f) << t / 160;
        }
}

TEST_F(SharedFlows, GiveTheirFigureToRigsThatHoldOnToSomething) {
    KavMaster& rig = MakeRig({.toes = 3});
    // The script ties the right foot to the box and plants it at frame 0. Its links count from
    // one, so link 3 here is index 2 for GetNode below.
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
    // The order matters, as the first rig to join gives its figure. The rig that holds on comes
    // second and so gets another figure, while its foot has to stay at the box.
    flow.AddParticipants({Rigs()[1]});  // whose figure it takes
    flow.AddParticipants({&rig});
    const auto foot = [&] { return rig.GetNode(part::RightLeg, 2)->WorldMatrix(0).Translation(); };
    const Point3 held = foot();
    flow.ApplyFigureToParticipants();
    EXPECT_LT(Length(foot() - held), 0.1f);
}

}  // namespace
