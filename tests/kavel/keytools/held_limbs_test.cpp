// Hands and feet are held by keys while the rest of the body moves.
#include <functional>
#include <vector>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/ik_key_kinds.h"
#include "kavel/keytools/ik_keys.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_key_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/part_moves.h"
#include "kavel/workbench/key_reducer.h"
#include "platform/host/controllers/control.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace kavel {
namespace {

// The tests take a snapshot with Pose, make an edit, take another and measure with Farthest how
// far the nodes went apart. Where rotation matters too, they compare whole matrices with Equals.
class HeldLimbs : public RigTest {
  protected:
    // Links without a node are left out, so an index by itself says nothing of part or link. It
    // only fits another list taken with the same nodes.
    static std::vector<Matrix3> Pose(KavMaster& rig, int time) {
        std::vector<Matrix3> nodes;
        for (int part = -1; NextPartId(*rig.records.record, part);)
            for (int link = 0; link < GetLinkCount(*rig.records.record, part); ++link)
                if (INode* node = rig.GetNode(part, link)) nodes.push_back(node->WorldMatrix(time));
        return nodes;
    }
    // Compares places and not rotations, so a turn shows only where it moves other nodes. The loop
    // runs over a, hence b must be at least as long; two empty lists give 0.
    static float Farthest(const std::vector<Matrix3>& a, const std::vector<Matrix3>& b) {
        float farthest = 0;
        for (size_t i = 0; i < a.size(); ++i)
            farthest = std::max(farthest, Length(a[i].Translation() - b[i].Translation()));
        return farthest;
    }
};

TEST_F(HeldLimbs, ChangeTheirKindWithoutAChangeOfPose) {
    KavMaster& rig = MakeMovingRig();
    for (int limb : kLimbs) {
        for (int time : {0, TicksPerSecond}) {
            // Taken once for five changes of kind, so errors that add up from one change to the
            // next must stay below 0.01 in sum as well.
            const std::vector<Matrix3> before = Pose(rig, time);
            for (int kind : {SlidingKey, FreeKey, PlantedKey, SlidingKey, FreeKey}) {
                // Evaluates the rig at half a second before the edit at one second, so the pose
                // last computed is another one. For time 0 the half is 0 as well.
                Pose(rig, time / 2);  // the one shown does not matter
                SetIKKeyKindAtTime(rig, time, kind, limb, -1);
                EXPECT_LT(Farthest(before, Pose(rig, time)), 0.01f) << limb << " at " << time << ", " << kind;
            }
        }
    }
    // Where each link has keys of its own, the others stay as the hold bends them when the last one lets go.
    for (int limb : kLimbs) {
        constexpr int between = TicksPerSecond / 2;
        rig.SetSeparateTracks(limb, true);
        for (int time : {0, TicksPerSecond}) SetIKKeyKindAtTime(rig, time, SlidingKey, limb, -1);
        const std::vector<Matrix3> before = Pose(rig, between);
        rig.SetFreeKey(between, rig.GetNode(limb, GetLinkCount(*rig.records.record, limb) - 1));
        EXPECT_LT(Farthest(before, Pose(rig, between)), 0.01f) << limb << " lets go";
    }
}

TEST_F(HeldLimbs, StayInTheSceneOrOnAnObjectWhileTheBodyMoves) {
    KavMaster& rig = MakeRig();
    SkeletonRecord& record = *rig.records.record;
    record.freeForm = record.footsteps.allFreeForm = 1;
    // The keys are written to the record and not through the rig, so evalValid is cleared
    // afterwards to have the next pose computed from them.
    for (int time : {0, TicksPerSecond}) KeyAllParts(record, time);
    rig.evaluation.evalValid = 0;
    INode* body = rig.GetNode(part::Horizontal, 0);
    rig.SetKavelPosition(PlaceOf(body) + Point3(6, 3, -5), TicksPerSecond, body, 1);

    INode* cart = AddBox("Cart", {0, 0, 0});
    const AnimateScope animate(true);
    Matrix3 moved = RotateZMatrix(0.1f);
    moved.SetTranslation(Point3(4, -2, 3));
    cart->SetWorldMatrix(0, Matrix3());
    cart->SetWorldMatrix(TicksPerSecond, moved);
    for (int limb : kLimbs) {
        SCOPED_TRACE(limb);
        INode* end = rig.GetNode(limb, GetLinkCount(*rig.records.record, limb) - 1);
        // Multiplying by the inverse of the carrier's matrix gives the end's place in the
        // carrier's own space. It has to match the one at 0, rotation included, at six times a
        // fifth of a second apart: still in the scene, or travelling and turning with the cart.
        const auto expectHeld = [&](INode* carrier) {
            const auto place = [&](int t) { return end->WorldMatrix(t) * Inverse(carrier->WorldMatrix(t)); };
            const Matrix3 first = place(0);
            for (int t = 0; t <= TicksPerSecond; t += TicksPerSecond / 5)
                EXPECT_TRUE(place(t).Equals(first, 0.01f)) << "to " << carrier->Name() << " at " << t;
        };
        for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, end);
        expectHeld(core->Root());

        core->Select(rig.GetNode(limb, 0));
        // SetOsObject names no limb and works on the selection made just before. Both key times
        // are compared, as the cart stands elsewhere at each and the limb must not move when it
        // changes its space.
        const std::vector<Matrix3> before[] = {Pose(rig, 0), Pose(rig, TicksPerSecond)};
        rig.SetOsObject(cart);
        EXPECT_LT(Farthest(before[0], Pose(rig, 0)), 0.01f);
        EXPECT_LT(Farthest(before[1], Pose(rig, TicksPerSecond)), 0.01f);
        // Removes the limb's key at one second and plants the one at 0 again. That single key has
        // to carry the limb with the cart through the whole second.
        SetPartKey(rig, TicksPerSecond, {.part = limb, .link = 0, .removes = true});
        rig.SetPlantedKey(0, end);
        expectHeld(cart);
    }
}

