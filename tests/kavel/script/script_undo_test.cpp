// Scripts change a rig in a hundred ways. Each call or assignment is an undo step, unless a context is open.
#include "platform/host/edit/hold.h"
#include "tests/fixtures/rig_image.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

class ScriptedChanges : public RigScriptTest {
  protected:
    // The scripts may use rig, com and the names that are set in the loop. Those are looked up
    // before the watched step begins, so they take no part in it. What the lookup answers isn't
    // checked: a script that needs wing must be given a rig that has one.
    void ExpectAllUndoable(KavMaster& rig, std::initializer_list<const char*> scripts) {
        Use(rig);
        for (const char* script : scripts) {
            // A node that has come back has a new value.
            Run("steps = (kavel.getNode com #footprints).controller; head = kavel.getNode com #head\n"
                "hand = kavel.getNode com #larm link:4; arm = hand.controller\n"
                "foot = kavel.getNode com #lleg link:3; spine = kavel.getNode com #spine\n"
                "wing = findNode \"Kavel01 Wing\"; row = kavel.getMultipleFSParams #walk");
            SCOPED_TRACE(script);
            std::string answer;
            // The answer is carried out of the lambda because a script that stops with an error
            // may change nothing, and that could pass for a change well undone.
            ExpectStepUndoable(rig, [&] { answer = Run(script); });
            EXPECT_NE(answer.substr(0, 3), "1: ") << answer;
            // The next script shall not build on this one: keys deleted here are needed again
            // further down the list.
            theHold.Undo();
        }
    }
};

// Numbers of keys count from 1. The list mixes calls that set keys, assignments to a single key,
// deletions, and properties of the whole rig, since each of these reaches the undo system from a
// different script expression.
TEST_F(ScriptedChanges, OfAFreeMotionCanBeUndone) {
    ExpectAllUndoable(MakeMovingRig({.tailLinks = 3}),
                      {
                          "kavel.setTransform hand #pos [10, -30, 120] true",
                          "kavel.setTransform rig #pos [10, -30, 120] true",
                          "kavel.setTransform head #rotation (quat 0 0 0.1 0.99) true",
                          "within time:10f { kavel.setKey hand false false false }",
                          "within time:10f { kavel.setKey rig true true true }",
                          "within time:10f { kavel.setPlantedKey foot }",
                          "kavel.setFreeKey hand",
                          "kavel.addNewKey head.controller 12f #interpolate",
                          "(kavel.getKey head.controller 1).tension = 40",
                          "(kavel.getKey head.controller 1).time = 5f",
                          "(kavel.getKey arm 2).ikBlend = 0.5",
                          "(kavel.getKey (kavel.getVerticalControl com) 1).z = 150",
                          "delete (kavel.getKey head.controller 2)",
                          "kavel.deleteKeys arm",
                          "kavel.moveKeys arm 5f",
                          "kavel.mirror com",
                          "kavel.mirrorInPlace com",
                          "kavel.clearAllAnimation com",
                          "kavel.zeroAll spine",
                          "kavel.setEulerActive hand #zyx",
                          "kavel.createLayer com 1 \"nod\"",
                          "kavel.createTwistPose hand",
                          "com.gravAccel = 200.0",
                          "com.dynamicsType = 1",
                          "com.sepArmsTracks = true",
                      });
}

