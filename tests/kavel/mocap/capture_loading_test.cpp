// Recordings of a person become a rig that does what the person did.
#include <gtest/gtest.h>

#include <cstdio>
#include <sstream>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/rig_load.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/progress.h"
#include "platform/host/edit/hold.h"
#include "platform/host/host_user.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "platform/windows/timer.h"
#include "platform/windows/user.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/files/whole_file.h"
#include "tests/kavel/mocap/damaged_recording.h"
#include "tests/kavel/mocap/recorded_person.h"

namespace {

using namespace kavel;

constexpr int TICKS = 160, RATE = 30;

class Recordings : public RigTest {
  protected:
    Recordings() { GetMocapImport().SetDefaults(); }
    ~Recordings() override { GetMocapImport().SetDefaults(); }

    void Record(const RecordedPerson& person, int frames = 4 * 75, double frameTime = 1 / 120.0) {
        WriteAll(file, person.Bvh(frames, frameTime));
    }
    // As a script loads it.
    int Load(KavMaster& rig) { return rig.LoadMocapFile(file.c_str(), false, false, 0); }

    static Point3 Place(KavMaster& rig, int part, int link, int frame) {
        return rig.GetNode(part, link)->WorldMatrix(frame * TICKS).Translation();
    }
    static void ExpectAt(KavMaster& rig, int part, int link, int frame, const Point3& wanted,
                         float tolerance) {
        const Point3 found = Place(rig, part, link, frame), place = RecordedPerson::InScene(wanted);
        EXPECT_LT(Length(found - place), tolerance)
            << "part " << part << " link " << link << " frame " << frame << ": " << found.x << " " << found.y
            << " " << found.z << " instead of " << place.x << " " << place.y << " " << place.z;
    }

    // No link of a limb turns over from one frame to the next, and hands go on from their arms.
    static void ExpectNoTwist(KavMaster& rig, int first, int frames) {
        constexpr float TURNED = 0.5f;
        for (int part : kLimbs) {
            for (int link = 0; link < GetPartLinkCount(rig, part); ++link) {
                for (int frame = first; frame < frames; ++frame) {
                    const Matrix3 now = rig.GetNode(part, link)->WorldMatrix(frame * TICKS);
                    const Matrix3 next = rig.GetNode(part, link)->WorldMatrix((frame + 1) * TICKS);
                    for (int axis = 0; axis < 3; ++axis)
                        EXPECT_GT(Dot(Normalize(now.Row(axis)), Normalize(next.Row(axis))), TURNED)
                            << "part " << part << " link " << link << " frame " << frame << " axis " << axis;
                }
            }
        }
        for (int arm : {part::LeftArm, part::RightArm}) {
            const auto along = [&](int link) {
                return Normalize(rig.GetNode(arm, link)->WorldMatrix(0).Row(0));
            };
            EXPECT_GT(Dot(along(2), along(3)), 0.9f);
        }
    }

