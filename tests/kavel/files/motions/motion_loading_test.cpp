// Motion and footstep files on rigs of other builds and heights.
#include <filesystem>
#include <random>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/modes/editing_aids.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/edit/animate.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/former_motion.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/files/motions/motion_files.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

TEST_F(MotionFiles, MoveRigsOfOtherHeights) {
    for (const bool walks : {false, true}) {
        KavMaster& model = walks ? MakeWalkingRig() : MakeMovingRig();
        if (walks) model.SetEulerActive(part::Turn, 1);  // its path has handles
        if (walks) model.CreateLayer(1, "upper");
        Save(model);
        const SeenMotion wanted(model);
        // Motion grows with height: against the model's 180, a rig of 240 moves 4/3 as far and one
        // of 120 only 2/3. The tolerance grows too, to 3.6 for the rig of 240.
        for (const float height : {180.f, 240.f, 120.f}) {
            SCOPED_TRACE((walks ? "walking " : "in free form ") + std::to_string(height));
            // Stands away from the origin, so the load has to bring the rig to where the motion
            // begins.
            KavMaster& rig = MakeRig({.height = height}, {50, 20, 0});
            ExpectStepUndoable(rig, [&] { EXPECT_TRUE(Load(rig)); });
            const SeenMotion found(rig);
            ExpectScaled(found, wanted, height / 180, 0.015f * height);
            // The start itself isn't scaled. Whatever its height, the rig begins at the model's y.
            EXPECT_NEAR(found.start.y, wanted.start.y, 0.5f);
            // The walking file has a second layer, so the footsteps are looked up on the base and
            // not on whichever layer is current.
            if (walks) ExpectSoundGait(GetBaseLayer(*rig.records.record));
        }
    }
}

// The gait's keys beside it lead there and back.
TEST_F(MotionFiles, MoveRigsOfOtherHeightsIntoACrouchAsSmoothly) {
    for (const int frame : {62, 64, 70, 80}) {
        KavMaster& model = MakeWalkingRig(8);
        INode* body = model.GetNode(part::Horizontal, 0);
        const int time = frame * GetTicksPerFrame();
        // Puts the body 35 lower than the gait has it at this time, with a key of its own between
        // those of the gait.
        model.SetKavelPosition(body->WorldMatrix(time).Translation() - Point3(0, 0, 35), time, body, 1);
        Save(model);
        // Both motions have to be taken with the same arguments, or ExpectScaled would compare
        // different stretches.
        const SeenMotion wanted(model, 50, 40);
        for (const float height : {240.f, 120.f}) {
            SCOPED_TRACE(std::to_string(height) + " at frame " + std::to_string(frame));
            KavMaster& rig = MakeRig({.height = height});
            ASSERT_TRUE(Load(rig));
            ExpectScaled(SeenMotion(rig, 50, 40), wanted, height / 180, 0.02f * height);
        }
    }
}

// Not with the wide steps of a giant, nor with what was seen before.
TEST_F(MotionFiles, OfFootstepsAloneMoveRigsOfOtherHeightsToo) {
    const std::string steps = TemporaryFolder() + "/steps.stp";
    KavMaster& model = MakeRig();
    model.AddMultipleFootprints(*GetMultFprintParams(Running));
    // Follows the footprints, as it makes the keys for the steps that were just added.
    model.NewFootprintKeys();
    ASSERT_TRUE(model.SaveStpFile(steps.c_str()));
    const SeenMotion wanted(model);
    const auto expectSame = [&](KavMaster& rig, float height, float tolerance) {
        SCOPED_TRACE(height);
        ASSERT_TRUE(rig.LoadStpFile(steps.c_str(), true, false, false, false, false, false, false, false,
                                    false, false, nullptr, nullptr));
        ExpectScaled(SeenMotion(rig), wanted, height / 180, tolerance);
    };
    // The last is a figure in metres: it moves by a hundredth of the model's way, with a tolerance
    // of 0.018.
    for (const float height : {260.f, 90.f, 1.8f})
        expectSame(MakeRig({.height = height}), height, 0.01f * height);
    KavMaster& other = MakeMovingRig();
    // The result is dropped on purpose. The call has the leg worked out at one second, and the
    // load must not start from that pose.
    other.GetNode(part::RightLeg, 0)->WorldMatrix(TicksPerSecond);
    expectSame(other, 180, 0.01f);
}

