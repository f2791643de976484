// Hands and feet stay where another motion puts them.
#include <memory>
#include <string>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/panel_test.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace kavel {
namespace {

// Shared helpers of the tests below. Most of them note where a limb's last link is in the world,
// change layers, a reference or a file, and measure the distance again, so a tolerance is a length
// in scene units.
class Retargeting : public RigTest {
  protected:
    // Takes the link count from the rig's record, so the last link is found whatever number of
    // links the rig was made with. Asking for the world matrix also poses the rig at that time,
    // which some callers rely on.
    static Point3 EndOf(KavMaster& rig, int limb, int time) {
        const int end = GetLinkCount(*rig.records.record, limb) - 1;
        return rig.GetNode(limb, end)->WorldMatrix(time).Translation();
    }
    // Bends the body on the current layer.
    void Lean(KavMaster& rig, int time, float angle) {
        // The lean is multiplied onto the rotation that the spine has at this time, so it adds to
        // whatever is shown there already. A second call at the same time leans further instead of
        // setting the angle again.
        core->SetTime(time);
        INode* spine = rig.GetNode(part::Spine, 0);
        const AnimateScope animate(true);
        Quat lean;
        lean.SetEuler(0, angle, 0);
        rig.SetKavelRotation(rig.GetKavelRotation(time, spine, 0) * lean, time, spine, true);
    }
};

TEST_F(Retargeting, AMarkedLimbStaysWhereTheLayersBelowPutIt) {
    KavMaster& rig = MakeMovingRig();
    const int times[] = {0, TicksPerSecond};
    std::vector<Point3> before;
    // Right comes before left at each time, so before[2 * i] is the right arm at times[i] and
    // before[2 * i + 1] the left one. The checks below depend on this order.
    for (int time : times)
        for (int limb : {part::RightArm, part::LeftArm}) before.push_back(EndOf(rig, limb, time));
    rig.CreateLayer(1, "Lean");
    // Only the right arm is marked. The left one is the control: if the lean moved nothing, the
    // right arm would pass its check for no reason, but the left one would fail to be more than 2
    // units away.
    rig.SetLimbRetargetState(part::RightArm, true);
    for (int time : times) Lean(rig, time, 0.15f);
    ExpectUndoable(rig, [&] { rig.RetargetToBaseLayer(false); });
    for (int i = 0; i < 2; ++i) {
        EXPECT_LT(Length(EndOf(rig, part::RightArm, times[i]) - before[2 * i]), 0.01f);
        EXPECT_GT(Length(EndOf(rig, part::LeftArm, times[i]) - before[2 * i + 1]), 2) << "goes with the body";
    }
}

TEST_F(Retargeting, AMarkedLimbThatIsDraggedComesBackWithoutATrace) {
    KavMaster& rig = MakeMovingRig();
    rig.CreateLayer(1, "Lean");
    rig.SetLimbRetargetState(part::RightArm, true);
    // The drag acts on the selection, so the last link of the marked arm has to be selected first.
    core->Select(rig.GetNode(part::RightArm, GetLinkCount(*rig.records.record, part::RightArm) - 1));
    const Point3 before = EndOf(rig, part::RightArm, core->GetTime());
    const AnimateScope animate(true);
    // The answer has to be waiting before the drag starts, because the message box opens while the
    // drag is still running.
    User::AnswerBox(IDOK);  // which tells why
    ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {Point3(5, 0, 9)}));
    EXPECT_LT(Length(EndOf(rig, part::RightArm, core->GetTime()) - before), 0.01f);
}

