// Hands and feet that are held, or stand on footsteps, when a posture is pasted.
#include <vector>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copying.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"
#include "platform/windows/user.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/copypaste/pasting.h"

namespace kavel {
namespace {

// Pastes postures, poses and tracks to rigs whose feet are held by keys or stand on footsteps, and
// measures where the limbs end up. A test usually copies at one time, moves the time, pastes with
// animating on and compares world places within a small tolerance. Where several pastes are tried
// on one rig, most tests undo each, so that the next starts from the same keys. The leg records
// are also read directly, to see whether a foot is held and not merely in the right place.
TEST_F(Pasting, FeetStandAlikeWithAndWithoutAHorseLink) {
    // The foot is the last link, so it is link 3 of a leg with four links and link 2 of one with
    // three.
    constexpr int WITH = 4, WITHOUT = 3;
    core->SetTime(0);
    for (const auto& [from, to] : {std::pair(WITHOUT, WITH), std::pair(WITH, WITHOUT)}) {
        KavMaster& rig = MakeMovingRig({.legLinks = from});
        CopyInfo& copy = Copy(rig, PostureCopy);
        KavMaster& other = MakeRig({.legLinks = to});
        EXPECT_TRUE(Paste(other, copy));
        for (int leg : {part::LeftLeg, part::RightLeg}) {
            const Matrix3 foot = rig.GetNode(leg, from - 1)->WorldMatrix(0),
                          pasted = other.GetNode(leg, to - 1)->WorldMatrix(0);
            // The rows of the matrix are the axes of the foot, so this compares its direction. Of
            // its place only the height is compared.
            for (int axis = 0; axis < 3; ++axis)
                EXPECT_LT(Length(pasted.Row(axis) - foot.Row(axis)), 0.01f) << from << " to " << to;
            EXPECT_NEAR(pasted.Translation().z, foot.Translation().z, 0.05f) << from << " to " << to;
        }
    }
}

TEST_F(Pasting, ACopiedFootIsHeldAgainIfAskedFor) {
    KavMaster& rig = MakeMovingRig();
    INode* foot = rig.GetNode(part::LeftLeg, 2);
    // Keys on both sides hold the foot at half a second, where the copy is made.
    for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, foot);
    core->SetTime(TicksPerSecond / 2);
    CopyInfo& copy = Copy(rig, PostureCopy);
    const std::vector<Point3> places = Places(rig, TicksPerSecond / 2);
    KavMaster& other = MakeMovingRig();
    core->SetTime(2 * TicksPerSecond);
    const AnimateScope animate(true);
    for (int mode : {DefaultKeys, CopiedKeys}) {
        EXPECT_TRUE(Paste(other, copy, false, mode));
        // The key made by the paste at two seconds is the last one of the leg.
        const LimbKeyRecord& key = other.records.record->legs[1].keys.records.back();
        // Only CopiedKeys brings the hold along: the blend is then 1 and the space 2, otherwise
        // both are 0. The places have to agree either way.
        EXPECT_EQ(key.ikBlend, mode == CopiedKeys) << mode;
        EXPECT_EQ(key.ikSpace, mode == CopiedKeys ? 2 : 0) << mode;
        EXPECT_LT(FarthestApart(Places(other, 2 * TicksPerSecond), places), 0.01f);
    }
}

// A foot that comes elsewhere with the pose is let go, and stands again where the next key has it.
TEST_F(Pasting, FeetGoOnStandingWhereThePoseLeavesThem) {
    constexpr int HALF = TicksPerSecond / 2, FOOT = 2;
    KavMaster& rig = MakeRig();
    const AnimateScope animate(true);
    INode *foot = rig.GetNode(part::LeftLeg, FOOT), *body = rig.GetNode(part::Horizontal, 0);
    for (int time : {0, HALF, 2 * HALF, 3 * HALF}) {
        core->SetTime(time);
        rig.SetKey(time, body, true, true, true);
        rig.SetPlantedKey(time, foot);
    }
    core->SetTime(HALF);
    // Moves the body at the second key while the foot stays planted, so that the copied legs are
    // bent differently from those at the other keys.
    rig.SetKavelPosition(body->WorldMatrix(HALF).Translation() + Point3(5, 3, -8), HALF, body, 1);
    const auto placeAt = [&](int time) { return foot->WorldMatrix(time).Translation(); };
    // The foot is planted at the same place by all four keys, so its place at time 0 serves for
    // the whole test.
    const Point3 stands = placeAt(0);
    for (int type : {PostureCopy, PoseCopy}) {
        core->SetTime(HALF);
        CopyInfo& copy = Copy(rig, type);
        core->SetTime(2 * HALF);
        // With the body, the foot arrives where it stands and stays held. Without it, the same leg
        // hangs from a body at another place, the foot misses its spot, and the key has to let go.
        for (bool withBody : {true, false}) {
            EXPECT_TRUE(PasteCopy(rig, &copy,
                                  {.horizontal = withBody, .vertical = withBody, .turn = withBody}, true));
            // The keys lie at 0, 1, 2 and 3 halves of a second, so index 2 is the one pasted to.
            const LimbKeyRecord& key = rig.records.record->legs[1].keys.records[2];
            EXPECT_EQ(key.ikBlend, withBody) << type;
            EXPECT_EQ(key.ikJoinedPivot, withBody) << type;
            EXPECT_EQ(Length(placeAt(2 * HALF) - stands) < 0.05f, withBody) << type;
            // These are the middles of the spans before and after the pasted key, at 0.75 and 1.25
            // seconds. A foot that is let go has to leave its place in both, and a held one in
            // neither.
            for (int time : {HALF * 3 / 2, HALF * 5 / 2})
                EXPECT_EQ(Length(placeAt(time) - stands) < 0.05f, withBody) << type << " at " << time;
            // The next key still has the foot planted in both cases.
            EXPECT_LT(Length(placeAt(3 * HALF) - stands), 0.05f) << type;
            theHold.Undo();
        }
    }
}

TEST_F(Pasting, AHeldFootIsKeyedAsItIsPasted) {
    KavMaster& rig = MakeMovingRig();
    core->SetTime(0);
    // Copied before the foot is planted, so the pose itself knows no hold, and the rig it is
    // pasted to does.
    CopyInfo& copy = Copy(rig, PoseCopy);
    for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, rig.GetNode(part::LeftLeg, 2));
    const int time = TicksPerSecond * 3 / 4;
    core->SetTime(time);
    std::vector<Point3> pasted;
    // The first paste only shows the pose and its places are kept. The second makes keys, which
    // have to give the same places.
    for (bool animates : {false, true}) {
        const AnimateScope animate(animates);
        EXPECT_TRUE(PasteCopy(rig, &copy, {}, true));
        if (!animates) pasted = Places(rig, time);
    }
    // With the current time elsewhere, the places at three quarters of a second have to come from
    // the keys.
    core->SetTime(0);
    EXPECT_LT(FarthestApart(Places(rig, time), pasted), 0.01f);
}

