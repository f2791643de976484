/*
 * Checks what planted, sliding and free keys store and what they do to the motion around them. A
 * test builds a standing, moving, walking or running rig, sets a key through the rig and then
 * reads either the limb's key record or the world places of its nodes. Walking and running rigs
 * also have footsteps, whose times may move with a key, so some tests look at the footstep lists
 * as well. The last tests give limbs and heads an object to follow and check which objects are
 * refused.
 */
#include "kavel/keytools/ik_keys.h"

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/plugin/transforms/following.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace kavel {
namespace {

class IKKeys : public RigTest {
  protected:
    // The gait is set before the footsteps are added, and their keys are made last, from the
    // footsteps. The parameters are copied, so the shared ones for running keep their own number.
    KavMaster& MakeRunningRig(int footsteps = 4) {
        KavMaster& rig = MakeRig();
        rig.SetFSGaitMode(Running);
        MultFprintParams row = *GetMultFprintParams(Running);
        row.numFootsteps = footsteps;
        rig.AddMultipleFootprints(row);
        rig.NewFootprintKeys();
        return rig;
    }
    // The track's times and the records run in parallel, so the index found in one is used in the
    // other. A missing key is reported, but the search still goes on to the key before it. The
    // reference points into the list: read it before the next edit.
    static const LimbKeyRecord& KeyAt(KavMaster& rig, int part, int time) {
        const LimbKeyList& keys = GetLimbRecordOfPart(*rig.records.record, part)->keys;
        EXPECT_TRUE(keys.track->HasKeyAtTime(time));
        return keys.records[keys.track->FindKeyAtOrBeforeTime(time)];
    }
    // The three values tell the kinds apart: a planted key has 1, 2, 1, a sliding one 1, 2, 0 and
    // a free one 0, 0, 0.
    static void ExpectKind(const LimbKeyRecord& key, float blend, int space, int joined) {
        EXPECT_EQ(key.ikBlend, blend);
        EXPECT_EQ(key.ikSpace, space);
        EXPECT_EQ(key.ikJoinedPivot, joined);
    }
};

TEST_F(IKKeys, OfEachKindForANodeOrTheSelection) {
    KavMaster& rig = MakeMovingRig();
    INode* foot = rig.GetNode(part::LeftLeg, 2);
    const int between = TicksPerSecond / 2;
    ExpectStepUndoable(rig, [&] { rig.SetPlantedKey(between, foot); });
    ExpectKind(KeyAt(rig, part::LeftLeg, between), 1, 2, 1);
    rig.SetSlidingKey(between, foot);
    ExpectKind(KeyAt(rig, part::LeftLeg, between), 1, 2, 0);
    rig.SetFreeKey(between, foot);
    ExpectKind(KeyAt(rig, part::LeftLeg, between), 0, 0, 0);

    GetCOREInterface()->Select(foot);
    // The false adds the hand to the selection instead of replacing the foot. With no node given,
    // the next call sets a key for each of the two, and the right leg stays free.
    GetCOREInterface()->Select(rig.GetNode(part::RightArm, 3), false);
    ExpectStepUndoable(rig, [&] { rig.SetSlidingKey(0, nullptr); });
    ExpectKind(KeyAt(rig, part::LeftLeg, 0), 1, 2, 0);
    ExpectKind(KeyAt(rig, part::RightArm, 0), 1, 2, 0);
    EXPECT_EQ(KeyAt(rig, part::RightLeg, 0).ikBlend, 0);
}

// Only the base layer holds hands and feet.
TEST_F(IKKeys, LeaveThePostureOfALayer) {
    KavMaster& rig = MakeMovingRig();
    rig.CreateLayer(1, "Wave");
    for (auto [part, link] : {std::pair(part::LeftArm, 3), {part::RightLeg, 2}}) {
        INode* end = rig.GetNode(part, link);
        const Matrix3 place = end->WorldMatrix(1600);
        // On layer 1 this still makes a key, but one with the values of a free key, and the limb
        // stays where it was.
        rig.SetPlantedKey(1600, end);
        EXPECT_EQ(rig.records.record->layerNumber, 1);
        ExpectKind(KeyAt(rig, part, 1600), 0, 0, 0);
        rig.evaluation.evalValid = 0;
        EXPECT_TRUE(end->WorldMatrix(1600).Equals(place, 0.01f)) << part;
    }
}

TEST_F(IKKeys, LetAFootSlideFromWhereItIsInTheAir) {
    KavMaster& rig = MakeWalkingRig(6);
    for (int frame : {20, 35}) {
        for (int side : {0, 1}) {
            const int time = frame * GetTicksPerFrame();
            if (rig.records.record->footsteps.GetPhaseAt(side, time) != 3) continue;
            // Side 0 is the right leg and side 1 the left, here as in the record's legs.
            INode* foot = rig.GetNode(side ? part::LeftLeg : part::RightLeg, 2);
            const Matrix3 place = foot->WorldMatrix(time);
            rig.SetSlidingKey(time, foot);
            rig.evaluation.evalValid = 0;
            EXPECT_TRUE(foot->WorldMatrix(time).Equals(place, 0.02f)) << frame << " " << side;
        }
    }
}

TEST_F(IKKeys, LateInASwingLeaveTheFootItsNextFootstep) {
    const int late = 27 * GetTicksPerFrame(), standing = 38 * GetTicksPerFrame();
    for (const auto set : {&KavMaster::SetSlidingKey, &KavMaster::SetPlantedKey}) {
        KavMaster& rig = MakeWalkingRig();
        const FootprintTrack& steps = rig.records.record->footsteps;
        // Looks for the foot that is off the ground at frame 27. If neither is, the assertion ends
        // the test instead of letting side run past 1.
        int side = 0;
        while (steps.GetPhaseAt(side, late) < InAir) ASSERT_LT(++side, 2);
        INode* foot = rig.GetNode(side ? part::LeftLeg : part::RightLeg, 2);
        const Matrix3 place = foot->WorldMatrix(standing);
        (rig.*set)(late, foot);
        rig.evaluation.evalValid = 0;
        EXPECT_TRUE(foot->WorldMatrix(standing).Equals(place, 0.02f));
    }
}

TEST_F(IKKeys, AtTheOnlyKeyOfASwingLetTheFootStandUntilThen) {
    for (const auto set : {&KavMaster::SetSlidingKey, &KavMaster::SetPlantedKey}) {
        KavMaster& rig = MakeRunningRig();
        const FootprintTrack& track = rig.records.record->footsteps;
        const LimbKeyList& keys = rig.records.record->legs[0].keys;
        // Finds a key with a lift-off right before it and a touch-down right after it, the single
        // key of a swing. The search stops while k + 1 is still a valid index.
        size_t k = 1;
        while (keys.records[k - 1].footstepPhase != LiftOff || keys.records[k + 1].footstepPhase != TouchDown)
            ASSERT_LT(++k + 1, keys.records.size());
        const int time = keys.track->keys[k].time, count = track.count;
        // The slot of the right foot's last footstep before the swing. Slots stay comparable only
        // while the number of footsteps does, hence the assertion on count after the edit.
        const size_t left = track.sideSlots[track.GetFootstepIndexAt(0, time)];
        const int next = track.sideLists[0][left + 1].start;
        (rig.*set)(time, rig.GetNode(part::RightLeg, 2));
        ASSERT_EQ(track.count, count);
        // The footstep that the foot left is drawn out to the key, while the next one still starts
        // when it did.
        EXPECT_EQ(track.sideLists[0][left].End(), time);
        EXPECT_EQ(track.sideLists[0][left + 1].start, next);
    }
}

// Until a frame before its next key it stands where it was left.
TEST_F(IKKeys, LeaveAFootThatIsPlantedLateTimeToSwing) {
    constexpr float FASTEST = 0.35f;  // leg lengths in a frame
    const int frame = GetTicksPerFrame();
    int swings = 0;
    // Each key gets a fresh walk, so one try can't affect the next. The loop ends when k reaches
    // the number of keys, and goes on past keys that are not the first in the air after a
    // lift-off.
    for (size_t k = 1;; ++k) {
        KavMaster& rig = MakeWalkingRig(8);
        const SkeletonRecord& record = *rig.records.record;
        const LimbKeyList& keys = record.legs[0].keys;
        if (k == keys.records.size()) break;
        if (keys.records[k - 1].footstepPhase != LiftOff || keys.records[k].footstepPhase != InAir) continue;
        ++swings;
        INode* foot = rig.GetNode(part::RightLeg, 2);
        const int late = keys.track->keys[k].time - frame;
        rig.SetPlantedKey(late, foot);
        // A foot held too long would have to catch up in a few frames. The way of each of eight
        // frames is limited to 0.35 leg lengths.
        for (int t = late; t < late + 8 * frame; t += frame)
            EXPECT_LT(Length(foot->WorldMatrix(t + frame).Translation() - foot->WorldMatrix(t).Translation()),
                      FASTEST * record.legs[0].totalLength)
                << t / frame;
    }
    EXPECT_GT(swings, 1);
}

// The flight ends sooner, and the legs hang from the body as it is then: not only after the next edit.
TEST_F(IKKeys, PutARunnersFootDownForGood) {
    KavMaster& rig = MakeRunningRig();
    rig.SetPlantedKey(26 * GetTicksPerFrame(), rig.GetNode(part::RightLeg, 2));
    const SeenMotion before(rig);
    INode* centre = rig.GetNode(part::Horizontal, 0);
    // Sets the body at 0 to where it already is. This edit changes nothing by itself, so a
    // difference afterwards would mean that the planted key had left something unsolved.
    rig.SetKavelPosition(centre->WorldMatrix(0).Translation(), 0, centre, 1);
    ExpectScaled(SeenMotion(rig), before, 1, 0.1f);
}

// The body runs on meanwhile, until the foot is further away than the knee would stay bent.
TEST_F(IKKeys, LetARunnersFootSlideWithoutALeapInFreeForm) {
    constexpr float FASTEST = 0.2f;  // leg lengths, by which the way of a frame differs from that before it
    const int frame = GetTicksPerFrame(), time = 28 * frame;  // seven frames behind its footstep
    for (const int leg : {part::LeftLeg, part::RightLeg}) {
        KavMaster& rig = MakeRunningRig(7);
        rig.ConvertToFreeForm(false);
        INode* foot = rig.GetNode(leg, 2);
        rig.SetSlidingKey(time, foot);
        const auto placeAt = [&](int t) { return foot->WorldMatrix(t).Translation(); };
        for (int t = time - 6 * frame; t < time + 4 * frame; t += frame) {
            // The difference between the ways of two frames in a row: 5 units and then 7 give 2. A
            // steady run gives little however fast it is, and a leap stands out.
            const Point3 turn = placeAt(t + frame) - placeAt(t) * 2 + placeAt(t - frame);
            EXPECT_LT(Length(turn), FASTEST * rig.records.record->legs[0].totalLength) << t / frame;
        }
    }
}

// Nobody jumps for that: the body went up with the foot.
TEST_F(IKKeys, LetAFootGoWhereItStandsAlone) {
    KavMaster& rig = MakeWalkingRig(6);
    const FootprintTrack& track = rig.records.record->footsteps;
    INode* feet[] = {rig.GetNode(part::RightLeg, 2), rig.GetNode(part::LeftLeg, 2)};
    INode* body = rig.GetNode(part::Horizontal, 0);
    const int frame = GetTicksPerFrame();
    int tried = 0;
    for (int time = 10 * frame; time < track.GetEndTime() - 20 * frame; time += 2 * frame)
        for (int side = 0; side < 2; ++side) {
            if (track.GetPhaseAt(side, time) != OnGround || track.GetPhaseAt(1 - side, time) != InAir)
                continue;
            const Point3 before = feet[side]->WorldMatrix(time).Translation();
            const float height = body->WorldMatrix(time).Translation().z;
            rig.SetFreeKey(time, feet[side]);
            EXPECT_LT(Length(feet[side]->WorldMatrix(time).Translation() - before), 1) << time / frame;
            EXPECT_NEAR(body->WorldMatrix(time).Translation().z, height, 1) << time / frame;
            // Set a frame earlier than the free key, so the foot still stands when the swing
            // begins. The body's height may now change by 3 percent of the figure's height at
            // most.
            rig.SetPlantedKey(time - frame, feet[side]);  // it leaves a little later
            EXPECT_NEAR(body->WorldMatrix(time).Translation().z, height, 0.03f * rig.GetHeight())
                << time / frame;
            // One undo for each of the two keys, so the next time and side are tried on the
            // untouched walk.
            theHold.Undo();
            theHold.Undo();
            ++tried;
        }
    EXPECT_GT(tried, 10);
}

// As those that are set anew: by its properties a key in the air begins to hold its foot, and one that lands
// lets it go.
TEST_F(IKKeys, ThatHoldOtherwiseLeadARunnersFootOnWithoutALeap) {
    const int frame = GetTicksPerFrame();
    for (const bool holds : {true, false}) {
        KavMaster& rig = MakeRunningRig();
        rig.ConvertToFreeForm(false);
        for (const int leg : {part::LeftLeg, part::RightLeg}) {
            const LimbKeyList& keys = GetLimbRecordOfPart(*rig.records.record, leg)->keys;
            // Counts the held keys at the start. With blends of 1, 1, 0, 1 it stops at 2: the
            // first round makes key 2 hold, and the second frees key 3.
            int inAir = 0;
            while (keys.records[inAir].ikBlend > 0) ++inAir;
            const int time = keys.track->keys[holds ? inAir : inAir + 1].time;
            ChangeHoldOfKey(rig, time, leg, [holds](LimbKeyRecord& pose) {
                pose.ikBlend = holds;
                pose.ikSpace = 2;
            });
            INode* foot = rig.GetNode(leg, 2);
            for (int key = 1; key < int(keys.records.size()); ++key) {
                const int t = keys.track->keys[key].time;
                // The way of the last tick before the key. A place that jumps when the key is
                // reached shows up here, while ordinary motion is far below 1 in so short a time.
                const Point3 way =
                    foot->WorldMatrix(t).Translation() - foot->WorldMatrix(t - 1).Translation();
                EXPECT_LT(Length(way), 1) << t / frame;
            }
        }
    }
}

TEST_F(IKKeys, FollowAnObjectThatDoesNotFollowTheRig) {
    KavMaster& rig = MakeMovingRig();
    INode* object = MakeRig().GetNode(part::Horizontal, 0);
    GetCOREInterface()->Select(rig.GetNode(part::LeftLeg, 1));
    rig.SetPlantedKey(0, rig.GetNode(part::LeftLeg, 2));
    // The object goes to the leg through the selection, though another link of it was planted. The
    // hold is let go with it: the blend falls from 1 to 0 and the space from 2 to 0.
    rig.SetOsObject(object);
    EXPECT_EQ(rig.GetOsObject(), object);
    ExpectKind(KeyAt(rig, part::LeftLeg, 0), 0, 0, 1);
    // A node of the leg itself is refused, and the object set before stays.
    rig.SetOsObject(rig.GetNode(part::LeftLeg, 0));
    EXPECT_EQ(rig.GetOsObject(), object);
    rig.SetOsObject(nullptr);
    EXPECT_EQ(rig.GetOsObject(), nullptr);

    // The blend is raised to 1 first, so that the 0 below shows that the new object has reset it.
    rig.records.record->headKeys.records.Edit(0).headBlend = 1;
    rig.SetHeadObject(object);
    EXPECT_EQ(rig.GetHeadObject(), object);
    EXPECT_EQ(rig.records.record->headKeys.records[0].headBlend, 0);
    for (int part : {part::Head, part::Neck}) rig.SetHeadObject(rig.GetNode(part, 0));
    EXPECT_EQ(rig.GetHeadObject(), object);
}

// Rigs may follow each other in a circle, but no limb or head follows itself.
TEST_F(IKKeys, FollowNoRigByWhatFollowsThem) {
    KavMaster &rig = MakeMovingRig(), &other = MakeMovingRig();
    // Answers whether the object was accepted, by asking afterwards which node the part follows.
    const auto follow = [](KavMaster& follower, int part, INode* object) {
        GetCOREInterface()->Select(follower.GetNode(part, 0));
        part == part::Head ? follower.SetHeadObject(object) : follower.SetOsObject(object);
        return GetFollowedNode(follower, part) == object;
    };
    INode *const hand = rig.GetNode(part::LeftArm, 3), *const neck = rig.GetNode(part::Neck, 0);
    EXPECT_TRUE(follow(other, part::RightArm, hand));
    // Refused: the other rig's right arm already follows this left arm, so the two would follow
    // each other. Its left arm follows nothing and is accepted next.
    EXPECT_FALSE(follow(rig, part::LeftArm, other.GetNode(part::RightArm, 3)));
    EXPECT_TRUE(follow(rig, part::LeftArm, other.GetNode(part::LeftArm, 3)));
    EXPECT_TRUE(follow(rig, part::Head, other.GetNode(part::Head, 0)));
    EXPECT_FALSE(follow(other, part::Head, neck));  // it turns with its head
    // The same neck is accepted for a leg. The neck depends on the other rig's head, but that head
    // does not depend on its leg, so no circle closes.
    EXPECT_TRUE(follow(other, part::LeftLeg, neck));
    EXPECT_TRUE(follow(other, part::Head, hand));
}

}  // namespace
}  // namespace kavel
