// Motion flows from scripts.
#include <cstring>
#include <utility>

#include "kavel/motionflow/moflow.h"
#include "platform/host/core/scene_time.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;
using MotionFlowValues = RigScriptTest;

// Runs one flow from empty to almost empty. The variables walk, run, t, s and other are carried
// from step to step, so the steps can't be reordered.
TEST_F(MotionFlowValues, EditClipsTransitionsAndScripts) {
    Use(MakeMovingRig());
    Run("flow = com.motionFlow");
    // A flow lists its newest clip first, so run, made second as Clip2, comes before walk; scripts
    // are listed the same way, which makes s number 2 once other exists. Positions drop their
    // fractions, 12.7 to 12.0. Adding the same transition twice with false leaves one. The script
    // runs walk, run; inserting run at 1 gives run, walk, run and makes the missing transition
    // from run to walk. Deleting walk takes s with it, which used it, but not other.
    const std::pair<const char*, const char*> STEPS[] = {
        {"flow", "#Vertical/Horizontal/Turn MotionFlow"},
        {"#[flow.activeScript, flow.startFrame, flow.endFrame]", "#[undefined, 0, 0]"},
        {"walk = newSnippet flow \"walk.kav\" [-5, 2] load:false; run = newSnippet flow \"run.kav\" [5, 2] "
         "load:false; "
         "flow.snippets",
         "#[MoFlowSnippet : #Clip2, MoFlowSnippet : #Clip1]"},
        {"walk.clipName = \"walk\"; walk.start = 10; walk.pos = [12.7, 3.2]; #[walk.start, walk.pos, walk]",
         "#[10, [12.0, 3.0], MoFlowSnippet : #walk]"},
        {"run.clipName = \"walk\"", "1: A clip needs a name that no other clip has: walk"},
        {"walk.pos = [-1, 4]", "1: <mfsnippet>.pos cannot have -ve coordinate values"},
        {"walk.randomStartProbability = 101",
         "1: The value of randomStartProbability must lie between 0 and 100"},
        {"walk.transitions = 1", "1: This property can only be read: #transitions"},
        {"t = addTransition walk run false; addTransition walk run false; #[t, walk.transitions.count]",
         "#[MoFlowTransition : walk -> Clip2, 1]"},
        {"addTranInfo t; t.tranInfos[2].length = 3; t.tranInfos[2].easeTo = 0.25; "
         "#[t.tranInfos[2].length, t.tranInfos[1].length, t.tranInfos[1] == t.tranInfos[2]]",
         "#[3, 0, false]"},
        {"deleteTranInfo t 2", "1: There is nothing with the number 2"},
        {"superClassOf t.tranInfos[1]", "Value"},
        {"deleteTranInfo t 0; deleteTranInfo t 0; t.tranInfos.count", "1"},
        {"s = addScript flow \"steps\"; addSnippet s walk; addSnippet s run; insertSnippet s run 1; "
         "s.snippets",
         "#[MoFlowSnippet : #Clip2, MoFlowSnippet : #walk, MoFlowSnippet : #Clip2]"},
        {"#[flow.activeScript, run.transitions]", "#[undefined, #[MoFlowTransition : Clip2 -> walk]]"},
        {"insertSnippet s run 3", "1: There is nothing with the number 3"},
        {"deleteSnippet s run; #[s.snippets.count, s.tranIndices]", "#[2, #[1, 1]]"},
        {"other = addScript flow \"other\"; addSnippet other run; flow.activeScript = s; "
         "#[getScriptIndex flow s, flow.activeScript]",
         "#[2, MoFlowScript: #steps]"},
        {"deleteSnippet flow walk; flow.scripts", "#[MoFlowScript: #other]"},
        {"walk", "<Snippet (deleted)>"},
        {"t", "<Transition (deleted)>"},
        {"s", "<Script (deleted)>"},
        {"s.name = \"again\"", "1: "},
    };
    // Only as many characters as the answer has are compared, so "1: " in the last step asks for
    // some error and leaves its wording open.
    for (const auto& [script, answer] : STEPS)
        EXPECT_EQ(Run(script).substr(0, strlen(answer)), answer) << script;
}

