/*
 * Attaches a prop to the hands or the body and checks where it goes as the figure moves and as
 * time passes. A prop has one parent for its position and one for its rotation, which may differ.
 * The fixture places the live prop; the tests then change the pose, evaluate keys between parents,
 * or let the parents and the hands that hold the prop be worked out from the keys.
 */
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/keying/prop_hand_switches.h"

#include <gtest/gtest.h>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

constexpr int kFrame = 160;

class Props : public testing::Test {
  protected:
    // The prop has to exist before anything is attached or keyed.
    Props() { figure->propExists[0] = 1; }

    Matrix3 Node(int id, int link) {
        Matrix3 node;
        GetLinkTransform(*figure, id, link, node);
        return node;
    }
    // Link 3 of an arm is the hand. Anything but the right hand gives the left one, so the body
    // must go through Parent instead.
    Matrix3 Hand(int space) { return Node(space == PropOnRightHand ? part::RightArm : part::LeftArm, 3); }
    Matrix3 Parent(int space) { return space == PropOnCentreOfMass ? Node(part::Turn, 0) : Hand(space); }

    // Puts the prop somewhere, attached to these parents.
    void Attach(int posSpace, int rotSpace, const Point3& place) {
        // Parents and pose are written first, because the offsets computed at the end depend on
        // both. The rotation is about a slanted axis, so that mixed-up axes would show.
        pose.posSpace = posSpace;
        pose.rotSpace = rotSpace;
        Matrix3 node(QFromAngAxis(0.7f, Normalize(Point3(1, 2, 3))));
        node.SetTranslation(place);
        SetPropKeyFromMatrix(pose, node);
        ComputePropParentOffsetsEx(*figure, pose, true);
    }

    std::mt19937 random{1};
    std::unique_ptr<SkeletonRecord> figure = KeylessFigure();
    // Refers to the live pose within the figure, so it has to be declared after the figure.
    PropKeyRecord& pose = figure->props[0].current;
};

TEST_F(Props, MoveWithTheirParents) {
    for (int posSpace = PropOnCentreOfMass; posSpace <= PropOnLeftHand; ++posSpace)
        for (int rotSpace = PropOnCentreOfMass; rotSpace <= PropOnLeftHand; ++rotSpace) {
            SCOPED_TRACE(testing::Message() << "position " << posSpace << ", rotation " << rotSpace);
            PoseAtRandom(*figure, random);
            Attach(posSpace, rotSpace, Point3(30, 40, 250));
            RunForwardKinematics(*figure, false);
            const Matrix3 before = Node(part::Prop1, 0);
            EXPECT_LT(Length(before.Translation() - Point3(30, 40, 250)), 0.01f);
            // These are taken before the figure gets its new pose. A node times the inverse of its
            // old parent, times the new parent, is where it should be if it moves rigidly with
            // that parent.
            const Matrix3 toPosition = Inverse(Parent(posSpace)), toRotation = Inverse(Parent(rotSpace));
            const Matrix3 toBody = Inverse(Node(part::Turn, 0));
            const Point3 fromHand =
                TransformVector(before.Translation() - Parent(posSpace).Translation(), toBody);

            PoseAtRandom(*figure, random);
            const Matrix3 after = Node(part::Prop1, 0);
            Matrix3 turned = before * toRotation * Parent(rotSpace);
            // Takes the actual place, so that the comparison below is about rotation only; the
            // place has its own check.
            turned.SetTranslation(after.Translation());
            EXPECT_TRUE(after.Equals(turned, 0.01f));
            // In a hand that does not turn it, a prop goes where the hand goes without swinging round it.
            const Point3 place =
                posSpace != PropOnCentreOfMass && rotSpace == PropOnCentreOfMass
                    ? Parent(posSpace).Translation() + TransformVector(fromHand, Node(part::Turn, 0))
                    : before.Translation() * toPosition * Parent(posSpace);
            EXPECT_LT(Length(after.Translation() - place), 0.02f);

            // Any other parent would hold it at the same place.
            ComputePropParentOffsets(*figure, pose);
            // Moves both parents to the left hand, or to the right one if the position was on the
            // left. The offsets were refreshed just before, so the prop must not jump. This is
            // compared only where the rotation gets another parent.
            pose.posSpace = pose.rotSpace = posSpace == PropOnLeftHand ? PropOnRightHand : PropOnLeftHand;
            RunForwardKinematics(*figure, false);
            if (rotSpace != pose.rotSpace) {
                EXPECT_TRUE(Node(part::Prop1, 0).Equals(after, 0.02f));
            }
        }
}