TEST_F(HeldLimbs, AreFreeOnceTheirLastKeyIsGone) {
    KavMaster& rig = MakeRig();
    INode* const hand = rig.GetNode(part::LeftArm, 3);
    rig.SetKey(0, rig.GetNode(part::Horizontal, 0), 1, 1, 1);
    rig.SetPlantedKey(0, hand);
    // The key that held the hand goes, and a plain one is set at the same time. With no other key
    // to take a hold from, it must come out with a blend of 0.
    SetPartKey(rig, 0, {.part = part::LeftArm, .link = 0, .removes = true});
    rig.SetKey(0, hand, 0, 0, 0);
    const auto& keys = GetLimbRecordOfPart(*rig.records.record, part::LeftArm)->keys.records;
    ASSERT_EQ(keys.size(), 1u);
    EXPECT_EQ(keys[0].ikBlend, 0);
}

// Between its keys the body goes another way after some edits. Hands and feet that let go start from there.
TEST_F(HeldLimbs, AreSolvedForTheWayThatTheBodyGoes) {
    // Records each frame as the edit left it, then has the keys of held limbs solved again. If the
    // edit already solved them for the way the body goes now, nothing changes; keys still made for
    // the old way would jump here.
    const auto expectSolved = [&](KavMaster& rig, const char* edit) {
        std::vector<std::vector<Matrix3>> shown;
        const int frame = 160, end = GetMotionEndTime(*rig.records.record);
        for (int t = 0; t <= end; t += frame) shown.push_back(Pose(rig, t));
        UpdateAllIKObjectKeys(rig);
        for (int t = 0; t <= end; t += frame)
            EXPECT_LT(Farthest(shown[t / frame], Pose(rig, t)), 0.01f) << edit << ", frame " << t / frame;
    };
    KavMaster& walker = MakeWalkingRig(6);
    KavSlaveControl& path = *GetTrackControl(walker, part::Horizontal, 0);
    RigKeyRecord key;
    path.ReadKey(4, &key);
    key.tension = 0;
    path.WriteKey(4, &key);
    expectSolved(walker, "a key's tension");
    walker.SetEulerActive(part::Turn, 0);
    expectSolved(walker, "angles in place of quaternions");
    walker.SetPlantedKey(GetMotionEndTime(*walker.records.record) / 2, walker.GetNode(part::RightArm, 0));
    FootprintTrack& steps = walker.records.record->footsteps;
    for (int step = 0; step < steps.count; ++step) steps.startSelected.Set(step), steps.endSelected.Set(step);
    walker.BendFootprints(0.3f);
    expectSolved(walker, "bent footsteps");

    KavMaster& dancer = MakeMovingRig();
    KavSlaveControl& turn = *GetTrackControl(dancer, part::Turn, 0);
    // The limbs are planted at a sixth and at half a second, on both sides of this key at a third.
    // They meet the changed turn before and behind it once the key at 0 is deleted.
    turn.AddNewKey(TicksPerSecond / 3, ADD_INTERPOLATED);
    for (int limb : kLimbs)
        for (int time : {TicksPerSecond / 6, TicksPerSecond / 2})
            dancer.SetPlantedKey(time, dancer.GetNode(limb, 0));
    turn.DeleteKeyAtTime(0);
    expectSolved(dancer, "a deleted key");
    KeyReducerFilter reducer;
    reducer.tolerance = reducer.COMTolerance = 90;
    reducer.ReduceAll({&turn});
    expectSolved(dancer, "fewer keys");
}