// Whatever the layer below holds for the hand: nothing, what it adds to the base, or poses of their own.
TEST_F(Retargeting, AMarkedLimbStaysThroughEveryChangeOfLayers) {
    enum OnFirstLayer { Nothing, Added, Retargeted };
    const int times[] = {0, TicksPerSecond}, arm = part::RightArm;
    // Each round gets a rig of its own and differs only in what layer 1 does to the hand. The
    // steps after that are the same for all three, apart from taking the mark off.
    for (OnFirstLayer first : {Nothing, Added, Retargeted}) {
        SCOPED_TRACE(first);
        KavMaster& rig = MakeMovingRig();
        rig.CreateLayer(1, "Lean");
        for (int time : times) Lean(rig, time, 0.15f);
        // The hand is keyed 2, 3 and 4 units away from where the lean has brought it, at both
        // times. The place to keep is then neither that of the base nor that of the lean alone.
        if (first == Added) {
            for (int time : times) {
                const AnimateScope animate(true);
                INode* hand = rig.GetNode(arm, 3);
                rig.SetKavelPosition(EndOf(rig, arm, time) + Point3(2, 3, 4), time, hand, true);
            }
        }
        if (first == Retargeted) {
            rig.SetLimbRetargetState(arm, true);
            rig.RetargetToBaseLayer(false);
        }
        // Measured once, while layer 1 is on top. Every later step is compared with these places
        // and not with the step before, so small shifts can't add up unnoticed.
        const Point3 places[] = {EndOf(rig, arm, times[0]), EndOf(rig, arm, times[1])};
        const auto expectStays = [&](const char* what) {
            for (int i = 0; i < 2; ++i)
                EXPECT_LT(Length(EndOf(rig, arm, times[i]) - places[i]), 0.01f) << what;
        };
        rig.CreateLayer(2, "More");
        expectStays("a new layer");
        rig.SetLimbRetargetState(arm, true);
        expectStays("marked");
        for (int time : times) Lean(rig, time, 0.05f);
        // The second lean has just carried the arm away on layer 2. It must return to what layer 1
        // makes of it, which in the round with Added includes the offset of 2, 3 and 4, and not to
        // the bare base.
        rig.RetargetToBaseLayer(false);
        expectStays("retargeted");
        // Only this round takes the mark off again, so the collapses below meet an unmarked limb
        // here and a marked one in the other two rounds.
        if (first == Added) {
            rig.SetLimbRetargetState(arm, false);
            expectStays("no longer marked");
        }
        // The number is that of the layer that takes in what lies above it. Going from 1 to 0
        // folds layer 2 into layer 1 first and then the result into the base, with a check after
        // either step.
        rig.CollapseAtLayer(1);
        expectStays("collapsed");
        rig.CollapseAtLayer(0);
        expectStays("collapsed onto the base");
    }
}

TEST_F(Retargeting, FeetStandBetweenTheirKeysAfterALayerAboveIsCollapsed) {
    KavMaster& rig = MakeWalkingRig(6);
    rig.CreateLayer(1, "Lower");
    {
        const AnimateScope animate(true);
        INode* body = rig.GetNode(part::Horizontal, 0);
        // Lowers the body by 10 units on layer 1, so that the legs have to bend anew for the feet
        // to stay on the ground. Without this the retargeting would have nothing to correct.
        rig.SetKavelPosition(rig.GetKavelPosition(0, body) - Point3(0, 0, 10), 0, body, true);
    }
    for (int leg : {part::LeftLeg, part::RightLeg}) rig.SetLimbRetargetState(leg, true);
    rig.RetargetToBaseLayer(false);
    rig.CreateLayer(2, "Empty");
    std::vector<Point3> before;
    // Ten samples a second over two seconds also fall between the keys. A foot that is right at
    // its keys may still slide between them once the layers are merged, and only such samples show
    // it.
    const int step = TicksPerSecond / 10, end = 2 * TicksPerSecond;
    for (int time = 0; time < end; time += step) before.push_back(EndOf(rig, part::LeftLeg, time));
    rig.CollapseAtLayer(1);
    // Time is a multiple of step, so time / step gives back the index: the sample at 3 * step is
    // before[3].
    for (int time = 0; time < end; time += step)
        EXPECT_LT(Length(EndOf(rig, part::LeftLeg, time) - before[time / step]), 0.05f) << time;
}

TEST_F(Retargeting, AMarkedLimbStaysWhenItsLayerWasOffInFigureMode) {
    KavMaster& rig = MakeMovingRig();
    const int arm = part::LeftArm, times[] = {0, TicksPerSecond / 3};
    // The arm gets a planted key on the base at the same time at which the layer leans, so the
    // retargeted layer has to agree with a key below it.
    rig.SetPlantedKey(times[1], rig.GetNode(arm, 0));
    rig.CreateLayer(1, "Lean");
    Lean(rig, times[1], 0.2f);
    rig.SetLimbRetargetState(arm, true);
    rig.RetargetToBaseLayer(false);
    const Point3 places[] = {EndOf(rig, arm, times[0]), EndOf(rig, arm, times[1])};
    // The layer is switched off before figure mode is entered and on again only after it is left,
    // so the whole visit happens without it. UpdateAfterLayerChange then has to bring the arm back
    // to the places noted before.
    rig.SetLayerActive(1, false);
    EnterFigureMode(rig);
    ExitFigureMode(rig, false);
    rig.SetLayerActive(1, true);
    rig.UpdateAfterLayerChange();
    for (int i = 0; i < 2; ++i) EXPECT_LT(Length(EndOf(rig, arm, times[i]) - places[i]), 0.01f) << i;
}

