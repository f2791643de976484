// Scripts move a rig's nodes as a user does.
#include "platform/host/edit/hold.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

// Moves, turns and scales nodes through scripts, by setTransform or by the node's own properties,
// and reads the result back in the script. The constructor makes a rig and names its left hand for
// every test. IsSame compares two script expressions within the script itself, so the rounding of
// printed numbers doesn't matter.
class ScriptedTransforms : public RigScriptTest {
  protected:
    // The base class has redrawn everything by now, so the script layer runs when Use sets its
    // variables.
    ScriptedTransforms() {
        Use(MakeRig());
        Run("hand = findNode \"Kavel01 Left Hand\"");
    }
    // How far two scripts' points lie from each other, less than a thousandth of the rig's height counting as
    // none.
    bool IsSame(const std::string& a, const std::string& b) {
        // A difference of 0.2 on one axis gives 0.04 and counts as far; one of 0.05 doesn't. The
        // fourth number of a quat isn't compared. An error gives a text other than "0" and so
        // false. The script overwrites a, b, d and far, which callers must not use for values they
        // want to keep.
        return Run("a = " + a + "\nb = " + b + R"(
            far = 0
            for i in range 1 3 { d = a[i] - b[i]; if d * d > 0.01 { far = far + 1 } }
            far)") == "0";
    }
};

TEST_F(ScriptedTransforms, PutANodeWhereItIsToBe) {
    // The variable holds the place as it is now, so it can be compared after the undo.
    Run("place = (kavel.getTransform hand #pos) ");
    EXPECT_EQ(Run("kavel.setTransform hand #pos [-10, 20, 110] true"), "ok");
    EXPECT_TRUE(IsSame("kavel.getTransform hand #pos", "[-10, 20, 110]"));
    EXPECT_TRUE(IsSame("hand.position", "[-10, 20, 110]"));
    EXPECT_EQ(Run("undo()"), "true");
    EXPECT_TRUE(IsSame("kavel.getTransform hand #pos", "place"));

    Run("kavel.setTransform rig #rotation (quat 0 0 0 1) true");
    EXPECT_TRUE(IsSame("kavel.getTransform rig #rotation", "quat 0 0 0 1"));
}

TEST_F(ScriptedTransforms, HappenAtTheTimeOfTheScript) {
    // Without a time the script works at the current one. If the block in the next line were
    // ignored, its place would overwrite this one, and the last comparison would fail.
    Run("kavel.setTransform rig #pos [1, 2, 100] true");
    EXPECT_EQ(Run("within time:30f { kavel.setTransform rig #pos [5, 6, 120] true }"), "ok");
    EXPECT_TRUE(IsSame("within time:30f { kavel.getTransform rig #pos }", "[5, 6, 120]"));
    EXPECT_TRUE(IsSame("kavel.getTransform rig #pos", "[1, 2, 100]"));
}

// Its path is hidden then: keys tell and change it, and places that are set can't.
TEST_F(ScriptedTransforms, LeaveThePathOfARigThatIsShownOnTheSpot) {
    // The rig goes from 0 to 100 and 50. The function fetches the second key, the one at 30f, anew
    // with each call.
    Run("within animate:true time:0f { rig.position = [0, 0, 90] }\n"
        "within animate:true time:30f { rig.position = [100, 50, 90] }\n"
        "function key { kavel.getKey (kavel.getHorizontalControl com) 2 }");
    // Each row tells what the key and the shown rig have after [10, 20, 95] is set. With only x
    // hidden, the key keeps its x of 100 and takes the y of 20, while the rig is shown at x 0 and
    // y 20. The height always follows.
    const struct {
        const char *mode, *path, *shown;
    } MODES[] = {{"inPlaceMode", "[100, 50, 95]", "[0, 0, 95]"},
                 {"inPlaceXMode", "[100, 20, 95]", "[0, 20, 95]"},
                 {"inPlaceYMode", "[10, 50, 95]", "[10, 0, 95]"}};
    for (const auto& [mode, path, shown] : MODES) {
        Run(std::string("com.") + mode + " = true");
        for (const char* set :
             {"kavel.setTransform rig #pos [10, 20, 95] true", "rig.position = [10, 20, 95]"}) {
            Run(std::string("within animate:true time:30f { ") + set + " }");
            EXPECT_TRUE(IsSame("[(key()).x, (key()).y, 95]", path))
                << mode << " " << set << " " << Run("(key()).x");
            EXPECT_TRUE(IsSame("within time:30f { rig.position }", shown)) << mode << " " << set;
        }
        // The key is put back for the next mode, while the path is still hidden: a key can be
        // changed where a place can't.
        Run("k = key(); k.x = 100; k.y = 50");
        // This one switch also ends the modes for a single axis, or the next comparison would not
        // find the whole path.
        Run("com.inPlaceMode = false");
        EXPECT_TRUE(IsSame("within time:30f { rig.position }", "[100, 50, 95]")) << mode;
    }
}