// Clips and scripts of one flow may not be used in another, even though script variables make them
// easy to mix up.
TEST_F(MotionFlowValues, TakeNoClipsOfOtherRigsAndLoseThoseThatAreDeleted) {
    Use(MakeMovingRig());
    Run("other = com.motionFlow; theirs = newSnippet other \"run.kav\" [5, 2] load:false; foreign = addScript other \"two\"");
    Use(MakeRig());
    // The newest clip comes first, so after a, b and c are made in turn, a is number 3 and c is
    // number 1.
    Run("flow = com.motionFlow; steps = addScript flow \"steps\"\n"
        "for n in #[\"a\", \"b\", \"c\"] { x = newSnippet flow \"walk.kav\" [5, 2] load:false; x.clipName = n }\n"
        "a = flow.snippets[3]; b = flow.snippets[2]; c = flow.snippets[1]\n"
        "for x in #[a, b, c] { addSnippet steps x }; t = addTransition a b true");
    // Holds both flows, so that a refused step is seen to leave not only this rig's flow alone but
    // also the one its argument came from.
    const std::string before = Run("#[steps.snippets, a.transitions, other.scripts, other.snippets]");
    for (const char* step : {"addSnippet steps theirs", "insertSnippet steps theirs 1",
                             "addTransition a theirs true", "t.toSnippet = theirs", "t.fromSnippet = theirs",
                             "deleteSnippet flow theirs", "deleteScript flow foreign"}) {
        // The first 32 characters end within the word "number", so the comparison doesn't depend
        // on which number the message names.
        EXPECT_EQ(Run(step).substr(0, 32), "1: There is nothing with the num") << step;
        EXPECT_EQ(Run("#[steps.snippets, a.transitions, other.scripts, other.snippets]"), before) << step;
    }
    // Two transitions to one clip, and one that another clip is said to be the source of.
    Run("addTransition a c true; t.toSnippet = c; u = addTransition b a true; u.fromSnippet = c; deleteSnippet flow c");
    // The transition from a to b had been turned to c, so deleting c leaves a with none. The one
    // made from b to a stays in b's list and names b as its source again, not the deleted c.
    EXPECT_EQ(Run("#[a.transitions, b.transitions]"), "#[#[], #[MoFlowTransition : b -> a]]");
}

// Way 2 of three; the first is deleted.
TEST_F(MotionFlowValues, KeepTheWaysOfTransitionsThatScriptsPlay) {
    MoFlow& flow = *Use(MakeRig()).sources.moflow;
    Run("flow = com.motionFlow; a = newSnippet flow \"walk.kav\" [5, 2] load:false; t = addTransition a a true\n"
        "addTranInfo t; addTranInfo t; s = addScript flow \"s\"; addSnippet s a; addSnippet s a");
    // In the records ways count from 0, in scripts from 1. Way 2 is therefore the third; with the
    // first deleted it becomes 1 and the script reads 2. The other clip was on way 0 and still
    // reads 1.
    flow.scripts[0]->items[0].tranIndex = 2;
    EXPECT_EQ(Run("deleteTranInfo t 0; s.tranIndices"), "#[2, 1]");
    // Into another clip, or with a transition made anew, it goes the first way.
    EXPECT_EQ(Run("addSnippet s a; b = newSnippet flow \"run.kav\" [5, 2] load:false; s.tranIndices"),
              "#[2, 1, 1]");
    // The new clip comes right after the first one, which now leads into b and not into a, so its
    // 2 falls back to 1.
    EXPECT_EQ(Run("insertSnippet s b 2; s.tranIndices"), "#[1, 1, 1, 1]");
    // Way 1 of the third clip reads as 2 in a script. When an earlier clip is deleted, the 2 has
    // to move along with its clip to second place; once its transition is deleted and made anew,
    // it becomes 1.
    flow.scripts[0]->items[2].tranIndex = 1;
    EXPECT_EQ(Run("deleteSnippet s 1; s.tranIndices"), "#[1, 2, 1]");
    EXPECT_EQ(Run("deleteTransitionsTo a a; addTransition a a true; s.tranIndices"), "#[1, 1, 1]");
}