// The arms of a motion that was loaded may be keyed on its layers.
TEST_F(Retargeting, WhatWasEditedSinceStaysWhenTheFigureChanges) {
    const std::string path = TemporaryFolder() + "/lean.kav";
    const int time = TicksPerSecond / 2;
    KavMaster& made = MakeMovingRig();
    made.CreateLayer(1, "Lean");
    for (int at : {0, TicksPerSecond}) Lean(made, at, 0.15f);
    // Both arms are marked and retargeted before saving, so the loaded rig starts with two arms
    // that keep to the base. The left one is then edited and the right one is left alone for
    // comparison.
    for (int arm : {part::LeftArm, part::RightArm}) made.SetLimbRetargetState(arm, true);
    made.RetargetToBaseLayer(false);
    ASSERT_TRUE(made.SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(LoadMotionFile(rig, path.c_str(), {}));
    rig.SetCurrentLayer(1);
    // The offset of -5, 4 and 7 is about 9.5 units long, since 25 + 16 + 49 is 90. That leaves
    // room above the limit of 5 that the checks use.
    rig.SetKavelPosition(EndOf(rig, part::LeftArm, time) + Point3(-5, 4, 7), time,
                         rig.GetNode(part::LeftArm, 3), true);
    // Tells how far layer 1 takes an arm from the base, by measuring with layer 1 current and then
    // with layer 0 current. It expects layer 1 to be current when called and makes it current
    // again, so calls can follow each other.
    const auto wayFromBase = [&](int arm, int at) {
        const Point3 place = EndOf(rig, arm, at);
        rig.SetCurrentLayer(0);
        const float way = Length(EndOf(rig, arm, at) - place);
        rig.SetCurrentLayer(1);
        return way;
    };
    // Makes sure that the edit is there before the figure changes. Otherwise the same check
    // further down would say nothing about whether the edit was kept.
    ASSERT_GT(wayFromBase(part::LeftArm, time), 5);
    // The figure is changed with the base as current layer, and layer 1 is made current again
    // afterwards because wayFromBase needs it.
    rig.SetCurrentLayer(0);
    EnterFigureMode(rig);
    rig.SetHeight(1.1f * rig.GetHeight(), 1);
    ExitFigureMode(rig, false);
    rig.SetCurrentLayer(1);
    // The first round looks at the change of height alone. The second also retargets a leg, which
    // must neither pull the edited left arm back to the base nor let go of the right one.
    for (const bool retargetsLeg : {false, true}) {
        if (retargetsLeg) {
            rig.SetLimbRetargetState(part::LeftLeg, true);
            rig.RetargetToBaseLayer(false);
        }
        EXPECT_GT(wayFromBase(part::LeftArm, time), 5);
        EXPECT_LT(wayFromBase(part::RightArm, TicksPerSecond), 0.5f);
    }
}

// Whether its object comes before the second layer or after it, and whether the first one moves the limb.
TEST_F(Retargeting, ALimbThatFollowsAnObjectStaysWhenLayersAreCollapsed) {
    for (const int limb : {part::LeftArm, part::LeftLeg}) {
        for (const int kind : {0, 1, 2, 3}) {
            SCOPED_TRACE(std::to_string(limb) + " " + std::to_string(kind));
            // The four kinds are two yes-or-no choices in one number. Kind 1 moves the limb and
            // ties it to the object on the second layer; kind 3 moves it too, but ties it before
            // that layer exists.
            const bool isMoved = kind % 2, followsFirst = kind / 2;
            KavMaster& rig = MakeMovingRig();
            rig.CreateLayer(1, "First");
            if (isMoved)
                rig.SetKavelPosition(EndOf(rig, limb, 0) + Point3(5, 5, 5), 0,
                                     rig.GetNode(limb, limb == part::LeftArm ? 3 : 2), true);
            // Taken after the limb was moved and before it follows the ball, so neither tying it
            // to the object nor collapsing may shift it.
            const Point3 place = EndOf(rig, limb, 0);
            // SetOsObject is given only the object. The limb that is to follow it is the selected
            // one, so the selection has to come first.
            core->Select(rig.GetNode(limb, 0));
            if (!followsFirst) rig.CreateLayer(2, "Second");
            rig.SetOsObject(AddBox("Ball", {20, 30, 50}));
            if (followsFirst) rig.CreateLayer(2, "Second");
            // When the limb follows on the first layer, this collapse is left out, and the one
            // onto the base has to take in two layers at once.
            if (!followsFirst) rig.CollapseAtLayer(1);
            rig.CollapseAtLayer(0);
            EXPECT_LT(Length(EndOf(rig, limb, 0) - place), 0.05f);
        }
    }
}

TEST_F(Retargeting, AHandGoesOnReachingForWhatIsTooFarAwayOnALayer) {
    KavMaster& rig = MakeMovingRig();
    // Lies 160 ticks before the last planted key, so the pose there comes from between two keys,
    // where the arm stretches towards the ball without a key of its own.
    const int arm = part::LeftArm, almost = TicksPerSecond - 160;
    core->Select(rig.GetNode(arm, 0));
    rig.SetOsObject(AddBox("Ball", {20, 5, 100}));
    for (int time : {0, TicksPerSecond / 2, TicksPerSecond}) rig.SetPlantedKey(time, rig.GetNode(arm, 3));
    const Point3 place = EndOf(rig, arm, almost);
    // The new layer holds no keys, so nothing may change. If the layer led to the reach being
    // worked out differently, the hand would leave the place noted just before.
    rig.CreateLayer(1, "Above");
    EXPECT_LT(Length(EndOf(rig, arm, almost) - place), 0.05f);
}

TEST_F(Retargeting, FeetOnOneLayerStayPinnedWhenThoseOfTheNextAreNot) {
    KavMaster& rig = MakeWalkingRig(6);
    const int leg = part::LeftLeg;
    INode* const body = rig.GetNode(part::Horizontal, 0);
    std::vector<Point3> base;
    for (int frame = 0; frame < 60; ++frame) base.push_back(EndOf(rig, leg, frame * 160));
    for (const int layer : {1, 2}) {
        // Layer and mark are one undo step and the retargeting is another, so each of the two runs
        // in a hold of its own.
        theHold.Begin();
        rig.CreateLayer(layer, "Lower");
        rig.SetKavelPosition(EndOf(rig, part::Horizontal, 0) - Point3(0, 0, 5), 0, body, true);
        rig.SetLimbRetargetState(leg, true);
        theHold.Accept("Lower");
        theHold.Begin();
        rig.RetargetToBaseLayer(layer == 2);
        theHold.Accept("Retarget");
    }
    // Layer 2 lowered the body once more and was retargeted with the other setting of the flag.
    // Looking at layer 1 afterwards shows whether that disturbed the feet that were already pinned
    // on it.
    rig.SetCurrentLayer(1);
    for (int frame = 0; frame < 60; ++frame)
        EXPECT_LT(Length(EndOf(rig, leg, frame * 160) - base[frame]), 0.5f) << frame;
}

TEST_F(Retargeting, FeetStandWhereThoseOfTheReferenceStand) {
    KavMaster& reference = MakeWalkingRig(4);
    const auto soleOf = [](KavMaster& rig, int leg, int time) {
        // Called for its effect and not for its result: it poses the rig at this time, and the
        // pivot is then read from the limb's record. Without it the record would still hold the
        // pose of an earlier call.
        EndOf(rig, leg, time);
        LimbRecord& limb = *GetLimbRecordOfPart(*rig.records.record, leg);
        constexpr int FRONT = 5;
        const Point sole = GetFootPivotPosition(limb, FRONT, 0, 0, false);
        // The record has y and z the other way round from the host, where z is the height, so they
        // are swapped before the points are compared.
        return Point3(sole.x, sole.z, sole.y);
    };
    for (float height : {120.0f, 180.0f, 240.0f}) {
        KavMaster& rig = MakeRig({.height = height, .spineLinks = 3});
        // The result is 1 when the reference is taken and 0 when it is refused, as for a rig that
        // is to follow itself.
        EXPECT_EQ(rig.SetRetargetRefKav(rig.GetNode(part::Head, 0)), 0) << "itself";
        EXPECT_EQ(rig.SetRetargetRefKav(reference.GetNode(part::Head, 0)), 1);
        // A reference can be named by any of the nodes used here, such as the head, but is handed
        // back as its Horizontal node.
        EXPECT_EQ(rig.GetRetargetRefKav(), reference.GetNode(part::Horizontal, 0));
        const FootprintTrack& steps = reference.records.record->footsteps;
        for (int side = 0; side < 2; ++side) {
            for (const StepEntry& step : steps.sideLists[side]) {
                // List 0 holds the steps of the right foot and list 1 those of the left. Half way
                // through a step the foot is down: one that starts at 1600 and lasts 800 is looked
                // at at 2000.
                const int leg = side ? part::LeftLeg : part::RightLeg,
                          middle = step.start + step.duration / 2;
                // The limit grows with the follower: 3.6 units for a height of 120 and 7.2 for
                // 240.
                EXPECT_LT(Length(soleOf(rig, leg, middle) - soleOf(reference, leg, middle)), 0.03f * height)
                    << height << " " << leg << " at " << middle;
            }
        }
    }
}

// The curves of a foot lie behind those of the leg's other links.
TEST_F(Retargeting, AFootStaysLevelWhereTheLegOfTheReferenceHasALinkMore) {
    KavMaster &reference = MakeRig({.legLinks = 4}), &rig = MakeRig();
    // The foot is link 3 here but link 2 on the follower, whose legs have one link less. What the
    // foot shows must be matched by its role and not by its index.
    INode* foot = reference.GetNode(part::LeftLeg, 3);
    for (int time : {0, 4800, 9600}) reference.SetKey(time, foot, 0, 0, 0);
    reference.SetKavelPosition(foot->WorldMatrix(4800).Translation() + Point3(20, 0, 12), 4800, foot, true);
    reference.SetEulerActive(part::LeftLeg, 4);
    EXPECT_EQ(rig.SetRetargetRefKav(reference.GetNode(part::Head, 0)), 1);
    // Row 0 is the direction of the foot's first axis. It has to stay the same at every time,
    // although the reference's foot is lifted and carried forward at 4800.
    const auto soleOf = [&rig](int time) { return rig.GetNode(part::LeftLeg, 2)->WorldMatrix(time).Row(0); };
    for (int time = 0; time <= 9600; time += 1600)
        EXPECT_LT(Length(soleOf(time) - soleOf(0)), 0.001f) << time;
}

// Its keys are solved anew for the follower's legs.
TEST_F(Retargeting, ARunByAnglesIsTheSameFromAFile) {
    KavMaster &reference = MakeRig(), &rig = MakeRig({.height = 90});
    // Set before the footsteps are generated, so that the run is made with the legs already in
    // this state.
    for (int leg : {part::LeftLeg, part::RightLeg}) reference.SetEulerActive(leg, 1);
    SetFootsteps(*reference.records.record, Running, 10);
    GenerateFootstepAnimation(*reference.records.record);
    EXPECT_EQ(rig.SetRetargetRefKav(reference.GetNode(part::Head, 0)), 1);
    // Seen before saving. The rig then loads its own file, so the scale of 1 means that the motion
    // must come back at the same size.
    const SeenMotion before(rig, 0, 90);
    const std::string file = TemporaryFolder() + "/run.kav";
    ASSERT_TRUE(rig.SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
    ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, false, false, false, false, false, false, false, false,
                                false, nullptr, nullptr));
    ExpectScaled(SeenMotion(rig, 0, 90), before, 1, 0.05f);
}

