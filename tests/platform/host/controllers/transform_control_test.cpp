/*
 * Checks that a transform controller splits edits given in world terms among its position,
 * rotation and scale parts, so that the node ends up where the edit says. Edits travel as
 * PartTransformRecord through a relative SetValue, and World reads the outcome back under a given
 * parent. The parametrised tests run once with the parts the controller is created with and once
 * with position and Euler angles kept as separate floats, and both must pass the same checks.
 */
#include <gtest/gtest.h>

#include <memory>

#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/controllers/part_transform_record.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/cloning.h"

namespace {

constexpr float DEGREE = 0.0174532925f;

// A relative GetValue works in place: it finds the parent's matrix in its argument and leaves the
// node's world matrix there.
Matrix3 World(Control* control, const Matrix3& parent, int t = 0) {
    Matrix3 world = parent;
    Interval valid = Interval::AllTime();
    control->GetValue(t, &world, valid, METHOD_RELATIVE);
    return world;
}

// The record is taken by value because SetValue gets a non-const pointer to it, and a test may use
// the same record twice.
void Edit(Control* control, PartTransformRecord edit, int t = 0) {
    control->SetValue(t, &edit, 1, METHOD_RELATIVE);
}

// For SET, axis carries the world matrix that is wanted, and the control works out its own values
// from that and parent.
void Set(Control* control, const Matrix3& parent, const Matrix3& world, int t = 0) {
    PartTransformRecord edit;
    edit.command = PartTransformRecord::SET;
    edit.parent = parent;
    edit.axis = world;
    Edit(control, edit, t);
}

// Factors act from left to right, scale first and then the turns about x, y and z. The position is
// written last so that none of them acts on it.
Matrix3 Place(const Point3& factors, const Point3& turns, const Point3& at) {
    Matrix3 m = ScaleMatrix(factors) * RotateXMatrix(turns.x * DEGREE) * RotateYMatrix(turns.y * DEGREE) *
                RotateZMatrix(turns.z * DEGREE);
    m.SetTranslation(at);
    return m;
}

// Both ways of keeping a position and a rotation.
class Transforms : public testing::TestWithParam<bool> {
  protected:
    Transforms() : control(CreateTransformControl()) {
        if (!GetParam()) return;
        control->SetPositionPart(CreatePositionXYZ());
        control->SetRotationPart(CreateEulerXYZ());
    }
    std::unique_ptr<Control> control;
    // An even scale in the parent cannot shear a turned child. The uneven case comes in the
    // linking test.
    const Matrix3 parent = Place(Point3(2, 2, 2), Point3(20, -40, 70), Point3(5, 6, 7));
    const Matrix3 start = Place(Point3(1, 2, 3), Point3(-30, 10, 50), Point3(10, 20, 30));
};

TEST_P(Transforms, AnEditDoesToTheWorldWhatItSays) {
    const Matrix3 axis = Place(Point3(1, 1, 1), Point3(0, 0, 90), Point3(1, 2, 3));
    Set(control.get(), parent, start);
    EXPECT_TRUE(World(control.get(), parent).Equals(start, 1e-4f));

    // Along the axes' x, which is the world's y.
    PartTransformRecord move;
    move.InitKind0(parent, axis, Point3(4, 0, 0));
    Edit(control.get(), move);
    // The 4 is a length in the world and is not doubled by the parent's scale of 2.
    EXPECT_TRUE(World(control.get(), parent).Equals(start * TranslationMatrix(Point3(0, 4, 0)), 1e-4f));

    // About the axes' y, which is the world's -x, through the axes' origin.
    Set(control.get(), parent, start);
    PartTransformRecord turn;
    turn.command = PartTransformRecord::ROTATE;
    turn.parent = parent;
    turn.axis = axis;
    turn.rotation = QFromAngAxis(30 * DEGREE, Point3(0, 1, 0));
    Edit(control.get(), turn);
    // Two signs cancel here: QFromAngAxis turns in the opposite sense to the rotation matrices,
    // and the axes' y is the world's -x. That leaves a positive turn about x.
    Matrix3 aboutAxis = TranslationMatrix(Point3(-1, -2, -3)) * RotateXMatrix(30 * DEGREE) *
                        TranslationMatrix(Point3(1, 2, 3));
    EXPECT_TRUE(World(control.get(), parent).Equals(start * aboutAxis, 1e-3f));

    // The same turn about the node's own origin.
    Set(control.get(), parent, start);
    turn.localOrigin = 1;
    Edit(control.get(), turn);
    Matrix3 expected = start * RotateXMatrix(30 * DEGREE);
    // The product also swings the node's position about the world's origin, so the old position is
    // put back.
    expected.SetTranslation(start.Translation());
    EXPECT_TRUE(World(control.get(), parent).Equals(expected, 1e-3f));

    // Scale along the node's own axes.
    Set(control.get(), parent, start);
    PartTransformRecord scale;
    Matrix3 own = start;
    // Only the directions of the node's axes are wanted, so its own factors 1, 2 and 3 are taken
    // out first.
    own.NoScale();
    scale.InitKind2(parent, own, Point3(1, 1, 5), 1);
    Edit(control.get(), scale);
    // Standing on the left, the new scale acts before start, in the node's own axes, and the
    // factor along z goes from 3 to 15.
    EXPECT_TRUE(World(control.get(), parent).Equals(ScaleMatrix(Point3(1, 1, 5)) * start, 1e-3f));
}

TEST_P(Transforms, LinkingKeepsThePlaceAndGoesBack) {
    const Matrix3 stretched = Place(Point3(1, 3, 0.5f), Point3(10, 20, 30), Point3(-4, 0, 9));
    {
        AnimateScope on(true);
        Set(control.get(), Matrix3(), start, 0);
        Set(control.get(), Matrix3(), Place(Point3(1, 2, 3), Point3(80, 0, 0), Point3(0, 0, 1)), 100);
    }
    for (const Matrix3& other : {parent, stretched}) {
        // Taken on both keys and between them, to show that the whole movement survives and not
        // just its keys.
        Matrix3 before[3] = {World(control.get(), Matrix3(), 0), World(control.get(), Matrix3(), 40),
                             World(control.get(), Matrix3(), 100)};
        EXPECT_EQ(control->ParentChanged(0, Matrix3(), other, before[0]), 1);
        // Under the new parent the place is compared at time 0, the time of the link. The other
        // times are compared after going back.
        EXPECT_TRUE(World(control.get(), other, 0).Equals(before[0], 1e-3f));
        control->ParentChanged(0, other, Matrix3(), before[0]);
        for (int i = 0; i < 3; ++i) {
            int t = i == 0 ? 0 : i == 1 ? 40 : 100;
            EXPECT_TRUE(World(control.get(), Matrix3(), t).Equals(before[i], 1e-3f)) << t;
        }
    }
}

TEST_P(Transforms, KeysOfThePartsAreSeenFromAbove) {
    {
        AnimateScope on(true);
        Set(control.get(), Matrix3(), start, 10);
        PartTransformRecord move;
        move.InitKind0(Matrix3(), Matrix3(), Point3(1, 0, 0));
        Edit(control.get(), move, 50);
    }
    EXPECT_TRUE(control->HasKeyAt(50, 0) && control->PositionPart()->HasKeyAt(50, 0));
    // A plain move writes a position key and leaves the rotation without one at 50.
    EXPECT_FALSE(control->HasKeyAt(30, 0) || control->RotationPart()->HasKeyAt(50, 0));
    EXPECT_EQ(control->GetTimeRange(2), Interval(10, 50));
    // The keys belong to the parts. The controller has no list of its own to count and answers -1,
    // though it still finds key times across the parts.
    EXPECT_EQ(control->NumKeys(), -1);
    int next = 0;
    EXPECT_EQ(control->NextKeyTime(10, KEY_TIME_AFTER, next), 1);
    EXPECT_EQ(next, 50);
    EXPECT_EQ(control->NextKeyTime(50, KEY_TIME_AFTER, next), 1);
    EXPECT_EQ(next, 10);
    control->DeleteKeys(KEYS_ALL);
    EXPECT_FALSE(control->IsAnimated());
}

INSTANTIATE_TEST_SUITE_P(, Transforms, testing::Bool(),
                         [](const auto& info) { return info.param ? "OfFloats" : "OfKeyedTracks"; });

TEST(TransformControl, PartsAreItsSubAnimations) {
    std::unique_ptr<Control> control(CreateTransformControl());
    ASSERT_EQ(control->NumSubs(), 3);
    EXPECT_EQ(control->SubAnimName(1), "Rotation");
    EXPECT_EQ(control->SubAnimName(3), "");
    EXPECT_EQ(control->SubAnim(2), control->ScalePart());

    Control* scale = CreateInterpScale();
    // A refused controller stays with the caller, hence the delete.
    EXPECT_EQ(control->AssignController(scale, 0), 0) << "no position";
    delete scale;
    EXPECT_EQ(control->AssignController(CreatePositionXYZ(), 0), 1);
    CStr name;
    control->PositionPart()->GetClassName(name);
    EXPECT_EQ(name, "Position XYZ");

    struct Count : AnimEnum {
        int proc(Animatable*, Animatable*, int) override { return ++objects, 1; }
        int objects = 0;
    } count;
    control->EnumAnimTree(&count, nullptr, 0);
    // The transform, its three parts and the three floats below Position XYZ make seven.
    EXPECT_EQ(count.objects, 7);

    DefaultRemapDir remap;
    std::unique_ptr<Control> clone(static_cast<Control*>(control->Clone(remap)));
    EXPECT_NE(clone->PositionPart(), control->PositionPart());
    EXPECT_EQ(clone->PositionPart()->NumSubs(), 3);
}

}  // namespace
