// Scripts mix clips.
#include <filesystem>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_main.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/script/function.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

// Gives each test a walking rig whose own motion, saved to a file, is the one clip in track 1 of
// track group 1 of its mixer. The script variables walk, mixer, group, track and clip stay set
// from one Run to the next, and the tests build on them.
class MixerValues : public RigScriptTest {
  protected:
    void SetUp() override {
        RigScriptTest::SetUp();
        KavMaster& rig = Use(MakeWalkingRig(6));
        // The name of the running test is part of the path, so tests that run side by side don't
        // write over each other's walk.
        const std::string path =
            testing::TempDir() + testing::UnitTest::GetInstance()->current_test_info()->name() + " walk.kav";
        // The file has to be there before the next script, which appends it as a clip by its path.
        Run("kavel.saveKavFile com \"" + path + "\"; walk = \"" + path + "\"");
        Run("mixer = com.mixer; appendTrackgroup mixer; group = getTrackgroup mixer 1\n"
            "track = getTrack group 1; appendClip track walk true 0f; clip = getClip track 1");
        mixer = rig.sources.mixer.get();
    }
    // Each script with its answer; an error counts from where its message is told.
    void Expect(const std::vector<std::pair<const char*, const char*>>& cases) {
        // The answer may stand anywhere in the result, so a case can name just the telling part of
        // an error. It also means that "2" is met by "12"; where the exact text matters, compare
        // with EXPECT_EQ instead.
        for (const auto& [script, answer] : cases) {
            const std::string result = Run(script);
            EXPECT_NE(result.find(answer), std::string::npos) << script << " -> " << result;
        }
    }
    // Belongs to the rig's sources; the tests only borrow it, so it is good for as long as that
    // rig lives.
    Mixer* mixer = nullptr;
};

TEST_F(MixerValues, EditWhatTheyStandFor) {
    // Setting a property through a script has to leave an undo step of its own: the first case
    // below reads false again after the Undo.
    Run("mixer.balanceMute = true");
    theHold.Undo();
    // The cases change one mixer in turn, so their order counts. The clip starts at 0, is moved to
    // 10 and scaled by 2.0, hence local 10 is global 10 + 2 * 10 = 30, and global 30 is local 10
    // again. Putting a move or a scale in between would change both answers. Track 1 has to
    // survive the attempt to delete it as the last one of its group, since the cases after that go
    // on using it.
    Expect({{"mixer.balanceMute", "false"},
            {"mixer.numTrackgroups", "1"},
            {"mixer.mixType", "#rawmix"},
            {"mixer.balancePropagation = 1.5", "must lie between 0.0 and 1.0"},
            {"mixer.balancePropagation = 0.5; mixer.balancePropagation", "0.5"},
            {"getTrackgroup mixer 2", "false"},
            {"getTrackgroup mixer 1.0", "getTrackgroup <mixer:mixer> <index:integer>"},
            {"insertTrackgroup mixer 3", "false"},
            {"group.name = \"body\"; group.name", "body"},
            {"getFilter group #lftLeg", "true"},
            {"setFilter group #lftLeg false; getFilter group #rgtLeg", "true"},
            {"getFilter group #lftLeg", "false"},
            {"getFilter group #neck", "neck"},
            {"appendTrack group #transtrack; group.numTracks", "2"},
            {"two = getTrack group 2; for i in range 1 2 { appendClip two walk true 0f }; two.numTransClips",
             "2"},
            {"two.tracktype = #layertrack; two.numClips", "1"},
            {"appendTrack group \"LayerTrack\"", "LayerTrack"},
            {"deleteTrack group 2; deleteTrack group 1", "false"},
            {"track.tracktype", "#layertrack"},
            {"track.numTransClips", "false"},
            {"track.mute = 1; track.mute", "false"},
            {"track.mute = true; track.mute", "true"},
            {"track.numClips = 3", "numClips"},
            {"appendClip track walk true -1f", "must be at least 0"},
            {"appendClip track \"/nowhere.kav\" true 0f", "false"},
            {"moveClip clip 10f; clip.globstart", "10f"},
            {"clip.scale = 0.0", "scale"},
            {"clip.globstart = clip.globend", "globstart"},
            {"scaleClip clip 2", "scaleClip <scale:float>"},
            {"scaleClip clip 2.0; clip.scale", "2.0"},
            {"localToGlobal clip 10", "30"},
            {"globalToLocal clip 30", "10"},
            {"clip.transEasein = 0.75", "must lie between 0.0 and 0.5"},
            {"clip.transFocus = #focusCom; clip.transFocus", "#focusCom"},
            {"clip.transFocus = #focuscom2", "focuscom2"},
            {"clip.transX", "host objects"},
            {"clip.orgstart = 0f", "orgstart"},
            {"SetWeightAtTime clip 20f 0.25; GetWeightAtTime clip 20f", "0.25"},
            {"GetWeight clip 100", "0.0"},
            {"SetWeight clip 1 1.01", "setWeight"},
            {"ActivateTimeWarp clip", "true"},
            {"ActivateTimeWarp clip", "false"},
            {"InsertWarpAtOrgTime clip 20f; clip.numTimeWarps", "3"},
            {"DeleteTw clip 1", "false"}});
    // Each name is printed with a # before it, so counting those signs counts the properties. A
    // property added to or taken from clips has to change the number here too.
    const std::string names = Run("getPropNames clip");
    EXPECT_EQ(std::count(names.begin(), names.end(), '#'), 20) << names;
}

