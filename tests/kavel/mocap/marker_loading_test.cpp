// The same person, recorded by the markers on the body.
#include <gtest/gtest.h>

#include <sstream>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "platform/host/scene/node.h"
#include "platform/windows/runtime.h"
#include "platform/windows/user.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/files/whole_file.h"
#include "tests/kavel/mocap/damaged_recording.h"
#include "tests/kavel/mocap/recorded_person.h"

namespace {

using namespace kavel;

// Turns a made-up person's joints into marker recordings, loads them into a rig and checks that
// the nodes come out where the joints were. Wear puts the markers around the joints, Record or a
// test writes them as text, and ExpectAt compares the loaded rig with the same person at the same
// moment. Places are centimetres on the person, millimetres in the file and inches in the scene.
// The fixture's fields shape what Wear and Record produce, so a test sets them before recording.
// The import settings are shared by the whole program and have to be in place before a load.
constexpr int TICKS = 160, RATE = 30;
constexpr float INCHES = 0.3937f;  // in a centimetre

class Markers : public RigTest {
  protected:
    // The settings outlive a test, and several tests here change them, so they are reset on both
    // ends: neither an earlier test nor a later one meets a changed extraction mode or figure
    // file.
    Markers() { GetMocapImport().SetDefaults(); }
    ~Markers() override { GetMocapImport().SetDefaults(); }

    struct Marker {
        const char* name;
        // In the person's own axes with y up. InScene is applied only when a place is written or
        // compared.
        Point3 place;
    };
    // Centimetres from the joints: to the left, up, and forward.
    std::vector<Marker> Wear(const RecordedPerson& person, double seconds) {
        const RecordedPerson::Joints at = person.At(seconds);
        const float c = float(std::cos(person.heading)), s = float(std::sin(person.heading));
        // Offsets turn with the heading, in radians, but don't lean with the body. At heading 0,
        // left adds to x and forward to z; after a quarter turn, forward adds to x and left takes
        // from z.
        const auto beside = [&](const Point3& joint, float left, float up, float forward) {
            return joint + Point3(left * c + forward * s, up, forward * c - left * s);
        };
        // The four head markers surround the joint evenly, as do the four at the waist: their
        // sideways and forward offsets cancel out, so their average lies straight above the joint,
        // by 12 and by 8.
        std::vector<Marker> markers = {
            {"LFHD", beside(at.head, 7, 12, 9)},   {"LBHD", beside(at.head, 7, 12, -9)},
            {"RBHD", beside(at.head, -7, 12, -9)}, {"RFHD", beside(at.head, -7, 12, 9)},
            {"C7", beside(at.neck, 0, 3, -6)},     {"CLAV", beside(at.neck, 0, -3, 6)},
            {"T10", beside(at.chest, 0, 0, -10)},  {"STRN", beside(at.chest, 0, 0, 10)},
            {"LFWT", beside(at.root, 12, 8, 9)},   {"LBWT", beside(at.root, 12, 8, -9)},
            {"RBWT", beside(at.root, -12, 8, -9)}, {"RFWT", beside(at.root, -12, 8, 9)}};
        // The row is the side, 0 for right and 1 for left, as in arms and legs. The columns have
        // to keep the order of places below, as the two are matched by index.
        static const char* const NAMES[2][7] = {{"RSHO", "RELB", "RWRA", "RFIN", "RKNE", "RANK", "RTOE"},
                                                {"LSHO", "LELB", "LWRA", "LFIN", "LKNE", "LANK", "LTOE"}};
        for (int side = 0; side < 2; ++side) {
            const RecordedPerson::Limb &arm = at.arms[side], &leg = at.legs[side];
            // Offsets count to the left, so the sign flips on the right side to keep these markers
            // on the outside of the limb.
            const float out = side ? 1 : -1;
            // Carries the line of the forearm on past the wrist: with a forearm of 25 the marker
            // lies 7.5 beyond it.
            const Point3 hand = arm.end + (arm.end - arm.middle) * 0.3f;
            const Point3 places[] = {arm.top,
                                     beside(arm.middle, out * 3, 0, 0),
                                     arm.end,
                                     hand,
                                     beside(leg.middle, out * 5, 0, 0),
                                     beside(leg.end, out * 4, 0, 0),
                                     beside(leg.tip, 0, 5, 0)};
            for (int i = 0; i < 7; ++i) markers.push_back({NAMES[side][i], places[i]});
            // Of the seven markers just added, the wrist is the third, which is fifth from the
            // end. It is renamed, not doubled, so each arm then shows the outer marker alone.
            // Another marker added to the side would shift this index.
            if (wearsOuterWrists) markers[markers.size() - 5].name = side ? "LWRB" : "RWRB";
        }
        // A prop 60 long, standing upright on the left wrist. The middle marker is 5 forward, off
        // the line between the two ends.
        markers.push_back({"LPRPT", beside(at.arms[1].end, 0, 60, 0)});
        markers.push_back({"LPRPM", beside(at.arms[1].end, 0, 30, 5)});
        markers.push_back({"LPRPB", at.arms[1].end});
        return markers;
    }

