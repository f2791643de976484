// Values that curves show become keys, and the rig does what they say.
#include "kavel/workbench/key_writers.h"

#include <cmath>
#include <random>

#include "kavel/curves/shown_values.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/sample_arrays.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace kavel {
namespace {

// Checks that what is sampled from a track can be written back as keys, and that the rig then
// moves accordingly. PosTime samples values such as Euler angles and places, QuatTime samples
// rotations; the tests change the samples or build a wanted value, write it by one of the key
// writers, and sample again or compare world matrices. MakeBusyRig gives most of them a rig with
// keys in all its parts, and Rotations shows which links a key has turned. Times are ticks, 160 to
// a frame.
class KeyWriters : public RigTest {
  protected:
    KavMaster& MakeBusyRig(int order = kQuaternions, int legLinks = 3) {
        KavMaster& rig = MakeMovingRig(
            {.legLinks = legLinks, .tailLinks = 2, .ponytailLinks = {2, 0}, .props = {1, 0, 0}});
        // A fixed seed gives the same poses in each run and for each rig, so that a failure can be
        // repeated.
        std::mt19937 random(3);
        for (int time : {1600, 2400, 3200}) {
            PoseAtRandom(*rig.records.record, random);
            KeyAllParts(*rig.records.record, time);
        }
        // Comes after the keys are set, so the tracks already hold random poses when their
        // rotation mode changes.
        if (order != kQuaternions) SetRotationMode(*rig.records.record, order);
        rig.evaluation.evalValid = 0;
        return rig;
    }
    // Some links keep their rotation in the parent when a neighbour turns, others keep it in the
    // body. Both are noted, so that a test can accept either.
    struct Turned {
        INode* node;
        Quat inParent, inBody;
    };
    static std::vector<Turned> Rotations(KavMaster& rig, int t) {
        const auto rotationOf = [](Matrix3 place) {
            // A quaternion holds rotation alone, so scale has to leave the matrix before it is
            // converted.
            place.NoScale();
            return Quat(place);
        };
        const Quat body = rotationOf(rig.GetNode(part::Horizontal, 0)->WorldMatrix(t));
        std::vector<Turned> rotations;
        for (const RigTreeNode& node : CollectRigNodesOfMaster(rig)) {
            const Quat own = rotationOf(node.node->WorldMatrix(t));
            rotations.push_back(
                {node.node, own * Inverse(rotationOf(node.node->ParentMatrix(t))), own * Inverse(body)});
        }
        return rotations;
    }
};

double AngleBetween(const Quat& a, const Quat& b) {
    // The dot product of two unit quaternions is the cosine of half the angle. Its sign is dropped
    // because q and -q are the same rotation, and it is held to 1 because acos of a sum rounded to
    // slightly more gives no number. For example, 0.995 gives 2 × 0.1 = 0.2 radians.
    return 2 * std::acos(std::min(1.0, double(std::abs(a % b))));
}

// Elbows, knees, toes and clavicles have an angle or two, and no rotation to write.
bool TurnsFreely(KavSlaveControl& track) {
    SkeletonRecord& record = *track.master->records.record;
    return ShownValues(record, track.part, track.link, GetCurrentPose(record, track.part)).rotation;
}

// The link turns by as much as its value, and all others stay as they are, in it or in the body.
TEST_F(KeyWriters, TurnOneLinkAtOneTime) {
    constexpr int TIME = 2400;
    constexpr float TURN = 0.3f;
    // No rotation order but a mark for the fourth pass, which uses quaternions, legs of four links
    // and a layer.
    constexpr int ON_LAYER = 9;
    for (int order : {kQuaternions, 0, 3, ON_LAYER}) {
        KavMaster& rig = order == ON_LAYER ? MakeBusyRig(kQuaternions, 4) : MakeBusyRig(order);
        if (order == ON_LAYER) {
            rig.CreateLayer(1, "Offsets");
            for (KavSlaveControl* track : CollectRigPartControllers(rig)) {
                // The layer gets keys on both sides of TIME, so the one that is written lies
                // between others.
                for (int t : {0, TIME, 4800}) track->AddNewKey(t, 0);
            }
        }
        for (KavSlaveControl* track : CollectRigPartControllers(rig)) {
            if (!HasRotationSamples(*track) || (track->part == part::Prop1 && order != ON_LAYER)) continue;
            SCOPED_TRACE(GetTrackLabel(*track) + ", order " + std::to_string(order));
            // Taken anew for each track, because the turns of the tracks before it stay in the
            // rig.
            const std::vector<Turned> before = Rotations(rig, TIME);
            Interval now(TIME, TIME);
            if (IsEulerCurveTrack(*track)) {
                PosTime angles;
                angles.SampleRange(*track, nullptr, now, 0, 1);
                const Point3 wanted = angles.samples[0] + Point3(0, 0, TURN * 57.29583f);
                // The writer gets the change, 0.3 × 57.29583 = 17.19 degrees, and adds it to what
                // is there. The expected value is therefore the earlier sample plus this change.
                SetValueKeyAtTime(TIME, Point3(0, 0, TURN * 57.29583f), *track, false, true);
                angles.SampleRange(*track, nullptr, now, 0, 1);
                EXPECT_LT(Length(angles.samples[0] - wanted), 0.01f);
            } else {
                QuatTime rotation;
                rotation.SampleRange(*track, nullptr, now, 0, 1);
                // A turn about z has the sine and cosine of half its angle: 0.149 and 0.989 for
                // 0.3. Here the whole new rotation is written, not the change.
                const Quat wanted = Quat(0, 0, std::sin(TURN / 2), std::cos(TURN / 2)) * rotation.samples[0];
                SetRotationKeyAtTime(TIME, wanted, *track, false);
                rotation.SampleRange(*track, nullptr, now, 0, 1);
                EXPECT_LT(AngleBetween(rotation.samples[0], wanted), 0.005);
            }
            const std::vector<Turned> after = Rotations(rig, TIME);
            for (size_t i = 0; i < after.size(); ++i) {
                const double inParent = AngleBetween(before[i].inParent, after[i].inParent),
                             inBody = AngleBetween(before[i].inBody, after[i].inBody);
                // Just the link that was written has to turn by TURN in its parent. For the others
                // the smaller of the two changes counts, so keeping still in one sense is enough.
                if (after[i].node == track->GetNode())
                    EXPECT_NEAR(inParent, TURN, 0.01);
                else
                    EXPECT_LT(std::min(inParent, inBody), 0.01) << after[i].node->Name();
            }
        }
    }
}

// Filters write rotations, whatever the track interpolates.
// Like one that was posed in the viewport.
TEST_F(KeyWriters, TakeTheirChangeAlongWhenTheKeyGoes) {
    KavMaster& rig = MakeRig();
    INode* hand = rig.GetNode(part::LeftArm, 3);
    const Point3 start = hand->WorldMatrix(0).Translation();
    const std::pair<int, Point3> ways[] = {
        {0, {0, 0, 0}}, {20, {12, 6, 20}}, {34, {24, 25, 5}}, {60, {30, 10, 15}}};
    for (const auto& [frame, way] : ways)
        rig.SetKavelPosition(start + way, frame * GetTicksPerFrame(), hand, 1);
    const SeenMotion before(rig);
    // Halfway between the keys at frames 20 and 34, where a key adds nothing to the motion until
    // it is changed.
    const int BETWEEN = 27 * GetTicksPerFrame();
    rig.SetKey(BETWEEN, hand, false, false, false);
    // The length is 1, as 0.36 + 0.64 = 1, and the turn is 2 × acos(0.8), about 74 degrees. If any
    // of it outlived the key, the motion would be well off the 0.05 that is allowed.
    SetRotationKeyAtTime(BETWEEN, Quat(0.6f, 0, 0, 0.8f), *GetTrackControl(rig, part::LeftArm, 1), false);
    SetPartKeyAtTime(*rig.records.record, part::LeftArm, BETWEEN, RemoveKey, LinkTrackSet::All());
    rig.evaluation.evalValid = 0;
    ExpectScaled(SeenMotion(rig), before, 1, 0.05f);
}

TEST_F(KeyWriters, TurnLinksThatAreKeyedInEulerAngles) {
    constexpr int TIME = 2400;
    for (int order : {0, 3}) {
        KavMaster& rig = MakeBusyRig(order);
        for (KavSlaveControl* track : CollectRigPartControllers(rig)) {
            if (!HasRotationSamples(*track) || track->part == part::Prop1 || !TurnsFreely(*track)) continue;
            SCOPED_TRACE(GetTrackLabel(*track) + ", order " + std::to_string(order));
            Interval now(TIME, TIME);
            QuatTime rotation;
            rotation.SampleRange(*track, nullptr, now, 0, 1);
            const Quat wanted = QFromAngAxis(0.3f, Point3(0, 0, 1)) * rotation.samples[0];
            // Unlike the first test, this writes a quaternion even where the track keeps Euler
            // angles. It has to read back as the same rotation within 0.005 radians.
            SetRotationKeyAtTime(TIME, wanted, *track, false);
            rotation.SampleRange(*track, nullptr, now, 0, 1);
            EXPECT_LT(AngleBetween(rotation.samples[0], wanted), 0.005);
        }
    }
}

TEST_F(KeyWriters, BringMotionBackFromItsSamples) {
    const std::pair<int, int> tracks[] = {{part::Spine, 1},      {part::LeftArm, 1}, {part::LeftArm, 0},
                                          {part::RightLeg, 2},   {part::Turn, 0},    {part::Vertical, 0},
                                          {part::Horizontal, 0}, {part::Pelvis, 0},  {part::LeftFingers, 4},
                                          {part::Prop1, 0}};
    for (const bool fromNodes : {false, true}) {
        for (const auto& [part, link] : tracks) {
            KavMaster& rig = MakeBusyRig();
            KavSlaveControl& track = *GetTrackControl(rig, part, link);
            SCOPED_TRACE(GetTrackLabel(track) + (fromNodes ? " from nodes" : " from keys"));
            INode *node = track.GetNode(), *parent = node->Parent();
            std::vector<Matrix3> places;
            for (int t = 0; t <= 4800; t += 160) places.push_back(node->WorldMatrix(t));
            // Takes the samples by value and with any type, as PosTime and QuatTime have the same
            // calls but are different types.
            const auto rekey = [&](auto samples) {
                Interval range(0, 4800);
                samples.SampleRange(track, parent, range, 0, 1, fromNodes);
                samples.WriteKeys(track, parent, false, true);
            };
            const bool isAngles = IsEulerCurveTrack(track) || !HasRotationSamples(track);
            isAngles ? rekey(PosTime()) : rekey(QuatTime());
            // One key per frame with both ends: 4800 / 160 + 1 = 31.
            EXPECT_EQ(track.NumKeys(), 31);
            for (size_t i = 0; i < places.size(); ++i) {
                const Matrix3 now = node->WorldMatrix(int(i) * 160);
                EXPECT_LT(Length(now.Translation() - places[i].Translation()), 0.1f) << "frame " << i;
                EXPECT_LT(AngleBetween(Quat(now), Quat(places[i])), 0.02) << "frame " << i;
            }
        }
    }
}

TEST_F(KeyWriters, KeyHandsWhereTheyHoldWhatMoves) {
    KavMaster& rig = MakeMovingRig();
    INode *hand = rig.GetNode(part::LeftArm, 3), *rail = AddBox("Rail", {0, 0, 0});
    core->Select(hand);
    // The call names no hand, so the hand has to be selected first.
    rig.SetOsObject(rail);
    for (int t : {0, 4800}) rig.SetPlantedKey(t, hand);
    {
        // While this lives, placing the rail sets keys, so it rises by 12 between the two times.
        // The hand's places are noted after that, when it already follows the rail.
        const AnimateScope animate(true);
        rail->SetWorldMatrix(0, Matrix3());
        rail->SetWorldMatrix(4800, TranslationMatrix({0, 0, 12}));
    }
    std::vector<Matrix3> places;
    for (int t = 0; t <= 4800; t += 800) places.push_back(hand->WorldMatrix(t));
    KeyPerFrame(*GetTrackControl(rig, part::LeftArm, 3), Interval(0, 4800));
    for (size_t i = 0; i < places.size(); ++i)
        EXPECT_TRUE(hand->WorldMatrix(int(i) * 800).Equals(places[i], 0.05f)) << i;
}

TEST_F(KeyWriters, TurnHandsThatHoldOnTheWayThatIsWritten) {
    constexpr float kTurn = 0.2f;
    KavMaster& rig = MakeMovingRig();
    INode* rail = AddBox("Rail", {0, 0, 0});
    for (const int arm : {part::LeftArm, part::RightArm}) {
        INode* hand = rig.GetNode(arm, 3);
        core->Select(hand);
        rig.SetOsObject(rail);
        for (int t : {0, 4800}) rig.SetPlantedKey(t, hand);
        KavSlaveControl& track = *GetTrackControl(rig, arm, 3);
        const auto rotation = [&track] {
            QuatTime samples;
            Interval start(0, 0);
            samples.SampleRange(track, nullptr, start, 0, 1);
            return samples.samples[0];
        };
        const Quat written = rotation() * QFromAngAxis(kTurn, Point3(1, 0, 0));
        SetRotationKeyAtTime(0, written, track);
        // The key holds the hand to the rail, so the written turn needn't come out in full. The
        // limit is 0.3 × 0.2 = 0.06 radians.
        EXPECT_LT(AngleBetween(rotation(), written), 0.3 * kTurn) << arm;  // the forearm gives way a little
    }
}

TEST_F(KeyWriters, WriteKeysBesideAnInterval) {
    struct Case {
        Interval frames;
        std::vector<int> changed;  // of the keys at frames 0, 10, 15, 20 and 30
    };
    // An interval also changes the nearest key on either side if it has none at its ends. Frames
    // 11 to 12 lie between the keys at 10 and 15 and change both; 12 to 20 takes 10 along; 40 to
    // 50 lies behind all keys and changes the last, at 30; -9 to -5 changes the first.
    for (const auto& [frames, changed] :
         {Case{{11, 12}, {10, 15}}, Case{{10, 15}, {10, 15}}, Case{{12, 20}, {10, 15, 20}},
          Case{{40, 50}, {30}}, Case{{-9, -5}, {0}}}) {
        KavMaster& rig = MakeBusyRig();
        KavSlaveControl& track = *GetTrackControl(rig, part::Spine, 1);
        QuatTime samples;
        Interval range(0, 4800);
        samples.SampleRange(track, nullptr, range, 0, 1);
        const QuatTime before = samples;
        // All samples turn by about 0.2 radians, far more than the 0.01 asked for below, so a key
        // counts as changed just where the writer let a sample through.
        for (Quat& rotation : samples.samples) rotation = Quat(0, 0, 0.1f, 0.995f) * rotation;
        samples.WriteKeysInIntervals(track, nullptr, {frames}, false);
        QuatTime after;
        after.SampleRange(track, nullptr, range, 0, 1);
        std::vector<int> found;
        for (int frame : {0, 10, 15, 20, 30})
            if (AngleBetween(before.GetSample(frame), after.GetSample(frame)) > 0.01) found.push_back(frame);
        EXPECT_EQ(found, changed) << frames.Start() << " to " << frames.End();
    }
}

}  // namespace
}  // namespace kavel
