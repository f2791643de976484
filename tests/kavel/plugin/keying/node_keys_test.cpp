// The keys of a rig in the track view and in scripts: selected, dragged, copied, deleted and pasted node by node.
#include <functional>
#include <ranges>
#include <utility>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_key_record.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/drag.h"
#include "platform/host/track_view/track_view.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace {

using namespace kavel;

constexpr int FRAME = 160, SECOND = 30 * FRAME;

struct Link {
    int part, link;
    const char* name;
};
const Link LINKS[] = {{part::Spine, 1, "spine"},         {part::LeftArm, 1, "left upper arm"},
                      {part::RightFingers, 3, "finger"}, {part::RightLeg, 0, "right thigh"},
                      {part::Tail, 1, "tail"},           {part::Head, 0, "head"},
                      {part::Turn, 0, "turn"}};

class NodeKeys : public RigTest {
  protected:
    void SetUp() override {
        rig = &MakeMovingRig({.neckLinks = 2, .tailLinks = 3, .props = {1, 0}});
        SkeletonRecord& record = *rig->records.record;
        for (int limb : kLimbs) {
            for (LimbKeyRecord& key : GetLimbRecordOfPart(record, limb)->keys.records.EditAll())
                key.ikBlend = 0, key.ikSpace = 0;
        }
        rig->evaluation.evalValid = 0;
    }
    KavSlaveControl* Track(const Link& l) { return Track(l.part, l.link); }
    KavSlaveControl* Track(int part, int link = 0) { return GetPartController(*rig, part, link); }
    // How a node is turned against the one that it hangs on.
    Quat Pose(const Link& l, int t) {
        INode* node = rig->GetNode(l.part, l.link);
        return Quat(node->WorldMatrix(t)) * Inverse(Quat(node->ParentMatrix(t)));
    }
    // The same as its key holds it: an upper limb link and the head turn against the body.
    Quat KeyPose(const Link& l, int t) {
        SkeletonRecord& record = *rig->records.record;
        const KeyTrack& track = *GetPartKeyTrack(record, l.part);
        if (!IsLimbPartId(l.part) && l.part != part::Head) return Pose(l, t);
        EXPECT_TRUE(track.HasKeyAtTime(t));
        const int i = track.FindKeyAtOrBeforeTime(t);
        const Rotation& q = l.part == part::Head
                                ? record.headKeys.records[i].rotation
                                : GetLimbRecordOfPart(record, l.part)->keys.records[i].upperRotation;
        return Quat(q.x, q.y, q.z, q.w);
    }
    void ExpectPose(const Quat& expected, const Quat& found) {
        const float same = expected.x * found.x + expected.y * found.y + expected.z * found.z + expected.w * found.w;
        EXPECT_NEAR(std::abs(same), 1, 1e-4f);
    }
    std::vector<int> Times(KavSlaveControl* track) {
        Tab<int> times;
        track->KeyTimes(times, Interval::AllTime(), 0);
        return {times.begin(), times.end()};
    }
    void Select(KavSlaveControl* track, int t) {
        ASSERT_EQ(HostUser::ClickTrack(track, t, SELECT_ON | SELECT_CLEAR_FIRST), 1);
    }

    KavMaster* rig = nullptr;
};

using Frames = std::vector<int>;

