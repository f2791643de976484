// Whatever a person does, and however it is recorded, the rig does.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/scene/node.h"
#include "tests/kavel/mocap/angle_recording.h"
#include "tests/kavel/mocap/marker_recording.h"
#include "tests/kavel/mocap/recording_test.h"

namespace {

using namespace kavel;

// Makes up a performance of each kind, writes it as a recording, loads it and compares the rig
// with the performer it came from. ExpectDone checks places and turning frame by frame, and
// ExpectFootsteps checks the footsteps found. The format and extras of each recording are drawn
// from a generator with a fixed seed, so every run tests the same mixtures. The last test instead
// doubles the figure after loading and checks that the motion grows with it. Import settings are
// set before the load that uses them.
constexpr double SECONDS = 2;

// In degrees, about any axis.
float TurnBetween(const Matrix3& a, const Matrix3& b) {
    // Adds up to 1 + 2 cos(angle) for two rotations. A quarter turn about z gives 0 + 0 + 1, hence
    // a cosine of 0 and 90 degrees. Normalizing the rows keeps a node's scale out of it.
    float cosines = 0;
    for (int axis = 0; axis < 3; ++axis) cosines += Dot(Normalize(a.Row(axis)), Normalize(b.Row(axis)));
    // Rounding can push the cosine of two nearly equal rotations just past 1, where acos gives
    // NaN.
    return std::acos(std::clamp((cosines - 1) / 2, -1.0f, 1.0f)) * 57.29578f;
}

class Performances : public RecordingTest {
  protected:
    // How near the rig has to be in every frame, in percent of the leg's length, and by how many degrees more
    // than the person's a limb may turn from one to the next.
    struct Closeness {
        float body, knees, turn;
    };
    void ExpectDone(KavMaster& rig, const Performer& person, const Closeness& wanted) {
        // motionEndFrame is in ticks in spite of its name.
        const int last = rig.records.record->motionEndFrame / TICKS;
        EXPECT_NEAR(last, SECONDS * RATE, 8);  // a foot may be in the air at the end
        // Makes the limits independent of the body's size: for legs of 85, a closeness of 2 allows
        // a distance of 1.7.
        const float percent = float(person.LegLength()) / 100;
        // The rig may stand at another height than the performer. The difference is taken once, at
        // the middle frame, and used for all of them, so rising or sinking along the way still
        // shows as an error. Height is z in the scene and y on the performer.
        const float floor =
            Place(rig, part::Pelvis, 0, last / 2).z - person.At(last / 2 / double(RATE)).Place(Root).y;
        Matrix3 former[JointCount], formerTrue[JointCount];
        for (int frame = 0; frame <= last; ++frame) {
            const Performer::Pose pose = person.At(frame / double(RATE));
            const auto expect = [&](int joint, int part, int link, float closeness) {
                const Matrix3 node = rig.GetNode(part, link)->WorldMatrix(frame * TICKS);
                const Point3 place = RecordedPerson::InScene(pose.Place(joint)) + Point3(0, 0, floor);
                EXPECT_LT(Length(node.Translation() - place) / percent, closeness)
                    << "part " << part << " link " << link << " frame " << frame;
                // The first frame has no former one, and the arrays are not filled until its end.
                if (frame > 0) {
                    const float turn = TurnBetween(node, former[joint]);
                    // Only what the rig turns beyond the performer counts, so quick moves pass. If
                    // the performer's arm turns 30 degrees in a frame and the rig's 50, the excess
                    // is 20.
                    EXPECT_LT(turn - TurnBetween(pose.at[joint], formerTrue[joint]), wanted.turn)
                        << "part " << part << " link " << link << " frame " << frame;
                }
                // Stored after the comparison, which needs the frame before.
                former[joint] = node;
                formerTrue[joint] = pose.at[joint];
            };
            expect(Neck, part::Neck, 0, wanted.body);
            expect(Head, part::Head, 0, wanted.body);
            for (int side = 0; side < 2; ++side) {
                const int arm = side ? part::LeftArm : part::RightArm,
                          leg = side ? part::LeftLeg : part::RightLeg;
                expect(OfSide(Shoulder, side), arm, 1, wanted.body);
                expect(OfSide(Elbow, side), arm, 2, wanted.body);
                expect(OfSide(Wrist, side), arm, 3, wanted.body);
                expect(OfSide(Knee, side), leg, 1, wanted.knees);
                expect(OfSide(Ankle, side), leg, 2, wanted.body);
            }
        }
    }