TEST_F(MotionFiles, WithoutKeysLeaveRigsAsTheyAreNowWhateverTimeWasSeenLast) {
    Save(MakeRig());
    KavMaster& rig = MakeMovingRig();
    INode* const hand = rig.GetNode(part::LeftArm, 3);
    const Point3 place = hand->WorldMatrix(0).Translation();
    // Does two things: it shows that the hand moves by more than 5, and it makes one second the
    // time that was seen last. After the load, the hand must stand where it was at time 0 all the
    // same.
    ASSERT_GT(Length(hand->WorldMatrix(TicksPerSecond).Translation() - place), 5);
    ASSERT_TRUE(Load(rig));
    EXPECT_LT(Length(hand->WorldMatrix(0).Translation() - place), 0.01f);
}

TEST_F(MotionFiles, MoveRigsBeforeFrameZero) {
    KavMaster &model = MakeRig(), &rig = MakeRig();
    SkeletonRecord& record = *model.records.record;
    // Both flags are set, the one of the record and the one of its footsteps, since the record is
    // filled by hand here.
    record.freeForm = record.footsteps.allFreeForm = 1;
    std::mt19937 random(1);
    // Keys a random pose at two seconds and at one second before zero. The seed is fixed, so each
    // run keys the same poses.
    for (int time : {-2 * TicksPerSecond, -TicksPerSecond}) {
        PoseAtRandom(record, random);
        KeyAllParts(record, time);
    }
    // The keys went straight into the record, so what was worked out before no longer holds and
    // must be done anew before the model is seen.
    model.evaluation.evalValid = 0;
    Save(model);
    ASSERT_TRUE(Load(rig));
    ExpectScaled(SeenMotion(rig, -60), SeenMotion(model, -60), 1, 0.01f);
}

TEST_F(MotionFiles, MoveDwarfsAndGiantsAlike) {
    for (const bool inFreeForm : {false, true}) {
        KavMaster& model = MakeRig();
        SetFootsteps(*model.records.record, Running, 4);
        GenerateFootstepAnimation(*model.records.record);
        if (inFreeForm) model.ConvertToFreeForm(false);
        Save(model);
        for (const int legLinks : {3, 4}) {
            // The measure is a rig of usual height with the same number of leg links that loaded
            // the same file, not the model. Thus only the height differs between the two that are
            // compared.
            KavMaster& usual = MakeRig({.legLinks = legLinks});
            ASSERT_TRUE(Load(usual));
            const SeenMotion wanted(usual);
            // These are scales of 1/9 and 5, with tolerances of 0.1 and 4.5.
            for (const float height : {20.f, 900.f}) {
                SCOPED_TRACE((inFreeForm ? "in free form " : "running ") + std::to_string(height));
                KavMaster& rig = MakeRig({.height = height, .legLinks = legLinks});
                ASSERT_TRUE(Load(rig));
                ExpectScaled(SeenMotion(rig), wanted, height / 180, 0.005f * height);
            }
        }
    }
}

TEST_F(MotionFiles, BendLegsWithAnglesAlikeOnAllHeights) {
    KavMaster& model = MakeRig();
    // Comes before the footprints, so that the keys made for them already find the legs on angles.
    for (const int leg : {part::LeftLeg, part::RightLeg}) model.SetEulerActive(leg, 1);
    model.AddMultipleFootprints(*GetMultFprintParams(Running));
    model.NewFootprintKeys();
    Save(model);
    KavMaster& rig = MakeRig({.height = 360});
    ASSERT_TRUE(Load(rig));
    // A rig of 360 is twice as high as the model, so it moves twice as far.
    ExpectScaled(SeenMotion(rig), SeenMotion(model), 2, 1);
}