TEST_F(HeldLimbs, KeepStillWhateverTheyDoBeforeAndAfter) {
    constexpr int STEP = TicksPerSecond / 3, FROM = STEP, TO = 2 * STEP, END = 3 * STEP;
    for (const bool onObject : {true, false}) {
        KavMaster& rig = MakeRig();
        SkeletonRecord& record = *rig.records.record;
        record.freeForm = record.footsteps.allFreeForm = 1;
        for (int time : {0, FROM, TO, END}) KeyAllParts(record, time);
        rig.evaluation.evalValid = 0;
        INode* box = AddBox("Box", {0, 0, 0});
        // Turned by 2.5 radians and away from the origin, so mixing up the box's space with the
        // scene's gives a clearly different place.
        Matrix3 turned = RotateZMatrix(2.5f);
        turned.SetTranslation({20, 30, 50});
        box->SetWorldMatrix(0, turned);
        for (int limb : kLimbs) {
            SCOPED_TRACE((onObject ? "on a box, limb " : "in the scene, limb ") + std::to_string(limb));
            INode* end = rig.GetNode(limb, GetLinkCount(record, limb) - 1);
            for (int time : {0, END}) {
                Quat turn;
                // The end is turned one way at 0 and the other way at END. A smooth curve through
                // the four keys could carry some of that turn into the span between the planted
                // ones, where the limb has to rest.
                turn.SetEuler(0.3f, time ? 0.5f : -0.5f, 0);
                rig.SetKavelRotation(turn, time, end, 1);
            }
            core->Select(end);
            if (onObject) rig.SetOsObject(box);
            for (int time : {FROM, TO}) rig.SetPlantedKey(time, end);
            const Matrix3 held = end->WorldMatrix(FROM);
            for (int t = FROM; t <= TO; t += STEP / 5)
                EXPECT_TRUE(end->WorldMatrix(t).Equals(held, 0.01f)) << "at " << t;

            const Matrix3 digit = rig.GetNode(limb + 2, 0)->WorldMatrix(FROM);
            core->SetTime(FROM);
            // The drag is given neither node nor time: it edits the selected end at the time set
            // just before. This scope ends with each round, so the next limb is set up without it.
            const AnimateScope animate(true);
            ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {{0, 0, 4}}));
            rig.evaluation.evalValid = 0;
            Matrix3 up;
            up.SetTranslation({0, 0, 4});
            // The lift is multiplied on the right and so applies in the scene: z grows by 4 and
            // the rotation stays.
            EXPECT_TRUE(end->WorldMatrix(FROM).Equals(held * up, 0.01f)) << "dragged";
            EXPECT_TRUE(rig.GetNode(limb + 2, 0)->WorldMatrix(FROM).Equals(digit * up, 0.01f)) << "dragged";
        }
    }
}

