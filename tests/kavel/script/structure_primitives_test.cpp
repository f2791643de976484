// Scripts find their way in a rig: parts by name or number, links by number, both from 1.
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

// Asks a rig for nodes and joint values and compares the printed answers. Each test chooses a rig
// whose options provide the parts in question, and Expect then runs its pairs of script and answer
// in order. Names that were set by an earlier Run can be used in the pairs.
class ScriptedStructure : public RigScriptTest {
  protected:
    void Expect(std::initializer_list<std::pair<const char*, const char*>> cases) {
        for (const auto& [script, answer] : cases) EXPECT_EQ(Run(script), answer) << script;
    }
};

TEST_F(ScriptedStructure, NamesItsNodes) {
    // Two links are needed in neck and calf twist, or link:2 would find nothing. The first link
    // bears no number in its name, so Neck1 is the second.
    Use(MakeRig({.neckLinks = 2, .calfTwists = 2}));
    // A number within the limit that the rig doesn't fill gives undefined, one beyond it is an
    // error: 25 against 26 for the spine. The twist part 110 ends earlier, so 11 is already too
    // much. getIdLink turns the way around and leads from the hand back to part 1, link 4.
    Expect({
        {"kavel.getNode com #larm", "<Node Kavel01 Left Clavicle>"},
        {"kavel.getNode com 1 link:4", "<Node Kavel01 Left Hand>"},
        {"kavel.getNode rig #NECK link:2", "<Node Kavel01 Neck1>"},
        {"kavel.getNode rig #rcalftwist link:2", "<Node Kavel01 Right Calf Twist1>"},
        {"kavel.getNode rig 108 link:2", "<Node Kavel01 Right Calf Twist1>"},
        {"kavel.getNode com #wing", "undefined"},
        {"kavel.getNode com #spine link:25", "undefined"},
        {"kavel.getNode com #spine link:26", "1: There is no link with the number 26"},
        {"kavel.getNode com #spine link:0", "1: There is no link with the number 0"},
        {"kavel.getNode com 110 link:11", "1: There is no link with the number 11"},
        {"kavel.getNode com 0", "1: There is no body part with the number 0"},
        {"kavel.getNode com 23", "1: There is no body part with the number 23"},
        {"kavel.getNode com 201", "1: There is no body part with the number 201"},
        {"kavel.getIdLink (kavel.getNode com 1 link:4)", "[1.0, 4.0]"},
        {"kavel.getIdLink (findNode \"Kavel01 Head Tip\")", "undefined"},
        {"kavel.getTwistStartId com", "101"},
        {"(kavel.getHorizontalControl com any:1) == (kavel.getVerticalControl com)", "false"},
        {"kavel.getHorizontalControl com", "<KavSlave_Control>"},
    });
}

TEST_F(ScriptedStructure, MeasuresJointsWhereThereAreSome) {
    // A leg of four links has the additional ankle joint, which the third and fourth pairs ask an
    // arm and a leg for.
    Use(MakeMovingRig({.legLinks = 4}));
    Run("arm = kavel.getNode com #larm; leg = kavel.getNode com #rleg; head = kavel.getNode com #head");
    // A joint that a part doesn't have gives undefined, not an error. Where the value depends on
    // the pose, only its kind or its sign is checked.
    Expect({
        {"kavel.getClavicleVals leg", "undefined"},
        {"kavel.getHingeVal head", "undefined"},
        {"kavel.getHorseAnkleVal arm", "undefined"},
        {"className (kavel.getHorseAnkleVal leg)", "#Float"},
        {"kavel.getPelvisVal (kavel.getNode com #pelvis)", "0.0"},
        {"kavel.getFingerVal arm", "undefined"},
        {"className (kavel.getFingerVal (kavel.getNode com #ltoes))", "#Float"},
        {"(kavel.getHingeVal leg) > 0.01", "true"},  // in degrees
        {"kavel.getPosParentNode arm", "<Node Kavel01 Spine3>"},
    });
    // What a link turns against stands where its parent does.
    EXPECT_EQ(
        Run("p = kavel.getParentNodePos arm; q = (kavel.getPosParentNode arm).position; d = p[1] - q[1]; "
            "d * d < 0.001"),
        "true");
}

}  // namespace