TEST_F(ScriptedChanges, ToWhatKeysClipsAndMixesAreMakeNoStep) {
    Use(MakeWalkingRig());
    // One object of each kind is kept in a variable: a key of the hand, a mixer with a track, a
    // clip that isn't loaded, a transition from this clip to itself, a script of the flow and a
    // footstep key.
    Run("key = kavel.getKey (kavel.getNode com #larm link:4).controller 2; mixer = com.mixer; appendTrackgroup mixer\n"
        "track = getTrack (getTrackgroup mixer 1) 1; flow = com.motionFlow\n"
        "walk = newSnippet flow \"walk.kav\" [5, 2] load:false; way = (addTransition walk walk false).tranInfos[1]\n"
        "flow.activeScript = addScript flow \"tour\"; step = kavel.getKey (kavel.getNode com #footprints).controller 2");
    for (const char* name : {"key.tension", "key.ikBlend", "mixer.balanceMute", "mixer.balancePropagation",
                             "track.mute", "track.transPreserveHgt", "walk.start", "walk.clipName",
                             "way.length", "way.angle", "flow.activeScript", "step.time", "step.transform"}) {
        const std::string property = name;
        // A property that can't be read would fail in the assignment too and make no step either,
        // so reading has to work first.
        ASSERT_NE(Run(property).substr(0, 3), "1: ") << Run(property);
        const unsigned steps = theHold.StepsMade();
        // The property gets the value it already has. That must not count as a step.
        Run(property + " = " + property);
        EXPECT_EQ(theHold.StepsMade(), steps) << property;
    }
    const unsigned steps = theHold.StepsMade();
    // Now the values differ, and the same kinds of objects make one step each, 4 together. So the
    // silence above comes from equal values, not from changes that are never recorded.
    for (const char* change : {"key.tension = 40", "track.mute = true", "walk.start = 3", "way.angle = 20"})
        Run(change);
    EXPECT_EQ(theHold.StepsMade(), steps + 4);
}

TEST_F(ScriptedChanges, OfAFigureMakeAStepEach) {
    Use(MakeMovingRig());
    Run("com.figureMode = true");
    // Counted after the switch to figure mode, so that a step made by the switch doesn't matter.
    // The two places differ in height alone and follow each other at once, yet they must not be
    // joined into one step.
    const unsigned steps = theHold.StepsMade();
    for (const char* place : {"[30, -60, 160]", "[30, -60, 130]"})
        Run(std::string("kavel.setTransform (kavel.getNode com #horizontal) #pos ") + place + " false");
    EXPECT_EQ(theHold.StepsMade(), steps + 2);
}

// A motion can't be saved in footstep mode, so the mode may not outlive its step.
TEST_F(ScriptedChanges, OfTheFootstepModeCanBeUndone) {
    Use(MakeWalkingRig());
    // The mode is read through a script, as the user of a script would see it, not from the
    // record.
    const auto expectMode = [&](const char* mode) { EXPECT_EQ(Run("com.footstepMode"), mode); };
    Run("com.footstepMode = true");
    theHold.Undo();
    expectMode("false");
    theHold.Redo();
    expectMode("true");
    // The way back is tried from the state that redo has left, so switching off is undone to true
    // and redone to false.
    Run("com.footstepMode = false");
    theHold.Undo();
    expectMode("true");
    theHold.Redo();
    expectMode("false");
}

// It only shows the rig elsewhere, and is no step itself.
TEST_F(ScriptedChanges, ThatAreUndoneLeaveARigOnTheSpotOrNot) {
    Use(MakeMovingRig());
    for (const char* mode : {"true", "false"}) {
        // The comparison yields the opposite of the mode: for "true" it is true == false, so the
        // rig is mirrored with the mode off, and only then is the mode switched on. Undoing the
        // mirroring must not bring back the mode it was made in.
        Run("com.inPlaceMode = " + std::string(mode) +
            " == false; kavel.mirror com; com.inPlaceMode = " + mode);
        // The second undo follows a redo, so both directions are passed. Run returns the last
        // expression, which is the mode after the step.
        for (const char* step : {"undo()", "redo()", "undo()"})
            EXPECT_EQ(Run(std::string(step) + "; com.inPlaceMode"), mode) << step;
    }
}

// Also the first track, which changes before the rig does, and modes that are shown without them.
TEST_F(ScriptedChanges, OfExtraTracksCanBeUndone) {
    AddBox("Ball", {20, 3, 5});
    KavMaster& rig = Use(MakeMovingRig({.tailLinks = 3}));
    // The key at 20f makes the ball move, so the extra track has a motion to follow.
    Run("within animate:true time:20f { (findNode \"Ball\").position = [20, 3, 15] }");
    const char* const CREATE = "kavel.createPosSubAnims com (findNode \"Ball\").controller[1] false";
    // Creating the track is tested on a rig without one. Since that is undone at the end, it has
    // to be run once more for the list below.
    ExpectAllUndoable(rig, {CREATE});
    Run(CREATE);
    ExpectAllUndoable(rig, {
                               "KavFilter.enablePosSubAnim #[hand] false",
                               "kavel.setPosSubAnim com [3, 4, 5] hand false",
                               "kavel.setPosSubAnim com [3, 4, 5] (kavel.getNode com #lleg) true",
                               "kavel.collapsePosSubAnims com true true hand",
                               "kavel.setTransform spine #rotation (quat 0 0 0.1 0.99) true",
                               "kavel.setTransform rig #pos [10, -30, 120] true",
                               "com.motionMode = true",
                               "com.figureMode = true",
                           });
}