TEST_F(NodeKeys, KeepTheirPosesWhereTheyAreDraggedTo) {
    for (const Link& link : LINKS) {
        SCOPED_TRACE(link.name);
        KavSlaveControl* track = Track(link);
        const Quat first = KeyPose(link, 0), last = KeyPose(link, SECOND);
        Select(track, SECOND);
        ExpectStepUndoable(*rig, [&] { HostUser::DragKeys(track, {FRAME, 60 * FRAME, 10 * FRAME}); });
        EXPECT_EQ(Times(track), Frames({0, SECOND + 10 * FRAME}));
        ExpectPose(last, KeyPose(link, SECOND + 10 * FRAME));

        // A copy leaves its source alone.
        Select(track, 0);
        ExpectStepUndoable(*rig, [&] { HostUser::DragKeys(track, {FRAME, 5 * FRAME}, true); });
        EXPECT_EQ(Times(track), Frames({0, 5 * FRAME, SECOND + 10 * FRAME}));
        ExpectPose(first, KeyPose(link, 5 * FRAME));
        ExpectPose(first, KeyPose(link, 0));
        EXPECT_TRUE(track->KeySelected(1));
        EXPECT_FALSE(track->KeySelected(0));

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
    track->SelectKey(0, true);
    track->SelectKey(1, true);
    EXPECT_EQ(track->NumSelectedKeys(), 2);
    HostUser::DragKeys(track, {SECOND}, true);
    EXPECT_EQ(Times(track), Frames({0, SECOND, 2 * SECOND}));
    ExpectPose(first, KeyPose(spine, SECOND));
    ExpectPose(last, KeyPose(spine, 2 * SECOND));
}

TEST_F(NodeKeys, OfAWholeRigGoTogether) {
    constexpr int LATER = 10 * FRAME;
    struct Shift : TimeMap {
        int MapTime(int t) override { return t + LATER; }
        int UnmapTime(int t) override { return t - LATER; }
    } shift;
    const SeenMotion before(*rig);
    std::vector<Control*> tracks;
    for (KavSlaveControl* track : CollectRigPartControllers(*rig)) {
        for (int i = 0; i < track->NumKeys(); ++i) track->SelectKey(i, true);
        tracks.push_back(track);
    }
    ExpectStepUndoable(*rig, [&] {
        MouseEdit drag("Move Keys");
        drag.Start(tracks);
        for (int step = 0; step < 2; ++step)
            drag.Step([&] {
                for (Control* track : tracks) track->MapKeys(&shift, KEYS_SELECTED);
            });
        drag.Accept();
    });
    ExpectScaled(SeenMotion(*rig, LATER / FRAME), before, 1, 0.01f);
}

TEST_F(NodeKeys, AreSelectedWithUndo) {
    for (const Link& link : LINKS) {
        SCOPED_TRACE(link.name);
        KavSlaveControl* track = Track(link);
        ExpectStepUndoable(*rig, [&] { HostUser::ClickTrack(track, SECOND, SELECT_ON); });
        EXPECT_TRUE(track->KeySelected(1));
        BitArray selected;
        EXPECT_EQ(track->KeySelection(selected, Interval(1, SECOND), 0), 1);
        EXPECT_EQ(selected.Size(), 1);
        EXPECT_TRUE(selected.Test(0));
        HostUser::ClickTrack(track, SECOND, SELECT_OFF);
        EXPECT_EQ(track->NumSelectedKeys(), 0);
    }
}

TEST_F(NodeKeys, OfSeparateLinksComeAndGoAlone) {
    SkeletonRecord& record = *rig->records.record;
    SetSeparateTracks(record, part::LeftArm, true);
    SyncLinkTrackCounts(record);
    GetPartKeyTrack(record, part::LeftArm)->SetSeparateTracks(true);
    for (int part : {part::Tail, part::LeftArm}) {
        SCOPED_TRACE(part);
        KavSlaveControl *one = Track(part, 1), *other = Track(part, 2);
        ExpectUndoable(*rig, [&] { one->AddNewKey(10 * FRAME, ADD_SELECT_ONLY); });
        EXPECT_EQ(Times(one), Frames({0, 10 * FRAME, SECOND}));
        EXPECT_EQ(Times(other), Frames({0, SECOND}));
        EXPECT_EQ(other->KeyIndex(SECOND), 1);
        EXPECT_EQ(one->KeyIndex(SECOND), 2);
        ExpectStepUndoable(*rig, [&] { HostUser::DragKeys(one, {FRAME, 2 * FRAME}); });
        EXPECT_EQ(Times(one), Frames({0, 12 * FRAME, SECOND}));
        EXPECT_EQ(Times(other), Frames({0, SECOND}));
        ExpectStepUndoable(*rig, [&] { HostUser::DragKeys(one, {FRAME, 3 * FRAME}, true); });
        EXPECT_EQ(Times(one), Frames({0, 12 * FRAME, 15 * FRAME, SECOND}));
        EXPECT_EQ(Times(other), Frames({0, SECOND}));
        Select(one, SECOND);
        ExpectUndoable(*rig, [&] { one->DeleteKeyAtTime(SECOND); });
        EXPECT_EQ(one->NumSelectedKeys(), 0);
        EXPECT_EQ(Times(one), Frames({0, 12 * FRAME, 15 * FRAME}));
        EXPECT_EQ(Times(other), Frames({0, SECOND}));
    }
}

TEST_F(NodeKeys, OfAnArmGoTogetherBesideSeparateFingers) {
    rig->SetSeparateTracks(part::LeftFingers, 1);
    KavSlaveControl *arm = Track(part::LeftArm, 1), *fingertip = Track(part::LeftFingers, 2);
    Select(arm, SECOND);
    HostUser::DragKeys(arm, {0});  // pressed and let go
    HostUser::DragKeys(arm, {FRAME, 2 * FRAME});
    EXPECT_EQ(Times(arm), Frames({0, SECOND + 2 * FRAME}));
    Select(arm, 0);
    HostUser::DragKeys(arm, {FRAME}, true);
    EXPECT_EQ(Times(arm), Frames({0, FRAME, SECOND + 2 * FRAME}));
    EXPECT_EQ(Times(fingertip), Frames({0, SECOND}));
    Select(fingertip, SECOND);
    HostUser::DragKeys(fingertip, {FRAME}, true);
    EXPECT_EQ(Times(fingertip), Frames({0, SECOND, SECOND + FRAME}));
}

TEST_F(NodeKeys, AreAddedAndDeletedByCommands) {
    for (const Link& link : LINKS) {
        SCOPED_TRACE(link.name);
        KavSlaveControl* track = Track(link);
        const Quat between = Pose(link, 10 * FRAME), last = KeyPose(link, SECOND);
        ExpectUndoable(*rig, [&] { track->AddNewKey(10 * FRAME, 0); });
        ExpectPose(between, Pose(link, 10 * FRAME));
        ExpectUndoable(*rig, [&] { track->CopyKeysFromTime(SECOND, 20 * FRAME, 0); });
        ExpectPose(last, KeyPose(link, 20 * FRAME));
        EXPECT_EQ(Times(track), Frames({0, 10 * FRAME, 20 * FRAME, SECOND}));

        const RigImage before(*rig);
        track->AddNewKey(10 * FRAME + 1, 0);
        ExpectSame(before, RigImage(*rig));

        Select(track, 10 * FRAME);
        ExpectUndoable(*rig, [&] { track->DeleteKeys(KEYS_SELECTED); });
        ExpectUndoable(*rig, [&] { track->RemoveKeyAt(1); });
        EXPECT_EQ(Times(track), Frames({0, SECOND}));
        ExpectUndoable(*rig, [&] { track->DeleteKeys(KEYS_ALL); });
        EXPECT_EQ(track->NumKeys(), 0);
    }
}

TEST_F(NodeKeys, OfAnArmTakeAPropToWhereItIsPutDown) {
    constexpr int HALF = SECOND / 2, UPPER_ARM = 1;
    SetLinkWorldRotationAndKey(*rig, Quat(0.5f, 0.5f, 0.5f, 0.5f), HALF, part::RightArm, UPPER_ARM);
    SetPartKey(*rig, HALF, {.part = part::Prop1, .link = 0});
    PropKeyList& keys = rig->records.record->props[0].keys;
    ASSERT_EQ(keys.records.size(), 3u);
    keys.records.Edit(0).posSpace = PropOnRightHand;
    keys.records.Edit(1).posSpace = PropOnCentreOfMass;
    INode* prop = rig->GetNode(part::Prop1, 0);
    const auto placeAt = [&](int t) {
        rig->evaluation.evalValid = 0;
        return prop->WorldMatrix(t).Translation();
    };
    const Point3 putDown = placeAt(HALF), start = placeAt(0);
    EXPECT_GT(Length(putDown - start), 10);
    EXPECT_LT(Length(placeAt(HALF - 1) - putDown), 0.5f);
    KavSlaveControl* arm = Track(part::RightArm, UPPER_ARM);
    const auto expectNoJump = [&] {
        EXPECT_LT(Length(placeAt(HALF) - putDown), 0.01f);
        EXPECT_LT(Length(placeAt(HALF - 1) - putDown), 0.5f);
    };
    arm->DeleteKeyAtTime(HALF);
    expectNoJump();
    RigKeyRecord key;
    arm->ReadKey(0, &key);
    key.easeFrom = 50;
    arm->WriteKey(0, &key);
    expectNoJump();
}

TEST_F(NodeKeys, OfAPropKeepItsPlaceWhateverItHangsFrom) {
    constexpr int HALF = SECOND / 2, UPPER_ARM = 1;
    SetLinkWorldRotationAndKey(*rig, Quat(0.5f, 0.5f, 0.5f, 0.5f), SECOND, part::LeftArm, UPPER_ARM);
    SetPartKey(*rig, HALF, {.part = part::Prop1, .link = 0});
    KavSlaveControl *arm = Track(part::LeftArm, UPPER_ARM), *prop = Track(part::Prop1, 0);
    RigKeyRecord key;
    arm->ReadKey(0, &key);
    key.easeFrom = 50;
    arm->WriteKey(0, &key);
    const Matrix3 before = rig->GetNode(part::Prop1, 0)->WorldMatrix(HALF);
    for (int parent : {PropOnLeftHand, PropOnCentreOfMass, PropOnRightHand, NoPropParent}) {
        prop->ReadKey(1, &key);
        key.payload.prop = {parent, parent};
        prop->WriteKey(1, &key);
        EXPECT_TRUE(rig->GetNode(part::Prop1, 0)->WorldMatrix(HALF).Equals(before, 0.02f)) << parent;
    }
}

TEST_F(NodeKeys, MoveWithTheirTime) {
    struct Edit {
        const char* what;
        std::function<void(KavSlaveControl&)> apply;
        Frames times;
    };
    const Edit EDITS[] = {
        {"insert", [](KavSlaveControl& track) { track.InsertTime(FRAME, 5 * FRAME); }, {0, SECOND + 5 * FRAME}},
        {"scale", [](KavSlaveControl& track) { track.ScaleTime({0, 10 * FRAME}, 2); }, {0, SECOND + 15 * FRAME}},
        {"delete", [](KavSlaveControl& track) { track.DeleteTime({FRAME, 6 * FRAME}, 0); }, {0, SECOND + 10 * FRAME}},
        {"keep ends", [](KavSlaveControl& track) { track.DeleteTime({0, SECOND + 10 * FRAME}, TIME_KEEP_GAP); },
         {0, SECOND + 10 * FRAME}},
        {"with end", [](KavSlaveControl& track) { track.DeleteTime({0, SECOND + 10 * FRAME}, TIME_WITH_END); }, {0}},
        {"another key", [](KavSlaveControl& track) { track.AddNewKey(5 * FRAME, 0); }, {0, 5 * FRAME}},
        {"between two keys", [](KavSlaveControl& track) { track.DeleteTime({0, 5 * FRAME}, 0); }, {0}},
    };
    for (const Link& link : LINKS) {
        KavSlaveControl* track = Track(link);
        for (const Edit& edit : EDITS) {
            SCOPED_TRACE(std::string(link.name) + " " + edit.what);
            theHold.Begin();
            edit.apply(*track);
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
    for (const std::vector<int>& links : {std::vector{1}, std::vector{0, 1, 2, 3}}) {
        theHold.Begin();
        for (int link : links) Track(part::LeftArm, link)->InsertTime(FRAME, 5 * FRAME);
        Track(part::LeftArm)->MouseCycleCompleted(0);
        theHold.Accept("Time");
        expected += 5 * FRAME;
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
    for (int time : {0, STEP}) rig->SetPlantedKey(time, foot);
    rig->SetSlidingKey(3 * STEP, foot);
    rig->SetKavelPosition(foot->WorldMatrix(0).Translation() + Point3(STRIDE, 0, 0), 3 * STEP, foot, 1);
    rig->SetPlantedKey(4 * STEP, foot);

    const auto dragged = [&](int key, int by, bool asCopy) {
        Select(track, key);
        HostUser::DragKeys(track, {by}, asCopy);
    };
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
        float farthest = 0;
        for (int t = 0; t < 8 * STEP; t += FRAME)
            farthest = std::max(farthest, Length(foot->WorldMatrix(t + FRAME).Translation() -
                                                 foot->WorldMatrix(t).Translation()));
        EXPECT_GT(farthest, 1) << &edit - EDITS;
        EXPECT_LT(farthest, STRIDE / 3) << &edit - EDITS;
        EXPECT_TRUE(theHold.Undo());
    }
}

TEST_F(NodeKeys, ArePastedIntoTracksOfTheSameKind) {
    const Link from = {part::LeftArm, 1, ""}, spine = LINKS[0];
    const auto copy = [&](const Link& link, Interval range) {
        return std::unique_ptr<TrackClipObject>(Track(link)->CopyTrackRange(range, 0));
    };
    const auto arm = copy(from, {0, SECOND});
    EXPECT_TRUE(Track(part::RightFingers)->TrackPasteable(arm.get(), {0, 0}, 0));
    EXPECT_FALSE(Track(part::LeftLeg)->TrackPasteable(arm.get(), {0, 0}, 0));
    EXPECT_FALSE(Track(part::LeftLeg)->TrackPasteable(nullptr, {0, 0}, 0));

    for (const Link& link : {from, spine, LINKS[3], LINKS[5]}) {
        SCOPED_TRACE(link.name);
        const auto clip = copy(link, {0, SECOND});
        const Quat first = KeyPose(link, 0), last = KeyPose(link, SECOND);
        ExpectUndoable(*rig, [&] { Track(link)->PasteTrackRange(clip.get(), {40 * FRAME, 40 * FRAME}, 0); });
        EXPECT_EQ(Times(Track(link)), Frames({0, SECOND, 40 * FRAME, 70 * FRAME}));
        ExpectPose(first, KeyPose(link, 40 * FRAME));
        ExpectPose(last, KeyPose(link, 70 * FRAME));
    }
}

TEST_F(NodeKeys, OfALegReachAsFarOnTheLongerOtherOne) {
    EnterFigureMode(*rig);
    rig->SetKavelScale(1, ScaleValue(Point3(1.2f, 1, 1)), 0, rig->GetNode(part::RightLeg, 1));
    ExitFigureMode(*rig, true);
    const auto reach = [this](int leg, int time) {
        const auto placeOf = [&](int link) {
            return rig->GetNode(leg, link)->WorldMatrix(time).Translation();
        };
        return Length(placeOf(2) - placeOf(0));
    };
    const float copied = reach(part::LeftLeg, 0);
    const std::unique_ptr<TrackClipObject> clip(Track(part::LeftLeg, 2)->CopyTrackRange({0, SECOND}, 0));
    ExpectUndoable(*rig, [&] {
        Track(part::RightLeg, 2)->PasteTrackRange(clip.get(), {40 * FRAME, 40 * FRAME}, 0);
    });
    EXPECT_NEAR(reach(part::RightLeg, 40 * FRAME), copied, 0.1f);
}

// The host goes through all nodes that show them.
TEST_F(NodeKeys, MakeRoomOnceForWhatIsPasted) {
    const std::vector<Link> nodes = {
        {part::LeftArm, 0, ""}, {part::LeftArm, 3, ""}, {part::LeftFingers, 0, ""}, {part::Spine, 0, ""},
        {part::Spine, 1, ""},   {part::Head, 0, ""},    {part::Neck, 0, ""}};
    const Interval copied(0, 10 * FRAME), place(20 * FRAME, 20 * FRAME);
    for (int expected : {SECOND + 10 * FRAME, SECOND + 20 * FRAME}) {
        std::vector<std::unique_ptr<TrackClipObject>> clips;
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
    User::log.clear();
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
        ASSERT_EQ(track->KeySize(), int(sizeof(RigKeyRecord)));
        RigKeyRecord key{};
        track->ReadKey(1, &key);
        EXPECT_EQ(key.time, SECOND);
        EXPECT_EQ(key.part, part);
        const RigImage before(*rig);
        track->WriteKey(1, &key);
        track->WriteKey(2, &key);
        track->WriteKey(-1, &key);
        ExpectSame(before, RigImage(*rig));

        key.tension = 40;
        ExpectUndoable(*rig, [&] { track->WriteKey(1, &key); });
        RigKeyRecord changed{};
        track->ReadKey(1, &changed);
        EXPECT_EQ(changed.tension, 40);
        key.time += 1;
        EXPECT_EQ(track->AppendKey(&key), -1) << "between frames";
    }
    RigKeyRecord key{};
    Track(part::Vertical)->ReadKey(1, &key);
    key.payload.vertical.z += 10;
    Track(part::Vertical)->WriteKey(1, &key);
    EXPECT_NEAR(rig->GetKavelPosition(SECOND, rig->GetNode(part::Vertical, 0)).z, key.payload.vertical.z, 0.01f);
}

TEST_F(NodeKeys, DrawTheirNeighboursAlong) {
    KavSlaveControl* track = Track(part::Spine);
    for (int frame : {5, 10, 15}) track->AddNewKey(frame * FRAME, 0);
    track->SelectKey(2, true);
    track->ComputeWeights(10 * FRAME, 0);
    const float expected[] = {0, 0.5f, 1, 0.5f, 0};
    for (int i = 0; i < 5; ++i) EXPECT_FLOAT_EQ(track->Weight(i), expected[i]) << i;
    EXPECT_EQ(track->Weight(5), 0);
    track->SelectKey(4, true);
    track->ComputeWeights(20 * FRAME, 0);
    EXPECT_FLOAT_EQ(track->Weight(3), 0.75f) << "the nearer one draws more";
}

TEST_F(NodeKeys, StayWhileSomeFootstepsHaveNone) {
    rig = &MakeWalkingRig();
    KavSlaveControl* track = Track(part::Spine);
    const std::unique_ptr<TrackClipObject> clip(track->CopyTrackRange({0, SECOND}, 0));
    rig->records.record->footsteps.activeSteps.Clear(3);
    const std::function<void()> EDITS[] = {[&] { track->DeleteKeys(KEYS_ALL); },
                                           [&] { track->DeleteKeyAtTime(track->GetKeyTime(0)); },
                                           [&] { track->PasteTrackRange(clip.get(), {0, 0}, 0); }};
    for (const auto& edit : EDITS) {
        const RigImage before(*rig);
        User::log.clear();
        edit();
        ExpectSame(before, RigImage(*rig));
        ASSERT_EQ(User::log.size(), 1u);
        EXPECT_NE(User::log[0].text, "");
    }
}

// A foot that loses its only key in the air still swings, however the key is deleted.
TEST_F(NodeKeys, LeaveRunnersTheirFootsteps) {
    for (const bool byHand : {true, false}) {
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, Running, 6);
        GenerateFootstepAnimation(record);
        const int footsteps = record.footsteps.count;
        KavSlaveControl* track = Track(part::LeftLeg);
        const LimbKeyList& keys = record.legs[1].keys;
        const int key = keys.track->FindKeyAtOrBeforeTime(record.footsteps.sideLists[1][1].End()) + 1;
        ASSERT_EQ(keys.records[key].footstepPhase, InAir);
        const int time = keys.track->keys[key].time;
        if (byHand) Select(track, time);
        byHand ? track->DeleteKeys(0) : track->DeleteKeyAtTime(time);
        EXPECT_EQ(record.footsteps.count, footsteps);
        ExpectSoundGait(record, LegReach::AsFarAsItGoes);
    }
}

// The left foot stands from frame 45 to 63 and from 75 to 93.
TEST_F(NodeKeys, OfALegBringNoPlaceFromAnotherTime) {
    struct Copy {
        const char* what;
        int from, to;
    };
    for (const Copy& copy : {Copy{"from the ground into the air", 54, 69},
                             {"from the air to the ground", 40, 54},
                             {"from footstep to footstep", 60, 84}}) {
        SCOPED_TRACE(copy.what);
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, Walking, 8);
        GenerateFootstepAnimation(record);
        const FootprintTrack before = record.footsteps;
        Track(part::LeftLeg)->CopyKeysFromTime(copy.from * FRAME, copy.to * FRAME, 0);
        ASSERT_EQ(record.footsteps.count, before.count);
        for (int i = 0; i < before.count; ++i) {
            EXPECT_EQ(record.footsteps.EntryOf(i).start, before.EntryOf(i).start);
            EXPECT_EQ(record.footsteps.EntryOf(i).End(), before.EntryOf(i).End());
        }
        ExpectSoundGait(record);
    }
}

// As the track view edits the time of several tracks.
void EditTime(const std::vector<Control*>& tracks, const std::function<void(Control*)>& change) {
    MouseEdit drag("Edit Track");
    drag.Start(tracks);
    drag.Step([&] { std::ranges::for_each(tracks, change); });
    drag.Accept();
}

void CutTime(KavMaster& rig, const Interval& gone) {
    const std::vector<KavSlaveControl*> tracks = CollectRigPartControllers(rig);
    EditTime({tracks.begin(), tracks.end()}, [&](Control* track) { track->DeleteTime(gone, 0); });
}

TEST_F(NodeKeys, BringTheWholePoseToAnotherTimeOverTheFootstepsThere) {
    struct Copy {
        const char* what;
        int from, to;
        Gait gait = Walking;
        bool free = false;  // between the second footstep and the third
    };
    for (const Copy& copy : {Copy{"within a footstep", 47, 57},
                             {"back", 57, 47},
                             {"to the next footstep", 54, 84},
                             {"a high body to where both feet stand", 39, 62},
                             {"a flight to a landing", 25, 30, Running},
                             {"from free form to a footstep", 60, 132, Walking, true}}) {
        SCOPED_TRACE(copy.what);
        const int from = copy.from, to = copy.to;
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, copy.gait, 8);
        if (copy.free) {
            for (int i = 2; i < 8; ++i) record.footsteps.EntryOf(i).start += 60 * FRAME;
            record.footsteps.freeFormSteps.Set(1);
            record.footsteps.StoreFreeFormPeriods();
        }
        GenerateFootstepAnimation(record);
        INode* const body = rig->GetNode(part::Horizontal, 0);
        const Point3 place = body->WorldMatrix(to * FRAME).Translation();
        const std::vector<KavSlaveControl*> tracks = CollectRigPartControllers(*rig);
        EditTime({tracks.begin(), tracks.end()},
                 [&](Control* track) { track->CopyKeysFromTime(from * FRAME, to * FRAME, 0); });
        EXPECT_LT(Length(body->WorldMatrix(to * FRAME).Translation() - place), 20);
        if (copy.free) continue;  // who floats between his footsteps has faults of his own
        for (const GaitFault& fault : FindGaitFaults(record, LegReach::Always, FootRest::ToTheEye))
            EXPECT_LE(fault.size, 1) << fault.what << " at frame " << fault.frame;
    }
}

