// Flows come back from files, scenes and undo.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>

#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/assets.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

// Everything that is kept of a flow.
std::string Describe(const MoFlow& constFlow) {
    MoFlow& flow = const_cast<MoFlow&>(constFlow);
    // A text can be compared after a scene was opened and every object has a new address, and it
    // shows the difference when a test fails. For that reason clips and scripts are written by
    // name and not by pointer. File names are left out, so a flow whose clips were found in
    // another folder still compares equal.
    std::ostringstream text;
    // Serves the transition itself as well as the entries of its tranInfos, which have the same
    // values.
    const auto describe = [&](const TranInfo& way) {
        text << way.sourceStart << ' ' << way.destStart << ' ' << way.length << ' ' << way.sourceState
             << way.destState << ' ' << way.probability << ' ' << way.focus << ' ' << way.angle << ' '
             << way.easeFrom << ' ' << way.easeTo << ' ' << way.cost << " \"" << way.note << "\", ";
    };
    for (const auto& clip : flow.Clips()) {
        text << clip->clipName << ' ' << clip->start << '-' << clip->end << ' ' << clip->posX << ' '
             << clip->posY << clip->active << clip->randomStart << clip->randomStartProbability;
        // The number of spine keys stands for the motion. A clip whose file wasn't found counts 0,
        // so a flow with missing clips differs from a whole one.
        text << " keys " << (clip->motion ? clip->motion->spine.keys.records.size() : 0) << '\n';
        for (const auto& transition : clip->transitions) {
            text << "  to " << transition->toSnippet->clipName << ": ";
            describe(*transition);
            for (const TranInfo& way : transition->tranInfos) describe(way);
            text << '\n';
        }
    }
    for (const auto& script : flow.scripts) {
        text << script->name << ' ' << script->startPos.x << ' ' << script->startRot << ' '
             << script->startFrame << ':';
        // An item may have lost its clip and is then written as "-". The index of the way it takes
        // follows without a space, so way 1 of flow_clip reads "flow_clip1".
        for (const ScriptItem& item : script->items)
            text << ' ' << (item.snippet ? item.snippet->clipName : "-") << item.tranIndex;
        for (const auto& layer : script->layers)
            text << " layer " << (layer->script ? layer->script->name : "-");
        text << (script.get() == flow.activeScript ? " active\n" : "\n");
    }
    return text.str();
}

class FlowFiles : public RigScriptTest {
  protected:
    std::string FilePath(const char* name) { return ::testing::TempDir() + name; }

    // Two clips of one file, with transitions in both directions and two scripts, one of which
    // gets a layer. The script variables flow, a, b, t and s outlive the call, and several tests
    // go on using them in their own scripts.
    MoFlow& MakeFlow() {
        KavMaster& rig = Use(MakeMovingRig());
        const std::string path = FilePath("flow_clip.kav");
        Run("kavel.saveKavFile com \"" + path + "\"");
        // The script counts from 1 and C++ from 0: tranInfos[2], which gets the note and the angle
        // here, is the entry that tranIndex = 1 picks below. Only b is renamed, so a keeps the
        // name flow_clip that it has from its file.
        Run("flow = com.motionFlow\n"
            "a = newSnippet flow \"" +
            path +
            "\" [10, 20]\n"
            "b = newSnippet flow \"" +
            path +
            "\" [30, 40]\n"
            "b.clipName = \"the second clip\"; b.randomStartProbability = 30\n"
            "t = addTransition a b true; addTranInfo t\n"
            "t.tranInfos[2].note = \"the other way\"; t.tranInfos[2].angle = 12.5\n"
            "addTransition b a true\n"
            "s = addScript flow \"there and back\"; addSnippet s a; addSnippet s b; addSnippet s a\n"
            "s.startPos = [10, 0, 0]; s.startRot = 90; s.startFrame = 12f\n"
            "addScript flow \"another one\"; flow.activeScript = s");
        MoFlow& flow = *rig.sources.moflow;
        // Gives Describe a layer to write, so that a layer lost on the way through a file or scene
        // is noticed.
        flow.scripts[0]->AddLayer(flow.activeScript, 160);
        flow.activeScript->items[0].tranIndex = 1;
        return flow;
    }
};