TEST_F(Retargeting, APropThatHasNoKeysInTheReferenceHangsOnItsHandAgain) {
    KavMaster &reference = MakeMovingRig(), &rig = MakeMovingRig({.props = {1, 0, 0}});
    INode* prop = rig.GetNode(part::Prop1, 0);
    const auto wayToHand = [&] {
        return Length(prop->WorldMatrix(0).Translation() - EndOf(rig, part::RightArm, 0));
    };
    const float hanging = wayToHand();
    {
        const AnimateScope animate(true);
        // The prop is keyed 50 units aside, and the check below confirms that it really left the
        // hand. Only then does its return within 1 unit show that following cleared its own keys.
        prop->Move(0, Matrix3(), Point3(50, 0, 0));
    }
    EXPECT_GT(wayToHand(), hanging + 20);
    EXPECT_EQ(rig.SetRetargetRefKav(reference.GetNode(part::Horizontal, 0)), 1);
    EXPECT_NEAR(wayToHand(), hanging, 1);
}

TEST_F(Retargeting, AHandIsWhereTheReferenceHoldsOnToSomething) {
    KavMaster &reference = MakeMovingRig(), &rig = MakeMovingRig();
    INode* body = reference.GetNode(part::Horizontal, 0);
    EXPECT_EQ(rig.SetRetargetRefKav(body), 1);  // both hands follow from now on
    // The ball starts where the hand is, so the hand can hold on to it without a jump and is then
    // carried along as the ball moves.
    INode* ball = AddBox("Ball", EndOf(reference, part::LeftArm, 0));
    {
        const AnimateScope animate(true);
        ball->Move(0, Matrix3(), Point3(0, 0, 0));
        ball->Move(4800, Matrix3(), Point3(15, 5, 20));
    }
    INode* hand = reference.GetNode(part::LeftArm, 3);
    core->Select(hand);
    reference.SetOsObject(ball);
    for (int time : {0, 4800}) reference.SetPlantedKey(time, hand);
    // The reference is set again at two current times, with the reference last posed at each of
    // them. The hands must meet at both keys either way, so the result may not depend on what was
    // looked at last.
    for (int now : {0, 2400}) {
        core->SetTime(now);
        EndOf(reference, part::LeftArm, now);  // the pose that it is left in does not matter
        EXPECT_EQ(rig.SetRetargetRefKav(body), 1);
        for (int time : {0, 4800})
            EXPECT_LT(Length(EndOf(rig, part::LeftArm, time) - EndOf(reference, part::LeftArm, time)), 0.1f)
                << time << " at " << now;
    }
}

