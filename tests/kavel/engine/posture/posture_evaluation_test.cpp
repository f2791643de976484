/*
 * Keys postures, evaluates them at some time and compares the nodes with those the keys were made
 * of. A figure with two random poses serves most tests; others use limbs held in place or a layer
 * on top of that figure. Evaluation works on the record itself and leaves its result there, so the
 * order of evaluating, changing and reading matters throughout. Held ends, the head target,
 * balance, footsteps, layers and allocations each have their own checks.
 */
#include "kavel/engine/posture/posture_evaluation.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"
#include "tests/fixtures/allocations.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

constexpr int kFrame = 160;
// Times count 160 to a frame, so the second key at frame 10 is at 1600.
constexpr int kSecondKey = 10 * kFrame;

// Two random poses, the second a step away from the first.
struct Dancer {
    explicit Dancer(unsigned seed) {
        std::mt19937 random(seed);
        figure->freeForm = figure->footsteps.allFreeForm = 1;
        figure->horizontalCurrent.balanceFactor = 0;
        for (int i = 0; i < 2; ++i) {
            PoseAtRandom(*figure, random);
            figure->comMatrix.origin.x += 50;
            RunForwardKinematics(*figure, false);
            // The pose is taken from the figure before it is keyed, so the tests compare the keys
            // with their source and not with something already evaluated.
            poses[i] = Snapshot(*figure);
            KeyPosture(*figure, i * kSecondKey);
        }
    }

    std::unique_ptr<SkeletonRecord> figure = StandingFigure();
    std::vector<Matrix3> poses[2];
};

TEST(PostureEvaluation, KeysGiveBackThePoseThatTheyWereMadeOf) {
    Dancer dancer(1);
    // The later key is asked for first: a result must not depend on the time evaluated before.
    // Past the last key its pose holds, and before the first key the pose of that one.
    ExpectSame(SnapshotAt(*dancer.figure, kSecondKey), dancer.poses[1]);
    ExpectSame(SnapshotAt(*dancer.figure, 0), dancer.poses[0]);
    ExpectSame(SnapshotAt(*dancer.figure, kSecondKey + 1), dancer.poses[1]);
    dancer.figure->horizontalKeys.records.Edit(1).balanceFactor = 1;  // it comes after the first key
    ExpectSame(SnapshotAt(*dancer.figure, -kSecondKey), dancer.poses[0]);
}

TEST(PostureEvaluation, RigsDoNotDisturbEachOther) {
    Dancer alone(2), first(2), other(3);
    for (int time = 0; time <= kSecondKey; time += kFrame) {
        // The other figure is evaluated between the two steps of the first one, at different
        // times, so any working values shared between rigs would show. The figures alone and first
        // have the same seed and must agree at every frame.
        SnapshotAt(*other.figure, kSecondKey - time);
        EvaluatePosture(*first.figure, time);
        SnapshotAt(*other.figure, time);
        RunForwardKinematics(*first.figure, true);
        ExpectSame(Snapshot(*first.figure), SnapshotAt(*alone.figure, time));
    }
}

// Where hands and feet are.
std::vector<Matrix3> Ends(const SkeletonRecord& figure) {
    std::vector<Matrix3> ends;
    // The ends come in the order of kLimbs, with the last link of each limb standing for its hand
    // or foot. emplace_back returns the new matrix, which is filled in place.
    for (const int part : kLimbs)
        GetLinkTransform(figure, part, GetLinkCount(figure, part) - 1, ends.emplace_back());
    return ends;
}

class HeldLimbs : public testing::Test {
  protected:
    HeldLimbs() {
        std::mt19937 random(5);
        figure->freeForm = 1;
        figure->horizontalCurrent.balanceFactor = 0;
        PoseAtRandom(*figure, random);
        // The ends are held before the posture is keyed, so that the key at time 0 already has the
        // hold in it.
        for (const int part : kLimbs) HoldEnd(*figure, part);
        ends = Ends(*figure);
        KeyPosture(*figure, 0);
    }

    std::unique_ptr<SkeletonRecord> figure = StandingFigure();
    std::vector<Matrix3> ends;
};

TEST_F(HeldLimbs, StayWhereTheyAreWhileTheBodyMoves) {
    Matrix& com = figure->comMatrix;
    // The shifts and the turn are small, so that the limbs can still reach their held ends.
    com.origin.x += 12;
    com.origin.y -= 7;
    com.origin.z += 9;
    const EulerAngles turn = {0.05f, -0.08f, 0.05f};
    figure->turnCurrent.rotation = QuatRotateByEuler(figure->turnCurrent.rotation, turn);
    KeyPosture(*figure, kSecondKey);
    // The third time, 7 * 160 + 40 = 1160, lies between two frames, so the ends must hold there
    // too.
    for (const int time : {0, 3 * kFrame, 7 * kFrame + 40, kSecondKey}) {
        SnapshotAt(*figure, time);
        SCOPED_TRACE(time);
        ExpectSame(Ends(*figure), ends);
    }
    EvaluatePosture(*figure, 0);
    // This moves the evaluated posture without a key, and the ends must stay in place all the
    // same.
    OffsetComPosition(*figure, 5, -10, 5, 0);
    RunForwardKinematics(*figure, true);
    ExpectSame(Ends(*figure), ends);
}

