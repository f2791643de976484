// Motion files on rigs with other feet, and with other numbers of links.
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/controllers/control.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/files/motions/motion_files.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

// All that is above the soles goes up.
TEST_F(MotionFiles, WalkOnThickerFeetAsWell) {
    KavMaster& rig = MakeWalkingRig();
    Save(rig);
    SeenMotion wanted(rig);
    // The start height is taken out on both sides, because the expected rise is added to the
    // places alone.
    wanted.start.z = 0;
    float thicker = 0;
    EnterFigureMode(rig);
    for (const int leg : {part::LeftLeg, part::RightLeg}) {
        INode* foot = rig.GetNode(leg, 2);
        const Point3 size = rig.GetKavelScale(0, foot).s;
        rig.SetKavelScale(0, ScaleValue(Point3(1.5f * size.x, size.y, size.z)), 0, foot);
        // The foot's x size is its thickness, so 1.5 times as much lifts the ankle by half of it:
        // from 10 to 15 is a rise of 5. One value serves both legs, which holds as long as the
        // feet are equally thick.
        thicker = 0.5f * size.x;
    }
    ExitFigureMode(rig, true);
    // It refers to wanted instead of copying it, so the calls below see the places after they were
    // raised.
    const auto expectWanted = [&] {
        SeenMotion seen(rig);
        seen.start.z = 0;
        ExpectScaled(seen, wanted, 1, 2.5f);  // ankles of tilted feet also go to and fro
    };
    for (std::vector<Point3>& places : wanted.places) {
        for (Point3& place : places) place.z += thicker;
    }
    // First the walk that was adapted when the feet grew, then the one loaded from a file that was
    // saved with thin feet. Both must show the same rise.
    expectWanted();
    ASSERT_TRUE(Load(rig));
    expectWanted();
}

TEST_F(MotionFiles, RollOverOtherToesAsIfTheyWereMadeThere) {
    const auto withLongToes = [](KavMaster& rig) -> KavMaster& {
        EnterFigureMode(rig);
        for (const int toes : {part::LeftToes, part::RightToes}) {
            // Links are numbered straight through all toes of a foot, so five toes with three
            // links each would be 0 to 14.
            for (int link = 0; link < rig.GetNumToes() * rig.GetNumLinks(toes); ++link) {
                INode* toe = rig.GetNode(toes, link);
                rig.SetKavelScale(0, ScaleValue(rig.GetKavelScale(0, toe).s * 3.0f), 0, toe);
            }
        }
        ExitFigureMode(rig, true);
        return rig;
    };
    Save(MakeWalkingRig());
    KavMaster& rig = withLongToes(MakeRig());
    ASSERT_TRUE(Load(rig));
    // Here the walk comes first and the long toes after it, so loading onto long toes and
    // lengthening them later have to give the same motion.
    ExpectScaled(SeenMotion(rig), SeenMotion(withLongToes(MakeWalkingRig())), 1, 0.05f);

    // The same file on a rig with a single toe is compared with a walk that was generated for that
    // build.
    KavMaster& one = MakeRig({.toes = 1});
    ASSERT_TRUE(Load(one));
    ExpectScaled(SeenMotion(one), SeenMotion(MakeWalkingRig(4, {.toes = 1})), 1, 0.2f);
}

// The first foot isn't on its footstep, which other feet take along.
TEST_F(MotionFiles, HoldHandsInPlaceWhereOtherFeetStandElsewhere) {
    KavMaster& rig = MakeWalkingRig();
    INode* thigh = rig.GetNode(part::LeftLeg, 0);
    // Turning the thigh at time 0 takes the foot off its footstep, while the footstep itself stays
    // where it is.
    rig.SetKavelRotation(QFromAngAxis(0.3f, Point3(0, 1, 0)) * rig.GetKavelRotation(0, thigh, 0), 0, thigh,
                         1);
    const int held = 10 * GetTicksPerFrame();
    rig.SetPlantedKey(held, rig.GetNode(part::LeftArm, 3));
    Save(rig);
    KavMaster& other = MakeRig({.toes = 1});
    ASSERT_TRUE(Load(other));
    const auto handOf = [&](KavMaster& holder) {
        return holder.GetNode(part::LeftArm, 3)->WorldMatrix(held).Translation();
    };
    // The hand is compared in world space at the frame where it's planted. Had it followed the
    // shift of the other feet, it would miss its place.
    EXPECT_LT(Length(handOf(other) - handOf(rig)), 0.5f);
}