// What a hand throws or hands over lies still in it until then.
TEST_F(Props, KeysOnOtherParentsDoNotBendTheWayOnAParent) {
    for (const int other : {NoPropParent, PropOnCentreOfMass, PropOnLeftHand}) {
        PropKeyList& list = figure->props[0].keys;
        list.Clear();
        for (int i = 0; i < 4; ++i) {
            // Keys 1 and 2, at frames 10 and 20, are on the right hand, with x at 10 and 20. The
            // keys around them have another parent, x at 1000 and another rotation for that hand.
            const bool isHeld = i == 1 || i == 2;
            PropKeyRecord key;
            key.posSpace = key.rotSpace = isHeld ? int(PropOnRightHand) : other;
            key.points[0].x = i == 1 ? 10.0f : i == 2 ? 20.0f : 1000.0f;
            if (!isHeld) key.rotations[PropOnRightHand] = {0.6f, 0, 0, 0.8f};
            list.InsertKey(key, i, i * 10 * kFrame);
        }
        PropKeyRecord between;
        EvaluatePropAtTime(list, 15 * kFrame, between);
        EXPECT_EQ(between.posSpace, PropOnRightHand);
        // Frame 15 is halfway, so x is 15. A Catmull-Rom curve through all four keys would give (9
        // * (10 + 20) - 2000) / 16, about -108.
        EXPECT_NEAR(between.points[0].x, 15, 1e-4) << other;
        EXPECT_NEAR(between.rotations[PropOnRightHand][0], 0, 1e-4) << other;
    }
}

// A staff that is handed over: both hands hold it on the way. A hand that is elsewhere meanwhile stays there.
TEST_F(Props, BothHandsHoldWhatGoesFromHandToHand) {
    PropKeyList& list = figure->props[0].keys;
    const auto keyHands = [this](int time, float apart) {
        for (int i = 0; i < 2; ++i) {
            LimbRecord& arm = figure->arms[i];
            // The hands lie evenly on both sides of the middle: 30 apart puts the right one at -15
            // and the left one at 15.
            const Vec point = {60, i == 0 ? -apart / 2 : apart / 2, 280};  // in front of the chest
            SetLimbEndTarget(*figure, i == 0 ? part::RightArm : part::LeftArm, point);
            RunForwardKinematics(*figure, true);
            SetPartKeyAtTime(*figure, i == 0 ? part::RightArm : part::LeftArm, time, SetKeyAndUpdate,
                             arm.keys.track->GetAllLinkTracksMask());
        }
    };
    KeyAllParts(*figure, 0);
    // The hands are 30 apart at both ends of the way, 45 at frame 10 and 150 at frame 15.
    keyHands(0, 30);
    keyHands(10 * kFrame, 45);
    keyHands(15 * kFrame, 150);
    keyHands(20 * kFrame, 30);
    for (const int time : {0, 20 * kFrame}) {
        // The figure is brought to the time of the key first, since the offsets are measured from
        // the hands as they are then. The prop is on the right hand at frame 0 and on the left at
        // frame 20.
        EvaluatePosture(*figure, time);
        RunForwardKinematics(*figure, true);
        Attach(time ? PropOnLeftHand : PropOnRightHand, PropOnCentreOfMass, Point3(60, 0, 280));
        SetPartKeyAtTime(*figure, part::Prop1, time, SetKeyAndUpdate, LinkTrackBit(0));
    }
    ASSERT_EQ(list.records.size(), 2u);
    const auto distanceAt = [this](int time) {
        EvaluatePosture(*figure, time);
        return Distance(figure->arms[0].current.ikTarget, figure->arms[1].current.ikTarget);
    };
    EXPECT_NEAR(distanceAt(10 * kFrame), 45, 0.5);
    // The end of the motion is set before the update, so that it covers the key on the left hand.
    figure->motionEndFrame = 20 * kFrame;
    UpdatePropHandSwitches(*figure);
    // At frame 10 the hands close from 45 to the 30 at which they hold the staff at both keys. At
    // frame 15 a hand is far away, and its 150 must remain.
    for (const int frame : {0, 10, 20}) EXPECT_NEAR(distanceAt(frame * kFrame), 30, 0.5) << frame;
    EXPECT_NEAR(distanceAt(15 * kFrame), 150, 0.5);
}

TEST_F(Props, HangFromTheHandThatTheyPassNearest) {
    KeyAllParts(*figure, 0);
    EvaluatePosture(*figure, 0);
    RunForwardKinematics(*figure, true);
    struct Case {
        Point3 place;
        int parent;
    };
    const Point3 far(5000, 5000, 0);
    for (const Case& test :
         {Case{Hand(PropOnRightHand).Translation(), PropOnRightHand},
          Case{Hand(PropOnLeftHand).Translation(), PropOnLeftHand}, Case{far, PropOnCentreOfMass}}) {
        // The prop starts on the body in each case, so a hand as parent can only come from the
        // assignment. That changes the position's parent and leaves the rotation on the body.
        Attach(PropOnCentreOfMass, PropOnCentreOfMass, test.place);
        figure->props[0].keys.Clear();
        SetPartKeyAtTime(*figure, part::Prop1, 0, SetKeyAndUpdate, LinkTrackBit(0));
        AssignPropParentsByHandDistance(*figure, part::Prop1, figure->props[0].keys);
        EXPECT_EQ(figure->props[0].keys.records[0].posSpace, test.parent);
        EXPECT_EQ(figure->props[0].keys.records[0].rotSpace, PropOnCentreOfMass);
    }
}

}  // namespace
}  // namespace kavel