    // The names come from the same Wear that fills the frames, and its order doesn't depend on
    // time, so names and columns agree. NOTE is one name more, which is why each row ends with
    // three zeros.
    void Record(const RecordedPerson& person, int frames) {
        std::ostringstream text;
        text << "$comment a walk\n$rate " << RATE << "\n" << measurements << "$order\n";
        for (const Marker& marker : Wear(person, 0)) text << marker.name << " ";
        text << "NOTE\n$points\n";
        for (int frame = 0; frame < frames; ++frame) {
            text << frame + 1;
            for (const Marker& marker : Wear(person, frame / double(RATE))) {
                const Point3 place = RecordedPerson::InScene(marker.place) * 10;
                const std::string name = marker.name;
                // Frames count from 0 here, though the file numbers them from 1. The left knee is
                // missing in frames 21 to 24; with lostAtFirst at 8, the knee and C7 are missing
                // in frames 0 to 7 as well. A lost marker takes a single D in place of its three
                // numbers.
                const bool isLost = (frame > 20 && frame < 25 && name == "LKNE") ||
                                    (frame < lostAtFirst && (name == "LKNE" || name == "C7"));
                if (isLost)
                    text << " D";
                else
                    text << " " << place.x << " " << place.y << " " << place.z;
            }
            text << " 0 0 0\n";
        }
        WriteAll(file, text.str());
    }

    // Takes the wanted place in the person's centimetres and converts it, while the tolerance is
    // already in inches: 2.5 allows about 6.4 cm.
    void ExpectAt(KavMaster& rig, int part, int link, int frame, const Point3& wanted, float tolerance) {
        const Point3 found = rig.GetNode(part, link)->WorldMatrix(frame * TICKS).Translation();
        const Point3 place = RecordedPerson::InScene(wanted) * INCHES;
        EXPECT_LT(Length(found - place), tolerance)
            << "part " << part << " link " << link << " frame " << frame << ": " << found.x << " " << found.y
            << " " << found.z << " instead of " << place.x << " " << place.y << " " << place.z;
    }