// Also when the rig had keys of its own before.
TEST_F(Retargeting, AJumpIsAsHighAsThatOfTheReference) {
    KavMaster& reference = MakeRig();
    SetFootsteps(*reference.records.record, Jumping, 4);
    GenerateFootstepAnimation(*reference.records.record);
    KavMaster& rig = MakeMovingRig();
    EXPECT_EQ(rig.SetRetargetRefKav(reference.GetNode(part::Head, 0)), 1);
    const FootprintTrack& steps = reference.records.record->footsteps;
    // Half way between the end of one step and the start of a later one lies in the air: with an
    // end at 100 and a start at 140 it is 120.
    const int summit = (steps.EntryOf(2).End() + steps.EntryOf(4).start) / 2;
    EXPECT_NEAR(EndOf(rig, part::Pelvis, summit).z, EndOf(reference, part::Pelvis, summit).z, 3);
}

TEST_F(Retargeting, AReferenceLeavesExtraTracksAsTheyWere) {
    // The test owns this controller and hands the rig only a plain pointer, so it has to live
    // until the checks are done.
    const std::unique_ptr<Control> place{CreateInterpPosition()};
    Point3 aside(6, 5, -4);
    place->SetValue(0, &aside);
    KavMaster &reference = MakeRig(), &rig = MakeRig();
    rig.SetPlantedKey(0, rig.GetNode(part::RightArm, 3));
    rig.CreatePosSubAnims(place.get(), false);
    // Noted with the extra track in place. Its offset is about 8.8 units long, so losing it would
    // exceed the limit of 0.1 by far.
    const Point3 before = EndOf(rig, part::Pelvis, 0);
    EXPECT_EQ(rig.SetRetargetRefKav(reference.GetNode(part::Head, 0)), 1);
    EXPECT_LT(Length(EndOf(rig, part::Pelvis, 0) - before), 0.1f);
}

