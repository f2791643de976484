// Clips and their sources as a user handles them: in the reservoir window, and with the commands of the mixer
// editor. Each is one undo step that brings everything back.
#include <array>
#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/commands/clip_commands.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/clip_replacement.h"
#include "kavel/mixer/sources/file_group_dialogs.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/sources/reservoir_window.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/resources.h"
#include "platform/host/edit/hold.h"
#include "platform/host/host_user.h"
#include "platform/windows/controls.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Drives the reservoir window and the mixer's commands the way a user would, and compares the text
// that State() makes of sources and clips before and after. Each test starts from a transition
// track with three clips of one walking rig's file, the first of them selected, and a second file,
// run, to bring in. Answers to file choosers and dialogs are set up before the command that opens
// them. Undo, redo and cancelling are judged by State() and by the number of steps that the hold
// has made. The files lie in a folder named after the test, which goes again at the end.
class ClipSourceCommands : public RigTest {
  protected:
    void SetUp() override {
        RigTest::SetUp();
        std::filesystem::create_directories(folder);
        // The second rig is the one shown and edited. This one only supplies a file whose motion
        // differs from walk, so that replacing or reading again shows in State().
        KavMaster& runner = MakeWalkingRig(10);
        run = Save(runner, "run");
        rig = &MakeWalkingRig(6);
        walk = Save(*rig, "walk");
        ShowKavelInMixer(GetMixerMain(), *rig);
        Track().SetTrackType(kTransitionTrack);
        // The clips alternate between the rows: the tests find them as rowA[0], rowB[0] and
        // rowA[1], in this order in time. A fatal failure here keeps the test's body from running.
        for (int i = 0; i < 3; ++i) ASSERT_TRUE(Track().AppendClip(walk.c_str(), 1, 0));
        Track().selected = 1;
        Track().rowA[0]->selected = 1;
    }
    void TearDown() override {
        RigTest::TearDown();
        std::filesystem::remove_all(folder);
    }

