// A rig that holds, follows and rides on objects, and saves them with its motion.
#pragma once

#include <cstddef>
#include <iterator>
#include <string>
#include <vector>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {

// Builds a scene in which a rig and several objects depend on each other, and provides the means
// to compare it before and after a file. MakeActor sets up the nodes and their keys, Look measures
// them against each other at these times, and ExpectAlike compares two such lists. Look needs the
// objects under their names, so its result has to be taken before a scene is reset. Tests save to
// the shared path and read it again with Load or with flags of their own.
inline constexpr int kTimes[] = {0, 400, 800, 1600};

// The order is that of the measurements in Look. With six at each time, entry 8 is the left hand
// (8 % 6 = 2) at tick 400 (8 / 6 = 1).
inline constexpr const char* kSeen[] = {
    "staff in the right hand", "gem on the staff", "left hand at the staff", "lamp", "head",
    "rig on the cart"};

inline constexpr std::size_t kSeenCount = std::size(kSeen), kLeftHand = 2, kCart = 5;

class HostObjects : public RigTest {
  protected:
    KavMaster& MakeStandingRig(const RigStructure& structure = {}, Point3 place = {0, 0, 0}) {
        KavMaster& rig = MakeRig(structure, place);
        SkeletonRecord& record = *rig.records.record;
        record.freeForm = record.footsteps.allFreeForm = 1;
        KeyAllParts(record, 0);
        // The keys were written straight into the record, so the poses computed earlier must be
        // dropped.
        rig.evaluation.evalValid = 0;
        return rig;
    }

    // It stands on a cart, swings a staff with its right hand, which the left hand holds too, and looks at a
    // lamp. All of these move.
    KavMaster& MakeActor() {
        KavMaster& rig = MakeStandingRig();
        SkeletonRecord& record = *rig.records.record;
        INode* cart = AddBox("Cart", {10, 5, 0});
        cart->Attach(rig.GetNode(part::Horizontal, 0), true);
        INode* hand = rig.GetNode(part::RightArm, 3);
        INode* staff = AddBox("Staff", {3, 4, 100});
        // Reference 1 of the arm's controller is the object the hand follows.
        rig.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, staff);
        hand->Attach(staff, true);
        AddBox("Gem", {3, 4, 140}, staff);
        // The hand's place relative to the staff has to be known before the arm is told to hold on
        // to it.
        UpdateIKObjectMatrices(rig, 0);
        HoldEnd(record, part::LeftArm);
        INode* lamp = AddBox("Lamp", {200, 50, 150});
        rig.GetNode(part::Head, 0)->Controller()->ReplaceReference(1, lamp);
        KeyAllParts(record, 0);
        // The keys must exist before their blend can be set. At 1 the head turns to the lamp.
        for (HeadKeyRecord& key : record.headKeys.records.EditAll()) key.headBlend = 1;
        rig.evaluation.evalValid = 0;

        const AnimateScope animate(true);
        // Moves by nothing, which gives these nodes a key at 0 from which the later moves start.
        for (INode* node : {cart, staff, lamp}) node->Move(0, Matrix3(), {0, 0, 0});
        hand->Move(1600, Matrix3(), {4, 3, 9});
        cart->Move(1600, Matrix3(), {60, 20, 0});
        lamp->Move(1600, Matrix3(), {-100, -120, 20});
        staff->Move(800, Matrix3(), {0, 0, 6});
        return rig;
    }

    // Each relative to what it has to do with.
    static std::vector<Matrix3> Look(KavMaster& rig, Interface* core) {
        std::vector<Matrix3> places;
        const auto against = [&](INode* node, INode* other, int t) {
            EXPECT_TRUE(node && other);
            // A missing node fails the test and adds no entry, which also makes the list too short
            // for ExpectAlike.
            if (!node || !other) return;
            Matrix3 place = node->WorldMatrix(t), reference = other->WorldMatrix(t);
            // Scale is taken out, so that only place and direction are compared, even for objects
            // that grew.
            place.NoScale();
            reference.NoScale();
            places.push_back(place * Inverse(reference));
        };
        INode *staff = core->FindNode("Staff"), *hip = rig.GetNode(part::Pelvis, 0);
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
        // Lists of different length end here, before the loop would read past the shorter one.
        ASSERT_EQ(now.size(), before.size());
        for (std::size_t i = 0; i < now.size(); ++i)
            EXPECT_TRUE(now[i].Equals(before[i], 0.05f))
                << kSeen[i % kSeenCount] << " at " << kTimes[i / kSeenCount];
    }

    int Load(KavMaster& rig) {
        return rig.LoadStpFile(file.c_str(), true, true, false, false, true, false, false, false, false, true,
                               nullptr, nullptr);
    }

    std::string file = testing::TempDir() + "objects.kav";
};

}  // namespace kavel