// The keys that it had know nothing of these links.
TEST_F(MotionFiles, AreTakenBackFromASpineThatGotMoreLinks) {
    Save(MakeWalkingRig());
    // The walk is keyed with two spine links and the spine gets four afterwards, so undoing the
    // load has to restore keys that were made for fewer links than the rig has.
    KavMaster& rig = MakeWalkingRig(4, {.spineLinks = 2});
    EnterFigureMode(rig);
    rig.SetNumLinks(part::Spine, 4);
    ExitFigureMode(rig, true);
    ExpectStepUndoable(rig, [&] { EXPECT_TRUE(Load(rig)); });
}

// Parts that only one of them has stay still or are left out.
TEST_F(MotionFiles, MoveRigsOfOtherBuilds) {
    // Each build differs in parts from the others: the first has no arms, the second has a tail
    // and longer legs, the third has a prop.
    const RigStructure BUILDS[] = {{.arms = 0, .toes = 1, .toeLinks = 1},
                                   {.height = 200, .spineLinks = 2, .legLinks = 4, .tailLinks = 4},
                                   {.fingers = 2, .fingerLinks = 1, .toes = 3, .props = {1, 0, 0}}};
    for (const bool walks : {false, true}) {
        for (int i = 0; i < 3; ++i) {
            SCOPED_TRACE((walks ? "walking " : "in free form ") + std::to_string(i));
            KavMaster& model = walks ? MakeWalkingRig(4, BUILDS[i]) : MakeMovingRig(BUILDS[i]);
            Save(model);
            // Each motion goes to the next build, 0 to 1, 1 to 2 and 2 to 0, so every build gives
            // a motion once and takes one once in each round.
            KavMaster& rig = MakeRig(BUILDS[(i + 1) % 3]);
            const int links = GetLinkCount(*rig.records.record, part::Spine);
            ExpectStepUndoable(rig, [&] { EXPECT_TRUE(Load(rig)); });
            // The motion may not bring its own build along: the spine keeps the links that it had
            // before loading.
            EXPECT_EQ(GetLinkCount(*rig.records.record, part::Spine), links);
            EXPECT_EQ(rig.records.record->freeForm, !walks);
            if (walks) ExpectSoundGait(GetBaseLayer(*rig.records.record), LegReach::AsFarAsItGoes);
        }
    }
}

TEST_F(MotionFiles, MoveLegsWithAnotherLinkAsIfTheyWereMadeThere) {
    for (const int links : {3, 4}) {
        SCOPED_TRACE(links);
        // 7 - links turns 3 into 4 and 4 into 3, so the motion goes from the longer leg to the
        // shorter one and the other way round.
        Save(MakeWalkingRig(4, {.legLinks = 7 - links}));
        KavMaster& rig = MakeRig({.legLinks = links});
        ASSERT_TRUE(Load(rig));
        ExpectScaled(SeenMotion(rig), SeenMotion(MakeWalkingRig(4, {.legLinks = links})), 1, 2.5f);
    }
}