// Feet stay on their footsteps, and the body above them.
TEST_F(NodeKeys, CloseUpOnFootstepsWhereTimeWasPutInAndGoesAgain) {
    for (const auto& [gait, separate] : {std::pair(Walking, false), {Running, false}, {Walking, true}}) {
        SCOPED_TRACE(gait);
        SCOPED_TRACE(separate);
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, gait, 6);
        GenerateFootstepAnimation(record);
        rig->SetSeparateTracks(part::LeftLeg, separate);
        const int from = record.footsteps.EntryOf(3).start + 5 * FRAME;
        const Interval added(from, from + 10 * FRAME);
        const int last = record.footsteps.EntryOf(5).End();
        EditTime({GetNodeControl(*rig, part::Footprints, 0)},
                 [&](Control* track) { track->InsertTime(added.Start(), added.Length()); });
        CutTime(*rig, added);
        ExpectSoundGait(record, LegReach::AsFarAsItGoes);
        EXPECT_EQ(record.footsteps.EntryOf(5).End(), last);
    }
}

// Also over a landing: the body leapt over it.
TEST_F(NodeKeys, OfARecordedWalkGetQuickerWhereTimeIsCutOut) {
    for (const auto& [at, length] : {std::pair(36, 5), {43, 5}, {41, 12}}) {
        SCOPED_TRACE(at);
        rig = &MakeWalkingRig(6);
        rig->ConvertToFreeForm(true);
        rig->ConvertToFootSteps(false, true);
        ASSERT_FALSE(rig->records.record->freeForm);
        const auto findFastest = [&] {
            float fastest = 0;
            INode* const body = rig->GetNode(part::Horizontal, 0);
            for (int t = FRAME; t <= 70 * FRAME; t += FRAME)
                fastest = std::max(fastest, Length(body->WorldMatrix(t).Translation() -
                                                   body->WorldMatrix(t - FRAME).Translation()));
            return fastest;
        };
        const float former = findFastest();
        std::vector<Control*> tracks{GetNodeControl(*rig, part::Footprints, 0)};
        for (KavSlaveControl* track : CollectRigPartControllers(*rig)) tracks.push_back(track);
        EditTime(tracks, [&](Control* track) { track->DeleteTime({at * FRAME, (at + length) * FRAME}, 0); });
        EXPECT_LT(findFastest(), 2.2f * former);
    }
}

