// What a rig holds, follows and rides on goes with its motion into another scene.
#include <filesystem>
#include <random>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/motion_load_options.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/animate.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

// MakeActor's moves are made at 0, 800 and 1600; 400 also looks between them.
constexpr int kTimes[] = {0, 400, 800, 1600};

// Sets up a rig that is tied to other nodes in several ways, and compares those ties before saving
// and after loading. MakeActor builds the scene, Look measures it and ExpectAlike compares two
// such looks. Save and load meet in file, which Load always reads, so a test has to save there
// first.
class HostObjects : public RigTest {
  protected:
    // These options are shared by the whole program, so they are cleared before and after each
    // test.
    HostObjects() { motionLoadOptions = {}; }
    ~HostObjects() override { motionLoadOptions = {}; }

    // It stands on a cart, swings a staff with its right hand, which the left hand holds too, and looks at a
    // lamp. All of these move.
    KavMaster& MakeActor() {
        KavMaster& rig = MakeRig();
        SkeletonRecord& record = *rig.records.record;
        record.freeForm = record.footsteps.allFreeForm = 1;
        KeyAllParts(record, 0);
        rig.evaluation.evalValid = 0;

        INode* cart = AddBox("Cart", {10, 5, 0});
        cart->Attach(rig.GetNode(part::Horizontal, 0), true);
        INode* hand = rig.GetNode(part::RightArm, 3);
        INode* staff = AddBox("Staff", {3, 4, 100});
        rig.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, staff);
        hand->Attach(staff, true);
        AddBox("Gem", {3, 4, 140}, staff);
        // Comes after the staff is in the right hand and set as the left arm's object, so that it
        // sees both ties. HoldEnd then follows for the left arm.
        rig.UpdateIKObjectMatrices(0);
        HoldEnd(record, part::LeftArm);
        INode* lamp = AddBox("Lamp", {200, 50, 150});
        rig.GetNode(part::Head, 0)->Controller()->ReplaceReference(1, lamp);
        // Keys time 0 again, as the keys made above knew nothing of the staff and the lamp. The
        // loop below reaches only head keys that exist by now.
        KeyAllParts(record, 0);
        for (HeadKeyRecord& key : record.headKeys.records) key.headBlend = 1;
        // The records were changed directly, so the pose worked out before must not be used again.
        rig.evaluation.evalValid = 0;

        const AnimateScope animate(true);
        // Cart, staff and lamp get a move by nothing at 0 to start from. The hand needs none, as
        // KeyAllParts has keyed it there.
        for (INode* node : {cart, staff, lamp}) node->Move(0, Matrix3(), {0, 0, 0});
        hand->Move(1600, Matrix3(), {4, 3, 9});
        cart->Move(1600, Matrix3(), {60, 20, 0});
        lamp->Move(1600, Matrix3(), {-100, -120, 20});
        // The staff also shifts within the hand that carries it, so its place there is not the
        // same at all times.
        staff->Move(800, Matrix3(), {0, 0, 6});
        return rig;
    }

    // Each relative to what it has to do with.
    static std::vector<Matrix3> Look(KavMaster& rig, Interface* core) {
        std::vector<Matrix3> places;
        const auto against = [&](INode* node, INode* other, int t) {
            EXPECT_TRUE(node && other);
            // EXPECT_TRUE does not leave the function, so this does. The list is then too short,
            // which ExpectAlike notices by its size.
            if (!node || !other) return;
            Matrix3 place = node->WorldMatrix(t), reference = other->WorldMatrix(t);
            // Without scale, only place and direction are compared.
            place.NoScale();
            reference.NoScale();
            places.push_back(place * Inverse(reference));
        };
        INode *staff = core->FindNode("Staff"), *hip = rig.GetNode(part::Pelvis, 0);
        // Six pairs for each of four times make 24 entries. Their order must stay that of WHAT in
        // ExpectAlike.
        for (int t : kTimes) {
            against(staff, rig.GetNode(part::RightArm, 3), t);
            against(core->FindNode("Gem"), staff, t);
            against(rig.GetNode(part::LeftArm, 3), staff, t);
            against(core->FindNode("Lamp"), hip, t);
            against(rig.GetNode(part::Head, 0), hip, t);
            against(hip, core->FindNode("Cart"), t);
        }
        return places;
    }

    static void ExpectAlike(const std::vector<Matrix3>& now, const std::vector<Matrix3>& before) {
        ASSERT_EQ(now.size(), before.size());
        constexpr const char* WHAT[] = {"staff in the right hand", "gem on the staff", "left hand at the staff",
                                        "lamp", "head", "rig on the cart"};
        // Entry 15 is WHAT[3], the lamp, at kTimes[2], which is 800.
        for (std::size_t i = 0; i < now.size(); ++i)
            EXPECT_TRUE(now[i].Equals(before[i], 0.05f)) << WHAT[i % 6] << " at " << kTimes[i / 6];
    }

    int Load(KavMaster& rig) {
        // The fifth and tenth flags are on here; the test that loads a segment onto its own rig
        // has them off.
        return rig.LoadStpFile(file.c_str(), true, true, false, false, true, false, false, false, false, true,
                               nullptr, nullptr);
    }

    std::string file = TemporaryFolder() + "/objects.kav";
};

TEST_F(HostObjects, ComeBackOnAnotherRigInOneStep) {
    KavMaster& actor = MakeActor();
    const std::vector<Matrix3> before = Look(actor, core);
    const RigImage image(actor);
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), true, true, nullptr, nullptr));
    // Saving must leave the actor as it was, both in what is seen and in its image.
    ExpectAlike(Look(actor, core), before);
    ExpectSame(image, RigImage(actor));

    core->ResetScene();
    // This rig is made with other values than the actor, so a match cannot come from an equal
    // start.
    KavMaster& rig = MakeRig({}, {300, -100, 0}, 1);
    ExpectStepUndoable(rig, [&] { EXPECT_TRUE(Load(rig)); });
    ExpectAlike(Look(rig, core), before);
    EXPECT_EQ(rig.GetHeadObject(), core->FindNode("Lamp"));

    // Once more, onto the objects that are there now.
    const std::size_t nodes = SceneTree::Nodes().size();
    EXPECT_TRUE(Load(rig));
    // The second load has to take up the nodes of the first; a second cart or staff would raise
    // the count.
    EXPECT_EQ(SceneTree::Nodes().size(), nodes);
    ExpectAlike(Look(rig, core), before);
}

}  // namespace