TEST_F(Retargeting, AFollowerGoesWhereItsReferenceWasMoved) {
    for (const bool onLayer : {false, true}) {
        KavMaster &reference = MakeWalkingRig(), &rig = MakeRig();
        INode* body = reference.GetNode(part::Horizontal, 0);
        const auto move = [&](const Point3& way, bool isKeyed) {
            reference.SetKavelPosition(body->WorldMatrix(0).Translation() + way, 0, body, isKeyed);
        };
        // The move is made without a key and inside ModeMoveAll, which has to be entered before it
        // and left after it, so that the whole motion shifts and not one pose.
        reference.EnterMode(ModeMoveAll, 0);
        move(Point3(70, 20, 0), false);
        reference.ExitMode(ModeMoveAll, 0);
        if (onLayer) {
            reference.CreateLayer(1, "Lower");
            move(Point3(0, 0, -4), true);
        }
        const auto expectSame = [&] {
            for (int part : {part::Pelvis, part::RightArm, part::LeftLeg})
                EXPECT_LT(Length(EndOf(rig, part, 4800) - EndOf(reference, part, 4800)), 0.1f)
                    << part << onLayer;
        };
        EXPECT_EQ(rig.SetRetargetRefKav(body), 1);
        expectSame();
        // The second half asks for the base alone: a marked leg that is retargeted to the
        // reference must stay where following had already put it.
        if (onLayer) continue;
        rig.SetLimbRetargetState(part::LeftLeg, true);
        rig.RetargetToReferenceKavel(false);
        expectSame();
    }
}

