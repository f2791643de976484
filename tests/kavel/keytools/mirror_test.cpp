/*
 * Mirrors rigs and compares where their nodes stand before and after. Places lists the nodes in a
 * fixed order and can give each one's partner in its stead; ExpectMirrored takes a plain list
 * before and a swapped one after, and expects them to differ only in the sign of y. Several tests
 * also sample times between keys, as curves have to be mirrored too. Mirroring in place is judged
 * by the centre alone.
 */
#include <random>
#include <vector>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/keytools/ik_keys.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/controllers/control.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class Mirror : public RigTest {
  protected:
    // Where the nodes are at a time; with opposite each at the place of its partner.
    static std::vector<Point3> Places(KavMaster& rig, int time, bool opposite) {
        std::vector<Point3> places;
        const SkeletonRecord& record = *rig.records.record;
        std::vector<int> parts = {part::Horizontal, part::Pelvis,   part::Spine,   part::Head,
                                  part::LeftArm,    part::RightArm, part::LeftLeg, part::RightLeg};
        for (int i = 0; i < GetXtraCount(record); ++i) parts.push_back(XtraIndexToId(i));
        for (int part : parts) {
            // Both kinds of list walk the same parts and take the link count from the unswapped
            // one, so an index means the same in each. That needs a partner with as many links.
            const int shown = opposite ? GetMirrorPart(record, part, -1) : part;
            for (int link = 0; link < GetLinkCount(record, part); ++link)
                places.push_back(rig.GetNode(shown, link)->WorldMatrix(time).Translation());
        }
        return places;
    }

    // The rig is left mirrored, so a caller that goes on works with the mirrored motion.
    static void ExpectMirrored(KavMaster& rig, const std::vector<int>& times, float tolerance) {
        std::vector<std::vector<Point3>> before;
        for (int time : times) before.push_back(Places(rig, time, false));
        ExpectStepUndoable(rig, [&] { EXPECT_TRUE(rig.Mirror()); });
        for (size_t k = 0; k < times.size(); ++k) {
            const std::vector<Point3> after = Places(rig, times[k], true);
            for (size_t i = 0; i < after.size(); ++i) {
                const Point3 place = before[k][i];
                // A left hand at (10, 30, 50) before asks for a right hand at (10, -30, 50)
                // afterwards.
                EXPECT_LT(Length(after[i] - Point3(place.x, -place.y, place.z)), tolerance)
                    << "node " << i << " at " << times[k];
            }
        }
    }
};

TEST_F(Mirror, EveryNodeGoesWhereItsPartnerWas) {
    ExpectMirrored(MakeMovingRig(), {0, TicksPerSecond / 2, TicksPerSecond}, 0.1f);
}

TEST_F(Mirror, PartsWithoutKeysTakeTheirPartnersPose) {
    KavMaster& rig = MakeRig();
    const auto move = [&rig](int part, Point3 step, bool setKey) {
        INode* node = rig.GetNode(part, part == part::LeftLeg ? 2 : 3);
        rig.SetKavelPosition(node->WorldMatrix(0).Translation() + step, 0, node, setKey);
    };
    // Only the right arm gets a key. The left arm and leg keep their new pose without one, so
    // mirroring has to swap poses as well as keys.
    move(part::RightArm, {20, -10, 50}, true);
    move(part::LeftArm, {10, 5, 10}, false);
    move(part::LeftLeg, {5, 0, 8}, false);
    ExpectMirrored(rig, {0}, 0.1f);
}

// As the first key of an arm that comes to be held.
TEST_F(Mirror, ArmsGoAlongThatAreInAnObjectsSpaceWithoutAHold) {
    KavMaster& rig = MakeMovingRig();
    ChangeHoldOfKey(rig, TicksPerSecond, part::RightArm, [](LimbKeyRecord& pose) {
        pose.ikSpace = kObjectSpace;
        pose.ikBlend = 0;
    });
    // The key was changed in its record, so a pose worked out from it earlier must go before
    // places are read.
    ForgetPose(rig);
    ExpectMirrored(rig, {0, TicksPerSecond / 2, TicksPerSecond}, 0.1f);
}

