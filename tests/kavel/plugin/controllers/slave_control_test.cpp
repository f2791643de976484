// The controllers of a rig's nodes, as the host finds them.
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/controllers/part_controls.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/files/scene_stream.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Checks the controllers on a rig's nodes through the host's own calls: saving and loading,
// references to other objects, rows in the track view, and dragging keys in the viewport. Most
// tests start from a rig in free form with keys at time 0, then change it and look at both the
// controller and the master's records, which have to agree. Some also set options that outlive the
// rig, and these are put back at the end of the test.
class NodeControls : public RigTest {
  protected:
    KavSlaveControl& Of(KavMaster& rig, int part, int link = 0) {
        return *GetPartController(rig, part, link);
    }
    // The free form flags are set before the parts are keyed. Clearing evalValid makes the rig
    // work out its pose again from the new keys when a node is next asked for its place.
    KavMaster& MakeKeyed() {
        KavMaster& rig = MakeRig({});
        SkeletonRecord& record = *rig.records.record;
        record.freeForm = record.footsteps.allFreeForm = 1;
        KeyAllParts(record, 0);
        rig.evaluation.evalValid = 0;
        return rig;
    }
};

TEST_F(NodeControls, AreStoredWithTheirPlaceInTheRig) {
    struct Case {
        int part, link, loadedPart, loadedLink;
    };
    // Links 24 and 9 are the last that are accepted in their parts, so 25 and 10 are just outside.
    // A place that can't exist is loaded as part -1, link 0, whether the part or the link was
    // wrong.
    const Case CASES[] = {{part::LeftArm, 3, part::LeftArm, 3},
                          {part::FirstXtra + 7, 24, part::FirstXtra + 7, 24},
                          {part::FirstTwist, 9, part::FirstTwist, 9},
                          {part::Spine, 25, -1, 0},
                          {part::FirstTwist, 10, -1, 0},
                          {-5, 0, -1, 0},
                          {1 << 20, 1, -1, 0}};
    for (const Case& stored : CASES) {
        KavSlaveControl from, to;
        from.part = stored.part;
        from.link = stored.link;
        from.rootLinkFlag = 1;
        ISave save;
        EXPECT_EQ(from.Save(&save), IO_OK);
        ILoad load(save.Bytes());
        EXPECT_EQ(to.Load(&load), IO_OK);
        EXPECT_EQ(to.part, stored.loadedPart);
        EXPECT_EQ(to.link, stored.loadedLink);
        // The flag survives even where the place was replaced.
        EXPECT_EQ(to.rootLinkFlag, 1);

        const std::vector<uint8_t> whole = save.TakeBytes();
        // Tries each shorter beginning of the file, from no bytes at all to one byte too few.
        for (size_t length = 0; length < whole.size(); ++length) {
            const std::vector<uint8_t> cut(whole.begin(),
                                           whole.begin() + static_cast<std::ptrdiff_t>(length));
            ILoad broken(cut);
            // A new controller each time, so that nothing from an earlier load can hide a bad
            // link.
            KavSlaveControl other;
            other.Load(&broken);  // whatever it answers, the place is one that exists
            EXPECT_TRUE(other.link >= 0 && other.link < 25);
        }
    }
}

TEST_F(NodeControls, DoNothingWithoutAMaster) {
    KavSlaveControl slave;
    KavBodyControl body;
    // The casts give both pointers one type, without which the list could not be deduced.
    for (Control* control : {static_cast<Control*>(&slave), static_cast<Control*>(&body)}) {
        Matrix3 place = TranslationMatrix(Point3(1, 2, 3));
        Interval valid = Interval::AllTime();
        control->GetValue(0, &place, valid, METHOD_RELATIVE);
        // With a tolerance of 0 the matrix that was passed in has to come back exactly as it was.
        EXPECT_TRUE(place.Equals(TranslationMatrix(Point3(1, 2, 3)), 0));
        PartTransformRecord move;
        // Nothing is expected of this call and the next four but that they return.
        control->SetValue(0, &move, 1, METHOD_RELATIVE);
        control->MouseCycleStarted(0);
        control->MouseCycleCompleted(0);
        control->BeginEditParams(core, 0, nullptr);
        control->EndEditParams(core, 0, nullptr);
        EXPECT_EQ(control->Display(0, nullptr, nullptr, 0), 0);
        for (unsigned long id : {0x9165ul, 0x9172ul, 0x100101ul, 0x100111ul})
            EXPECT_EQ(control->GetInterface(id), nullptr);
    }
}

