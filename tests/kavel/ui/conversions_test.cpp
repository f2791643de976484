// A walk stays the same walk, whether footsteps or keys make it.
#include "kavel/engine/skeleton_record.h"
#include "kavel/ui/mode_switches.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

class Conversions : public RigTest {
  protected:
    std::vector<Point3> Feet(KavMaster& rig) {
        std::vector<Point3> places;
        for (int frame = 0; frame <= 60; frame += 10) {
            for (int part : {part::LeftLeg, part::RightLeg, part::Pelvis})
                places.push_back(
                    rig.GetNode(part, part == part::Pelvis ? 0 : 2)->WorldMatrix(frame * 160).Translation());
        }
        return places;
    }
};

TEST_F(Conversions, KeepTheWalk) {
    KavMaster& rig = MakeWalkingRig();
    const std::vector<Point3> before = Feet(rig);
    const int footsteps = rig.records.record->footsteps.count;
    const auto expectNear = [&](float tolerance) {
        const std::vector<Point3> now = Feet(rig);
        for (size_t i = 0; i < now.size(); ++i) EXPECT_LT(Length(now[i] - before[i]), tolerance) << i;
    };
    rig.ConvertToFreeForm(false);
    EXPECT_TRUE(rig.records.record->freeForm);
    EXPECT_EQ(rig.records.record->footsteps.count, 0);
    expectNear(6);
    EXPECT_EQ(rig.ConvertToFootSteps(), 1);
    EXPECT_FALSE(rig.records.record->freeForm);
    EXPECT_EQ(rig.records.record->footsteps.count, footsteps);
    expectNear(12);
}

}  // namespace
