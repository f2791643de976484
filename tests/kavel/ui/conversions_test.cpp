// A walk stays the same walk, whether footsteps or keys make it.
#include <algorithm>
#include <set>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/ui/motion_conversions.h"
#include "kavel/ui/resources.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/panel_test.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace {

using namespace kavel;

// Converts motions between footsteps and free keys and checks that the figure goes on moving as
// before. Most tests build a motion, record it as places, heights or a SeenMotion, convert it and
// compare. The static helpers copy what they find, so the copies outlive a conversion that empties
// the footprint track. Changes made to the record directly bypass the rig, and some tests have to
// clear evalValid after them. The free function ConvertToFootSteps obeys modeSwitches, which is
// global and is set back after use.
class Conversions : public RigTest {
  protected:
    static constexpr int PARTS[] = {part::Horizontal, part::Pelvis,   part::Spine,   part::Head,
                                    part::LeftArm,    part::RightArm, part::LeftLeg, part::RightLeg};

    // A set, because several parts often have a key at the same time, and each time needs to be
    // looked at once.
    static std::set<int> KeyTimes(const SkeletonRecord& record) {
        std::set<int> times;
        for (int part : PARTS)
            for (const Key& key : GetPartKeyTrack(record, part)->keys) times.insert(key.time);
        return times;
    }
    // The places are ordered by time, part and link. Two lists can only be compared by index if
    // they are made with the same times and the same number of links.
    static std::vector<Point3> Places(KavMaster& rig, const std::set<int>& times) {
        std::vector<Point3> places;
        for (int time : times)
            for (int part : PARTS)
                for (int link = 0; link < GetLinkCount(*rig.records.record, part); ++link)
                    places.push_back(rig.GetNode(part, link)->WorldMatrix(time).Translation());
        return places;
    }
    struct Footstep {
        // Both feet may come down together, as in a jump. The side then decides, so that the order
        // doesn't depend on how the track numbers its footsteps.
        bool operator<(const Footstep& other) const {
            return start != other.start ? start < other.start : side < other.side;
        }
        int start, end, side;
        Point position;
    };
    static std::vector<Footstep> Footsteps(const FootprintTrack& track) {
        std::vector<Footstep> steps;
        for (int i = 0; i < track.count; ++i)
            steps.push_back(
                {track.EntryOf(i).start, track.EntryOf(i).End(), track.sides[i], track.positions[i]});
        std::sort(steps.begin(), steps.end());
        return steps;
    }
    // Times and sides must agree exactly, positions within 0.01 on each axis. A wrong count ends
    // this helper before the loop reads beyond the shorter list.
    static void ExpectSameFootsteps(const FootprintTrack& track, const std::vector<Footstep>& expected) {
        const std::vector<Footstep> found = Footsteps(track);
        ASSERT_EQ(found.size(), expected.size());
        for (size_t i = 0; i < found.size(); ++i) {
            EXPECT_EQ(found[i].side, expected[i].side) << i;
            EXPECT_EQ(found[i].start, expected[i].start) << i;
            EXPECT_EQ(found[i].end, expected[i].end) << i;
            for (int axis = 0; axis < 3; ++axis)
                EXPECT_NEAR(found[i].position[axis], expected[i].position[axis], 0.01f);
        }
    }
};