TEST_F(FlowFiles, BringEverythingBack) {
    MoFlow& flow = MakeFlow();
    const std::string before = Describe(flow), path = FilePath("flow.mfe");
    EXPECT_EQ(Run("saveMoFlowFile flow \"" + path + "\""), "true");
    // The flow has to differ from the file first, or a load that did nothing would pass as well.
    Run("deleteSnippet flow 1; deleteScript flow 1");
    EXPECT_NE(Describe(flow), before);
    EXPECT_EQ(Run("loadMoFlowFile flow \"" + path + "\" quiet:false"), "true");
    EXPECT_EQ(Describe(flow), before);
    const int end = flow.GetEndFrame();

    // Without quiet:false the file is added to the flow instead of replacing it. Two clips become
    // four, the new ones stand in front, and names that are taken get a 1 behind them.
    EXPECT_EQ(Run("loadMoFlowFile flow \"" + path + "\""), "true");
    EXPECT_EQ(Run("names = #[]; for c in flow.snippets { append names c.clipName }; names"),
              "#[\"the second clip1\", \"flow_clip1\", \"the second clip\", \"flow_clip\"]");
    EXPECT_EQ(flow.GetEndFrame(), end);

    // What is no flow, or only a part of one, is refused.
    std::ifstream file(path, std::ios::binary);
    // The undamaged text is kept in memory, because the file at this path is written over again
    // and again below.
    const std::string sound{std::istreambuf_iterator<char>(file), {}};
    const std::string present = Describe(flow);
    // They range from an empty file to one cut off before its scripts or after 600 characters. The
    // last is a whole flow with one line too many, and that is refused as well.
    const std::string parts[] = {"",
                                 "a shopping list\n",
                                 "CLIPS\n",
                                 "MOFLOW_VERSION\n13\nCLIPS\n0\n",
                                 sound.substr(0, sound.find("SCRIPTS")),
                                 sound.substr(0, 600),
                                 sound + "a shopping list\n"};
    for (const std::string& part : parts) {
        std::ofstream(path, std::ios::binary) << part;
        EXPECT_EQ(Run("loadMoFlowFile flow \"" + path + "\" quiet:false"), "false") << part;
        // Loading with quiet:false would replace the flow, so a refused file must leave the four
        // clips as they were, even if it was partly readable.
        EXPECT_EQ(Describe(flow), present) << part;
    }

    // Damaged files change nothing, or bring what can be read.
    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
        // Each round starts from the whole text, so damage doesn't pile up. The seed is fixed,
        // which makes a failure come back in the next run.
        std::string text = sound;
        const std::string damage = DamageText(text, random);
        std::ofstream(path, std::ios::binary) << text;
        // Taken anew in each round, since a damaged file that could still be read has changed the
        // flow.
        const std::string former = Describe(flow);
        const bool isLoaded = flow.LoadMoFlowFile(path.c_str(), 0, 0, 1) != 0;
        // Either answer is allowed for a damaged file. Only a refusal is held to something: the
        // flow must be as it was.
        if (!isLoaded) {
            EXPECT_EQ(Describe(flow), former) << damage;
        }
    }
}

TEST_F(FlowFiles, KeepTheTransitionsOfClipsThatEndBetweenFrames) {
    MoFlow& flow = MakeFlow();
    for (int i = 0; i < flow.NumSnippets(); ++i) {
        // Less than half a frame of 160 ticks. An end at 6400 becomes 6330, between frames 39 and
        // 40, and a file that kept whole frames only would bring back another one.
        flow.GetSnippet(i)->end -= 70;  // as in a scene of another frame rate
        // The transitions follow from the clip's end, so they are worked out again before the flow
        // is described.
        flow.GetSnippet(i)->RecomputeTransitions();
    }
    const std::string before = Describe(flow), path = FilePath("flow.mfe");
    EXPECT_EQ(Run("saveMoFlowFile flow \"" + path + "\""), "true");
    EXPECT_EQ(Run("loadMoFlowFile flow \"" + path + "\" quiet:false"), "true");
    EXPECT_EQ(Describe(flow), before);
}

