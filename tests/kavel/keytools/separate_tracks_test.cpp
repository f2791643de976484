/*
 * Gives the links of a part key tracks of their own, joins them again, and checks that the motion
 * stays as it was. The fixture samples the places of arms, fingers, a leg and the spine over one
 * second, and the tests compare such lists from before and after a change. Besides the plain
 * switch this covers generated walks, arms that are removed and put back, new layers, and links
 * that lacked a key when their tracks were joined. Lists can be compared only for rigs with the
 * same links, since places are matched by index.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/arms_and_digits.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

class SeparateTracks : public RigTest {
  protected:
    // Five times, as the end is included: 0, a quarter, a half, three quarters and one second. The
    // places of one time lie together, which a later test uses to tell the times apart by index.
    static std::vector<Point3> Ends(KavMaster& rig) {
        std::vector<Point3> places;
        for (int time = 0; time <= TicksPerSecond; time += TicksPerSecond / 4)
            for (int part : {part::LeftArm, part::RightArm, part::LeftFingers, part::RightLeg, part::Spine})
                for (int link = 0; link < GetLinkCount(*rig.records.record, part); ++link)
                    places.push_back(rig.GetNode(part, link)->WorldMatrix(time).Translation());
        return places;
    }
    // Reports one greatest distance with the name of the step, instead of a failure for each link
    // at each time.
    static void ExpectSamePlaces(const std::vector<Point3>& a, const std::vector<Point3>& b,
                                 const char* step) {
        float farthest = 0;
        for (size_t i = 0; i < a.size(); ++i) farthest = std::max(farthest, Length(a[i] - b[i]));
        EXPECT_LT(farthest, 0.05f) << step;
    }
};

TEST_F(SeparateTracks, ComeAndGoInAnyOrderWithoutAChangeOfMotion) {
    struct Step {
        const char* name;
        // Both kinds of switch show in the arm's count: 4 links and the fingers as one make 5
        // tracks, 4 links and 5 single fingers make 9. With nothing separated it is 0.
        int part, on, linkTracks;  // of the left arm: 4 links and 5 fingers
    };
    // The steps build on each other, so their order matters. Switching the arms while the fingers
    // are apart leaves 9, and separating the fingers alone gives 9 as well. A switch on either
    // side counts for both arms, which is why both are checked after each step.
    constexpr Step STEPS[] = {
        {"arms on", part::LeftArm, 1, 5},
        {"fingers on", part::LeftFingers, 1, 9},
        {"arms off", part::RightArm, 0, 9},
        {"arms on again", part::LeftArm, 1, 9},
        {"fingers off", part::RightFingers, 0, 5},
        {"arms off again", part::LeftArm, 0, 0},
        {"fingers alone", part::LeftFingers, 1, 9},
        {"fingers off again", part::LeftFingers, 0, 0},
        {"spine on", part::Spine, 1, 0},
        {"spine off", part::Spine, 0, 0},
    };
    KavMaster& rig = MakeMovingRig();
    const std::vector<Point3> before = Ends(rig);
    for (const Step& step : STEPS) {
        theHold.Begin();
        rig.SetSeparateTracks(step.part, step.on);
        theHold.Accept("");
        EXPECT_EQ(rig.GetSeparateTracks(step.part), step.on) << step.name;
        for (int arm : {part::LeftArm, part::RightArm}) {
            const KeyTrack& track = *GetPartKeyTrack(*rig.records.record, arm);
            // A key stands for one time, not for one link, so separating the tracks must not
            // multiply the two keys.
            EXPECT_EQ(track.GetNumKeys(), 2) << step.name;
            EXPECT_EQ(track.separateTracks, step.linkTracks > 0) << step.name;
            EXPECT_EQ(track.linkTrackCount, step.linkTracks) << step.name;
        }
        // Compared with the state before the first step, so that small losses over all ten
        // switches would add up and be noticed.
        ExpectSamePlaces(before, Ends(rig), step.name);
    }
}

TEST_F(SeparateTracks, WalkAsTheOthers) {
    std::vector<Point3> places[2];
    // The tracks are separated before the walk is made, so the generation itself has to write keys
    // for the separate links. The result must be the walk of a leg with joined tracks.
    for (int on : {0, 1}) {
        KavMaster& rig = MakeRig();
        rig.SetSeparateTracks(part::LeftLeg, on);
        SetFootsteps(*rig.records.record, Walking, 6);
        GenerateFootstepAnimation(*rig.records.record);
        // The record was filled directly, past the rig, so the posture kept from an earlier
        // evaluation has to be marked as outdated before the nodes are read.
        rig.evaluation.evalValid = 0;
        places[on] = Ends(rig);
    }
    ExpectSamePlaces(places[0], places[1], "walk");
}

TEST_F(SeparateTracks, AndAnglesOfArmsWaitUntilTheseComeBack) {
    KavMaster& rig = MakeMovingRig();
    rig.SetSeparateTracks(part::LeftArm, 1);
    rig.SetEulerActive(part::LeftArm, 0);
    // Two more keys for the forearm alone, each turning it by about 45 degrees, so its track
    // differs from those of the other links.
    for (const int time : {TicksPerSecond / 3, TicksPerSecond / 2}) {
        INode* forearm = rig.GetNode(part::LeftArm, 2);
        rig.SetKavelRotation(Quat(forearm->WorldMatrix(time)) * Quat(0.0f, 0.38f, 0.0f, 0.92f), time, forearm,
                             1);
    }
    const auto poses = [&] {
        std::vector<Quat> turns;
        for (int time = 0; time <= TicksPerSecond; time += TicksPerSecond / 10)
            for (int link = 1; link < 4; ++link)
                turns.emplace_back(rig.GetNode(part::LeftArm, link)->WorldMatrix(time));
        return turns;
    };
    const std::vector<Quat> before = poses();
    // First the arms are taken away, then given back, each time in figure mode. Their separate
    // keys and angles have to survive the time without arms.
    for (const int on : {0, 1}) {
        EnterFigureMode(rig);
        SetArms(rig, on, true);
        ExitFigureMode(rig, true);
    }
    const std::vector<Quat> after = poses();
    // The w of the turn from one pose to the other is the cosine of half its angle, so 0.9999
    // allows about 1.6 degrees. The sign is dropped because a quaternion and its negative are the
    // same turn.
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_GT(std::abs((Inverse(before[i]) * after[i]).w), 0.9999f) << i;
}

TEST_F(SeparateTracks, AreTakenOverByNewLayers) {
    KavMaster& rig = MakeMovingRig();
    rig.SetSeparateTracks(part::LeftArm, 1);
    // The new layer starts without keys but takes over the setting. A key set for link 2 therefore
    // belongs to that link's track and not to link 1's.
    rig.CreateLayer(1, "Up");
    EXPECT_TRUE(rig.GetSeparateTracks(part::LeftArm));
    SetPartKey(rig, 0, {.part = part::LeftArm, .link = 2, .withUndo = true});
    const KeyTrack& track = *GetPartKeyTrack(*rig.records.record, part::LeftArm);
    ASSERT_EQ(track.GetNumKeys(), 1);
    EXPECT_TRUE(track.IsKeyInLinkTrack(0, 2));
    EXPECT_FALSE(track.IsKeyInLinkTrack(0, 1));
}

TEST_F(SeparateTracks, JoinedKeysHoldTheMotionOfLinksThatHadNone) {
    KavMaster& rig = MakeMovingRig();
    ExpectUndoable(rig, [&] { rig.SetSeparateTracks(part::Spine, 1); });
    // Halfway through, link 1 gets a key and the other spine links get none. When the tracks are
    // joined, the common key needs values for these links too, taken from their motion at that
    // time.
    SetPartKey(rig, TicksPerSecond / 2, {.part = part::Spine, .link = 1});
    const std::vector<Point3> before = Ends(rig);
    rig.SetSeparateTracks(part::Spine, 0);
    const std::vector<Point3> after = Ends(rig);
    // At the key times, which are every other one of the samples.
    const size_t perTime = before.size() / 5;
    for (size_t i = 0; i < before.size(); ++i) {
        // Samples 0, 2 and 4 lie at the start, the half and the end, where keys are. In between,
        // the joined keys may curve differently, so those samples are left out.
        if (i / perTime % 2 == 0) {
            EXPECT_LT(Length(after[i] - before[i]), 0.05f) << i;
        }
    }
}

}  // namespace
}  // namespace kavel