// Feet that were held by hand have their toes on the ground, wherever their footsteps turn them.
TEST_F(Conversions, LeaveToesToTheirFeet) {
    KavMaster& rig = MakeMovingRig({.toes = 1});
    for (int leg : {part::LeftLeg, part::RightLeg})
        for (int time : {0, TicksPerSecond}) rig.SetSlidingKey(time, rig.GetNode(leg, 2));
    rig.ConvertToFootSteps(false, true);
    FootprintTrack& steps = rig.records.record->footsteps;
    ASSERT_EQ(steps.count, 2);
    // Bending changes selected footsteps, so both are selected first.
    for (int i = 0; i < steps.count; ++i) steps.Select(i, true);
    // The toes are measured relative to the foot, half a second in, so a foot that turns as a
    // whole makes no difference.
    const auto toe = [&rig] {
        const Matrix3 foot = rig.GetNode(part::LeftLeg, 2)->WorldMatrix(TicksPerSecond / 2);
        return rig.GetNode(part::LeftToes, 0)->WorldMatrix(TicksPerSecond / 2) * Inverse(foot);
    };
    const Matrix3 before = toe();
    rig.BendFootprints(0.5f);
    // The footstep must really have turned, or toes that stay as they were would tell nothing.
    EXPECT_GT(std::abs(steps.headings[1]), 0.3f);
    EXPECT_NEAR(Length(toe().Row(0) - before.Row(0)), 0, 0.01f);
}

TEST_F(Conversions, KeepTheWalk) {
    KavMaster& rig = MakeWalkingRig();
    // A reference, so the checks below always read the record as the last conversion has left it.
    const SkeletonRecord& record = *rig.records.record;
    // The times are taken once, from the walk as it was made. Later conversions may add or drop
    // keys, but the comparison stays at these moments.
    const std::set<int> times = KeyTimes(record);
    const std::vector<Point3> before = Places(rig, times);
    const std::vector<Footstep> footsteps = Footsteps(record.footsteps);
    const auto expectSame = [&](const char* what, float tolerance = 0.02f) {
        const std::vector<Point3> now = Places(rig, times);
        for (size_t i = 0; i < now.size(); ++i)
            EXPECT_LT(Length(now[i] - before[i]), tolerance) << what << " " << i;
    };
    rig.ConvertToFreeForm(false);
    EXPECT_TRUE(record.freeForm);
    EXPECT_EQ(record.footsteps.count, 0);
    expectSame("free form");

    // Once it stands on footsteps again, there is nothing left to convert.
    for (int result : {1, 0}) {
        // The result tells whether anything was converted: 1 in the first round, 0 in the second,
        // which must leave the walk alone.
        EXPECT_EQ(ConvertToFootSteps(rig), result);
        EXPECT_FALSE(record.freeForm);
        expectSame("footsteps");
        ExpectSameFootsteps(record.footsteps, footsteps);
    }

    rig.ConvertToFreeForm(false);
    // The switch is set after the way to free form, so only the way back writes a key in each
    // frame.
    modeSwitches.keyPerFrame = 1;
    EXPECT_EQ(ConvertToFootSteps(rig), 1);
    modeSwitches.keyPerFrame = 0;
    expectSame("footsteps with keys at every frame");
    ExpectSameFootsteps(record.footsteps, footsteps);
    // An ordinary walk needs far fewer keys in the spine, so this tells that the switch had an
    // effect.
    EXPECT_GT(record.spine.keys.track->GetNumKeys(), 50);

    // With a key in each frame nothing holds the feet any more, but they stand.
    rig.ConvertToFreeForm(true);
    EXPECT_EQ(ConvertToFootSteps(rig), 1);
    modeSwitches.keyPerFrame = 0;
    expectSame("footsteps found between keys");
    ExpectSameFootsteps(record.footsteps, footsteps);

    // Keys between two motions don't know what the feet stand on.
    rig.ConvertToFreeForm(true);
    // The pivots of all leg keys are overwritten with the same digit and link, so they no longer
    // say where each foot really rests. The footsteps have to be found from the motion.
    for (LimbRecord& leg : rig.records.record->legs)
        for (LimbKeyRecord& key : leg.keys.records.EditAll()) {
            key.digitPivot = 1;
            key.pivotDigit = 0;
            key.pivotLink = leg.hand.digits[0].linkCount;
        }
    EXPECT_EQ(ConvertToFootSteps(rig), 1);
    modeSwitches.keyPerFrame = 0;
    // The places may differ by 0.5 here instead of 0.02, but the footsteps must be the same ones.
    expectSame("footsteps of a blended motion", 0.5f);
    ExpectSameFootsteps(record.footsteps, footsteps);

    // Nor do the keys lie in every frame once the scene has other ones.
    for (int framesPerSecond : {24, 60}) {
        // The keys are written at 30 frames per second before the rate changes. A frame of 160
        // ticks then becomes one of 200 at 24, which misses most keys, or one of 80 at 60, where
        // every second frame has none. Only the number of footsteps is compared.
        SetFrameRate(30);
        rig.ConvertToFreeForm(true);
        modeSwitches.keyPerFrame = 0;
        SetFrameRate(framesPerSecond);
        EXPECT_EQ(ConvertToFootSteps(rig), 1);
        EXPECT_EQ(record.footsteps.count, int(footsteps.size())) << framesPerSecond;
    }
}