TEST_F(HeldLimbs, FollowTheirIKObject) {
    Matrix object = AffineRotationY(0.1f);
    object.origin.x = 4;
    object.origin.y = -6;
    for (LimbRecord* limb : {&figure->legs[0], &figure->legs[1], &figure->arms[0], &figure->arms[1]})
        limb->limbMatrix = {object, true};
    Matrix3 moved;
    Matrix4ToMatrix3SwapYZ(object, moved);
    // The object gets its matrix only after the keys are set, so the keyed ends count as places
    // within it. Each end is moved by the whole matrix, converted to the axes of the nodes.
    for (Matrix3& end : ends) end = end * moved;
    SnapshotAt(*figure, 0);
    ExpectSame(Ends(*figure), ends);
}

TEST(PostureEvaluation, TheHeadFacesItsTarget) {
    Dancer dancer(6);
    SkeletonRecord& figure = *dancer.figure;
    // Full blend in every key, so that the target alone decides where the head points.
    for (HeadKeyRecord& key : figure.headKeys.records.EditAll()) key.headBlend = 1;
    const auto head = [&figure](float x, float y, float z) {
        const Vec target = {x, y, z};
        figure.headTargetPoint = target;
        SnapshotAt(figure, 0);
        Matrix3 node;
        GetLinkTransform(figure, part::Head, 0, node);
        return node;
    };
    const Matrix3 keyed = head(0, 0, 0);
    const Matrix3 aimed = head(300, 40, 500);
    // The direction starts at the head's own node, as the target is a point and not a heading. The
    // head's second axis is the one that faces the target.
    const Point3 direction = Normalize(Point3(300, 40, 500) - aimed.Translation());
    EXPECT_LT(Length(aimed.Row(1) - direction), 1e-3);
    EXPECT_GT(aimed.Row(0).z, 0) << "upright";
    // The target differs from the head's place only in height, so it gives no horizontal
    // direction, and the keyed pose stays.
    const Point3 neck = keyed.Translation();
    EXPECT_TRUE(head(neck.x, neck.y, neck.z + 100).Equals(keyed, 0.01f)) << "no heading straight above";
}

TEST(PostureEvaluation, TheBodyLeansAgainstItsSpineUnderItsNode) {
    const auto figure = StandingFigure();
    figure->freeForm = 1;
    for (Rotation& link : figure->spine.current.rotations) {  // bent forward
        const EulerAngles turn = {0, 0, -0.2f};
        link = QuatRotateByEuler(link, turn);
    }
    KeyPosture(*figure, 0);
    SnapshotAt(*figure, 0);
    // The body shifts back along x against the bend and not sideways, while the node, read from
    // comHostMatrix, stays at 0. Unlike in the other figures here, the balance factor is not set
    // to 0.
    EXPECT_LT(figure->comMatrix.origin.x, -5);
    EXPECT_NEAR(figure->comMatrix.origin.z, 0, 1e-3);
    EXPECT_NEAR(figure->comHostMatrix.origin.x, 0, 1e-3);
}

// A footstep of each side, from frame 2 to frame 8.
TEST(PostureEvaluation, FootstepMotionLastsAsLongAsItsFootsteps) {
    Dancer dancer(8);
    SkeletonRecord& figure = *dancer.figure;
    FootprintTrack& footsteps = figure.footsteps;
    // Undoes what Dancer sets, so that the footsteps decide when there is motion.
    figure.freeForm = footsteps.allFreeForm = 0;
    const auto placeAt = [&figure](int time) {
        EvaluatePosture(figure, time);
        return figure.comMatrix.origin.x;
    };
    EXPECT_EQ(placeAt(kSecondKey), placeAt(0)) << "no footsteps, no motion";

    footsteps.SetCount(2);
    // Each entry has a start, a duration and its index. The first step lasts from frame 2 to 2 + 4
    // = 6, the second from 4 to 4 + 4 = 8. The side index is rebuilt once both lists are filled.
    footsteps.sideLists[0] = {{2 * kFrame, 4 * kFrame, 0}};
    footsteps.sideLists[1] = {{4 * kFrame, 4 * kFrame, 1}};
    ASSERT_TRUE(footsteps.RebuildSideIndex());
    footsteps.activeSteps.SetAll();
    figure.motionEndFrame = 8 * kFrame;
    // Before the first footstep and after the last one the place is held. Frame 7 must differ from
    // 8, or a figure that never moves would pass.
    EXPECT_EQ(placeAt(0), placeAt(2 * kFrame));
    EXPECT_EQ(placeAt(9 * kFrame), placeAt(8 * kFrame));
    EXPECT_NE(placeAt(7 * kFrame), placeAt(8 * kFrame));

    // New footsteps without motion: the posture stays until it is generated.
    footsteps.activeSteps.Clear(1);
    figure.verticalKeys.Clear();
    // The place at frame 8 is only a reference: asking for frame 4 afterwards must leave the body
    // where it is.
    const float place = placeAt(8 * kFrame);
    EXPECT_EQ(placeAt(4 * kFrame), place);
}

