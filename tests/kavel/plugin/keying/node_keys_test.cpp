// The keys of a rig in the track view and in scripts: selected, dragged, copied, deleted and pasted node by
// node.
#include <functional>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/rig_key_record.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/drag.h"
#include "platform/host/track_view/track_view.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/plugin/keying/keyed_rig_test.h"

namespace {

using namespace kavel;

using NodeKeys = KeyedRigTest;

using Frames = std::vector<int>;

// The steps build on each other within one track. Keys start at 0 and SECOND, which is 30 frames,
// the move puts the later one at 40, and the copy adds one at 5. Poses are read before the first
// edit, because afterwards the old times no longer hold those keys.
TEST_F(NodeKeys, KeepTheirPosesWhereTheyAreDraggedTo) {
    for (const Link& link : LINKS) {
        SCOPED_TRACE(link.name);
        KavSlaveControl* track = Track(link);
        const Quat first = KeyPose(link, 0), last = KeyPose(link, SECOND);
        Select(track, SECOND);
        // The list holds the offsets the mouse passes through, each measured from where the drag
        // began, so only the last one counts: 30 + 10 = 40 frames. If the steps added up, the key
        // would land at 101.
        ExpectStepUndoable(*rig, [&] { HostUser::DragKeys(track, {FRAME, 60 * FRAME, 10 * FRAME}); });
        EXPECT_EQ(Times(track), Frames({0, SECOND + 10 * FRAME}));
        ExpectPose(last, KeyPose(link, SECOND + 10 * FRAME));

        // A copy leaves its source alone.
        Select(track, 0);
        // Select must have dropped the key moved before, or this drag would also leave a copy of
        // it at 45 frames.
        ExpectStepUndoable(*rig, [&] { HostUser::DragKeys(track, {FRAME, 5 * FRAME}, true); });
        EXPECT_EQ(Times(track), Frames({0, 5 * FRAME, SECOND + 10 * FRAME}));
        ExpectPose(first, KeyPose(link, 5 * FRAME));
        ExpectPose(first, KeyPose(link, 0));
        // The copy at 5 frames now has index 1, between 0 and 40. The selection passes to it, so
        // that a further drag would take the copy and not the source.
        EXPECT_TRUE(track->KeySelected(1));
        EXPECT_FALSE(track->KeySelected(0));

        // With the last argument false the drag is not kept. Neither a copy nor a move may then
        // leave a trace in the rig, which is compared as a whole and not just by key times.
        const RigImage before(*rig);
        HostUser::DragKeys(track, {3 * FRAME}, true, false);
        HostUser::DragKeys(track, {3 * FRAME}, false, false);
        ExpectSame(before, RigImage(*rig));
    }
}

// Each copy has the pose of its own source, also where a copy takes the place of another source.
TEST_F(NodeKeys, AreCopiedTogether) {
    const Link spine = LINKS[0];
    KavSlaveControl* track = Track(spine);
    const Quat first = KeyPose(spine, 0), last = KeyPose(spine, SECOND);
    // SelectKey takes an index, while the Select helper of these tests takes a time.
    track->SelectKey(0, true);
    track->SelectKey(1, true);
    EXPECT_EQ(track->NumSelectedKeys(), 2);
    HostUser::DragKeys(track, {SECOND}, true);
    EXPECT_EQ(Times(track), Frames({0, SECOND, 2 * SECOND}));
    // The copy of the first key lands at SECOND, on the second source. The second pose must be
    // taken before that happens, or the key at 2 * SECOND would get the first pose too.
    ExpectPose(first, KeyPose(spine, SECOND));
    ExpectPose(last, KeyPose(spine, 2 * SECOND));
}

TEST_F(NodeKeys, OfAWholeRigGoTogether) {
    constexpr int LATER = 10 * FRAME;
    // A plain shift by 10 frames. UnmapTime has to stay the exact inverse of MapTime.
    struct Shift : TimeMap {
        int MapTime(int t) override { return t + LATER; }
        int UnmapTime(int t) override { return t - LATER; }
    } shift;
    const SeenMotion before(*rig);
    std::vector<Control*> tracks;
    // All keys of all part controllers are selected, so the motion as a whole should come out
    // unchanged and merely later.
    for (KavSlaveControl* track : CollectRigPartControllers(*rig)) {
        for (int i = 0; i < track->NumKeys(); ++i) track->SelectKey(i, true);
        tracks.push_back(track);
    }
    ExpectStepUndoable(*rig, [&] {
        MouseEdit drag("Move Keys");
        drag.Start(tracks);
        // The same map is applied in two steps, yet the keys may end up only 10 frames later, not
        // 20. Each step has to start again from the keys as they were when the drag began.
        for (int step = 0; step < 2; ++step)
            drag.Step([&] {
                for (Control* track : tracks) track->MapKeys(&shift, KEYS_SELECTED);
            });
        drag.Accept();
    });
    // The motion is read 10 frames later than before and compared at scale 1, so a part that
    // lagged behind or moved twice would show.
    ExpectScaled(SeenMotion(*rig, LATER / FRAME), before, 1, 0.01f);
}

TEST_F(NodeKeys, AreSelectedWithUndo) {
    for (const Link& link : LINKS) {
        SCOPED_TRACE(link.name);
        KavSlaveControl* track = Track(link);
        ExpectStepUndoable(*rig, [&] { HostUser::ClickTrack(track, SECOND, SELECT_ON); });
        EXPECT_TRUE(track->KeySelected(1));
        BitArray selected;
        // The interval starts one tick after 0 to leave out the first key. The bits are counted
        // from the first key inside the interval, so the key with index 1 in the track is bit 0
        // here.
        EXPECT_EQ(track->KeySelection(selected, Interval(1, SECOND), 0), 1);
        EXPECT_EQ(selected.Size(), 1);
        EXPECT_TRUE(selected.Test(0));
        HostUser::ClickTrack(track, SECOND, SELECT_OFF);
        EXPECT_EQ(track->NumSelectedKeys(), 0);
    }
}

TEST_F(NodeKeys, OfSeparateLinksComeAndGoAlone) {
    SkeletonRecord& record = *rig->records.record;
    // The left arm is switched both in the record and on its key track, with the track counts
    // brought in line between the two. The tail is not switched here, yet is held to the same
    // expectations below.
    SetSeparateTracks(record, part::LeftArm, true);
    SyncLinkTrackCounts(record);
    GetPartKeyTrack(record, part::LeftArm)->SetSeparateTracks(true);
    for (int part : {part::Tail, part::LeftArm}) {
        SCOPED_TRACE(part);
        KavSlaveControl *one = Track(part, 1), *other = Track(part, 2);
        // ADD_SELECT_ONLY leaves the new key as the selected one, and the drags below rely on
        // that, as they select nothing themselves.
        ExpectUndoable(*rig, [&] { one->AddNewKey(10 * FRAME, ADD_SELECT_ONLY); });
        EXPECT_EQ(Times(one), Frames({0, 10 * FRAME, SECOND}));
        EXPECT_EQ(Times(other), Frames({0, SECOND}));
        // Indices belong to one link's track. The added key pushes SECOND to index 2 in its own
        // track, while in the other track it stays at 1.
        EXPECT_EQ(other->KeyIndex(SECOND), 1);
        EXPECT_EQ(one->KeyIndex(SECOND), 2);
        ExpectStepUndoable(*rig, [&] { HostUser::DragKeys(one, {FRAME, 2 * FRAME}); });
        EXPECT_EQ(Times(one), Frames({0, 12 * FRAME, SECOND}));
        EXPECT_EQ(Times(other), Frames({0, SECOND}));
        // The moved key at 12 frames is still selected, so its copy lands at 12 + 3 = 15.
        ExpectStepUndoable(*rig, [&] { HostUser::DragKeys(one, {FRAME, 3 * FRAME}, true); });
        EXPECT_EQ(Times(one), Frames({0, 12 * FRAME, 15 * FRAME, SECOND}));
        EXPECT_EQ(Times(other), Frames({0, SECOND}));
        Select(one, SECOND);
        ExpectUndoable(*rig, [&] { one->DeleteKeyAtTime(SECOND); });
        // The selection must go with the deleted key and not slip to a neighbour that takes over
        // its index.
        EXPECT_EQ(one->NumSelectedKeys(), 0);
        EXPECT_EQ(Times(one), Frames({0, 12 * FRAME, 15 * FRAME}));
        EXPECT_EQ(Times(other), Frames({0, SECOND}));
    }
}

TEST_F(NodeKeys, OfAnArmGoTogetherBesideSeparateFingers) {
    rig->SetSeparateTracks(part::LeftFingers, 1);
    KavSlaveControl *arm = Track(part::LeftArm, 1), *fingertip = Track(part::LeftFingers, 2);
    Select(arm, SECOND);
    // A drag of no distance must leave the key where it is and still selected, so that the next
    // drag can take it from 30 to 32 frames.
    HostUser::DragKeys(arm, {0});  // pressed and let go
    HostUser::DragKeys(arm, {FRAME, 2 * FRAME});
    EXPECT_EQ(Times(arm), Frames({0, SECOND + 2 * FRAME}));
    Select(arm, 0);
    HostUser::DragKeys(arm, {FRAME}, true);
    EXPECT_EQ(Times(arm), Frames({0, FRAME, SECOND + 2 * FRAME}));
    // The arm's edits must not reach the fingers, which have separate tracks, and the fingertip is
    // then copied by itself.
    EXPECT_EQ(Times(fingertip), Frames({0, SECOND}));
    Select(fingertip, SECOND);
    HostUser::DragKeys(fingertip, {FRAME}, true);
    EXPECT_EQ(Times(fingertip), Frames({0, SECOND, SECOND + FRAME}));
}

TEST_F(NodeKeys, AreAddedAndDeletedByCommands) {
    for (const Link& link : LINKS) {
        SCOPED_TRACE(link.name);
        KavSlaveControl* track = Track(link);
        // Both poses are read before any edit. The one at 10 frames lies between two keys, and
        // adding a key there must fix that pose without changing it.
        const Quat between = Pose(link, 10 * FRAME), last = KeyPose(link, SECOND);
        ExpectUndoable(*rig, [&] { track->AddNewKey(10 * FRAME, 0); });
        ExpectPose(between, Pose(link, 10 * FRAME));
        ExpectUndoable(*rig, [&] { track->CopyKeysFromTime(SECOND, 20 * FRAME, 0); });
        ExpectPose(last, KeyPose(link, 20 * FRAME));
        EXPECT_EQ(Times(track), Frames({0, 10 * FRAME, 20 * FRAME, SECOND}));

        const RigImage before(*rig);
        // One tick past a keyed frame. The call must neither add a second key beside the one at 10
        // frames nor alter that one.
        track->AddNewKey(10 * FRAME + 1, 0);
        ExpectSame(before, RigImage(*rig));

        Select(track, 10 * FRAME);
        ExpectUndoable(*rig, [&] { track->DeleteKeys(KEYS_SELECTED); });
        // With the key at 10 frames gone, index 1 is the one at 20 frames, so removing it leaves
        // just the first and last keys.
        ExpectUndoable(*rig, [&] { track->RemoveKeyAt(1); });
        EXPECT_EQ(Times(track), Frames({0, SECOND}));
        // The track ends up empty, so no two entries of LINKS may share keys: the next pass again
        // counts on keys at 0 and SECOND.
        ExpectUndoable(*rig, [&] { track->DeleteKeys(KEYS_ALL); });
        EXPECT_EQ(track->NumKeys(), 0);
    }
}

TEST_F(NodeKeys, OfAnArmTakeAPropToWhereItIsPutDown) {
    constexpr int HALF = SECOND / 2, UPPER_ARM = 1;
    // The turned arm carries the hand away from its starting place by HALF, which is 15 frames.
    // This gives the prop a real distance to travel.
    SetLinkWorldRotationAndKey(*rig, Quat(0.5f, 0.5f, 0.5f, 0.5f), HALF, part::RightArm, UPPER_ARM);
    SetPartKey(*rig, HALF, {.part = part::Prop1, .link = 0});
    PropKeyList& keys = rig->records.record->props[0].keys;
    // The edits below go by index, so the prop must have exactly one key before HALF and one after
    // it, with the new key at index 1.
    ASSERT_EQ(keys.records.size(), 3u);
    // The prop hangs on the right hand from its first key and on the centre of mass from the key
    // at HALF, which is the moment it is put down.
    keys.records.Edit(0).posSpace = PropOnRightHand;
    keys.records.Edit(1).posSpace = PropOnCentreOfMass;
    INode* prop = rig->GetNode(part::Prop1, 0);
    const auto placeAt = [&](int t) {
        // Clearing evalValid makes the rig work out its pose anew. The spaces above were changed
        // directly in the records, and a pose kept from before could otherwise be returned.
        rig->evaluation.evalValid = 0;
        return prop->WorldMatrix(t).Translation();
    };
    const Point3 putDown = placeAt(HALF), start = placeAt(0);
    // Guards the test itself: if the hand hardly moved, the checks for a jump would pass without
    // showing anything.
    EXPECT_GT(Length(putDown - start), 10);
    EXPECT_LT(Length(placeAt(HALF - 1) - putDown), 0.5f);
    KavSlaveControl* arm = Track(part::RightArm, UPPER_ARM);
    // Looks at both sides of the change of parent. The place at HALF must be the old one, and one
    // tick earlier, still on the hand, the prop must be close to it. A prop key left as it was
    // would fail once the hand passes elsewhere.
    const auto expectNoJump = [&] {
        EXPECT_LT(Length(placeAt(HALF) - putDown), 0.01f);
        EXPECT_LT(Length(placeAt(HALF - 1) - putDown), 0.5f);
    };
    arm->DeleteKeyAtTime(HALF);
    expectNoJump();
    RigKeyRecord key;
    arm->ReadKey(0, &key);
    // Now that the arm has no key at HALF, its pose there depends on the easing from key 0. This
    // edit therefore moves the hand without touching any key at HALF.
    key.easeFrom = 50;
    arm->WriteKey(0, &key);
    expectNoJump();
}

TEST_F(NodeKeys, OfAPropKeepItsPlaceWhateverItHangsFrom) {
    constexpr int HALF = SECOND / 2, UPPER_ARM = 1;
    // The arm is keyed at SECOND and not at HALF, so the prop's key falls in the middle of the
    // arm's movement, where the easing set below matters too.
    SetLinkWorldRotationAndKey(*rig, Quat(0.5f, 0.5f, 0.5f, 0.5f), SECOND, part::LeftArm, UPPER_ARM);
    SetPartKey(*rig, HALF, {.part = part::Prop1, .link = 0});
    KavSlaveControl *arm = Track(part::LeftArm, UPPER_ARM), *prop = Track(part::Prop1, 0);
    RigKeyRecord key;
    arm->ReadKey(0, &key);
    key.easeFrom = 50;
    arm->WriteKey(0, &key);
    // Taken after the easing is set, so only the changes of parent can make a difference.
    const Matrix3 before = rig->GetNode(part::Prop1, 0)->WorldMatrix(HALF);
    // The parents follow one another on the same key and are all compared with the first matrix,
    // so small errors that add up from change to change would show as well.
    for (int parent : {PropOnLeftHand, PropOnCentreOfMass, PropOnRightHand, NoPropParent}) {
        // The key is read again in each pass, so that only the parents differ from what the track
        // holds at that moment.
        prop->ReadKey(1, &key);
        key.payload.prop = {parent, parent};
        prop->WriteKey(1, &key);
        EXPECT_TRUE(rig->GetNode(part::Prop1, 0)->WorldMatrix(HALF).Equals(before, 0.02f)) << parent;
    }
}

TEST_F(NodeKeys, MoveWithTheirTime) {
    // One edit of time and the key times expected after it. The entries form a chain: each starts
    // from the times the one before left, so they cannot be reordered or removed singly.
    struct Edit {
        const char* what;
        std::function<void(KavSlaveControl&)> apply;
        Frames times;
    };
    const Edit EDITS[] = {
        {"insert",
         [](KavSlaveControl& track) { track.InsertTime(FRAME, 5 * FRAME); },
         {0, SECOND + 5 * FRAME}},
        {"scale",
         [](KavSlaveControl& track) {
             // Doubling the first 10 frames adds 10 to everything behind them, which takes the key
             // from 35 to 45 frames.
             track.ScaleTime({0, 10 * FRAME}, 2);
         },
         {0, SECOND + 15 * FRAME}},
        {"delete",
         [](KavSlaveControl& track) {
             // Cuts 5 frames out between the keys, so the later one comes back from 45 to 40.
             track.DeleteTime({FRAME, 6 * FRAME}, 0);
         },
         {0, SECOND + 10 * FRAME}},
        {"keep ends",
         [](KavSlaveControl& track) {
             // Both keys lie exactly on the ends of the range. With TIME_KEEP_GAP neither is
             // deleted and no time is closed up.
             track.DeleteTime({0, SECOND + 10 * FRAME}, TIME_KEEP_GAP);
         },
         {0, SECOND + 10 * FRAME}},
        {"with end",
         [](KavSlaveControl& track) {
             // The same range with TIME_WITH_END loses the key at its end, while the one at its
             // start stays.
             track.DeleteTime({0, SECOND + 10 * FRAME}, TIME_WITH_END);
         },
         {0}},
        {"another key", [](KavSlaveControl& track) { track.AddNewKey(5 * FRAME, 0); }, {0, 5 * FRAME}},
        {"between two keys",
         [](KavSlaveControl& track) {
             // Closing this range would bring the key at 5 frames onto the one at 0. A track
             // cannot show two keys at one time, so a single key is left.
             track.DeleteTime({0, 5 * FRAME}, 0);
         },
         {0}},
    };
    for (const Link& link : LINKS) {
        KavSlaveControl* track = Track(link);
        for (const Edit& edit : EDITS) {
            SCOPED_TRACE(std::string(link.name) + " " + edit.what);
            theHold.Begin();
            edit.apply(*track);
            // This ends the edit while the hold is still open, so whatever it does belongs to the
            // same undo step. The times are compared only after that.
            track->MouseCycleCompleted(0);
            theHold.Accept("Time");
            EXPECT_EQ(Times(track), edit.times);
        }
    }
}

// A planted hand is one pose of all its links, whose time may be edited through one of them or all.
TEST_F(NodeKeys, OfAHeldLimbStayTogether) {
    SkeletonRecord& record = *rig->records.record;
    SetSeparateTracks(record, part::LeftArm, true);
    SyncLinkTrackCounts(record);
    GetPartKeyTrack(record, part::LeftArm)->SetSeparateTracks(true);
    for (LimbKeyRecord& key : GetLimbRecordOfPart(record, part::LeftArm)->keys.records.EditAll())
        key.ikBlend = 1;
    int expected = SECOND;
    // First one link is edited and then all four. Either way the limb's keys must move by 5 frames
    // once, to 35 and then to 40. Adding up the four calls would give 55.
    for (const std::vector<int>& links : {std::vector{1}, std::vector{0, 1, 2, 3}}) {
        theHold.Begin();
        for (int link : links) Track(part::LeftArm, link)->InsertTime(FRAME, 5 * FRAME);
        Track(part::LeftArm)->MouseCycleCompleted(0);
        theHold.Accept("Time");
        expected += 5 * FRAME;
        // All four tracks are checked, also those whose link was not edited in the first pass.
        for (int link = 0; link < 4; ++link)
            EXPECT_EQ(Times(Track(part::LeftArm, link)), Frames({0, expected})) << link;
    }
}

// Feet that are planted stay where the key before has them. Where another key comes before theirs, they go on
// from its place instead of standing there and jumping in a single frame.
TEST_F(NodeKeys, OfPlantedFeetComeBehindOthers) {
    constexpr int STEP = 10 * FRAME;
    constexpr float STRIDE = 25;
    rig->ClearAllAnimation();
    INode* foot = rig->GetNode(part::LeftLeg, 2);
    KavSlaveControl* track = Track(part::LeftLeg, 2);
    const AnimateScope animate(true);
    // The foot stands at its first place from 0 to 10 frames, slides 25 units until frame 30 and
    // is planted there at 40. On average it covers 1.25 units a frame while sliding.
    for (int time : {0, STEP}) rig->SetPlantedKey(time, foot);
    rig->SetSlidingKey(3 * STEP, foot);
    rig->SetKavelPosition(foot->WorldMatrix(0).Translation() + Point3(STRIDE, 0, 0), 3 * STEP, foot, 1);
    rig->SetPlantedKey(4 * STEP, foot);

    const auto dragged = [&](int key, int by, bool asCopy) {
        Select(track, key);
        HostUser::DragKeys(track, {by}, asCopy);
    };
    // The first edit copies the key at 0 to 60 frames, behind the slide. The second moves the
    // sliding key from 30 to 5, ahead of the planted key at 10. The third pastes the keys at 0 and
    // 10 from frame 60 on. In each case a planted key gets a different key before it.
    const std::function<void()> EDITS[] = {
        [&] { dragged(0, 6 * STEP, true); }, [&] { dragged(3 * STEP, -5 * STEP / 2, false); },
        [&] {
            const std::unique_ptr<TrackClipObject> clip(track->CopyTrackRange({0, STEP}, 0));
            theHold.Begin();
            track->PasteTrackRange(clip.get(), {6 * STEP, 6 * STEP}, 0);
            theHold.Accept("Paste");
        }};
    for (const auto& edit : EDITS) {
        edit();
        // Finds the longest way the foot covers in any one frame, over 80 frames, which also takes
        // in the pasted keys at 60 and 70.
        float farthest = 0;
        for (int t = 0; t < 8 * STEP; t += FRAME)
            farthest = std::max(farthest, Length(foot->WorldMatrix(t + FRAME).Translation() -
                                                 foot->WorldMatrix(t).Translation()));
        // The foot must still travel, or a rig that lost its slide would pass the next check.
        EXPECT_GT(farthest, 1) << &edit - EDITS;
        // The limit is about 8.3 units. A jump back to the old place would cover 25 in one frame,
        // while the second edit, with its 25 units in 5 frames, needs about 5 a frame and stays
        // below.
        EXPECT_LT(farthest, STRIDE / 3) << &edit - EDITS;
        // Each edit has to start from the same keys, so it is undone before the next.
        EXPECT_TRUE(theHold.Undo());
    }
}

TEST_F(NodeKeys, ArePastedIntoTracksOfTheSameKind) {
    const Link from = {part::LeftArm, 1, ""}, spine = LINKS[0];
    const auto copy = [&](const Link& link, Interval range) {
        return std::unique_ptr<TrackClipObject>(Track(link)->CopyTrackRange(range, 0));
    };
    const auto arm = copy(from, {0, SECOND});
    // What counts is the kind of the track, not the part or the side: a left arm's clip fits the
    // right fingers but not a leg. A null clip is refused as well.
    EXPECT_TRUE(Track(part::RightFingers)->TrackPasteable(arm.get(), {0, 0}, 0));
    EXPECT_FALSE(Track(part::LeftLeg)->TrackPasteable(arm.get(), {0, 0}, 0));
    EXPECT_FALSE(Track(part::LeftLeg)->TrackPasteable(nullptr, {0, 0}, 0));

    for (const Link& link : {from, spine, LINKS[3], LINKS[5]}) {
        SCOPED_TRACE(link.name);
        const auto clip = copy(link, {0, SECOND});
        const Quat first = KeyPose(link, 0), last = KeyPose(link, SECOND);
        // The place has no length, so it only marks where the clip begins. The keys at 0 and 30
        // frames arrive at 40 and 70, behind the existing ones.
        ExpectUndoable(*rig, [&] { Track(link)->PasteTrackRange(clip.get(), {40 * FRAME, 40 * FRAME}, 0); });
        EXPECT_EQ(Times(Track(link)), Frames({0, SECOND, 40 * FRAME, 70 * FRAME}));
        ExpectPose(first, KeyPose(link, 40 * FRAME));
        ExpectPose(last, KeyPose(link, 70 * FRAME));
    }
}

// The host goes through all nodes that show them.
TEST_F(NodeKeys, MakeRoomOnceForWhatIsPasted) {
    // The left arm and the spine are each listed under two nodes, so their tracks are pasted into
    // twice in one go.
    const std::vector<Link> nodes = {
        {part::LeftArm, 0, ""}, {part::LeftArm, 3, ""}, {part::LeftFingers, 0, ""}, {part::Spine, 0, ""},
        {part::Spine, 1, ""},   {part::Head, 0, ""},    {part::Neck, 0, ""}};
    const Interval copied(0, 10 * FRAME), place(20 * FRAME, 20 * FRAME);
    // The clip is 10 frames long and goes in at 20, ahead of the key at 30, which has to make way:
    // to 40 in the first pass and 50 in the second. If each node made room, the arm would be at 50
    // after the first.
    for (int expected : {SECOND + 10 * FRAME, SECOND + 20 * FRAME}) {
        std::vector<std::unique_ptr<TrackClipObject>> clips;
        // All clips are taken before the first paste, so none of them contains keys that another
        // paste has moved.
        for (const Link& node : nodes) clips.emplace_back(Track(node)->CopyTrackRange(copied, 0));
        ExpectUndoable(*rig, [&] {
            for (size_t i = 0; i < nodes.size(); ++i)
                Track(nodes[i])->PasteTrackRange(clips[i].get(), place, 0);
        });
        for (const Link& node : nodes) EXPECT_EQ(Times(Track(node)).back(), expected) << node.part;
    }
}

// Later keys would end up behind the last footstep, in all tracks.
TEST_F(NodeKeys, TellOnceWhereTheyCannotBePasted) {
    rig = &MakeWalkingRig();
    const RigImage before(*rig);
    std::vector<std::unique_ptr<TrackClipObject>> clips;
    for (int part : {part::Spine, part::Head, part::LeftArm})
        clips.emplace_back(Track(part)->CopyTrackRange({0, SECOND}, 0));
    // Emptied so that only messages from the pastes below are counted.
    User::log.clear();
    // The three pastes share one hold, and that whole action may give one message, not one for
    // each track.
    theHold.Begin();
    Track(part::Spine)->PasteTrackRange(clips[0].get(), {SECOND, SECOND}, 0);
    Track(part::Head)->PasteTrackRange(clips[1].get(), {SECOND, SECOND}, 0);
    Track(part::LeftArm)->PasteTrackRange(clips[2].get(), {SECOND, SECOND}, 0);
    theHold.Accept("Paste");
    EXPECT_EQ(User::log.size(), 1u);
    ExpectSame(before, RigImage(*rig));
}

TEST_F(NodeKeys, AreReadAndWrittenWhole) {
    TellKeysEdited(*Track(part::LeftArm));  // the prop's places on the hands are rounded as after an edit
    for (int part : {part::LeftArm, part::RightToes, part::Spine, part::Head, part::Pelvis, part::Vertical,
                     part::Horizontal, part::Turn, part::Prop1}) {
        SCOPED_TRACE(part);
        KavSlaveControl* track = Track(part);
        // ReadKey and WriteKey work on memory the caller provides, so the size the track reports
        // must match the record handed over.
        ASSERT_EQ(track->KeySize(), int(sizeof(RigKeyRecord)));
        RigKeyRecord key{};
        track->ReadKey(1, &key);
        EXPECT_EQ(key.time, SECOND);
        EXPECT_EQ(key.part, part);
        const RigImage before(*rig);
        track->WriteKey(1, &key);
        // Index 1 is the last key, so 2 and -1 lie just outside the track. Such writes must be
        // ignored, just as writing back an unchanged key must alter nothing.
        track->WriteKey(2, &key);
        track->WriteKey(-1, &key);
        ExpectSame(before, RigImage(*rig));

        key.tension = 40;
        ExpectUndoable(*rig, [&] { track->WriteKey(1, &key); });
        RigKeyRecord changed{};
        track->ReadKey(1, &changed);
        EXPECT_EQ(changed.tension, 40);
        // One tick off the frame. AppendKey answers -1 and adds no key.
        key.time += 1;
        EXPECT_EQ(track->AppendKey(&key), -1) << "between frames";
    }
    RigKeyRecord key{};
    Track(part::Vertical)->ReadKey(1, &key);
    // Shows that the payload is what drives the rig: the height written into the key must come
    // back as the node's position at that time.
    key.payload.vertical.z += 10;
    Track(part::Vertical)->WriteKey(1, &key);
    EXPECT_NEAR(rig->GetKavelPosition(SECOND, rig->GetNode(part::Vertical, 0)).z, key.payload.vertical.z,
                0.01f);
}

TEST_F(NodeKeys, DrawTheirNeighboursAlong) {
    KavSlaveControl* track = Track(part::Spine);
    for (int frame : {5, 10, 15}) track->AddNewKey(frame * FRAME, 0);
    track->SelectKey(2, true);
    // The keys are at 0, 5, 10, 15 and 30 frames, with the one at 10 selected. Weights fall off
    // evenly over the given reach of 10 frames, so 5 frames away gives 1 - 5/10 = 0.5, and from 10
    // frames on it is 0.
    track->ComputeWeights(10 * FRAME, 0);
    const float expected[] = {0, 0.5f, 1, 0.5f, 0};
    for (int i = 0; i < 5; ++i) EXPECT_FLOAT_EQ(track->Weight(i), expected[i]) << i;
    // An index past the last key gives 0.
    EXPECT_EQ(track->Weight(5), 0);
    track->SelectKey(4, true);
    track->ComputeWeights(20 * FRAME, 0);
    // The key at 15 is 5 frames from the selected one at 10 and 15 from the one at 30. With a
    // reach of 20 that makes 0.75 and 0.25. The larger counts, and they are not added up to 1.
    EXPECT_FLOAT_EQ(track->Weight(3), 0.75f) << "the nearer one draws more";
}

}  // namespace