// Its keys lie between the frames then.
TEST_F(Conversions, KeepARunThatWasMadeAtAnotherFrameRate) {
    KavMaster& rig = MakeRig();
    SkeletonRecord& record = *rig.records.record;
    SetFootsteps(record, Running, 8);
    GenerateFootstepAnimation(record);
    // The rate changes after the keys are made, which puts them between frames. The motion is
    // recorded after that, so both recordings look at the same times.
    SetFrameRate(24);
    const std::vector<Footstep> footsteps = Footsteps(record.footsteps);
    const SeenMotion before(rig);
    rig.ConvertToFreeForm(false);
    // The last number is the difference allowed.
    ExpectScaled(SeenMotion(rig), before, 1, 3);
    ConvertToFootSteps(rig);
    ExpectScaled(SeenMotion(rig), before, 1, 3);
    ExpectSameFootsteps(record.footsteps, footsteps);
}

// A foot swings for two frames then, with a key in each.
TEST_F(Conversions, KeepARunThatIsAnimatedOnTwos) {
    SetFrameRate(12);
    KavMaster& rig = MakeRig();
    // The rate is set first, so the timings are reset for frames of this length.
    ResetFootstepTimings();
    MultFprintParams& row = *GetMultFprintParams(Running);
    row.numFootsteps = 6;
    row.paramStrideLength1 = row.paramStrideLength2 = 1;
    rig.AddMultipleFootprints(row);
    rig.NewFootprintKeys();
    const std::vector<Footstep> footsteps = Footsteps(rig.records.record->footsteps);
    rig.ConvertToFreeForm(false);
    ConvertToFootSteps(rig);
    ExpectSameFootsteps(rig.records.record->footsteps, footsteps);
}

TEST_F(Conversions, SwingLegsWithAnglesAsBefore) {
    KavMaster& rig = MakeRig();
    // The legs turn by angles before the walk exists, so its keys are made for that kind of
    // rotation.
    for (const int leg : {part::LeftLeg, part::RightLeg}) rig.SetEulerActive(leg, 1);
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    rig.NewFootprintKeys();
    const SeenMotion before(rig);
    rig.ConvertToFreeForm(false);
    ExpectScaled(SeenMotion(rig), before, 1, 0.1f);
}