    std::string file = TemporaryFolder() + "/person.bvh";
};

TEST_F(Recordings, MoveARigAsThePersonMoved) {
    for (const double heading : {0.0, 2.0}) {
        SCOPED_TRACE(heading);
        RecordedPerson person;
        person.heading = heading;
        person.armsHang = heading != 0;  // skeletons begin in one pose or the other
        person.height = 30;              // the floor is taken to 0
        Record(person);
        KavMaster& rig = MakeRig({.height = 80});
        ExpectStepUndoable(rig, [&] { ASSERT_TRUE(Load(rig)); });
        EXPECT_EQ(rig.records.record->motionEndFrame, 74 * TICKS);

        ExpectNoTwist(rig, 0, 73);
        person.height = 0;
        constexpr float CLOSE = 0.1f;
        for (int frame = 0; frame < 75; frame += 6) {
            const RecordedPerson::Joints joints = person.At(frame / double(RATE));
            ExpectAt(rig, part::Spine, 1, frame, joints.chest, CLOSE);
            ExpectAt(rig, part::Neck, 0, frame, joints.neck, CLOSE);
            ExpectAt(rig, part::Head, 0, frame, joints.head, CLOSE);
            for (int side = 0; side < 2; ++side) {
                const int leg = side ? part::LeftLeg : part::RightLeg,
                          arm = side ? part::LeftArm : part::RightArm;
                ExpectAt(rig, leg, 0, frame, joints.legs[side].top, CLOSE);
                ExpectAt(rig, leg, 1, frame, joints.legs[side].middle, CLOSE);
                ExpectAt(rig, leg, 2, frame, joints.legs[side].end, CLOSE);
                ExpectAt(rig, arm, 1, frame, joints.arms[side].top, CLOSE);
                ExpectAt(rig, arm, 2, frame, joints.arms[side].middle, CLOSE);
                ExpectAt(rig, arm, 3, frame, joints.arms[side].end, CLOSE);
            }
        }
    }
}

TEST_F(Recordings, AreShownWhereThePersonWas) {
    const RecordedPerson person;
    Record(person);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    rig.SetDisplayBufferTraj(true);
    Box3 path;
    GrowBoxByCaptureTrajectory(part::Head, 0, path);
    const Point3 first = RecordedPerson::InScene(person.At(0).head);
    const Point3 last = RecordedPerson::InScene(person.At(74.0 / RATE).head);
    EXPECT_NEAR(path.Width().y, std::abs(last.y - first.y), 1);
    for (const int frame : {0, 20, 70}) {
        Box3 shown;
        GrowBoxByCaptureFigure(frame * TICKS, shown);
        const RecordedPerson::Joints joints = person.At(frame / double(RATE));
        Box3 seen;
        for (const Point3& joint :
             {joints.head, joints.legs[0].end, joints.legs[1].end, joints.arms[0].end, joints.arms[1].end})
            seen += RecordedPerson::InScene(joint);
        Box3 both = shown;
        both += seen;
        EXPECT_LT(Length(both.Width() - shown.Width()), 0.5f) << "frame " << frame;
        EXPECT_LT(shown.Width().z, 1.5f * seen.Width().z) << "frame " << frame;
    }
}

// Recorded faster or slower than the scene plays.
TEST_F(Recordings, KeepTheirSpeed) {
    const RecordedPerson person;
    for (const int rate : {24, 25, 30, 50, 60, 100, 120}) {
        SCOPED_TRACE(rate);
        Record(person, 2 * rate + 1, 1.0 / rate);
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(Load(rig));
        EXPECT_EQ(rig.records.record->motionEndFrame, 60 * TICKS);
        for (int frame : {7, 31, 59}) {
            const RecordedPerson::Joints joints = person.At(frame / double(RATE));
            ExpectAt(rig, part::RightLeg, 2, frame, joints.legs[0].end, 0.7f);
            ExpectAt(rig, part::Head, 0, frame, joints.head, 0.2f);
        }
    }
}

// The angles of a file leap where the joint goes on smoothly: here beyond a quarter turn.
TEST_F(Recordings, TurnSmoothlyWhereTheirAnglesLeap) {
    RecordedPerson person;
    person.speed = 0;
    person.spinsAt = 0.5;
    std::istringstream lines(person.Bvh(50, 1 / 25.0));
    std::string text;
    bool isMotion = false;
    for (std::string line; std::getline(lines, line); text += line + "\n") {
        const std::string channels = "Zrotation Xrotation Yrotation";
        if (line.find("CHANNELS 6") != std::string::npos)
            line.replace(line.find(channels), channels.size(), "Zrotation Yrotation Xrotation");
        float x, y, z, heading;
        int end = 0;
        if (isMotion && std::sscanf(line.c_str(), "%f %f %f %*f %*f %f%n", &x, &y, &z, &heading, &end) == 4) {
            heading = std::remainder(heading, 360.0f);
            const bool isBehind = std::abs(heading) > 90;
            const std::string side = isBehind ? " 180 " : " 0 ";
            line = std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(z) + side +
                   std::to_string(isBehind ? 180 - heading : heading) + side + line.substr(end);
        }
        isMotion = isMotion || line.starts_with("Frame Time");
    }
    WriteAll(file, text);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    for (int frame = 15; frame < 37; ++frame)
        ExpectAt(rig, part::LeftArm, 1, frame, person.At(frame / double(RATE)).arms[1].top, 2);
}

// With all keys, and with those that the motion needs.
TEST_F(Recordings, StandOnFootsteps) {
    MocapImport& import = GetMocapImport();
    for (const bool reduces : {false, true}) {
        SCOPED_TRACE(reduces ? "reduced" : "every frame");
        const float close = reduces ? 2.5f : 0.5f;
        RecordedPerson person;
        person.heading = 1;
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
        for (int frame = 0; frame < 70; frame += 7) {
            const RecordedPerson::Joints joints = person.At(frame / double(RATE));
            ExpectAt(rig, part::Head, 0, frame, joints.head, 2 * close);
            ExpectAt(rig, part::LeftArm, 3, frame, joints.arms[1].end, 2 * close);
        }
        const size_t keys = rig.records.record->arms[0].keys.records.size();
        EXPECT_TRUE(reduces ? keys < 35 : keys >= 70) << keys;
    }
}

// It begins and ends with the same pose.
TEST_F(Recordings, KeepAWholeTurnWithFewerKeys) {
    RecordedPerson person;
    person.speed = 0;
    person.spinsAt = 1.5;
    Record(person, 4 * 120);
    GetMocapImport().reduceKeys = 1;
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    for (int frame = 40; frame < 80; ++frame) {
        const Point3 shoulder = person.At(frame / double(RATE)).arms[1].top;
        ExpectAt(rig, part::LeftArm, 1, frame, shoulder, 4);
    }
}

TEST_F(Recordings, PointTheToesAsThePersonDid) {
    std::string text = RecordedPerson().Bvh(10, 1.0 / RATE);
    const std::string straight = "0.00000 -8.00000 14.00000";
    for (const char* outwards : {"-5.00000 -8.00000 12.00000", "5.00000 -8.00000 12.00000"})
        text.replace(text.find(straight), straight.size(), outwards);
    WriteAll(file, text);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    for (const bool left : {false, true}) {
        const Point3 toes = RecordedPerson::InScene(Normalize(Point3(left ? 5 : -5, 0, 12)));
        const Matrix3 foot = rig.GetNode(left ? part::LeftLeg : part::RightLeg, 2)->WorldMatrix(5 * TICKS);
        EXPECT_GT(Dot(Normalize(Point3(foot.Row(1).x, foot.Row(1).y, 0)), toes), 0.999f) << left;
    }
}

// Some systems have z upwards, and people who look along x.
TEST_F(Recordings, StandUprightWhateverTheirAxes) {
    const RecordedPerson person;
    std::istringstream lines(person.Bvh(30, 1.0 / RATE));
    std::string text;
    for (std::string line; std::getline(lines, line); text += line + "\n") {
        float x, y, z;
        if (std::sscanf(line.c_str(), " OFFSET %f %f %f", &x, &y, &z) == 3)
            line = "OFFSET " + std::to_string(z) + " " + std::to_string(x) + " " + std::to_string(y);
        if (line.find("CHANNELS") == std::string::npos) continue;
        for (char& c : line)
            if (c >= 'X' && c <= 'Z') c = c == 'Z' ? 'X' : char(c + 1);
    }
    WriteAll(file, text);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    const auto turned = [](const Point3& p) { return Point3(p.z, p.y, -p.x); };
    for (int frame = 0; frame < 30; frame += 5) {
        const RecordedPerson::Joints joints = person.At(frame / double(RATE));
        ExpectAt(rig, part::Head, 0, frame, turned(joints.head), 0.2f);
        ExpectAt(rig, part::RightLeg, 2, frame, turned(joints.legs[0].end), 0.2f);
        ExpectAt(rig, part::LeftArm, 3, frame, turned(joints.arms[1].end), 0.2f);
    }
}

TEST_F(Recordings, GoIntoTheBaseLayer) {
    const RecordedPerson person;
    Record(person);
    KavMaster& rig = MakeMovingRig();
    rig.CreateLayer(0, "details");
    ExpectStepUndoable(rig, [&] { ASSERT_TRUE(Load(rig)); });
    ExpectAt(rig, part::Head, 0, 40, person.At(40 / double(RATE)).head, 0.1f);
}

TEST_F(Recordings, GiveTheSameFigureInEveryUnit) {
    Record(RecordedPerson(), 8);
    float sizes[2][4];
    for (const bool inMetres : {false, true}) {
        GetMocapImport().scaleFactor = inMetres ? 0.01f : 1;
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(Load(rig));
        std::copy_n(rig.records.record->legs[0].hand.size, 4, sizes[inMetres]);
    }
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(100 * sizes[1][i], sizes[0][i], 0.01f);
}

// The feet stay where they were recorded: legs that became longer bend, and the person's own are straight at
// times.
TEST_F(Recordings, BendLongerLegsForward) {
    Record(RecordedPerson());
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    core->SetTime(0);
    rig.SetTalentFigMode(1);
    theHold.Begin();
    for (int leg : {part::LeftLeg, part::RightLeg}) ScaleNode(rig, {1.2f, 1, 1}, 0, rig.GetNode(leg, 0));
    theHold.Accept("scale");
    rig.SetTalentFigMode(0);
    for (int frame = 0; frame < 75; ++frame) {
        for (int leg : {part::LeftLeg, part::RightLeg}) {
            const Point3 hip = Place(rig, leg, 0, frame), knee = Place(rig, leg, 1, frame);
            const Point3 middle = (hip + Place(rig, leg, 2, frame)) / 2;
            EXPECT_LT(knee.y, middle.y - 5) << "part " << leg << " frame " << frame;
        }
    }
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
    ASSERT_TRUE(Load(walker));
    const FootprintTrack& own = walker.records.record->footsteps;
    ASSERT_GE(own.count, 3);
    for (int step = 0; step < own.count; ++step) {
        INode* toes = walker.GetNode(own.sides[step] ? part::LeftToes : part::RightToes, 0);
        const StepEntry& entry = own.EntryOf(step);
        const Point3 way = toes->WorldMatrix(entry.End() - TICKS).Translation() -
                           toes->WorldMatrix(entry.start).Translation();
        EXPECT_LT(std::hypot(way.x, way.y), 2) << step;
    }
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

TEST_F(Recordings, ConvertedAgainComeBackByUndo) {
    Record(RecordedPerson(), 31, 1 / 30.0);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    GetMocapImport().loop = 1;
    GetMocapImport().loopFrameCount = 2;
    ExpectUndoable(rig, [&] { EXPECT_TRUE(rig.ConvertFromBuffer()); });
}

// The user stops a conversion in its middle.
TEST_F(Recordings, LeaveNoTraceWhenTheyAreStopped) {
    Record(RecordedPerson(), 300, 1 / 30.0);
    KavMaster& rig = MakeMovingRig();
    const RigImage before(rig);
    static int seen;
    seen = 0;
    const auto stop = [](unsigned, unsigned, std::uintptr_t, std::uintptr_t, std::uintptr_t) {
        if (!CurrentProgress().shown || CurrentProgress().percent < 30) return;
        seen = CurrentProgress().percent;
        HostUser::CancelProgress();
    };
    const unsigned timer = timeSetEvent(1, 1, stop, 0, true);
    User::AnswerBox(IDOK);  // about the joint that the rig doesn't know
    User::AnswerBox(IDYES);
    EXPECT_FALSE(rig.LoadMocapFile(file.c_str(), false, true, 0));
    timeKillEvent(timer);
    EXPECT_GE(seen, 30);
    ExpectSame(before, RigImage(rig));
    EXPECT_FALSE(GetMocapImport().capture);
    EXPECT_FALSE(CurrentProgress().shown);
    ASSERT_TRUE(Load(rig)) << "the next one works";
}

// The progress display lets the user go on working, even in another scene.
TEST_F(Recordings, EndWithTheRig) {
    Record(RecordedPerson(), 300, 1 / 30.0);
    KavMaster& rig = MakeRig();
    const auto leave = [](unsigned, unsigned, std::uintptr_t, std::uintptr_t, std::uintptr_t) {
        if (CurrentProgress().shown && CurrentProgress().percent >= 60) GetCOREInterface()->ResetScene();
    };
    const unsigned timer = timeSetEvent(1, 1, leave, 0, true);
    User::AnswerBox(IDOK);  // about the joint that the rig doesn't know
    EXPECT_FALSE(rig.LoadMocapFile(file.c_str(), false, true, 0));
    timeKillEvent(timer);
    EXPECT_FALSE(CurrentProgress().shown);
    ASSERT_TRUE(Load(MakeRig())) << "the next one works";
}

// A motion file is converted like a capture.
TEST_F(Recordings, CanBeMotionFiles) {
    KavMaster& model = MakeWalkingRig(6);
    const std::string motion = TemporaryFolder() + "/walk.KAV";
    ASSERT_TRUE(model.SaveKavFile(motion.c_str(), false, false, nullptr, nullptr));
    MocapImport& import = GetMocapImport();
    for (const int footsteps : {0, 1, 2}) {
        for (const int reduces : {0, 1}) {
            SCOPED_TRACE(std::to_string(footsteps) + (reduces ? " reduced" : ""));
            import.fsExtractionMode = footsteps;
            import.reduceKeys = reduces;
            KavMaster& rig = MakeRig();
            ASSERT_TRUE(rig.LoadMocapFile(motion.c_str(), false, false, 0));
            EXPECT_EQ(rig.records.record->freeForm, footsteps == 0);
            const int count = footsteps == 0 ? 0 : model.records.record->footsteps.count;
            EXPECT_EQ(rig.records.record->footsteps.count, count);
            ExpectScaled(SeenMotion(rig), SeenMotion(model), 1, reduces ? 12 : 6);
        }
    }

    // Repeated, the motion goes on from where it ends.
    import.fsExtractionMode = import.reduceKeys = 0;
    import.loop = 1;
    import.loopFrameCount = 2;
    KavMaster& walker = MakeRig();
    ASSERT_TRUE(walker.LoadMocapFile(motion.c_str(), false, false, 0));
    import.loop = 0;
    const int frames = model.records.record->motionEndFrame / TICKS + 1;
    EXPECT_EQ(walker.records.record->motionEndFrame, (3 * frames - 1) * TICKS);
    for (int frame = 0; frame < 3 * frames - 1; ++frame)
        EXPECT_LT(Length(Place(walker, part::Head, 0, frame + 1) - Place(walker, part::Head, 0, frame)), 15)
            << frame;

    // Into the buffer only: the rig stays as it is.
    import.bufferOnly = 1;
    KavMaster& rig = MakeMovingRig({.spineLinks = 2, .toes = 3});
    const RigImage before(rig);
    {
        RigLoad load(rig, false, true, UNDO_MOCAP_RECORDS);
        EXPECT_EQ(import.LoadCaptureFile(rig, motion.c_str(), {.quiet = true, .matchStructure = true}),
                  CaptureLoad::Loaded);
        AfterLoadRefresh(rig, *rig.records.record, false);
        load.Succeed();
    }
    EXPECT_TRUE(import.hasCaptureData);
    ExpectSame(before, RigImage(rig));
}

// The user finds what is wrong by the file's name and line. Neither the rig nor the capture that was loaded
// before changes.
TEST_F(Recordings, ThatCantBeUsedAreToldAndChangeNothing) {
    const RecordedPerson person;
    Record(person, 20);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    const std::string whole = ReadAll(file);
    const auto with = [&](const std::string& from, const std::string& to) {
        std::string text = whole;
        return text.replace(text.find(from), from.size(), to);
    };
    const struct {
        std::string text;
        const char* told;
    } cases[] = {
        {whole.substr(0, whole.size() * 2 / 3), "The file ends too early."},
        {whole.substr(0, whole.find("OFFSET 3.0")), "The file ends too early."},
        {"", "The file ends too early."},
        {"A letter to a friend", "This is no recorded skeleton."},
        {with("Frames: 20", "Frames: 0"), "There are no frames."},
        {with("Frames: 20", "Frames: -3"), "There are no frames."},
        {with("Frames: 20", "Frames: 99999999999999999999"), "is no number"},
        {with("Frame Time: 0.008333", "Frame Time: 0"), "A frame can't last 0.000000 seconds."},
        {with("LeftKnee", "LeftHip"), "\"LeftHip\" is there twice."},
        {with("LeftKnee", "LeftLeg"), "These joints are missing: LeftKnee"},
        {with("Xrotation", "Wrotation"), "There is no channel \"Wrotation\"."},
        {with("CHANNELS 3", "CHANNELS 7"), "CHANNELS 7"},
        {with("\n0.00000 ", "\nnan "), "\"nan\" is no number"},
        {with("\n0.00000 ", "\n1e30 "), "\"1e30\" is no number"},
        {with("End Site", "End"), "Site is expected"},
    };
    const RigImage before(rig);
    const auto capture = GetMocapImport().capture;
    for (const auto& test : cases) {
        SCOPED_TRACE(test.told);
        WriteAll(file, test.text);
        User::Reset();
        EXPECT_FALSE(rig.LoadMocapFile(file.c_str(), false, true, 0));
        ASSERT_FALSE(User::log.empty());
        const std::string told = User::log.back().text;
        EXPECT_NE(told.find(test.told), std::string::npos) << told;
        EXPECT_EQ(told.find("person.bvh\n"), 0u) << told;
        EXPECT_TRUE(told.find("missing") != std::string::npos || told.find("\nLine ") != std::string::npos)
            << told;
        ExpectSame(before, RigImage(rig));
        EXPECT_EQ(GetMocapImport().capture, capture);
        EXPECT_TRUE(GetMocapImport().hasCaptureData);
    }
    WriteAll(file, whole);
    core->SetQuiet(true);
    WriteAll(file, with("Frames: 20", "Frames: 0"));
    core->ClearLog();
    EXPECT_FALSE(Load(rig));
    EXPECT_EQ(core->LogEntries().size(), 1u) << "scripts find it in the log";
}

TEST_F(Recordings, MayBeWrittenInOtherWays) {
    Record(RecordedPerson(), 20, 1 / 30.0);
    std::string text = ReadAll(file);
    const std::pair<std::string, std::string> ways[] = {
        {"End Site", "End site"}, {"Frames: 20", "Frames:20"}, {"Frame Time: ", "Frame Time:"}};
    for (const auto& [one, other] : ways) text.replace(text.find(one), one.size(), other);
    WriteAll(file, "\xEF\xBB\xBF" + text);
    ASSERT_TRUE(Load(MakeRig()));
    EXPECT_EQ(GetMocapImport().capture->frameCount, 20);
    EXPECT_FLOAT_EQ(GetMocapImport().frameTime, 0.033333f);
}

TEST_F(Recordings, CostNothingWhenTheyAreDamaged) {
    Record(RecordedPerson(), 40, 1 / 30.0);
    ExpectDamageCostsNothing(MakeWalkingRig(2), file, 40);
}

}  // namespace