TEST_F(NodeControls, LetGoOfAnIKObjectThatIsDeleted) {
    KavMaster& rig = MakeKeyed();
    SkeletonRecord& record = *rig.records.record;
    INode* object = AddBox("Object", {10, 0, 100});
    Of(rig, part::LeftArm).ReplaceReference(1, object);
    // The order matters: the object's matrices are brought up to date, then the hand is held, and
    // only then are the keys made again, so that they record the hold.
    UpdateIKObjectMatrices(rig, 0);
    HoldEnd(record, part::LeftArm);
    KeyAllParts(record, 0);
    rig.evaluation.evalValid = 0;
    const LimbKeyList& keys = GetLimbRecordOfPart(record, part::LeftArm)->keys;
    // Without this the 0 after the deletion would prove nothing.
    ASSERT_EQ(keys.records[0].ikSpace, 2);
    const Matrix3 hand = rig.GetNode(part::LeftArm, 3)->WorldMatrix(0);

    // Begin and Accept make the deletion one step, which the Undo below takes back as a whole.
    theHold.Begin();
    object->Delete(0, false);
    theHold.Accept("Delete");
    EXPECT_EQ(rig.ik.ikObjects[0], nullptr);
    EXPECT_EQ(Of(rig, part::LeftArm).targetNode, nullptr);
    EXPECT_EQ(keys.records[0].ikSpace, 0) << "nothing holds the hand any more";

    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(rig.ik.ikObjects[0], object);
    EXPECT_EQ(Of(rig, part::LeftArm).targetNode, object);
    // The record is looked up afresh here, so the check doesn't depend on the reference taken
    // before the undo.
    EXPECT_EQ(GetLimbRecordOfPart(*rig.records.record, part::LeftArm)->keys.records[0].ikSpace, 2);
    EXPECT_TRUE(rig.GetNode(part::LeftArm, 3)->WorldMatrix(0).Equals(hand, 0.01f));
}

TEST_F(NodeControls, OfACopyFollowTheSameObjects) {
    KavMaster& rig = MakeKeyed();
    INode* object = AddBox("Object", {10, 0, 100});
    // The three parts end up in different places: the left arm in ikObjects[0], the right leg in
    // ikObjects[3] and the head in headTarget.
    for (int part : {part::LeftArm, part::RightLeg, part::Head}) Of(rig, part).ReplaceReference(1, object);
    KavMaster* copy = GetNodeMaster(core->CloneNodes(Nodes({rig.GetNode(part::Pelvis, 0)}))[0]);
    // If the clone led back to the first rig, all that follows would pass without testing a copy.
    ASSERT_TRUE(copy && copy != &rig);
    EXPECT_EQ(copy->ik.ikObjects[0], object);
    EXPECT_EQ(copy->ik.ikObjects[3], object);
    EXPECT_EQ(copy->ik.headTarget, object);
    // One deletion has to reach the copy's references as well as those of the first rig.
    object->Delete(0, false);
    EXPECT_EQ(copy->ik.ikObjects[0], nullptr);
    EXPECT_EQ(Of(*copy, part::RightLeg).targetNode, nullptr);
    EXPECT_EQ(copy->ik.headTarget, nullptr);
}