// A second clip is saved with the scene, then its file is moved away before the scene is opened
// again.
TEST_F(MixerValues, GiveAClipWhoseFileIsMissingAnotherOne) {
    const std::string scene = testing::TempDir() + "missing.scene", file = testing::TempDir() + "missing.kav";
    Run("kavel.saveKavFile com \"" + file + "\"; lost = \"" + file + "\"; scene = \"" + scene + "\"");
    Run("track.tracktype = #layertrack; appendClip track lost true 0f; saveScene scene");
    // Opening the scene makes the rig anew, so it is found by its root name afterwards. The mixer
    // member still refers to the rig from before and isn't used after that.
    const std::string name = mixer->master->GetRootName();
    std::filesystem::rename(file, file + ".moved.kav");
    // With the file renamed and the reservoir emptied, the motion can't come from an earlier load
    // when the scene opens.
    GetReservoir().Clear();
    // Emptied right before the scene is opened, so that the count of exactly one entry covers
    // nothing but the opening.
    core->ClearLog();
    Run("openScene scene; com = (findNode \"" + name + "\").controller");
    // Has to stop the test when it fails, because the next line reads the first entry.
    ASSERT_EQ(core->LogEntries().size(), 1u);
    EXPECT_NE(core->LogEntries()[0].text.find(file), std::string::npos);
    // The clip stays in its track as number 2 and keeps the path of the lost file, which is how a
    // script can tell what to replace. Loading the moved file into it changes the path but adds no
    // clip, so there is still no third one.
    Expect({{"track = getTrack (getTrackgroup com.mixer 1) 1; track.numClips", "2"},
            {"clip = getClip track 2; clip.fileName == lost", "true"},
            {"loadFile clip #singleClip (lost + \".moved.kav\") true; clip.fileName", ".moved.kav"},
            {"getClip track 3", "false"}});
}

// A script variable can outlive the clip it stands for. It may still be printed then, but reading
// a property gives an error, and undoing the deletion makes the same variable work again.
TEST_F(MixerValues, KnowWhenTheirRecordIsGone) {
    const std::string before = Run("clip");
    // Begin and Accept wrap the clearing into one step, which the single Undo below takes back
    // whole.
    theHold.Begin();
    Run("clearTrack track");
    theHold.Accept("clear");
    EXPECT_NE(Run("clip").find("<MXclip"), std::string::npos);
    EXPECT_NE(Run("clip.scale").find("MXclip"), std::string::npos);
    theHold.Undo();
    // The same text as at the start shows that the old variable has found its record again,
    // without the script fetching the clip a second time.
    EXPECT_EQ(Run("clip"), before);
    EXPECT_EQ(Run("clip.scale"), "1.0");
}

// Asking twice for a mixer, by number and by node, may hand out two values. Scripts compare what
// they stand for, so these are equal, while the mixers of two nodes are not.
TEST_F(MixerValues, OfHostObjectsAreEqualWhenTheyStandForTheSame) {
    AddBox("Ball", {20, 3, 5});
    AddBox("Stick", {20, 3, 5});
    Expect({{"themixer.addTavoMixer #[findNode \"Ball\"] \"Props\"", "true"},
            {"themixer.addTavoMixer #[findNode \"Stick\"] \"Others\"", "true"},
            {"(themixer.getTavoMixer 1) == (themixer.getTavoMixer (findNode \"Ball\"))", "true"},
            {"(themixer.getTavoMixer 1) == (themixer.getTavoMixer 2)", "false"}});

    // Other plug-ins hand over nodes with their tracks.
    static NodeAndAnims listed;
    // The getter below captures nothing and hands out the address of this variable, so it has to
    // be static: that makes it reachable there and keeps it alive as long as a script may hold the
    // value.
    listed.node = AddBox("Cup", {20, 3, 5});
    define_struct_global(
        "cup", "otherPlugin", []() -> Value* { return new InterfaceValue(&listed); }, nullptr,
        "A cup's tracks.");
    // A list may hold a node together with its tracks instead of a plain node, and the mixer is
    // then found by the node alone.
    Expect({{"themixer.addTavoMixer #[otherPlugin.cup] \"Cups\"", "true"},
            {"(themixer.getTavoMixer (findNode \"Cup\")).name", "Cups"}});
}