TEST_F(Conversions, LeaveFeetFlatOnASlope) {
    for (const Gait gait : {Walking, Running}) {
        SCOPED_TRACE(int(gait));
        KavMaster& rig = MakeRig();
        SkeletonRecord& record = *rig.records.record;
        SetFootsteps(record, gait, 6);
        FootprintTrack& track = record.footsteps;
        for (Matrix3& footstep : track.matrices) {
            // The place is read first, because the next line replaces the whole matrix. The
            // footstep is then tilted by 0.2 and lowered to match: one at x 50 lies at -10, so all
            // of them are on one slope.
            const Point3 place = footstep.Translation();
            footstep = RotateYMatrix(0.2f);
            footstep.SetTranslation({place.x, place.y, -0.2f * place.x});
        }
        // Headings are stored apart from the matrices and have to follow them before the animation
        // is made.
        for (int i = 0; i < track.count; ++i) UpdateFootstepHeading(track, i);
        GenerateFootstepAnimation(record);
        // The record was filled behind the rig's back, so the rig must forget the pose it has
        // evaluated.
        rig.evaluation.evalValid = 0;
        const auto standsWell = [&record] {
            return FindGaitFaults(record, LegReach::Always, FootRest::ToTheEye).empty();
        };
        const SeenMotion before(rig);
        rig.ConvertToFreeForm(false);
        rig.ConvertToFootSteps(false, false);
        // Running has longer flights between its keys and is allowed a larger difference than
        // walking.
        ExpectScaled(SeenMotion(rig), before, 1, gait == Walking ? 0.1f : 3);
        EXPECT_TRUE(standsWell());
        rig.ConvertToFreeForm(false);
        // With true as second argument the footsteps are laid level. The slope of 0.2 would leave
        // about 0.98 in the z of the up axis, well below the limit in the loop.
        rig.ConvertToFootSteps(false, true);
        for (const Matrix3& footstep : track.matrices) EXPECT_GT(footstep.Row(2).z, 0.9999f);
        EXPECT_TRUE(standsWell());
    }
}

TEST_F(Conversions, LeaveStairsLevel) {
    // Stairs going up and down are both tried. Footsteps at different heights could be taken for a
    // slope, but each one is level in itself, and this has to be found without asking for level
    // footsteps.
    for (const Gait gait : {Walking, Running})
        for (const float rise : {12.0f, -12.0f}) {
            SCOPED_TRACE(testing::Message() << int(gait) << " " << rise);
            KavMaster& rig = MakeRig();
            SkeletonRecord& record = *rig.records.record;
            SetFootsteps(record, gait, 6);
            // The footsteps move onto the stairs before the animation is made from them.
            LayOnStairs(record, rise);
            GenerateFootstepAnimation(record);
            rig.ConvertToFreeForm(false);
            rig.ConvertToFootSteps(false, false);
            for (const Matrix3& footstep : record.footsteps.matrices) EXPECT_GT(footstep.Row(2).z, 0.9999f);
        }
}

// Its footstep is no steep slope, which would be laid flat together with the foot.
TEST_F(Conversions, LeaveAFootOnItsToes) {
    KavMaster& rig = MakeRig();
    INode *const foot = rig.GetNode(part::RightLeg, 2), *const other = rig.GetNode(part::LeftLeg, 2);
    INode* const body = rig.GetNode(part::Horizontal, 0);
    // The standing pose is read before anything is moved, since all places below are measured from
    // it.
    const Matrix3 stands = foot->WorldMatrix(0);
    const Point3 place = other->WorldMatrix(0).Translation(), centre = body->WorldMatrix(0).Translation();
    const AnimateScope animate(true);
    const Quat onToes = Quat(stands) * QFromAngAxis(-1.2f, Point3(0, 1, 0));
    for (const int time : {0, TicksPerSecond}) {
        // The body goes down by 40 so that the legs can reach, and the feet are placed after it.
        // One stays where it stood; the other is turned by 1.2, almost 70 degrees, and set back
        // and up. Both are then held.
        rig.SetKavelPosition(centre - Point3(0, 0, 40), time, body, 1);
        rig.SetKavelPosition(place, time, other, 1);
        rig.SetKavelRotation(onToes, time, foot, 1);
        rig.SetKavelPosition(stands.Translation() + Point3(-40, 0, 10), time, foot, 1);
        for (INode* held : {foot, other}) rig.SetSlidingKey(time, held);
    }
    const SeenMotion before(rig, 0, 30);
    // Level footsteps are asked for, and still the foot has to keep its tilt.
    rig.ConvertToFootSteps(false, true);
    ExpectScaled(SeenMotion(rig, 0, 30), before, 1, 3);
}