// The rider holds on to the reins, which are elsewhere than shown, too.
TEST_F(ScriptedTransforms, LeaveARidersHandWhenItsHorseIsShownOnTheSpot) {
    // The horse is rig, its rider a second rig on its spine, and the reins are a box on its head.
    // The rider's hand is planted on the reins at both times. reach measures the hand from the
    // rider in x and y, so moving both sideways together changes nothing.
    Run("within animate:true time:0f { rig.position = [0, 0, 90] }\n"
        "within animate:true time:30f { rig.position = [300, 50, 90] }\n"
        "rider = kavel.createNew 180 0 [0, 0, 100]; attach rider (kavel.getNode com #spine)\n"
        "reins = newBox [2, 2, 2]; reins.position = [40, -20, 190]; attach reins (kavel.getNode com #head)\n"
        "hand = kavel.getNode rider.controller #rarm link:4; hand.selected = true; rider.controller.osObject = reins\n"
        "for time in #[0f, 30f] { within time:time { kavel.setPlantedKey hand } }\n"
        "function reach { within time:30f { a = hand.position; b = rider.position; [a[1] - b[1], a[2] - b[2], a[3]] } }\n"
        "held = reach(); com.inPlaceMode = true");
    EXPECT_TRUE(IsSame("reach()", "held")) << Run("reach()") << " not " << Run("held");
}

TEST_F(ScriptedTransforms, ThatAreRefusedLeaveNothing) {
    Run("com.motionMode = true");
    const unsigned steps = theHold.StepsMade();
    // The text is compared exactly further down, as a refused move must not shift the hand at all.
    const std::string place = Run("hand.position");
    Run("within animate:true { hand.position = [50, 20, 110] }");
    EXPECT_EQ(theHold.StepsMade(), steps);
    EXPECT_EQ(Run("hand.position"), place);
}

TEST_F(ScriptedTransforms, MayNameAnotherNodeOfTheRig) {
    // The node after limb takes the place of the first argument, which then only leads to the rig.
    // A node outside the rig can be read this way; setting it answers "ok" without moving it.
    EXPECT_EQ(Run("kavel.setTransform rig #pos [-10, 20, 110] true limb:hand"), "ok");
    EXPECT_TRUE(IsSame("kavel.getTransform rig #pos limb:hand", "[-10, 20, 110]"));
    AddBox("Box", {1, 2, 3});
    EXPECT_TRUE(IsSame("kavel.getTransform rig #pos limb:(findNode \"Box\")", "[1, 2, 3]"));
    EXPECT_TRUE(IsSame("kavel.getTransform rig #scale limb:(findNode \"Box\")", "[1, 1, 1]"));
    EXPECT_EQ(Run("kavel.setTransform rig #pos [9, 9, 9] true limb:(findNode \"Box\")"), "ok");
    EXPECT_TRUE(IsSame("(findNode \"Box\").position", "[1, 2, 3]")) << "only the rig's own nodes are moved";
}

TEST_F(ScriptedTransforms, ScaleAPartToWhatIsAskedFor) {
    Run("com.figureMode = true");
    // Leaving out the type means the same as absolute. In the second round the hand already has
    // this size, so a scale applied on top of it would show.
    for (const char* type : {"", " type:#absolute"}) {
        Run(std::string("kavel.setTransform hand #scale [12, 9, 5] false") + type);
        EXPECT_TRUE(IsSame("kavel.getTransform hand #scale", "[12, 9, 5]")) << type;
    }
}

TEST_F(ScriptedTransforms, RefuseWhatTheyCannotUse) {
    const char* CASES[][2] = {
        {"kavel.getTransform hand \"pos\"",
         "A transform is read and set by #pos, #rotation or #scale, not by pos"},
        {"kavel.setTransform hand #place 1 true",
         "A transform is read and set by #pos, #rotation or #scale, not by #place"},
        {"kavel.setTransform hand #scale [1, 1, 1] \"yes\"", "cannot convert yes to Boolean"},
        {"kavel.setTransform hand #pos 7 true", "cannot convert 7 to Point3"},
        {"kavel.getTransform hand #pos limb:7", "cannot convert 7 to Node"},
    };
    // The place is taken before the calls and compared after them, so a call that fails may not
    // have moved the hand halfway.
    Run("place = (kavel.getTransform hand #pos)");
    for (const auto& [script, error] : CASES) EXPECT_EQ(Run(script), std::string("1: ") + error) << script;
    EXPECT_TRUE(IsSame("kavel.getTransform hand #pos", "place"));
}

}  // namespace
