// Saving and opening files as the user does.
#include "kavel/files/dialogs/file_dialogs.h"

#include <filesystem>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/other_file_dialogs.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/files/motions/motion_save_options.h"
#include "kavel/files/resources.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace {

using namespace kavel;

// Drives the save and open dialogs of rigs through a scripted user. User::ChooseFile queues the
// answer for a dialog, with an optional callback that works its side panel; then the call under
// test shows the dialog, and the test looks at the return value, the files in the folder and
// User::log. Answers must be queued before the call and are used up in order, and a dialog that
// finds none is cancelled. The load and save options live outside the class, so the constructor
// resets them for each test.
class FileDialogsOfRigs : public RigTest {
  protected:
    FileDialogsOfRigs() {
        motionLoadOptions = {};
        motionSaveOptions = {};
        std::filesystem::create_directories(folder);
    }

    // Picks the template ids of the file dialogs out of the log, in the order they were shown.
    // Message boxes are left out, so the size also tells how often the user was asked for a file.
    std::vector<int> DialogsShown() {
        std::vector<int> shown;
        for (const Shown& one : User::log)
            if (one.kind == Shown::FileDialog) shown.push_back(one.templateId);
        return shown;
    }
    // Expected messages are built from the resources, so the tests hold whatever the wording is.
    static std::string Text(int id) { return LoadResourceCStr(id).Data(); }

    const std::string folder = testing::TempDir() + "chosen";
};

TEST_F(FileDialogsOfRigs, SaveAndOpenMotion) {
    // Height and finger links differ from those of the rig made below, so that what comes from the
    // file can be told from what was there.
    KavMaster& model = MakeMovingRig({.height = 150, .fingerLinks = 2});
    User::ChooseFile({folder + "/dance"});
    EXPECT_EQ(model.SaveFileDlg(), 1);
    ASSERT_TRUE(FileExists(folder + "/dance.kav")) << "the name gets its extension";

    KavMaster& rig = MakeRig();
    User::ChooseFile({"dance.kav"}, 1, [](HWND panel) {  // in the folder that was used last
        EXPECT_TRUE(User::Press(panel, motion_open_panel::MatchStructure));
        EXPECT_TRUE(User::Press(panel, motion_open_panel::ZeroHeight));
        EXPECT_FALSE(User::Press(panel, motion_open_panel::LoadObjects)) << "no objects in it";
    });
    // The checks after this need the loaded motion, so the step has to be in place again when
    // ExpectStepUndoable returns.
    ExpectStepUndoable(rig, [&] { rig.LoadFileDlg(); });
    EXPECT_EQ(rig.GetNumLinks(part::LeftFingers), 2);
    // The factor is 1 although the model is 150 high, because the rig took over the structure of
    // the file.
    ExpectScaled(SeenMotion(rig), SeenMotion(model), 1, 0.02f);
    // The save came first and the load second, so 360 is the template for saving and 344 the one
    // for opening.
    EXPECT_EQ(DialogsShown(), (std::vector{360, 344}));

    // Starts from 0, so that the press in the panel would show if it outlived the cancelling.
    motionLoadOptions.MatchFileStructure = 0;
    User::ChooseFile({}, 1, [](HWND panel) {
        EXPECT_TRUE(User::Press(panel, motion_open_panel::MatchStructure));
        // The panel is a child of the dialog, so the cancel button has to be pressed in its
        // parent.
        User::Press(GetParent(panel), IDCANCEL);
    });
    rig.LoadFileDlg();
    EXPECT_EQ(motionLoadOptions.MatchFileStructure, 0) << "a cancelled dialog changes nothing";

    const int zeroHeight = motionLoadOptions.ZeroFootHeight;
    // The third flag asks for the file's structure and the fourth is the opposite of the current
    // option. If the call wrote its arguments into the shared options, both checks below would
    // notice.
    EXPECT_TRUE(rig.LoadStpFile((folder + "/dance.kav").c_str(), true, false, true, !zeroHeight, false, false,
                                false, false, false, false, nullptr, nullptr));
    EXPECT_EQ(motionLoadOptions.MatchFileStructure, 0) << "nor does a script";
    EXPECT_EQ(motionLoadOptions.ZeroFootHeight, zeroHeight);
}

TEST_F(FileDialogsOfRigs, ReachDeepFolders) {
    // Two names of 200 characters bring the path above 400, well past the 260 of MAX_PATH.
    const std::string deep = folder + "/" + std::string(200, 'a') + "/" + std::string(200, 'b');
    std::filesystem::create_directories(deep);
    KavMaster& rig = MakeMovingRig();
    User::ChooseFile({deep + "/dance"});
    EXPECT_EQ(rig.SaveFileDlg(), 1);
    // The bare name is found only if the dialog opens in the deep folder where the save ended.
    User::ChooseFile({"dance"});
    ExpectStepUndoable(rig, [&] { rig.LoadFileDlg(); });
}