TEST_F(Pasting, NothingIsHeldByALayer) {
    KavMaster& rig = MakeMovingRig();
    for (int time : {0, TicksPerSecond}) rig.SetPlantedKey(time, rig.GetNode(part::LeftLeg, 2));
    core->SetTime(0);
    CopyInfo& copy = Copy(rig, PostureCopy);
    const std::vector<Point3> places = Places(rig, 0);
    KavMaster& other = MakeMovingRig();
    // On a rig without layers CopiedKeys would hold the foot again, as an earlier test shows. In a
    // layer the pose has to arrive without that.
    other.CreateLayer(1, "Gesture");
    core->SetTime(TicksPerSecond);
    const AnimateScope animate(true);
    EXPECT_TRUE(Paste(other, copy, false, CopiedKeys));
    core->SetTime(0);
    EXPECT_LT(FarthestApart(Places(other, TicksPerSecond), places), 0.01f);
}

TEST_F(Pasting, LeavesTheKeysOfALimbThatTheLayersBelowPlace) {
    constexpr int HALF = TicksPerSecond / 2;
    KavMaster& rig = MakeMovingRig();
    // Planted keys give the leg the joined pivots that are looked for at the end.
    for (int time : {0, HALF, 2 * HALF}) rig.SetPlantedKey(time, rig.GetNode(part::LeftLeg, 2));
    core->SetTime(HALF);
    CopyInfo& copy = Copy(rig, PostureCopy);
    rig.CreateLayer(1, "Gesture");
    rig.SetLimbRetargetState(part::LeftLeg, true);
    rig.RetargetToBaseLayer(false);
    const AnimateScope animate(true);
    // The answer has to be ready before the paste, which brings up the box.
    User::AnswerBox(IDOK);  // which tells why
    EXPECT_TRUE(Paste(rig, copy, kOpposite, InterpolatedKeys));
    for (const LimbKeyRecord& key : rig.records.record->legs[1].keys.records) EXPECT_TRUE(key.ikJoinedPivot);
}

