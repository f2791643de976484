// What a rig does after its figure was changed: the same as before, in its new size.
#include <cmath>
#include <functional>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/figure/link_counts.h"
#include "kavel/figure/whole_figure.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/keytools/pages/followed_node_choice.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace {

using namespace kavel;

using ChangedFigure = RigTest;

// The height is changed with and without footsteps, and with and without a layer on top.
// Afterwards the motion has to be the old one times 1.2.
TEST_F(ChangedFigure, MovesAsBeforeInItsNewSize) {
    constexpr float SCALE = 1.2f;
    for (const auto& [walks, onLayer] :
         {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
        SCOPED_TRACE(walks ? "on footsteps" : "in free form");
        SCOPED_TRACE(onLayer ? "changed on a layer" : "");
        KavMaster& rig = walks ? MakeWalkingRig() : MakeMovingRig();
        // Frame 38, at 160 ticks a frame.
        constexpr int IN_SWING = 38 * 160;
        INode* foot = rig.GetNode(part::LeftLeg, 2);
        // The foot goes 20 units above the place it has at that time, so the motion holds an
        // edited pose that must grow along with the rest.
        rig.SetKavelPosition(foot->WorldMatrix(IN_SWING).Translation() + Point3(0, 0, 20), IN_SWING, foot, 1);
        // The layer comes after the foot was moved and before the motion is recorded, so the
        // recorded motion is already that of the layered rig.
        if (onLayer) rig.CreateLayer(1, "");
        const SeenMotion before(rig);
        const float height = rig.GetHeight();
        EnterFigureMode(rig);
        rig.SetHeight(height * SCALE, 1);
        EXPECT_NEAR(rig.GetHeight(), height * SCALE, 0.01f);
        ExitFigureMode(rig, true);
        // The tolerance follows the old height: a rig of 100 units may be off by 0.3.
        ExpectScaled(SeenMotion(rig), before, SCALE, 0.003f * height);
    }
}

TEST_F(ChangedFigure, WalksAndRunsOnTheGroundAtHalfItsSize) {
    for (const auto& [gait, onLayer] : {std::pair(Walking, false), {Running, false}, {Running, true}}) {
        SCOPED_TRACE(gait);
        SCOPED_TRACE(onLayer ? "changed on a layer" : "");
        KavMaster& rig = MakeRig();
        SetFootsteps(*rig.records.record, gait, 6);
        GenerateFootstepAnimation(*rig.records.record);
        // The animation was generated directly in the record, not through the rig, so what the rig
        // has evaluated is marked as outdated before anything looks at it.
        rig.evaluation.evalValid = 0;
        if (onLayer) rig.CreateLayer(1, "");
        const SeenMotion before(rig);
        EnterFigureMode(rig);
        rig.SetHeight(rig.GetHeight() / 2, 1);
        ExitFigureMode(rig, true);
        // A run is allowed twenty times the deviation of a walk, 0.4 units instead of 0.02.
        ExpectScaled(SeenMotion(rig), before, 0.5f, gait == Walking ? 0.02f : 0.4f);
    }
}

TEST_F(ChangedFigure, MovesAsBeforeWithAnotherLegLinkAndWithoutItAgain) {
    for (const bool walks : {false, true}) {
        SCOPED_TRACE(walks ? "on footsteps" : "in free form");
        KavMaster& rig = walks ? MakeWalkingRig() : MakeMovingRig();
        const SeenMotion before(rig);
        // The same rig goes to four links and back to three. With four, only the height of the
        // start is compared, as the leg bends differently; the whole motion is compared once the
        // leg is as it was.
        for (const int links : {4, 3}) {
            EnterFigureMode(rig);
            rig.SetNumLinks(part::RightLeg, links);
            ExitFigureMode(rig, true);
            // The message tells which of the two visits to figure mode failed.
            EXPECT_NEAR(SeenMotion(rig).start.z, before.start.z, 0.1f) << links;
        }
        ExpectScaled(SeenMotion(rig), before, 1, 0.01f * rig.GetHeight());
    }
}

// In a walk a horse link keeps legs more bent than without it, but not in a figure that just stands.
TEST_F(ChangedFigure, KeepsStandingOnItsFootstepsWithoutAHorseLink) {
    // With four leg links the foot is link 3, not link 2 as in the other tests, so the planted
    // keys go there.
    KavMaster& rig = MakeRig({.legLinks = 4});
    for (const int time : {0, 6400}) {
        for (const int leg : {part::LeftLeg, part::RightLeg}) rig.SetPlantedKey(time, rig.GetNode(leg, 3));
        rig.SetKey(time, rig.GetNode(part::Vertical, 0), 1, 1, 1);
    }
    rig.ConvertToFootSteps(false, true);
    // Both feet are planted at frames 0 and 40 and are not lifted in between, which makes one
    // footstep for each foot.
    ASSERT_EQ(rig.records.record->footsteps.count, 2);
    EnterFigureMode(rig);
    rig.SetNumLinks(part::RightLeg, 3);
    ExitFigureMode(rig, true);
    // The right leg lost the link, but the left toes are measured: a change of one leg must not
    // lift the other foot off the ground.
    EXPECT_NEAR(rig.GetNode(part::LeftToes, 0)->WorldMatrix(0).Translation().z, 0, 0.5f);
}

// Euler values are stored beside the pose of a key. Leaving figure mode changes the pose, so the
// stored values have to be brought up to date with it.
TEST_F(ChangedFigure, HasTheSamePoseInEulerAngles) {
    KavMaster& rig = MakeWalkingRig();
    ASSERT_TRUE(rig.SetEulerActive(part::LeftLeg, 0));
    EnterFigureMode(rig);
    rig.SetHeight(rig.GetHeight() * 0.7f, 1);
    ExitFigureMode(rig, true);
    SkeletonRecord& record = *rig.records.record;
    // These are the values as figure mode left them, taken before the refresh below derives them
    // anew from the poses. Comparing the two shows whether the stored ones were outdated.
    const SharedList<LimbKeyRecord> keys = GetLimbRecordOfPart(record, part::LeftLeg)->keys.records;
    RefreshKeyEulerValues(record, part::LeftLeg, NewKeys());
    for (size_t k = 0; k < keys.size(); ++k) {
        const LimbKeyRecord& key = GetLimbRecordOfPart(record, part::LeftLeg)->keys.records[k];
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(keys[k].upperEuler[i], key.upperEuler[i], 0.001f) << k;
    }
}

// Entering, the new height and leaving are three steps for the user, so three undos lead back to
// the start and three redos to the end.
TEST_F(ChangedFigure, IsUndoneWithItsMotion) {
    KavMaster& rig = MakeWalkingRig();
    const RigImage before(rig);
    EnterFigureMode(rig);
    // Only the height needs a hold of its own here; entering and leaving each add their step
    // themselves.
    theHold.Begin();
    rig.SetHeight(rig.GetHeight() * 0.8f, 1);
    theHold.Accept("Height");
    ExitFigureMode(rig, true);
    const RigImage after(rig);
    // Without a visible change the comparisons after undo and redo would prove nothing.
    EXPECT_FALSE(IsSame(before, after));
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(theHold.Undo());
    ExpectSame(before, RigImage(rig));
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(theHold.Redo());
    ExpectSame(after, RigImage(rig));
}

// Layers have records of their own, chained by layerAbove from the base upwards. The figure is
// shared by them all, so a change must reach each record, while the keys stay with their layer.
TEST_F(ChangedFigure, IsThatOfAllLayers) {
    KavMaster& rig = MakeMovingRig();
    SetLayerCount(*rig.records.record, 3);
    SkeletonRecord& base = *rig.records.record;
    const SeenMotion before(rig);
    EnterFigureMode(rig);
    SetPartLinkCount(rig, part::Tail, 4, true);
    rig.SetHeight(rig.GetHeight() * 1.5f, 1);
    ExitFigureMode(rig, true);
    // The walk starts above the base, whose lengths serve as the measure. Link count, leg length
    // and the leg length that the footsteps refer to must agree on each layer.
    for (const SkeletonRecord* layer = base.layerAbove; layer; layer = layer->layerAbove) {
        EXPECT_EQ(GetLinkCount(*layer, part::Tail), 4);
        EXPECT_EQ(layer->legs[0].linkLength[0], base.legs[0].linkLength[0]);
        EXPECT_EQ(layer->footsteps.refLegLength, base.footsteps.refLegLength);
        EXPECT_TRUE(layer->tail.keys.records.empty()) << "only the base layer sways";
    }
    // The base has tail keys, so their absence above is a difference between layers and not a tail
    // without any motion.
    EXPECT_FALSE(base.tail.keys.records.empty());
    ExpectScaled(SeenMotion(rig), before, 1.5f, 2);

    rig.SetCurrentLayer(1);
    EnterFigureMode(rig);
    EXPECT_NEAR(LowestSoleHeight(*rig.records.record), 0, 0.01f) << "it stands on the ground on each layer";
}

// Each leg is scaled alone, once longer and once shorter, on a new rig each time. Both ankles are
// checked, since the body can't simply move up or down to suit the changed leg: the other foot
// would then leave its place.
TEST_F(ChangedFigure, StandsOnBothFeetWhenOneLegAloneGrowsOrShrinks) {
    for (int leg : {part::LeftLeg, part::RightLeg})
        for (float factor : {1.2f, 0.8f}) {
            KavMaster& rig = MakeWalkingRig();
            INode* feet[] = {rig.GetNode(part::LeftLeg, 2), rig.GetNode(part::RightLeg, 2)};
            const float ankle = feet[0]->WorldMatrix(0).Translation().z;
            EnterFigureMode(rig);
            ScaleValue size = rig.GetKavelScale(0, rig.GetNode(leg, 0));
            // A link's length runs along its x axis, so only this leg link gets longer or shorter,
            // not thicker.
            size.s.x *= factor;
            rig.SetKavelScale(0, size, 0, rig.GetNode(leg, 0));
            ExitFigureMode(rig, true);
            for (INode* foot : feet)
                EXPECT_NEAR(foot->WorldMatrix(0).Translation().z, ankle, 0.1f) << leg << " times " << factor;
        }
}

// The sole lies on the ground at height 0, so an ankle that was 8 units up has to be at 12 when
// the foot has grown by 1.5.
TEST_F(ChangedFigure, StandsOnTheFootThatAloneGotAThickerSole) {
    for (int leg : {part::LeftLeg, part::RightLeg}) {
        KavMaster& rig = MakeRig();
        INode* foot = rig.GetNode(leg, 2);
        // Legs and body get keys at time 0, so there is a stored pose that figure mode has to
        // adapt.
        for (int part : {part::LeftLeg, part::RightLeg, part::Vertical})
            rig.SetKey(0, rig.GetNode(part, 0), 1, 1, 1);
        const float ankle = foot->WorldMatrix(0).Translation().z;
        EnterFigureMode(rig);
        ScaleValue size = rig.GetKavelScale(0, foot);
        // For the foot, x runs from the ankle to the sole, so this raises the ankle and leaves the
        // length and width of the foot alone.
        size.s.x *= 1.5f;
        rig.SetKavelScale(0, size, 0, foot);
        ExitFigureMode(rig, true);
        EXPECT_NEAR(foot->WorldMatrix(0).Translation().z, 1.5f * ankle, 0.1f) << leg;
    }
}

// A planted foot turns about a toe, which may be gone afterwards.
TEST_F(ChangedFigure, StandsWhereItStoodOnOtherToes) {
    // Both changes take away something a foot may turn about: the first leaves a single toe, the
    // second leaves a single link on the left foot.
    const std::function<void(IKavMaster&)> changes[] = {
        [](IKavMaster& rig) { rig.SetNumToes(1); },
        [](IKavMaster& rig) { rig.SetNumLinks(part::LeftToes, 1); },
    };
    for (const auto& change : changes) {
        for (const bool walks : {false, true}) {
            KavMaster& rig = walks ? MakeWalkingRig() : MakeMovingRig();
            const SeenMotion before(rig);
            EnterFigureMode(rig);
            change(rig);
            ExitFigureMode(rig, true);
            // The figure keeps its size, so the scale is 1 and a deviation of a hundredth of the
            // height is allowed.
            ExpectScaled(SeenMotion(rig), before, 1, 0.01f * rig.GetHeight());
        }
    }
}

// Its legs were too short for that, not its footing another one.
TEST_F(ChangedFigure, StandsOnOtherToesAfterItsBodyWasTooHigh) {
    KavMaster& rig = MakeRig();
    INode *body = rig.GetNode(part::Horizontal, 0), *foot = rig.GetNode(part::LeftLeg, 2);
    // Two planted keys, one second apart, hold the foot at the same place.
    for (int time : {0, TicksPerSecond}) {
        for (int part : {part::Horizontal, part::Vertical, part::Turn}) SetPartKey(rig, time, {part, 0});
        rig.SetPlantedKey(time, foot);
    }
    // Both places are read before the body is raised. Afterwards the foot would no longer be at
    // its footing.
    const Point3 place = body->WorldMatrix(0).Translation(), footing = foot->WorldMatrix(0).Translation();
    rig.SetKavelPosition(place + Point3(0, 0, 4), 0, body, 1);
    // The body went up by 4 at the first key only. That this pulled the foot up by more than 1
    // shows that the leg is stretched out, which is the case to be tested.
    ASSERT_GT(foot->WorldMatrix(0).Translation().z, footing.z + 1);
    EnterFigureMode(rig);
    rig.SetNumToes(1);
    ExitFigureMode(rig, true);
    // The check is at the second key, where the body was not raised. If the lifted place of the
    // first key were taken for the new footing, the foot would miss its old place here.
    EXPECT_LT(Length(foot->WorldMatrix(TicksPerSecond).Translation() - footing), 0.01f);
}

TEST_F(ChangedFigure, KeepsItsToesBentWithAnotherLegLink) {
    KavMaster& rig = MakeMovingRig();
    // Collects the rotations of the toe links 0 to 14 at time 0, the same way before and after, so
    // that they can be compared one by one.
    const auto toes = [&] {
        std::vector<Quat> turns;
        for (int link = 0; link < 15; ++link)
            turns.push_back(rig.GetKavelRotation(0, rig.GetNode(part::LeftToes, link), 1));
        return turns;
    };
    const auto before = toes();
    EnterFigureMode(rig);
    rig.SetNumLinks(part::LeftLeg, 4);
    ExitFigureMode(rig, true);
    const auto now = toes();
    for (size_t i = 0; i < now.size(); ++i) {
        const Quat &a = now[i], &b = before[i];
        // A quaternion and its negative are the same rotation, hence the absolute value. It is the
        // cosine of half the angle between the two, so 0.9999 allows about 1.6 degrees.
        EXPECT_NEAR(std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w), 1, 1e-4f) << "toe link " << i;
    }
}