    static void ExpectFootsteps(KavMaster& rig, const Performer& person) {
        constexpr double NEAR = 4.0 / RATE;  // the heel still rests when the foot begins to roll
        const FootprintTrack& found = rig.records.record->footsteps;
        for (const Step& step : person.steps) {
            // Steps that barely reach into the recording, ending before 0.3 or starting after 1.7
            // seconds, show too little to be demanded.
            if (step.end < 0.3 || step.start > SECONDS - 0.3) continue;
            // A step that is under way at either end is expected only as far as it was recorded:
            // one from -0.2 to 0.5 has to be found from 0 to 0.5.
            const double start = std::max(step.start, 0.0), end = std::min(step.end, SECONDS);
            int count = 0;
            for (int i = 0; i < found.count; ++i) {
                const StepEntry& entry = found.EntryOf(i);
                const double ticks = TICKS * RATE;
                // Side, start and end have to fit together. Demanding exactly one match also fails
                // a step that was split in two or found twice.
                count += int(found.sides[i]) == step.side && std::abs(entry.start / ticks - start) < NEAR &&
                         std::abs(entry.End() / ticks - end) < NEAR;
            }
            EXPECT_EQ(count, 1) << "side " << step.side << " from " << start << " to " << end;
        }
    }
};

TEST_F(Performances, RecordedByAngles) {
    std::mt19937 random(1);
    // Gives 0 to count - 1. The draws depend on their order, so one more pick in the loop changes
    // every mixture after it.
    const auto pick = [&](int count) { return int(random() % unsigned(count)); };
    for (int i = 0; i < Performer::Kinds; ++i) {
        SCOPED_TRACE(i);
        const Performer person{Performer::Kind(i), unsigned(i), SECONDS};
        constexpr double RATES[] = {30, 60, 100, 120};
        AngleRecording recording;
        recording.frameTime = 1 / RATES[pick(4)];
        recording.order = pick(6);
        recording.armsAtRest = pick(4);
        recording.legsApart = pick(2) ? 0 : 0.15f;
        recording.hasToes = pick(2);
        WriteAll(file, recording.Write(person));
        // Crawling is loaded without extracting footsteps, and so none are checked for it below.
        GetMocapImport().fsExtractionMode = i != Performer::Crawl;
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(Load(rig));
        ExpectDone(rig, person, {.body = 2, .knees = 5, .turn = 25});
        if (i != Performer::Crawl) ExpectFootsteps(rig, person);
    }
}

// Markers lie on the skin, and what a few of them don't show has to be guessed.
TEST_F(Performances, RecordedByMarkers) {
    std::mt19937 random(1);
    const auto pick = [&](int count) { return int(random() % unsigned(count)); };
    MocapImport& import = GetMocapImport();
    import.scaleFactor = 2.54f;
    file = TemporaryFolder() + "/performance.qmr";
    for (int i = 0; i < Performer::Kinds; ++i) {
        SCOPED_TRACE(i);
        const Performer person{Performer::Kind(i), unsigned(i), SECONDS};
        MarkerRecording recording;
        recording.isTable = pick(2);
        // The file and the import setting get the same number, as the importer is told which axis
        // is up.
        recording.upAxis = import.upVector = pick(3);
        recording.hasElbows = pick(2);
        recording.hasKnees = pick(2);
        recording.hasHeels = pick(2);
        recording.hasBalls = pick(2);
        recording.hasSacrum = pick(2);
        // Level with the back waist markers or 6 above them. It matters only when the sacrum
        // marker is worn, but is drawn either way.
        recording.sacrumHeight = pick(2) ? 7 : 13;
        recording.wrists = pick(4);
        recording.noise = pick(2);
        import.fsExtractionMode = i != Performer::Crawl;
        WriteAll(file, recording.Write(person, unsigned(i + 1)));
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(Load(rig));
        // Far wider limits than for angles, since joints have to be worked out from the skin, with
        // up to 1 mm of noise.
        ExpectDone(rig, person, {.body = 17, .knees = 18, .turn = 60});
    }
}

// On footsteps that were found in them, where the air before the first is cut off, or on those of the rig.
TEST_F(Performances, GrowWithTheirFigure) {
    WriteAll(file, AngleRecording().Write({Performer::Run, 1, SECONDS}));
    for (const int footsteps : {1, 2}) {
        // A new rig each time, so the second round has its own footsteps and nothing left from the
        // first.
        KavMaster& rig = MakeWalkingRig();
        GetMocapImport().fsExtractionMode = footsteps;
        ASSERT_TRUE(Load(rig));
        const auto way = [&] {
            return Length(Place(rig, part::Pelvis, 0, 40) - Place(rig, part::Pelvis, 0, 10));
        };
        // Both are taken before the height changes, as the checks below are ratios to them.
        const float former = way(), gravity = rig.GetGravAccel();
        EnterFigureMode(rig);
        rig.SetHeight(2 * rig.GetHeight(), 1);
        ExitFigureMode(rig, false);
        EXPECT_NEAR(way() / former, 2, 0.02f) << footsteps;
        // Gravity has to grow with the lengths: the time of a fall goes with the root of height
        // over gravity, so doubling both keeps the timing of the run.
        EXPECT_NEAR(rig.GetGravAccel() / gravity, 2, 0.01f) << footsteps;
    }
}

}  // namespace