TEST_F(FileDialogsOfRigs, SaveAWalkAndItsFootsteps) {
    KavMaster& rig = MakeWalkingRig();
    // Taken once before both rounds, so saving in either format must leave the rig as it was.
    const RigImage before(rig);
    // The filter picks the format and with it the extension: 1 gives walk.kav and 2 gives
    // walk.stp. The footsteps must come back from both.
    for (const int filter : {1, 2}) {
        User::ChooseFile({folder + "/walk"}, filter);
        EXPECT_EQ(rig.SaveFileDlg(), 1);
        ExpectSame(before, RigImage(rig));
        KavMaster& copy = MakeRig();
        User::ChooseFile({folder + (filter == 1 ? "/walk.kav" : "/walk.stp")}, filter);
        copy.LoadFileDlg();
        EXPECT_EQ(copy.records.record->footsteps.count, rig.records.record->footsteps.count);
    }
    // This rig moves without footsteps, so saving with the footstep filter ends in a message and
    // leaves no file.
    KavMaster& free = MakeMovingRig();
    User::ChooseFile({folder + "/none"}, 2);
    free.SaveFileDlg();
    EXPECT_EQ(User::log.back().text, Text(text::NoFootstepsToSave));
    EXPECT_FALSE(FileExists(folder + "/none.stp"));
}

TEST_F(FileDialogsOfRigs, AskBeforeAFileIsReplacedAndCountOn) {
    KavMaster& rig = MakeMovingRig();
    // Presses the given button in the panel and hands on the result of the dialog, which is 1 for
    // a written file and 0 for none.
    const auto save = [&](const std::string& name, int button) {
        User::ChooseFile({folder + "/" + name}, 1, [button](HWND panel) { User::Press(panel, button); });
        return rig.SaveFileDlg();
    };
    EXPECT_EQ(save("walk.kav", motion_save_panel::Save), 1);
    // The next number is counted from the chosen name: walk.kav leads to walk01.kav, then
    // walk01.kav to walk02.kav. No question is asked, since the chosen file itself isn't replaced.
    EXPECT_EQ(save("walk.kav", motion_save_panel::SaveNextNumber), 1);
    EXPECT_EQ(save("walk01.kav", motion_save_panel::SaveNextNumber), 1);
    // The number may grow by a digit, from 99 to 100. No walk99.kav has to exist for that.
    EXPECT_EQ(save("walk99.kav", motion_save_panel::SaveNextNumber), 1);
    for (const char* name : {"walk01.kav", "walk02.kav", "walk100.kav"})
        EXPECT_TRUE(FileExists(folder + "/" + name));

    const auto before = std::filesystem::last_write_time(folder + "/walk.kav");
    EXPECT_EQ(save("walk.kav", motion_save_panel::Save), 0) << "without an answer it is a no";
    EXPECT_EQ(User::log.back().text, folder + "/walk.kav " + Text(text::ExistsReplace));
    EXPECT_EQ(std::filesystem::last_write_time(folder + "/walk.kav"), before);
    // The answer must wait before the save, because the box comes up inside that call.
    User::AnswerBox(IDYES);
    EXPECT_EQ(save("walk.kav", motion_save_panel::Save), 1);
    EXPECT_NE(std::filesystem::last_write_time(folder + "/walk.kav"), before);
}

TEST_F(FileDialogsOfRigs, SaveASegment) {
    KavMaster& rig = MakeMovingRig();
    User::ChooseFile({folder + "/part.kav"}, 1, [](HWND panel) {
        // The spinners take no value until the segment is switched on, so the order of these
        // presses matters.
        EXPECT_FALSE(HostUser::TypeValue(panel, motion_save_panel::StartSpinner, "10"))
            << "not while all is saved";
        EXPECT_TRUE(User::Press(panel, motion_save_panel::OnlySegment));
        EXPECT_TRUE(HostUser::TypeValue(panel, motion_save_panel::StartSpinner, "10"));
        EXPECT_TRUE(HostUser::TypeValue(panel, motion_save_panel::EndSpinner, "25"));
    });
    EXPECT_EQ(rig.SaveFileDlg(), 1);
    // Frames become ticks at 160 each, so frame 10 is stored as 1600.
    EXPECT_EQ(motionSaveOptions.SegmentStart, 1600);
    KavMaster& copy = MakeRig();
    User::ChooseFile({"part.kav"});
    copy.LoadFileDlg();
    int first = 0, last = 0;
    GetKeyRange(*copy.records.record, &first, &last);
    // The saved segment starts at zero again: frames 10 to 25 leave 15 frames, and the last key
    // lies at 2400.
    EXPECT_EQ(last, 15 * 160);
}

