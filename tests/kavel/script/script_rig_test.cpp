// Which mistake a script is told of, when it calls for what a rig can't do.
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

using ScriptRigs = RigScriptTest;

// Calls script functions on a rig and compares the printed answer, or the beginning of the error,
// with what is expected. The cases start with the ways to name a rig, go on to wrong arguments and
// deleted objects, and end with the states that forbid a call. Script variables outlive a Run, so
// names set by Use or an earlier Run serve the later calls. The scripts that fail have a single
// line, which is why their errors begin with "1: ".
TEST_F(ScriptRigs, AreReachedThroughAnyOfTheirNodes) {
    Use(MakeRig());
    // The last way hands over the node itself, the others before it the controller or the root
    // node. All must lead to the same rig and so to the same number.
    for (const char* way :
         {"com", "rig", "(findNode \"Kavel01 Head\").controller", "(findNode \"Kavel01 Footsteps\")"})
        EXPECT_EQ(Run(std::string("kavel.maxNumLinks ") + way), "25") << way;
}

TEST_F(ScriptRigs, AreMissedWithAReason) {
    Use(MakeRig());
    AddBox("Box", {0, 0, 0});
    // Each row breaks one rule and often a later one too, so the message tells which is looked at
    // first. In the first row com, the marker, the name and its value make 4. With deleteKeys a
    // bad controller is told before a bad option, and a bad option before a controller without a
    // rig.
    const char* CASES[][2] = {
        // Counts come before anything else; keyword arguments count unless they are allowed.
        {"kavel.maxNumLinks com link:1", "maxNumLinks expects 1 argument, not 4"},
        {"kavel.getNode com #larm 3 link:1", "getNode expects 2 arguments, not 3"},
        {"kavel.setTransform rig limb:rig",
         "setTransform expects 4 arguments, not 1"},  // not the marker and the pair
        {"kavel.selectKeys()", "selectKeys expects 1 argument, not 0"},
        {"kavel.selectKeys 1 2 3 4", "selectKeys expects 3 arguments, not 4"},
        {"kavel.deleteKeys()", "deleteKeys expects 1 argument, not 0"},
        {"kavel.loadMocapFile 1 2 3 4 5", "loadMocapFile expects 2 arguments, not 5"},
        // Then the way to the rig.
        {"kavel.maxNumLinks 1", "cannot convert 1 to Controller"},
        {"kavel.maxNumLinks undefined", "cannot convert undefined to Controller"},
        {"kavel.getCurrentRange rig", "A controller is needed, not a node."},
        {"kavel.getIdLink com", "A node is needed, not a controller."},
        {"kavel.getIdLink (findNode \"Box\")", "The argument belongs to no rig."},
        {"kavel.maxNumNodes (findNode \"Box\").controller", "The argument belongs to no rig."},
        // A few look at options first.
        {"kavel.deleteKeys 1 #now", "cannot convert 1 to Controller"},
        {"kavel.deleteKeys (findNode \"Box\").controller #now", "Not a choice of keys: #now"},
        {"kavel.deleteKeys (findNode \"Box\").controller", "The argument belongs to no rig."},
        {"kavel.addNewKey 1 \"soon\"", "A time or a number is needed, not soon"},
        {"kavel.loadMocapFile 1 \"a.qmr\" #quiet",
         "Only #prompt and #noRedraw can follow the name of a capture file, not #quiet"},
    };
    for (const auto& [script, error] : CASES) ExpectBegins(script, std::string("1: ") + error);
}

TEST_F(ScriptRigs, AreMissedOnceTheyAreDeleted) {
    Use(MakeRig());
    Run("head = (findNode \"Kavel01 Head\").controller");
    // The variables keep their values, so the calls below meet an object that is gone, not
    // undefined. The message names the kind that was passed: a node or the controller.
    Run("delete rig");
    EXPECT_EQ(Run("kavel.getIdLink rig"), "1: the object was deleted: Node");
    EXPECT_EQ(Run("kavel.maxNumLinks com"), "1: the object was deleted: Kavel");
    EXPECT_EQ(Run("kavel.deleteKeys com"), "1: the object was deleted: Kavel");
}

// What a rig may be asked for depends on its state. Modes come first, then locks, then layers.
TEST_F(ScriptRigs, RefuseWhatTheirStateForbids) {
    const std::string MODE = "1: The rig's mode doesn't allow this.";
    const std::string LOCKED =
        "1: The rig belongs to another scene. It can't be changed while it has layers.";
    const std::string LAYER = "1: A layer above the base is current. Make the base layer current first.";
    KavMaster& rig = Use(MakeRig());
    Run("hand = findNode \"Kavel01 Left Hand\"");
    const std::string steps = "kavel.newFootprintKeys com", mirror = "kavel.mirror com",
                      planted = "kavel.setPlantedKey hand", move = "kavel.setTransform hand #pos [0, 0, 9] 1",
                      figure = "kavel.saveFigFile com \"\"", clear = "kavel.clearAllAnimation com",
                      order = "kavel.getEulerOrder hand", unify = "kavel.unifyMotion com";
    // The state is only text for a failed expectation; the caller has to bring the rig into it
    // first.
    const auto expect = [&](const std::string& state,
                            const std::vector<std::pair<std::string, std::string>>& answers) {
        for (const auto& [script, answer] : answers) ExpectBegins(script, answer, state);
    };
    expect("as made", {{steps, MODE}, {figure, MODE}, {unify, MODE}, {planted, "ok"}});

    // Modes are set on the rig directly and taken back after use. One left on would answer first
    // and hide the refusals by lock or layer below.
    rig.modes.footstepMode = 1;
    expect("on footsteps", {{steps, "ok"}, {planted, MODE}, {move, MODE}, {order, "#xyz"}});
    rig.modes.footstepMode = 0;

    rig.modes.motionFlowMode = 1;
    expect("in a motion flow", {{order, MODE}, {move, MODE}, {mirror, MODE}, {steps, MODE}});
    rig.modes.motionFlowMode = 0;

    // The new layer is current at once, as the refusals show. A transform may still go to it,
    // while mirroring and planted keys need the base.
    rig.CreateLayer(1, "nod");
    expect("on a layer", {{mirror, LAYER}, {planted, LAYER}, {move, "ok"}, {order, "#xyz"}});
    // The base is current again, but the layer still exists, and the lock counts only for a rig
    // that has layers. Reading the order of angles stays allowed.
    rig.SetCurrentLayer(0);
    rig.xref.xrefState = rig.xref.xrefLocked = 1;
    expect("of another scene",
           {{mirror, LOCKED}, {planted, LOCKED}, {move, LOCKED}, {clear, LOCKED}, {order, "#xyz"}});
}

}  // namespace