// It would slide back before it leaves the ground.
TEST_F(Conversions, LetAFootThatSlidGoOnFromWhereItIs) {
    KavMaster& rig = MakeRig();
    const AnimateScope animate(true);
    INode* const foot = rig.GetNode(part::LeftLeg, 2);
    for (int time : {0, TicksPerSecond}) {
        // The left foot is 12 further on after a second, while its keys hold it on the ground all
        // the time.
        if (time > 0) foot->Move(time, Matrix3(), {12, 0, 0});
        for (int leg : {part::LeftLeg, part::RightLeg}) rig.SetSlidingKey(time, rig.GetNode(leg, 2));
    }
    const float end = foot->WorldMatrix(TicksPerSecond).Translation().x;
    ASSERT_GT(end - foot->WorldMatrix(0).Translation().x, 5);
    rig.ConvertToFootSteps(false, true);
    const FootprintTrack& track = rig.records.record->footsteps;
    ASSERT_EQ(track.count, 2);
    // The footstep lies where the foot ends, not where it began, so the foot can leave from there.
    // The entry of the left side's list leads to the position by its step number.
    EXPECT_NEAR(track.positions[track.sideLists[1][0].step].x, end, 1);
}

// It is held up there until it leaves the ground, which stays where it came down.
TEST_F(Conversions, LeaveAFootWhereItWasLiftedFromItsFootstep) {
    KavMaster& rig = MakeWalkingRig(6);
    const FootprintTrack& steps = rig.records.record->footsteps;
    // A copy, as the conversion to free form empties the lists.
    const StepEntry step = steps.sideLists[1][1];
    const AnimateScope animate(true);
    // A third into the footstep, on a whole frame, so that the lifted foot gets its key well
    // before it would leave.
    const int time = RoundToFrame(step.start + step.duration / 3);
    INode* const foot = rig.GetNode(part::LeftLeg, 2);
    rig.SetKavelPosition(foot->WorldMatrix(time).Translation() + Point3(5, -6, 13), time, foot, 1);
    const int last = steps.GetEndTime() / GetTicksPerFrame();
    // Recorded after the foot was lifted: this is the motion that has to survive both conversions.
    const SeenMotion before(rig, 0, last);
    rig.ConvertToFreeForm(false);
    EXPECT_EQ(ConvertToFootSteps(rig), 1);
    ExpectScaled(SeenMotion(rig, 0, last), before, 1, 1);
}

// A body that goes too far pulls a foot off the ground that is still held. It touches that once more, for a
// frame.
TEST_F(Conversions, LeaveAFootWhereItStoodBefore) {
    // The body leaves by frame 60, the foot is up at 70, touches the ground at 75 and 76, and is
    // up again at 90.
    constexpr int FRAME = 160, PULLED = 60 * FRAME, UP = 70 * FRAME, TOUCH = 75 * FRAME, LAST = 90 * FRAME;
    KavMaster& rig = MakeRig();
    INode *const foot = rig.GetNode(part::LeftLeg, 2), *const body = rig.GetNode(part::Horizontal, 0);
    const Point3 ground = foot->WorldMatrix(0).Translation(), centre = body->WorldMatrix(0).Translation();
    const float leg = GetLegLength(*rig.records.record);
    for (const int time : {0, 40 * FRAME, PULLED, LAST}) {
        // From frame 60 on the body is a whole leg's length further, more than the left foot can
        // follow while it is planted. The foot gets no planted key at the end, where it is in the
        // air.
        rig.SetKavelPosition(centre + Point3(time < PULLED ? 0 : leg, 0, 0), time, body, 1);
        rig.SetPlantedKey(time, rig.GetNode(part::RightLeg, 2));
        if (time < LAST) rig.SetPlantedKey(time, foot);
    }
    for (const int time : {UP, TOUCH, TOUCH + FRAME, LAST}) {
        // Of the four times, only frames 75 and 76 count as touching; there the foot is at ground
        // height and held by a sliding key. At 70 and 90 it is 20 higher and free.
        const bool touches = time >= TOUCH && time < LAST;
        rig.SetKavelPosition(ground + Point3(leg, 0, touches ? 0 : 20), time, foot, 1);
        touches ? rig.SetSlidingKey(time, foot) : rig.SetFreeKey(time, foot);
    }
    EXPECT_EQ(ConvertToFootSteps(rig), 1);
    // At frame 20, long before the pull, the foot must still stand on its old ground.
    EXPECT_NEAR(foot->WorldMatrix(20 * FRAME).Translation().z, ground.z, 0.5f);
    EXPECT_TRUE(rig.records.record->footsteps.AreSideListsValid()) << "or they can't be edited";
}