// A layer on top of a dancer. It is asked for through either record.
class Layers : public testing::Test {
  protected:
    Layers() {
        layer->freeForm = layer->footsteps.allFreeForm = 1;
        layer->horizontalCurrent.balanceFactor = 0;
        // The two records point at each other, so that evaluating one can find the other.
        layer->layerBelow = base.figure.get();
        base.figure->layerAbove = layer.get();
    }

    Dancer base{9};
    std::unique_ptr<SkeletonRecord> layer = StandingFigure();
};

TEST_F(Layers, ShowTheLayerBelowWhereTheyHaveNoKeys) {
    for (const int key : {1, 0}) {
        // At the second key the layer is asked, at the first the base. Either call has to bring
        // both records to the pose.
        EvaluatePosture(key ? *layer : *base.figure, key * kSecondKey);
        ExpectSame(Snapshot(*layer), base.poses[key]);
        ExpectSame(Snapshot(*base.figure), base.poses[key]);
    }
}

// Also of digits that the figure doesn't have.
TEST_F(Layers, HaveTheSameValuesEachTime) {
    for (SkeletonRecord* record : {base.figure.get(), layer.get()})
        record->arms[0].hand.digitCount = record->legs[0].hand.digitCount = 3;
    const auto evaluate = [this] {
        EvaluatePosture(*layer, kSecondKey);
        std::vector<float> values;
        for (const LimbRecord* limb : {&layer->arms[0], &layer->arms[1], &layer->legs[0], &layer->legs[1]}) {
            values.insert(values.end(), limb->current.joint, limb->current.joint + 4);
            // Goes through all digits that the pose has room for, not just the three in use, so
            // that leftovers in the unused ones are noticed.
            for (const DigitRecord& digit : limb->current.pose.digits) {
                for (const DigitRecord::Link& link : digit.links) {
                    values.insert(values.end(), link.rotation.Floats(), link.rotation.Floats() + 4);
                    values.push_back(link.angles[2]);
                }
            }
        }
        return values;
    };
    for (const bool hasKeys : {false, true}) {
        if (hasKeys) KeyPosture(*layer, 0);
        const std::vector<float> first = evaluate();
        // The floats are compared exactly, since the same evaluation must not drift or pick up old
        // values.
        EXPECT_EQ(evaluate(), first) << (hasKeys ? "with keys" : "without keys");
    }
}

TEST_F(Layers, AddTheirKeysToTheLayerBelow) {
    // The layer leads from the base's own pose to another one.
    Dancer other(10);
    for (const int key : {0, 1}) {
        SnapshotAt(*base.figure, key * kSecondKey);
        SnapshotAt(*other.figure, key * kSecondKey);
        // Both figures are evaluated first, as the difference is taken between their present
        // postures. Evaluating the base also evaluates its layer, so the difference has to be
        // written afterwards. At key 0 it is the base minus itself, which adds nothing; at key 1
        // it leads to the other figure.
        DiffSkeletonPostures(key ? *other.figure : *base.figure, *base.figure, *layer);
        KeyPosture(*layer, key * kSecondKey);
    }
    EvaluatePosture(*layer, kSecondKey);
    ExpectSame(Snapshot(*layer), other.poses[1]);
    EvaluatePosture(*layer, 0);
    ExpectSame(Snapshot(*layer), base.poses[0]);
}

TEST_F(Layers, ShowTheLayerBelowWhileTheyAreSwitchedOff) {
    Dancer other(10);
    SnapshotAt(*other.figure, 0);
    DiffSkeletonPostures(*other.figure, *base.figure, *layer);
    KeyPosture(*layer, 0);
    // Switched off only after it has a key with a real difference, so the base's pose can't come
    // from an empty layer. The evaluation must leave this and the layer number as they were set.
    layer->layerActive = 0;
    layer->layerNumber = 1;
    EvaluatePosture(*layer, kSecondKey);
    RunForwardKinematics(*layer, true);
    ExpectSame(Snapshot(*layer), base.poses[1]);
    EXPECT_EQ(layer->layerNumber, 1);
    EXPECT_EQ(layer->layerActive, 0);
}

TEST(PostureEvaluation, AllocatesNothingOnceWarm) {
    if (!CanCountAllocations()) GTEST_SKIP() << "needs the address sanitizer";
    Dancer dancer(4);
    SkeletonRecord& figure = *dancer.figure;
    // The first run may allocate its buffers; only the eleven frames after it are counted.
    EvaluatePosture(figure, 0);
    RunForwardKinematics(figure, true);
    const auto pose = [&figure] {
        for (int time = 0; time <= kSecondKey; time += kFrame) {
            EvaluatePosture(figure, time);
            RunForwardKinematics(figure, true);
        }
    };
    EXPECT_EQ(CountAllocations(pose), 0);
}

}  // namespace
}  // namespace kavel
