/*
 * Tries the search for keys at times where they cannot stay: before 0, outside the footsteps or
 * out of order. The tests put a key there directly in its track, run the check, and look at its
 * answer and at what the user was told. The answer is 1 while such keys remain, and 0 if there are
 * none or the user had them deleted. The fixture finds the warnings by their texts in the last box
 * and then empties the user's log, so it can be asked just once after each check.
 */
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

class KeyChecks : public RigTest {
  protected:
    // The key keeps its index whatever its new time is, which is how a track gets out of order.
    void MoveKey(KavMaster& rig, int part, int key, int time) {
        GetPartKeyTrack(*rig.records.record, part)->SetKeyTime(key, time);
    }
    // The numbers of those warnings that the last box showed.
    std::vector<int> Told() {
        std::vector<int> told;
        // The warnings are found in this order, so expected lists must name them in it too.
        for (int id : {text::KeysBeforeTimeZero, text::KeysOutsideFootsteps, text::KeysOutOfOrder}) {
            if (!User::log.empty() &&
                User::log.back().text.find(LoadResourceCStr(id).Data()) != std::string::npos)
                told.push_back(id);
        }
        User::log.clear();
        return told;
    }
};

TEST_F(KeyChecks, TellWhichKeysCannotStay) {
    struct Case {
        const char* what;
        bool walks;
        int part, key, time;
        std::vector<int> told;
    };
    // Frame 1000 at 160 ticks a frame, far behind the last footstep.
    const int late = 1000 * 160;
    // The second key is at 4800, so a first key moved to 9600 passes it, and one moved to 4800
    // meets it. Behind the footsteps the spine key is out of order as well. The leg has its last
    // key moved, which keeps the order, and a leg may have keys out there.
    for (const Case& test :
         {Case{"as they should be", false, part::Spine, 1, 4800, {}},
          Case{"before 0 in free form", false, part::LeftArm, 0, -160, {text::KeysBeforeTimeZero}},
          Case{"out of order", false, part::Spine, 0, 9600, {text::KeysOutOfOrder}},
          Case{"two at one time", false, part::Pelvis, 0, 4800, {text::KeysOutOfOrder}},
          Case{"behind the footsteps",
               true,
               part::Spine,
               0,
               late,
               {text::KeysOutsideFootsteps, text::KeysOutOfOrder}},
          Case{"a leg behind the footsteps", true, part::LeftLeg, -1, late, {}}}) {
        SCOPED_TRACE(test.what);
        KavMaster& rig = test.walks ? MakeWalkingRig() : MakeMovingRig();
        const KeyTrack& track = *GetPartKeyTrack(*rig.records.record, test.part);
        // -1 stands for the last key of the track, whose index depends on the motion.
        MoveKey(rig, test.part, test.key < 0 ? track.GetNumKeys() - 1 : test.key, test.time);
        EXPECT_EQ(CheckKeyTimes(rig, 3, 0), test.told.empty() ? 0 : 1);
        EXPECT_EQ(Told(), test.told);
    }
}

TEST_F(KeyChecks, DeleteThemWhenTheUserAgrees) {
    KavMaster& rig = MakeMovingRig({.props = {1, 0}});
    for (int part : {part::LeftArm, part::Prop1}) MoveKey(rig, part, 0, -160);
    const RigImage broken(rig);

    // The answer has to be waiting before the check opens its box. After a no the keys stay and
    // the check still reports them.
    User::AnswerBox(IDNO);
    EXPECT_EQ(CheckKeyTimes(rig, 3, 1), 1);
    ExpectSame(broken, RigImage(rig));

    ExpectStepUndoable(rig, [&rig] {
        User::AnswerBox(IDYES);
        EXPECT_EQ(CheckKeyTimes(rig, 3, 1), 0);
    });
    // The arm and the prop each lose the one key before 0 and keep the other, and the spine keeps
    // both of its keys.
    EXPECT_EQ(GetPartKeyTrack(*rig.records.record, part::LeftArm)->GetNumKeys(), 1);
    EXPECT_EQ(GetPartKeyTrack(*rig.records.record, part::Prop1)->GetNumKeys(), 1);
    EXPECT_EQ(GetPartKeyTrack(*rig.records.record, part::Spine)->GetNumKeys(), 2);
}

TEST_F(KeyChecks, GoToTheLogWhileASceneIsRead) {
    KavMaster& rig = MakeMovingRig();
    MoveKey(rig, part::Spine, 0, -160);
    fileReading.LoadingFromScene = 1;
    EXPECT_EQ(CheckKeyTimes(rig, 2, 0), 1);
    // The flag is shared by everything that reads files, so it is cleared before other tests run.
    fileReading.LoadingFromScene = 0;
    EXPECT_TRUE(User::log.empty());
    EXPECT_EQ(core->LogEntries().size(), 1u);
}

TEST_F(KeyChecks, LeaveAMotionAloneThatCannotBeSaved) {
    KavMaster& rig = MakeWalkingRig();
    // Two footsteps of the same foot now start at once, which no deleting of keys can mend.
    rig.records.record->footsteps.sideLists[0][1].start = rig.records.record->footsteps.sideLists[0][0].start;
    const RigImage broken(rig);
    ValidateMotionBeforeSave(rig);
    // The user is told once, and the motion stays as it is.
    EXPECT_EQ(User::log.size(), 1u);
    ExpectSame(broken, RigImage(rig));
}

}  // namespace