// Between the footsteps, and while one of them lasts.
TEST_F(NodeKeys, OfAWalkGoOnAsBeforeWhenAnEditOfTimeIsMadeUpFor) {
    using Edit = std::function<void(Control*, Interval)>;
    const auto putIn = [](Control* track, Interval time) {
        track->InsertTime(time.Start(), int(time.Length()));
    };
    const auto cutOut = [](Control* track, Interval time) { track->DeleteTime(time, 0); };
    const auto twice = [](Interval time) { return Interval(time.Start(), time.End() + int(time.Length())); };
    const auto stretch = [=](Control* track, Interval time) { track->RescaleTime(time, twice(time)); };
    const auto squeeze = [=](Control* track, Interval time) { track->RescaleTime(twice(time), time); };
    struct Change {
        Edit make, makeUp;
        bool isPosed;
    };
    for (const auto& [make, makeUp, isPosed] :
         {Change{putIn, cutOut, false}, {putIn, cutOut, true}, {stretch, squeeze, false}})
        for (const int layer : {0, 1})
            for (const int at : {30, 36, 45, 50}) {
                SCOPED_TRACE(testing::Message() << at << " on layer " << layer << " posed " << isPosed);
                rig = &MakeWalkingRig(6);
                for (const int part : {part::LeftArm, part::Head})
                    if (isPosed) Track(part)->AddNewKey(38 * FRAME, 0);
                rig->CreateLayer(1, "above");
                rig->SetCurrentLayer(layer);
                std::vector<Control*> tracks{GetNodeControl(*rig, part::Footprints, 0)};
                for (KavSlaveControl* track : CollectRigPartControllers(*rig)) tracks.push_back(track);
                const SeenMotion before(*rig, 0, 90);
                const Interval time(at * FRAME, (at + 10) * FRAME);
                for (const Edit& edit : {make, makeUp})
                    EditTime(tracks, [&](Control* track) { edit(track, time); });
                ExpectScaled(SeenMotion(*rig, 0, 90), before, 1, 0.1f);
            }
}

