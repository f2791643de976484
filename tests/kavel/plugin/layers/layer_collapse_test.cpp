/*
 * Checks that merging a layer into the one below keeps the motion that both showed together. The
 * tests on bare records note the poses seen from the top, call KeyLayeredPostureOntoScratch and
 * then lower the count with SetLayerCount. That order is needed, because the merge reads the upper
 * layer and the second call removes it. The tests on a rig go through CreateLayer and
 * CollapseAtLayer instead and compare the places of nodes. Some go on to edit or regenerate the
 * footsteps, to see that the merged keys outlast it.
 */
#include "kavel/plugin/layers/layer_collapse.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/mocap/part_keys.h"
#include "kavel/plugin/transforms/carried_props.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "platform/host/edit/animate.h"
#include "platform/host/host_user.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace kavel {
namespace {

constexpr int kFrame = 160;

// The base figure gets three random poses, keyed at frames 0, 10 and 20. The generator has a fixed
// seed, so a failure comes back the same on the next run, but a further random pose in a test
// shifts those after it.
class LayerCollapse : public testing::Test {
  protected:
    LayerCollapse() {
        for (const int time : {0, 10 * kFrame, 20 * kFrame}) {
            PoseAtRandom(*figure, random);
            KeyAllParts(*figure, time);
        }
    }
    // The pointer owns the base record alone. Layers that a test leaves on it have to go first,
    // while the base they hang on still exists.
    ~LayerCollapse() { DeleteOtherLayers(*figure); }

    // The layer keys what it takes from the pose below to another one.
    void KeyNewPose(SkeletonRecord& layer, int time) {
        // The evaluation brings the layers to this time before the new pose replaces the layer's
        // own. The difference is taken from the posture that the layer below holds at the moment,
        // so it would be wrong if that one still stood at another time.
        EvaluatePosture(layer, time);
        PoseAtRandom(layer, random);
        const Vec way = {25, 5, -10};
        layer.comMatrix.origin += way;
        // The result overwrites the layer's posture, turning a whole pose into an offset from the
        // one below. The keys set next store that offset; set before this line, they would add the
        // full pose a second time.
        DiffSkeletonPostures(layer, *layer.layerBelow, layer);
        for (int id = -1; NextPartId(layer, id);)
            SetPartKeyAtTime(layer, id, time, SetKeyOnly, GetPartAllLinkTracksMask(layer, id));
    }

    std::vector<std::vector<Matrix3>> GetPoses() {
        std::vector<std::vector<Matrix3>> poses;
        // Starting from the top layer makes the poses include whatever is stacked on the base.
        // After a collapse down to one layer the top is the base itself, so the same function
        // serves for before and after.
        SkeletonRecord* top = figure.get();
        while (top->layerAbove) top = top->layerAbove;
        for (const int frame : kFrames) {
            EvaluatePosture(*top, frame * kFrame);
            // Evaluation yields the posture, and the matrices in the snapshot follow from it only
            // through forward kinematics. Without this step the snapshot would hold matrices of an
            // earlier time.
            RunForwardKinematics(*top, true);
            poses.push_back(Snapshot(*top));
        }
        return poses;
    }

    void ExpectPoses(const std::vector<std::vector<Matrix3>>& poses) {
        const std::vector<std::vector<Matrix3>> now = GetPoses();
        for (std::size_t i = 0; i < poses.size(); ++i) {
            SCOPED_TRACE(kFrames[i]);
            ExpectSame(now[i], poses[i]);
        }
    }

    // The layer has keys at 0 and 15, the base at 0, 10 and 20. The merge therefore needs a key at
    // 15 that the base lacks, and at 10 and 20 it must add an offset for which the layer has no
    // key. The frames compared are the union of both sets.
    void ExpectToShowWhatALayerAdds() {
        SetLayerCount(*figure, 2);
        KeyNewPose(*figure->layerAbove, 0);
        KeyNewPose(*figure->layerAbove, 15 * kFrame);
        const auto poses = GetPoses();
        KeyLayeredPostureOntoScratch(*figure->layerAbove, nullptr);
        SetLayerCount(*figure, 1);
        ExpectPoses(poses);
    }