// Nobody may pose the rig for its keys meanwhile.
TEST_F(ChangedFigure, IsLeftAloneByWhatMakesKeysAnew) {
    KavMaster& rig = MakeWalkingRig();
    const SeenMotion before(rig);
    EnterFigureMode(rig);
    // This is the pose of the figure, not of the walk, as the mode is already on.
    const Matrix3 foot = rig.GetNode(part::LeftLeg, 2)->WorldMatrix(0);
    rig.ResetAllLimbKeys();
    rig.ConvertToFreeForm(false);
    // Neither of the two calls may replace the figure's pose by that of a key. The comparison
    // after leaving then shows that the walk itself survived them, too.
    EXPECT_TRUE(rig.GetNode(part::LeftLeg, 2)->WorldMatrix(0).Equals(foot, 0.001f));
    ExitFigureMode(rig, true);
    ExpectScaled(SeenMotion(rig), before, 1, 0.01f);
}

TEST_F(ChangedFigure, WalksAsItsFootstepsWereEditedMeanwhile) {
    // Builds a new walk of six footsteps and deletes one, either during figure mode or before it.
    // Both ways must end in the same motion.
    const auto walkWithout = [&](int footstep, bool inFigureMode) {
        KavMaster& rig = MakeWalkingRig(6);
        if (inFigureMode) EnterFigureMode(rig);
        DeleteFootstep(rig, footstep);
        // In the first case the rig is already in figure mode, so this also covers entering it
        // twice with a single exit.
        EnterFigureMode(rig);
        // Both variants grow when the first footstep goes, so they can still be compared at scale
        // 1.
        if (footstep == 0) rig.SetHeight(rig.GetHeight() * 1.2f, 1);
        ExitFigureMode(rig, true);
        return SeenMotion(rig);
    };
    // The first and the last of the six footsteps.
    for (const int footstep : {0, 5})
        ExpectScaled(walkWithout(footstep, true), walkWithout(footstep, false), 1, 0.1f);
}