// Whatever layer is current: else what a layer adds to a walk comes too early.
TEST_F(NodeKeys, OfAllLayersMoveWithTheTimeOfAllTracks) {
    struct Change {
        const char* what;
        std::function<void(Control*)> make;
        float factor;
        int shift;
    };
    const Change CHANGES[] = {
        {"put in", [](Control* track) { track->InsertTime(0, 20 * FRAME); }, 1, 20 * FRAME},
        {"stretched",
         [](Control* track) {
             track->ScaleTime({0, 200 * FRAME}, 2);
         },
         2, 0},
        {"rescaled",
         [](Control* track) {
             track->RescaleTime({0, 200 * FRAME}, {0, 400 * FRAME});
         },
         2, 0},
        {"cut out",
         [](Control* track) {
             track->DeleteTime({10 * FRAME, 15 * FRAME}, 0);
         },
         1, -5 * FRAME},
    };
    for (const Change& change : CHANGES)
        for (const bool walks : {true, false})
            for (const int current : {0, 1}) {
                SCOPED_TRACE(testing::Message() << change.what << " walks " << walks << " layer " << current);
                rig = &MakeWalkingRig();
                SkeletonRecord& base = *rig->records.record;
                if (!walks) rig->ConvertToFreeForm(false);
                rig->CreateLayer(1, "above");
                KeyAllParts(*rig->records.record, 40 * FRAME);
                rig->SetCurrentLayer(current);
                const auto moved = [&](int t) { return int(float(t) * change.factor) + change.shift; };
                const auto lastOf = [&] { return base.verticalKeys.track->keys.back().time; };
                const int last = lastOf(), end = base.footsteps.GetEndTime();
                std::vector<Control*> tracks{GetNodeControl(*rig, part::Footprints, 0)};
                if (!walks && change.shift) {  // in free form it has no time of its own
                    const RigImage before(*rig);
                    EditTime(tracks, change.make);
                    ExpectSame(before, RigImage(*rig));
                }
                for (KavSlaveControl* track : CollectRigPartControllers(*rig)) tracks.push_back(track);
                ExpectUndoable(*rig, [&] { EditTime(tracks, change.make); });
                EXPECT_EQ(base.layerAbove->verticalKeys.track->keys[0].time, moved(40 * FRAME));
                EXPECT_EQ(lastOf(), moved(last));
                if (!walks) continue;
                EXPECT_EQ(base.footsteps.GetEndTime(), moved(end));
                ExpectSoundGait(base, LegReach::AsFarAsItGoes);
            }
}