// At the key they may not reach their place. They can still be moved there, also by little.
TEST_F(HeldLimbs, StayPlantedPastAKeyThatChangesNothing) {
    constexpr int STEP = TicksPerSecond / 3;
    for (const float rise : {0.f, 15.f}) {  // of the body: then they don't reach their place
        KavMaster& rig = MakeRig();
        INode* body = rig.GetNode(part::Horizontal, 0);
        const Point3 start = PlaceOf(body);
        for (const int time : {0, STEP, 3 * STEP}) rig.SetKavelPosition(start, time, body, 1);
        rig.SetKavelPosition(start + Point3(0, 0, rise), 2 * STEP, body, 1);
        INode* foot = rig.GetNode(part::LeftLeg, 2);
        const Point3 place = PlaceOf(foot);
        rig.SetFreeKey(0, foot);
        rig.SetKavelPosition(place + Point3(20, 0, 0), STEP, foot, 1);
        rig.SetSlidingKey(STEP, foot);
        rig.SetPlantedKey(3 * STEP, foot);
        std::vector<Point3> before;
        const auto placeAt = [&](int t) { return foot->WorldMatrix(t).Translation(); };
        for (int t = STEP; t <= 3 * STEP; t += STEP / 5) before.push_back(placeAt(t));
        // The first round inserts a key in the middle, the second sets it again where it already
        // exists. Neither may alter the motion. Samples start at STEP and are STEP / 5 apart, so
        // the one for 2 * STEP is found at index 5.
        for (int again : {0, 1}) {
            rig.SetKey(2 * STEP, foot, 0, 0, 0);
            for (int t = STEP; t <= 3 * STEP; t += STEP / 5)
                EXPECT_LT(Length(placeAt(t) - before[(t - STEP) / (STEP / 5)]), 0.1f)
                    << rise << " at " << t << " " << again;
        }
        // The second move, of 0.2, is small but twice the tolerance, so it would be noticed if it
        // were dropped.
        for (const float way : {10.f, 0.2f}) {
            const Point3 lifted = placeAt(2 * STEP) + Point3(0, 0, way);
            rig.SetKavelPosition(lifted, 2 * STEP, foot, 1);
            EXPECT_LT(Length(placeAt(2 * STEP) - lifted), 0.1f) << rise << " by " << way;
        }
        if (rise == 0) continue;
        rig.SetPlantedKey(2 * STEP, foot);
        const Point3 lifted = placeAt(2 * STEP) + Point3(0, 0, 10);
        core->SetTime(2 * STEP);
        // These two calls take no time and work at the scene's, which is why it is set first. The
        // move comes before the key that stores it.
        MovePartByDelta(rig, part::LeftLeg, 2, 0, 0, 10);
        KeySelectedParts(rig, part::LeftLeg, 2);
        EXPECT_LT(Length(placeAt(2 * STEP) - lifted), 0.1f) << "placed in the panel";
    }
}

// Nothing moves between their keys that these could ease. Else the next pose there would come with a swing.
TEST_F(HeldLimbs, HavePlainKeysWhereTheyStandStill) {
    constexpr int FRAME = TicksPerSecond / 30;
    KavMaster& rig = MakeRig();
    const AnimateScope animate(true);
    INode* hand = rig.GetNode(part::RightArm, 3);
    // Together with the two keys below, set out of order, the track holds frames 0, 45, 60 and 70:
    // one key is added behind the last, one between others.
    for (const int frame : {0, 60}) rig.SetKey(frame * FRAME, hand, 0, 0, 0);
    rig.SetPlantedKey(70 * FRAME, hand);
    rig.SetSlidingKey(45 * FRAME, hand);
    const KeyTrack& track = *GetPartKeyTrack(*rig.records.record, part::RightArm);
    ASSERT_EQ(track.GetNumKeys(), 4);
    for (int key = 0; key < 4; ++key) {
        EXPECT_EQ(track.GetLinkKeyTCB(key, 0).tension, TCBParams{}.tension) << key;
        EXPECT_EQ(track.GetLinkKeyTCB(key, 0).bias, TCBParams{}.bias) << key;
    }
}