// The way of a hand that is held leads along its handles, on every scale and in every direction.
TEST_F(MotionFiles, SlideHeldHandsAlikeOnAllHeights) {
    KavMaster& model = MakeMovingRig();
    INode* hand = model.GetNode(part::RightArm, 3);
    for (const Point3 way : {Point3(0, 0, 30), Point3(15, -10, 40), Point3(20, 5, 30)}) {
        // The time comes from the x of the way: 0 gives the start, 15 three quarters of a second
        // and 20 a full second. The keys are thus set in rising order.
        const int time = int(way.x) * TicksPerSecond / 20;
        model.SetKavelPosition(hand->WorldMatrix(time).Translation() + way, time, hand, 1);
        model.SetSlidingKey(time, hand);
    }
    model.SetEulerActive(part::RightArm, 0);
    Save(model);
    KavMaster& rig = MakeRig({.height = 18});
    ASSERT_TRUE(Load(rig));
    ExpectScaled(SeenMotion(rig), SeenMotion(model), 0.1f, 0.01f);

    EnterMoveAllMode(rig);
    // Turns the whole rig by 1.5 radians about the vertical axis while the mode is on.
    RotateWholeRig(rig, QFromAngAxis(1.5f, Point3(0, 0, 1)));
    rig.evaluation.evalValid = 0;
    // Taken while the mode still adds the turn. Collapsing puts the turn into the motion itself,
    // which must not change what is seen.
    const SeenMotion turned(rig);
    EXPECT_TRUE(rig.CollapseMoveAllMode(false));
    ExpectScaled(SeenMotion(rig), turned, 1, 0.01f);
    ExitMoveAllMode(rig);
}

// One that nothing carries lies in the scene, also where a hand has put it down.
TEST_F(MotionFiles, LeavePropsBesideTheRigOnAllHeights) {
    // The way from body to prop at one second, the time of the second key. As a difference it
    // doesn't depend on where the rig stands, which matters because the model is at 500, 100.
    const auto wayToProp = [](KavMaster& rig) {
        const auto place = [&](int part) {
            return rig.GetNode(part, 0)->WorldMatrix(TicksPerSecond).Translation();
        };
        return place(part::Prop1) - place(part::Horizontal);
    };
    for (const int before : {NoPropParent, PropOnRightHand}) {
        KavMaster& model = MakeRig({.props = {1, 0, 0}}, {500, 100, 0});
        for (const int part : {part::Horizontal, part::Prop1})
            for (const int time : {0, TicksPerSecond})
                model.SetKey(time, model.GetNode(part, 0), true, true, true);
        auto& keys = model.records.record->props[0].keys.records;
        // Both keys are set to 0 first. Then only the first takes the space under test, so the
        // second is the same in both rounds.
        for (PropKeyRecord& key : keys.EditAll()) key.posSpace = key.rotSpace = 0;
        keys.Edit(0).posSpace = before;
        // Takes the prop away from where it was keyed, so that a prop which stays at its first
        // place is noticed.
        keys.Edit(1).points[0] += Point{20, 60, 10, 0};
        Save(model);
        for (const float height : {360.f, 1.8f}) {
            KavMaster& rig = MakeRig({.height = height, .props = {1, 0, 0}});
            ASSERT_TRUE(Load(rig));
            // The way from the body shrinks or grows with the figure: twice as long at 360 and a
            // hundredth at 1.8, where the tolerance is 0.0018.
            EXPECT_LT(Length(wayToProp(rig) - wayToProp(model) * (height / 180)), 0.001f * height) << before;
        }
    }
}