// The walk has its own spine, and balances against that.
TEST_F(ChangedFigure, WalksAsBeforeHoweverOftenItsSpineIsBent) {
    KavMaster& rig = MakeWalkingRig();
    const SeenMotion before(rig);
    INode* spine = rig.GetNode(part::Spine, 0);
    // The spine is bent by 0.2 radians, then set twice to the rotation it already has. Each result
    // is compared with the walk before the first visit, so small errors that add up from visit to
    // visit are noticed as well.
    for (const float turn : {0.2f, 0.0f, 0.0f}) {
        EnterFigureMode(rig);
        rig.SetKavelRotation(Quat(spine->WorldMatrix(0)) * QFromAngAxis(turn, Point3(0, 1, 0)), 0, spine, 0);
        ExitFigureMode(rig, true);
        ExpectScaled(SeenMotion(rig), before, 1, 0.1f);
    }
}

TEST_F(ChangedFigure, HoldsOnToWhatItReachesAgain) {
    for (const float scale : {0.5f, 1.5f}) {
        KavMaster& rig = MakeRig();
        INode* hand = rig.GetNode(part::RightArm, 3);
        rig.SetKavelPosition({35, -25, 115}, 0, hand, 1);
        for (const int time : {0, 20 * 160}) rig.SetPlantedKey(time, hand);
        const Matrix3 held = hand->WorldMatrix(0);
        // The second factor takes back the first: 0.5 is followed by 2. At half its size the rig
        // may not reach the held place, but it must take hold of it again when it has its old
        // height.
        for (const float factor : {scale, 1 / scale}) {
            EnterFigureMode(rig);
            rig.SetHeight(rig.GetHeight() * factor, 1);
            ExitFigureMode(rig, true);
        }
        // Frame 10 lies between the two planted keys, so the hold is checked there and not just at
        // the keys.
        for (const int frame : {0, 10, 20}) EXPECT_TRUE(hand->WorldMatrix(frame * 160).Equals(held, 0.01f));
    }
}