// Sent to somebody else, at first without one of them.
TEST_F(FlowFiles, FindTheirClipsBesideThem) {
    namespace fs = std::filesystem;
    const fs::path here = FilePath("sender"), there = FilePath("receiver");
    // What a former run left would be in the way: a folder can't be renamed to one that exists and
    // has files in it.
    for (const fs::path& folder : {here, there}) fs::remove_all(folder);
    fs::create_directories(here);
    MoFlow& flow = *Use(MakeWalkingRig(6)).sources.moflow;
    Run("flow = com.motionFlow");
    for (const char* clip : {"first.kav", "second.kav"})
        Run("path = \"" + (here / clip).string() +
            "\"; kavel.saveKavFile com path; newSnippet flow path [20, 20]");
    // Kept as a text because it is run twice, once for the sender's flow and once after loading.
    const std::string link = "addTransition flow.snippets[1] flow.snippets[2] true";
    // The transition is added after saving, so the file doesn't have it. It is in the wanted
    // description all the same, and the receiver has to add it from the clips he finds.
    Run("saveMoFlowFile flow \"" + (here / "flow.mfe").string() + "\"; " + link);
    const std::string wanted = Describe(flow);

    // From now on the paths written in the flow file lead nowhere, and a clip can only be found
    // beside that file.
    fs::rename(here, there);
    // Hides one of the two clips under a name that the flow doesn't know.
    fs::rename(there / "first.kav", there / "late");
    Run("loadMoFlowFile flow \"" + (there / "flow.mfe").string() + "\" quiet:false; " + link);
    // Each clip counts 0 or 1, so the sum says that just one of them was found.
    EXPECT_EQ(flow.GetSnippet(0)->loaded + flow.GetSnippet(1)->loaded, 1);
    EXPECT_NE(Describe(flow), wanted);
    fs::rename(there / "late", there / "first.kav");
    // The clip added last stands first, so the second in the list is the one made from first.kav.
    Run("flow.snippets[2].fileName = \"" + (there / "first.kav").string() + "\"; loadSnippetFiles flow");
    EXPECT_EQ(Describe(flow), wanted);
}

// Clips of flows and mixers are fitted to the own figure of the rig, whatever its extra tracks move just
// then.
TEST_F(FlowFiles, BringClipsThatDontDependOnExtraTracks) {
    KavMaster& rig = Use(MakeWalkingRig());
    const std::string path = FilePath("walk.kav");
    Run("path = \"" + path + "\"; kavel.saveKavFile com path");
    // Seen before there are extra tracks, so this is the plain motion that the flow and the mixer
    // have to show later.
    const SeenMotion wanted(rig, 0, 30);
    // The file was saved earlier, without the tracks. The box then moves the rig and the left leg
    // has an offset of its own while the clip is loaded, and neither may get into the clip.
    Run("ball = newBox [9, 9, 9]; kavel.createPosSubAnims com ball.controller[1] true\n"
        "kavel.setPosSubAnim com [-13, 14, -9] (kavel.getNode com #lleg link:1) false\n"
        "flow = com.motionFlow; flow.activeScript = addScript flow \"walk\"\n"
        "addSnippet flow.activeScript (newSnippet flow path [10, 20]); computeAnimation flow; com.motionMode "
        "= true");
    ExpectScaled(SeenMotion(rig, 0, 30), wanted, 1, 0.05f);
    // The same file once more, now by way of the mixer. The flow is left first, and the extra
    // tracks are switched off only after the clip was loaded with them on.
    Run("com.motionMode = false; appendTrackgroup com.mixer\n"
        "appendClip (getTrack (getTrackgroup com.mixer 1) 1) path false 0f\n"
        "com.enableSubAnims = false; com.mixerMode = true");
    ExpectScaled(SeenMotion(rig, 0, 30), wanted, 1, 0.05f);
}

// Another rig asks where it is before it is whole.
TEST_F(FlowFiles, OpenWithARigOfItsSizeThatAnotherOneHoldsOnTo) {
    KavMaster& rig = Use(MakeWalkingRig());
    const std::string walk = FilePath("walk.kav"), scene = FilePath("held.scene");
    // The right hand of the second rig holds on to the left hand of the first, which plays the
    // flow. Opening the scene therefore brings in two rigs of which one needs the place of the
    // other.
    Run("path = \"" + walk +
        "\"; kavel.saveKavFile com path\n"
        "other = (kavel.createNew 120 0 [60, 40, 0]).controller; hand = kavel.getNode other #rarm link:4\n"
        "hand.selected = true; other.osObject = kavel.getNode com #larm link:4; hand.selected = false\n"
        "within animate:true time:0f { kavel.setPlantedKey hand }\n"
        "ball = newBox [9, 9, 9]; ball.position = [4, 3, 11]; kavel.createPosSubAnims com ball.controller[1] true\n"
        "flow = com.motionFlow; flow.activeScript = addScript flow \"walk\"\n"
        "addSnippet flow.activeScript (newSnippet flow path [10, 20]); computeAnimation flow; com.motionMode = true");
    // Seen while the flow plays, before saving. After opening, the rig is fetched from the scene
    // again, as the former one is gone.
    const SeenMotion wanted(rig, 0, 30);
    ASSERT_TRUE(core->SaveScene(scene.c_str()) && core->OpenScene(scene.c_str()));
    ExpectScaled(SeenMotion(*CollectSceneRigs().front(), 0, 30), wanted, 1, 0.05f);
}