TEST_F(MotionFiles, LeaveTheWayBetweenAnglesToTheRigThatSavedThem) {
    KavMaster& rig = MakeWalkingRig();
    // Comes before the angles are switched on and the extra keys are set, so both belong to the
    // free form motion that is saved.
    rig.ConvertToFreeForm(false);
    for (const int leg : {part::LeftLeg, part::RightLeg}) {
        rig.SetEulerActive(leg, 1);
        for (const int frame : {22, 33, 44})
            rig.SetKey(frame * GetTicksPerFrame(), rig.GetNode(leg, 0), true, true, true);
    }
    const SeenMotion before(rig);
    Save(rig);
    // The rig reads its own file. Nothing is scaled, so a tolerance of 0.01 is enough.
    ASSERT_TRUE(Load(rig));
    ExpectScaled(SeenMotion(rig), before, 1, 0.01f);
}

// It isn't in the file, and sways anew.
TEST_F(MotionFiles, SwayATailWithAnglesAsOneWithout) {
    Save(MakeWalkingRig());
    // Two rigs with the same tail load the same file, and only one of them has angles on it.
    KavMaster &rig = MakeRig({.tailLinks = 2}), &other = MakeRig({.tailLinks = 2});
    other.SetEulerActive(part::Tail, 1);
    for (KavMaster* loading : {&rig, &other}) ASSERT_TRUE(Load(*loading));
    INode *tip = rig.GetNode(part::Tail, 1), *otherTip = other.GetNode(part::Tail, 1);
    // Compares at the times of the keys alone. Between them, angles and quaternions may take
    // different ways.
    for (const Key& key : rig.records.record->tail.keys.track->keys) {
        const Point3 place = tip->WorldMatrix(key.time).Translation();
        EXPECT_LT(Length(otherTip->WorldMatrix(key.time).Translation() - place), 0.01f) << key.time;
    }
}

TEST_F(MotionFiles, LeaveBodiesWhereTheyWereWhenOnlyTheirBalanceDiffers) {
    KavMaster& model = MakeMovingRig();
    const auto feetAndHead = [this](KavMaster& rig) {
        return std::array{PlaceOf(rig.GetNode(part::LeftLeg, 2)), PlaceOf(rig.GetNode(part::Head, 0))};
    };
    for (int leg : {part::LeftLeg, part::RightLeg}) model.SetPlantedKey(0, model.GetNode(leg, 0));
    // Taken after the feet are planted and before the balance is changed. Both the model and the
    // rig that loads its file are held against it.
    const auto before = feetAndHead(model);
    EnterFigureMode(model);
    // On only while the body is moved. The switch is shared by all rigs, so it is put back at
    // once.
    modeSwitches.rubberBandMode = 1;
    model.SetKavelPosition(Point3(18, 25, 90), 0, model.GetNode(part::Horizontal, 0), 0);
    modeSwitches.rubberBandMode = 0;
    ExitFigureMode(model, false);
    Save(model);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    for (KavMaster* shown : {&model, &rig})
        for (int i = 0; i < 2; ++i) EXPECT_LT(Length(feetAndHead(*shown)[i] - before[i]), 0.1f);
}

// The legs are too short for how the body or the foot was moved.
TEST_F(MotionFiles, LeaveFeetHangingWhereTheyDid) {
    const int time = 10 * GetTicksPerFrame();
    for (const bool inFreeForm : {false, true}) {
        SCOPED_TRACE(inFreeForm);
        KavMaster& model = MakeRig();
        model.AddMultipleFootprints(*GetMultFprintParams(Walking));
        model.NewFootprintKeys();
        if (inFreeForm) model.ConvertToFreeForm(false);
        // With footsteps the body is pulled away from its feet, and in free form the right foot is
        // pulled away from the body.
        INode* moved = inFreeForm ? model.GetNode(part::RightLeg, 2) : model.GetNode(part::Horizontal, 0);
        const Point3 place = moved->WorldMatrix(time).Translation();
        model.SetKavelPosition(place + Point3(-10, 15, 0), time, moved, 1);
        Save(model);
        KavMaster& rig = MakeRig({.height = 360});
        ASSERT_TRUE(Load(rig));
        ExpectScaled(SeenMotion(rig), SeenMotion(model), 2, 0.5f);
        const FootprintTrack &steps = rig.records.record->footsteps,
                             &former = model.records.record->footsteps;
        // The footsteps must be scaled with the motion: one at x = 10 belongs at 20 on a rig twice
        // as high.
        for (int i = 0; i < steps.count; ++i)
            EXPECT_NEAR(steps.positions[i].x, 2 * former.positions[i].x, 0.01f);
    }
}