// The ball is what the head follows, so changing its mixer concerns the rig as well. Even so, a
// single undo() has to take the count of track groups from 2 back to 1.
TEST_F(MixerValues, OfWhatARigLooksAtChangeInOneStep) {
    AddBox("Ball", {20, 3, 5});
    Expect(
        {{"com.headObject = findNode \"Ball\"; themixer.addTavoMixer #[findNode \"Ball\"] \"Balls\"", "true"},
         {"balls = themixer.getTavoMixer 1; appendTrackgroup balls; balls.numTrackgroups", "2"},
         {"undo(); balls.numTrackgroups", "1"}});
}

// Follows one mix through its stages, as mixed, as mixdown and as the rig's own motion, and
// compares where the head is at the same moment in each.
TEST_F(MixerValues, MixDownWhatTheRigThenKeeps) {
    Run("com.mixerMode = true");
    // Time is in ticks, 4800 to the second. The mixer is read again at each call, so it has to
    // outlive the clearing at the end.
    const auto place = [&] { return mixer->master->GetNode(part::Head, 0)->WorldMatrix(4800).Translation(); };
    const Point3 mixed = place();
    // Nothing has been mixed down yet, so there is nothing to copy to the rig.
    EXPECT_EQ(Run("copyMixdownToKavel mixer"), "false");
    Run("row = kavel.createCopyCollection com \"Row\"; heads = #[kavel.getNode com #head]");
    const char* const COPY = "kavel.copyKavTrack com row heads #snapNone";
    EXPECT_EQ(Run(COPY), "false");  // nobody wants to paste a track without keys
    EXPECT_EQ(Run("mixdown mixer true true 6 true 170.0"), "true");
    // From here the rig shows the mixdown. Unlike the raw mix it has keys, so the copy that was
    // refused above now works.
    Run("mixer.mixType = #mixdown");
    EXPECT_NE(Run(COPY), "false");
    // Copying a track must not switch the mixer back to the raw mix.
    EXPECT_EQ(Run("mixer.mixType"), "#mixdown");
    EXPECT_LT(Length(place() - mixed), 0.5f);
    EXPECT_EQ(Run("copyMixdownToKavel mixer"), "true");
    Run("clearMixer mixer; com.mixerMode = false");
    // The mixer is empty and its mode is off, so only the motion copied to the rig can still hold
    // the head in its place.
    EXPECT_LT(Length(place() - mixed), 0.5f);
}

// A mix is made anew each time: what belongs to the rig's own motion would be lost with it.
TEST_F(MixerValues, LeaveTheRigsOwnMotionAlone) {
    // Property settings and function calls are refused with the same words. A refused script
    // changes nothing, so the order of the scripts doesn't matter.
    Run("com.mixerMode = true");
    const std::string refused = "1: The rig's mode doesn't allow this. Leave this mode first: mixerMode";
    for (const char* script :
         {"com.gravAccel = 900", "com.dynamicsType = 1", "com.sepArmsTracks = true",
          "kavel.resetAllLimbKeys com", "kavel.createTwistPose (kavel.getNode com #larm)",
          "kavel.convertFromBuffer com", "kavel.adjustTalentPose com",
          "kavel.setRetargetRefKav com undefined"})
        EXPECT_EQ(Run(script), refused) << script;
}

TEST_F(MixerValues, AreShownInTheWindowThatScriptsOpen) {
    MixerMain& editor = GetMixerMain();
    // A mixer can be put on display before the window is open; the window then has to show it.
    Expect({{"themixer.addMixerToDisplay com", "true"}, {"themixer.toggleMixer()", "true"}});
    EXPECT_TRUE(editor.windows.window);
    EXPECT_EQ(editor.NumMixers(), 1);
    Expect({{"themixer.zoomExtents(); themixer.updateDisplay()", "true"},
            {"themixer.setAnimationRange()", "true"},
            {"themixer.removeMixerFromDisplay com", "true"}});
    EXPECT_EQ(editor.NumMixers(), 0);
    // The range is asked of the mixer itself, to check that the script has set the scene's
    // animation range to the same end.
    Interval range;
    mixer->GetMixerInterval(range);
    EXPECT_EQ(GetCOREInterface()->GetAnimRange().End(), range.End());
    // Closing and opening again within one script has to end with an open window. Messages are
    // handled before the check, so that a close which arrives late would show.
    for (const char* script :
         {"themixer.toggleMixer(); themixer.toggleMixer()", "themixer.hideMixer(); themixer.showMixer()"}) {
        Run(script);
        ProcessMessages();
        EXPECT_TRUE(editor.windows.window) << script;
    }
    // One more toggle closes the window, so that it doesn't stay open for the tests that follow.
    Run("themixer.toggleMixer()");
    ProcessMessages();
    EXPECT_FALSE(editor.windows.window);
}

}  // namespace