// Also where the caller has a step open, as scripts do.
TEST_F(Conversions, LeaveNothingBehindWhereNoFootStands) {
    KavMaster& rig = MakeMovingRig();
    const RigImage before(rig);
    const unsigned steps = theHold.StepsMade();
    modeSwitches.keyPerFrame = 1;
    // The conversion finds no footing and gives up within a step opened by the caller. Nothing of
    // it may remain, so accepting leaves no step either.
    theHold.Begin();
    ConvertToFootSteps(rig);
    theHold.Accept("Several edits");
    modeSwitches.keyPerFrame = 0;
    // The motion is free already, so this must change nothing and count no step.
    rig.ConvertToFreeForm(false);
    ExpectSame(before, RigImage(rig));
    EXPECT_EQ(theHold.StepsMade(), steps);
}

TEST_F(Conversions, LetAFigureStandFromWhereFreeKeysLeaveItsFeet) {
    KavMaster& rig = MakeRig();
    for (int leg : {part::LeftLeg, part::RightLeg}) {
        // The feet don't move, but only the keys from frame 50 on hold them. The footsteps must
        // still begin at 0 and not at 50 * 160 = 8000.
        for (int frame : {0, 30}) rig.SetFreeKey(frame * 160, rig.GetNode(leg, 2));
        for (int frame : {50, 90}) rig.SetPlantedKey(frame * 160, rig.GetNode(leg, 2));
    }
    EXPECT_EQ(ConvertToFootSteps(rig), 1);
    EXPECT_EQ(rig.records.record->footsteps.GetStartTime(), 0);
}

// On its back, its feet keep their place too.
TEST_F(Conversions, FindNoFootstepsUnderAFigureThatLies) {
    KavMaster& rig = MakeRig();
    INode* const root = rig.GetNode(part::Vertical, 0);
    // A quarter turn about the y axis lays the figure down, added to the rotation the root already
    // has.
    const Quat lying = QFromAngAxis(1.5708f, {0, 1, 0}) * rig.GetKavelRotation(0, root, 0);
    const AnimateScope animate(true);
    for (int time : {0, TicksPerSecond}) {
        rig.SetKavelRotation(lying, time, root, 1);
        // Free keys after the turn keep the feet at rest as well, so resting feet alone must not
        // be taken for standing.
        for (int leg : {part::LeftLeg, part::RightLeg}) rig.SetFreeKey(time, rig.GetNode(leg, 2));
    }
    ConvertToFootSteps(rig);
    EXPECT_EQ(rig.records.record->footsteps.count, 0);
    EXPECT_TRUE(rig.records.record->freeForm);
}

TEST_F(Conversions, KeepTheHeightOfAJump) {
    constexpr int FRAME = 160, FRAMES = 60;
    for (const bool keyPerFrame : {false, true}) {
        // A new rig for each round, so the second doesn't start from keys that the first has left.
        KavMaster& rig = MakeRig();
        SetFootsteps(*rig.records.record, Jumping, 6);
        GenerateFootstepAnimation(*rig.records.record);
        rig.evaluation.evalValid = 0;
        // The height of the pelvis at each of the 60 frames, where a jump shows best.
        const auto heights = [&rig] {
            std::vector<float> heights;
            for (int f = 0; f < FRAMES; ++f)
                heights.push_back(rig.GetNode(part::Pelvis, 0)->WorldMatrix(f * FRAME).Translation().z);
            return heights;
        };
        const std::vector<float> before = heights();
        rig.ConvertToFreeForm(keyPerFrame);
        const std::vector<float> after = heights();
        // With a key in each frame the curve is all but exact. With fewer keys the flight is
        // interpolated between them and may differ by up to 3.
        for (int f = 0; f < FRAMES; ++f)
            EXPECT_NEAR(after[f], before[f], keyPerFrame ? 0.05f : 3)
                << "key per frame " << keyPerFrame << " " << f;
    }
}