TEST_F(MotionFiles, StayAsTheyAreOnRoundedLengths) {
    KavMaster& model = MakeWalkingRig(8);
    INode* foot = model.GetNode(part::RightLeg, 2);
    // Far out of reach for a rig of 180. Such a distance makes the smallest error of scale
    // visible.
    model.SetKavelPosition(foot->WorldMatrix(0).Translation() + Point3(-1400, 0, 0), 0, foot, 1);
    Save(model);
    // The true scale is about 1.0000056. Over 1400 units that makes about 0.008, which stays
    // within the tolerance of 0.02, so the motion is expected as if unscaled.
    KavMaster& rig = MakeRig({.height = 180.001f});
    ASSERT_TRUE(Load(rig));
    ExpectScaled(SeenMotion(rig), SeenMotion(model), 1, 0.02f);
}

TEST_F(MotionFiles, MarkFootstepsThatALegKeyRestsOn) {
    KavMaster& model = MakeWalkingRig();
    INode* foot = model.GetNode(part::RightLeg, 2);
    // Two frames into the second step of the right foot, when it stands. Index 0 is the right side
    // and 1 the left, as in the tests that take the left foot from index 1.
    const int standing = model.records.record->footsteps.sideLists[0][1].start + 2 * GetTicksPerFrame();
    model.SetKavelPosition(foot->WorldMatrix(standing).Translation() + Point3(0, 0, 5), standing, foot, 1);
    Save(model);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    const BitArray &marked = model.records.record->footsteps.keyedSteps,
                   &loaded = rig.records.record->footsteps.keyedSteps;
    // Exactly one step has to be marked on the model, or the loop below could compare nothing but
    // cleared bits.
    ASSERT_EQ(marked.CountSet(), 1);
    for (int i = 0; i < marked.Size(); ++i) EXPECT_EQ(loaded.Test(i), marked.Test(i)) << i;
}

TEST_F(MotionFiles, ReachFootstepsThatStayWhereTheyAre) {
    Save(MakeWalkingRig());
    KavMaster& rig = MakeRig({.height = 120});
    // With this off, the steps stay where the rig of 180 made them, and the shorter legs of a rig
    // of 120 have to reach them.
    modeSwitches.ScaleStrideMode = 0;
    // Not fatal, so that the shared switch below is set back even when the load fails.
    EXPECT_TRUE(Load(rig));
    modeSwitches.ScaleStrideMode = 1;
    ExpectSoundGait(*rig.records.record);
}

// The body comes down for a foot that was put too far behind, and the foot rolls.
TEST_F(MotionFiles, StretchLegsAlikeOnAllHeights) {
    KavMaster& model = MakeWalkingRig(8);
    INode* foot = model.GetNode(part::LeftLeg, 2);
    const int time = model.records.record->footsteps.sideLists[1][1].start;
    // Puts the left foot 40 to the side and 25 along y from its place, right at the start of its
    // second step.
    model.SetKavelPosition(foot->WorldMatrix(time).Translation() + Point3(-40, 25, 0), time, foot, 1);
    Save(model);
    const SeenMotion wanted(model);
    for (const float height : {120.f, 240.f}) {
        KavMaster& rig = MakeRig({.height = height});
        ASSERT_TRUE(Load(rig));
        ExpectScaled(SeenMotion(rig), wanted, height / 180, 0.05f * height);
    }
}