// Shares a flow whose active script plays the same saved walk twice. The tests below also read
// walk.kav from the temporary folder by that name, so it has to stay the same in both places.
class PlayedFlow : public RigScriptTest {
  protected:
    // With a walk that goes over into another.
    KavMaster& MakeFlow(KavMaster& rig) {
        // The walk comes from a rig of its own, so the given rig gets the motion through its flow
        // and not as its own keys. The file must be saved before the clips are made, and Use(rig)
        // has to come before com is used again.
        Use(MakeWalkingRig(6));
        const std::string file = testing::TempDir() + "walk.kav";
        Run("kavel.saveKavFile com \"" + file + "\"");
        Use(rig);
        Run("flow = com.motionFlow; steps = addScript flow \"steps\"; flow.activeScript = steps\n"
            "for i in range 1 2 { addSnippet steps (newSnippet flow \"" +
            file +
            "\" [20, 20]) }\n"
            "computeAnimation flow");
        return rig;
    }
};

TEST_F(PlayedFlow, IsWorkedOutBesideWhatTheRigShows) {
    KavMaster& rig = MakeRig();
    Use(rig);
    const RigImage before(rig);
    MakeFlow(rig);
    // Working out the flow must not change what the rig shows; that comes only with motion mode.
    ExpectSame(before, RigImage(rig));

    const auto place = [&] { return PlaceOf(rig.GetNode(part::Spine, 0)); };
    Run("com.motionMode = true");
    const Point3 first = place();
    // The start is moved while the mixer drives the rig. Back in motion mode the whole way has to
    // be shifted by just these 50, with nothing kept from what was shown before.
    Run("com.mixerMode = true; steps.startPos = [0, 50, 0]; computeAnimation flow; com.motionMode = true");
    EXPECT_LT(Length(place() - first - Point3(0, 50, 0)), 0.01f);
}

TEST_F(PlayedFlow, TakesBackEachEdit) {
    MakeFlow(MakeRig());
    EXPECT_EQ(Run("steps.startPos = [0, 50, 0]; undo(); steps.startPos"), "[0.0, 0.0, 0.0]");
    EXPECT_EQ(Run("addSnippet steps flow.snippets[1]; undo(); steps.snippets.count"), "2");
    // The three changes are one undo step, and afterwards the body type is 0 with one script,
    // which adds up to 1. Had only the last change been taken back, the sum would be 2 + 0.
    EXPECT_EQ(
        Run("within undo:\"Both\" { com.bodyType = 2; deleteScript flow steps; com.bodyType = 3 }; undo()\n"
            "com.bodyType + flow.scripts.count"),
        "1")
        << "one step for all";
}

TEST_F(PlayedFlow, HasClipsThatEndWithinTheirMotionButNotBeforeTheyBegin) {
    MakeFlow(MakeRig());
    // An end beyond the motion is cut back to its last frame and not refused.
    EXPECT_EQ(Run("c = flow.snippets[1]; last = c.end; c.end = last + 50; c.end == last"), "true");
    // An end set before the start takes the start along: with 40 to begin with, an end of 30 makes
    // both 30.
    EXPECT_EQ(Run("c = flow.snippets[1]; c.start = 40; c.end = 30; #[c.start, c.end]"), "#[30, 30]");
}