// Into all tracks: a single one leaves the other layers alone.
TEST_F(NodeKeys, OfAllLayersMakeRoomForPastedTime) {
    for (const int current : {0, 1}) {
        SCOPED_TRACE(current);
        rig = &MakeWalkingRig();
        rig->ConvertToFreeForm(false);
        SkeletonRecord& base = *rig->records.record;
        rig->CreateLayer(1, "above");
        for (const int frame : {10, 40}) KeyAllParts(*rig->records.record, frame * FRAME);
        rig->SetCurrentLayer(current);
        const KeyTrack &below = *base.verticalKeys.track, &above = *base.layerAbove->verticalKeys.track;
        const int last = below.keys.back().time;
        const auto paste = [](Control* track) {
            TrackClipObject* clip = track->CopyTrackRange({5 * FRAME, 15 * FRAME}, 0);
            track->PasteTrackRange(clip, {30 * FRAME, 30 * FRAME}, 0);
            clip->DeleteThis();
        };
        const std::vector<KavSlaveControl*> tracks = CollectRigPartControllers(*rig);
        EditTime({tracks[0]}, paste);
        EXPECT_EQ(below.keys.back().time, last);
        EXPECT_EQ(above.keys.back().time, 40 * FRAME);
        ExpectUndoable(*rig, [&] { EditTime({tracks.begin(), tracks.end()}, paste); });
        EXPECT_EQ(below.keys.back().time, last + 10 * FRAME);
        EXPECT_EQ(above.keys.back().time, 50 * FRAME);
        EXPECT_EQ(above.keys[0].time, 10 * FRAME);
    }
}