TEST_F(MotionFiles, LeaveFeetPlantedOnLegsOfAnyBuild) {
    for (const int legLinks : {3, 4}) {
        KavMaster& rig = MakeRig({.legLinks = legLinks});
        // The foot is the last link of the leg: index 2 of three links or 3 of four.
        INode* foot = rig.GetNode(part::LeftLeg, legLinks - 1);
        for (const int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, foot);
        Save(rig);
        ASSERT_TRUE(Load(rig));
        for (const LimbKeyRecord& key : rig.records.record->legs[1].keys.records) {
            // A planted key must stay one after saving and loading: fully held, and in the same
            // space.
            EXPECT_EQ(key.ikBlend, 1) << legLinks;
            EXPECT_EQ(key.ikSpace, kObjectSpace) << legLinks;
        }
    }
}

TEST_F(MotionFiles, BringABodyWithoutKeysToItsPlantedFeet) {
    KavMaster& model = MakeRig({}, {70, 20, 0}, 90);
    // Only the feet get keys. The body has none, so the load has to find its place from them: the
    // rig that loads stands elsewhere and faces another way.
    for (const int leg : {part::LeftLeg, part::RightLeg}) model.SetPlantedKey(0, model.GetNode(leg, 2));
    for (const bool onLayer : {false, true}) {
        if (onLayer) model.CreateLayer(1, "wave");  // the current one from now on
        Save(model);
        // Whatever saving adds for the body goes into the file. The model itself must not be given
        // keys by being saved.
        EXPECT_TRUE(GetBaseLayer(*model.records.record).turnKeys.records.empty()) << "of the file alone";
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(Load(rig));
        // Hands are checked along with feet, so the whole figure has to arrive and not just the
        // limbs with keys.
        for (const int limb : kLimbs)
            EXPECT_LT(Length(PlaceOf(rig.GetNode(limb, 2)) - PlaceOf(model.GetNode(limb, 2))), 0.1f)
                << limb << onLayer;
    }
}

TEST_F(MotionFiles, InMetresMoveRigsInCentimetres) {
    KavMaster& model = MakeWalkingRig(4, {.height = 1.8f});
    Save(model);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    // From 1.8 to 180 is a scale of 100. The tolerance of 3 is therefore only 0.03 in the units of
    // the model.
    ExpectScaled(SeenMotion(rig), SeenMotion(model), 100, 3);
}

// Gravity grows with the figure. Under that of another one, a foot seems to have lost its place.
TEST_F(MotionFiles, LandOnTheFeetThatWereKeyedInOtherUnits) {
    KavMaster &model = MakeRig({.height = 1.8f}), &rig = MakeRig();
    SkeletonRecord& record = *model.records.record;
    SetFootsteps(record, Jumping, 2);
    GenerateFootstepAnimation(record);
    // The start of the last footstep, which is the moment of touching down.
    const int landing = record.footsteps.EntryOf(record.footsteps.count - 1).start;
    INode* thigh = model.GetNode(part::LeftLeg, 0);
    const Quat turn = QFromAngAxis(0.4f, Point3(1, 0, 0));
    // Turns the thigh by 0.4 radians at the landing, so there is a key that was set by hand just
    // where the foot meets the ground.
    model.SetKavelRotation(model.GetKavelRotation(landing, thigh, 0) * turn, landing, thigh, true);
    Save(model);
    ASSERT_TRUE(Load(rig));
    const auto &keys = record.legs[1].keys.records, &loaded = rig.records.record->legs[1].keys.records;
    ASSERT_EQ(loaded.size(), keys.size());
    // Compared without a tolerance: a foot that was held at a key must still be held, and a free
    // one must stay free.
    for (std::size_t k = 0; k < keys.size(); ++k) EXPECT_EQ(loaded[k].ikBlend, keys[k].ikBlend) << k;
}