TEST_F(Retargeting, AFollowerKeepsUpWithItsReferenceWhenACartCarriesOneOfThem) {
    for (const bool isReferenceCarried : {false, true}) {
        KavMaster &reference = MakeWalkingRig(), &rig = MakeRig();
        INode* cart = AddBox("Cart", {0, 0, 0});
        {
            const AnimateScope animate(true);
            cart->Move(0, Matrix3(), Point3(0, 0, 0));
            cart->Move(19200, Matrix3(), Point3(80, 120, 0));
        }
        cart->Attach((isReferenceCarried ? reference : rig).GetNode(part::Horizontal, 0), true);
        // By now the cart has left its starting point, so an offset taken at the current time, and
        // not undone, would show up in the samples.
        core->SetTime(4800);
        EXPECT_EQ(rig.SetRetargetRefKav(reference.GetNode(part::Head, 0)), 1);
        for (int time = 0; time <= 9600; time += 1600)
            for (int part : {part::Pelvis, part::RightArm, part::LeftLeg, part::RightLeg})
                EXPECT_LT(Length(EndOf(rig, part, time) - EndOf(reference, part, time)), 3)
                    << part << " at " << time << (isReferenceCarried ? ", carried" : "");
    }
}

// Layers add to the base: the reference moves that alone, with all that it shows.
TEST_F(Retargeting, AReferenceMovesNoLayer) {
    KavMaster &reference = MakeWalkingRig(), &layered = MakeWalkingRig();
    layered.CreateLayer(1, "Upper");
    const Point3 hips = EndOf(layered, part::Pelvis, 1600);
    EXPECT_EQ(layered.SetRetargetRefKav(reference.GetNode(part::Head, 0)), 1);
    EXPECT_LT(Length(EndOf(layered, part::Pelvis, 1600) - hips), 1);

    // The layered rig is now a follower and a reference at once, and the third rig has to match
    // what it shows.
    KavMaster& rig = MakeMovingRig();
    EXPECT_EQ(rig.SetRetargetRefKav(layered.GetNode(part::Head, 0)), 1);
    for (int time : {0, 4800, 9600})
        EXPECT_LT(Length(EndOf(rig, part::Pelvis, time) - EndOf(layered, part::Pelvis, time)), 1) << time;
}

TEST_F(Retargeting, AMarkedLimbStaysWhenLayersAreLoaded) {
    KavMaster& rig = MakeMovingRig();
    rig.SetSeparateTracks(part::LeftArm, true);  // which layers don't have
    const std::string base = TemporaryFolder() + "/base.kav", lean = TemporaryFolder() + "/lean.kav",
                      unmarked = TemporaryFolder() + "/unmarked.kav",
                      scene = TemporaryFolder() + "/lean.tavo";
    ASSERT_TRUE(rig.SaveKavelBaseAnimationLayer(base.c_str(), 0, nullptr, 0, nullptr));
    rig.CreateLayer(1, "Lean");
    Lean(rig, 0, 0.2f);
    // Saved before the arm is marked, so this file holds the lean without any correction. The loop
    // below loads it last, and the arm must still reach the same place.
    ASSERT_TRUE(rig.SaveKavelAnimationLayer(unmarked.c_str(), 1));
    const int arm = part::LeftArm;
    rig.SetLimbRetargetState(arm, true);
    rig.RetargetToBaseLayer(false);
    const Point3 place = EndOf(rig, arm, 0);
    ASSERT_TRUE(rig.SaveKavelAnimationLayer(lean.c_str(), 1));
    for (const std::string& file : {lean, unmarked}) {
        ASSERT_TRUE(rig.LoadKavelAnimationLayer(file.c_str(), 1));
        EXPECT_LT(Length(EndOf(rig, arm, 0) - place), 0.01f) << file;
    }
    ASSERT_TRUE(
        rig.LoadKavelBaseAnimationLayer(base.c_str(), false, false, false, 0, false, 0, nullptr, 0, nullptr));
    EXPECT_LT(Length(EndOf(rig, arm, 0) - place), 0.01f);
    ASSERT_TRUE(rig.LoadKavelAnimationLayer(lean.c_str(), 1));
    // Opening replaces the scene, so the rig is looked up again afterwards instead of using the
    // old reference. The scene is opened only if saving it succeeded.
    ASSERT_TRUE(core->SaveScene(scene.c_str()) && core->OpenScene(scene.c_str()));
    EXPECT_LT(Length(EndOf(*CollectSceneRigs().front(), arm, 0) - place), 0.01f) << "opened";
}

