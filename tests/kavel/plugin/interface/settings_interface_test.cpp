// Settings that scripts reach through a rig: some are its own, most belong to all rigs.
#include <climits>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/figure/display_settings.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace {

using namespace kavel;

using Settings = RigTest;

TEST_F(Settings, OfTheDisplayAlwaysLeaveSomethingOfTheBody) {
    KavMaster& rig = MakeRig();
    constexpr int BONES = 1, OBJECTS = 2, PATHS = 16;
    // Each pair holds the flags that are set and the flags that must be read back. Bones alone or
    // objects alone are enough to see a body, so neither brings the other along.
    for (const auto& [set, shown] :
         {std::pair(BONES, BONES), {OBJECTS, OBJECTS}, {BONES | OBJECTS | PATHS, BONES | OBJECTS | PATHS}}) {
        rig.SetDisplaySettings(set);
        // The mask keeps other display flags out of the comparison.
        EXPECT_EQ(rig.GetDisplaySettings() & (BONES | OBJECTS | PATHS), shown);
    }
    // Without a flag nothing of the body would be left, so bones and objects both come back: 0
    // reads as 1 | 2 = 3.
    rig.SetDisplaySettings(0);
    EXPECT_EQ(rig.GetDisplaySettings() & (BONES | OBJECTS | PATHS), BONES | OBJECTS);
}

TEST_F(Settings, OfTheDisplayLeaveFootstepsHidden) {
    KavMaster& rig = MakeRig();
    SetDisplayFootsteps(rig, 0);
    // Writing back the flags just as they were read must not bring the footsteps themselves into
    // view.
    rig.SetDisplaySettings(rig.GetDisplaySettings());
    EXPECT_FALSE(rig.display.showFootsteps) << "their numbers were on";
}

TEST_F(Settings, OfDynamicsChangeTheMotionOnFootsteps) {
    KavMaster& rig = MakeWalkingRig();
    const float gravity = rig.GetGravAccel();
    // Half of 0 would be no change at all, so the undo check below needs a gravity above 0.
    EXPECT_GT(gravity, 0);
    ExpectUndoable(rig, [&] { rig.SetGravAccel(gravity / 2); });
    EXPECT_FLOAT_EQ(rig.GetGravAccel(), gravity / 2);
    ExpectUndoable(rig, [&] { rig.SetDynamicsType(1); });
    EXPECT_EQ(rig.GetDynamicsType(), 1);
    // In mixer mode the setter must still work, and it gets the first value back.
    rig.EnterMode(ModeMixer, 0);
    rig.SetGravAccel(gravity);
    EXPECT_FLOAT_EQ(rig.GetGravAccel(), gravity);
}

TEST_F(Settings, OfGravityHoldForTheRigWhateverLayerIsCurrent) {
    KavMaster &plain = MakeRig(), &layered = MakeRig();
    for (KavMaster* rig : {&plain, &layered}) {
        SetFootsteps(*rig->records.record, Jumping, 4);
        GenerateFootstepAnimation(*rig->records.record);
        // The layer comes after the footstep animation and before the change of gravity. That is
        // the one difference between the two rigs, so unequal motions would mean that the change
        // missed the base layer.
        if (rig == &layered) rig->CreateLayer(1, "");
        rig->SetGravAccel(rig->GetGravAccel() / 2);
    }
    ExpectScaled(SeenMotion(layered), SeenMotion(plain), 1, 0.01f);
}

