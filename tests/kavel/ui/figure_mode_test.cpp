// What a rig does after its figure was changed: the same as before, in its new size.
#include "kavel/engine/layers.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/figure/soles.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Records where seven nodes of a rig stand at thirteen frames, changes the figure between
// EnterFigureMode and ExitFigureMode, and compares a second recording with the first. See makes a
// recording, and ExpectScaled compares two of them, each relative to its own start. Two tests do
// without recordings: one compares images of the whole rig around undo and redo, the other the
// positions of the footsteps. What a test compares with has to be taken before figure mode is
// entered.
class ChangedFigure : public RigTest {
  protected:
    static constexpr int TICKS_PER_FRAME = 160;
    using Places = std::vector<Point3>;
    struct Motion {
        Point3 start;  // below the pelvis, on the height of the soles
        // One entry for each recorded frame, with the nodes in the order of the list in See.
        // ExpectScaled pairs two recordings by these indices alone.
        std::vector<Places> places;
    };

    Motion See(KavMaster& rig) {
        Motion motion;
        // Entry t belongs to frame t * 5, which the failure message in ExpectScaled counts on.
        for (int frame = 0; frame <= 60; frame += 5) {
            Places& places = motion.places.emplace_back();
            // The pelvis has to stay first, because places[0] becomes the start. Only the first
            // pair names its type; the braced ones after it take theirs from it.
            for (const auto& [part, link] : {std::pair(part::Pelvis, 0),
                                             {part::Head, 0},
                                             {part::LeftLeg, 1},
                                             {part::LeftLeg, 2},
                                             {part::RightLeg, 2},
                                             {part::LeftArm, 3},
                                             {part::RightArm, 3}})
                places.push_back(rig.GetNode(part, link)->WorldMatrix(frame * TICKS_PER_FRAME).Translation());
            // Frame 0 alone sets the start: x and y come from the pelvis, z from the soles, so
            // sizes are compared from a point on the ground.
            if (frame == 0) motion.start = {places[0].x, places[0].y, LowestSoleHeight(*rig.records.record)};
        }
        return motion;
    }
    // Everything is as far from where the rig stood first as before, by the scale.
    void ExpectScaled(const Motion& now, const Motion& before, float scale, float tolerance) {
        // The height of the soles is not scaled: a rig that grows still stands on the same ground.
        EXPECT_NEAR(now.start.z, before.start.z, tolerance);
        // The limit of 8 is looked at between frames, so a frame that was begun is finished. With
        // 7 nodes a frame, 7 earlier reports can grow to 14 at most.
        int told = 0;
        for (size_t t = 0; t < now.places.size() && told < 8; ++t) {
            for (size_t i = 0; i < now.places[t].size(); ++i) {
                // With a scale of 1.2, a node that was 10 above the old start has to be 12 above
                // the new one.
                const Point3 wanted = (before.places[t][i] - before.start) * scale;
                const Point3 way = now.places[t][i] - now.start - wanted;
                if (Length(way) <= tolerance) continue;
                ++told;
                ADD_FAILURE() << "node " << i << " at frame " << t * 5 << " is off by " << way.x << " "
                              << way.y << " " << way.z;
            }
        }
    }
};

TEST_F(ChangedFigure, MovesAsBeforeInItsNewSize) {
    constexpr float SCALE = 1.2f;
    for (const bool walks : {false, true}) {
        SCOPED_TRACE(walks ? "on footsteps" : "in free form");
        KavMaster& rig = walks ? MakeWalkingRig() : MakeMovingRig();
        const Motion before = See(rig);
        const float height = rig.GetHeight();
        rig.EnterFigureMode();
        rig.SetHeight(height * SCALE, 1);
        EXPECT_NEAR(rig.GetHeight(), height * SCALE, 0.01f);
        rig.ExitFigureMode(true);
        // The tolerance is a share of the old height, 0.3 percent, so it fits a rig of whatever
        // size the fixture makes.
        ExpectScaled(See(rig), before, SCALE, 0.003f * height);
    }
}

TEST_F(ChangedFigure, MovesAsBeforeWithAnotherLegLinkAndWithoutItAgain) {
    for (const bool walks : {false, true}) {
        SCOPED_TRACE(walks ? "on footsteps" : "in free form");
        KavMaster& rig = walks ? MakeWalkingRig() : MakeMovingRig();
        const Motion before = See(rig);
        // With 4 links the places may differ, so only the height of the soles is compared inside
        // the loop. The comparison of all places waits until the leg has 3 links again.
        for (const int links : {4, 3}) {
            rig.EnterFigureMode();
            rig.SetNumLinks(part::RightLeg, links);
            rig.ExitFigureMode(true);
            EXPECT_NEAR(See(rig).start.z, before.start.z, 0.1f) << links;
        }
        ExpectScaled(See(rig), before, 1, 0.01f * rig.GetHeight());
    }
}

TEST_F(ChangedFigure, IsUndoneWithItsMotion) {
    KavMaster& rig = MakeWalkingRig();
    const RigImage before(rig);
    rig.EnterFigureMode();
    // The new height gets a hold of its own, which makes it a step that can be undone between
    // entering and leaving the mode.
    theHold.Begin();
    rig.SetHeight(rig.GetHeight() * 0.8f, 1);
    theHold.Accept("Height");
    rig.ExitFigureMode(true);
    const RigImage after(rig);
    // Without this difference, the two comparisons below would pass even if undo and redo did
    // nothing.
    EXPECT_FALSE(IsSame(before, after));
    // Three steps are taken back in reverse: leaving the mode, the height, entering the mode.
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(theHold.Undo());
    ExpectSame(before, RigImage(rig));
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(theHold.Redo());
    ExpectSame(after, RigImage(rig));
}

TEST_F(ChangedFigure, IsThatOfAllLayers) {
    KavMaster& rig = MakeMovingRig();
    SetLayerCount(*rig.records.record, 3);
    SkeletonRecord& base = *rig.records.record;
    const Motion before = See(rig);
    rig.EnterFigureMode();
    // The tail is not among the nodes that See records, so its new links do not disturb the
    // comparison at the end.
    rig.SetPartLinkCount(part::Tail, 4, true);
    rig.SetHeight(rig.GetHeight() * 1.5f, 1);
    rig.ExitFigureMode(true);
    // The walk starts above the base, whose values the other layers are compared with. Leg lengths
    // have to match exactly, not within a tolerance.
    for (const SkeletonRecord* layer = base.layerAbove; layer; layer = layer->layerAbove) {
        EXPECT_EQ(GetLinkCount(*layer, part::Tail), 4);
        EXPECT_EQ(layer->legs[0].linkLength[0], base.legs[0].linkLength[0]);
        EXPECT_EQ(layer->footsteps.refLegLength, base.footsteps.refLegLength);
        EXPECT_TRUE(layer->tail.keys.records.empty()) << "only the base layer sways";
    }
    EXPECT_FALSE(base.tail.keys.records.empty());
    ExpectScaled(See(rig), before, 1.5f, 2);
}

// The ankle goes along the foot, the foot stays.
TEST_F(ChangedFigure, KeepsItsFootstepsWhenOnlyTheAnkleMoves) {
    KavMaster& rig = MakeWalkingRig();
    // This has to be a copy, since the vector in the record may change with the figure. The one
    // below is a reference to the record's own.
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
