// Recordings on footsteps, repeated, and converted again.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/link_counts.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/drag.h"
#include "platform/host/host_user.h"
#include "platform/host/panels/command_panel.h"
#include "platform/host/scene/node.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/rig_image.h"
#include "tests/kavel/mocap/recording_test.h"

namespace {

using namespace kavel;

using Recordings = RecordingTest;

// With all keys, and with those that the motion needs.
TEST_F(Recordings, StandOnFootsteps) {
    MocapImport& import = GetMocapImport();
    for (const auto& [reduces, beginsAtRest] : {std::pair(false, false), {true, false}, {true, true}}) {
        SCOPED_TRACE(reduces ? "reduced" : "every frame");
        SCOPED_TRACE(beginsAtRest ? "from a pose apart" : "walking at once");
        const float close = reduces ? 2.5f : 0.5f;
        RecordedPerson person;
        person.heading = 1;
        person.beginsAtRest = beginsAtRest;
        Record(person);
        import.fsExtractionMode = 1;
        import.reduceKeys = reduces;
        KavMaster& rig = MakeRig({.height = 80});
        ExpectStepUndoable(rig, [&] { ASSERT_TRUE(Load(rig)); });
        const FootprintTrack& steps = rig.records.record->footsteps;
        EXPECT_FALSE(rig.records.record->freeForm);
        ASSERT_EQ(steps.count, 5);
        for (int step = 0; step < steps.count; ++step) {
            SCOPED_TRACE(step);
            const StepEntry& entry = steps.EntryOf(step);
            const int side = int(steps.sides[step]);
            const double middle = (entry.start + entry.duration / 2) / 4800.0;
            ASSERT_TRUE(person.Stands(side, middle));
            EXPECT_NEAR(entry.duration, 2400, 3 * TICKS);
            const Point3 ankle = person.At(middle).legs[side].end;
            const Point& place = steps.positions[step];
            EXPECT_LT(std::hypot(place.x - ankle.x, place.z - ankle.z), RecordedPerson::FOOT);
            EXPECT_NEAR(place.y, 0, close);
            const int leg = side ? part::LeftLeg : part::RightLeg;
            for (int frame = entry.start / TICKS + 1; frame < entry.End() / TICKS; ++frame)
                ExpectAt(rig, leg, 2, frame, ankle, close);
        }
        for (int frame = beginsAtRest ? 7 : 0; frame < 70; frame += 7) {
            const RecordedPerson::Joints joints = person.At(frame / double(RATE));
            ExpectAt(rig, part::Head, 0, frame, joints.head, 2 * close);
            ExpectAt(rig, part::LeftArm, 3, frame, joints.arms[1].end, 2 * close);
        }
        const size_t keys = rig.records.record->arms[0].keys.records.size();
        EXPECT_TRUE(reduces ? keys < 35 : keys >= 70) << keys;
    }
}

TEST_F(Recordings, KeepTheirFeetWhereTheyAreWhenTheBodyGetsAKey) {
    for (CapturePart leg : {CapturePart::LeftLeg, CapturePart::RightLeg})
        GetMocapImport().Of(leg).tolerance = 10;
    KavMaster& rig = MakeRecordedWalker(75, FewKeys);
    const auto look = [&] {
        std::vector<Point3> feet;
        for (int frame = 0; frame < 70; ++frame)
            for (int leg : {part::LeftLeg, part::RightLeg}) feet.push_back(Place(rig, leg, 2, frame));
        return feet;
    };
    const std::vector<Point3> before = look();
    rig.SetKey(10 * TICKS, rig.GetNode(part::Pelvis, 0), 0, 0, 0);
    const std::vector<Point3> after = look();
    for (std::size_t i = 0; i < before.size(); ++i)
        EXPECT_LT(Length(after[i] - before[i]), 0.02f) << "at frame " << i / 2;
}

TEST_F(Recordings, StandOnTheSameFootstepsAtEveryFrameRate) {
    KavMaster& rig = MakeRecordedWalker();
    const FootprintTrack& steps = rig.records.record->footsteps;
    const FootprintTrack usual = steps;
    for (const int rate : {24, 60, 120}) {
        SCOPED_TRACE(rate);
        SetFrameRate(rate);
        ASSERT_TRUE(Load(rig));
        ASSERT_EQ(steps.count, usual.count);
        for (int step = 0; step < steps.count; ++step) {
            EXPECT_NEAR(steps.EntryOf(step).start, usual.EntryOf(step).start, 2 * TICKS);
            EXPECT_NEAR(steps.EntryOf(step).End(), usual.EntryOf(step).End(), 2 * TICKS);
            EXPECT_NEAR(steps.positions[step].y, 0, 0.1f) << "on the floor";
        }
    }
    DeleteFootsteps(rig, AllFootsteps);
    EXPECT_EQ(steps.count, 0) << "found anew under the feet";
}

// Footsteps of the rig that are to stay, wherever the person was recorded.
TEST_F(Recordings, GoAlongKeptFootsteps) {
    Record(RecordedPerson());
    MocapImport& import = GetMocapImport();
    import.fsExtractionMode = 1;
    KavMaster& rig = MakeRig({.height = 80});
    ASSERT_TRUE(Load(rig));
    FootprintTrack& steps = rig.records.record->footsteps;
    for (Point& place : steps.positions) place = {place.x + 100, place.y, place.z - 50, 1};
    RebuildFootstepMatrices(steps);
    const std::vector<Point> places = steps.positions;
    import.fsExtractionMode = 2;
    for (const bool reduces : {false, true}) {
        SCOPED_TRACE(reduces);
        import.reduceKeys = reduces;
        ASSERT_TRUE(Load(rig));
        ASSERT_EQ(steps.count, int(places.size()));
        for (int step = 0; step < steps.count; ++step) {
            SCOPED_TRACE(step);
            const Point& place = steps.positions[step];
            EXPECT_LT(std::hypot(place.x - places[step].x, place.z - places[step].z), 0.01f);
            const int leg = steps.sides[step] ? part::LeftLeg : part::RightLeg;
            const int middle = (steps.EntryOf(step).start + steps.EntryOf(step).End()) / 2;
            const Point3 ankle = rig.GetNode(leg, 2)->WorldMatrix(middle).Translation();
            EXPECT_LT(std::hypot(place.x - ankle.x, -place.z - ankle.y), RecordedPerson::FOOT);
        }
    }
    // Nor do feet slide on footsteps of other times than the person's.
    KavMaster& walker = MakeWalkingRig(5);
    const int stepsToKeep = walker.records.record->footsteps.count;
    ASSERT_TRUE(Load(walker));
    const FootprintTrack& own = walker.records.record->footsteps;
    ASSERT_EQ(own.count, stepsToKeep) << "also behind the end of the recording";
    for (int step = 0; step < own.count; ++step) {
        INode* toes = walker.GetNode(own.sides[step] ? part::LeftToes : part::RightToes, 0);
        const StepEntry& entry = own.EntryOf(step);
        const Point3 way = toes->WorldMatrix(entry.End() - TICKS).Translation() -
                           toes->WorldMatrix(entry.start).Translation();
        EXPECT_LT(std::hypot(way.x, way.y), 2) << step;
    }
}

// Where these last longer than the recording, the foot that has no more of them comes along. It was dragged.
TEST_F(Recordings, StandOnBothFeetAtTheEndOfKeptFootsteps) {
    constexpr float kBeside = 10;
    Record(RecordedPerson(), 4 * 91);
    KavMaster& rig = MakeRig();
    run_script(
        "com = (findNode \"Kavel01\").controller; com.footstepMode = true\n"
        "row = kavel.getMultipleFSParams #run; row.numFootsteps = 8\n"
        "kavel.addMultipleFootprints com row; kavel.newFootprintKeys com; com.footstepMode = false");
    GetMocapImport().fsExtractionMode = 2;
    ASSERT_TRUE(Load(rig));
    const int end = rig.records.record->motionEndFrame / TICKS;
    ASSERT_GT(end, 91);
    EXPECT_NEAR(Place(rig, part::LeftLeg, 2, end).x, Place(rig, part::RightLeg, 2, end).x, kBeside);
}

// A runner's feet hardly stand still. With one footstep found, the rest of the recording would be lost.
TEST_F(Recordings, StayWholeWhenTheyHaveNoTwoFootsteps) {
    constexpr int STANDS = 14, FRAMES = 60;
    std::istringstream lines(RecordedPerson().Bvh(FRAMES, 1.0 / RATE));
    std::string text;
    int frame = -1;
    for (std::string line; std::getline(lines, line); text += line + "\n") {
        if (frame >= 0 && frame++ > STANDS) line = std::to_string(30 * frame) + line.substr(line.find(' '));
        if (line.starts_with("Frame Time")) frame = 0;
    }
    WriteAll(file, text);
    GetMocapImport().fsExtractionMode = 1;
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    EXPECT_TRUE(rig.records.record->freeForm);
    EXPECT_EQ(rig.records.record->footsteps.count, 0);
    EXPECT_GE(rig.records.record->spine.keys.track->keys.back().time, (FRAMES - 2) * TICKS);
}

// Footsteps begin later than the recording: the motion then begins with them. It is the same whether it is
// converted at once, or again from what was converted before.
TEST_F(Recordings, CanBeConvertedAgain) {
    constexpr int LATE = 5, FRAMES = 60;
    const RecordedPerson person;
    std::istringstream lines(person.Bvh(FRAMES, 1.0 / RATE));
    std::string text;
    int frame = -1;
    for (std::string line; std::getline(lines, line); text += line + "\n") {
        if (frame >= 0 && frame++ < LATE)
            line = std::to_string(30 * (LATE + 1 - frame)) + line.substr(line.find(' '));
        if (line.starts_with("Frame Time")) frame = 0;
    }
    WriteAll(file, text);
    MocapImport& import = GetMocapImport();
    import.fsExtractionTol = 0.4f;  // feet that hardly move any more count as standing ones, and slide
    KavMaster& rig = MakeRig();
    const auto convert = [&](int footsteps, int reduces) {
        import.fsExtractionMode = footsteps;
        import.reduceKeys = reduces;
        import.reconvertMode = 1;
        EXPECT_TRUE(ConvertMotionCapture(import, rig, true));
        import.reconvertMode = 0;
    };
    for (const bool again : {false, true}) {
        SCOPED_TRACE(again);
        import.fsExtractionMode = !again;
        ASSERT_TRUE(Load(rig));
        if (again) convert(1, 0);
        const SkeletonRecord& record = *rig.records.record;
        ASSERT_FALSE(record.freeForm);
        EXPECT_EQ(record.motionEndFrame / TICKS + 1, import.converted->frameCount);
        const int start = FRAMES - import.converted->frameCount;
        ASSERT_GE(start, LATE);
        for (int i = 0; i < FRAMES - start; ++i) {
            const RecordedPerson::Joints joints = person.At((start + i) / double(RATE));
            for (int side = 0; side < 2; ++side)
                ExpectAt(rig, side ? part::LeftLeg : part::RightLeg, 2, i, joints.legs[side].end, 0.2f);
        }
    }
    convert(1, 1);
    convert(0, 0);
    EXPECT_TRUE(rig.records.record->freeForm);
    for (const LimbRecord& leg : rig.records.record->legs)
        for (const LimbKeyRecord& key : leg.keys.records) EXPECT_EQ(key.footstepPhase, InAir);
}

// The foot that was in the air where the recording ends goes on from there to its new footstep.
TEST_F(Recordings, GoOnWithNewFootsteps) {
    KavMaster& rig = MakeRecordedWalker(70, FewKeys);
    const int end = rig.records.record->motionEndFrame / TICKS;
    const FootprintTrack& steps = rig.records.record->footsteps;
    SetFSAddSide(int(steps.sides[steps.count - 1]));  // the new ones begin with the foot that stands
    rig.SetFSGaitMode(Jumping);
    GetFootstepCreationSettings().gait = Jumping;
    rig.AddMultipleFootprints(*GetMultFprintParams(Jumping));
    rig.NewFootprintKeys();
    ASSERT_GT(rig.records.record->motionEndFrame / TICKS, end + 10);
    for (const int leg : {part::LeftLeg, part::RightLeg})
        for (int frame = end - 5; frame < end + 10; ++frame) {
            const Point3 way = Place(rig, leg, 2, frame + 1) - Place(rig, leg, 2, frame);
            EXPECT_LT(way.y, 3) << "back: part " << leg << " at " << frame;  // the person walks towards -y
        }
}

// A knee that is nearly straight when its foot has just left the ground stays so: the foot was thrown up.
TEST_F(Recordings, SwingTheirLegsAsBeforeOnABentPath) {
    KavMaster& rig = MakeRecordedWalker();
    const auto heights = [&] {
        std::vector<float> feet;
        for (int frame = 0; frame < 70; ++frame)
            for (int leg : {part::LeftLeg, part::RightLeg}) feet.push_back(Place(rig, leg, 2, frame).z);
        return feet;
    };
    const std::vector<float> before = heights();
    rig.records.record->footsteps.startSelected.SetAll();
    rig.BendFootprints(0.3f);
    const std::vector<float> after = heights();
    for (std::size_t i = 0; i < before.size(); ++i)
        EXPECT_NEAR(after[i], before[i], 1.5f) << "at frame " << i / 2;
}

// Two footsteps, with the way and the time that they took.
void CutOutStride(const std::string& name, const std::string& first) {
    run_script(("rig = (findNode \"" + name + "\").controller; first = " + first).c_str());
    run_script("steps = (kavel.getNode rig #footprints).controller");
    for (const char* line :
         {"for i in range 1 2 { delete (kavel.getKey steps first) }",
          "for i in range first (keyCount steps) { s = kavel.getKey steps i; m = s.transform; "
          "s.transform = matrix3 m[1] m[2] m[3] [m[4][1], m[4][2] + 120, m[4][3]] }",
          "for i in range 1 (keyCount steps) { (kavel.getKey steps i).selected = i >= first }",
          "kavel.moveKeys steps (-30f) #selection"})
        run_script(line);
}

// By how much the hips, a foot or a hand changes its pace within a frame, in centimetres.
float GetHardestJolt(KavMaster& rig, int frames) {
    float hardest = 0;
    for (const auto& [part, link] :
         {std::pair(part::Pelvis, 0), std::pair(part::LeftLeg, 2), std::pair(part::RightLeg, 2),
          std::pair(part::LeftArm, 3), std::pair(part::RightArm, 3)}) {
        INode* node = rig.GetNode(part, link);
        const auto place = [&](int frame) { return node->WorldMatrix(frame * TICKS).Translation(); };
        for (int frame = 1; frame < frames; ++frame)
            hardest = std::max(hardest, Length(place(frame + 1) + place(frame - 1) - 2 * place(frame)));
    }
    return hardest;
}
constexpr float kLeaps = 10;

// A stride that somebody cuts out takes its frames along. The one that goes over the cut is new, and leads
// from what was recorded before it to what was recorded behind it.
TEST_F(Recordings, WalkOnWhereAStrideWasCutOut) {
    constexpr int kLastLanding = 45, kLast = 58;
    constexpr float kNear = 25;  // as another one's stride
    struct {
        std::string name, first;
        LoadedKeys keys;
    } const cuts[] = {{"Kavel01", "2", AllKeys},
                      {"Kavel02", "3", AllKeys},
                      {"Kavel03", "2", FewKeys},
                      {"Kavel04", "3", FewKeys},
                      {"Kavel05", "4", AllKeys}};
    const RecordedPerson person;
    for (const auto& [name, first, keys] : cuts) {
        SCOPED_TRACE(name);
        KavMaster& rig = MakeRecordedWalker(91, keys);
        CutOutStride(name, first);
        ASSERT_EQ(rig.records.record->footsteps.count, 4);
        EXPECT_LT(GetHardestJolt(rig, kLast), kLeaps);
        for (int frame = 0; frame < kLast; ++frame) {
            const RecordedPerson::Joints joints = person.At(frame / double(RATE));
            ExpectAt(rig, part::Head, 0, frame, joints.head, kNear);
            for (int side = 0; side < 2; ++side)
                ExpectAt(rig, side ? part::LeftArm : part::RightArm, 3, frame, joints.arms[side].end, kNear);
            for (int side = 0; side < 2 && frame > kLastLanding; ++side)
                ExpectAt(rig, side ? part::LeftLeg : part::RightLeg, 2, frame, joints.legs[side].end, kNear);
        }
    }
}

// So does a stand between two jumps, however low somebody crouched there: he hopped once more in the moment
// that was left, and his feet leapt.
TEST_F(Recordings, JumpOnWhereAStandBetweenJumpsWasCutOut) {
    constexpr int kHop = 30, kLast = 100;
    RecordedPerson person;
    person.speed = 0;
    person.hops = true;
    person.bob = 0.3;
    for (const bool areKeysFew : {false, true}) {
        SCOPED_TRACE(areKeysFew ? "few keys" : "all keys");
        Record(person, 5 * kHop + 1, 1 / 30.0);
        GetMocapImport().fsExtractionMode = 1;
        GetMocapImport().reduceKeys = areKeysFew;
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(Load(rig));
        run_script(areKeysFew ? "com = (findNode \"Kavel02\").controller"
                              : "com = (findNode \"Kavel01\").controller");
        run_script(
            "steps = (kavel.getNode com #footprints).controller; com.footstepMode = true\n"
            "for i in range 1 2 { delete (kavel.getKey steps 4) }\n"
            "for i in range 1 (keyCount steps) { (kavel.getKey steps i).selected = i > 3 }\n"
            "kavel.moveKeys steps (-30f) #selection; com.footstepMode = false");
        EXPECT_LT(GetHardestJolt(rig, kLast), kLeaps);
    }
}

// Strides go so beside the ends, too, whether the footsteps behind the gap first come earlier or nearer.
// Where they only come nearer somebody waits for them.
TEST_F(Recordings, LeapNowhereWhereStridesBesideTheirEndsAreCutOut) {
    constexpr float kFastest = 7.5f, kFastestFoot = 35;  // centimetres in a frame; the body goes 4
    enum Edit { Earlier, Nearer };
    const std::pair<int, std::vector<Edit>> cuts[] = {
        {4, {Earlier, Nearer}}, {4, {Nearer, Earlier}}, {3, {Nearer}}};
    for (const bool areKeysFew : {false, true})
        for (const auto& [count, edits] : cuts) {
            SCOPED_TRACE(std::to_string(count) + (edits[0] == Nearer ? " nearer" : " earlier") +
                         (areKeysFew ? ", few keys" : ""));
            Record(RecordedPerson(), 4 * 91);
            GetMocapImport().fsExtractionMode = 1;
            GetMocapImport().reduceKeys = areKeysFew;
            KavMaster& rig = MakeRig();
            ASSERT_TRUE(Load(rig));
            FootprintTrack& track = rig.records.record->footsteps;
            Control* const footsteps = rig.GetNode(part::Footprints, 0)->Controller();
            const auto select = [&track](int first, int last) {
                track.ClearSelection();
                for (int i = first; i <= last; ++i) track.Select(i, true);
            };
            SetFootstepMode(rig, true);
            core->Select(rig.GetNode(part::Footprints, 0));
            HostUser::ShowTask(TASK_MOTION);
            core->SetLevel(1);
            select(1, count);
            DeleteFootsteps(rig, SelectedFootsteps);
            for (const Edit edit : edits) {
                select(1, track.count - 1);
                if (edit == Earlier) {
                    HostUser::DragKeys(footsteps, {-15 * count * TICKS});
                    continue;
                }
                ToolDrag drag(Interface::TOOL_MOVE, footsteps);
                drag.Step({0, 60.0f * count, 0});
                drag.Accept();
            }
            SetFootstepMode(rig, false);
            for (int frame = 1; frame <= rig.records.record->motionEndFrame / TICKS; ++frame) {
                const auto way = [&](int part, int link) {
                    return Length(Place(rig, part, link, frame) - Place(rig, part, link, frame - 1));
                };
                EXPECT_LT(way(part::Horizontal, 0), kFastest) << frame;
                for (const int leg : {part::LeftLeg, part::RightLeg})
                    EXPECT_LT(way(leg, 2), kFastestFoot) << frame;
            }
        }
}

TEST_F(Recordings, MoveAsTheyDidOnceFootstepsThatCameLaterHaveGoneBack) {
    constexpr int kLast = 150;
    Record(RecordedPerson(), 4 * 181);
    GetMocapImport().fsExtractionMode = 1;
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    const auto getPlaces = [&] {
        std::vector<Point3> places;
        for (int frame = 0; frame < kLast; ++frame) {
            for (const int leg : {part::LeftLeg, part::RightLeg}) places.push_back(Place(rig, leg, 2, frame));
            for (const int arm : {part::LeftArm, part::RightArm}) places.push_back(Place(rig, arm, 3, frame));
        }
        return places;
    };
    const std::vector<Point3> before = getPlaces();
    run_script("steps = (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller");
    run_script("for i in range 1 (keyCount steps) { (kavel.getKey steps i).selected = i >= 4 }");
    run_script("kavel.moveKeys steps 20f #selection");
    run_script("kavel.moveKeys steps (-20f) #selection");
    const std::vector<Point3> after = getPlaces();
    for (size_t i = 0; i < before.size(); ++i) EXPECT_LT(Length(after[i] - before[i]), 0.1f) << i / 4;
}

// All at once, bit by bit, or one after the other.
TEST_F(Recordings, GoOnEvenlyHoweverTheFootstepsBehindACutComeNearer) {
    constexpr int kLast = 90;
    const char* const ways[] = {
        "within time:0f { all (-60f); nearer 240 }",
        "within time:0f { nearer 100; all (-25f); nearer 140; all (-35f) }",
        "within time:0f { for i in range 2 (keyCount steps) { kavel.deselectKeys steps; "
        "s = kavel.getKey steps i; s.selected = true; kavel.moveKeys steps (-60f) #selection }; nearer 240 "
        "}"};
    run_script(
        "function all later { kavel.deselectKeys steps; for i in range 2 (keyCount steps) "
        "{ s = kavel.getKey steps i; s.selected = true }; kavel.moveKeys steps later #selection }");
    run_script(
        "function nearer way { for i in range 2 (keyCount steps) { s = kavel.getKey steps i; "
        "m = s.transform; s.transform = matrix3 m[1] m[2] m[3] [m[4][1], m[4][2] + way, m[4][3]] } }");
    for (int i = 0; i < 3; ++i) {
        const std::string name = "Kavel0" + std::to_string(i + 1);
        SCOPED_TRACE(ways[i]);
        KavMaster& rig = MakeRecordedWalker(181);
        run_script(("steps = (kavel.getNode (findNode \"" + name + "\").controller #footprints).controller")
                       .c_str());
        run_script("for i in range 1 4 { delete (kavel.getKey steps 2) }");
        run_script(ways[i]);
        EXPECT_LT(GetHardestJolt(rig, kLast), kLeaps);
    }
}

// What an animator posed on the footstep behind it goes along with that, to the frame or the next one.
TEST_F(Recordings, KeepPosesBesideAStrideThatIsCutOut) {
    constexpr float kRaised = 40;
    constexpr int kLanding = 60, kEarlier = 30;
    const RecordedPerson person;
    int count = 0;
    for (const LoadedKeys keys : {AllKeys, FewKeys})
        for (const int frame : {kLanding, kLanding + 1}) {
            const std::string name = "Kavel0" + std::to_string(++count);
            SCOPED_TRACE(name);
            KavMaster& rig = MakeRecordedWalker(91, keys);
            INode* hand = rig.GetNode(part::LeftArm, 3);
            const Point3 place = rig.GetKavelPosition(frame * TICKS, hand) + Point3(0, 0, kRaised);
            rig.SetKavelPosition(place, frame * TICKS, hand, true);
            const auto height = [&](int at) {
                return Place(rig, part::LeftArm, 3, at).z - Place(rig, part::Horizontal, 0, at).z;
            };
            const float raised = height(frame);
            CutOutStride(name, "3");
            EXPECT_NEAR(std::max(height(frame - kEarlier), height(frame - kEarlier + 1)), raised, 2);
        }
}

// Its strides are quicker there, also where few keys were loaded: the body leapt over the time that is gone.
TEST_F(Recordings, GoOnEvenlyWhereTimeIsCutOut) {
    constexpr float kPace = 4;  // centimetres in a frame
    KavMaster& rig = MakeRecordedWalker(91, FewKeys);
    std::vector<Control*> tracks{GetNodeControl(rig, part::Footprints, 0)};
    for (KavSlaveControl* track : CollectRigPartControllers(rig)) tracks.push_back(track);
    MouseEdit cut("Delete Time");
    cut.Start(tracks);
    cut.Step([&] {
        for (Control* track : tracks) track->DeleteTime({40 * TICKS, 52 * TICKS}, 0);
    });
    cut.Accept();
    for (int frame = 1; frame < 75; ++frame) {
        const Point3 way =
            Place(rig, part::Horizontal, 0, frame) - Place(rig, part::Horizontal, 0, frame - 1);
        EXPECT_LT(Length(way), 2.2f * kPace) << frame;
    }
}

// Somebody who walks down a slope and treads on something there, rolling over it: it is as high as his foot.
TEST_F(Recordings, StandOnWhatLiesOnASlope) {
    constexpr double kSlope = -3.5, kHigher = 4.5, kRoll = -11;  // degrees, centimetres
    constexpr int kFrames = 91, kStep = 30, kMiddle = 38;        // of the third footstep
    constexpr int kRightAnkle = 49, kLeftAnkle = 58;             // columns: forward
    std::istringstream plain(RecordedPerson().Bvh(kFrames, 1 / 30.0));
    std::string text, line;
    while (std::getline(plain, line) && line.rfind("Frame Time", 0) != 0) text += line + "\n";
    text += line + "\n";
    for (int frame = 0; std::getline(plain, line); ++frame) {
        std::istringstream row(line);
        double value = 0;
        for (int column = 0; row >> value; ++column) {
            const double beside = std::abs(frame - kMiddle) / 10.0;
            if (column == 1)
                value += std::tan(kSlope * std::acos(-1.0) / 180) * 4 * frame +
                         kHigher * std::clamp(1.6 - beside, 0.0, 1.0);
            if (column == kRightAnkle || column == kLeftAnkle) value -= kSlope;
            if (column == kRightAnkle && std::abs(frame - kMiddle) <= 11)
                value += kRoll * (frame - kMiddle) / 8.0 + 1;
            text += std::to_string(value) + " ";
        }
        text += "\n";
    }
    WriteAll(file, text);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    run_script("kavel.convertToFootSteps (findNode \"Kavel01\").controller flattenToZ:false");
    const FootprintTrack& steps = rig.records.record->footsteps;
    ASSERT_EQ(steps.count, 6);
    EXPECT_EQ(steps.EntryOf(2).start, kStep * TICKS);
    const float onSlope = (steps.positions[1].y + steps.positions[3].y) / 2;
    EXPECT_GT(steps.positions[2].y, onSlope + kHigher / 2);  // the foot rolls deeper than it stood
}

// With a key in every frame the body would have to be on its new path within one. Nor does it run ahead of
// its feet, to wait for them.
TEST_F(Recordings, GoOnEvenlyFromKeysInEveryFrame) {
    for (const int gait : {Walking, Running}) {
        SCOPED_TRACE(gait);
        KavMaster& rig = MakeRecordedWalker(91);
        const int end = rig.records.record->motionEndFrame / TICKS;
        rig.SetFSGaitMode(gait);
        GetFootstepCreationSettings().gait = gait;
        rig.AddMultipleFootprints(*GetMultFprintParams(gait));
        rig.NewFootprintKeys();
        for (int frame = end - 30; frame < end + 10; ++frame) {
            const Point3 change = Place(rig, part::Head, 0, frame + 1) +
                                  Place(rig, part::Head, 0, frame - 1) - 2 * Place(rig, part::Head, 0, frame);
            const float hardest = frame < end ? 2 : 5;  // the new steps have a pace of their own
            EXPECT_LT(Length(change), hardest) << frame;
        }
    }
}

// Where two footsteps are put in, the legs around them go on as they did: knees snapped there.
TEST_F(Recordings, GoOnAroundNewFootsteps) {
    constexpr int kLast = 118;
    constexpr float kSnaps = 12;
    for (const int first : {3, 4, 5}) {
        SCOPED_TRACE(first);
        KavMaster& rig = MakeRecordedWalker(91);
        run_script(("com = (findNode \"" + std::string(rig.GetRootName()) +
                    "\").controller; steps = (kavel.getNode com #footprints).controller; first = " +
                    std::to_string(first))
                       .c_str());
        run_script(
            "com.footstepMode = true; next = kavel.getKey steps first; time = next.time\n"
            "for i in range 1 (keyCount steps) { (kavel.getKey steps i).selected = i >= first }\n"
            "kavel.fsAddSide = if next.side == #right { 0 } else { 1 }\n"
            "kavel.moveKeys steps 30f #selection\n"
            "for i in range first (keyCount steps) { step = kavel.getKey steps i; m = step.transform; "
            "step.transform = matrix3 m[1] m[2] m[3] [m[4][1], m[4][2] - 120, m[4][3]] }\n"
            "row = kavel.getMultipleFSParams #walk; row.numFootsteps = 2; row.multiInsertInTime = true\n"
            "within time:time { kavel.addMultipleFootprints com row }\n"
            "row.multiInsertInTime = false; kavel.newFootprintKeys com; com.footstepMode = false");
        ASSERT_EQ(rig.records.record->footsteps.count, 8);
        for (const int leg : {part::LeftLeg, part::RightLeg})
            for (const int link : {1, 2})
                for (int frame = 1; frame < kLast; ++frame) {
                    const Point3 change = Place(rig, leg, link, frame + 1) +
                                          Place(rig, leg, link, frame - 1) - 2 * Place(rig, leg, link, frame);
                    EXPECT_LT(Length(change), kSnaps) << "part " << leg << ", " << link << " at " << frame;
                }
    }
}

// Wherever in a stride a recording ends. The foot in the air has time for its new footstep: the body crouched
// to reach it, or the foot was thrown.
TEST_F(Recordings, GoOnFromAnyMomentOfAStride) {
    constexpr float kSinks = 7, kRunsOff = 15;  // from lower down
    struct Case {
        int gait, frames;
        LoadedKeys keys;
    };
    std::vector<Case> cases = {{Running, 79, AllKeys}, {Running, 62, AllKeys}, {Walking, 42, FewKeys}};
    for (int frames = 53; frames < 74; frames += 3) cases.push_back({Walking, frames, AllKeys});
    for (const auto& [gait, frames, keys] : cases) {
        SCOPED_TRACE(testing::Message() << "gait " << gait << " behind frame " << frames);
        KavMaster& rig = MakeRecordedWalker(frames, keys);
        const auto getHeight = [&rig](int frame) { return Place(rig, part::Pelvis, 0, frame).z; };
        float lowest = getHeight(0);
        for (int frame = 0; frame < 30; ++frame) lowest = std::min(lowest, getHeight(frame));
        rig.SetFSGaitMode(gait);
        GetFootstepCreationSettings().gait = gait;
        rig.AddMultipleFootprints(*GetMultFprintParams(gait));
        rig.NewFootprintKeys();
        EXPECT_LT(GetHardestJolt(rig, frames + 20), gait == Walking ? kLeaps : kRunsOff);
        for (int frame = frames - 20; frame < frames + 15 && gait == Walking; ++frame)
            EXPECT_GT(getHeight(frame), lowest - kSinks) << frame;
    }
}

// With fewer keys a leg may have none at the moment of its last landing: the foot slipped there, into the
// ground.
TEST_F(Recordings, GoOnFromAFootThatStandsWhereItLanded) {
    constexpr int kLanding = 75, kStands = 10;
    constexpr float kNoticeable = 1;
    Record(RecordedPerson(), 91, 1 / 30.0);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    run_script(
        "com = (findNode \"Kavel01\").controller\n"
        "KavFilter.keyReduction #[kavel.getNode com #lleg, kavel.getNode com #rleg] 1 3 1 3 (interval 0f "
        "90f)\n"
        "kavel.convertToFootSteps com; com.footstepMode = true");
    ASSERT_FALSE(rig.records.record->legs[1].keys.track->HasKeyAtTime(kLanding * TICKS));
    rig.SetFSGaitMode(Walking);
    GetFootstepCreationSettings().gait = Walking;
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    rig.NewFootprintKeys();
    const Point3 stands = Place(rig, part::LeftToes, 0, kLanding + kStands);
    for (int frame = kLanding; frame < kLanding + kStands; ++frame) {
        const Point3 way = Place(rig, part::LeftToes, 0, frame) - stands;
        EXPECT_LT(std::hypot(way.x, way.y), kNoticeable) << frame;
        EXPECT_GT(way.z, -kNoticeable) << frame;
    }
}

// Hips that lag behind, as no gait's do, come to their new way by and by: they leapt there as the recording
// ended.
TEST_F(Recordings, GoOnFromWhereTheirHipsAre) {
    constexpr float kLeaps = 3;
    RecordedPerson person;
    person.leads = -20;
    for (const int frames : {50, 68, 74}) {
        Record(person, 4 * frames);
        GetMocapImport().fsExtractionMode = 1;
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(Load(rig));
        rig.SetFSGaitMode(Walking);
        GetFootstepCreationSettings().gait = Walking;
        rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
        rig.NewFootprintKeys();
        const auto hips = [&rig](int frame) { return Place(rig, part::Pelvis, 0, frame); };
        for (int frame = 1; frame < frames + 20; ++frame)
            EXPECT_LT(Length(hips(frame + 1) + hips(frame - 1) - 2 * hips(frame)), kLeaps)
                << frame << " of a recording of " << frames;
    }
}

// Behind strides that are put in, a recorded foot rolls off its footstep as it did. It snapped to its next
// swing.
TEST_F(Recordings, GoOnBehindNewStrides) {
    constexpr float kSnaps = 9;
    KavMaster& rig = MakeRecordedWalker(91);
    run_script(
        "com = (findNode \"Kavel01\").controller; steps = (kavel.getNode com #footprints).controller\n"
        "com.footstepMode = true\n"
        "for i in range 5 (keyCount steps) { (kavel.getKey steps i).selected = true }\n"
        "kavel.moveKeys steps 60f #selection\n"
        "for i in range 5 (keyCount steps) { step = kavel.getKey steps i; m = step.transform; "
        "step.transform = matrix3 m[1] m[2] m[3] [m[4][1], m[4][2] - 264, m[4][3]] }\n"
        "kavel.fsAddSide = 0; row = kavel.getMultipleFSParams #walk; row.numFootsteps = 4; "
        "row.multiInsertInTime = true\n"
        "within time:58f { kavel.addMultipleFootprints com row }\n"
        "kavel.newFootprintKeys com; com.footstepMode = false");
    ASSERT_EQ(rig.records.record->footsteps.count, 10);
    for (const int leg : {part::LeftLeg, part::RightLeg})
        for (int frame = 110; frame < 145; ++frame) {
            const Point3 change =
                Place(rig, leg, 1, frame + 1) + Place(rig, leg, 1, frame - 1) - 2 * Place(rig, leg, 1, frame);
            EXPECT_LT(Length(change), kSnaps) << "part " << leg << " at " << frame;
        }
}

// The foot in the air was thrown back, to swing there anew. It comes to the same footstep as before.
TEST_F(Recordings, LandBeforeACutAsTheyDid) {
    constexpr int kLanding = 15;
    constexpr float kNoticeable = 2;
    KavMaster& rig = MakeRecordedWalker(91);
    run_script(
        "steps = (kavel.getNode (findNode \"Kavel01\").controller #footprints).controller\n"
        "for i in range 1 (keyCount steps) { (kavel.getKey steps i).duration = 8f }");
    std::vector<Point3> former;
    for (int frame = 0; frame <= kLanding; ++frame) former.push_back(Place(rig, part::LeftLeg, 2, frame));
    CutOutStride("Kavel01", "3");
    for (int frame = 0; frame <= kLanding; ++frame)
        EXPECT_LT(Length(Place(rig, part::LeftLeg, 2, frame) - former[frame]), kNoticeable) << frame;
}

// Feet that have longer for their way went beyond the footstep, and the knee snapped as they came back.
TEST_F(Recordings, LandOnFootstepsThatComeLater) {
    KavMaster& rig = MakeRecordedWalker(91);
    run_script(
        "com = (findNode \"Kavel01\").controller; steps = (kavel.getNode com #footprints).controller\n"
        "com.footstepMode = true\n"
        "for i in range 3 (keyCount steps) { (kavel.getKey steps i).selected = true }\n"
        "kavel.moveKeys steps 10f #selection; com.footstepMode = false");
    const int end = rig.records.record->motionEndFrame / TICKS;
    for (const int leg : {part::LeftLeg, part::RightLeg})
        for (int frame = 0; frame < end; ++frame) {
            const Point3 way = Place(rig, leg, 2, frame + 1) - Place(rig, leg, 2, frame);
            EXPECT_LT(way.y, 3) << "back: part " << leg << " at " << frame;  // the person walks towards -y
        }
}

// Recorded hips needn't be where a gait would have them. That is no pose, which would have to come nearer to
// a foot that lands sooner: they leapt there for single frames.
TEST_F(Recordings, GoOnBehindAFootThatLandsSooner) {
    RecordedPerson person;
    person.speed = 150;
    person.leads = -28;
    Record(person, 4 * 91);
    GetMocapImport().fsExtractionMode = 1;
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    Retime(rig, 3, -3, 0);
    constexpr float kLeaps = 3.5f;  // the body goes as much faster as its keys come nearer to each other
    for (int frame = 10; frame < 70; ++frame) {
        const Point3 change = Place(rig, part::Pelvis, 0, frame + 1) +
                              Place(rig, part::Pelvis, 0, frame - 1) - 2 * Place(rig, part::Pelvis, 0, frame);
        EXPECT_LT(Length(change), kLeaps) << frame;
    }
}

// Only the body was posed: the feet still follow their footsteps.
TEST_F(Recordings, SwingEvenlyOnceALayerMovedTheBody) {
    constexpr float kRushes = 21;  // centimetres in a frame
    KavMaster& rig = MakeRecordedWalker(91);
    run_script(
        "com = (findNode \"Kavel01\").controller; kavel.createLayer com 1 \"body\"\n"
        "function move frame down { within animate:true time:frame { p = com.rootNode.position; "
        "kavel.setTransform com.rootNode #pos [p[1], p[2], p[3] - down] true } }\n"
        "move 20f 0; move 60f 0; move 40f 6\n"
        "kavel.collapseAtLayer com 0");
    Retime(rig, 2, 0, 3);
    for (const int leg : {part::LeftLeg, part::RightLeg})
        for (int frame = 0; frame < 80; ++frame)
            EXPECT_LT(Length(Place(rig, leg, 2, frame + 1) - Place(rig, leg, 2, frame)), kRushes)
                << "part " << leg << " at " << frame;
}

// A foot that stands longer on its last footstep has less time for what is left of its way: it flicked back.
TEST_F(Recordings, SwingOnBehindTheLastFootstep) {
    RecordedPerson person;
    person.leads = 12;
    Record(person, 4 * 80);
    GetMocapImport().fsExtractionMode = 1;
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    Retime(rig, 5, 0, 4);
    for (const int leg : {part::LeftLeg, part::RightLeg})
        for (int frame = 60; frame < 79; ++frame) {
            const Point3 way = Place(rig, leg, 2, frame + 1) - Place(rig, leg, 2, frame);
            EXPECT_LT(way.y, 2) << "back: part " << leg << " at " << frame;  // the person walks towards -y
        }
}

// Who hops has less time to rise where his feet leave the ground nearer to each other: he leapt up within a
// frame.
TEST_F(Recordings, RiseNoFasterWhereAFootStandsLonger) {
    RecordedPerson person;
    person.speed = 0;
    person.hops = true;
    Record(person, 121, 1 / 30.0);
    GetMocapImport().fsExtractionMode = 1;
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    const auto getFastest = [&] {
        float fastest = 0;
        for (int frame = 0; frame < rig.records.record->motionEndFrame / TICKS; ++frame)
            fastest = std::max(fastest, std::abs(Place(rig, part::Pelvis, 0, frame + 1).z -
                                                 Place(rig, part::Pelvis, 0, frame).z));
        return fastest;
    };
    const float recorded = getFastest();
    run_script(
        "com = (findNode \"Kavel01\").controller; com.footstepMode = true\n"
        "step = kavel.getKey (kavel.getNode com #footprints).controller 3\n"
        "step.duration = step.duration + 4f; com.footstepMode = false");
    EXPECT_LT(getFastest(), 1.2f * recorded);
}

TEST_F(Recordings, GoOnFromWhereTheyEnd) {
    const RecordedPerson person;
    Record(person, 31, 1 / 30.0);  // one stride
    MocapImport& import = GetMocapImport();
    import.loop = 1;
    import.loopFrameCount = 2;
    KavMaster& rig = MakeRig();
    for (int conversion = 0; conversion < 3; ++conversion) {
        SCOPED_TRACE(conversion);
        if (conversion == 2) import.endFrame = 0;                            // to the end of the file
        ASSERT_TRUE(conversion == 0 ? Load(rig) : rig.ConvertFromBuffer());  // the same range again
        EXPECT_EQ(rig.records.record->motionEndFrame, 91 * TICKS);
        EXPECT_EQ(import.endFrame, 92 * TICKS);
        for (int frame : {0, 29, 45, 75, 88}) {
            const RecordedPerson::Joints joints = person.At(frame / double(RATE));
            ExpectAt(rig, part::LeftLeg, 2, frame, joints.legs[1].end, 0.2f);
            ExpectAt(rig, part::Head, 0, frame, joints.head, 0.2f);
        }
    }
}

// A horse link keeps legs bent: the body moves lower, and equally so whether a foot is down or both are in
// the air.
TEST_F(Recordings, GoEvenlyOnLegsWithAnotherLink) {
    // The person skips from one foot to the other.
    constexpr int FRAMES = 75;
    std::istringstream lines(RecordedPerson().Bvh(FRAMES, 1.0 / RATE));
    std::string text;
    int frame = -1;
    for (std::string line; std::getline(lines, line); text += line + "\n") {
        float x, y, z;
        int end = 0;
        if (frame >= 0 && std::sscanf(line.c_str(), "%f %f %f%n", &x, &y, &z, &end) == 3) {
            const int sinceLanding = (frame + 3) % (RATE / 2);
            if (sinceLanding < 6) y += 10 * std::sin(0.52f * float(sinceLanding));
            line = std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(z) + line.substr(end);
            ++frame;
        }
        if (line.starts_with("Frame Time")) frame = 0;
    }
    WriteAll(file, text);
    GetMocapImport().fsExtractionMode = 1;
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    const int last = rig.records.record->motionEndFrame / TICKS;
    std::vector<float> lower;
    for (int i = 0; i < last; ++i) lower.push_back(Place(rig, part::Pelvis, 0, i).z);
    EnterFigureMode(rig);
    for (const int leg : {part::LeftLeg, part::RightLeg}) SetPartLinkCount(rig, leg, 4, true);
    ExitFigureMode(rig, false);
    for (int i = 0; i < last; ++i) lower[i] -= Place(rig, part::Pelvis, 0, i).z;
    const auto [least, most] = std::ranges::minmax(lower);
    EXPECT_GT(least, 2);
    EXPECT_LT(most - least, 1);
}

// The body is lower then. A foot that is yet to come to its first footstep would sink with it.
TEST_F(Recordings, BeginAboveTheGroundOnLegsWithAnotherLink) {
    KavMaster& rig = MakeRecordedWalker();
    const auto toes = [&](int frame) { return Place(rig, part::LeftToes, 0, frame).z; };
    const float former[] = {toes(0), toes(1), toes(2), toes(3)};
    EnterFigureMode(rig);
    for (const int leg : {part::LeftLeg, part::RightLeg}) SetPartLinkCount(rig, leg, 4, true);
    ExitFigureMode(rig, false);
    for (int frame = 0; frame < 4; ++frame) EXPECT_NEAR(toes(frame), former[frame], 1) << frame;
}

// The animator's own figure has other legs and another spine than the person. What is pasted is the pose of
// its motion.
TEST_F(Recordings, ArePastedOntoFiguresOfAnotherBuild) {
    constexpr int PARTS[] = {part::LeftLeg, part::RightLeg, part::Spine, part::LeftArm};
    constexpr int FRAME = 20;
    Record(RecordedPerson());
    KavMaster& rig = MakeRig({.height = 150, .spineLinks = 5, .legLinks = 4});
    const std::string figure = TemporaryFolder() + "/own.fig";
    EnterFigureMode(rig);
    ASSERT_TRUE(rig.SaveFigFile(figure.c_str()));
    ExitFigureMode(rig, false);
    ASSERT_TRUE(Load(rig));
    EnterFigureMode(rig);
    ASSERT_TRUE(rig.LoadFigFile(figure.c_str(), false, false));
    ExitFigureMode(rig, false);
    core->SetTime(FRAME * TICKS);
    core->ClearSelection();
    std::vector<std::pair<INode*, Point3>> places;
    for (const int part : PARTS) {
        for (int link = 0; link < GetLinkCount(*rig.records.record, part); ++link) {
            INode* node = rig.GetNode(part, link);
            core->Select(node, false);
            places.emplace_back(node, node->WorldMatrix(FRAME * TICKS).Translation());
        }
    }
    ASSERT_TRUE(rig.PasteFromBuffer());
    for (const auto& [node, place] : places)
        EXPECT_LT(Length(node->WorldMatrix(FRAME * TICKS).Translation() - place), 0.2f) << node->Name();
}

TEST_F(Recordings, ConvertedAgainComeBackByUndo) {
    Record(RecordedPerson(), 31, 1 / 30.0);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    GetMocapImport().loop = 1;
    GetMocapImport().loopFrameCount = 2;
    ExpectUndoable(rig, [&] { EXPECT_TRUE(rig.ConvertFromBuffer()); });
}

}  // namespace