    std::string file = TemporaryFolder() + "/person.qmr";
    int lostAtFirst = 0;  // frames
    bool wearsOuterWrists = false;
    // Goes into the head of the file as it stands, between the rate and the order, so it has to
    // bring its own heading and line ends.
    std::string measurements;
};

TEST_F(Markers, MoveARigAndItsProp) {
    // The second round turns the person by 2 radians, so that mixed-up axes can't pass by luck,
    // and combines this with outer wrist markers and a given head size.
    for (const double heading : {0.0, 2.0}) {
        SCOPED_TRACE(heading);
        RecordedPerson person;
        person.heading = heading;
        wearsOuterWrists = heading > 0;  // one marker on each wrist will do
        if (heading > 0) measurements = "$talent (millimeters)\nhead 200\n";  // the others show
        Record(person, 60);
        KavMaster& rig = MakeRig({.height = 80});
        ExpectStepUndoable(rig, [&] { ASSERT_TRUE(rig.LoadMocapFile(file.c_str(), false, false, 0)); });
        constexpr float CLOSE = 2.5f;  // markers lie on the skin
        // Every sixth frame includes 24, where the left knee marker is lost, so the knee is also
        // checked inside the gap.
        for (int frame = 0; frame < 60; frame += 6) {
            const RecordedPerson::Joints joints = person.At(frame / double(RATE));
            ExpectAt(rig, part::Head, 0, frame, joints.head, 2 * CLOSE);
            for (int side = 0; side < 2; ++side) {
                const int leg = side ? part::LeftLeg : part::RightLeg,
                          arm = side ? part::LeftArm : part::RightArm;
                ExpectAt(rig, leg, 1, frame, joints.legs[side].middle, CLOSE);
                ExpectAt(rig, leg, 2, frame, joints.legs[side].end, CLOSE);
                ExpectAt(rig, arm, 2, frame, joints.arms[side].middle, CLOSE);
                ExpectAt(rig, arm, 3, frame, joints.arms[side].end, CLOSE);
            }
            // The lowest prop marker is exactly on the wrist joint, not on skin, hence the much
            // tighter limit.
            ExpectAt(rig, part::Prop1, 0, frame, joints.arms[1].end, 0.1f);
        }
        EXPECT_NEAR(rig.records.record->props[0].size[1], 60 * INCHES, 0.1f);
        // The time stays the same while the scene's frame rate doubles: tick 4800 is frame 30 at
        // first and frame 60 then. The markers have to be drawn by time, not by frame number.
        for (const int rate : {RATE, 2 * RATE}) {
            SetFrameRate(rate);
            Box3 seen;
            DrawPropMarkers(30 * TICKS, *core->ActiveView(), &seen);
            const float place = rig.GetNode(part::Prop1, 0)->WorldMatrix(30 * TICKS).Translation().y;
            // The middle marker's 5 cm forward can move the centre of the box by half of that,
            // about 1 inch, so the limit is 2.
            EXPECT_NEAR((seen.Min().y + seen.Max().y) / 2, place, 2) << rate;
        }
        // The rate would otherwise stay doubled for the next heading.
        SetFrameRate(RATE);

        const auto toHand = [&rig] {
            const int time = 30 * TICKS;
            return rig.GetNode(part::Prop1, 0)->WorldMatrix(time).Translation() -
                   rig.GetNode(part::LeftArm, 3)->WorldMatrix(time).Translation();
        };
        // Measured before the hand moves, as the check below compares the same distance and
        // direction after it.
        const Point3 held = toHand();
        INode* hand = rig.GetNode(part::LeftArm, 3);
        rig.SetKavelPosition(hand->WorldMatrix(30 * TICKS).Translation() + Point3(0, 0, 5), 30 * TICKS, hand,
                             true);
        EXPECT_LT(Length(toHand() - held), 0.1f) << "the hand takes the prop along";
    }
}

// On its footsteps, from the buffer, and along footsteps that are elsewhere.
TEST_F(Markers, LeaveAPropInTheHand) {
    Record(RecordedPerson(), 60);
    KavMaster& rig = MakeRig();
    const auto expectHeld = [&rig] {
        // A missing prop ends the lambda here, before the loop goes through its pointer.
        ASSERT_TRUE(rig.GetNode(part::Prop1, 0));
        for (int time = 0; time < 50 * TICKS; time += 7 * TICKS) {
            const Point3 prop = rig.GetNode(part::Prop1, 0)->WorldMatrix(time).Translation();
            const Point3 hand = rig.GetNode(part::LeftArm, 3)->WorldMatrix(time).Translation();
            EXPECT_LT(Length(prop - hand), 1) << time;
        }
    };
    MocapImport& import = GetMocapImport();
    import.fsExtractionMode = 1;
    ASSERT_TRUE(rig.LoadMocapFile(file.c_str(), false, false, 0));
    expectHeld();
    import.fsExtractionMode = 2;
    // The recording has to be loaded by now, since the first round converts again from the buffer.
    // The second leaves reconvertMode at 0.
    for (const bool fromBuffer : {true, false}) {
        SCOPED_TRACE(fromBuffer);
        // Moves the footsteps away from where the person walked, so body, hand and prop have to be
        // carried to the new place together.
        for (Point& footstep : rig.records.record->footsteps.positions) footstep.x += 100;
        import.reconvertMode = fromBuffer;
        ASSERT_TRUE(ConvertMotionCapture(import, rig, true));
        import.reconvertMode = 0;
        expectHeld();
    }
    rig.EnterMode(ModeFigure, 1);
    expectHeld();
}

// The figure gets the measures of a frame that shows the whole person.
TEST_F(Markers, MayBeLostAtFirst) {
    // Has to come before Record, which reads it.
    lostAtFirst = 8;
    const RecordedPerson person;
    Record(person, 60);
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(rig.LoadMocapFile(file.c_str(), false, false, 0));
    // Starts after the lost frames. The left knee and the head are checked because the missing
    // markers, LKNE and C7, sit at the knee and the neck.
    for (int frame = 12; frame < 60; frame += 6) {
        const RecordedPerson::Joints joints = person.At(frame / double(RATE));
        ExpectAt(rig, part::LeftLeg, 1, frame, joints.legs[1].middle, 4);
        ExpectAt(rig, part::Head, 0, frame, joints.head, 5);
    }
}

TEST_F(Markers, GiveAFigureForOtherRecordings) {
    Record(RecordedPerson(), 40);
    KavMaster& rig = MakeRig();
    const std::string figure = TemporaryFolder() + "/performer.fig";
    ASSERT_TRUE(rig.LoadMocapFile(file.c_str(), false, false, 0));
    ASSERT_TRUE(rig.SaveTalentFigFile(figure.c_str()));

    // Both settings have to be in place before the second rig loads. The first loaded without them
    // and took its figure from the markers.
    GetMocapImport().useTalentFigStrucFile = 1;
    CopyText(GetMocapImport().talentFigStrucFile, 256, figure);
    KavMaster& other = MakeRig();
    ASSERT_TRUE(other.LoadMocapFile(file.c_str(), false, false, 0));
    // The same recording on the saved figure has to give the same motion at the same size, hence
    // the scale of 1.
    ExpectScaled(SeenMotion(other, 0, 40), SeenMotion(rig, 0, 40), 1, 0.01f);
}

// As tables, with the time of each frame.
TEST_F(Markers, ComeInColumnsToo) {
    // 31 rows at 60 a second span half a second, which is 15 frames of the scene. The end frame
    // expected below is 31 / 2 = 15 in whole numbers, times 160 ticks.
    constexpr int FRAMES = 31, FASTER = 2;
    const RecordedPerson person;
    std::ostringstream text;
    // The first three columns belong to a marker that Wear doesn't know, with the same values in
    // each row. It has to be passed over without shifting the others.
    text << "Field #,Time,Zoe:LZYG:X,Zoe:LZYG:Y,Zoe:LZYG:Z";
    for (const Marker& marker : Wear(person, 0))
        for (const char* axis : {":X", ":Y", ":Z"}) text << ",Zoe:" << marker.name << axis;
    for (int frame = 0; frame < FRAMES; ++frame) {
        const double time = frame / double(RATE * FASTER);
        text << "\r\n" << frame + 1 << "," << time << ",1,2,3";
        for (const Marker& marker : Wear(person, time)) {
            // Cameras lose markers, and programs write that in different ways.
            if (frame == 20 && marker.name[0] == 'R') {
                // Both ways fill three columns, so the markers after them stay in place. Names
                // starting with RF get zeros, the other right ones empty fields.
                text << (marker.name[1] == 'F' ? ",0.0,0.0,0.0" : ",,,");
                continue;
            }
            const Point3 place = RecordedPerson::InScene(marker.place) * 10;
            text << "," << place.x << "," << place.y << "," << place.z;
        }
    }
    // Rows begin with their line break, so the first one here ends the last row and the second
    // leaves an empty line.
    WriteAll(file, text.str() + "\r\n\r\n");
    KavMaster& rig = MakeRig();
    ASSERT_TRUE(rig.LoadMocapFile(file.c_str(), false, false, 0));
    EXPECT_EQ(rig.records.record->motionEndFrame, FRAMES / FASTER * TICKS);
    // Scene frame 10 is the time of row 20, 20 / 60 of a second, where the right markers are lost.
    // The right ankle therefore has to be filled in from its neighbours in time, while the left
    // wrist was seen.
    const RecordedPerson::Joints joints = person.At(10 / double(RATE));
    ExpectAt(rig, part::LeftArm, 3, 10, joints.arms[1].end, 2.5f);
    ExpectAt(rig, part::RightLeg, 2, 10, joints.legs[0].end, 2.5f);
}

// The rig already walks, so a refused or undone load has a motion to preserve. Its image is
// compared in every fifth of the 40 rounds.
TEST_F(Markers, CostNothingWhenTheyAreDamaged) {
    Record(RecordedPerson(), 40);
    ExpectDamageCostsNothing(MakeWalkingRig(2), file, 40);
}

}  // namespace
