// A rig onto which a person's recording is loaded:
//
//     using Recordings = RecordingTest;
//     TEST_F(Recordings, MoveTheRig) { Record(RecordedPerson()); ASSERT_TRUE(Load(MakeRig())); ... }
#pragma once

#include <string>

#include "kavel/mocap/mocap_import.h"
#include "platform/host/scene/node.h"
#include "platform/host/script/parser.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/files/whole_file.h"
#include "tests/kavel/mocap/recorded_person.h"

namespace kavel {

constexpr int TICKS = 160, RATE = 30;  // of a frame, and frames in a second

class RecordingTest : public RigTest {
  protected:
    RecordingTest() { GetMocapImport().SetDefaults(); }
    ~RecordingTest() override { GetMocapImport().SetDefaults(); }

    void Record(const RecordedPerson& person, int frames = 4 * 75, double frameTime = 1 / 120.0) {
        WriteAll(file, person.Bvh(frames, frameTime));
    }
    // As a script loads it.
    int Load(KavMaster& rig) { return rig.LoadMocapFile(file.c_str(), false, false, 0); }

    enum LoadedKeys { AllKeys, FewKeys };  // one in every frame, or what the motion needs
    // A new rig that walks on footsteps as a person did.
    KavMaster& MakeRecordedWalker(int frames = 75, LoadedKeys keys = AllKeys) {
        Record(RecordedPerson(), 4 * frames);
        GetMocapImport().fsExtractionMode = 1;
        GetMocapImport().reduceKeys = keys == FewKeys;
        KavMaster& rig = MakeRig();
        EXPECT_TRUE(Load(rig));
        return rig;
    }

    // A footstep, counted from 1, begins and ends so many frames later.
    static void Retime(KavMaster& rig, int footstep, int start, int end) {
        const auto number = [](int value) { return "(" + std::to_string(value) + ")"; };
        run_script(("com = (findNode \"" + std::string(rig.GetRootName()) +
                    "\").controller; steps = (kavel.getNode com #footprints).controller\n"
                    "com.footstepMode = true; step = kavel.getKey steps " +
                    number(footstep) + "; end = step.time + step.duration + 1f * " + number(end) +
                    "; step.time = step.time + 1f * " + number(start) + "\nstep = kavel.getKey steps " +
                    number(footstep) + "; step.duration = end - step.time; com.footstepMode = false")
                       .c_str());
    }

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

    // For a second, at places that the recording moves.
    static void ExpectToMoveLike(KavMaster& rig, const RecordedPerson& person,
                                 Point3 (*place)(const Point3&)) {
        for (int frame = 0; frame < 30; frame += 5) {
            const RecordedPerson::Joints joints = person.At(frame / double(RATE));
            ExpectAt(rig, part::Head, 0, frame, place(joints.head), 0.2f);
            ExpectAt(rig, part::RightLeg, 2, frame, place(joints.legs[0].end), 0.2f);
            ExpectAt(rig, part::LeftArm, 3, frame, place(joints.arms[1].end), 0.2f);
        }
    }

    std::string file = TemporaryFolder() + "/person.bvh";
};

}  // namespace kavel