TEST_F(Retargeting, ALayerGoesThroughItsFile) {
    KavMaster& rig = MakeWalkingRig();
    rig.CreateLayer(1, "Lean");
    Lean(rig, 0, 0.2f);
    Lean(rig, TicksPerSecond, -0.2f);
    INode* const hips = rig.GetNode(part::Horizontal, 0);
    for (const int time : {0, TicksPerSecond}) {
        const AnimateScope animate(true);
        // The hips sway to -9 at the start and to 9 a second later, and sink by 5 at both times,
        // so the layer holds positions as well as turns.
        const Point3 aside(0, time ? 9 : -9, -5);
        rig.SetKavelPosition(hips->WorldMatrix(time).Translation() + aside, time, hips, true);
    }
    rig.SetLimbRetargetState(part::LeftLeg, true);
    rig.RetargetToBaseLayer(false);
    const std::string path = TemporaryFolder() + "/lean.kav";
    // There is one layer above the base, so 2 and -1 name none and saving must fail. So must a
    // path whose folder doesn't exist.
    EXPECT_FALSE(rig.SaveKavelAnimationLayer(path.c_str(), 2));
    EXPECT_FALSE(rig.SaveKavelAnimationLayer(path.c_str(), -1));
    ASSERT_TRUE(rig.SaveKavelAnimationLayer(path.c_str(), 1));
    EXPECT_FALSE(rig.SaveKavelAnimationLayer("/no/such/folder/lean.kav", 1));
    EnterMixerMode(rig, false);  // it shows clips, if there are any, and keeps its layers
    ASSERT_TRUE(rig.SaveKavelAnimationLayer(path.c_str(), 1));
    ExitMixerMode(rig, false);

    const std::vector<int> times = {0, TicksPerSecond / 4, TicksPerSecond / 2, TicksPerSecond};
    // Three limbs follow each other for each time, so a failing index can be read back: 7 is 2 * 3
    // + 1, the right arm at half a second.
    const auto places = [&](KavMaster& of) {
        std::vector<Point3> found;
        for (int time : times)
            for (int limb : {part::LeftArm, part::RightArm, part::LeftLeg})
                found.push_back(EndOf(of, limb, time));
        return found;
    };
    const std::vector<Point3> before = places(rig);
    KavMaster& other = MakeWalkingRig();  // does the same without the layer
    // A layer is loaded into one that exists, so this fails until layer 1 has been created. The
    // count of 1 further down shows that loading filled that layer and added none.
    EXPECT_FALSE(other.LoadKavelAnimationLayer(path.c_str(), 1));
    other.CreateLayer(1, "Empty");
    EXPECT_FALSE(other.LoadKavelAnimationLayer(path.c_str(), -1));
    ASSERT_TRUE(other.LoadKavelAnimationLayer(path.c_str(), 1));
    const std::vector<Point3> after = places(other);
    for (size_t i = 0; i < before.size(); ++i) EXPECT_LT(Length(after[i] - before[i]), 0.01f) << i;
    EXPECT_EQ(other.NumLayers(), 1);

    // Overwrites the layer's file, which must have been loaded by now. Layer 1 is still on while
    // the base is saved, and is switched off below so that the base alone is compared.
    ASSERT_TRUE(rig.SaveKavelBaseAnimationLayer(path.c_str(), 0, nullptr, 0, nullptr));
    KavMaster& third = MakeRig();
    ASSERT_TRUE(third.LoadKavelBaseAnimationLayer(path.c_str(), false, false, false, 0, false, 0, nullptr, 0,
                                                  nullptr));
    rig.SetLayerActive(1, false);
    const std::vector<Point3> base = places(rig), loaded = places(third);
    for (size_t i = 0; i < base.size(); ++i) EXPECT_LT(Length(loaded[i] - base[i]), 0.01f) << i;
}

}  // namespace
}  // namespace kavel