TEST_F(MotionFiles, LeaveFootstepsWhereAFootIsLifted) {
    KavMaster& rig = MakeWalkingRig(4, {.legLinks = 4});
    rig.GetNode(part::RightLeg, 0)->Controller()->ReplaceReference(1, AddBox("Swing", {10, 0, 40}));
    for (const int time : {0, 2 * TicksPerSecond}) rig.SetPlantedKey(time, rig.GetNode(part::RightLeg, 3));
    // A copy, because the load writes to the rig's own list.
    const std::vector<Point> places = rig.records.record->footsteps.positions;
    Save(rig);
    // Asks for the zeroing of heights and not for the figure. The steps must stay in place even
    // though the right foot is held to an object above the ground.
    ASSERT_TRUE(Load(rig, false, true));
    for (std::size_t i = 0; i < places.size(); ++i)
        EXPECT_LT(Distance(rig.records.record->footsteps.positions[i], places[i]), 0.01f) << i;
}

// A place in the world is none on the object that the rig's limb follows.
TEST_F(MotionFiles, MoveLimbsThatFollowObjectsAsOthers) {
    for (const bool walks : {false, true}) {
        KavMaster& model = walks ? MakeWalkingRig() : MakeMovingRig();
        for (const int part : {part::LeftArm, part::LeftLeg})
            for (int time : {0, 2400})
                model.SetPlantedKey(time, model.GetNode(part, part == part::LeftArm ? 3 : 2));
        Save(model);
        // The measure for the other two: a rig that loads the same file and follows nothing.
        KavMaster& alone = MakeRig();
        ASSERT_TRUE(Load(alone));
        KavMaster& holding = MakeRig();
        for (const int part : {part::LeftArm, part::LeftLeg})
            holding.GetNode(part, 0)->Controller()->ReplaceReference(1, AddBox("Ball", {30, 20, 40}));
        ExpectStepUndoable(holding, [&] { EXPECT_TRUE(Load(holding)); });
        ExpectScaled(SeenMotion(holding), SeenMotion(alone), 1, 0.01f);
        // An object that moves would carry them off.
        KavMaster& carried = MakeRig();
        INode* ball = AddBox("Moving", {30, 20, 40});
        // Moves set keys only while animating is on. It is off again before the load, so that
        // nothing else gets keys by accident.
        SetAnimating(true);
        ball->Move(0, Matrix3(), {0, 0, 0});
        // The ball moves over the same span as the planted keys, from 0 to 2400. A limb that still
        // followed it would be off by up to 20, 40 and 30 at the end.
        ball->Move(2400, Matrix3(), {20, 40, 30});
        SetAnimating(false);
        for (const int part : {part::LeftArm, part::LeftLeg})
            carried.GetNode(part, 0)->Controller()->ReplaceReference(1, ball);
        ExpectStepUndoable(carried, [&] { EXPECT_TRUE(Load(carried)); });
        ExpectScaled(SeenMotion(carried), SeenMotion(alone), 1, 0.01f);
    }
}

TEST_F(MotionFiles, LetLimbsFollowPropsThatTheirFigureBrings) {
    KavMaster& model = MakeMovingRig({.props = {1}});
    model.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, model.GetNode(part::Prop1, 0));
    Save(model);
    KavMaster& rig = MakeRig();
    // Loads with the figure, since the rig has no prop of its own to follow.
    ASSERT_TRUE(Load(rig, true));
    // Without this, a missing prop and an unset object would both be null, and the check below
    // would pass.
    ASSERT_TRUE(rig.GetNode(part::Prop1, 0));
    EXPECT_EQ(rig.ik.ikObjects[0], rig.GetNode(part::Prop1, 0));
}

