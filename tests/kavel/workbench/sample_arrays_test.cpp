/*
 * Checks arrays that hold one sample per time step, of positions or of rotations. One test fills
 * an array by hand and then shifts its ends; others let a rig's track be sampled into it, or
 * measure speeds across samples. Index and time are tied by the start and the step, so the checks
 * compare values at known times to see that nothing slipped.
 */
#include "kavel/workbench/sample_arrays.h"

#include <cmath>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

using SampleArrays = RigTest;

// Each x equals the time of its sample, so a sample that slips to another index shows as a wrong
// number. LayOut comes first, since it sizes the array.
PosTime Counting(int start, int end) {
    PosTime samples;
    samples.LayOut(Interval(start, end), 2);
    for (int i = 0; i < int(samples.samples.size()); ++i)
        samples.SetSample(i, Point3(float(samples.TimeOf(i)), 0, 0));
    return samples;
}

TEST_F(SampleArrays, KeepTheTimeOfEachSample) {
    PosTime samples = Counting(0, 4800);
    EXPECT_EQ(samples.step, 80);
    EXPECT_EQ(samples.samples.size(), 61u);
    EXPECT_EQ(PosTime().IndexAtTime(0), -1);
    EXPECT_EQ(samples.IndexAtTime(-500), 0);
    EXPECT_EQ(samples.IndexAtTime(9000), 60);

    // The ranges follow one another on the same array: it grows at the front to 71 samples, grows
    // at the end, and is then cut down to the single sample at 1600.
    for (const auto& [start, end] :
         {std::pair(-800, 4800), {-800, 8000}, {1600, 8000}, {1600, 3200}, {1600, 1600}}) {
        samples.MoveStart(start);
        samples.MoveEnd(end);
        EXPECT_EQ(int(samples.samples.size()), (end - start) / 80 + 1);
        for (int t = std::max(start, 0); t <= std::min(end, 4800); t += 80)
            EXPECT_EQ(samples.GetSampleAtTime(t).x, float(t)) << start << " to " << end;
    }
}

TEST_F(SampleArrays, CoverWhatIsAskedForAndCanBeSampled) {
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl& track = *GetTrackControl(rig, part::Spine, 0);
    QuatTime samples;
    // Two frames of margin at either end are written back into range; frames 8 to 22 make 15
    // samples.
    Interval range(10 * 160, 20 * 160);
    samples.SampleRange(track, nullptr, range, 2, 1);
    EXPECT_EQ(range, Interval(8 * 160, 22 * 160));
    EXPECT_EQ(samples.samples.size(), 15u);

    range = Interval(1600, 160);
    samples.SampleRange(track, nullptr, range, 0, 1);
    EXPECT_TRUE(samples.samples.empty()) << "a reversed range";
    range = Interval::AllTime();
    samples.SampleRange(track, nullptr, range, 0, 1);
    EXPECT_EQ(range, core->GetAnimRange()) << "which holds all keys";

    for (int frame : {5, 10, 15}) track.AddNewKey(frame * 160, 0);
    // Just the key at frame 10 is selected, so the first range runs from the key before it to the
    // key after, frames 5 to 15.
    for (int i = 0; i < track.NumKeys(); ++i) track.SelectKey(i, track.GetKeyTime(i) == 10 * 160);
    samples.SampleKeyRange(track, nullptr, true, 1, 1);
    EXPECT_EQ(Interval(samples.start, samples.end), Interval(5 * 160, 15 * 160));
    samples.SampleKeyRange(track, nullptr, false, 1, 1);
    EXPECT_EQ(Interval(samples.start, samples.end), Interval(0, 4800));
}

// The hand is tried out somewhere else, at the frame that the user looks at.
TEST_F(SampleArrays, LeaveOutAPoseThatHasNoKeys) {
    KavSlaveControl& hand = *GetTrackControl(MakeMovingRig(), part::LeftArm, 3);
    const auto sample = [&hand] {
        PosTime places;
        Interval range(0, 4800);
        places.SampleRange(hand, nullptr, range, 0, 1, true);
        return places.samples;
    };
    core->SetTime(1600);
    const std::vector<Point3> before = sample();
    const auto place = [&] { return hand.GetNode()->WorldMatrix(1600).Translation(); };
    core->Select(hand.GetNode());
    HostUser::Drag(Interface::TOOL_MOVE, {Point3(5, 10, 20)});
    const Point3 tried = place();
    // Without a real move here the comparison below would pass for nothing. The drag is about 22.9
    // units long.
    ASSERT_GT(Length(tried - before[10]), 15);
    const std::vector<Point3> after = sample();
    ASSERT_EQ(after.size(), before.size());
    for (size_t i = 0; i < after.size(); ++i) EXPECT_LT(Length(after[i] - before[i]), 0.01f) << i;
    EXPECT_LT(Length(place() - tried), 0.01f) << "it stays there";
}

TEST_F(SampleArrays, MeasureSpeed) {
    PosTime places = Counting(0, 800);
    EXPECT_NEAR(places.SpeedAt(5, 1), 80, 0.01) << "units from one sample to the next";
    EXPECT_NEAR(places.SpeedAt(0, 3), 240, 0.01) << "where there is only one side";
    QuatTime turning;
    turning.LayOut(Interval(0, 800), 2);
    for (int i = 0; i <= 10; ++i) {
        // A quaternion holds half the angle, so samples lie 0.1 radians apart and two steps make
        // about 11.46 degrees.
        const float half = 0.05f * float(i);
        turning.samples[i] = Quat(0, std::sin(half), 0, std::cos(half));
    }
    EXPECT_NEAR(turning.SpeedAt(5, 2), 2 * 0.1 * 57.29583, 0.01);
    EXPECT_EQ(turning.SpeedAt(5, 20), 0) << "wider than the samples";
}

}  // namespace
}  // namespace kavel