    static constexpr int kFrames[] = {0, 10, 15, 20};  // all keys
    std::mt19937 random{21};
    std::unique_ptr<SkeletonRecord> figure = KeylessFigure();
};

TEST_F(LayerCollapse, TheLayerBelowShowsWhatBothShowed) {
    ExpectToShowWhatALayerAdds();
    for (const int frame : kFrames) EXPECT_TRUE(figure->spine.keys.track->HasKeyAtTime(frame * kFrame));
}

// All keys of the body's place got the balance of one of them.
TEST_F(LayerCollapse, HipsGiveWayToTheSpineAsBefore) {
    // Record 1 belongs to the key at frame 10, and it alone gets a balance of 1. After the merge
    // the expected value is the truth of frame == 10, so 0, 1, 0 for the three keys.
    figure->horizontalKeys.records.Edit(1).balanceFactor = 1;
    SetLayerCount(*figure, 2);
    KeyNewPose(*figure->layerAbove, 0);
    KeyLayeredPostureOntoScratch(*figure->layerAbove, nullptr);
    SetLayerCount(*figure, 1);
    for (const int frame : {0, 10, 20}) EXPECT_EQ(GetBalanceFactor(*figure, frame * kFrame), frame == 10);
}

// A spine that hurried to its place and rested there went evenly.
TEST_F(LayerCollapse, KeysLeadTheMotionAsTheyDidOnTheLayer) {
    // A fresh figure replaces the one from the constructor to be rid of its key at frame 10. The
    // middle key then exists on the layer alone, and its timing can reach the base only through
    // the merge.
    figure = KeylessFigure();
    PoseAtRandom(*figure, random);
    for (const int time : {0, 20 * kFrame}) KeyAllParts(*figure, time);
    SetLayerCount(*figure, 2);
    SkeletonRecord& layer = *figure->layerAbove;
    for (const int time : {0, 10 * kFrame, 20 * kFrame}) KeyNewPose(layer, time);
    // Key 1 is the one at frame 10. Tension and ease change how the spine moves between keys, not
    // where it is at them, which is why the samples are taken at frames 3, 8, 12 and 17.
    TCBParams& key = layer.spine.keys.track->LinkKeyTCB(1, 0);
    key.tension = 45;
    key.easeTo = 40;

    const auto getSpine = [](SkeletonRecord& top) {
        std::vector<Rotation> spine;
        for (const int frame : {3, 8, 12, 17}) {
            EvaluatePosture(top, frame * kFrame);
            spine.push_back(top.spine.current.rotations[1]);
        }
        return spine;
    };
    SkeletonRecord& base = *figure;
    const std::vector<Rotation> shown = getSpine(layer);
    KeyLayeredPostureOntoScratch(layer, nullptr);
    SetLayerCount(base, 1);
    const std::vector<Rotation> now = getSpine(base);
    for (std::size_t i = 0; i < shown.size(); ++i) EXPECT_NEAR(AngleBetween(now[i], shown[i]), 0, 0.01);
}

// The keys below were made at another frame rate. Arms shook between them.
TEST_F(LayerCollapse, ArmsGoTheSameWayFromKeysBetweenFrames) {
    constexpr float NEAR = 0.05f;  // in arm lengths
    // With 160 ticks to a frame at 30 frames a second, a frame at 25 has 192. The keys at ticks
    // 1600 and 3200 then fall between frames, at 8.33 and 16.67, where the merge has to cope with
    // them.
    SetFrameRate(25);
    SetLayerCount(*figure, 2);
    KeyNewPose(*figure->layerAbove, 0);
    const auto hands = [](SkeletonRecord& top) {
        std::vector<Point> places;
        // The step is a frame of the new rate, so the arms are also watched between keys. Both
        // hands are stored for each time, hence the i / 2 in the message below, which gives the
        // number of the frame.
        for (int time = 0; time < 20 * kFrame; time += GetTicksPerFrame()) {
            EvaluatePosture(top, time);
            RunForwardKinematics(top, true);
            for (const LimbRecord& arm : top.Arms()) places.push_back(GetLimbEndPosition(arm));
        }
        return places;
    };
    const std::vector<Point> before = hands(*figure->layerAbove);
    KeyLayeredPostureOntoScratch(*figure->layerAbove, nullptr);
    SetLayerCount(*figure, 1);
    const std::vector<Point> after = hands(*figure);
    for (std::size_t i = 0; i < before.size(); ++i)
        EXPECT_LT(Distance(after[i], before[i]), NEAR * figure->arms[0].totalLength) << i / 2;
    // The rate isn't part of the figure and would stay at 25 for the tests that follow. The checks
    // above don't end the test when they fail, so this line is still reached.
    SetFrameRate(30);
}

// The links of a layer share their keys, also where those below have their own.
TEST_F(LayerCollapse, KeysEveryLinkThatHasATrackOfItsOwn) {
    SetLayerCount(*figure, 2);
    KeyNewPose(*figure->layerAbove, 0);
    KeyNewPose(*figure->layerAbove, 15 * kFrame);
    // The order counts: the record is told first that its parts have separate tracks, then the
    // tracks learn how many links they have, and only then is each one switched. Tracks without
    // links are passed over.
    for (int id = -1; NextPartId(*figure, id);) SetSeparateTracks(*figure, id, true);
    SyncLinkTrackCounts(*figure);
    for (int id = -1; NextPartId(*figure, id);) {
        KeyTrack* track = GetPartKeyTrack(*figure, id);
        if (!track || track->linkTrackCount == 0) continue;
        track->SetSeparateTracks(true);
        // The keys were made while the links shared them. Adding each one to the tracks of all
        // links lets it go on holding the whole part after the switch.
        for (int key = 0; key < track->GetNumKeys(); ++key) track->AddKeyToAllLinkTracks(key);
    }
    const auto poses = GetPoses();
    KeyLayeredPostureOntoScratch(*figure->layerAbove, nullptr);
    SetLayerCount(*figure, 1);
    ExpectPoses(poses);
}

// Feet and hands that the layer below holds.
TEST_F(LayerCollapse, LimbsStayHeld) {
    for (const int frame : {0, 10, 20}) {
        PoseAtRandom(*figure, random);
        // The limbs are held before the keys are set, so that the keys at 0, 10 and 20 take the
        // hold along. They replace those the constructor put at the same times.
        for (int id : kLimbs) HoldEnd(*figure, id);
        KeyAllParts(*figure, frame * kFrame);
    }
    ExpectToShowWhatALayerAdds();
    // Record 1 is the key at frame 10. Equal poses alone wouldn't show that the foot is still
    // held, so the space stored in the key is checked too.
    EXPECT_EQ(figure->legs[0].keys.records[1].ikSpace, 2);
}

// Those that it plants don't join a place that the layer takes them off.
TEST_F(LayerCollapse, PlantedLimbsGoWhereTheLayerMovesThem) {
    PoseAtRandom(*figure, random);
    for (int id : kLimbs) HoldEnd(*figure, id);
    // One pose goes to all three times, so the limbs stand still and the keys at 10 and 20 can
    // join the place of the key before them. Key 0 has none before it and isn't joined.
    for (const int frame : {0, 10, 20}) KeyAllParts(*figure, frame * kFrame);
    for (int id : kLimbs)
        for (int key : {1, 2}) GetLimbRecordOfPart(*figure, id)->keys.records.Edit(key).ikJoinedPivot = 1;
    ExpectToShowWhatALayerAdds();
}

// The body went some centimetres elsewhere where its keys are angles.
using CollapsedWaves = RigTest;
using CollapsedArms = RigTest;

// New keys bend the way between their neighbours: each of these needed another one, up to the motion's end.
TEST_F(CollapsedArms, GetNoKeysWhereTheLayerLeavesThem) {
    KavMaster& rig = MakeRig();
    INode* arm = rig.GetNode(part::LeftArm, 1);
    // The turn is applied to the rotation that the arm has at that frame, not to a rest pose. Past
    // the last key the arm keeps that key's pose, so turns of -0.8 and 0.8 in a row swing it there
    // and back.
    const auto turnArm = [&](int frame, float angle) {
        const Quat turn = QFromAngAxis(angle, Point3(1, 0, 0));
        rig.SetKavelRotation(turn * rig.GetKavelRotation(frame * kFrame, arm, 0), frame * kFrame, arm, 1);
    };
    constexpr int STEP = 10, END = 100;
    for (int frame = 0; frame <= END; frame += STEP) turnArm(frame, frame % (2 * STEP) ? 0.8f : -0.8f);
    rig.CreateLayer(1, "wave");
    // Turns of zero at 0 and 20 are keyed before the one at 10. They fence it in, so that the
    // layer adds nothing from frame 20 on.
    for (int frame : {0, 20}) turnArm(frame, 0);
    turnArm(10, 0.8f);
    rig.CollapseAtLayer(0);
    std::vector<int> found, wanted;
    // Keys up to frame 30 may change, being near what the layer moved. Behind it the arm must have
    // its old keys at 40, 50 and so on to 100, with none added or lost.
    for (const Key& key : GetPartKeyTrack(*rig.records.record, part::LeftArm)->keys)
        if (key.time > 30 * kFrame) found.push_back(key.time / kFrame);
    for (int frame = 40; frame <= END; frame += STEP) wanted.push_back(frame);
    EXPECT_EQ(found, wanted);
}

// A head that looks at what moves, and is turned off it by the layer.
using CollapsedLooks = RigTest;
TEST_F(CollapsedLooks, StayWhereTheTargetWasAtEachKey) {
    KavMaster& rig = MakeMovingRig();
    INode *head = rig.GetNode(part::Head, 0), *ball = AddBox("Ball", {100, -80, 170});
    {
        // Animating has to be on for the two places to become keys. The block ends it before the
        // head and the layer are touched.
        const AnimateScope animate(true);
        ball->SetWorldMatrix(0, TranslationMatrix({100, -80, 170}));
        ball->SetWorldMatrix(4800, TranslationMatrix({100, 80, 170}));
    }
    rig.SetHeadObject(ball);
    for (HeadKeyRecord& key : rig.records.record->headKeys.records.EditAll()) key.headBlend = 1;
    rig.CreateLayer(1, "aside");
    // The quaternion is a turn about z by twice the arcsine of 0.1, about 0.2 radians or 11
    // degrees, which is far above the tolerance used after the collapse.
    for (int t : {0, 4800})
        SetNodeRotation(rig, Quat(head->WorldMatrix(t)) * Quat(0, 0, 0.1f, 0.995f), t, head, true);
    const Matrix3 before[] = {head->WorldMatrix(0), head->WorldMatrix(4800)};
    ASSERT_TRUE(rig.CollapseAtLayer(0));
    for (int i : {0, 1}) EXPECT_TRUE(head->WorldMatrix(i * 4800).Equals(before[i], 0.01f)) << "key " << i;
}

TEST_F(CollapsedLooks, GoOnAsBeforeWhereTheLayerMovedAHand) {
    KavMaster& rig = MakeMovingRig();
    INode* head = rig.GetNode(part::Head, 0);
    rig.SetHeadObject(AddBox("Ball", {100, -80, 170}));
    for (HeadKeyRecord& key : rig.records.record->headKeys.records.EditAll()) key.headBlend = 0.5f;
    rig.evaluation.evalValid = 0;
    // The poses are read before the layer exists. A key set on the hand's present pose adds
    // nothing, so neither the layer nor its collapse may move the head.
    const Matrix3 before[] = {head->WorldMatrix(0), head->WorldMatrix(4800)};
    rig.CreateLayer(1, "hand");
    rig.SetKey(2400, rig.GetNode(part::RightArm, 3), 0, 0, 0);
    ASSERT_TRUE(rig.CollapseAtLayer(0));
    for (int i : {0, 1}) EXPECT_TRUE(head->WorldMatrix(i * 4800).Equals(before[i], 0.01f)) << "key " << i;
}

// While it is off, it shows the layer below, with all that this one holds.
TEST_F(LayerCollapse, ALayerThatWasOffForALookIsAsBefore) {
    for (int id : kLimbs) HoldEnd(*figure, id);
    for (const int frame : {0, 10, 20}) KeyAllParts(*figure, frame * kFrame);
    SetLayerCount(*figure, 2);
    SkeletonRecord& layer = *figure->layerAbove;
    EvaluatePosture(layer, 0);
    PoseAtRandom(layer, random);
    DiffSkeletonPostures(layer, *figure, layer);
    SetPartKeyAtTime(layer, part::Spine, 0, SetKeyOnly, GetPartAllLinkTracksMask(layer, part::Spine));
    const auto poses = GetPoses();
    // The poses of this pass are thrown away. What matters is that evaluating the layer while it
    // is off must not overwrite anything that it needs once it is on again.
    layer.layerActive = 0;
    GetPoses();
    layer.layerActive = 1;
    ExpectPoses(poses);
}

// Here the top goes into the middle layer, which holds offsets itself and not whole poses. Middle
// keys at 10 and 20 and top keys at 0 and 15 make the same four frames as in the other tests.
TEST_F(LayerCollapse, BetweenLayersOffsetsAddUp) {
    SetLayerCount(*figure, 3);
    SkeletonRecord &middle = *figure->layerAbove, &top = *middle.layerAbove;
    KeyNewPose(middle, 10 * kFrame);
    KeyNewPose(top, 0);
    KeyNewPose(top, 15 * kFrame);
    KeyNewPose(middle, 20 * kFrame);
    const auto poses = GetPoses();
    KeyLayeredPostureOntoScratch(top, nullptr);
    SetLayerCount(*figure, 2);
    ExpectPoses(poses);
}

// The body's path changes between its keys with new ones, and a leg may be keyed while it swings. That is no
// reason for the feet to stand elsewhere, or longer.
TEST(LayerCollapseOnFootsteps, NewKeysLeaveTheFootstepsInPlace) {
    for (const Gait gait : {Walking, Running})
        for (const int frame : {25, 55}) {
            SCOPED_TRACE(frame);
            SkeletonRecord figure(true, false);
            SetFootsteps(figure, gait, 6);
            GenerateFootstepAnimation(figure);
            const FootprintTrack& footsteps = figure.footsteps;
            // Places and steps are copied, because footsteps is a reference to the live track and
            // would show the state after the merge in both comparisons.
            const std::vector<Point> places(footsteps.positions.begin(),
                                            footsteps.positions.begin() + footsteps.count);
            const std::array<StepList, 2> steps = {footsteps.sideLists[0], footsteps.sideLists[1]};
            SetLayerCount(figure, 2);
            SkeletonRecord& layer = *figure.layerAbove;
            EvaluatePosture(layer, frame * kFrame);
            // The layer has no keys yet, so the difference is zero and the keys below change
            // nothing by themselves. Whatever moves a footstep afterwards comes from the merge.
            DiffSkeletonPostures(layer, figure, layer);
            for (int id : {part::Turn, part::Horizontal, part::Vertical, part::RightLeg, part::LeftLeg})
                SetPartKeyAtTime(layer, id, frame * kFrame, SetKeyOnly, LinkTrackSet::All());
            KeyLayeredPostureOntoScratch(layer, nullptr);
            SetLayerCount(figure, 1);

            ASSERT_EQ(footsteps.count, int(places.size()));
            for (int side = 0; side < 2; ++side)
                for (std::size_t i = 0; i < steps[side].size(); ++i)
                    EXPECT_EQ(footsteps.sideLists[side][i].End(), steps[side][i].End()) << side << i;
            // The places are looked up in any order, since the merge may list the same footsteps
            // in another sequence. The count was compared first, so an additional footstep would
            // be noticed too.
            for (const Point& place : places)
                EXPECT_TRUE(std::any_of(footsteps.positions.begin(),
                                        footsteps.positions.begin() + footsteps.count,
                                        [&](const Point& now) { return Distance(now, place) < 0.1; }))
                    << "none at " << place.x;
        }
}

// Nor has anything else to change that the layer doesn't key.
TEST(LayerCollapseOnFootsteps, AnEmptyLayerLeavesTheMotion) {
    SkeletonRecord figure(true, false);
    SetFootsteps(figure, Walking, 6);
    GenerateFootstepAnimation(figure);
    for (int leg : {part::RightLeg, part::LeftLeg}) {
        // Changing how the legs' rotation is keyed makes their Euler values and tangents stale.
        // The values are rebuilt first, as the tangents are computed from them.
        SetRotationPair(FindRotationPair(figure, leg), 1, 0);
        RefreshEulerPart(figure, leg, NewKeys());
        RecomputePartTangents(figure, leg, true);
    }
    const auto getPoses = [&] {
        std::vector<std::vector<Matrix3>> poses;
        for (int frame = 0; frame < 90; frame += 3) poses.push_back(SnapshotAt(figure, frame * kFrame));
        return poses;
    };
    const auto before = getPoses();
    SetLayerCount(figure, 2);
    KeyLayeredPostureOntoScratch(*figure.layerAbove, nullptr);
    SetLayerCount(figure, 1);
    const auto after = getPoses();
    for (std::size_t i = 0; i < before.size(); ++i) {
        SCOPED_TRACE(3 * i);
        ExpectSame(after[i], before[i]);
    }
}

// It stands in the air then, also while the body comes down from its flight.
using LiftedFoot = RigTest;
TEST_F(LiftedFoot, StaysWhereTheLayerHadIt) {
    KavMaster& rig = MakeRig();
    SetFootsteps(*rig.records.record, Jumping, 6);
    GenerateFootstepAnimation(*rig.records.record);
    rig.CreateLayer(1, "lifted");
    INode* foot = rig.GetNode(part::LeftLeg, 2);
    for (const int frame : {15, 45})
        rig.SetKavelPosition(foot->WorldMatrix(frame * kFrame).Translation() + Point3(0, 14, 10),
                             frame * kFrame, foot, 1);
    std::map<int, Point3> places;
    // After CreateLayer the rig's record is the new layer, so the leg's own keys are found one
    // below. The foot is read through the node, which shows both layers, at the times of those
    // keys.
    for (const Key& key : rig.records.record->layerBelow->legs[1].keys.track->keys)
        places[key.time] = foot->WorldMatrix(key.time).Translation();
    rig.CollapseAtLayer(0);
    for (const auto& [time, place] : places)
        EXPECT_LT(Length(foot->WorldMatrix(time).Translation() - place), 1) << time;
}

// It is thrown, or handed over, where the layer has the hands.
using PropThatLeavesAHand = RigTest;
TEST_F(PropThatLeavesAHand, GoesOnFromThere) {
    constexpr int LEAVES = 15, END = 30;
    for (const int space : {NoPropParent, PropOnCentreOfMass, PropOnLeftHand}) {
        SCOPED_TRACE(space);
        KavMaster& rig = MakeMovingRig({.props = {1, 0, 0}});
        INode *body = rig.GetNode(part::Turn, 0), *prop = rig.GetNode(part::Prop1, 0);
        INode* hand = rig.GetNode(part::RightArm, 3);
        const auto placeAt = [&](int frame) { return prop->WorldMatrix(frame * kFrame).Translation(); };
        // This key comes first so that it gets index 1. Keys 1 and 2 are then the ones from which
        // the prop hangs on the new parent, while key 0 stays in the hand.
        rig.SetKey(LEAVES * kFrame, prop, 0, 0, 0);
        PropKeyList& keys = rig.records.record->props[0].keys;
        for (const int key : {1, 2}) HangPropKey(rig, keys, key, space, space);
        if (!space) rig.SetKavelPosition(placeAt(END) + Point3(40, 0, 60), END * kFrame, prop, 1);
        rig.CreateLayer(1, "Turned");
        rig.SetKavelRotation(rig.GetKavelRotation(0, body, 0) * QFromAngAxis(0.5f, Point3(0, 0, 1)), 0, body,
                             1);
        rig.SetKavelPosition(hand->WorldMatrix(0).Translation() + Point3(10, -10, 10), 0, hand, 1);
        std::vector<Point3> places;
        for (int frame = 0; frame <= END; ++frame) places.push_back(placeAt(frame));
        // This tests the recorded motion itself: a prop that jumped on leaving the hand before the
        // collapse would make the comparison afterwards worthless.
        EXPECT_LT(Length(places[LEAVES] - places[LEAVES - 1]), 5) << "it jumps";
        const auto expectPlaces = [&](float near) {
            for (int frame = 0; frame <= END; ++frame)
                EXPECT_LT(Length(placeAt(frame) - places[frame]), near) << frame;
        };
        // Keys on the layer hold what is done to the prop, not how the hand moved.
        for (const int frame : {LEAVES + 5, LEAVES - 5}) rig.SetKey(frame * kFrame, prop, 0, 0, 0);
        expectPlaces(0.01f);
        ASSERT_TRUE(rig.CollapseAtLayer(0));
        expectPlaces(1);
        core->ResetScene();
    }
}

// Its keys remember how the arm was bent, and another bend for the same place would lead the elbow elsewhere.
using HeldHandBelow = RigTest;
TEST_F(HeldHandBelow, StaysAsItIsUnderALayerWithoutKeys) {
    KavMaster& rig = MakeRig();
    INode *hand = rig.GetNode(part::LeftArm, 3), *forearm = hand->Parent();
    rig.SetSlidingKey(0, hand);
    core->SetTime(25 * kFrame);
    core->Select(hand);
    const AnimateScope animate(true);
    HostUser::Drag(Interface::TOOL_ROTATE, {Point3(-16, 0, 0), Point3(-32, 0, 0)}, true);
    // The origin of the forearm is the elbow. A hand can reach the same place with the arm bent
    // otherwise, so comparing the hand would miss the difference.
    const auto elbowAt = [&](int frame) { return forearm->WorldMatrix(frame * kFrame).Translation(); };
    const std::array before = {elbowAt(5), elbowAt(10), elbowAt(20)};
    rig.CreateLayer(1, "Empty");
    ASSERT_TRUE(rig.CollapseAtLayer(0));
    const std::array after = {elbowAt(5), elbowAt(10), elbowAt(20)};
    for (size_t i = 0; i < before.size(); ++i) EXPECT_LT(Length(after[i] - before[i]), 0.01f) << i;
}

using LayerOnFootsteps = RigTest;
// Else undo of the next edit brings them back otherwise than they were.
TEST_F(LayerOnFootsteps, LeavesKeysThatKnowTheirPlaceInTheGait) {
    KavMaster& rig = MakeWalkingRig(6);
    SkeletonRecord& record = *rig.records.record;
    rig.CreateLayer(1, "Nod");
    rig.SetKey(50 * kFrame, rig.GetNode(part::Head, 0), 0, 0, 0);
    ASSERT_TRUE(rig.CollapseAtLayer(0));
    const KeyTrack& track = *record.headKeys.track;
    const int nod = track.FindKeyAtOrBeforeTime(50 * kFrame);
    // The key is copied because the next call works out the footstep index and fraction anew in
    // the same track. If the collapse had stored other values, the two would differ.
    const Key collapsed = track.keys[nod];
    RecordKeyFootstepPhases(record);
    EXPECT_EQ(collapsed.footstepIndex, track.keys[nod].footstepIndex);
    EXPECT_EQ(collapsed.footstepFraction, track.keys[nod].footstepFraction);
}

// What a layer did behind the last footstep was lost.
TEST_F(LayerOnFootsteps, WavesOnBehindTheLastFootstep) {
    constexpr int HAND = 3, ALL = -1;
    for (const Gait gait : {Walking, Running, Jumping}) {
        SCOPED_TRACE(gait);
        KavMaster& rig = MakeRig();
        SetFootsteps(*rig.records.record, gait, 4);
        GenerateFootstepAnimation(*rig.records.record);
        const int end = GetMotionEndTime(*rig.records.record);
        rig.CreateLayer(1, "Wave");
        INode* const hand = rig.GetNode(part::LeftArm, HAND);
        for (const int frame : {5, 15, 25, 35}) {
            const int time = end + frame * kFrame;
            // Frames 5 and 25 leave a remainder of 5 and raise the hand by 10, while 15 and 35
            // raise it by 40, so it waves up and down.
            const Point3 up(0, 0, frame % 20 == 5 ? 10.f : 40.f);
            rig.SetKavelPosition(hand->WorldMatrix(time).Translation() + up, time, hand, 1);
        }
        const int first = end / kFrame - 10;
        const SeenMotion before(rig, first, 50);
        ASSERT_TRUE(rig.CollapseAtLayer(0));
        ExpectScaled(SeenMotion(rig, first, 50), before, 1, 2);
        // Regenerating the motion of the footsteps must not wipe out the merged keys behind the
        // last of them. The record is changed directly, so the cached evaluation is dropped before
        // the second look.
        UpdateFootstepMotion(*rig.records.record, ALL, ALL);
        rig.evaluation.evalValid = 0;
        ExpectScaled(SeenMotion(rig, first, 50), before, 1, 2);
        core->ResetScene();
    }
}

using RunBelowALayer = RigTest;
TEST_F(RunBelowALayer, GoesOnAsItDidAlsoAfterTheNextEditOfAFootstep) {
    constexpr int HAND = 3, ALL = -1;
    constexpr float FAR =
        3;  // an arm gets keys of the layer between its own, and goes a little otherwise there
    for (const bool hasKeys : {false, true}) {
        SCOPED_TRACE(hasKeys);
        KavMaster& rig = MakeRig();
        SkeletonRecord& record = *rig.records.record;
        SetFootsteps(record, Running, 6);
        GenerateFootstepAnimation(record);
        rig.evaluation.evalValid = 0;
        const SeenMotion before(rig, 0, 45);
        rig.CreateLayer(1, "Above");
        // The loop adds keys only in the second round. They repeat the pose that the arm has
        // anyway, so the run should look the same with an empty layer and with a keyed one.
        for (const int frame : {0, 25, 45})
            if (hasKeys) rig.SetKey(frame * kFrame, rig.GetNode(part::LeftArm, HAND), 0, 0, 0);
        ASSERT_TRUE(rig.CollapseAtLayer(0));
        ExpectScaled(SeenMotion(rig, 0, 45), before, 1, FAR);
        UpdateFootstepMotion(*rig.records.record, ALL, ALL);
        rig.evaluation.evalValid = 0;
        ExpectScaled(SeenMotion(rig, 0, 45), before, 1, FAR);
        core->ResetScene();
    }
}

}  // namespace
}  // namespace kavel
