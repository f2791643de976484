// What the user does with captures: the page of the motion panel, and its dialogs.
#include <gtest/gtest.h>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/capture_page.h"
#include "kavel/mocap/conversion_dialog.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/resources.h"
#include "kavel/mocap/talent_pose.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/edit/hold.h"
#include "platform/host/host_user.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "platform/windows/user.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/files/whole_file.h"
#include "tests/kavel/mocap/recorded_person.h"
#include "tests/platform/host/script/script_test.h"

namespace {

using namespace kavel;

// Plays the user at the page of the panel. The settings of the import are shared by all who call
// GetMocapImport, so they go back to their defaults before and after each test, or the choices of
// one would reach the next.
class CapturePage : public RigTest {
  protected:
    CapturePage() {
        GetMocapImport().SetDefaults();
        // 60 frames at 30 a second, so the motion ends at frame 59. The member file has its value
        // already, since members are initialized before the constructor's body runs.
        WriteAll(file, RecordedPerson().Bvh(60, 1 / 30.0));
    }
    ~CapturePage() override { GetMocapImport().SetDefaults(); }

    void Open(KavMaster& rig) {
        // Set before the dialog is made, because CreateDialogParam calls the dialog's procedure
        // with WM_INITDIALOG before it returns.
        GetMotionPanel().panelMaster = &rig;
        page = CreateDialogParam(resourceLibrary, capture_page::Dialog, core->MainWindow(),
                                 MocapRolloutDlgProc, reinterpret_cast<LPARAM>(&rig));
        ASSERT_TRUE(page);
    }
    // Gives false for a button that can't be pressed.
    bool Press(int button) { return User::Press(page, button); }