TEST_F(ScriptedChanges, OfAnExtraTrackBringBackAPoseWithoutKeys) {
    AddBox("Ball", {20, 3, 5});
    KavMaster& rig = Use(MakeMovingRig());
    // The second assignment gives the hand a name for the track that is created later.
    Run("row = kavel.createCopyCollection com \"Row\"; hand = kavel.getNode com #larm link:4");
    Run("pose = within time:30f { kavel.copyKavPose com row #snapNone }; com.motionMode = true");
    // Links count from 0 here and from 1 in scripts, so 3 is the hand that link:4 names.
    const auto place = [&] { return rig.GetNode(part::LeftArm, 3)->WorldMatrix(0).Translation(); };
    const Point3 shown = place();
    ASSERT_EQ(Run("kavel.pasteKavPose com pose false #pstDefault false false false false"), "true");
    const Point3 posed = place();
    // The pose was taken at 30f and is pasted at another time. If it didn't differ clearly from
    // what the keys show, the last comparison would prove nothing.
    ASSERT_GT(Length(posed - shown), 1);
    Run("KavFilter.createPosSubAnim #[hand] (findNode \"Ball\").controller[1] false");
    theHold.Undo();
    // Evaluating the keys afresh would put the hand back to where it was shown before the paste;
    // the pasted place has to survive.
    EXPECT_LT(Length(place() - posed), 0.01f);
}

TEST_F(ScriptedChanges, OfWhoHoldsOnToARigLeaveItsPoseWithoutKeys) {
    // This rig is held by the other one. It gets the pose without keys, while the keys are set on
    // the foot of the second.
    KavMaster& rig = MakeMovingRig();
    Use(MakeMovingRig());
    Run("foot = kavel.getNode com #rleg link:3; foot.selected = true");
    Use(rig);
    // foot still means the second rig's foot, although com is now the first rig's controller. The
    // foot was selected before, and the first rig's hand becomes the object it holds on to.
    Run("foot.controller.rootNode.controller.osObject = kavel.getNode com #larm link:4");
    Run("for at in #[0f, 20f] { within animate:true time:at { kavel.setPlantedKey foot } }");
    const auto head = [&] { return rig.GetNode(part::Head, 0)->WorldMatrix(0).Translation(); };
    const Point3 keyed = head();
    // The last argument is false, so the turned spine exists only as a pose and would be lost if
    // the keys were evaluated again.
    Run("kavel.setTransform (kavel.getNode com #spine) #rotation (quat 0.1 -0.2 0.3 0.93) false");
    const Point3 posed = head();
    ASSERT_GT(Length(posed - keyed), 1);
    // Keying the foot at 20f needs the place of the hand at that time, on a rig which is posed at
    // another. The head tells whether that rig came back as it was.
    Run("within animate:true time:20f { kavel.setPlantedKey foot }");
    EXPECT_LT(Length(head() - posed), 0.01f);
}

TEST_F(ScriptedChanges, OfAWalkCanBeUndone) {
    KavMaster& rig = MakeWalkingRig(6);
    Use(rig);
    // Bending and scaling name only the rig, not the footsteps they change, so these are selected
    // beforehand.
    Run("com.footstepMode = true; kavel.selectKeys (kavel.getNode com #footprints).controller");
    // There are six footsteps, so key 6 is the last one. The script with its own undo context
    // makes two calls, and both must go back in one step.
    ExpectAllUndoable(
        rig,
        {
            "delete (kavel.getKey steps 6)",
            "(kavel.getKey steps 3).duration = 15f",
            "(kavel.getKey steps 3).transform = (kavel.getKey steps 4).transform",
            "kavel.moveKeys steps 5f",
            "kavel.addMultipleFootprints com row",
            "within undo:\"Walk on\" { kavel.addMultipleFootprints com row; kavel.newFootprintKeys com }",
            "kavel.bendFootprints com 30.0",
            "kavel.scaleFootprints com 120",
            "kavel.convertToFreeForm com",
            "com.gravAccel = 200.0",
        });
}