// Nobody sees what lies behind the last footstep until the motion is free again.
TEST_F(Conversions, KeepTheHeightOfALeapBehindTheLastFootstep) {
    KavMaster& rig = MakeRig();
    SkeletonRecord& record = *rig.records.record;
    SetFootsteps(record, Jumping, 6);
    GenerateFootstepAnimation(record);
    rig.evaluation.evalValid = 0;
    // The leap peaks half a second after the motion of the footsteps has ended.
    const int end = record.motionEndFrame, up = end + TicksPerSecond / 2;
    rig.ConvertToFreeForm(false);
    INode* const root = rig.GetNode(part::Vertical, 0);
    const Point3 place = rig.GetKavelPosition(end, root);
    const AnimateScope animate(true);
    rig.SetKavelPosition(place + Point3(0, 0, 60), up, root, 1);
    for (int leg : {part::LeftLeg, part::RightLeg}) rig.SetFreeKey(up, rig.GetNode(leg, 2));
    EXPECT_EQ(ConvertToFootSteps(rig), 1);
    // While the motion stands on footsteps, the root must not rise by the 60 that were set. Back
    // in free form the height returns, so its key was only out of sight and not thrown away.
    EXPECT_LT(rig.GetKavelPosition(up, root).z, place.z + 20);
    rig.ConvertToFreeForm(false);
    EXPECT_NEAR(rig.GetKavelPosition(up, root).z, place.z + 60, 0.1f);
}

// Between a step and a kick.
TEST_F(Conversions, LeaveAFootThatOnlyTouchesTheGround) {
    KavMaster& rig = MakeWalkingRig();
    const FootprintTrack& steps = rig.records.record->footsteps;
    // Midway through the swing between the first two footsteps of the left foot. It is worked out
    // before the conversion, which empties these lists.
    const int time = RoundToFrame((steps.sideLists[1][0].End() + steps.sideLists[1][1].start) / 2);
    rig.ConvertToFreeForm(false);
    INode* const foot = rig.GetNode(part::LeftLeg, 2);
    const float ground = foot->WorldMatrix(0).Translation().z;
    const AnimateScope animate(true);
    // Move takes a distance, so the present height is subtracted. The foot ends 3 below the height
    // where it stood at the start.
    foot->Move(time, Matrix3(), {0, 0, ground - 3 - foot->WorldMatrix(time).Translation().z});
    const Point3 before = foot->WorldMatrix(time).Translation();
    EXPECT_EQ(ConvertToFootSteps(rig), 1);
    // Touching the ground for one moment makes no footstep to pull the foot away from its key.
    EXPECT_LT(Length(foot->WorldMatrix(time).Translation() - before), 0.1f);
}

