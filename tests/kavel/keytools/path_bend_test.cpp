// Bends of the path of the centre of mass.
#include <cmath>
#include <vector>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/path_bend.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Bends turn the path of the body at selected keys by an angle on the ground. The tests compare
// places and directions from before and after, with positive angles going from the x axis towards
// the y axis.
class PathBends : public RigTest {
  protected:
    static constexpr int STEP = TicksPerSecond / 5;
    static constexpr float DEGREE = 3.14159265f / 180;

    // The RigEdit comes first and lives until the function returns, so the bend and its finish
    // form one undo step. The finish belongs to each bend and comes after the keys are turned.
    static void Bend(KavMaster& rig, float degrees) {
        const RigEdit step(rig, text::BendPath);
        BendHorizontalKeys(rig, degrees * DEGREE);
        FinishPathBend(rig);
    }
    // Degrees from one direction on the ground to another.
    static float Turn(const Point3& a, const Point3& b) {
        // The cross product and the dot product give the signed angle, so neither length matters,
        // and heights are ignored. From (1, 0) to (0, 1) this is atan2(1, 0), or 90 degrees.
        return std::atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y) / DEGREE;
    }
};

TEST_F(PathBends, AreSharedByNeighboursAmongTheSelectedKeys) {
    KavMaster& rig = MakeRig();
    SkeletonRecord& record = *rig.records.record;
    record.freeForm = record.footsteps.allFreeForm = 1;
    INode* centre = rig.GetNode(part::Horizontal, 0);
    const Point3 start = PlaceOf(centre);
    // Makes a straight path along x with eight keys, ten units apart. Seven equal ways lie between
    // them, so each change of direction or length can be read off directly.
    for (int i = 0; i < 8; ++i) {
        core->SetTime(i * STEP);
        rig.SetKavelPosition(start + Point3(10.0f * float(i), 0, 0), i * STEP, centre, 1);
        rig.SetKey(i * STEP, centre, 1, 0, 1);
    }
    ASSERT_EQ(record.horizontalKeys.records.size(), 8u);
    const Point3 facing = centre->WorldMatrix(0).Row(0);
    for (int selected : {1, 4, 5}) record.horizontalKeys.track->keys.Edit(selected).selected = true;
    ExpectStepUndoable(rig, [&] { Bend(rig, 30); });
    // The direction of the way from key i to the next one. Key 1 stands alone and takes the full
    // 30 degrees, so ways 1 to 3 have 30. Keys 4 and 5 are neighbours and take 15 each: way 4 has
    // 45, ways 5 and 6 have 60.
    const float turns[] = {0, 30, 30, 30, 45, 60, 60};
    for (int i = 0; i < 7; ++i) {
        const Matrix3 from = centre->WorldMatrix(i * STEP), to = centre->WorldMatrix((i + 1) * STEP);
        const Point3 way = to.Translation() - from.Translation();
        // A bend turns the rest of the path as a rigid piece, so the ways keep their length of
        // ten.
        EXPECT_NEAR(Length(way), 10, 1e-2f) << i;
        EXPECT_NEAR(Turn({1, 0, 0}, way), turns[i], 0.1f) << i;
        // The body has to turn with its path, or it would walk sideways after the bend.
        EXPECT_NEAR(Turn(facing, to.Row(0)), turns[i], 0.1f) << i;
    }
}

TEST_F(PathBends, KeepTheCurvesBehindThem) {
    constexpr int THIRD = TicksPerSecond / 3;
    KavMaster& rig = MakeMovingRig();
    INode* centre = rig.GetNode(part::Horizontal, 0);
    const Point3 path[] = {{0, 0, 95}, {40, 0, 95}, {60, 40, 95}, {10, 90, 95}};
    for (int i = 0; i < 4; ++i) rig.SetKavelPosition(path[i], i * THIRD, centre, 1);
    rig.SetEulerActive(part::Turn, 0);  // with handles that stay as they are drawn
    // The straight distance from the third key to the middle of the last curve. Turning the path
    // as a whole leaves it unchanged, but handles that were not turned along would pull the middle
    // of the curve elsewhere.
    const auto lastWay = [&] {
        return Length(centre->WorldMatrix(5 * THIRD / 2).Translation() -
                      centre->WorldMatrix(2 * THIRD).Translation());
    };
    const float before = lastWay();
    rig.records.record->horizontalKeys.track->keys.Edit(1).selected = true;
    Bend(rig, 60);
    EXPECT_NEAR(lastWay(), before, 0.05f);
}

// The foot that stands at the bend stays until it is lifted; the next ones stand where they stood to the
// body.
TEST_F(PathBends, TakeHeldFeetAlong) {
    KavMaster& rig = MakeWalkingRig(9);
    rig.ConvertToFreeForm(0);
    SkeletonRecord& record = *rig.records.record;
    // One second after the bend, late enough for both feet to have been set down anew.
    const int bend = record.horizontalKeys.track->keys[3].time, lastStep = bend + TicksPerSecond;
    INode* centre = rig.GetNode(part::Horizontal, 0);
    const auto feet = [&](int t, bool toBody) {
        std::vector<Point3> places;
        for (int leg : {part::LeftLeg, part::RightLeg}) {
            const Matrix3 foot = rig.GetNode(leg, 2)->WorldMatrix(t);
            // Multiplying by the inverse of the body's matrix gives the foot's place as seen from
            // the body. That stays the same when both are turned together, while the world place
            // changes.
            places.push_back((toBody ? foot * Inverse(centre->WorldMatrix(t)) : foot).Translation());
        }
        return places;
    };
    // Both are measured before the bend: the feet at the bend in the world, where they must not
    // slip, and the later ones relative to the body.
    const auto standing = feet(bend, false), later = feet(lastStep, true);
    record.horizontalKeys.track->keys.Edit(3).selected = true;
    ExpectStepUndoable(rig, [&] { Bend(rig, 40); });
    for (int leg : {0, 1}) {
        EXPECT_NEAR(Length(feet(bend, false)[leg] - standing[leg]), 0, 0.05f) << leg;
        EXPECT_NEAR(Length(feet(lastStep, true)[leg] - later[leg]), 0, 0.05f) << leg;
    }
}

TEST_F(PathBends, LeadAWalkAside) {
    KavMaster& rig = MakeWalkingRig(6);
    SkeletonRecord& record = *rig.records.record;
    const int last = record.footsteps.count - 1, time = record.footsteps.EntryOf(last).start;
    // The body in the space of the last footstep, at the moment when that step begins. If keys and
    // footsteps are turned together this hardly changes, whatever the angle.
    const auto bodyFromStep = [&] {
        const Matrix3 body = rig.GetNode(part::Horizontal, 0)->WorldMatrix(time);
        return (body * Inverse(record.footsteps.matrices[last])).Translation();
    };
    const Point3 before = bodyFromStep(), heading = record.footsteps.matrices[last].Row(0);
    record.horizontalKeys.track->keys.Edit(2).selected = true;
    ExpectStepUndoable(rig, [&] { Bend(rig, 20); });
    // The footstep itself must have turned by the whole 20 degrees. Without this check a bend that
    // did nothing would also keep the body at its place.
    EXPECT_NEAR(Turn(heading, record.footsteps.matrices[last].Row(0)), 20, 0.1f);
    EXPECT_NEAR(Length(bodyFromStep() - before), 0, 0.2f);
}

}  // namespace
}  // namespace kavel