TEST_F(ChangedFigure, WalksAsBeforeOnALowStage) {
    // The second scale is what a change from centimetres to metres amounts to.
    constexpr float kStage = 5, kInMetres = 0.01f;
    for (const float scale : {0.6f, kInMetres}) {
        SCOPED_TRACE(scale);
        KavMaster& rig = MakeWalkingRig(4, {.legLinks = 4});
        SkeletonRecord& record = *rig.records.record;
        // Heights are y in the record, but z in the host's world, where the start is set below.
        for (Point& place : record.footsteps.positions) place.y += kStage;
        // The positions were changed directly, so first the matrices and then the motion have to
        // follow before the walk is recorded.
        RebuildFootstepMatrices(record.footsteps);
        UpdateFootstepMotion(record);
        SeenMotion before(rig);
        EnterFigureMode(rig);
        rig.SetHeight(rig.GetHeight() * scale, 1);
        ExitFigureMode(rig, true);
        SeenMotion now(rig);
        // At 0.6 the figure shrinks but the stage stays, so both motions start at its height of 5.
        // At 0.01 they start at 0, and the stage's height shrinks along to 0.05.
        before.start = now.start = {0, 0, scale == kInMetres ? 0 : kStage};  // the stage is in metres, too
        ExpectScaled(now, before, scale, 0.5f * scale);
    }
}