TEST_F(Pasting, OnFootstepsKeepsTheFeetOnThem) {
    KavMaster& rig = MakeWalkingRig(6);
    core->SetTime(40 * GetTicksPerFrame());
    // Copy and paste happen at the same frame, so the places before the paste are also those
    // expected after it.
    const std::vector<Point3> places = Places(rig, core->GetTime());
    const AnimateScope animate(true);
    for (int type : {PostureCopy, PoseCopy, TrackCopy}) {
        EXPECT_TRUE(Paste(rig, Copy(rig, type)));
        EXPECT_LT(FarthestApart(Places(rig, core->GetTime()), places), 0.2f) << "type " << type;
        // Pasting must not turn a walk on footsteps into free form.
        EXPECT_FALSE(rig.records.record->freeForm);
        ExpectSoundGait(*rig.records.record);
        // Nothing is undone in this loop, so the evaluated pose is marked as out of date before
        // the next type is copied.
        rig.evaluation.evalValid = 0;
    }
}

TEST_F(Pasting, StandsOnFootstepsWithAPoseOfAnotherMomentOfTheWalk) {
    KavMaster& rig = MakeWalkingRig(6);
    const AnimateScope animate(true);
    core->SetTime(47 * GetTicksPerFrame());
    for (int type : {PostureCopy, PoseCopy}) {
        CopyInfo& copy = Copy(rig, type);
        // Pastes the pose of frame 47 at frames 36, 43, 50, 57 and 64, before and after the moment
        // it comes from.
        for (int at = 36; at < 66; at += 7) {
            SCOPED_TRACE(at);
            core->SetTime(at * GetTicksPerFrame());
            EXPECT_TRUE(PasteCopy(rig, &copy, {}, true));
            // Another pose may well be reached in a jerk.
            for (const GaitFault& fault :
                 FindGaitFaults(*rig.records.record, LegReach::Always, FootRest::ToTheEye))
                if (fault.what.find("foot") != std::string::npos) {
                    EXPECT_LE(fault.size, 1) << fault.what << " at " << fault.frame;
                }
            theHold.Undo();
        }
    }
}