    HWND page = nullptr;
    const std::string file = TemporaryFolder() + "/person.bvh";
};

TEST_F(CapturePage, LoadsConvertsAndUndoes) {
    KavMaster& rig = MakeRig();
    Open(rig);
    EXPECT_FALSE(Press(capture_page::ConvertAgain)) << "there is nothing to convert yet";

    // The choice of file and the work in the dialog are prepared before the button is pressed, as
    // the dialogs open and close within Press.
    User::ChooseFile({file}, 2);
    User::InDialog(conversion_dialog::Dialog, [](HWND dialog) {
        EXPECT_TRUE(
            HostUser::Spin(dialog, conversion_dialog::EndSpinner, {-1600.0}));  // ends ten frames earlier
        User::Press(dialog, IDOK);
    });
    ASSERT_TRUE(Press(capture_page::LoadCapture));
    const SkeletonRecord& record = *rig.records.record;
    // The end moved from frame 59 to 49, and one key in each frame from 0 to 49 makes 50.
    EXPECT_EQ(record.motionEndFrame, 49 * 160);
    const size_t keys = record.arms[0].keys.records.size();
    EXPECT_EQ(keys, 50u);

    const RigImage full(rig);
    // Only the keys that the motion needs, as a file says that was meant for a first conversion.
    const std::string settings = TemporaryFolder() + "/buffer.moc";
    // A copy, so that the settings in use stay as they are and the changes can reach the dialog
    // only through the file.
    MocapImport toBuffer = GetMocapImport();
    toBuffer.bufferOnly = toBuffer.reduceKeys = 1;
    ASSERT_TRUE(SaveMocapParameterFile(toBuffer, settings.c_str()));
    User::InDialog(conversion_dialog::Dialog, [&](HWND dialog) {
        User::ChooseFile({settings});
        User::Press(dialog, 3);
        User::Press(dialog, IDOK);
    });
    ASSERT_TRUE(Press(capture_page::ConvertAgain));
    // Fewer keys in the rig show two things: the reduction came from the file, and bufferOnly,
    // which the file holds too, didn't keep the conversion from the rig.
    EXPECT_LT(record.arms[0].keys.records.size(), 30u);
    theHold.Undo();
    ExpectSame(full, RigImage(rig));

    User::InDialog(conversion_dialog::Dialog, [](HWND dialog) { User::Press(dialog, IDCANCEL); });
    ASSERT_TRUE(Press(capture_page::ConvertAgain));
    ExpectSame(full, RigImage(rig));

    // The scale that the dialog shows is that of this capture. The paths in the viewports follow.
    const auto pathBox = [] {
        Box3 box;
        GrowBoxByCaptureTrajectory(part::Head, 0, box);
        return box.Width();
    };
    ASSERT_TRUE(Press(capture_page::ShowTrajectories));
    const Point3 head = rig.GetNode(part::Head, 0)->WorldMatrix(0).Translation(), path = pathBox();
    User::ChooseFile({file}, 2);
    User::InDialog(conversion_dialog::Dialog, [](HWND dialog) {
        // Spin adds to the value that is shown: 1 and 1.0 more give the 2 that is checked next.
        EXPECT_TRUE(HostUser::Spin(dialog, conversion_dialog::ScaleSpinner, {1.0}));
        EXPECT_EQ(GetMocapImport().scaleFactor, 2);
        User::Press(dialog, IDOK);
    });
    ASSERT_TRUE(Press(capture_page::LoadCapture));
    EXPECT_NEAR(rig.GetNode(part::Head, 0)->WorldMatrix(0).Translation().z, 2 * head.z, 0.5f);
    // The path has to be about twice as large, and 1.9 leaves a little room.
    EXPECT_GT(Length(pathBox()), 1.9f * Length(path));
}

TEST_F(CapturePage, AsksAScriptOnlyWhenItWants) {
    const std::string name = MakeRig().GetRootName();
    core->RedrawAll();  // the script layer starts
    const std::string load = "kavel.loadMocapFile (findNode \"" + name + "\").controller \"" + file + "\"";
    int asked = 0;
    for (const char* option : {"", " #prompt"}) {
        // The answer is ready in both rounds but counts only when a dialog opens, so asked is 0
        // after the first round and 1 after the second.
        User::InDialog(conversion_dialog::Dialog, [&](HWND dialog) { asked += User::Press(dialog, IDOK); });
        EXPECT_EQ(result_of(load + option), "true");
        EXPECT_EQ(asked, *option ? 1 : 0) << option;
    }
}

TEST_F(CapturePage, ConversionDialogGivesBackWhatItChanged) {
    MocapImport& import = GetMocapImport();
    import.fsExtractionMode = 1;
    import.reduceKeys = 1;
    const MocapSettings before = import;
    User::InDialog(conversion_dialog::Dialog, [&](HWND dialog) {
        // The dialog writes each change into the import at once, as the checks in here see. That
        // is why cancelling has to put the old values back.
        EXPECT_TRUE(HostUser::Spin(dialog, conversion_dialog::AllSlackSpinner, {2.5}));
        for (const KeyReduction& part : import.keyReduction)
            EXPECT_EQ(part.tolerance, import.Of(CapturePart::All).tolerance);
        EXPECT_NE(import.Of(CapturePart::Spine).tolerance, before.Of(CapturePart::Spine).tolerance);
        EXPECT_TRUE(HostUser::Spin(dialog, conversion_dialog::AllSlackSpinner, {9.0}, false)) << "cancelled";
        User::Press(dialog, conversion_dialog::KneesByPelvis);
        EXPECT_EQ(import.kneeOrient, 2);
        User::Select(dialog, conversion_dialog::Conversion, {0});
        EXPECT_FALSE(HostUser::Spin(dialog, conversion_dialog::AllSlackSpinner, {1.0}))
            << "nothing is reduced";
        User::Press(dialog, IDCANCEL);
    });
    EXPECT_FALSE(AskHowToConvert(import));
    EXPECT_EQ(import.Of(CapturePart::Spine).tolerance, before.Of(CapturePart::Spine).tolerance);
    EXPECT_EQ(import.kneeOrient, 1);
    EXPECT_EQ(import.reduceKeys, 1);

    import.batchMode = 1;  // it can't keep footsteps
    import.fsExtractionMode = 2;
    // Whatever the dialog makes of the footsteps for a batch, cancelling has to give back mode 2.
    User::InDialog(conversion_dialog::Dialog, [](HWND dialog) { User::Press(dialog, IDCANCEL); });
    EXPECT_FALSE(AskHowToConvert(import));
    EXPECT_EQ(import.fsExtractionMode, 2);
}

TEST_F(CapturePage, ConvertsSeveralCaptures) {
    KavMaster& rig = MakeRig();
    Open(rig);
    // Two of the captures are called second and differ only in their endings, and one of them
    // can't be read. An older person.kav already stands where the first motion is to go.
    const std::string folder = TemporaryFolder(), broken = folder + "/second.qmr";
    WriteAll(broken, "no capture");
    WriteAll(folder + "/second.bvh", RecordedPerson().Bvh(30, 1 / 30.0));
    WriteAll(folder + "/person.kav", "an older file");
    User::InDialog(batch_dialog::Dialog, [&](HWND dialog) {
        User::ChooseFile({file, broken, folder + "/second.bvh"});
        User::Press(dialog, batch_dialog::Files);
        // What GetICustEdit gives has to be released again once the folder is typed.
        ICustEdit* edit = GetICustEdit(GetDlgItem(dialog, batch_dialog::Folder));
        edit->Type(folder.c_str());
        ReleaseICustEdit(edit);
        User::Press(dialog, batch_dialog::AskOnce);  // leaves the folder that was typed
        User::Press(dialog, IDOK);
    });
    // The answers and dialogs take turns: no to replacing the older file brings the batch dialog
    // up again, where that file is read once more. Then comes yes, and one conversion dialog for
    // all the captures.
    User::AnswerBox(IDNO);
    std::string kept;
    User::InDialog(batch_dialog::Dialog, [&](HWND dialog) {
        kept = ReadAll(folder + "/person.kav");
        User::Press(dialog, IDOK);
    });
    User::AnswerBox(IDYES);
    User::InDialog(conversion_dialog::Dialog, [](HWND dialog) { User::Press(dialog, IDOK); });
    // Gives the undoing at the end a capture to come back to.
    ASSERT_TRUE(rig.LoadMocapFile(file.c_str(), false, false, 0));
    const int frames = GetWorkRecord(WorkRecord::MotionCapture).motionEndFrame;
    GetMocapImport().bufferOnly = 1;  // the files get the motion all the same
    ASSERT_TRUE(Press(capture_page::ConvertSeveral));
    EXPECT_EQ(kept, "an older file") << "until the user agrees";
    EXPECT_TRUE(GetMocapImport().bufferOnly);
    EXPECT_FALSE(GetMocapImport().batchMode);
    const std::string log = ReadAll(folder + "/ErrLog.txt");
    EXPECT_NE(log.find(broken), std::string::npos) << log;
    EXPECT_NE(log.find(" 3 files,  1 errors"), std::string::npos) << log;

    theHold.Undo();
    EXPECT_EQ(GetWorkRecord(WorkRecord::MotionCapture).motionEndFrame, frames) << "the one loaded before";

    // The motion of second.bvh is found in second.bvh.kav, as second.qmr shares its name, while
    // person.bvh gives just person.kav. 60 frames end at frame 59, and 30 at frame 29.
    for (const auto& [name, count] : {std::pair("person", 60), {"second.bvh", 30}}) {
        KavMaster& other = MakeRig();
        ASSERT_TRUE(
            LoadMotionFile(other, (folder + "/" + name + ".kav").c_str(), {.promptMode = ReportNothing}));
        EXPECT_EQ(other.records.record->motionEndFrame, (count - 1) * 160);
    }
}

TEST_F(CapturePage, AddsThePoseThatTheTalentShouldHave) {
    KavMaster& rig = MakeRig();
    Open(rig);
    ASSERT_TRUE(rig.LoadMocapFile(file.c_str(), false, false, 0));
    const auto wrist = [&](int frame) {
        return rig.GetNode(part::LeftArm, 3)->WorldMatrix(frame * 160).Translation();
    };
    const Point3 before[] = {wrist(0), wrist(20), wrist(40)};
    // As it is, the pose adds nothing.
    ASSERT_TRUE(Press(capture_page::AdjustPose));
    for (int i = 0; i < 3; ++i) EXPECT_LT(Length(wrist(20 * i) - before[i]), 0.2f) << i;

    // A head that is turned stays so in every frame, and a body that is moved.
    const auto head = [&](int frame) { return rig.GetNode(part::Head, 0)->WorldMatrix(frame * 160); };
    const Matrix3 heads[] = {head(0), head(20), head(40)};
    SkeletonRecord& record = *rig.records.record;
    // The matrix itself isn't wanted. Asking for frame 0 brings the record's current posture back
    // there, since the last head asked for above was that of frame 40.
    rig.GetNode(part::Head, 0)->WorldMatrix(0);
    constexpr float TURN = 0.4f;
    const EulerAngles turn = {0, TURN, 0};
    record.headCurrent.rotation = QuatRotateByEuler(record.headCurrent.rotation, turn);
    // The record has y upwards, which is z in the scene, so each head is expected 7 higher below.
    record.comMatrix.origin.y += 7;
    ASSERT_TRUE(Press(capture_page::AdjustPose));
    for (int i = 0; i < 3; ++i) {
        const Matrix3 now = head(20 * i);
        EXPECT_NEAR(now.Translation().z - heads[i].Translation().z, 7, 0.3f) << i;
        // The head's second axis has to be 0.4 radians away from where it was, and cos(0.4) is
        // 0.92, in the later frames as well as in frame 0.
        EXPECT_NEAR(Dot(now.Row(1), heads[i].Row(1)), std::cos(TURN), 0.02f) << i;
    }

    // The pose can be kept in a file.
    const std::string pose = TemporaryFolder() + "/pose.cal";
    const SeenMotion adjusted(rig, 0, 40);
    ASSERT_TRUE(rig.SaveTalentPoseFile(pose.c_str()));
    // Comes before the file's name is set below, or the defaults would wipe it out.
    GetMocapImport().SetDefaults();
    // The pose in memory is spoiled on purpose, so the other rig can move like the first only if
    // the pose is read from the file.
    SkeletonRecord& known = GetTalentPose();
    ResetSkeletonPosture(known);
    known.verticalCurrent.comHeight = known.verticalCurrent.height = 0;
    KavMaster& other = MakeRig();
    GetMocapImport().useTalentPoseAdjFile = 1;
    CopyText(GetMocapImport().talentPoseAdjFile, 256, pose);
    ASSERT_TRUE(other.LoadMocapFile(file.c_str(), false, false, 0));
    ExpectScaled(SeenMotion(other, 0, 40), adjusted, 1, 0.3f);
}

}  // namespace
