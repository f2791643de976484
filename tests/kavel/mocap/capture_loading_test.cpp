// Recordings of a person become a rig that does what the person did.
#include <gtest/gtest.h>

#include <cstdio>
#include <sstream>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/link_counts.h"
#include "kavel/files/rig_load.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/progress.h"
#include "platform/host/edit/hold.h"
#include "platform/host/host_user.h"
#include "platform/host/scene/node.h"
#include "platform/host/script/parser.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "platform/windows/timer.h"
#include "platform/windows/user.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/files/whole_file.h"
#include "tests/kavel/mocap/damaged_recording.h"
#include "tests/kavel/mocap/recording_test.h"

namespace {

using namespace kavel;

using Recordings = RecordingTest;

// No link of a limb turns over from one frame to the next, and hands go on from their arms.
void ExpectNoTwist(KavMaster& rig, int first, int frames) {
    // The cosine of 60 degrees: an axis may turn by less than that from one frame to the next.
    // Rows are normalized first, so a stretched link counts by its direction alone.
    constexpr float TURNED = 0.5f;
    for (int part : kLimbs) {
        for (int link = 0; link < GetPartLinkCount(rig, part); ++link) {
            // Each frame is compared with the one after it, so the last frame looked at is frames
            // itself: 0 and 73 give the pairs 0-1 to 72-73.
            for (int frame = first; frame < frames; ++frame) {
                const Matrix3 now = rig.GetNode(part, link)->WorldMatrix(frame * TICKS);
                const Matrix3 next = rig.GetNode(part, link)->WorldMatrix((frame + 1) * TICKS);
                for (int axis = 0; axis < 3; ++axis)
                    EXPECT_GT(Dot(Normalize(now.Row(axis)), Normalize(next.Row(axis))), TURNED)
                        << "part " << part << " link " << link << " frame " << frame << " axis " << axis;
            }
        }
    }
    // Row 0 of a node's matrix is the direction in which the link runs. Link 3 begins where the
    // arm ends, and 0.9 lets it bend away from link 2 by about 26 degrees.
    for (int arm : {part::LeftArm, part::RightArm}) {
        const auto along = [&](int link) { return Normalize(rig.GetNode(arm, link)->WorldMatrix(0).Row(0)); };
        EXPECT_GT(Dot(along(2), along(3)), 0.9f);
    }
}

// Checks the loaded rig joint by joint against the same person that wrote the file, so At has to
// be asked with the values that were recorded, except for the height.
TEST_F(Recordings, MoveARigAsThePersonMoved) {
    for (const double heading : {0.0, 2.0}) {
        SCOPED_TRACE(heading);
        RecordedPerson person;
        person.heading = heading;
        person.armsHang = heading != 0;  // skeletons begin in one pose or the other
        person.height = 30;              // the floor is taken to 0
        Record(person);
        KavMaster& rig = MakeRig({.height = 80});
        // The checks below need the load still in place after this. An ASSERT that fails in here
        // leaves only the lambda, not the test.
        ExpectStepUndoable(rig, [&] { ASSERT_TRUE(Load(rig)); });
        // Frames count from 0, so a motion that ends at frame 74 has 75 of them, which is where
        // the loop below stops.
        EXPECT_EQ(rig.records.record->motionEndFrame, 74 * TICKS);

        ExpectNoTwist(rig, 0, 73);
        // The rig was set down on the floor, so the places to expect are those of a person at
        // height 0. With 30 left in, each joint would be expected that much too high.
        person.height = 0;
        constexpr float CLOSE = 0.1f;
        for (int frame = 0; frame < 75; frame += 6) {
            // At takes seconds: with 30 frames in a second, frame 6 is 0.2 seconds in.
            const RecordedPerson::Joints joints = person.At(frame / double(RATE));
            ExpectAt(rig, part::Spine, 1, frame, joints.chest, CLOSE);
            ExpectAt(rig, part::Neck, 0, frame, joints.neck, CLOSE);
            ExpectAt(rig, part::Head, 0, frame, joints.head, CLOSE);
            // Side 0 is the right one and side 1 the left one in the arrays of joints. An arm has
            // a link before the shoulder, so its top is link 1, whereas a leg's top is link 0.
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

// Looks at the boxes that the display of the capture fills, not at the rig's nodes: first the
// head's path over the whole recording, then the figure in single frames.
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
    // The walk goes along y in the scene, so the depth of the path is the way from the first place
    // of the head to its last.
    EXPECT_NEAR(path.Width().y, std::abs(last.y - first.y), 1);
    for (const int frame : {0, 20, 70}) {
        Box3 shown;
        GrowBoxByCaptureFigure(frame * TICKS, shown);
        const RecordedPerson::Joints joints = person.At(frame / double(RATE));
        Box3 seen;
        for (const Point3& joint :
             {joints.head, joints.legs[0].end, joints.legs[1].end, joints.arms[0].end, joints.arms[1].end})
            seen += RecordedPerson::InScene(joint);
        // Growing the shown box by the recorded joints must hardly widen it, which means that they
        // lie inside. The second check keeps a box from passing just because it is far too tall.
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
        // Each recording lasts two seconds whatever its rate: at 24 frames a second it has 49
        // frames, the last at 48 / 24 = 2 seconds, which is frame 60 of the scene.
        Record(person, 2 * rate + 1, 1.0 / rate);
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(Load(rig));
        EXPECT_EQ(rig.records.record->motionEndFrame, 60 * TICKS);
        // These can fall between recorded frames: frame 7 is 0.233 seconds in, or 5.6 recorded
        // frames at 24 a second, so the pose has to be found between two of them. The margins are
        // wider for that.
        for (int frame : {7, 31, 59}) {
            const RecordedPerson::Joints joints = person.At(frame / double(RATE));
            ExpectAt(rig, part::RightLeg, 2, frame, joints.legs[0].end, 0.7f);
            ExpectAt(rig, part::Head, 0, frame, joints.head, 0.2f);
        }
    }
}

// The angles of a file leap where the joint goes on smoothly: here beyond a quarter turn.
TEST_F(Recordings, TurnSmoothlyWhereTheirAnglesLeap) {
    // With speed 0 the person turns on the spot, so a shoulder that leaves its circle does so
    // because of the angles alone.
    RecordedPerson person;
    person.speed = 0;
    person.spinsAt = 0.5;
    std::istringstream lines(person.Bvh(50, 1 / 25.0));
    std::string text;
    bool isMotion = false;
    for (std::string line; std::getline(lines, line); text += line + "\n") {
        // The root alone has six channels. The turn about y goes between the other two, because
        // with y in the middle the same rotation can be written in two ways.
        const std::string channels = "Zrotation Xrotation Yrotation";
        if (line.find("CHANNELS 6") != std::string::npos)
            line.replace(line.find(channels), channels.size(), "Zrotation Yrotation Xrotation");
        float x, y, z, heading;
        int end = 0;
        // Reads the place and the last angle, the turn about y, and skips the two before it.
        // Neither %*f nor %n counts in the result of sscanf, so 4 means that all was read, and end
        // tells where the rest of the line begins.
        if (isMotion && std::sscanf(line.c_str(), "%f %f %f %*f %*f %f%n", &x, &y, &z, &heading, &end) == 4) {
            // Brings the heading into -180 to 180. Beyond 90 the second way of writing is used:
            // 120 becomes 180 60 180, which is the same rotation. So the outer two angles leap
            // from 0 to 180 at the quarter turn, while the body goes on smoothly.
            heading = std::remainder(heading, 360.0f);
            const bool isBehind = std::abs(heading) > 90;
            const std::string side = isBehind ? " 180 " : " 0 ";
            line = std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(z) + side +
                   std::to_string(isBehind ? 180 - heading : heading) + side + line.substr(end);
        }
        // Set only after the line was handled, so the first line rewritten is the one after Frame
        // Time.
        isMotion = isMotion || line.starts_with("Frame Time");
    }
    WriteAll(file, text);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    // Frame 15 is half a second in, the time given as spinsAt. At 25 recorded frames a second some
    // of these frames lie between two recorded ones, where angles that leap would give a wild turn
    // if each were blended by itself.
    for (int frame = 15; frame < 37; ++frame)
        ExpectAt(rig, part::LeftArm, 1, frame, person.At(frame / double(RATE)).arms[1].top, 2);
}

// It begins and ends with the same pose.
TEST_F(Recordings, KeepAWholeTurnWithFewerKeys) {
    RecordedPerson person;
    person.speed = 0;
    person.spinsAt = 1.5;
    // At 120 frames a second these are four seconds, with the turn well inside them.
    Record(person, 4 * 120);
    GetMocapImport().reduceKeys = 1;
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    // Keys with equal poses on both sides could pass for no movement at all, so the shoulder is
    // followed through each frame around the turn. The margin of 4 leaves room for the reduction.
    for (int frame = 40; frame < 80; ++frame) {
        const Point3 shoulder = person.At(frame / double(RATE)).arms[1].top;
        ExpectAt(rig, part::LeftArm, 1, frame, shoulder, 4);
    }
}

// What leaps belongs to no frame but its own, however far apart keys are wanted.
TEST_F(Recordings, BeginWithAPoseApartInOneFrameOnly) {
    RecordedPerson person;
    person.beginsAtRest = true;
    Record(person);
    // Set before Load, which converts by these settings. With few keys, the pose in frame 0 could
    // be blended into the frames after it.
    GetMocapImport().reduceKeys = 1;
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    // Frame 0 has the pose apart and is left out. From frame 1 on, hand and foot have to be where
    // the walk has them.
    for (int frame = 1; frame < 5; ++frame) {
        const RecordedPerson::Joints joints = person.At(frame / double(RATE));
        ExpectAt(rig, part::LeftArm, 3, frame, joints.arms[1].end, 10);
        ExpectAt(rig, part::RightLeg, 2, frame, joints.legs[0].end, 10);
    }
}

TEST_F(Recordings, PointTheToesAsThePersonDid) {
    std::string text = RecordedPerson().Bvh(10, 1.0 / RATE);
    // Both feet end with this same offset. Each pass replaces the first one that is left, so the
    // foot that comes first in the file, the right one, gets -5 and the left one gets 5.
    const std::string straight = "0.00000 -8.00000 14.00000";
    for (const char* outwards : {"-5.00000 -8.00000 12.00000", "5.00000 -8.00000 12.00000"})
        text.replace(text.find(straight), straight.size(), outwards);
    WriteAll(file, text);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    for (const bool left : {false, true}) {
        // Both directions are laid flat on the ground. Feet that point straight ahead would give
        // 12 / 13 = 0.92 below and fail, as 0.999 allows less than 3 degrees.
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
        // Each offset x y z is written as z x y, so up comes third. The letters of the channels go
        // round in the same way, so the numbers of the motion can stay as they are. A change in a
        // circle doesn't mirror the axes, so the angles keep their sense.
        float x, y, z;
        if (std::sscanf(line.c_str(), " OFFSET %f %f %f", &x, &y, &z) == 3)
            line = "OFFSET " + std::to_string(z) + " " + std::to_string(x) + " " + std::to_string(y);
        // The increment of the loop adds the line to the text, so continue passes over the
        // renaming but keeps the line in the file.
        if (line.find("CHANNELS") == std::string::npos) continue;
        for (char& c : line)
            if (c >= 'X' && c <= 'Z') c = c == 'Z' ? 'X' : char(c + 1);
    }
    WriteAll(file, text);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    // What lay ahead along z now lies along x, so the person is upright but turned by a quarter: a
    // joint at (1, 2, 3) is expected at (3, 2, -1).
    const auto turned = [](const Point3& p) { return Point3(p.z, p.y, -p.x); };
    ExpectToMoveLike(rig, person, turned);
}

// As many systems write them. That joint is turned to the left here, and stands aside.
TEST_F(Recordings, MayHangFromAJointThatStandsInTheScene) {
    const RecordedPerson person;
    std::istringstream lines(person.Bvh(30, 1.0 / RATE));
    std::string text, channels = "CHANNELS 6 Xposition Yposition Zposition Zrotation Xrotation Yrotation\n";
    for (std::string line; std::getline(lines, line); text += line + "\n") {
        // Hips becomes a child of the new root. The brace that is opened here is closed just
        // before MOTION.
        if (line == "ROOT Hips") line = "ROOT Scene\n{\nOFFSET 0 0 0\n" + channels + "JOINT Hips";
        if (line == "MOTION") line = "}\nMOTION";
        // The root's six numbers go before the others. The text doesn't hold Frame Time yet while
        // that line itself is handled, so the first line changed is the one after it.
        if (text.find("Frame Time") != std::string::npos) line = "50 0 20 0 0 90 " + line;
    }
    WriteAll(file, text);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    // A quarter turn about y takes z to x and x to -z, then the root's place is added: a joint at
    // (0, 90, 10) is expected at (60, 90, 20).
    const auto placed = [](const Point3& p) { return Point3(50 + p.z, p.y, 20 - p.x); };
    ExpectToMoveLike(rig, person, placed);
}

// Some tell how the joints turn, but not where the person is.
TEST_F(Recordings, StandOnTheGroundWithoutAPlace) {
    std::istringstream lines(RecordedPerson().Bvh(30, 1.0 / RATE));
    std::string text;
    for (std::string line; std::getline(lines, line); text += line + "\n") {
        if (line.find("Xposition") != std::string::npos) line = "CHANNELS 3 Zrotation Xrotation Yrotation";
        if (text.find("Frame Time") == std::string::npos) continue;
        // Each pass skips the spaces in front and cuts off one number: 1 2 3 4 becomes 2 3 4, then
        // 3 4, then 4. The place stood first, so what is left begins with the root's angles, as
        // the shorter CHANNELS line says.
        for (int i = 0; i < 3; ++i) line.erase(0, line.find(' ', line.find_first_not_of(' ')));
    }
    WriteAll(file, text);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    // Begins higher than a foot gets here. What has to rest on the ground is the lowest place that
    // either foot reaches in the whole motion, not the foot of one certain frame.
    float lowest = 1000;
    for (int frame = 0; frame < 30; ++frame)
        for (int leg : {part::LeftLeg, part::RightLeg})
            lowest = std::min(lowest, Place(rig, leg, 2, frame).z);
    EXPECT_NEAR(lowest, RecordedPerson::SOLE, 4);
}

TEST_F(Recordings, GiveFingersAsManyLinksAsTheyHave) {
    std::string text = RecordedPerson().Bvh(8, 1.0 / RATE);
    // The finger has no channels, so the lines of motion need no further numbers.
    const std::string end = "End Site", finger = "JOINT LeftFinger0\n{\nOFFSET 8 0 0\nCHANNELS 0\n";
    const std::size_t hand = text.find(end, text.find("LeftWrist"));
    // The replacing is done before find looks for the brace, since C++17 evaluates the object of a
    // call before its arguments. The new joint has a brace of its own to close, so a second one
    // goes in beside that of End Site.
    text.replace(hand, end.size(), finger + end).insert(text.find('}', hand + finger.size()), "}\n");
    WriteAll(file, text);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    EXPECT_EQ(GetLinkCount(*rig.records.record, part::LeftFingers), 1);
}

TEST_F(Recordings, GoIntoTheBaseLayer) {
    const RecordedPerson person;
    Record(person);
    KavMaster& rig = MakeMovingRig();
    rig.CreateLayer(0, "details");
    ExpectStepUndoable(rig, [&] { ASSERT_TRUE(Load(rig)); });
    // The rig moved otherwise before, so the head is in this place only if the motion below the
    // layer was replaced.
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
    // A size that is 20 with factor 1 has to be 0.2 with factor 0.01.
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(100 * sizes[1][i], sizes[0][i], 0.01f);
}

// A recording in centimetres, for a figure in a scene in metres. The pose apart stands somewhat lower than
// the ground.
TEST_F(Recordings, StandOnTheGroundOnAFigureOfAnyUnit) {
    RecordedPerson person;
    person.beginsAtRest = true;
    Record(person);
    for (const int onFootsteps : {0, 1}) {
        GetMocapImport().fsExtractionMode = onFootsteps;
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(Load(rig));
        const float recorded = Place(rig, part::RightLeg, 2, 10).z;
        EnterFigureMode(rig);
        // The figure itself stands on the ground, however low the pose at the beginning was.
        EXPECT_NEAR(Place(rig, part::RightToes, 0, 0).z, 0, 0.01f);
        // The height becomes a hundredth, so the foot in frame 10 has to come to a hundredth of
        // the height it had before.
        rig.SetHeight(rig.GetHeight() / 100, 1);
        ExitFigureMode(rig, false);
        EXPECT_NEAR(100 * Place(rig, part::RightLeg, 2, 10).z, recorded, 1) << onFootsteps;
    }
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
    // Scales along the link's own length, so each upper leg gets a fifth longer.
    for (int leg : {part::LeftLeg, part::RightLeg}) ScaleNode(rig, {1.2f, 1, 1}, 0, rig.GetNode(leg, 0));
    theHold.Accept("scale");
    rig.SetTalentFigMode(0);
    for (int frame = 0; frame < 75; ++frame) {
        for (int leg : {part::LeftLeg, part::RightLeg}) {
            const Point3 hip = Place(rig, leg, 0, frame), knee = Place(rig, leg, 1, frame);
            // Forward is towards -y here. The knee of a straight leg would lie near this middle
            // and fail, and that of a leg bent backwards would lie behind it.
            const Point3 middle = (hip + Place(rig, leg, 2, frame)) / 2;
            EXPECT_LT(knee.y, middle.y - 5) << "part " << leg << " frame " << frame;
        }
    }
}

TEST_F(Recordings, AreCorrectedWithoutWhatExtraTracksAdd) {
    Record(RecordedPerson());
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    const std::unique_ptr<Control> turn(CreateInterpRotation()), size(CreateInterpScale());
    rig.CreateRotSubAnims(turn.get(), false);
    rig.CreateScaleSubAnims(size.get(), false);
    // The quaternion turns by about 20 degrees, as 0.985 is the cosine of half the angle.
    rig.SetRotSubAnim({0.1f, 0.1f, 0.1f, 0.985f}, 0, rig.GetNode(part::Spine, 1), false);
    rig.SetScaleSubAnim(ScaleValue(Point3(1.2f, 1, 1)), 0, rig.GetNode(part::LeftArm, 1));
    const SeenMotion before(rig);
    core->SetTime(0);
    // The pose wasn't changed, so correcting it must change nothing that is seen. If what the
    // extra tracks add were taken for a part of the pose, it would come in twice. Entering and
    // leaving the figure mode has to pass the same check.
    rig.AdjustTalentPose();
    ExpectScaled(SeenMotion(rig), before, 1, 0.1f);
    rig.SetTalentFigMode(1);
    rig.SetTalentFigMode(0);
    ExpectScaled(SeenMotion(rig), before, 1, 0.1f);
}

TEST_F(Recordings, TakeTheTalentsFigureIntoNoOtherMotion) {
    Record(RecordedPerson());
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    core->SetTime(0);
    rig.CreateLayer(1, "wave");
    const RigImage before(rig);
    rig.SetTalentFigMode(1);
    rig.SetTalentFigMode(0);
    rig.AdjustTalentPose();
    ExpectSame(before, RigImage(rig));

    const std::string motion = testing::TempDir() + "motion.kav";
    ASSERT_TRUE(rig.SaveKavFile(motion.c_str(), false, false, nullptr, nullptr));
    rig.SetCurrentLayer(0);
    rig.SetTalentFigMode(1);
    // Nothing in this test leaves the mode before the check below: the loading has to do it.
    ASSERT_TRUE(rig.LoadStpFile(motion.c_str(), true, false, false, false, false, false, false, false, false,
                                false, nullptr, nullptr));
    EXPECT_FALSE(rig.GetTalentFigMode());
}

// The user stops a conversion in its middle.
TEST_F(Recordings, LeaveNoTraceWhenTheyAreStopped) {
    Record(RecordedPerson(), 300, 1 / 30.0);
    KavMaster& rig = MakeMovingRig();
    const RigImage before(rig);
    // Static, because the callback is a plain function pointer and its lambda can't capture. The
    // value is set in a statement of its own, since a static would keep it if the test ran again.
    static int seen;
    seen = 0;
    const auto stop = [](unsigned, unsigned, std::uintptr_t, std::uintptr_t, std::uintptr_t) {
        // Waits for 30 percent, so that the work is cancelled when a part of it is done. Later,
        // seen tells that this really happened.
        if (!CurrentProgress().shown || CurrentProgress().percent < 30) return;
        seen = CurrentProgress().percent;
        HostUser::CancelProgress();
    };
    unsigned timer = timeSetEvent(1, 1, stop, 0, true);
    User::AnswerBox(IDOK);  // about the joint that the rig doesn't know
    // Answers the question that follows the cancelling. The answers are used in the order in which
    // they were given.
    User::AnswerBox(IDYES);
    EXPECT_FALSE(rig.LoadMocapFile(file.c_str(), false, true, 0));
    timeKillEvent(timer);
    EXPECT_GE(seen, 30);
    ExpectSame(before, RigImage(rig));
    // No capture was loaded before, so none may be left.
    EXPECT_FALSE(GetMocapImport().capture);
    EXPECT_FALSE(CurrentProgress().shown);
    ASSERT_TRUE(Load(rig)) << "the next one works";

    const RigImage loaded(rig);
    const auto converted = GetMocapImport().converted;
    // Both of these work on the capture that is loaded already. When they are stopped, they must
    // leave no step to undo and keep the earlier conversion.
    for (const char* again : {"kavel.convertFromBuffer (findNode \"Kavel01\").controller",
                              "kavel.adjustTalentPose (findNode \"Kavel01\").controller"}) {
        SCOPED_TRACE(again);
        // Without this the value from the round before would pass the check below.
        seen = 0;
        const unsigned steps = theHold.StepsMade();
        timer = timeSetEvent(1, 1, stop, 0, true);
        User::AnswerBox(IDYES);
        run_script(again);
        timeKillEvent(timer);
        EXPECT_GE(seen, 30);
        EXPECT_EQ(theHold.StepsMade(), steps);
        EXPECT_EQ(GetMocapImport().converted, converted);
        ExpectSame(loaded, RigImage(rig));
    }
}

// The progress display lets the user go on working, even in another scene.
TEST_F(Recordings, EndWithTheRig) {
    Record(RecordedPerson(), 300, 1 / 30.0);
    KavMaster& rig = MakeRig();
    const auto leave = [](unsigned, unsigned, std::uintptr_t, std::uintptr_t, std::uintptr_t) {
        // Resets the scene, and the rig with it, while the load is still at work. Asking for shown
        // keeps it from doing so when the load is over.
        if (CurrentProgress().shown && CurrentProgress().percent >= 60) GetCOREInterface()->ResetScene();
    };
    const unsigned timer = timeSetEvent(1, 1, leave, 0, true);
    User::AnswerBox(IDOK);  // about the joint that the rig doesn't know
    // The load has to end with false although its rig is gone. The test doesn't touch rig after
    // this call, and takes a new one to see that loading still works.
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
            // Mode 0 makes a motion without footsteps, the other two keep as many as the model
            // has.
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
    // Two repeats are added to the first run: a motion of 100 frames becomes 300 frames long and
    // ends at frame 299.
    const int frames = model.records.record->motionEndFrame / TICKS + 1;
    EXPECT_EQ(walker.records.record->motionEndFrame, (3 * frames - 1) * TICKS);
    // A repeat that began at the old place would throw the head back by all the way walked.
    for (int frame = 0; frame < 3 * frames - 1; ++frame)
        EXPECT_LT(Length(Place(walker, part::Head, 0, frame + 1) - Place(walker, part::Head, 0, frame)), 15)
            << frame;

    // Into the buffer only: the rig stays as it is.
    import.bufferOnly = 1;
    KavMaster& rig = MakeMovingRig({.spineLinks = 2, .toes = 3});
    const RigImage before(rig);
    {
        // The block ends the RigLoad before the rig is compared.
        RigLoad load(rig, false, true, UNDO_MOCAP_RECORDS);
        EXPECT_EQ(import.LoadCaptureFile(rig, motion.c_str(), {.quiet = true, .matchStructure = true}),
                  CaptureLoad::Loaded);
        AfterLoadRefresh(rig, *rig.records.record, false);
        load.Succeed();
    }
    EXPECT_TRUE(import.hasCaptureData);
    ExpectSame(before, RigImage(rig));
}

TEST_F(Recordings, ThatWereCutOrHaveAWordAmongTheirNumbersAreUsed) {
    Record(RecordedPerson(), 20);
    const std::string whole = ReadAll(file);
    std::string withWord = whole;
    // Nine characters are the line break, the number and the space after it, so nan stands for the
    // first number of a line.
    withWord.replace(withWord.find("\n0.00000 "), 9, "\nnan ");
    KavMaster& rig = MakeRig();
    for (const std::string& text : {whole.substr(0, whole.size() * 2 / 3), withWord}) {
        WriteAll(file, text);
        User::Reset();
        EXPECT_TRUE(rig.LoadMocapFile(file.c_str(), false, true, 0));
        const bool isTold = User::log.back().text.find("The file ends too early.") != std::string::npos;
        // Both files are used, but only the one that was cut may be called too short.
        EXPECT_EQ(isTold, text != withWord);
    }
}

// The user finds what is wrong by the file's name and line. Neither the rig nor the capture that was loaded
// before changes.
TEST_F(Recordings, ThatCantBeUsedAreToldAndChangeNothing) {
    const RecordedPerson person;
    Record(person, 20);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(Load(rig));
    const std::string whole = ReadAll(file);
    // Changes the first place that matches in a copy of the file. The file must hold what is
    // looked for, since replace throws when find gives npos.
    const auto with = [&](const std::string& from, const std::string& to) {
        std::string text = whole;
        return text.replace(text.find(from), from.size(), to);
    };
    const struct {
        std::string text;
        const char* told;
    } cases[] = {
        {whole.substr(0, whole.find("OFFSET 3.0")), "The file ends too early."},
        {"", "The file ends too early."},
        {"A letter to a friend", "This is no recorded skeleton."},
        {with("Frames: 20", "Frames: 0"), "There are no frames."},
        {with("Frames: 20", "Frames: -3"), "There are no frames."},
        {with("Frames: 20", "Frames: 99999999999999999999"), "is no number"},
        {with("Frame Time: 0.008333", "Frame Time: 0"), "A frame can't last 0.000000 seconds."},
        {with("LeftKnee", "LeftLeg"), "These joints are missing: LeftKnee"},
        {with("Xrotation", "Wrotation"), "There is no channel \"Wrotation\"."},
        {with("CHANNELS 3", "CHANNELS 7"), "CHANNELS 7"},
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
        // The file's name comes first, on a line of its own. The number of a line follows, except
        // for missing joints, which belong to no line.
        EXPECT_EQ(told.find("person.bvh\n"), 0u) << told;
        EXPECT_TRUE(told.find("missing") != std::string::npos || told.find("\nLine ") != std::string::npos)
            << told;
        ExpectSame(before, RigImage(rig));
        EXPECT_EQ(GetMocapImport().capture, capture);
        EXPECT_TRUE(GetMocapImport().hasCaptureData);
    }
    WriteAll(file, whole);
    // Nor can a range that none of its frames lie in.
    for (const char* range : {"mocap.startFrame = 5f", "mocap.startFrame = 2f; mocap.endFrame = 2f"}) {
        SCOPED_TRACE(range);
        run_script(range);
        // Once from the file and once from the capture that is loaded: both refuse with the same
        // words.
        for (const bool isLoaded : {false, true}) {
            User::Reset();
            EXPECT_FALSE(isLoaded ? rig.ConvertFromBuffer()
                                  : rig.LoadMocapFile(file.c_str(), false, true, 0));
            ASSERT_FALSE(User::log.empty());
            EXPECT_EQ(User::log.back().text,
                      "person.bvh\nNone of its 5 frames lies in the range that is to be converted.");
            ExpectSame(before, RigImage(rig));
            EXPECT_EQ(GetMocapImport().capture, capture);
        }
        // Takes the range back, so that the load below fails for its lack of frames alone.
        run_script("mocap.startFrame = mocap.endFrame = 0");
    }
    core->SetQuiet(true);
    WriteAll(file, with("Frames: 20", "Frames: 0"));
    core->ClearLog();
    EXPECT_FALSE(Load(rig));
    EXPECT_EQ(core->LogEntries().size(), 1u) << "scripts find it in the log";
}

TEST_F(Recordings, LeaveAFigureForNewParts) {
    Record(RecordedPerson(), 20, 1 / 30.0);
    KavMaster &rig = MakeRig(), &other = MakeRig();
    ASSERT_TRUE(Load(rig));
    const std::string figure = TemporaryFolder() + "/person.fig";
    EnterFigureMode(rig);
    ASSERT_TRUE(rig.SaveFigFile(figure.c_str()));
    EnterFigureMode(other);
    ASSERT_TRUE(other.LoadFigFile(figure.c_str(), true, false));
    // The links are made only after the figure went through the file, so the two rigs agree only
    // if the file also tells where such parts hang.
    for (int part : {part::Tail, part::Pony1, part::Pony2}) {
        const auto hangs = [part](KavMaster& master) {
            SetPartLinkCount(master, part, 2, true);
            // Measured from the pelvis, as the two rigs needn't stand in the same place.
            return Place(master, part, 0, 0) - Place(master, part::Pelvis, 0, 0);
        };
        EXPECT_LT(Length(hangs(rig) - hangs(other)), 0.01f) << part;
    }
}

// The arms of the first time are gone for good then.
TEST_F(Recordings, GiveARigArmsAgainAfterThoseWereUndone) {
    Record(RecordedPerson(), 20, 1 / 30.0);
    const std::string load = "kavel.loadMocapFile rig \"" + file + "\"";
    run_script("rig = (kavel.createNew 180 0 [0, 0, 0] arms:false).controller");
    // The new tail is a step after the undoing, which ends what could be redone before it, so redo
    // brings back the tail and not the arms. The last load has to make new arms.
    for (const std::string& line :
         {load, std::string("undo()"), std::string("rig.figureMode = true"), std::string("rig.tailLinks = 2"),
          std::string("rig.figureMode = false"), std::string("undo()"), std::string("redo()"), load})
        run_script(line.c_str());
    KavMaster& rig = *CollectSceneRigs().back();
    EXPECT_FALSE(rig.IsKavelDeleted());
    EXPECT_TRUE(rig.GetNode(part::LeftArm, 0));
}

TEST_F(Recordings, MayBeWrittenInOtherWays) {
    Record(RecordedPerson(), 20, 1 / 30.0);
    std::string text = ReadAll(file);
    const std::pair<std::string, std::string> ways[] = {
        {"End Site", "End site"}, {"Frames: 20", "Frames:20"}, {"Frame Time: ", "Frame Time:"}};
    // Only the first match of each is changed, so End site and End Site both stand in the file.
    for (const auto& [one, other] : ways) text.replace(text.find(one), one.size(), other);
    // The three bytes are the UTF-8 byte order mark, which some editors write before a text.
    WriteAll(file, "\xEF\xBB\xBF" + text);
    ASSERT_TRUE(Load(MakeRig()));
    EXPECT_EQ(GetMocapImport().capture->frameCount, 20);
    // The file has the time with six decimals, so the value is compared with those and not with 1
    // / 30.
    EXPECT_FLOAT_EQ(GetMocapImport().frameTime, 0.033333f);
}

TEST_F(Recordings, CostNothingWhenTheyAreDamaged) {
    Record(RecordedPerson(), 40, 1 / 30.0);
    // 40 is the number of frames recorded just above, and the two have to stay the same.
    ExpectDamageCostsNothing(MakeWalkingRig(2), file, 40);
}

}  // namespace