TEST_F(Mirror, KeepsTheCurvesOfABodyInEulerAngles) {
    KavMaster& rig = MakeMovingRig();
    INode* centre = rig.GetNode(part::Horizontal, 0);
    const int times[] = {0, TicksPerSecond / 4, TicksPerSecond / 2, 3 * TicksPerSecond / 4, TicksPerSecond};
    // The empty points only fill the times that get no key, so that path and times share an index.
    const Point3 path[] = {{0, 0, 95}, {}, {40, 30, 95}, {}, {10, 90, 95}};
    for (int i : {0, 2, 4}) rig.SetKavelPosition(path[i], times[i], centre, 1);
    rig.SetEulerActive(part::Turn, 0);
    // The two pointers are the ends of the array, from which the vector of times is built.
    ExpectMirrored(rig, {times, times + 5}, 0.1f);

    // Mirroring in place may turn and shift the path as a whole, so distances from its start are
    // compared rather than places.
    const auto wayFromStart = [&](int time) {
        return Length(centre->WorldMatrix(time).Translation() - centre->WorldMatrix(0).Translation());
    };
    std::vector<float> before;
    for (int time : times) before.push_back(wayFromStart(time));
    EXPECT_TRUE(rig.MirrorInPlace());
    for (int i = 0; i < 5; ++i) EXPECT_NEAR(wayFromStart(times[i]), before[i], 0.05f) << i;
}

TEST_F(Mirror, FootstepsChangeSides) {
    KavMaster& rig = MakeWalkingRig();
    const FootprintTrack& steps = rig.records.record->footsteps;
    // A copy, since mirroring changes the sides in the record itself.
    const std::vector<signed char> sides = steps.sides;
    const int middle = (steps.GetStartTime() + steps.GetEndTime()) / 2;
    ExpectMirrored(rig, {steps.GetStartTime(), middle}, 1);
    for (size_t i = 0; i < sides.size(); ++i) EXPECT_NE(rig.records.record->footsteps.sides[i], sides[i]);
}

// An edit lays all legs onto their footsteps anew.
TEST_F(Mirror, FeetStayOnTheirFootstepsWhenSomethingElseIsKeyed) {
    KavMaster& rig = MakeWalkingRig();
    EXPECT_TRUE(rig.Mirror());
    std::vector<std::vector<Point3>> before;
    for (int frame = 0; frame < 60; frame += 4) before.push_back(Places(rig, frame * 160, false));
    // Sets a key for the spine at frame 20 in the pose it already has, so no node has a reason to
    // move.
    rig.SetKey(20 * 160, rig.GetNode(part::Spine, 0), 0, 0, 0);
    for (int frame = 0; frame < 60; frame += 4) {
        const std::vector<Point3> after = Places(rig, frame * 160, false);
        for (size_t i = 0; i < after.size(); ++i)
            EXPECT_LT(Length(after[i] - before[size_t(frame / 4)][i]), 0.2f)
                << "node " << i << " at " << frame;
    }
}

TEST_F(Mirror, TwiceGivesEveryPoseBack) {
    KavMaster& winged = MakeRig();
    EnterFigureMode(winged);
    INode* wing = winged.CreateXtra(4, "Wing");
    winged.AttachXtra(wing, winged.GetNode(part::LeftArm, 1));
    winged.CreateXtraOpposite(wing, false);
    // The horn gets no partner while the wing has one, so both single and paired extras are
    // mirrored.
    winged.CreateXtra(2, "Horn");
    ExitFigureMode(winged, true);
    SkeletonRecord& record = *winged.records.record;
    record.freeForm = record.footsteps.allFreeForm = 1;
    // The fixed seed gives the same random numbers on every run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int time : {0, TicksPerSecond}) {
        PoseAtRandom(record, random);
        for (int i = 0; i < GetXtraCount(record); ++i)
            for (int link = 0; link < GetLinkCount(record, XtraIndexToId(i)); ++link)
                GetXtra(record, i)->current.rotations[link] = RandomTurn(random, 0.4f);
        // Keying comes last because it stores the pose that stands in the record, with the turns
        // just given to the extras.
        KeyAllParts(record, time);
    }
    winged.evaluation.evalValid = 0;
    KavMaster& held = MakeMovingRig();
    for (int limb : kLimbs)
        for (int time : {0, TicksPerSecond})
            SetIKKeyKindAtTime(held, time, time ? PlantedKey : SlidingKey, limb, -1);

    for (KavMaster* rig : {&winged, &held, &MakeWalkingRig()}) {
        const int times[] = {0, TicksPerSecond / 2, TicksPerSecond};
        std::vector<std::vector<Point3>> before;
        for (int time : times) before.push_back(Places(*rig, time, false));
        ExpectMirrored(*rig, {0, TicksPerSecond / 2, TicksPerSecond}, 0.1f);
        // ExpectMirrored has already mirrored the rig once, so this is the second time. The places
        // are therefore read without swapping partners, both before and after.
        rig->Mirror();
        for (int k = 0; k < 3; ++k) {
            const std::vector<Point3> after = Places(*rig, times[k], false);
            for (size_t i = 0; i < after.size(); ++i) EXPECT_LT(Length(after[i] - before[k][i]), 0.1f) << i;
        }
    }
}