// Where the feet swing, too: neither the keys beside the new one nor how it is to be keyed change it.
TEST_F(Pasting, OnFootstepsGivesThePoseAndLeavesOtherKeys) {
    KavMaster& rig = MakeWalkingRig(6);
    const AnimateScope animate(true);
    const int frame = GetTicksPerFrame();
    // The key times are gathered once, before any paste, so that feet() looks at the same moments
    // even when a paste adds a key.
    std::vector<int> keyed;
    for (const LimbRecord& leg : rig.records.record->legs)
        for (const Key& key : leg.keys.track->keys) keyed.push_back(key.time);
    const auto feet = [&] {
        std::vector<Point3> places;
        for (int time : keyed)
            for (int part : {part::LeftLeg, part::RightLeg})
                places.push_back(rig.GetNode(part, 2)->WorldMatrix(time).Translation());
        return places;
    };
    // Takes the places of the feet at those keys that hold them fully. The time of the paste is
    // left out, because its key may be new and would make the lists before and after differ in
    // length.
    const auto standingFeet = [&](int except) {
        std::vector<Point3> places;
        for (int part : {part::LeftLeg, part::RightLeg}) {
            const LimbKeyList& keys = GetLimbRecordOfPart(*rig.records.record, part)->keys;
            for (size_t i = 0; i < keys.records.size(); ++i) {
                const int time = keys.track->keys[i].time;
                if (keys.records[i].ikBlend == 1 && time != except)
                    places.push_back(rig.GetNode(part, 2)->WorldMatrix(time).Translation());
            }
        }
        return places;
    };
    const std::vector<Point3> walk = feet();
    for (int at = 32; at < 62; at += 5) {
        core->SetTime(at * frame);
        // The pose is pasted where it was just copied, so the whole walk has to stay as it is.
        EXPECT_TRUE(Paste(rig, Copy(rig, PoseCopy)));
        EXPECT_LT(FarthestApart(feet(), walk), 0.3f) << at;
        theHold.Undo();

        // Now a pose of another moment, frame 26, is pasted at the same frame.
        core->SetTime(26 * frame);
        CopyInfo& copy = Copy(rig, PoseCopy);
        core->SetTime(at * frame);
        std::vector<Point3> pasted[2];
        for (int mode : {DefaultKeys, CopiedKeys}) {
            EXPECT_TRUE(PasteCopy(rig, &copy, {.pasteMode = mode, .vertical = true, .turn = true}, true));
            // The comparison gives 0 for DefaultKeys and 1 for CopiedKeys, so each mode has its
            // own entry.
            pasted[mode == CopiedKeys] = Places(rig, at * frame);
            // Read while the paste is in effect. The lists can only be compared after the undo has
            // brought back the original keys.
            const std::vector<Point3> others = standingFeet(at * frame);
            theHold.Undo();
            EXPECT_LT(FarthestApart(others, standingFeet(at * frame)), 0.3f) << at << ", mode " << mode;
        }
        // How the pose is keyed must not change the pose itself.
        EXPECT_LT(FarthestApart(pasted[0], pasted[1]), 0.1f) << at;
    }
}

// Also a moment before a foot lands far ahead of that place, and between two such moments.
TEST_F(Pasting, WithItsPlaceABodyIsAsHighAsItWasCopied) {
    KavMaster& rig = MakeWalkingRig(6);
    const AnimateScope animate(true);
    // Takes a frame and reads the height from the vertical part of the body in the world.
    const auto getHeight = [&](int frame) {
        return rig.GetNode(part::Vertical, 0)->WorldMatrix(frame * GetTicksPerFrame()).Translation().z;
    };
    for (const int copied : {25, 40, 55}) {
        core->SetTime(copied * GetTicksPerFrame());
        CopyInfo& copy = Copy(rig, PoseCopy);
        const float height = getHeight(copied);
        // A pose from frame 25, for example, is pasted at frames 29, 32 and 35, and the body has
        // to be as high there as it was at 25.
        for (const int later : {4, 7, 10}) {
            core->SetTime((copied + later) * GetTicksPerFrame());
            EXPECT_TRUE(Paste(rig, copy));
            EXPECT_NEAR(getHeight(copied + later), height, 0.5f) << copied << " at " << copied + later;
            theHold.Undo();
        }
    }
}

TEST_F(Pasting, AnArmLeavesEveryFootstep) {
    KavMaster& rig = MakeRig();
    SkeletonRecord& record = *rig.records.record;
    SetFootsteps(record, Running, 6);
    GenerateFootstepAnimation(record);
    // Marks one step, so that the end of the test can tell whether the paste touched the marks.
    record.footsteps.freeFormSteps.Set(3);
    INode* arm = rig.GetNode(part::LeftArm, 0);
    const INodeTab nodes = Nodes({arm});
    CopyInfo* copy = CopyToCollection(rig, Collection(), TrackCopy, &nodes, kSnapNone, false);
    // Added after the animation was generated and not generated themselves, so these two footsteps
    // are inactive.
    AddFootsteps(record, Running, 2);
    EXPECT_TRUE(Paste(rig, *copy, kOpposite));
    // A track of an arm has nothing to do with the steps: the new ones are still inactive after
    // the paste and the mark on step 3 is still set.
    EXPECT_TRUE(record.footsteps.HasInactiveFootsteps());
    EXPECT_TRUE(record.footsteps.freeFormSteps.Test(3));
}

}  // namespace
}  // namespace kavel
