// What a rig does after its figure was changed: the same as before, in its new size.
#include "kavel/engine/layers.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/ui/mode_switches.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

class ChangedFigure : public RigTest {
  protected:
    using Places = std::vector<Point3>;

    Places PlacesAt(KavMaster& rig, int t) {
        Places places;
        for (const auto& [part, link] : {std::pair(part::Pelvis, 0), {part::Head, 0}, {part::LeftLeg, 1},
                                         {part::LeftLeg, 2}, {part::RightLeg, 2}, {part::LeftArm, 3},
                                         {part::RightArm, 3}})
            places.push_back(rig.GetNode(part, link)->WorldMatrix(t).Translation());
        return places;
    }
    std::vector<Places> Motion(KavMaster& rig) {
        std::vector<Places> motion;
        for (int frame = 0; frame <= 60; frame += 5) motion.push_back(PlacesAt(rig, frame * TicksPerFrame));
        return motion;
    }
    static constexpr int TicksPerFrame = 160;

    // Everything is as far from where the rig stands first as before, by the scale.
    void ExpectScaled(const std::vector<Places>& now, const std::vector<Places>& before, float scale,
                      float tolerance) {
        const auto standing = [](const std::vector<Places>& motion) {
            return Point3(motion[0][0].x, motion[0][0].y, 0);
        };
        for (size_t t = 0; t < now.size(); ++t) {
            for (size_t i = 0; i < now[t].size(); ++i) {
                const Point3 wanted = (before[t][i] - standing(before)) * scale;
                const Point3 found = now[t][i] - standing(now);
                EXPECT_LT(Length(found - wanted), tolerance) << "node " << i << " at frame " << t * 5;
            }
        }
    }
};

TEST_F(ChangedFigure, MovesAsBeforeInItsNewSize) {
    constexpr float SCALE = 1.2f;
    for (const bool walks : {false, true}) {
        SCOPED_TRACE(walks ? "on footsteps" : "in free form");
        KavMaster& rig = walks ? MakeWalkingRig() : MakeMovingRig();
        const std::vector<Places> before = Motion(rig);
        const float height = rig.GetHeight();
        rig.EnterFigureMode();
        rig.SetHeight(height * SCALE, 1);
        EXPECT_NEAR(rig.GetHeight(), height * SCALE, 0.01f);
        rig.ExitFigureMode(true);
        ExpectScaled(Motion(rig), before, SCALE, 0.01f * height);
    }
}

TEST_F(ChangedFigure, IsUndoneWithItsMotion) {
    KavMaster& rig = MakeWalkingRig();
    const RigImage before(rig);
    rig.EnterFigureMode();
    theHold.Begin();
    rig.SetHeight(rig.GetHeight() * 0.8f, 1);
    theHold.Accept("Height");
    rig.ExitFigureMode(true);
    const RigImage after(rig);
    EXPECT_FALSE(IsSame(before, after));
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(theHold.Undo());
    ExpectSame(before, RigImage(rig));
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(theHold.Redo());
    ExpectSame(after, RigImage(rig));
}

TEST_F(ChangedFigure, IsThatOfAllLayers) {
    KavMaster& rig = MakeMovingRig();
    SetLayerCount(*rig.records.record, 3);
    SkeletonRecord& base = *rig.records.record;
    const std::vector<Places> before = Motion(rig);
    rig.EnterFigureMode();
    rig.SetPartLinkCount(part::Tail, 4, true);
    rig.SetHeight(rig.GetHeight() * 1.5f, 1);
    rig.ExitFigureMode(true);
    for (const SkeletonRecord* layer = base.layerAbove; layer; layer = layer->layerAbove) {
        EXPECT_EQ(GetLinkCount(*layer, part::Tail), 4);
        EXPECT_EQ(layer->legs[0].linkLength[0], base.legs[0].linkLength[0]);
        EXPECT_EQ(layer->footsteps.refLegLength, base.footsteps.refLegLength);
        EXPECT_TRUE(layer->tail.keys.records.empty()) << "only the base layer sways";
    }
    EXPECT_FALSE(base.tail.keys.records.empty());
    ExpectScaled(Motion(rig), before, 1.5f, 2);
}

// The ankle goes along the foot, the foot stays.
TEST_F(ChangedFigure, KeepsItsFootstepsWhenOnlyTheAnkleMoves) {
    KavMaster& rig = MakeWalkingRig();
    const std::vector<Point> before = rig.records.record->footsteps.positions;
    rig.EnterFigureMode();
    rig.SetAnkleAttach(0.4f);
    rig.ExitFigureMode(true);
    const std::vector<Point>& now = rig.records.record->footsteps.positions;
    for (size_t i = 0; i < before.size(); ++i) {
        for (int axis = 0; axis < 3; ++axis) EXPECT_NEAR(now[i][axis], before[i][axis], 0.5f);
    }
}

}  // namespace