// The oldest ones tell of the figure that they were made for only how long its legs were.
TEST_F(MotionFiles, OfFormerVersionsMoveRigsOfOtherHeights) {
    for (const bool walks : {false, true}) {
        for (const int version : {7, 12, 20, 24, 26, 32, 39, 51}) {
            SCOPED_TRACE(testing::Message() << (walks ? "walking " : "in free form ") << version);
            // Each round begins with a fresh host and makes both of its rigs after this call.
            ResetHost();
            KavMaster& model = walks ? MakeWalkingRig() : MakeRig();
            if (!walks) KeyWhatFormerVersionsStored(model);
            // Takes the place of Save: the model's record is stored in the layout of the given
            // version, and Load reads it from the same path.
            WriteAll(file, StoreAsFormerFile(*model.records.record, version, FormerMotionFile));
            KavMaster& rig = MakeRig({.height = 220});
            ASSERT_TRUE(Load(rig));
            if (walks) ExpectSoundGait(GetBaseLayer(*rig.records.record), LegReach::AsFarAsItGoes);
            // The scale is 220 / 180, about 1.22, with a tolerance of 3.3.
            ExpectScaled(SeenMotion(rig), SeenMotion(model), 220 / 180.f, 0.015f * 220);
        }
    }
}

TEST_F(MotionFiles, BringTheirFigureWhenAsked) {
    KavMaster& model = MakeMovingRig({.height = 150, .tailLinks = 3, .fingers = 3, .fingerLinks = 3});
    SetLayerCount(*model.records.record, 2);
    SkeletonRecord& upper = *model.records.record->layerAbove;
    // A turn of about 0.2 radians about z: the sine of half the angle is 0.1, and its cosine is
    // 0.995.
    upper.tail.current.rotations[0] = {0, 0, 0.1f, 0.995f};
    // The only key of the upper tail, which is why exactly one is expected on the rig after
    // loading.
    KeyAllParts(upper, 0);
    model.SetCurrentLayer(1);
    Save(model);
    const SeenMotion wanted(model);

    // Differs from the model in height, tail and fingers, so each of them has to come from the
    // file.
    KavMaster& rig = MakeRig({.fingers = 2, .fingerLinks = 2});
    ExpectStepUndoable(rig, [&] { EXPECT_TRUE(Load(rig, true)); });
    ExpectScaled(SeenMotion(rig), wanted, 1, 0.02f);
    EXPECT_EQ(rig.GetHeight(), model.GetHeight());
    EXPECT_EQ(rig.GetNumFingers(), 3);
    EXPECT_EQ(rig.GetNumLinks(part::LeftFingers), 3);
    EXPECT_NE(rig.GetNode(part::Tail, 2), nullptr);
    EXPECT_EQ(rig.records.record->layerNumber, 1);
    EXPECT_EQ(rig.records.record->tail.keys.records.size(), 1u);
    // The load must not leave this file behind in the folder.
    EXPECT_FALSE(std::filesystem::exists(TemporaryFolder() + "/tmp.fig"));
}

// The mix is shown in place of it.
TEST_F(MotionFiles, BecomeTheOwnMotionOfARigInMixerMode) {
    Save(MakeWalkingRig());
    KavMaster& rig = MakeRig();
    EXPECT_TRUE(Load(rig));
    // The measure is a rig that loads the same file without being in the mode.
    const SeenMotion wanted(rig);

    KavMaster& mixed = MakeMovingRig();
    mixed.CreateLayer(1, "upper");
    EnterMixerMode(mixed, false);
    ExpectStepUndoable(mixed, [&] { EXPECT_TRUE(Load(mixed)); });
    // The load must not end the mode. The loaded motion can therefore be compared only after
    // leaving it, when the rig's own motion is shown again.
    EXPECT_TRUE(mixed.modes.mixerMode);
    ExitMixerMode(mixed, false);
    // The file has no layers, so the one that the rig had before must be gone.
    EXPECT_EQ(mixed.NumLayers(), 0);
    ExpectScaled(SeenMotion(mixed), wanted, 1, 0.01f);
}

}  // namespace