TEST_F(NodeKeys, KeepTheirTimesWhileFootstepsAreSelected) {
    rig = &MakeWalkingRig();
    rig->records.record->footsteps.Select(3, true);
    const RigImage before(*rig);
    User::log.clear();
    CutTime(*rig, {50 * FRAME, 53 * FRAME});
    ExpectSame(before, RigImage(*rig));
    EXPECT_EQ(User::log.size(), 1u);
}

// The left foot swings from frame 34 to 45, and stands up to 63.
TEST_F(NodeKeys, LeaveFootstepsInTheirPlacesWhereTheTimeOfSwingsGoes) {
    struct Cut {
        const char* what;
        int from, length;
        std::vector<int> lost;
        bool separate = false;  // links have keys of their own
        Gait gait = Walking;
        bool hurries = false;  // the body, on to its later places
    };
    const Cut CUTS[] = {{"touch-down", 41, 3, {}},
                        {"lift-off and swing", 29, 10, {}},
                        {"swing and touch-down", 35, 15, {}},
                        {"a footstep", 43, 22, {3}},
                        {"one of each foot", 43, 45, {3, 4}},
                        {"a second of the first steps", 11, 30, {}, false, Walking, true},
                        {"most of a footstep, and the next ones", 31, 38, {2, 3}, false, Walking, true},
                        {"a runner's flight", 23, 10, {3}, false, Running, true},
                        {"swing and touch-down of separate links", 35, 15, {}, true},
                        {"a footstep of separate links", 43, 22, {3}, true}};
    for (const Cut& cut : CUTS) {
        SCOPED_TRACE(cut.what);
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, cut.gait, 8);
        GenerateFootstepAnimation(record);
        rig->SetSeparateTracks(part::LeftLeg, cut.separate);
        const FootprintTrack before = record.footsteps;
        CutTime(*rig, {cut.from * FRAME, (cut.from + cut.length) * FRAME});
        const FootprintTrack& after = record.footsteps;
        EXPECT_EQ(after.count, before.count - int(cut.lost.size()));
        for (int i = 0; i < before.count; ++i) {
            const auto liesThere = [&](int k) {
                return Distance(after.positions[k], before.positions[i]) < 0.1;
            };
            EXPECT_EQ(std::ranges::any_of(std::views::iota(0, after.count), liesThere),
                      std::ranges::find(cut.lost, i) == cut.lost.end())
                << i;
        }
        for (const GaitFault& fault : FindGaitFaults(record, LegReach::Always, FootRest::ToTheEye))
            if (!cut.hurries || !fault.what.starts_with("body")) {
                EXPECT_LE(fault.size, 1) << fault.what << " at frame " << fault.frame;
            }
    }
}

TEST_F(NodeKeys, OfALandingAreMovedWithoutAHigherFlight) {
    struct Later : TimeMap {
        int MapTime(int t) override { return t + 2 * FRAME; }
        int UnmapTime(int t) override { return t - 2 * FRAME; }
    } later;
    rig = &MakeRig();
    SkeletonRecord& record = *rig->records.record;
    SetFootsteps(record, Jumping, 6);
    for (int i = 0; i < record.footsteps.count; ++i) record.footsteps.positions[i].x *= 1.7f;
    SetFootstepMatrices(record.footsteps);
    GenerateFootstepAnimation(record);
    const StepEntry step = record.footsteps.EntryOf(2);
    const std::vector<KavSlaveControl*> tracks = CollectRigPartControllers(*rig);
    for (KavSlaveControl* track : tracks)
        for (int i = 0; i < track->NumKeys(); ++i)
            track->SelectKey(i, Interval(step.start, step.End()).InInterval(track->GetKeyTime(i)));
    EditTime({tracks.begin(), tracks.end()}, [&](Control* track) { track->MapKeys(&later, KEYS_SELECTED); });
    EXPECT_EQ(record.footsteps.EntryOf(2).End(), step.End() + 2 * FRAME);
    ExpectSoundGait(record, LegReach::AsFarAsItGoes);
}

