// Hands and feet are held by keys while the rest of the body moves.
#include <vector>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "platform/host/controllers/control.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class HeldLimbs : public RigTest {
  protected:
    static std::vector<Matrix3> Pose(KavMaster& rig, int time) {
        std::vector<Matrix3> nodes;
        for (int part = -1; NextPartId(*rig.records.record, part);)
            for (int link = 0; link < GetLinkCount(*rig.records.record, part); ++link)
                if (INode* node = rig.GetNode(part, link)) nodes.push_back(node->WorldMatrix(time));
        return nodes;
    }
    static float Farthest(const std::vector<Matrix3>& a, const std::vector<Matrix3>& b) {
        float farthest = 0;
        for (size_t i = 0; i < a.size(); ++i)
            farthest = std::max(farthest, Length(a[i].Translation() - b[i].Translation()));
        return farthest;
    }
};

TEST_F(HeldLimbs, ChangeTheirKindWithoutAChangeOfPose) {
    KavMaster& rig = MakeMovingRig();
    for (int limb : kLimbs) {
        for (int time : {0, TicksPerSecond}) {
            const std::vector<Matrix3> before = Pose(rig, time);
            for (int kind : {SlidingKey, FreeKey, PlantedKey, SlidingKey, FreeKey}) {
                Pose(rig, time / 2);  // the one shown does not matter
                rig.SetIKKeyKindAtTime(time, kind, limb, -1);
                EXPECT_LT(Farthest(before, Pose(rig, time)), 0.01f) << limb << " at " << time << ", " << kind;
            }
        }
    }
}

TEST_F(HeldLimbs, StayInTheSceneOrOnAnObjectWhileTheBodyMoves) {
    KavMaster& rig = MakeRig();
    SkeletonRecord& record = *rig.records.record;
    record.freeForm = record.footsteps.allFreeForm = 1;
    for (int time : {0, TicksPerSecond}) KeyAllParts(record, time);
    rig.evaluation.evalValid = 0;
    INode* body = rig.GetNode(part::Horizontal, 0);
    rig.SetKavelPosition(PlaceOf(body) + Point3(6, 3, -5), TicksPerSecond, body, 1);

    INode* cart = AddBox("Cart", {0, 0, 0});
    const AnimateScope animate(true);
    Matrix3 moved = RotateZMatrix(0.1f);
    moved.SetTranslation(Point3(4, -2, 3));
    cart->SetWorldMatrix(0, Matrix3());
    cart->SetWorldMatrix(TicksPerSecond, moved);
    for (int limb : kLimbs) {
        SCOPED_TRACE(limb);
        INode* end = rig.GetNode(limb, GetLinkCount(*rig.records.record, limb) - 1);
        const auto expectHeld = [&](INode* carrier) {
            const auto place = [&](int t) { return end->WorldMatrix(t) * Inverse(carrier->WorldMatrix(t)); };
            const Matrix3 first = place(0);
            for (int t = 0; t <= TicksPerSecond; t += TicksPerSecond / 5)
                EXPECT_TRUE(place(t).Equals(first, 0.01f)) << "to " << carrier->Name() << " at " << t;
        };
        for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, end);
        expectHeld(core->Root());

        core->Select(rig.GetNode(limb, 0));
        const std::vector<Matrix3> before[] = {Pose(rig, 0), Pose(rig, TicksPerSecond)};
        rig.SetOsObject(cart);
        EXPECT_LT(Farthest(before[0], Pose(rig, 0)), 0.01f);
        EXPECT_LT(Farthest(before[1], Pose(rig, TicksPerSecond)), 0.01f);
        rig.SetPartKey(TicksPerSecond, true, false, false, limb, 0, true);
        rig.SetPlantedKey(0, end);
        expectHeld(cart);
    }
}

}  // namespace
}  // namespace kavel