// The hand is bent for where the clip takes what it holds.
TEST_F(FlowFiles, MayHaveChangedSinceASceneWasSavedWithARigThatHoldsOn) {
    Use(MakeWalkingRig());
    const std::string walk = FilePath("walk.kav"), scene = FilePath("held.scene");
    // The first rig's walk goes into the file and is then cleared from it, so that it only stands
    // and holds. The second rig plays that file in its flow, with the foot that the first one's
    // left hand is planted on at frames 0 and 60.
    Run("path = \"" + walk +
        "\"; kavel.saveKavFile com path; kavel.clearAllAnimation com\n"
        "other = (kavel.createNew 120 0 [60, 40, 0]).controller; hand = kavel.getNode com #larm link:4\n"
        "hand.selected = true; com.osObject = kavel.getNode other #rleg link:3; hand.selected = false\n"
        "for t in #[0f, 60f] { within animate:true time:t { kavel.setPlantedKey hand } }\n"
        "flow = other.motionFlow; flow.activeScript = addScript flow \"walk\"\n"
        "addSnippet flow.activeScript (newSnippet flow path [10, 20])\n"
        "computeAnimation flow; other.motionMode = true");
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    // Writes the motion of the holding rig over the clip's file after the scene was saved. When
    // the scene is opened, the held foot goes another way than the one the saved hand keys were
    // made for.
    Run("kavel.saveKavFile com path");
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    KavMaster& holding = *CollectSceneRigs().front();
    // Asking for a place makes the rig work out its pose, and with it whatever it does about the
    // held object.
    holding.GetNode(part::LeftArm, 3)->WorldMatrix(0);  // shown
    const auto& keys = GetLimbRecordOfPart(*holding.records.record, part::LeftArm)->keys.records;
    // A copy, while keys is a reference that shows what the update below does to the same records.
    const auto shown = keys;
    // If the hand had already been bent for the changed clip, working the keys out again moves
    // none of them by more than the tolerance.
    UpdateAllIKObjectKeys(holding);
    for (size_t k = 0; k < keys.size(); ++k)
        EXPECT_LT(Distance(keys[k].endPosition, shown[k].endPosition), 0.05f) << k;
}

// In these a value may stand behind a word, on its line.
TEST_F(FlowFiles, OfFormerVersionsAreRead) {
    MoFlow& flow = *Use(MakeRig()).sources.moflow;
    // The same flow is tried in two layouts. Here values stand behind words such as CLIP,
    // TRANSITION and the clip names; in the other text nearly each has a line to itself.
    const std::string together =
        "MOFLOW_VERSION\n6\nGENERAL\n0\n2\nSNIPPETS\nCLIP walk none.kav 10\n20\n50\n0\n19680\n1\n1\nTRANSITION "
        "1\n0.5\n12640\n3040\n4000\n1\n1\n0.5\n0.5\n0\n1\n--- 0.5\n12640\n3040\n4000\n1\n1\n0.5\n0.5\n---\nCLIP "
        "run none.kav 100\n20\n50\n0\n15360\n1\n0\nSCRIPTS\n1\n0\nSCRIPT old 7 0 0\n0.5\n0\n2\nwalk 0\nrun 0\n0\n";
    std::string apart = together;
    std::replace(apart.begin(), apart.end(), ' ', '\n');
    // Splitting at every space has torn the script's start position apart as well. These five
    // characters are put back on one line, the only place where the spaces return.
    apart.replace(apart.find("7\n0\n0"), 5, "7 0 0");
    for (const std::string& text : {together, apart}) {
        std::ofstream(FilePath("old.mfe"), std::ios::binary) << text;
        // The clips name a file that this test never writes, and the flow is to be loaded
        // nevertheless.
        ASSERT_TRUE(flow.LoadMoFlowFile(FilePath("old.mfe").c_str(), 0, 0, 1)) << text;
        EXPECT_EQ(flow.activeScript->startPos.x, 7);
        EXPECT_EQ(flow.activeScript->GetTransitionFrom(0)->length, 4000);
    }
}