TEST_F(Settings, OfAllRigsAreSetThroughAnyOfThem) {
    KavMaster &rig = MakeRig(), &other = MakeRig();
    // A setting as a pair of member pointers, so that one loop can set it through one rig and read
    // it through another.
    struct Switch {
        const char* name;
        void (IKavMaster::*set)(bool);
        bool (IKavMaster::*get)();
    };
    for (const Switch& s :
         {Switch{"extra tracks", &IKavMaster::SetEnableSubAnims, &IKavMaster::GetEnableSubAnims},
          Switch{"their editing", &IKavMaster::SetManipSubAnims, &IKavMaster::GetManipSubAnims},
          Switch{"rows", &IKavMaster::SetShowAllTracksInTV, &IKavMaster::GetShowAllTracksInTV},
          Switch{"track bar", &IKavMaster::SetShowKavelInTrackBar, &IKavMaster::GetShowKavelInTrackBar},
          Switch{"key highlight", &IKavMaster::SetKeyHighlight, &IKavMaster::GetKeyHighlight}}) {
        SCOPED_TRACE(s.name);
        // The test flips the value that it finds and lets the other rig put it back. Both
        // directions are checked, and later tests find the shared setting as it was.
        const bool before = (rig.*s.get)();
        (rig.*s.set)(!before);
        EXPECT_EQ((other.*s.get)(), !before);
        (other.*s.set)(before);
        EXPECT_EQ((rig.*s.get)(), before);
    }
    // -1 and 7 lie just outside the range, as 6 is accepted below. A refused lock reads as 0
    // although 1 was written.
    for (int lock : {INT_MIN, -1, 7, INT_MAX}) {
        rig.SetAdaptLock(lock, 1);
        EXPECT_EQ(rig.GetAdaptLock(lock), 0);
    }
    rig.SetAdaptLock(6, 1);
    EXPECT_EQ(other.GetAdaptLock(6), 1);
    // Other rigs share this lock, so it has to be released again.
    rig.SetAdaptLock(6, 0);
}

TEST_F(Settings, OfNewFootstepsBelongToTheirGait) {
    KavMaster& rig = MakeRig();
    const int former = rig.GetFSGaitMode();
    // Indexed by the gait itself, 1 to 3, so slot 0 is never read.
    int grounds[4];
    for (int gait : {1, 2, 3}) {
        rig.SetFSGaitMode(gait);
        grounds[gait] = rig.GetFSGroundDuration();
        // Every gait gets numbers of its own, 1601 and 801 up to 1603 and 803, so a value that
        // landed with another gait would show.
        rig.SetFSGroundDuration(1600 + gait);
        rig.SetFSAirDuration(800 + gait);
    }
    // No gait has the number 7: what is written then goes nowhere and reads as 0, and the loop
    // below finds the three gaits untouched.
    rig.SetFSGaitMode(7);
    rig.SetFSGroundDuration(5);
    EXPECT_EQ(rig.GetFSGroundDuration(), 0);
    for (int gait : {1, 2, 3}) {
        rig.SetFSGaitMode(gait);
        EXPECT_EQ(rig.GetFSGroundDuration(), 1600 + gait);
        EXPECT_EQ(rig.GetFSAirDuration(), 800 + gait);
        rig.SetFSGroundDuration(grounds[gait]);
    }
    rig.SetFSGaitMode(former);
}

TEST_F(Settings, HaveAListOfPreferredClips) {
    KavMaster& rig = MakeRig();
    EXPECT_TRUE(rig.AddPrefClip("A", 10));
    EXPECT_TRUE(rig.AddPrefClip("B", 20));
    EXPECT_TRUE(rig.AddPrefClip("C", 30));
    // A name that is in the list already gets the new number in its old place and makes no second
    // entry.
    EXPECT_TRUE(rig.AddPrefClip("A", 40));
    EXPECT_TRUE(rig.DeletePrefClip("B"));
    EXPECT_FALSE(rig.DeletePrefClip("b"));
    // A with 40 and C with 30 are left. C moved up from index 2 to 1 when B went, which makes 2
    // the first index without a clip below.
    ASSERT_EQ(rig.NumPrefClips(), 2);
    EXPECT_EQ(rig.GetPrefClipProb(0), 40);
    EXPECT_STREQ(rig.GetPrefClip(1), "C");
    for (int index : {INT_MIN, -1, 2, INT_MAX}) {
        EXPECT_STREQ(rig.GetPrefClip(index), "");
        EXPECT_EQ(rig.GetPrefClipProb(index), 0);
    }
    EXPECT_FALSE(rig.AddPrefClip(std::string(260, 'x').c_str(), 1));
    EXPECT_FALSE(rig.AddPrefClip(nullptr, 1));
    // A and C are still in the list, so 98 of these 200 names fit before it is full at 100.
    for (int i = 0; i < 200; ++i) rig.AddPrefClip(std::to_string(i).c_str(), i);
    EXPECT_EQ(rig.NumPrefClips(), 100);
    // The cast turns the newer interface into its base, so that both pointers are compared as the
    // same type.
    EXPECT_EQ(rig.GetMixer(), static_cast<IMixer*>(rig.GetMixer8()));
}

}  // namespace