TEST_F(MotionFiles, KeepKeysOfSingleLinksOnLegsWithAnotherLink) {
    for (auto [links, toesSeparate] : {std::pair(3, false), {4, false}, {3, true}, {4, true}}) {
        SCOPED_TRACE(links);
        KavMaster& model = MakeMovingRig({.legLinks = 7 - links});
        // The leg's links need tracks of their own, or deleting the foot's keys below would take
        // those of the thigh and calf too.
        model.SetSeparateTracks(part::LeftLeg, 1);
        model.SetSeparateTracks(part::LeftToes, toesSeparate);
        // The foot is the last link of the model's leg, which has 7 - links of them: for links 3
        // that is index 3 of four. In the loaded rig the foot is at links - 1, here 2.
        GetTrackControl(model, part::LeftLeg, 6 - links)->DeleteKeys(KEYS_ALL);
        Save(model);
        KavMaster& rig = MakeRig({.legLinks = links});
        ASSERT_TRUE(Load(rig));
        EXPECT_EQ(GetTrackControl(rig, part::LeftLeg, links - 1)->NumKeys(), 0) << "the foot";
        for (auto [part, link] : {std::pair(part::LeftLeg, 0), {part::LeftLeg, 1}, {part::LeftToes, 0}})
            EXPECT_EQ(GetTrackControl(rig, part, link)->NumKeys(), 2);
    }
}

// Each link at times of its own.
void KeyLinks(KavMaster& rig, int part, float turn) {
    rig.SetSeparateTracks(part, 1);
    for (int link = 0; link < rig.GetNumLinks(part); ++link) {
        INode* node = rig.GetNode(part, link);
        for (int i = 0; i < 4; ++i) {
            // Links share their first and last key times and differ in between. With 4800 ticks a
            // second, link 0 has keys at 0, 2400, 4800 and 7200, and link 2 at 0, 3040, 6080 and
            // 7200.
            const int time = i * TicksPerSecond / 2 + i % 3 * link * TicksPerSecond / 15;
            // The factor runs through 1, 0.1, -0.8 and -1.7, so the link swings back beyond where
            // it began.
            const Quat by = QFromAngAxis(turn * (1 - 0.9f * float(i)), Point3(0, 1, 0));
            rig.SetKavelRotation(rig.GetKavelRotation(time, node, 0) * by, time, node, true);
        }
    }
}

// Between such keys the foot goes nearly the same way.
TEST_F(MotionFiles, MoveLegsWithAnotherLinkAlsoWhereLinksHaveTheirOwnKeys) {
    // The limits are shares of the rig's height, so a height of 180 allows 1.8 for the smaller
    // turn and 4.14 for the larger.
    for (const auto& [turn, limit] : {std::pair(0.35f, 0.01f), {0.5f, 0.023f}}) {
        KavMaster& model = MakeRig();
        KeyLinks(model, part::LeftLeg, turn);
        const auto wayOf = [](KavMaster& rig, int foot) {
            std::vector<Point3> places;
            // A place every tenth of a second for two seconds gives 21 of them, and many lie
            // between keys.
            for (int time = 0; time <= 2 * TicksPerSecond; time += TicksPerSecond / 10)
                places.push_back(rig.GetNode(part::LeftLeg, foot)->WorldMatrix(time).Translation());
            return places;
        };
        // The way and the file must both be taken before the model itself gets a fourth leg link
        // below.
        const std::vector<Point3> wanted = wayOf(model, 2);
        Save(model);
        KavMaster& rig = MakeRig({.legLinks = 4});
        ASSERT_TRUE(Load(rig));
        EnterFigureMode(model);
        model.SetNumLinks(part::LeftLeg, 4);
        ExitFigureMode(model, false);
        // Loading onto four links and adding a link to the keyed rig are held to the same limit.
        // The foot is link 3 in both by now, instead of 2.
        for (KavMaster* changed : {&rig, &model}) {
            const std::vector<Point3> found = wayOf(*changed, 3);
            for (size_t i = 0; i < wanted.size(); ++i)
                EXPECT_LT(Length(found[i] - wanted[i]), limit * rig.GetHeight()) << turn << ", " << i;
        }
    }
}

}  // namespace