// Of a swing whose ends, or whose only pose, went elsewhere no foot dashes the rest of the way in a frame.
TEST_F(NodeKeys, OfALegAreDraggedWithoutAKick) {
    struct Drag {
        Gait gait;
        int from, to, by;
        std::vector<int> legs;
    };
    const Drag DRAGS[] = {{Running, 36, 60, -12, {part::LeftLeg}},
                          {Running, 30, 59, 12, {part::LeftLeg}},
                          {Jumping, 20, 25, -8, {part::LeftLeg}},
                          {Jumping, 22, 37, 15, {part::RightLeg, part::LeftLeg}}};
    for (const Drag& drag : DRAGS) {
        SCOPED_TRACE(testing::Message() << drag.from << " to " << drag.to << " by " << drag.by);
        struct Along : TimeMap {
            int way = 0;
            int MapTime(int t) override { return t + way; }
            int UnmapTime(int t) override { return t - way; }
        } along;
        along.way = drag.by * FRAME;
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, drag.gait, 8);
        GenerateFootstepAnimation(record);
        for (int leg : drag.legs) {
            KavSlaveControl* track = Track(leg);
            for (int i = 0; i < track->NumKeys(); ++i)
                track->SelectKey(
                    i, Interval(drag.from * FRAME, drag.to * FRAME).InInterval(track->GetKeyTime(i)));
            EditTime({track}, [&](Control* control) { control->MapKeys(&along, KEYS_SELECTED); });
        }
        constexpr float FASTEST = 0.4f;  // leg lengths in a frame
        for (int leg : drag.legs) {
            const auto foot = [&](int t) { return rig->GetNode(leg, 2)->WorldMatrix(t).Translation(); };
            float fastest = 0;
            for (int t = 0; t < record.motionEndFrame; t += FRAME)
                fastest = std::max(fastest, Length(foot(t + FRAME) - foot(t)));
            EXPECT_LT(fastest, FASTEST * record.legs[0].totalLength);
        }
    }
}

// Who lies down between two footsteps gets up earlier, and all of them stay.
TEST_F(NodeKeys, ShortenALieBetweenFootsteps) {
    rig = &MakeRig();
    SkeletonRecord& record = *rig->records.record;
    FootprintTrack& track = record.footsteps;
    constexpr int LIE = 90 * FRAME, GONE = 40 * FRAME;
    SetFootsteps(record, Walking, 8);
    for (int i = 4; i < track.count; ++i) track.EntryOf(i).start += LIE;
    track.freeFormSteps.Set(3);
    track.StoreFreeFormPeriods();
    GenerateFootstepAnimation(record);
    const FootprintTrack before = track;
    const Interval lie = before.GetStoredFreeFormPeriods().at(0);
    CutTime(*rig, {lie.End() - GONE - 5 * FRAME, lie.End() - 5 * FRAME});
    ASSERT_EQ(track.count, before.count);
    for (int i = 0; i < before.count; ++i) {
        EXPECT_LT(Distance(track.positions[i], before.positions[i]), 0.1) << i;
        EXPECT_EQ(track.EntryOf(i).start, before.EntryOf(i).start - (i < 4 ? 0 : GONE)) << i;
    }
    ASSERT_EQ(track.GetStoredFreeFormPeriods().size(), 1);
    EXPECT_EQ(track.GetStoredFreeFormPeriods()[0].End(), lie.End() - GONE);
}

// Also right up to its last keys, and where footsteps go with it.
TEST_F(NodeKeys, LeadUpToWhereTheEndOfAWalkIsCutOff) {
    for (const auto& [length, beyond] : {std::pair(12, 1), {12, 0}, {45, 1}}) {
        SCOPED_TRACE(testing::Message() << length << " frames and " << beyond);
        rig = &MakeWalkingRig(8);
        const FootprintTrack& track = rig->records.record->footsteps;
        const int end = track.GetEndTime(), last = end - length * FRAME;
        INode* const body = rig->GetNode(part::Horizontal, 0);
        const Point3 place = body->WorldMatrix(last).Translation();
        CutTime(*rig, {last, end + beyond * FRAME});
        EXPECT_EQ(track.GetEndTime(), last);
        EXPECT_EQ(track.count, int(track.sideLists[0].size() + track.sideLists[1].size()));
        EXPECT_LT(Length(body->WorldMatrix(last).Translation() - place), 2);
        ExpectSoundGait(*rig->records.record);
    }
}

// What footsteps have made stays with them, and no key leaves their time.
TEST_F(NodeKeys, StayWithTheFootstepsThatMadeThem) {
    rig = &MakeWalkingRig();
    for (int part : {part::LeftLeg, part::Vertical, part::Horizontal, part::Spine}) {
        SCOPED_TRACE(part);
        KavSlaveControl* track = Track(part);
        int locked = 0;
        for (const Key& key : GetPartKeyTrack(*rig->records.record, part)->keys) locked += key.footstepLocked != 0;
        theHold.Begin();
        track->DeleteKeys(KEYS_ALL);
        EXPECT_GE(track->NumKeys(), locked);
        theHold.Cancel();
        if (track->NumKeys() == 0) continue;
        const RigImage before(*rig);
        const int last = track->NumKeys() - 1;
        HostUser::ClickTrack(track, track->GetKeyTime(last), SELECT_ON | SELECT_CLEAR_FIRST);
        const std::vector<int> times = Times(track);
        HostUser::DragKeys(track, {100 * SECOND});
        EXPECT_EQ(Times(track), times);
    }
}

}  // namespace
