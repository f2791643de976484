// Curves show what the rig does, and know which times an edit has changed.
#include "kavel/curves/curve_sampling.h"

#include <cmath>
#include <functional>
#include <random>

#include "kavel/curves/curve_handler.h"
#include "kavel/curves/position_curve.h"
#include "kavel/curves/rig_sample_cache.h"
#include "kavel/curves/shown_values.h"
#include "kavel/curves/value_curve.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/curve_display.h"
#include "platform/host/edit/animate.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Keys random postures on a rig, samples its curves and holds the samples against two measures:
// the world matrices of the rig's nodes, and the same curves sampled wholly anew. The tests choose
// what curves show through the global curveDisplay, which the fixture resets before and after a
// test so that no choice leaks into the next. Edits run between Begin and Accept of theHold, and
// only then are the stale samples rebuilt and compared. A rig whose record is written directly has
// its evalValid cleared before its nodes are read.
class CurveSampling : public RigTest {
  protected:
    CurveSampling() { curveDisplay = {}; }
    ~CurveSampling() override { curveDisplay = {}; }

    KavMaster& MakeBusyRig() {
        KavMaster& rig = MakeMovingRig({.tailLinks = 2, .ponytailLinks = {2, 0}, .props = {1, 0, 0}});
        // The fixed seed gives the same postures on each run, so a failure can be repeated.
        std::mt19937 random(3);
        for (int time : {800, 2400, 3200}) {
            PoseAtRandom(*rig.records.record, random);
            KeyAllParts(*rig.records.record, time);
        }
        // Postures and keys went straight into the record, so what was evaluated earlier must not
        // be taken for the new motion.
        rig.evaluation.evalValid = 0;
        return rig;
    }
};

// Scale is taken out of both matrices first, because a quaternion can only be read from a pure
// rotation. The inverse of the reference then leaves the turn of the node against it.
Quat RotationOf(INode* node, INode* reference, int t) {
    Matrix3 shown = node->WorldMatrix(t), frame = reference->WorldMatrix(t);
    shown.NoScale();
    frame.NoScale();
    return Quat(shown) * Inverse(Quat(frame));
}

// Turns about the axes that the curves name, in the order in which the part turns.
Quat FromShownAngles(const Point3& degrees, int order) {
    constexpr int SHOWN_AXIS[] = {1, 0, 2};  // of the record's x, y and z
    Quat rotation;
    for (int slot = 0; slot < 3; ++slot) {
        // Two mappings follow each other: the order names an axis of the record for this slot, and
        // SHOWN_AXIS turns it into the curve's axis. Record axis 0 thus takes its angle from
        // degrees[1] and turns about y.
        const int axis = SHOWN_AXIS[EulerAxis(slot, order)];
        // A quaternion holds half the angle, in radians, and the curves count against its
        // direction. 90 degrees give -90 / 2 / 57.29583 = -0.785, so the cosine is 0.707 and the
        // sine -0.707.
        const float half = -degrees[axis] / 2 / 57.29583f;
        Quat turn(0, 0, 0, std::cos(half));
        turn[axis] = std::sin(half);
        // Quaternions don't commute, so the slots must be multiplied in this order.
        rotation = rotation * turn;
    }
    return rotation;
}

// Some links keep their rotation within the body, wherever they hang.
bool IsTurnedInBody(KavSlaveControl& track) {
    constexpr int FOOT = 2;
    // In a limb these are the upper link and, for legs, link 2. Links for which the function
    // returns false are measured against a parent instead, so a wrong answer here compares the
    // samples with the wrong frame.
    if (IsLimbPartId(track.part)) {
        return GetPartLinkRole(*track.master->records.record, track.part, track.link) == UpperLink ||
               (IsLegGroupPartId(track.part) && track.link == FOOT);
    }
    return track.part == part::Head ||
           ((track.part == part::Spine || track.part == part::Tail) && track.link == 0);
}