// It comes down for a moment before a kick, and the figure walks on afterwards.
TEST_F(Conversions, LeaveAFootWithoutAFootstepAboveTheGround) {
    constexpr int FRAME = 160;
    KavMaster& rig = MakeWalkingRig();
    const FootprintTrack& steps = rig.records.record->footsteps;
    // The leg that kicks is the one that didn't make the last footstep. This too must be read
    // while there are footsteps.
    const bool kicksLeft = steps.sides[steps.count - 1] == 0;
    const int end = rig.records.record->motionEndFrame, down = end + 10 * FRAME, kick = end + 16 * FRAME,
              back = end + 24 * FRAME, last = end + 50 * FRAME;
    rig.ConvertToFreeForm(false);
    INode *const foot = rig.GetNode(kicksLeft ? part::LeftLeg : part::RightLeg, 2),
                 *const other = rig.GetNode(kicksLeft ? part::RightLeg : part::LeftLeg, 2);
    Point3 place = foot->WorldMatrix(end).Translation();
    // The foot may be in the air when the motion ends, so the height of the ground is taken from
    // the start.
    place.z = foot->WorldMatrix(0).Translation().z;
    // The foot is held at the same place before and after the kick. Only the key in between, 60
    // forward and 60 up, is free.
    for (const int time : {down, back}) {
        rig.SetKavelPosition(place, time, foot, 1);
        rig.SetSlidingKey(time, foot);
    }
    rig.SetKavelPosition(place + Point3(60, 0, 60), kick, foot, 1);
    rig.SetFreeKey(kick, foot);
    for (INode* standing : {foot, other}) rig.SetPlantedKey(last, standing);
    EXPECT_EQ(ConvertToFootSteps(rig), 1);
    // Walking on adds footsteps and their keys after the conversion. These must not disturb the
    // earlier moment at which the foot came down.
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    rig.NewFootprintKeys();
    EXPECT_LT(Length(foot->WorldMatrix(down).Translation() - place), 1);
}

// Between two footsteps, in a free-form period: its feet must not be lifted as those of somebody who jumps.
TEST_F(Conversions, LeaveAFallenFigureWhereItLies) {
    constexpr int FRAME = 160, LAST_RUN = 4, DOWN = 50 * FRAME;
    KavMaster& rig = MakeRig();
    SkeletonRecord& record = *rig.records.record;
    FootprintTrack& track = record.footsteps;
    SetFootsteps(record, Running, 6);
    // The last of the six footsteps comes 50 frames later, which leaves a gap after footstep 4.
    // Marking that one as free-form and storing the periods must come before the animation, which
    // is made with them.
    for (int i = LAST_RUN + 1; i < track.count; ++i) track.EntryOf(i).start += DOWN;
    track.freeFormSteps.Set(LAST_RUN);
    track.StoreFreeFormPeriods();
    GenerateFootstepAnimation(record);
    const int time = track.EntryOf(LAST_RUN).End() + DOWN / 2;
    // The pose is evaluated at the middle of the gap, the body lowered by half a leg, and only
    // then is the key set, which takes over this pose.
    EvaluatePosture(record, time);
    OffsetComPosition(record, 0, -0.5f * record.legs[0].totalLength, 0, time);
    SetPartKeyAtTime(record, part::Vertical, time, SetKeyAndUpdate, LinkTrackBit(0));
    rig.evaluation.evalValid = 0;
    const SeenMotion before(rig, 0, track.GetEndTime() / FRAME);
    rig.ConvertToFreeForm(false);
    ConvertToFootSteps(rig);
    // The period must be found again from the keys, or the gap would count as a flight.
    EXPECT_TRUE(track.IsInFreeFormPeriod(time));
    ExpectScaled(SeenMotion(rig, 0, track.GetEndTime() / FRAME), before, 1, 3);
}

using ConvertButton = PanelTest;

TEST_F(ConvertButton, TellsWhenThereAreNoFootsteps) {
    constexpr int OK = 1;
    Open(MakeMovingRig());
    // The answer to the dialog is prepared before the button is pressed, as the dialog opens
    // during the press.
    User::InDialog(to_footsteps_dialog::Dialog, [](HWND dialog) { User::Press(dialog, OK); });
    // Earlier messages are dropped, so the last entry of the log comes from this conversion.
    User::log.clear();
    ASSERT_TRUE(Press(main_page::Convert));
    ASSERT_FALSE(User::log.empty());
    EXPECT_NE(User::log.back().text.find("no footsteps"), std::string::npos) << User::log.back().text;
}

}  // namespace