TEST_F(FlowFiles, GoWithTheScene) {
    const MoFlow& flow = MakeFlow();
    // The script goes from a to b and back to a, so it has to be saved with a step for which there
    // is no transition any more.
    Run("deleteTransitionsTo b a");  // that the script would play
    SetFrameRate(25);                // transitions lie between its frames
    // Described only after both changes, as the scene has to bring back the flow in just this
    // state.
    const std::string before = Describe(flow), path = FilePath("flow.scene");
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    ASSERT_EQ(rigs.size(), 1u);
    EXPECT_EQ(Describe(*rigs[0]->sources.moflow), before);
}

// A clip without legs stands as the own motion begins, which may be another one since the flow played.
TEST_F(FlowFiles, GoWithTheSceneAsTheirClipsStandBySavingIt) {
    Use(MakeRig({.legLinks = 4}));
    Run("folder = \"" + ::testing::TempDir() + "\"");
    // Each keep saves a motion and clears it, so arm.kav has arm keys and no footsteps. The flow
    // is built from arm.kav and jump.kav while the rig has no motion, and only then does run.kav
    // become its own. Saving comes before motionMode is switched on, so the flow first plays after
    // it. Run answers with the value of the last line, hence "true".
    EXPECT_EQ(
        Run("function keep file { kavel.saveKavFile com (folder + file); kavel.clearAllAnimation com }\n"
            "within animate:true time:0f { kavel.setKey (kavel.getNode com #rarm link:4) true true true }\n"
            "within animate:true time:40f { kavel.setKey (kavel.getNode com #rarm link:4) true true true }\n"
            "keep \"arm.kav\"\n"
            "for gait in #[#run, #jump] {\n"
            "    com.footstepMode = true\n"
            "    kavel.addMultipleFootprints com (kavel.getMultipleFSParams gait)\n"
            "    kavel.newFootprintKeys com\n"
            "    com.footstepMode = false\n"
            "    if gait == #run { keep \"run.kav\" } else { keep \"jump.kav\" }\n"
            "}\n"
            "flow = com.motionFlow; flow.activeScript = addScript flow \"way\"\n"
            "for file in #[\"arm.kav\", \"jump.kav\"] {\n"
            "    addSnippet flow.activeScript (newSnippet flow (folder + file) [20, 20])\n"
            "}\n"
            "kavel.loadKavFile com (folder + \"run.kav\")\n"
            "saveScene (folder + \"flow.scene\")\n"
            "com.motionMode = true"),
        "true");
    const SeenMotion played(*CollectSceneRigs().at(0));
    ASSERT_TRUE(core->OpenScene(FilePath("flow.scene").c_str()));
    Use(*CollectSceneRigs().at(0));
    // The scene was saved with the mode off, so it is switched on again before the two motions can
    // be compared.
    Run("com.motionMode = true");
    ExpectScaled(SeenMotion(*CollectSceneRigs().at(0)), played, 1, 0.05f);
}

// As after a scene was sent to somebody else.
TEST_F(FlowFiles, MayBeMissingAndFoundElsewhere) {
    const MoFlow& flow = MakeFlow();
    // Values that a newly loaded clip wouldn't have by itself. They must survive the time without
    // a file and not be reset when it is found.
    Run("a.start = a.start + 3; t.tranInfos[1].length = 4");
    const std::string before = Describe(flow), path = FilePath("sent.scene"),
                      found = FilePath("found_clip.kav");
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    // Renamed between saving and opening, so the scene asks for a file that is no longer there.
    std::filesystem::rename(FilePath("flow_clip.kav"), found);
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    MoFlow& opened = *Use(*CollectSceneRigs().front()).sources.moflow;
    EXPECT_NE(Describe(opened), before);
    // Both clips come from the one file, so both are given its new name before the loading.
    Run("flow = com.motionFlow; for clip in flow.snippets { clip.fileName = \"" + found +
        "\" }; loadSnippetFiles flow");
    EXPECT_EQ(Describe(opened), before);
}