// Only between their keys do they give way to the body.
TEST_F(HeldLimbs, ReachTheirPlaceAtKeysThatHoldThemInPart) {
    constexpr int STEP = TicksPerSecond / 3;
    for (const int limb : kLimbs) {
        SCOPED_TRACE(limb);
        KavMaster& rig = MakeRig();
        INode *body = rig.GetNode(part::Horizontal, 0),
              *end = rig.GetNode(limb, GetLinkCount(*rig.records.record, limb) - 1);
        const Point3 start = PlaceOf(body), place = PlaceOf(end);
        // Keys 0 to 3 lie at these times in turn, so index 1 below is the one at STEP. It alone
        // gets a blend of 0.4.
        for (const int time : {0, STEP, 2 * STEP, 3 * STEP}) rig.SetPlantedKey(time, end);
        RigKeyRecord key;
        KavSlaveControl& track = *GetTrackControl(rig, limb, 0);
        track.ReadKey(1, &key);
        key.payload.limb.ikBlend = 0.4f;
        track.WriteKey(1, &key);
        rig.SetKavelPosition(start, 0, body, 1);
        rig.SetKavelPosition(start + Point3(4, 5, -6), STEP, body, 1);
        // The body has moved by 4, 5 and -6 here, yet the end is at its old place: the lower blend
        // costs it nothing at the key itself.
        EXPECT_LT(Length(end->WorldMatrix(STEP).Translation() - place), 0.01f);

        const SeenMotion before(rig);
        rig.SetKey(STEP, end, 0, 0, 0);
        rig.SetKey(3 * STEP / 2, end, 0, 0, 0);
        rig.ResetAllLimbKeys();
        ExpectScaled(SeenMotion(rig), before, 1, 0.5f);
    }
}

TEST_F(HeldLimbs, KeepTheirFirstHoldWhenKeysComeBeforeIt) {
    constexpr int GRAB = TicksPerSecond;
    const char* const edits[] = {"a key", "a planted key", "a free key", "one that holds from now on"};
    for (int edit = 0; edit < 4; ++edit) {
        KavMaster& rig = MakeRig();
        INode *hand = rig.GetNode(part::LeftArm, 3), *box = AddBox("Box", {0, 0, 0});
        {
            const AnimateScope animate(true);
            box->SetWorldMatrix(0, TranslationMatrix({200, 0, 0}));
            box->SetWorldMatrix(GRAB, Matrix3());
        }
        core->Select(hand);
        rig.SetOsObject(box);
        rig.SetKavelPosition(PlaceOf(hand) + Point3(20, 5, 20), GRAB, hand, 1);
        rig.SetPlantedKey(GRAB, hand);
        const Point3 held = hand->WorldMatrix(GRAB).Translation();
        if (edit == 0) rig.SetKey(0, hand, 0, 0, 0);
        if (edit == 1) rig.SetPlantedKey(0, hand);
        if (edit >= 2) rig.SetFreeKey(0, hand);
        if (edit == 3) rig.SetSlidingKey(0, hand);
        // The hold begins at GRAB. If an earlier key made it begin at 0, the place on the box
        // would be measured while the box is 200 units off, and the hand would end up 200 units
        // from where it held.
        EXPECT_LT(Length(hand->WorldMatrix(GRAB).Translation() - held), 0.01f) << edits[edit];
    }
}

