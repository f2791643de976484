// Scripts at work in a scene.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/script/script_thread.h"
#include "tests/platform/host/script/script_test.h"

namespace {

// Scripts within one test share their globals, so a and b made by the first run_script are still
// there for the later expectations. These build on each other and their order matters.
class SceneScript : public ::testing::Test {
  protected:
    void SetUp() override { run_script("resetScene()"); }
    void TearDown() override {
        exit_TAVOScript();
        GetCOREInterface()->ResetScene();
    }
    void expect(const char* script, const char* result) { EXPECT_EQ(result_of(script), result) << script; }
};

TEST_F(SceneScript, NodesAreMadeMovedAndLinked) {
    run_script(
        "a = newBox [10, 20, 30]\na.name = \"a\"\na.position = [100, 0, 0]\n"
        "b = newBox [5, 5, 5]\nb.name = \"b\"\nb.position = [100, 50, 0]\nattach b a");
    expect("b.position", "[100.0, 50.0, 0.0]");
    // Linking kept b where it was, 50 units from a along y. Moving a from [100, 0, 0] to [0, 0,
    // 10] therefore carries b along to [0, 50, 10].
    expect("a.position = [0, 0, 10]\nb.position", "[0.0, 50.0, 10.0]");
    expect("#[a.parent, b.parent, a.children]", "#[undefined, <Node a>, #[<Node b>]]");
    expect("findNode \"b\" == b", "true");
    // Node names are matched with their case, unlike the words and #names of the language.
    expect("findNode \"B\"", "undefined");
    expect("attach a b", "1: the link would close a loop: a");
    expect("detach b\n#[b.position, a.children.count]", "#[[0.0, 50.0, 10.0], 0]");
    expect("a.selected = true\n#[a.selected, b.selected]", "#[true, false]");
    expect("a.handle != b.handle", "true");
    expect("a.handle = 5", "1: can only be read: #handle");
    expect("className a.controller", "#Position_Rotation_Scale");
    expect("attach b 5", "1: cannot convert 5 to Node");
    // The variable outlives the node: a still holds its value, and reading a property through it
    // is an error.
    expect("delete a\na.name", "2: the object was deleted: Node");
    // Undo brings the node back, yet the old value stays marked as deleted, so what findNode
    // returns is not equal to a.
    expect("undo()\n#[(findNode \"a\").position, findNode \"a\" == a]", "#[[0.0, 0.0, 10.0], false]");
}

TEST_F(SceneScript, NodesAreLinkedWhereTheyAreAtItsTime) {
    run_script(
        "a = newBox [9, 9, 9]\nb = newBox [5, 5, 5]\nwithin animate:true time:0f { a.position = [0, 0, 0] }\n"
        "within animate:true time:30f { a.position = [100, 0, 0] }\nwithin time:30f { attach b a }");
    // At 30f a stands at x = 100 and b at 0, so the link stores an offset of -100. At 30f b is
    // thus unmoved, while at time 0, where a is at 0, it shows up at -100.
    expect("#[within time:30f { b.position }, b.position]", "#[[0.0, 0.0, 0.0], [-100.0, 0.0, 0.0]]");
}

TEST_F(SceneScript, EachChangeIsAnUndoStep) {
    run_script("a = newBox [1, 1, 1]\na.position = [1, 0, 0]\na.position = [2, 0, 0]");
    expect("undo()\na.position", "[1.0, 0.0, 0.0]");
    expect("redo()\na.position", "[2.0, 0.0, 0.0]");
    // Both moves form one step, so a single undo goes back from 4 to 2 and not to 3. The label
    // then belongs to the redo side.
    expect("within undo:\"Both\" { a.position = [3, 0, 0]; a.position = [4, 0, 0] }\nundo()\na.position",
           "[2.0, 0.0, 0.0]");
    EXPECT_STREQ(theHold.RedoName(), "Both");
    // An error that leaves the undo block takes back what the block had done: the move to 5 is
    // gone when the catch runs.
    expect("try { within undo:\"Fails\" { a.position = [5, 0, 0]; nonsense } } catch { a.position }",
           "[2.0, 0.0, 0.0]");
    // Without such a block, a change made before the error stays and keeps its own undo step.
    expect("a.position = [6, 0, 0]; nonsense", "1: unknown word: nonsense");
    expect("a.position", "[6.0, 0.0, 0.0]");
    // Four steps are left at this point: making the box and the moves to 1, 2 and 6. The fifth
    // undo finds nothing and returns false.
    expect("undo(); undo(); undo(); undo()\nundo()", "false");
    // No hold may be left open, not even by the block that failed above.
    EXPECT_EQ(theHold.Depth(), 0);
}

TEST_F(SceneScript, TimeAndAnimateContexts) {
    run_script(
        "a = newBox [1, 1, 1]\n"
        "within animate:true {\n"
        "    within time:0f { a.position = [0, 0, 0] }\n"
        "    within time:10f { a.position = [10, 0, 0] }\n"
        "}");
    expect("within time:5f { a.position }", "[5.0, 0.0, 0.0]");
    // Tracks and keys are counted from 1, so key 2 is the one at 10f. Only the position was
    // changed under animate, so the rotation track has no animation.
    expect(
        "c = a.controller[1]\n#[keyCount c, keyTime c 2, isAnimated a.controller, isAnimated "
        "a.controller[2]]",
        "#[2, 10f, true, false]");
    // The time must be set back when an error leaves the block; otherwise this would read the
    // position at 7f.
    expect("try { within time:7f { nonsense } } catch { }\na.position", "[0.0, 0.0, 0.0]");
    expect("within time:1 speed:2 { }", "1: unknown or repeated: speed:");
}

TEST_F(SceneScript, TracksAreCopiedReplacedAndKeyed) {
    run_script(
        "a = newBox [1, 1, 1]\nb = newBox [1, 1, 1]\n"
        "within animate:true { within time:0 { a.position = [0, 0, 0] }\n"
        "                      within time:10 { a.position = [10, 0, 0] } }");
    expect("(getSubAnimNames a.controller)[2] == #rotation", "true");
    expect("b.controller[#position] = copy a.controller[1]\nwithin time:5 { b.position }", "[5.0, 0.0, 0.0]");
    // The copy is independent: changing the track of a leaves b at 5. As animate is off, a also
    // gets no key at 5, and the next lines rely on its having two.
    expect("within time:5 { a.position = [0, 0, 0]; b.position }", "[5.0, 0.0, 0.0]");
    expect("clearKeys b.controller[1]\nkeyCount b.controller[1]", "0");
    // Clearing first makes the counts below exact: two keys are copied, the last of them at 10f,
    // and makeKey adds the third.
    expect(
        "p = a.controller[1]; for i in range 1 (keyCount p) { copyKey b.controller[1] p i }\n"
        "keyTime b.controller[1] (keyCount p)",
        "10f");
    expect("makeKey b.controller[1] 20f\nkeyCount b.controller[1]", "3");
    expect("n = newInstance (classOf a.controller[1])\n#[className n, keyCount n]", "#[#Bezier_Position, 0]");
    expect("a.controller[4]", "1: index out of range: 4");
    expect("a.controller[#wheel]", "1: no track of that name: #wheel");
    expect("keyTime a.controller[1] 9", "1: index out of range: 9");
    expect("targetCount a.controller", "1: no targetCount for <Position_Rotation_Scale>");
    expect("custAttributes.getDefs a", "undefined");
}

// How animation moves from one node to another: slots are passed as places, and keys are copied one by one.
TEST_F(SceneScript, FunctionsFillTheSlotsTheyAreGiven) {
    // The parameter to is a place, so assigning a new controller to it replaces the slot in the
    // target's parent; the recursion passes to[name] for the same reason. The test from != to
    // keeps a shared controller from having its keys cleared before they are copied. Subtracks
    // whose name the target lacks are skipped. The function same compares the transforms as
    // printed text.
    run_script(R"(
        function copyKeys from &to {
            if from == undefined { return false }
            if to == undefined or className to != className from { to = newInstance (classOf from) }
            if from != to and (keyCount from) > 0 {
                within animate:false { clearKeys to }
                for i in range 1 (keyCount from) { copyKey to from i }
            }
            names = getSubAnimNames to
            for i in range 1 (numsubs from) {
                name = getSubAnimName from i
                if from[i] != undefined and (positionOf names name) > 0 { copyKeys from[i] to[name] }
            }
            true
        }
        a = newBox [1, 1, 1]
        b = newBox [1, 1, 1]
        within animate:true time:0 { a.position = [0, 0, 0] }
        within animate:true time:10 { a.transform = matrix3 [0, 1, 0] [-1, 0, 0] [0, 0, 1] [10, 0, 0] }
        function same t { within time:t { "" + a.transform == "" + b.transform } })");
    expect("same 5", "false");
    expect("within undo:\"Copy\" { copyKeys a.controller b.controller }", "true");
    // The motion is equal at all three times, but the controllers remain two objects, since keys
    // were copied and not the controller itself.
    expect("#[same 0, same 5, same 10, a.controller[1] == b.controller[1]]", "#[true, true, true, false]");
    // The undo block covers the whole recursion, so one undo takes back all slots and keys.
    expect("undo()\nsame 5", "false");
    expect("copyKeys a.controller[1] b.controller[1]\nwithin time:5 { b.position }", "[5.0, 0.0, 0.0]");
}

TEST_F(SceneScript, FilesAndPictures) {
    const std::string folder = GetCOREInterface()->Folder(Interface::FOLDER_TEMPORARY);
    // Scripts write TEMP for the temporary folder, which is not known until run time; each
    // occurrence is replaced before the run.
    auto run = [&](std::string script) {
        for (size_t i; (i = script.find("TEMP")) != std::string::npos;) script.replace(i, 4, folder);
        return result_of(script);
    };
    // The elements are evaluated from left to right, so the first findNode looks into the emptied
    // scene and the last one into the scene just opened.
    EXPECT_EQ(
        run("a = newBox [1, 2, 3]\na.name = \"kept\"\na.position = [1, 2, 3]\nsaveScene \"TEMP/a.scene\"\n"
            "resetScene()\n#[findNode \"kept\", openScene \"TEMP/a.scene\", (findNode \"kept\").position]"),
        "#[undefined, ok, [1.0, 2.0, 3.0]]");
    EXPECT_EQ(run("openScene \"no such file\""), "1: cannot be opened: no such file");
    EXPECT_EQ(run("setView #front\nsavePicture \"TEMP/a.png\" 64 48"), "ok");
    EXPECT_TRUE(std::filesystem::exists(folder + "/a.png"));
    EXPECT_EQ(run("setView [0, 0, -1] frame:#[findNode \"kept\"]\nsavePicture \"TEMP/b.png\" 64 48 "
                  "times:#[0f, 10f]"),
              "ok");
    // The box is at x = 500 at 30f. Framed where it stands at time 0, it would be missing from the
    // first picture, and both pictures would come out the same.
    run("a = newBox [9, 9, 9]\nwithin animate:true time:30f { a.position = [500, 0, 0] }\nwithin time:30f {\n"
        "setView #top frame:a\nsavePicture \"TEMP/box.png\" 64 48\ndelete a\nsavePicture \"TEMP/none.png\" 64 48 }");
    const auto contents = [&](const char* name) {
        std::ifstream file(folder + name, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    EXPECT_NE(contents("/box.png"), contents("/none.png")) << "it frames a node where it is at that time";
    EXPECT_EQ(run("setView #inside"), "1: unknown view: #inside");
    EXPECT_EQ(run("savePicture \"TEMP/a.png\" 5000 10"), "1: picture side out of range: 5000");
    // The first 22 characters are the message up to the path, which differs between machines.
    EXPECT_EQ(run("savePicture \"TEMP/none/a.png\" 10 10").substr(0, 22), "1: cannot be written: ");

    std::string error;
    // The written file has four lines, and the unknown word stands on the fourth. The error names
    // that line and not the third, where the print begins.
    EXPECT_EQ(run("writeFile \"TEMP/a.txt\" \"x = 1\\n\\nprint x +\\n nonsense\""), "ok");
    EXPECT_FALSE(run_script_file((folder + "/a.txt").c_str(), error));
    EXPECT_EQ(error, folder + "/a.txt:4: unknown word: nonsense");
    EXPECT_FALSE(run_script_file("none.txt", error));
    // A file that cannot be read has no line to name, so the message follows the path directly.
    EXPECT_EQ(error, "none.txt: cannot be read");
}

}  // namespace