TEST_F(FlowFiles, ComeBackByUndoAndGoAgainByRedo) {
    MoFlow& flow = MakeFlow();
    // The state at index i is the flow after i edits.
    std::vector<std::string> states = {Describe(flow)};
    // The order matters, for the edits use the variables from MakeFlow and what the earlier ones
    // left. The clip a is deleted last, as others still name it.
    for (const char* edit :
         {"t.tranInfos[2].length = 7", "deleteTranInfo t 0", "addSnippet flow.scripts[1] b",
          "deleteSnippet s a", "newSnippet flow \"x.kav\" [2, 2] load:false",
          "flow.snippets[1].clipName = \"last\"", "deleteTransitionsTo b a", "deleteScript flow 1",
          "deleteSnippet flow a"}) {
        // Wraps each edit so that it is one step to undo, however much it changes. Should the edit
        // have closed the hold itself, nothing is left to accept.
        theHold.Begin();
        const std::string answer = Run(edit);
        if (theHold.Holding()) theHold.Accept("edit");
        // An edit that didn't show in the description would make two states look alike, and the
        // walk below couldn't tell them apart.
        EXPECT_NE(Describe(flow), states.back()) << edit << answer;
        states.push_back(Describe(flow));
    }
    std::mt19937 random(3);
    int at = int(states.size()) - 1;
    for (int i = 0; i < 60; ++i) {
        // Nine edits give ten states, so the walk starts at 9. There it can only go back and at 0
        // only forwards; in between chance decides.
        const bool back = at == int(states.size()) - 1 || (at > 0 && random() % 2);
        back ? theHold.Undo() : theHold.Redo();
        at += back ? -1 : 1;
        // Stops at the first difference, because afterwards the index and the flow would be out of
        // step.
        ASSERT_EQ(Describe(flow), states[at]) << i;
    }
}

TEST_F(FlowFiles, TakeAnotherFileForAClipOrKeepTheirs) {
    MoFlow& flow = MakeFlow();
    const std::string other = FilePath("other_clip.kav"), damaged = FilePath("damaged_clip.kav");
    Run("kavel.saveKavFile com \"" + other + "\"");
    std::ofstream(damaged) << "no motion";
    // Gets the flow's files in two ways: as plain names, which it collects, or as accessors,
    // through which it puts another file in place of one.
    struct Listing : AssetEnumCallback {
        void TakeFile(const AssetUser& file) override { files.push_back(file.FileName()); }
        void TakeAccessor(IAssetAccessor& accessor) override {
            if (accessor.GetAsset().FileName() != from) return;
            // Both clips have the same file. Emptying the name after the first match leaves the
            // second clip alone.
            from = "";
            isTaken = accessor.SetAsset(IAssetManager::Get().AssetFor(to.c_str()));
            // There may be no message, and a string can't be made from a null pointer.
            message = accessor.GetRetargetErrorMsg() ? accessor.GetRetargetErrorMsg() : "";
        }
        std::vector<std::string> files;
        std::string from, to, message;
        bool isTaken = false;
    } listing;
    const auto retarget = [&](const std::string& file) {
        listing.from = flow.GetSnippet(0)->fileName.FileName();
        listing.to = file;
        flow.EnumAuxFiles(listing, LIST_ACCESSORS);
        return listing.isTaken;
    };
    const std::string before = Describe(flow);
    EXPECT_FALSE(retarget(damaged));
    EXPECT_FALSE(retarget(FilePath("clip.txt")));
    // The message begins with the path that was refused.
    EXPECT_EQ(listing.message.find(FilePath("clip.txt")), 0u);
    EXPECT_EQ(Describe(flow), before);
    EXPECT_TRUE(retarget(other));
    // The clip takes its name from the new file, although it had been given one by hand.
    EXPECT_EQ(flow.GetSnippet(0)->clipName, "other_clip");
    flow.EnumAuxFiles(listing, 0);
    // Only the first clip has changed its file. That there are just two names also shows that the
    // rounds with accessors reported none as plain files.
    EXPECT_EQ(listing.files, (std::vector<std::string>{other, FilePath("flow_clip.kav")}));
}

}  // namespace