TEST_F(NodeControls, ShowOneRowForLinksThatAreKeyedTogether) {
    KavMaster& rig = MakeKeyed();
    // While this option is on, the rows can't show which links are keyed together.
    subAnimOptions.showAllTracksInTV = 0;
    SkeletonRecord& record = *rig.records.record;
    SetSeparateTracks(record, part::Spine, true);
    SetSeparateTracks(record, part::LeftArm, false);
    struct Case {
        int part, link;
        bool shown;
    };
    // The spine has separate tracks, so its link 2 gets a row. The left arm is keyed as one, so
    // link 0 stands for it and link 2 is hidden. HideFromTrackView answers 0 for a row that is
    // shown.
    for (Case row : {Case{part::Pelvis, 0, true}, Case{part::Turn, 0, true}, Case{part::Spine, 2, true},
                     Case{part::LeftArm, 0, true}, Case{part::LeftArm, 2, false},
                     Case{part::LeftFingers, 0, false}, Case{part::Head, 0, false}})
        EXPECT_EQ(Of(rig, row.part, row.link).HideFromTrackView() == 0, row.shown)
            << row.part << " " << row.link;
    SetSeparateTracks(record, part::LeftFingers, true);
    EXPECT_EQ(Of(rig, part::LeftFingers, 4).HideFromTrackView(), 0);
    // The mixer hides even the pelvis, which had a row a moment ago.
    rig.modes.mixerMode = 1;
    EXPECT_EQ(Of(rig, part::Pelvis).HideFromTrackView(), 1);
    rig.modes.mixerMode = 0;
    subAnimOptions.showAllTracksInTV = 1;
}

// Keys of the centre of mass are points in the viewports. Each step of a drag counts from where they were.
TEST_F(NodeControls, MoveKeysOfTheCentreOfMass) {
    KavMaster& rig = MakeKeyed();
    SkeletonRecord& record = *rig.records.record;
    // Adds a second key, so index 0 is at time 0 and index 1 at 1600. Only the second is dragged.
    KeyAllParts(record, 1600);
    core->Select(rig.GetNode(part::Horizontal, 0));
    HostUser::ShowTask(4);
    // A copy and not a reference, since the drags change the record itself.
    const HorizontalKeyRecord before = record.horizontalKeys.records[1];
    const float height = record.verticalKeys.records[1].comHeight;
    const Point3 move(0, 5, 7);
    comTrackSelection.lock = 1;  // else the tracks follow the tool
    const auto drag = [&](int mask, Point3 by) {
        comTrackSelection.trackMask = mask;
        core->SetLevel(1, 1);
        for (int i : {0, 1}) {
            // A mask of several tracks isn't equal to COMVertical, so it selects the horizontal
            // key. That key must then stay where it is.
            KeyTrack* track =
                GetPartKeyTrack(record, mask == COMVertical ? part::Vertical : part::Horizontal);
            track->SetKeySelected(i, i == 1);
        }
        // Two steps, both measured from the start. If they were added up, the key would go 6.5
        // instead of 5 along host y, and the height would grow by 9.1 instead of 7.
        ASSERT_TRUE(HostUser::Drag(Interface::TOOL_MOVE, {by * 0.3f, by}));
    };
    drag(COMHorizontal, move);
    EXPECT_NEAR(record.horizontalKeys.records[1].position.x, before.position.x, 0.001f);
    EXPECT_NEAR(record.horizontalKeys.records[1].position.z, before.position.z - 5, 0.001f)
        << "5 along host y";
    // The 7 upwards is dropped, because only the horizontal track was chosen.
    EXPECT_EQ(record.verticalKeys.records[1].comHeight, height);
    drag(COMVertical, move);
    EXPECT_NEAR(record.verticalKeys.records[1].comHeight, height + 7, 0.001f);
    drag(COMHorizontal | COMTurn, move);
    // Still 5 from the first drag; a key that had followed this one would be at 10.
    EXPECT_NEAR(record.horizontalKeys.records[1].position.z, before.position.z - 5, 0.001f)
        << "no single track";
    EnterFigureMode(rig);
    drag(COMVertical, move);
    EXPECT_NEAR(record.verticalKeys.records[1].comHeight, height + 7, 0.001f) << "only the figure is shaped";
    // The selection is shared by all rigs, so the lock and the mask must not reach the next test.
    comTrackSelection = {};
}

}  // namespace