TEST_F(HeldLimbs, StandStillBeforeTheyRollOn) {
    constexpr int STEP = TicksPerSecond / 3;
    KavMaster& rig = MakeRig();
    for (const int limb : kLimbs) {
        INode* end = rig.GetNode(limb, GetLinkCount(*rig.records.record, limb) - 1);
        for (const int time : {0, 2 * STEP, 3 * STEP}) rig.SetPlantedKey(time, end);
        const Matrix3 still = end->WorldMatrix(0);
        // The last key alone is turned, by 0.7 radians. Smooth interpolation could begin that turn
        // before 2 * STEP, so the samples up to there check that the span before the roll stays at
        // rest.
        rig.SetKavelRotation(Quat(still) * QFromAngAxis(0.7f, Point3(0, 1, 0)), 3 * STEP, end, 1);
        for (int t = 0; t <= 2 * STEP; t += STEP / 5)
            EXPECT_TRUE(end->WorldMatrix(t).Equals(still, 0.01f)) << limb << " at " << t;
    }
}

TEST_F(HeldLimbs, KeepTheirFootstepsWhenALegFollowsAnObject) {
    constexpr int STEP = 10 * 160, END = 120 * 160;
    for (int leg : {part::LeftLeg, part::RightLeg}) {
        SCOPED_TRACE(leg);
        KavMaster& rig = MakeWalkingRig(6);
        const auto motion = [&] {
            std::vector<Matrix3> nodes;
            for (int t = 0; t <= END; t += STEP)
                for (const Matrix3& node : Pose(rig, t)) nodes.push_back(node);
            return nodes;
        };
        const std::vector<Matrix3> walk = motion();
        core->Select(rig.GetNode(leg, 0));
        INode* ball = AddBox("Ball", {20, 30, 50});
        // The turn stands on the left and so happens in the ball's own space: the ball turns by
        // 1.2 radians but keeps its place.
        ball->SetWorldMatrix(0, RotateZMatrix(1.2f) * ball->WorldMatrix(0));
        rig.SetOsObject(ball);
        const std::vector<Matrix3> following = motion();
        // The unary plus makes each constant an int value like leg, as a braced list needs one
        // element type for the loop.
        for (int part : {leg, leg == part::LeftLeg ? +part::RightLeg : +part::LeftLeg, +part::Spine}) {
            rig.SetKey(0, rig.GetNode(part, 0), 0, 0, 0);
            EXPECT_LT(Farthest(following, motion()), 0.1f) << "part keyed: " << part;
        }
        // The second round plants the leg first, so collapsing the new layer has to keep a held
        // leg too. The reference is taken after that key, which may change the motion itself.
        for (const bool isHeld : {false, true}) {
            if (isHeld) rig.SetPlantedKey(END / 2, rig.GetNode(leg, 0));
            const std::vector<Matrix3> before = motion();
            rig.CreateLayer(1, "Above");
            ASSERT_TRUE(rig.CollapseAtLayer(0));
            EXPECT_LT(Farthest(before, motion()), 0.1f) << "a layer collapsed; held: " << isHeld;
        }
        core->Select(rig.GetNode(leg, 0));
        // By now the leg has been keyed, planted and put through two collapses, and still has to
        // return to the walk from before the object came.
        rig.SetOsObject(nullptr);
        EXPECT_LT(Farthest(walk, motion()), 0.1f) << "without the object";
    }
}

TEST_F(HeldLimbs, RestWhileTheOtherArmSwingsInAWalk) {
    KavMaster& rig = MakeWalkingRig();
    INode* hand = rig.GetNode(part::RightArm, 3);
    const int from = 5 * 160, to = 25 * 160;
    for (int time : {to, from}) rig.SetPlantedKey(time, hand);
    const auto palm = [&](int time) { return hand->WorldMatrix(time).Row(1); };
    // Row 1 is the direction of the hand's y axis. Halfway it may differ from the first key hardly
    // more than the last key does. If both keys face alike, less than 0.01 is left for a swing in
    // between.
    EXPECT_LT(Length(palm((from + to) / 2) - palm(from)), Length(palm(to) - palm(from)) + 0.01f);
}