TEST_F(ScriptedChanges, ThatAreRefusedLeaveNoStep) {
    KavMaster& rig = MakeWalkingRig(6);
    Use(rig);
    // A refusal has three marks: the script goes on without an error, no step is counted, and the
    // image of the rig is the same as before.
    const auto expectRefused = [&](const char* change) {
        SCOPED_TRACE(change);
        const RigImage before(rig);
        const unsigned steps = theHold.StepsMade();
        EXPECT_NE(Run(change).substr(0, 3), "1: ") << "a refusal is no error of the script";
        EXPECT_EQ(theHold.StepsMade(), steps);
        ExpectSame(before, RigImage(rig));
    };
    Run("hand = kavel.getNode com #larm link:4");
    expectRefused("kavel.moveKeys (kavel.getHorizontalControl com) 400f");
    expectRefused("within time:400f { kavel.setTransform hand #pos [9, 9, 9] true }");
    expectRefused("kavel.RetargetToReferenceKavel com false");
    expectRefused("kavel.RetargetToBaseLayer com false");
    expectRefused("kavel.deleteTwistPose hand 99");
    expectRefused("kavel.setTwistPoseBias hand 99 0.5");
    expectRefused("com.headObject = kavel.getNode com #neck");
    // The hand is selected for this one case, as the object is set for selected limbs: a rig's own
    // arm is refused for its hand.
    Run("hand.selected = true");
    expectRefused("com.osObject = kavel.getNode com #larm");
    Run("hand.selected = false");
    // The last two refusals need a foot that is bound to the base layer. So a layer is made, the
    // foot gets keys at three times on it, and its retargeting is switched on and run.
    Run("kavel.createLayer com 1 \"Up\"; foot = kavel.getNode com #lleg link:3");
    Run("for t in #[0f, 10f, 20f] { within time:t { kavel.setKey foot true true true } }");
    Run("kavel.setLimbRetargetState foot true; kavel.RetargetToBaseLayer com false");
    expectRefused("kavel.setTransform foot #pos [9, 9, 9] true");
    expectRefused("KavFilter.posBlurring #[foot] 9 1 (interval 0f 60f)");
}

TEST_F(ScriptedChanges, OfAFigureCanBeUndone) {
    KavMaster& rig = MakeMovingRig({.tailLinks = 3});
    Use(rig);
    // The extra part is made before the list starts, so each script finds it as wing, also the one
    // that deletes it. The last script leaves figure mode, and undoing it must lead back there.
    Run("com.figureMode = true; kavel.createXtra com 3 \"Wing\"");
    ExpectAllUndoable(rig, {
                               "com.fingers = 2",
                               "com.fingerLinks = 1",
                               "com.toes = 2",
                               "com.legLinks = 4",
                               "com.tailLinks = 0",
                               "com.ponytail1Links = 2",
                               "com.spineLinks = 2",
                               "com.neckLinks = 3",
                               "com.arms = false",
                               "com.height = 100.0",
                               "com.ankleAttach = 0.5",
                               "com.trianglePelvis = true",
                               "com.triangleNeck = true",
                               "com.foreFeet = true",
                               "com.knuckles = true",
                               "com.thighTwistLinks = 3",
                               "com.prop1Exists = true",
                               "com.bodyType = 2",
                               "kavel.setTransform hand #scale [12, 12, 12] false",
                               "kavel.createXtra com 2 \"Fin\"",
                               "kavel.createXtraOpposite wing false",
                               "kavel.attachXtra wing spine",
                               "kavel.deleteXtra wing",
                               "com.motionMode = true",
                           });
}

}  // namespace