// Links hang in their parents at angles of their own, which no curve shows: how far they have turned since
// another time must agree.
TEST_F(CurveSampling, RotationsTurnAsTheNodesDo) {
    for (int order : {kQuaternions, 0, 1, 2, 3, 4, 5}) {
        KavMaster& rig = MakeBusyRig();
        if (order != kQuaternions) SetRotationMode(*rig.records.record, order);
        // SetRotationMode changed the record after MakeBusyRig had cleared this mark, so it is
        // cleared again before nodes are read.
        rig.evaluation.evalValid = 0;
        for (KavSlaveControl* track : CollectRigPartControllers(rig)) {
            if (!HasRotationSamples(*track)) continue;
            ResampleTrack(*track);
            if (track->part == part::Prop1) continue;  // between keys it follows its hand
            const bool isClavicle =
                track->link == 0 && IsLimbPartId(track->part) && IsArmGroupPartId(track->part);
            // The body's frame is tried first, then the special parent of a clavicle, and the
            // node's own parent serves the rest. The samples are held in these frames, and a turn
            // measured in another would include the motion of the links between.
            INode* reference = IsTurnedInBody(*track) ? rig.GetNode(part::Horizontal, 0)
                               : isClavicle           ? rig.GetRotParentNode(track->part, track->link)
                                                      : track->GetNode()->Parent();
            const TrackSamples& samples = *rig.evaluation.curveRegistry->GetSamples(track->part, track->link);
            int partOrder = 0;
            GetPartRotationSettings(*rig.records.record, track->part, &partOrder);
            // Tracks with Euler curves keep three angles in degrees where others keep places, so
            // these are built into a quaternion before the two kinds can be compared alike.
            const auto shown = [&](int t) {
                return IsEulerCurveTrack(*track)
                           ? FromShownAngles(samples.positions.GetSampleAtTime(t), partOrder)
                           : samples.rotations.GetSampleAtTime(t);
            };
            // The times run 320, 960, 1600 and on to 4800, and none is one of the times 800, 2400
            // and 3200 that MakeBusyRig keys, so it is the motion between those keys that is
            // compared.
            for (int t = 320; t <= 4800; t += 640) {
                // The dot product of two unit quaternions is the cosine of half the turn between
                // them. A constant resting angle falls out of it, and abs makes q and -q, which
                // are the same rotation, count alike.
                const double turned = std::abs(shown(t) % shown(0));
                const double expected = std::abs(RotationOf(track->GetNode(), reference, t) %
                                                 RotationOf(track->GetNode(), reference, 0));
                // Rounding can lift the dot product just above 1, where acos gives no number,
                // hence the min. Half angles are compared, so 0.005 allows about 0.01 radians of
                // turn.
                EXPECT_NEAR(std::acos(std::min(turned, 1.0)), std::acos(std::min(expected, 1.0)), 0.005)
                    << GetTrackLabel(*track) << " at " << t << ", order " << order;
            }
        }
    }
}

TEST_F(CurveSampling, PlacesAreThoseOfTheNodes) {
    KavMaster& rig = MakeBusyRig();
    // No space of the display has this value. It marks a last round that shows SPACE_NODE again,
    // with a layer on the rig; the layer stays once it is made, so this round must come after the
    // others.
    constexpr int ON_LAYER = SPACE_NODE + 1;
    INode* box = AddBox("Box", Point3(5, -7, 9));
    curveDisplay.curveKind = CURVES_POSITION;
    for (int space : {int(SPACE_WORLD), int(SPACE_RIG_ROOT), int(SPACE_NODE), ON_LAYER}) {
        if (space == ON_LAYER) {
            rig.CreateLayer(1, "Offsets");
            ResetSkeletonPosture(*rig.records.record);
            KeyAllParts(*rig.records.record, 1600);
        }
        curveDisplay.positionSpace = std::min<int>(space, SPACE_NODE);
        curveDisplay.referenceNode = WeakReference(box);
        for (KavSlaveControl* track : CollectRigPartControllers(rig)) {
            track->curveHandler->EnsureCurve();
            TVBaseCurve* curve = track->curveHandler->GetCurve();
            if (!curve) continue;
            TakePositionSpace(*track->curveHandler);
            curve->RefreshAfterEdit();
            const bool isBody = IsBodyTrackPartId(track->part);
            for (int t = 0; t <= 4800; t += 480) {
                Point3 place = track->GetNode()->WorldMatrix(t).Translation();
                // Tracks of the body keep their world places in this space; only the other parts
                // are told from the root.
                if (space == SPACE_RIG_ROOT && !isBody)
                    place -= rig.GetNode(part::Horizontal, 0)->WorldMatrix(t).Translation();
                if (space >= SPACE_NODE) place -= Point3(5, -7, 9);
                // The array starts at the expected place, so an axis that the curve doesn't write
                // counts as right.
                float value[3] = {place.x, place.y, place.z};
                ASSERT_TRUE(curve->GetShownValueAt(t, value));
                EXPECT_LT(Length(Point3(value[0], value[1], value[2]) - place), 0.01f)
                    << GetTrackLabel(*track) << " at " << t << ", space " << space;
            }
        }
    }
}