TEST_F(HeldLimbs, StayWhereTheyAreWhenTheyGetAnObjectOnAnUpperLayer) {
    KavMaster& rig = MakeMovingRig();
    for (int limb : kLimbs) rig.SetPlantedKey(0, rig.GetNode(limb, 0));
    // Taken before the layer exists, so creating the layer is checked too, and a shift caused by
    // one limb's object would still show with the next.
    const std::vector<Matrix3> before = Pose(rig, 0);
    rig.CreateLayer(1, "Above");
    for (int limb : kLimbs) {
        core->Select(rig.GetNode(limb, 0));
        rig.SetOsObject(AddBox("Ball", {20, 30, 50}));
        EXPECT_LT(Farthest(before, Pose(rig, 0)), 0.01f) << limb;
    }
}

TEST_F(HeldLimbs, StayOnAnObjectAtTheOriginWhenTheFigureIsCarriedAway) {
    KavMaster& rig = MakeMovingRig();
    INode* cart = AddBox("Cart", {10, 0, 0});
    cart->Attach(rig.GetNode(part::Horizontal, 0), true);
    for (int limb : kLimbs) {
        SCOPED_TRACE(limb);
        INode* end = rig.GetNode(limb, GetLinkCount(*rig.records.record, limb) - 1);
        core->Select(end);
        rig.SetOsObject(AddBox("Box", {0, 0, 0}));
        for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, end);
        const Point3 held = end->WorldMatrix(0).Translation();
        Matrix3 there = cart->WorldMatrix(0);
        // The figure hangs from the cart, and the box does not. The body is carried 3 units off in
        // each round, from where the last one left the cart, while the held end stays with the
        // box.
        there.SetTranslation(there.Translation() + Point3(3, 0, 0));
        cart->SetWorldMatrix(0, there);
        EXPECT_LT(Length(end->WorldMatrix(0).Translation() - held), 0.1f);
    }
}

TEST_F(HeldLimbs, HoldOnToARigThatHoldsOnToAnother) {
    KavMaster &first = MakeMovingRig(), &second = MakeMovingRig(), &third = MakeMovingRig();
    const auto hold = [&](KavMaster& rig, KavMaster& carrier) {
        INode* hand = rig.GetNode(part::LeftArm, 3);
        core->Select(hand);
        rig.SetOsObject(carrier.GetNode(part::LeftArm, 3));
        for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, hand);
    };
    // The chain grows from its carrier outwards: the third rig takes a hand that already holds on
    // to the first.
    hold(second, first);
    hold(third, second);
    const auto isHeldAt = [&] {
        return PlaceOf(third.GetNode(part::LeftArm, 3)) *
               Inverse(second.GetNode(part::LeftArm, 3)->WorldMatrix(0));
    };
    const Point3 held = isHeldAt();
    // The first rig is edited but the third one is examined: the change has to pass through the
    // second to reach it, and be undone there as well.
    ExpectUndoable(third, [&] {
        INode* hand = first.GetNode(part::LeftArm, 3);
        first.SetKavelPosition(PlaceOf(hand) + Point3(3, 2, 4), 0, hand, 1);
    });
    EXPECT_LT(Length(isHeldAt() - held), 0.1f);
}

// Feet are lifted while the legs are too short for the body's height. Edits that solve keys anew took that
// for the place where they stand.
TEST_F(HeldLimbs, StandAgainAfterTheBodyRoseTooHigh) {
    KavMaster& rig = MakeRig();
    const int times[] = {0, TicksPerSecond / 2, TicksPerSecond};
    INode *body = rig.GetNode(part::Horizontal, 0), *foot = rig.GetNode(part::LeftLeg, 2);
    for (int time : times) {
        for (int part : {part::Horizontal, part::Vertical, part::Turn}) SetPartKey(rig, time, {part, 0});
        for (int leg : {part::LeftLeg, part::RightLeg}) rig.SetPlantedKey(time, rig.GetNode(leg, 2));
    }
    rig.SetKavelPosition(PlaceOf(body) + Point3(0, 0, 4), times[1], body, 1);
    const auto height = [&](int time) { return foot->WorldMatrix(time).Translation().z; };
    const float ground = height(0);
    // If the foot did not really leave the ground here, by more than 1 unit, the checks below
    // would prove nothing.
    ASSERT_GT(height(times[1]), ground + 1);
    const std::function<void()> edits[] = {[&] { rig.ResetAllLimbKeys(); },
                                           [&] { rig.CreateLayer(1, "above"), rig.CollapseAtLayer(0); }};
    for (const auto& edit : edits) {
        edit();
        EXPECT_NEAR(height(times[2]), ground, 0.01f) << "edit " << &edit - edits;
    }
    // With the body 4 units lower again the leg is long enough, and the foot comes down because
    // its key has kept the place on the ground.
    rig.SetKavelPosition(body->WorldMatrix(times[1]).Translation() - Point3(0, 0, 4), times[1], body, 1);
    EXPECT_NEAR(height(times[1]), ground, 0.01f);
}