TEST_F(ChangedFigure, KeepsItsHandsOnItsOwnHead) {
    KavMaster& rig = MakeMovingRig();
    INode *hand = rig.GetNode(part::RightArm, 3), *head = rig.GetNode(part::Head, 0);
    // The hand is put beside the head first, then tied to it, and only then planted, so the keys
    // hold it relative to the head. At twice the size its distance from the head must have doubled
    // too.
    rig.SetKavelPosition(head->WorldMatrix(0).Translation() + Point3(10, -18, 0), 0, hand, 1);
    SetIKObjectFromParts(rig, part::RightArm, part::Head, 0);
    for (const int time : {0, 20 * 160}) rig.SetPlantedKey(time, hand);
    const SeenMotion before(rig, 0, 20);
    EnterFigureMode(rig);
    rig.SetHeight(rig.GetHeight() * 2, 1);
    ExitFigureMode(rig, true);
    ExpectScaled(SeenMotion(rig, 0, 20), before, 2, 0.1f);
}

// The foot goes along below the ankle, and its footstep is drawn from there.
TEST_F(ChangedFigure, KeepsItsFootstepsWhenOnlyTheAnkleMoves) {
    KavMaster& rig = MakeWalkingRig();
    // A reference, so that it shows the footsteps after the change, while the positions below are
    // a copy from before it.
    const FootprintTrack& track = rig.records.record->footsteps;
    const std::vector<Point> before = track.positions;
    const auto ankles = [&] {
        std::vector<Point3> places;
        for (int i = 0; i < track.count; ++i) {
            const int leg = track.sides[i] ? part::LeftLeg : part::RightLeg;
            // Six frames after the footstep begins, when its foot stands on it.
            places.push_back(rig.GetNode(leg, 2)->WorldMatrix(track.EntryOf(i).start + 960).Translation());
        }
        return places;
    };
    const std::vector<Point3> stood = ankles();
    EnterFigureMode(rig);
    rig.SetAnkleAttach(0.4f);
    ExitFigureMode(rig, true);
    const std::vector<Point3> stand = ankles();
    for (size_t i = 0; i < before.size(); ++i) {
        for (int axis = 0; axis < 3; ++axis) EXPECT_NEAR(track.positions[i][axis], before[i][axis], 0.5f);
        EXPECT_LT(Length(stand[i] - stood[i]), 1.5f) << i;
    }
}

}  // namespace