// An edit that isn't keyed yet would be lost, should the rig be left in another posture.
TEST_F(CurveSampling, LeavesAnEditedPostureAsItIs) {
    constexpr int NOW = 1600;
    KavMaster& rig = MakeBusyRig();
    curveDisplay.curveKind = CURVES_POSITION;
    core->SetTime(NOW);
    INode *arm = rig.GetNode(part::LeftArm, 1), *hand = rig.GetNode(part::LeftArm, 3);
    const Point3 keyed = hand->WorldMatrix(NOW).Translation();
    Matrix3 turned = arm->WorldMatrix(NOW);
    turned.PreRotateZ(0.5f);
    // No AnimateScope is open here, so the turn stays an edit of the posture at NOW and sets no
    // key.
    arm->SetWorldMatrix(NOW, turned);
    const Point3 edited = hand->WorldMatrix(NOW).Translation();
    // Unless the hand has clearly left its keyed place, the last check couldn't tell a kept edit
    // from a lost one.
    EXPECT_GT(Length(edited - keyed), 1);
    RebuildRigCurveSamples(*rig.evaluation.curveRegistry, true);
    EXPECT_LT(Length(hand->WorldMatrix(NOW).Translation() - edited), 0.001f);
}

TEST_F(CurveSampling, AChangedKeyCostsItsNeighbourhood) {
    constexpr int KEY = 1600, APART = 160;
    KavMaster& rig = MakeMovingRig();
    const std::vector<KavSlaveControl*> tracks = CollectRigPartControllers(rig);
    // First links get a key at 160, 320 and so on up to 4640; the condition on the link ends the
    // loop at once for the others.
    for (KavSlaveControl* track : tracks)
        for (int t = APART; track->link == 0 && t < 4800; t += APART) track->AddNewKey(t, 0);
    RebuildCurveSamplesForList(*rig.evaluation.curveRegistry, tracks);
    for (KavSlaveControl* track : tracks) ASSERT_EQ(track->curveHandler->state, SAMPLES_CURRENT);

    theHold.Begin();
    GetTrackControl(rig, part::Head, 0)->DeleteKeyAtTime(KEY);
    theHold.Accept("");
    rig.evaluation.curveRegistry->MarkChangedMotion();
    // A key also shapes the motion at its neighbours, so the change reaches the second key on
    // either side: 1600 - 320 = 1280 to 1920. The tracks of the whole rig are expected to carry
    // it, not just the head's.
    for (KavSlaveControl* track : tracks)
        EXPECT_EQ(track->curveHandler->changedTimes, ChangedTimes{Interval(KEY - 2 * APART, KEY + 2 * APART)})
            << GetTrackLabel(*track);
}