// Two dancers: each hand holds one of the other, and the last one is free.
TEST_F(HeldLimbs, HoldOnToEachOtherInARowThroughTwoRigs) {
    KavMaster &ann = MakeMovingRig(), &ben = MakeMovingRig();
    const auto hand = [](KavMaster& rig, int arm) { return rig.GetNode(arm, 3); };
    INode* const row[] = {hand(ann, part::LeftArm), hand(ben, part::LeftArm), hand(ann, part::RightArm),
                          hand(ben, part::RightArm)};
    // The holds are made from the free end: ann's right hand takes ben's right, ben's left takes
    // ann's right, ann's left takes ben's left. Each hand thus grips one whose own hold is already
    // set.
    for (int i : {2, 1, 0}) {
        KavMaster& rig = i == 1 ? ben : ann;
        core->Select(row[i]);
        rig.SetOsObject(row[i + 1]);
        for (int time : {0, TicksPerSecond / 2, TicksPerSecond}) rig.SetPlantedKey(time, row[i]);
    }
    const auto pose = [&](int time) {
        std::vector<Matrix3> nodes = Pose(ann, time);
        for (const Matrix3& node : Pose(ben, time)) nodes.push_back(node);
        return nodes;
    };
    const std::vector<Matrix3> later = pose(TicksPerSecond);
    const auto lift = [&] { ben.SetKavelPosition(PlaceOf(row[3]) + Point3(3, 2, 6), 0, row[3], 1); };
    ExpectUndoable(ann, lift);
    EXPECT_LT(Farthest(later, pose(TicksPerSecond)), 0.01f) << "at a time that wasn't edited";
    const std::vector<Matrix3> lifted = pose(0);
    // Each reset handles one whole rig, while the holds alternate between the two. Solving ann
    // first and ben second must end at the same pose nevertheless.
    for (KavMaster* rig : {&ann, &ben}) rig->ResetAllLimbKeys();
    EXPECT_LT(Farthest(lifted, pose(0)), 0.01f) << "solved anew";
}

// Both hands hold a staff, which hangs from one of them. Nobody looks between the two edits.
TEST_F(HeldLimbs, AreKeyedWhereTheOtherHandHasJustTakenThem) {
    constexpr int TIME = 4800;
    KavMaster& rig = MakeRig();
    INode *left = rig.GetNode(part::LeftArm, 3), *right = rig.GetNode(part::RightArm, 3);
    INode* staff = AddBox("Staff", right->WorldMatrix(0).Translation());
    right->Attach(staff, true);
    core->Select(left);
    rig.SetOsObject(staff);
    const auto onStaff = [&](int t) { return left->WorldMatrix(t) * Inverse(staff->WorldMatrix(t)); };
    rig.SetPlantedKey(0, left);
    rig.SetKey(0, right, 0, 0, 0);
    rig.SetKavelPosition(right->WorldMatrix(0).Translation() + Point3(3, 1, 5), TIME, right, 1);
    // The staff has moved with the right hand, but no pose was read since. This call has to find
    // its new place by itself, or the left hand would miss it by the 3, 1 and 5 units of the move.
    rig.SetPlantedKey(TIME, left);
    EXPECT_TRUE(onStaff(TIME).Equals(onStaff(0), 0.05f));
}

}  // namespace
}  // namespace kavel