TEST_F(Mirror, InPlaceTheBodyStaysWhereItIsNow) {
    KavMaster& rig = MakeMovingRig();
    INode* centre = rig.GetNode(part::Horizontal, 0);
    const Matrix3 before = centre->WorldMatrix(0);
    ExpectStepUndoable(rig, [&] { EXPECT_TRUE(rig.MirrorInPlace()); });
    const Matrix3 after = centre->WorldMatrix(0);
    EXPECT_LT(Length(after.Translation() - before.Translation()), 0.05f);
    const Point3 a = before.Row(0), b = after.Row(0);
    // The centre's first axis must keep its heading. The cross product of the horizontal parts is
    // 0 when both lie on one line, and the dot product tells ahead from behind: going from (0, 1)
    // to (0, -1) gives a cross of 0 but a dot of -1, which fails.
    EXPECT_NEAR(a.x * b.y - a.y * b.x, 0, 1e-3f);
    EXPECT_GT(a.x * b.x + a.y * b.y, 0);
}

TEST_F(Mirror, InPlaceAWalkWithABentSpineStaysWhereItIs) {
    KavMaster& rig = MakeWalkingRig();
    rig.SetKavelRotation(Quat(0.561f, 0.561f, 0.4305f, 0.4305f), 0, rig.GetNode(part::Spine, 1), 1);
    INode* centre = rig.GetNode(part::Horizontal, 0);
    const Point3 before = centre->WorldMatrix(0).Translation();
    EXPECT_TRUE(rig.MirrorInPlace());
    EXPECT_LT(Length(centre->WorldMatrix(0).Translation() - before), 0.05f);
}

// Its keys know its place on each hand, so that it doesn't jump from one to the other.
TEST_F(Mirror, LeavesPropsInTheHandsThatTakeThem) {
    KavMaster& rig = MakeMovingRig({.props = {1}});
    SkeletonRecord& record = *rig.records.record;
    record.props[0].keys.records.Edit(1).posSpace = PropOnLeftHand;
    // The offsets depend on the hand that holds the prop, so they are worked out after the second
    // key was given to the left one.
    RecomputeAllPropKeyOffsets(record);
    const int time = record.props[0].keys.track->keys[1].time;
    // Measures how far the prop goes in the single tick before its second key, where it changes
    // hands. Anything but a tiny way means that the keys disagree about its place.
    const auto jump = [&] {
        const auto placeAt = [&](int t) { return rig.GetNode(part::Prop1, 0)->WorldMatrix(t).Translation(); };
        return Length(placeAt(time) - placeAt(time - 1));
    };
    EXPECT_LT(jump(), 0.1f);
    rig.Mirror();
    EXPECT_LT(jump(), 0.1f);
    // So it is when one arm grows.
    EnterFigureMode(rig);
    INode* const arm = rig.GetNode(part::RightArm, 1);
    // One arm becomes half as long again after the offsets were worked out, so they have to be
    // brought up to date for the prop to stay still.
    rig.SetKavelScale(1, ScaleValue(Point3(1.5f, 1, 1)), 0, arm);
    ExitFigureMode(rig, true);
    EXPECT_LT(jump(), 0.1f);
}

TEST_F(Mirror, IsRefusedInFigureMode) {
    KavMaster& rig = MakeMovingRig();
    // Sets the flag alone, without entering the mode, so the refusal has to go by this flag.
    rig.records.record->figureMode = 1;
    const RigImage before(rig);
    EXPECT_FALSE(rig.Mirror());
    ExpectSame(before, RigImage(rig));
}

}  // namespace
}  // namespace kavel
