// A scene in other units looks as before, wherever its rigs are.
#include <functional>
#include <memory>
#include <vector>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace kavel {
namespace {

// Takes the motion of a rig before and after a change of units. Places are kept by time and by
// node, so one that was scaled twice, or not at all, shows as a distance.
class SceneUnits : public RigTest {
  protected:
    // Away from the scene's origin.
    KavMaster& MakeDistantRig(int gait = 0) {
        // A forgotten place would be glaring here: x 400 has to become 4 when the factor is 0.01,
        // and the tolerance is 0.003 then. At the origin 0 would stay 0 and hide it.
        KavMaster& rig = MakeRig({}, {400, -300, 50}, 1);
        if (gait) {
            rig.SetFSGaitMode(gait);
            rig.AddMultipleFootprints(*GetMultFprintParams(gait));
            rig.NewFootprintKeys();
        }
        return rig;
    }
    static KavMaster& PutInFlow(KavMaster& rig, const std::string& clip) {
        MoFlow& flow = *rig.sources.moflow;
        flow.AddScript("away", 1);
        // Relies on AddScript having left a script active. Snippet and start are set before the
        // mode is entered, so that it begins with a complete script.
        flow.activeScript->AddSnippet(flow.NewSnippet(clip.c_str(), 0, 0, 1, 0));
        flow.activeScript->startPos = Point3(100, 50, 0);
        EnterMotionFlowMode(rig);
        return rig;
    }
    static void ExpectSame(const SeenMotion& before, KavMaster& rig, float unit) {
        const SeenMotion after(rig);
        // The sizes are those of the earlier motion, so the later one needs at least as many times
        // and nodes. The tolerance goes with the unit, since at a factor of 0.01 a fixed 0.3 would
        // let an error of 30 old units pass.
        for (size_t t = 0; t < before.places.size(); ++t)
            for (size_t i = 0; i < before.places[t].size(); ++i)
                EXPECT_LT(Length(after.places[t][i] - before.places[t][i] * unit), 0.3f * unit)
                    << "node " << i << " at " << t;
    }
    static constexpr float METRES = 0.01f;
};

TEST_F(SceneUnits, ChangeOnlyTheNumbers) {
    // Each call adds one more rig, which is there for its clip and is neither measured nor
    // rescaled.
    const auto clip = [&] {
        const std::string path = testing::TempDir() + "walk.kav";
        MakeWalkingRig().SaveKavFile(path.c_str(), false, false, nullptr, nullptr);
        return path;
    };
    // The clip comes from a rig that is placed at a height of 85, the one that plays it at 50, so
    // the mix and the rig's own motion have different heights to scale.
    const auto mixing = [&]() -> KavMaster& {
        KavMaster& onTable = MakeRig({}, {400, -300, 85});
        onTable.AddMultipleFootprints(*GetMultFprintParams(Walking));
        onTable.NewFootprintKeys();
        onTable.ConvertToFreeForm(false);
        const std::string path = testing::TempDir() + "on a table.kav";
        onTable.SaveKavFile(path.c_str(), false, false, nullptr, nullptr);
        KavMaster& rig = MakeDistantRig(Walking);
        // The track group has to exist before its first track can take the clip. The move comes
        // last, so that it applies to a rig in its mix.
        rig.sources.mixer->InsertTrackgroup(0);
        rig.sources.mixer->trackgroups[0]->tracks[0]->AppendClip(path.c_str(), 0, 0);
        EnterMixerMode(rig, true);
        MoveWholeRig(rig, {200, 100, 30});
        return rig;
    };
    // The rigs are made when their turn comes. The lambdas spell out their return type, since they
    // would otherwise return by value, which can't become a KavMaster&.
    const struct {
        const char* name;
        std::function<KavMaster&()> make;
    } rigs[] = {
        {"standing", [&]() -> KavMaster& { return MakeDistantRig(); }},
        {"walking", [&]() -> KavMaster& { return MakeDistantRig(Walking); }},
        {"running", [&]() -> KavMaster& { return MakeDistantRig(Running); }},
        {"with parts that extra tracks shift",
         [&]() -> KavMaster& {
             KavMaster& rig = MakeMovingRig();
             const std::unique_ptr<Control> shift(CreateInterpPosition());
             Point3 by(4, 3, 11);
             shift->SetValue(0, &by);
             rig.CreatePosSubAnims(shift.get(), false);
             return rig;
         }},
        {"moved as a whole",
         [&]() -> KavMaster& {
             KavMaster& rig = MakeDistantRig(Walking);
             MoveWholeRig(rig, {200, 100, 30});
             return rig;
         }},
        {"in figure mode",
         [&]() -> KavMaster& {
             KavMaster& rig = MakeDistantRig(Walking);
             EnterFigureMode(rig);
             return rig;
         }},
        {"in its motion flow", [&]() -> KavMaster& { return PutInFlow(MakeDistantRig(Walking), clip()); }},
        {"in a shared motion flow",
         [&]() -> KavMaster& {
             KavMaster& rig = MakeDistantRig(Walking);
             auto* flow = static_cast<GlobalMoFlow*>(ClassDescriptor(PluginClass::GlobalMoFlow)->Create());
             GetSharedFlows().Insert(*flow);
             flow->AddParticipants({&rig});
             flow->TakeFigureFrom(MakeRig({.toes = 1}));
             return PutInFlow(rig, clip());
         }},
        {"in its mix", mixing},
        {"in its mixdown",
         [&]() -> KavMaster& {
             KavMaster& rig = mixing();
             Mixer& mixer = *rig.sources.mixer;
             // EXPECT and not ASSERT, which would return nothing from a lambda that has to return
             // a rig. The mixdown is made while the clips are there; once they are cleared it
             // can't be computed anew and has to be rescaled itself.
             EXPECT_TRUE(mixer.Mixdown(1, 0, 6, 0, 2.9f));
             mixer.SetMixdownMode();
             mixer.ClearMixer();  // nothing else has this motion
             return rig;
         }},
        {"with a foot that hangs above its footstep",
         [&]() -> KavMaster& {
             KavMaster& rig = MakeDistantRig(Walking);
             const AnimateScope animate(true);
             INode* spine = rig.GetNode(part::Spine, 1);
             const Matrix3 upright = spine->WorldMatrix(2 * TicksPerSecond);
             // A bend of 0.4 radians, about 23 degrees. A matrix made from a rotation has no
             // translation, so the link's old place is put back to keep it from jumping to the
             // origin.
             Matrix3 bent(Quat(upright) * QFromAngAxis(0.4f, Point3(0, 1, 0)));
             bent.SetTranslation(upright.Translation());
             spine->SetWorldMatrix(2 * TicksPerSecond, bent);
             return rig;
         }},
        {"with a hand that is held to an object",
         [&]() -> KavMaster& {
             KavMaster& rig = MakeDistantRig();
             INode* hand = rig.GetNode(part::LeftArm, 3);
             // SetOsObject isn't told which limb it is for, so the hand is selected first.
             core->Select(hand);
             rig.SetOsObject(AddBox("Anchor", {0, 0, 0}));  // which is there in all units
             rig.SetPlantedKey(0, hand);
             return rig;
         }},
        {"with a layer in hand",
         [&]() -> KavMaster& {
             KavMaster& rig = MakeDistantRig();
             rig.CreateLayer(1, "above");
             return rig;
         }},
        {"in free form",
         [&]() -> KavMaster& {
             KavMaster& rig = MakeDistantRig(Walking);
             rig.ConvertToFreeForm(false);
             return rig;
         }},
    };
    modeSwitches.ScaleStrideMode = 0;  // is for figures that grow
    // Nothing clears the scene between the rounds, so the earlier rigs stay; each is rescaled
    // alone.
    for (const auto& [name, make] : rigs) {
        SCOPED_TRACE(name);
        KavMaster& rig = make();
        const SeenMotion before(rig);
        rig.RescaleWorldUnits(METRES);
        ExpectSame(before, rig, METRES);
    }
    // The switch is global and would otherwise stay off for whatever runs next.
    modeSwitches.ScaleStrideMode = 1;
}

// Rigs grow one after the other. In between a hand would reach for a place that is a hundred times as far
// away.
TEST_F(SceneUnits, LeaveHandsInHands) {
    for (const bool followerIsFirst : {false, true}) {
        SCOPED_TRACE(followerIsFirst ? "the follower grows first" : "the other one grows first");
        std::vector<KavMaster*> rigs = {&MakeRig(), &MakeRig({}, {70, 0, 0}, 180)};
        for (KavMaster* rig : rigs) {
            rig->records.record->freeForm = rig->records.record->footsteps.allFreeForm = 1;
            for (const int t : {0, TicksPerSecond / 2, TicksPerSecond}) KeyAllParts(*rig->records.record, t);
        }
        KavMaster& follower = *rigs[followerIsFirst ? 0 : 1];
        INode* hand = follower.GetNode(part::RightArm, 3);
        core->Select(hand);
        follower.SetOsObject(rigs[followerIsFirst ? 1 : 0]->GetNode(part::LeftArm, 3));
        {
            const AnimateScope animate(true);
            for (const int t : {0, TicksPerSecond}) follower.SetPlantedKey(t, hand);
        }
        const SeenMotion before(follower);
        float scale = 1;
        // The factors are 0.01 and 100, so scale goes to 0.01 and back to about 1. Both
        // comparisons are with the motion from before the first change, and each waits until both
        // rigs are rescaled.
        for (const float factor : {METRES, 1 / METRES}) {
            for (KavMaster* rig : rigs) rig->RescaleWorldUnits(factor);
            scale *= factor;
            ExpectSame(before, follower, scale);
        }
        // The pointers in rigs are of no use after this; the next round makes its own pair in an
        // empty scene.
        core->ResetScene();
    }
}

using CarriedFigure = RigTest;

TEST_F(CarriedFigure, StandsWhereItStoodWhenItGrows) {
    KavMaster& rig = MakeRig({}, {40, -30, 25});
    INode* cart = AddBox("Cart", {0, 0, 0});
    cart->Attach(rig.GetNode(part::Horizontal, 0), true);
    cart->Move(0, Matrix3(), Point3(7, 0, 11));
    // Taken after the cart has carried the figure along. Both new sizes are measured against it,
    // so an error of the first would still count at the second.
    const float ground = GetLowestToeHeight(rig);
    for (const float scale : {2.0f, 0.3f}) {
        RescaleFigure(rig, scale, true);
        EXPECT_NEAR(GetLowestToeHeight(rig), ground, 0.01f);
    }
}

}  // namespace
}  // namespace kavel