TEST_F(FileDialogsOfRigs, RefuseOtherFilesAndAskAgain) {
    KavMaster& rig = MakeRig();
    std::fclose(OpenFile((folder + "/a.bvh").c_str(), "w"));
    // The same call asks for a motion file first and, once the rig is in figure mode, for a figure
    // file.
    for (const bool figure : {false, true}) {
        // The counts below are taken from the log, so the first round must not be in it any more.
        User::log.clear();
        if (figure) EnterFigureMode(rig);
        // Two answers for one call: a file of another type, then a name without a file. After
        // either one a box appears and the dialog returns, which makes three dialogs and two
        // boxes.
        User::ChooseFile({folder + "/a.bvh"});
        User::ChooseFile({folder + (figure ? "/missing.fig" : "/missing.kav")});
        rig.LoadFileDlg();  // the third time it is cancelled
        EXPECT_EQ(DialogsShown().size(), 3u);
        std::vector<std::string> told;
        for (const Shown& one : User::log)
            if (one.kind == Shown::Box) told.push_back(one.text);
        ASSERT_EQ(told.size(), 2u);
        EXPECT_EQ(told[0], Text(text::WrongExtension) + " (bvh). " +
                               Text(figure ? text::FigureFileWanted : text::MotionFileWanted));
        EXPECT_NE(told[1].find(Text(text::FileUnusable) + "\n" + Text(text::FileMissingOrInUse)),
                  std::string::npos);
    }
}

TEST_F(FileDialogsOfRigs, SaveAndOpenFigures) {
    KavMaster &model = MakeRig({.height = 120, .forearmTwists = 2}), &rig = MakeRig();
    EnterFigureMode(model);
    const RigImage before(model, 0, 0);
    User::ChooseFile({folder + "/small"});
    EXPECT_EQ(model.SaveFileDlg(), 1);
    ExpectSame(before, RigImage(model, 0, 0));

    EnterFigureMode(rig);
    const float height = rig.GetHeight();
    // Opens the same figure with one choice pressed in the panel and returns the height the rig
    // has afterwards.
    const auto load = [&](int choice) {
        User::ChooseFile({folder + "/small.fig"}, 1, [choice](HWND panel) { User::Press(panel, choice); });
        rig.LoadFileDlg();
        return rig.GetHeight();
    };
    // This has to come before the other choice, which changes the height.
    EXPECT_EQ(load(figure_file_panel::OnlyTwistLinks), height);
    EXPECT_NEAR(load(figure_file_panel::WithoutTwistLinks), model.GetHeight(), 1e-3f);
    EXPECT_EQ(FigureFilePath, folder + "/small.fig") << "for new rigs";
}

TEST_F(FileDialogsOfRigs, OpenSeveralFilesForNoRig) {
    MakeRig();  // the texts are there
    std::vector<std::string> paths;
    // Empty files will do, because the dialog returns their paths without loading them.
    for (const char* name : {"/a.kav", "/b.kav", "/c.bvh"}) {
        paths.push_back(folder + name);
        std::fclose(OpenFile(paths.back().c_str(), "w"));
    }
    FileDialogs& dialogs = GetFileDialogs();
    User::ChooseFile(paths, 3,
                     [](HWND panel) { EXPECT_FALSE(User::Press(panel, motion_open_panel::MatchStructure)); });
    EXPECT_EQ(ShowMultiFileOpenDialog(MultiFileKind::MotionAndCapture, CaptureHistory, motionLoadOptions),
              paths);
    EXPECT_EQ(dialogs.FileDialogRecord.lpstrFile, dialogs.CurrentFilePath) << "room for one name again";
    // The name alone is enough, as the dialog comes back to the folder of the last choice.
    User::ChooseFile({"b.kav"}, 3);
    EXPECT_EQ(ShowMultiFileOpenDialog(MultiFileKind::MotionAndCapture, CaptureHistory, motionLoadOptions),
              std::vector{paths[1]});
    // No answer is queued, so an empty list has to come back.
    EXPECT_TRUE(
        ShowMultiFileOpenDialog(MultiFileKind::MotionAndFootsteps, MotionHistory, motionLoadOptions).empty())
        << "cancelled";
    // The dialog before used filter 3; this one, with another history, has gone back to the first.
    EXPECT_EQ(dialogs.FileDialogRecord.nFilterIndex, 1);
    User::ChooseFile({"a.kav"});
    EXPECT_EQ(ShowTypedOpenDialog("kav", folder.c_str(), "Motion"), paths[0]);

    // One call uses up three answers: a wrong type, then an existing file that may not be replaced
    // without a yes, and at last a new name, which gets its extension.
    User::ChooseFile({folder + "/c.bvh"});
    User::ChooseFile({paths[0]});  // no answer to the question: not replaced
    User::ChooseFile({folder + "/mix"});
    EXPECT_EQ(ShowMixerMotionSaveDialog(core->MainWindow(), true), folder + "/mix.kav");
}

}  // namespace