    Mixer& Mix() { return *rig->sources.mixer; }
    MXtrack& Track() { return *Mix().trackgroups[0]->tracks[0]; }
    std::string Save(KavMaster& master, const std::string& name) {
        const std::string path = folder + "/" + name + ".kav";
        EXPECT_TRUE(master.SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
        return path;
    }
    HWND OpenWindow() {
        HandleCommand(GetMixerMain(), mixer_window::Reservoir);
        return User::Find(reservoir_window::Dialog);
    }
    // Holds names, end times, trims and global times only. Selections, transition points and
    // weight curves don't appear, so a test that cares about those has to look at the clips
    // themselves.
    std::string State() {
        std::ostringstream text;
        for (const auto& group : GetReservoir().motionGroups) {
            text << group->file.FileName() << ' ' << group->loadOption1 << '\n';
            for (const auto& source : group->sources)
                text << "  " << source->name << " to " << GetMotionEndTime(*source->motion) << '\n';
        }
        // A source's name is followed by " to " in the list above and by its trim here. That is
        // why "stroll 0-" in the rename case can only be found if a clip shows the new name too.
        for (const auto& row : {&Track().rowA, &Track().rowB})
            for (const auto& clip : *row)
                text << clip->source->name << ' ' << clip->trimstart << '-' << clip->trimend << " at "
                     << clip->globstart << '-' << clip->globend << '\n';
        return text.str();
    }

    const std::string folder =  // tests run side by side
        testing::TempDir() + testing::UnitTest::GetInstance()->current_test_info()->name();
    std::string walk, run;
    KavMaster* rig = nullptr;
};

// Runs every command through the same cycle of do, undo and redo. The cases share one scene, so
// each must end in the state that it began with.
TEST_F(ClipSourceCommands, AreOneUndoStepEach) {
    const HWND window = OpenWindow();
    ASSERT_TRUE(window);
    MixerMain& editor = GetMixerMain();
    // The inner function copies the button, since it runs long after this call's parameter is
    // gone.
    const auto press = [&](int button) { return [=] { EXPECT_TRUE(User::Press(window, button)); }; };
    // Registers what to do once the dialog opens; nothing happens until then. The rows are copied
    // for the same reason as above. Without rows the dialog is confirmed with whatever it has
    // selected.
    const auto accept = [](int dialog, std::vector<int> rows = {}) {
        User::InDialog(dialog, [=](HWND opened) {
            if (!rows.empty()) {
                EXPECT_TRUE(User::Select(opened, reservoir_window::List, rows));
            }
            EXPECT_TRUE(User::Press(opened, 1));
        });
    };
    // The rows of the reservoir window: the file, its source.
    struct Case {
        const char* name;
        // Row 0 is the file and row 1 its source, so {0} and {1} send the same button down
        // different paths: replacing a file expects run.kav, replacing a source expects
        // run_Ground_1.
        std::vector<int> rows;
        std::function<void()> prepare, act;
        const char* result;  // what then stands in the state
    };
    const std::string saved = folder + "/saved.kav", mix = folder + "/saved.mix";
    // Where the expected text stands in the state beforehand as well, as "walk" does for reading
    // again, it proves only that the entry survived; that something happened is then shown by the
    // comparison of the two states. A new case must leave State() unchanged in its preparation.
    const Case cases[] = {
        {"add files", {}, [&] { User::ChooseFile({run}); }, press(reservoir_window::AddFiles), "run.kav"},
        {"read again",
         {0},
         [&] { std::filesystem::copy_file(run, walk, std::filesystem::copy_options::overwrite_existing); },
         press(reservoir_window::ReadAgain),
         "walk"},
        {"replace a file",
         {0},
         [&] { User::ChooseFile({run}); },
         press(reservoir_window::ReplaceFile),
         "run.kav"},
        {"replace a source",
         {1},
         [&] { User::ChooseFile({run}); },
         press(reservoir_window::ReplaceFile),
         "run_Ground_1"},
        {"save a source",
         {1},
         [&] { User::ChooseFile({saved}); },
         press(reservoir_window::SaveFileAs),
         "saved"},
        {"save sources into a folder",
         {1},
         [&] {
             // The dialog saves into this folder, and the edited label becomes the file's name:
             // "copy" gives copy.kav.
             GetReservoir().saveFolder = folder;
             User::InDialog(save_sources_dialog::Dialog, [](HWND dialog) {
                 EXPECT_TRUE(User::EditLabel(dialog, reservoir_window::List, 1, "copy"));
                 EXPECT_TRUE(User::Press(dialog, save_sources_dialog::Save));
             });
         },
         press(reservoir_window::SaveAsFiles),
         "copy.kav"},
        {"delete", {1}, [] {}, press(reservoir_window::DeleteSelected), "walk.kav"},
        {"rename a source",
         {},
         [] {},
         [&] { EXPECT_TRUE(User::EditLabel(window, reservoir_window::List, 1, "stroll")); },
         "stroll 0-"},
        {"add clips from files",
         {},
         [&] { User::ChooseFile({run}); },
         [&] { HandleCommand(editor, mixer_menu::NewClipsFromFiles); },
         "run"},
        {"add clips from the reservoir",
         {},
         [&] { accept(add_reservoir_files_dialog::Dialog, {0}); },
         [&] { HandleCommand(editor, mixer_menu::NewClipsFromReservoir); },
         "walk"},
        {"replace clips with a file",
         {},
         [&] {
             // The command asks for the file and then opens its dialog, so both answers have to be
             // ready before it starts.
             User::ChooseFile({run});
             accept(replace_clips_dialog::Dialog);
         },
         [&] { HandleCommand(editor, mixer_menu::ReplaceByFile); },
         "run"},
        {"a rig's own motion",
         {},
         [&] {
             User::InDialog(own_motion_dialog::Dialog, [&](HWND dialog) {
                 EXPECT_TRUE(User::Select(dialog, own_motion_dialog::Rigs, {0}));
                 EXPECT_TRUE(HostUser::Return(dialog, own_motion_dialog::File, saved));
                 EXPECT_TRUE(User::Press(dialog, 1));
             });
         },
         [&] { HandleCommand(editor, mixer_menu::PutIntoAnotherFile); },
         "saved"},
        {"load a mix",
         {},
         [&] {
             // The mix is saved while it has a fourth clip, which is then undone. Loading it
             // therefore changes the track from three clips to four, and the state from before the
             // preparation still holds.
             Track().AppendClip(run.c_str(), 1, 0);
             EXPECT_TRUE(Mix().SaveMixFile(mix.c_str()));
             theHold.Undo();
         },
         [&] { EXPECT_TRUE(Mix().LoadMixFile(mix.c_str(), 1)); },
         "run"},
        {"a clip to a file",
         {},
         [&] { User::ChooseFile({saved}); },
         [&] { HandleCommand(editor, mixer_menu::SaveMotionAsPlayed); },
         "saved"},
        {"a transition to a file",
         {},
         [&] {
             // Makes the command work on the transition after the first clip. The loop clears this
             // again, as undo isn't relied on for it.
             Track().rowA[0]->transitionSelected = 1;
             User::ChooseFile({saved});
         },
         [&] { HandleCommand(editor, mixer_menu::SaveMotionAsClip); },
         "saved"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const std::string before = State();
        User::Select(window, reservoir_window::List, c.rows);
        c.prepare();
        // Read after the preparation, which may make steps of its own, as loading a mix does with
        // its extra clip.
        const unsigned steps = theHold.StepsMade();
        c.act();
        const std::string after = State();
        EXPECT_NE(after, before);
        EXPECT_NE(after.find(c.result), std::string::npos) << after;
        // Exactly one more: a command that split its work into two steps would need two undos, and
        // one that made none couldn't be taken back.
        EXPECT_EQ(theHold.StepsMade(), steps + 1);
        theHold.Undo();
        EXPECT_EQ(State(), before);
        // Redo must lead to the very same text, not merely to some changed state. The undo after
        // it gives the next case its starting point.
        theHold.Redo();
        EXPECT_EQ(State(), after);
        theHold.Undo();
        // Several cases save to this path, and each should find it free. Removing a file that
        // isn't there is no error.
        std::filesystem::remove(saved);
        Track().rowA[0]->transitionSelected = 0;
    }
}

TEST_F(ClipSourceCommands, MakeAMotionThatCanBeRepeatedOfATransition) {
    Track().rowA[0]->transitionSelected = 1;
    User::ChooseFile({folder + "/loop.kav"});
    HandleCommand(GetMixerMain(), mixer_menu::SaveMotionAsClip);
    SkeletonRecord& loop = Track().rowB[0]->Motion();
    // Makes sure that the clip now plays the saved file; otherwise the feet compared below would
    // be those of the old walk.
    ASSERT_NE(Track().rowB[0]->source->name.find("loop"), std::string::npos);
    // Evaluating writes the posture into the record itself, so the positions are returned as
    // copies. References would both show the last time evaluated.
    const auto feetAt = [&](int t) {
        EvaluatePosture(loop, t);
        return std::array{loop.legs[0].current.endPosition, loop.legs[1].current.endPosition};
    };
    const auto first = feetAt(0), last = feetAt(GetMotionEndTime(loop));
    // A distance between foot positions, not a time: each foot may end up to just under 3 units
    // from where it began.
    constexpr float kHalfAFrame = 3;  // the clips don't lie on whole ones
    for (int leg : {0, 1}) EXPECT_LT(Distance(first[leg], last[leg]), kHalfAFrame) << leg;
}

TEST_F(ClipSourceCommands, LeaveTransitionsWhenAClipTakesItsSourcesLength) {
    // The second pass goes on from the clips as the first one left them, so lengths and starts are
    // measured anew each time.
    for (const bool keepsLength : {false, true}) {
        MXclip &clip = *Track().rowB[0], &next = *Track().rowA[1];
        // Moves the selection to the middle clip, which has a transition on both sides.
        Track().rowA[0]->selected = 0;
        clip.selected = 1;
        clip.SetTrimTimes(clip.trimstart, clip.trimend / 2);
        clip.ScaleClip(0.5f);
        // Moves by an offset: with an in point of 800 and a next clip that starts at 2000 it is
        // -1200. The next clip then begins right where this one comes in, leaving it hardly any
        // time of its own.
        next.MoveClip(clip.GlobalInpoint() - next.globstart);
        // The span of both clips together, from where this one comes in to where the next goes
        // out. Take it after the trimming, scaling and moving and before the command, or there is
        // nothing to compare with.
        const int start = clip.globstart, length = next.GlobalOutpoint() - clip.GlobalInpoint();
        ResetSelectedClipsToSource(GetMixerMain(), keepsLength, false, false);
        // The tolerance is one frame of 160 ticks.
        EXPECT_NEAR(clip.globstart, start, 160) << keepsLength;
        // The transition must start in the second half: for a clip 3200 long, 1700 passes and 1600
        // doesn't.
        EXPECT_GT(2 * clip.transInpt, clip.globend - clip.globstart) << "all of it plays";
        EXPECT_NEAR(next.GlobalOutpoint() - clip.GlobalInpoint(), length, 160) << keepsLength;
    }
}

TEST_F(ClipSourceCommands, GiveTheFilesLengthToTheSelectedClip) {
    // These options are shared by the whole program. The dialog is merely confirmed, so they
    // decide the outcome, and they are set back below for the tests that follow.
    clipReplacement = {.scope = ClipsOfSource, .length = TakeSourceLength};
    User::ChooseFile({run});
    User::InDialog(replace_clips_dialog::Dialog, [](HWND dialog) { EXPECT_TRUE(User::Press(dialog, 1)); });
    HandleCommand(GetMixerMain(), mixer_menu::ReplaceByFile);
    clipReplacement = {};
    Track().ForEachClip([&](const MXclip& clip) {
        // All three clips change to the new file, as the scope asks, although only the first is
        // selected.
        EXPECT_EQ(clip.source, Track().rowA[0]->source);
        // Holds in both directions: the selected clip must be as long as its source, and the
        // others must not be. The weight curve below is split the same way, with keys left only in
        // the clips that weren't selected.
        EXPECT_EQ(clip.globend - clip.globstart == clip.orgend - clip.orgstart, clip.selected != 0);
        EXPECT_EQ(clip.weightCurve.keys.empty(), clip.selected != 0);
        EXPECT_EQ(clip.globstart % 160, 0) << "between frames";
    });
}

// No file is chosen and no dialog gets an answer, so each command is broken off where it asks.
TEST_F(ClipSourceCommands, CancelledLeaveNothingBehind) {
    const HWND window = OpenWindow();
    const std::string before = State();
    const unsigned steps = theHold.StepsMade();
    User::Select(window, reservoir_window::List, {0});
    for (int button : {reservoir_window::AddFiles, reservoir_window::ReplaceFile,
                       reservoir_window::SaveFileAs, reservoir_window::SaveAsFiles})
        EXPECT_TRUE(User::Press(window, button)) << button;
    for (int command : {mixer_menu::NewClipsFromFiles, mixer_menu::ReplaceByFile,
                        mixer_menu::PutIntoAnotherFile, mixer_menu::SaveMotionAsPlayed,
                        mixer_menu::NewClipsFromReservoir, mixer_menu::ReplaceFromReservoir})
        HandleCommand(GetMixerMain(), command);
    EXPECT_EQ(State(), before);
    // An empty undo step would leave the state equal and still be wrong, hence the count.
    EXPECT_EQ(theHold.StepsMade(), steps);
}

TEST_F(ClipSourceCommands, ChangeNothingForAFileThatIsNoMotion) {
    const std::string broken = folder + "/broken.kav";
    // The stream is a temporary and closes at the end of this statement, so the text is on disk
    // before anything reads it.
    std::ofstream(broken) << "no motion";
    const HWND window = OpenWindow();
    const std::string before = State();
    for (int button : {reservoir_window::ReplaceFile, reservoir_window::AddFiles})
        for (int row : {0, 1}) {
            // Row 0 tries the whole file and row 1 a single source. The file is chosen anew for
            // each press.
            User::Select(window, reservoir_window::List, {row});
            User::ChooseFile({broken});
            User::Press(window, button);
            EXPECT_EQ(State(), before) << row;
        }
}

TEST_F(ClipSourceCommands, NamesOfSourcesStayUnique) {
    const HWND window = OpenWindow();
    Track().AppendClip(run.c_str(), 1, 0);
    RefreshReservoirWindow(GetMixerMain());
    // A reference, so it follows the renaming below without being fetched again.
    const std::string& name = GetReservoir().motionGroups[0]->sources[0]->name;
    EXPECT_FALSE(User::EditLabel(window, reservoir_window::List, 0, "a file's row"));
    EXPECT_TRUE(User::EditLabel(window, reservoir_window::List, 1, "stroll"));
    EXPECT_EQ(name, "stroll");
    // Asks for a name that the second file's source already has; the first must keep its own.
    User::EditLabel(window, reservoir_window::List, 1, GetReservoir().motionGroups[1]->sources[0]->name);
    EXPECT_EQ(name, "stroll");
    LeavePicture(window, "reservoir");
}

TEST_F(ClipSourceCommands, TheRigsThatASourceFitsAreThoseOfTheScene) {
    const HWND window = OpenWindow();
    // Counts the lines of the information on the selected source, asked of the control each time.
    const auto lines = [&] {
        return SendMessage(GetDlgItem(window, reservoir_window::Info), LB_GETCOUNT, 0, 0);
    };
    ASSERT_TRUE(User::Select(window, reservoir_window::List, {1}));
    const LRESULT before = lines();
    theHold.Begin();
    // Done inside the hold, so that a single undo brings the node back. Nothing refreshes the
    // window here: it has to notice both changes itself.
    rig->GetNode(part::Horizontal, 0)->DeleteTarget();
    theHold.Accept("Delete");
    EXPECT_EQ(lines(), before - 1);
    theHold.Undo();
    EXPECT_EQ(lines(), before);
}

TEST_F(ClipSourceCommands, MovedFilesAreFoundOrReplaced) {
    // Gone from its folder, but among the clips of the host.
    const std::string moved = core->Folder(Interface::FOLDER_CLIPS) + "/moved walk.kav";
    // The mix stores this path. Only afterwards is the file copied to the host's folder and
    // removed here, so loading has to search for it.
    const std::string mix = folder + "/test.mix", former = Save(*rig, "moved walk");
    Track().ClearClips();
    ASSERT_TRUE(Track().AppendClip(former.c_str(), 1, 0));
    ASSERT_TRUE(Mix().SaveMixFile(mix.c_str()));
    std::filesystem::copy_file(former, moved, std::filesystem::copy_options::overwrite_existing);
    std::filesystem::remove(former);
    const auto load = [&] {
        // Without this the source would still be in memory, and the search for the file wouldn't
        // be tested. The returned clip is good only until the next load.
        GetReservoir().Clear();
        EXPECT_TRUE(Mix().LoadMixFile(mix.c_str(), 0));
        return Mix().trackgroups[0]->tracks[0]->rowA[0].get();
    };
    const MXclip* const found = load();
    EXPECT_FALSE(found->source->unloaded);
    EXPECT_EQ(found->source->file.FileName(), moved) << "it is saved so";
    // Now neither copy exists. This also cleans the host's folder, which TearDown doesn't touch.
    std::filesystem::remove(moved);
    EXPECT_TRUE(load()->source->unloaded);

    // The user is told which one, and points at another.
    std::string listed;
    // The text is copied out because its buffer ends with the handler.
    User::InDialog(missing_files_dialog::Dialog, [&](HWND dialog) {
        char text[260] = "";
        SendMessage(GetDlgItem(dialog, missing_files_dialog::List), 0x189, 0, reinterpret_cast<LPARAM>(text));
        listed = text;
        User::Press(dialog, 1);
    });
    ShowMissingMotionFiles(GetMixerMain(), Mix());
    EXPECT_EQ(listed, former);
    const HWND window = OpenWindow();
    User::Select(window, reservoir_window::List, {0});
    User::ChooseFile({walk});
    User::Press(window, reservoir_window::ReplaceFile);
    EXPECT_FALSE(Mix().UsesMissingSource());
}

// The host's list of files: one entry for each, which can be pointed at another file.
struct FileList : AssetEnumCallback {
    void TakeFile(const AssetUser& asset) override { files.push_back(asset.FileName()); }
    // With no other file given this only lists. The lists grow over several calls, while isTaken
    // tells of the latest attempt and message keeps the latest refusal.
    void TakeAccessor(IAssetAccessor& accessor) override {
        clients.push_back(accessor.GetAssetClientDesc());
        if (other.empty()) return;
        isTaken = accessor.SetAsset(IAssetManager::Get().AssetFor(other.c_str()));
        if (!isTaken) message = accessor.GetRetargetErrorMsg();
    }
    std::vector<std::string> files, clients;
    std::string other, message;
    bool isTaken = false;
};

TEST_F(ClipSourceCommands, TheHostListsAndReplacesTheirFiles) {
    FileList list;
    EnumerateReservoirFiles(list, 0);
    // Three clips play this file, yet it is listed once.
    EXPECT_EQ(list.files, std::vector<std::string>{walk});
    const std::string before = State();
    list.other = folder + "/figure.fig";
    EnumerateReservoirFiles(list, LIST_ACCESSORS);
    EXPECT_EQ(list.clients.back(), rig->GetRootName());
    EXPECT_FALSE(list.isTaken);
    // Found at position 0: the refusal must begin with the path of the file.
    EXPECT_EQ(list.message.find(list.other), 0u);
    list.other = folder + "/nowhere.kav";
    EnumerateReservoirFiles(list, LIST_ACCESSORS);
    EXPECT_FALSE(list.isTaken);
    // Both refusals, for a file of another kind and for one that doesn't exist, leave everything
    // as it was.
    EXPECT_EQ(State(), before);
    list.other = run;
    EnumerateReservoirFiles(list, LIST_ACCESSORS);
    EXPECT_TRUE(list.isTaken);
    EXPECT_NE(State().find("run.kav"), std::string::npos);
}

// A clip that became a file plays as before.
TEST_F(ClipSourceCommands, ABakedClipMovesAsItDid) {
    Track().SetTrackType(kLayerTrack);
    Track().ClearClips();
    ASSERT_TRUE(Track().AppendClip(walk.c_str(), 1, 0));
    MXclip& clip = *Track().rowA[0];
    // The offset and the scale make the clip differ from its source in start and speed, so a bake
    // that ignored either would show.
    clip.MoveClip(1600);
    clip.ScaleClip(1.5f);
    clip.selected = 1;
    // Samples three parts every 480 ticks, three frames, over the clip's present range. A clip
    // from 0 to 960 gives three times and nine points.
    const auto places = [&] {
        std::vector<Point3> found;
        for (int t = clip.globstart; t <= clip.globend; t += 480)
            for (int part : {part::Head, part::LeftArm, part::RightLeg})
                found.push_back(rig->GetNode(part, 0)->WorldMatrix(t).Translation());
        return found;
    };
    // A shared option, set back at the end.
    mixdownOptions.keyPerFrame = 1;
    for (int again : {false, true}) {  // the second time into the file that it plays already
        if (again) clip.MoveClip(1600);
        const std::vector<Point3> before = places();
        const int start = clip.globstart, end = clip.globend;
        User::ChooseFile({folder + "/baked.kav"});
        User::AnswerBox(6);  // it may be overwritten
        HandleCommand(GetMixerMain(), mixer_menu::SaveMotionAsPlayed);
        ASSERT_NE(clip.source->name.find("baked"), std::string::npos);
        // Start and end must stay, or the two lists would hold different times and couldn't be
        // compared point by point.
        EXPECT_EQ(clip.globstart, start);
        EXPECT_EQ(clip.globend, end);
        const std::vector<Point3> after = places();
        // Three points belong to each time, so index 4 is the left arm at the second one. The
        // message puts the pass right behind the index: "41" is point 4 of the second pass.
        for (std::size_t i = 0; i < before.size(); ++i)
            EXPECT_LT(Length(after[i] - before[i]), 0.5f) << i << again;
    }
    mixdownOptions.keyPerFrame = 0;
}

}  // namespace