// Whatever the user does to keys, sampling what is stale gives what sampling all would.
TEST_F(CurveSampling, FollowsEveryEditUndoAndRedo) {
    struct Edit {
        const char* name;
        std::function<void(KavSlaveControl&)> run;
        // False for an edit that must leave the curves as they were at first.
        bool isChange = true;
    };
    constexpr int SELECT = SELECT_ON | SELECT_CLEAR_FIRST;
    const Edit edits[] = {
        {"drag a key in time",
         [](KavSlaveControl& track) {
             // Steps are offsets from where the drag began and don't add up, so the key goes
             // right, then left, and ends at 2400 - 800 = 1600.
             HostUser::ClickTrack(&track, 2400, SELECT);
             HostUser::DragKeys(&track, {160, -480, -800});
         }},
        {"drag a key past another",
         [](KavSlaveControl& track) {
             // The key ends at 800 + 2080 = 2880, beyond the one at 2400, so the order of the keys
             // changes.
             HostUser::ClickTrack(&track, 800, SELECT);
             HostUser::DragKeys(&track, {320, 2080});
         }},
        {"give up a drag",
         [](KavSlaveControl& track) {
             HostUser::ClickTrack(&track, 2400, SELECT);
             HostUser::DragKeys(&track, {320, 480}, false, false);
         },
         false},
        {"copy a key",
         [](KavSlaveControl& track) {
             HostUser::ClickTrack(&track, 800, SELECT);
             HostUser::DragKeys(&track, {960}, true);
         }},
        {"delete a key", [](KavSlaveControl& track) { track.DeleteKeyAtTime(2400); }},
        {"add a key", [](KavSlaveControl& track) { track.AddNewKey(1600, 0); }},
        {"turn the node",
         [this](KavSlaveControl& track) {
             core->SetTime(1600);
             const AnimateScope setsKeys(true);
             Matrix3 place = track.GetNode()->WorldMatrix(1600);
             place.PreRotateZ(0.4f);
             track.GetNode()->SetWorldMatrix(1600, place);
         }},
        {"drag values",
         [](KavSlaveControl& track) {
             HostUser::ClickTrack(&track, 2400, SELECT);
             HostUser::DragValues(&track, {2, 5});
         }},
    };
    struct Case {
        int kind, part, link;
    };
    for (const auto& [kind, part, link] :
         {Case{CURVES_ROTATION, part::Spine, 1}, Case{CURVES_ROTATION, part::LeftArm, 1},
          Case{CURVES_ROTATION, part::Turn, 0}, Case{CURVES_POSITION, part::LeftArm, 3},
          Case{CURVES_POSITION, part::RightLeg, 0}}) {
        ResetHost();
        curveDisplay.curveKind = kind;
        KavMaster& rig = MakeBusyRig();
        KavSlaveControl& track = *GetTrackControl(rig, part, link);
        const std::vector<KavSlaveControl*> tracks = CollectRigPartControllers(rig);
        using Samples = std::vector<std::vector<Point3>>;
        // Without anew only what the edits marked is sampled again; with it the whole lot is. A
        // track without a curve adds an empty list, which keeps the indexes in step with tracks.
        const auto sample = [&](bool anew) {
            Samples samples;
            for (KavSlaveControl* shown : tracks)
                if (anew) shown->curveHandler->MarkStale();
            RebuildCurveSamplesForList(*rig.evaluation.curveRegistry, tracks);
            for (KavSlaveControl* shown : tracks) {
                auto* curve = static_cast<ValueBaseCurve*>(shown->curveHandler->GetCurve());
                samples.push_back(curve ? curve->samples.samples : std::vector<Point3>());
            }
            return samples;
        };
        const auto findWorst = [&](const Samples& a, const Samples& b, std::string* where) {
            float worst = 0;
            for (size_t i = 0; i < tracks.size(); ++i) {
                // Lists of unequal length can't be compared sample by sample, so the result is
                // larger than any tolerance used here.
                if (a[i].size() != b[i].size()) {
                    *where = GetTrackLabel(*tracks[i]) + " has another length";
                    return 1e9f;
                }
                for (size_t k = 0; k < a[i].size(); ++k) {
                    const float off = Length(a[i][k] - b[i][k]);
                    if (off <= worst) continue;
                    worst = off;
                    *where = GetTrackLabel(*tracks[i]);
                }
            }
            return worst;
        };
        const auto expectCurrent = [&](const std::string& after) {
            // The followed samples must be taken first: sampling anew overwrites them and would
            // hide a mark that an edit had missed.
            const Samples followed = sample(false), all = sample(true);
            std::string where;
            EXPECT_LT(findWorst(followed, all, &where), 0.05f) << after << ": " << where << ", kind " << kind;
            return all;
        };
        const Samples atFirst = expectCurrent("at first");
        for (const Edit& edit : edits) {
            const std::string name = std::string(edit.name) + " of " + GetTrackLabel(track);
            std::string where;
            theHold.Begin();
            edit.run(track);
            theHold.Accept(edit.name);
            const Samples edited = expectCurrent(name);
            EXPECT_EQ(findWorst(edited, atFirst, &where) > 0.05f, edit.isChange) << name;
            // An edit that left no undo step, as a drag given up may, skips this part.
            if (theHold.Undo()) {
                EXPECT_LT(findWorst(expectCurrent("undo: " + name), atFirst, &where), 0.05f)
                    << name << ": " << where;
                theHold.Redo();
                EXPECT_LT(findWorst(expectCurrent("redo: " + name), edited, &where), 0.05f)
                    << name << ": " << where;
            }
            // After the redo the edit is in force again. It is undone so that the next one starts
            // from the first state, and ClearUndo then drops what could still be redone.
            while (theHold.Undo()) {
            }
            theHold.ClearUndo();
        }
    }
}

}  // namespace
}  // namespace kavel