// A loaded file replaces the rig's own motion. The flow is kept apart from that, so it has to look
// the same when motion mode is switched on again.
TEST_F(PlayedFlow, StaysWhenAMotionIsLoaded) {
    KavMaster& rig = MakeFlow(MakeRig());
    Run("com.motionMode = true");
    const SeenMotion before(rig);
    Run("com.motionMode = false");
    ASSERT_EQ(Run("kavel.loadKavFile com \"" + testing::TempDir() + "walk.kav\""), "true");
    Run("com.motionMode = true");
    ExpectScaled(SeenMotion(rig), before, 1, 0.01f);
}

// Clips are fitted to its figure, not to what its limbs reach for.
TEST_F(PlayedFlow, IsTheSameOnARigThatHoldsSomething) {
    KavMaster& free = MakeFlow(MakeRig({.height = 150}));
    Run("com.motionMode = true");
    // The rigs have the same height and differ just in what the foot holds, so the motion of the
    // free one can serve as the measure.
    const SeenMotion expected(free, 0, 120);
    KavMaster& rig = Use(MakeRig({.height = 150}));
    // osObject goes to the limb that is selected at that moment, so the foot is selected right
    // before and let go right after. The planted key then ties it to the ball.
    Run("foot = kavel.getNode com #rleg link:3; ball = newBox [9, 9, 9]; ball.position = [30, 40, 60]\n"
        "foot.selected = true; com.osObject = ball; foot.selected = false\n"
        "within animate:true time:0f { kavel.setPlantedKey foot }");
    // The foot is tied before the flow is worked out; fitting the clips to the limbs as they stand
    // would pick up the ball here.
    MakeFlow(rig);
    Run("com.motionMode = true");
    ExpectScaled(SeenMotion(rig, 0, 120), expected, 1, 0.01f);
}

// The way of a rig is made of frames.
TEST_F(PlayedFlow, GoesOnAtAnotherFrameRate) {
    KavMaster& rig = MakeFlow(MakeRig());
    Run("com.motionMode = true");
    // Takes ticks, not frames, so the same second is meant whatever the frame rate: a frame is 160
    // ticks at 30 per second and 200 at 24.
    const auto placeAt = [&](int t) {
        return rig.GetNode(part::Horizontal, 0)->WorldMatrix(t).Translation();
    };
    std::vector<Point3> before;
    for (int second = 1; second < 6; ++second) before.push_back(placeAt(second * 4800));
    // The frames no longer fall on the same ticks, so the places may differ a little; 5 units are
    // allowed.
    SetFrameRate(24);
    for (int second = 1; second < 6; ++second)
        EXPECT_LT(Length(placeAt(second * 4800) - before[second - 1]), 5) << second;
    // The frame rate belongs to the scene and not to the rig, so it is put back for whatever runs
    // next.
    SetFrameRate(30);
}

// Clips follow the figure.
TEST_F(PlayedFlow, TakesBackAnotherFigure) {
    KavMaster& rig = MakeFlow(MakeRig());
    // The mixer needs a clip as well, or mixer mode would have nothing to fit to the new figure.
    Run("appendTrackgroup com.mixer; appendClip (getTrack (getTrackgroup com.mixer 1) 1) \"" +
        testing::TempDir() + "walk.kav\" true 0f");
    const std::pair<std::string, std::string> MODES[] = {{"com.motionMode", "120.0"},
                                                         {"com.mixerMode", "90.0"}};
    for (const auto& [mode, height] : MODES) {
        SCOPED_TRACE(mode);
        Run(mode + " = true");
        // Height can be changed only in figure mode, which replaces the mode being tested, so the
        // step ends by switching that one on again. All of it is one undo step and has to be taken
        // back together, motion included.
        ExpectStepUndoable(rig, [&] {
            Run("within undo:\"Smaller\" { com.figureMode = true; com.height = " + height +
                "; com.figureMode = false; " + mode + " = true }");
        });
    }
}

}  // namespace
