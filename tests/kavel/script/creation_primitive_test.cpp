// kavel.createNew builds any rig that its keywords describe, or none.
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

// Creates rigs with kavel.createNew and compares the engine's records with the keywords given.
// Made runs the script, finds the new node by its name and hands back the record behind it, so
// tests can read fields that scripts don't print. Other tests check that refused values leave the
// scene empty, and that a rig is undone, redone and deleted as one.
class ScriptedCreation : public RigScriptTest {
  protected:
    SkeletonRecord& Made(const std::string& script) {
        // With position 0, rfind matches at the start alone, so an error text such as "1: ..."
        // fails here and the script is shown. The script variable rig is set anew by each call and
        // can be used afterwards.
        EXPECT_EQ(Run("rig = " + script).rfind("<Node ", 0), 0u) << script;
        std::string name = Run("rig.name");
        return *GetNodeMaster(core->FindNode(name.c_str()))->records.record;
    }
};

TEST_F(ScriptedCreation, GivesAPlainFigure) {
    const SkeletonRecord& rig = Made("kavel.createNew 180 90 [10, 20, 0]");
    // Links expected when no keyword is given; 0 stands for parts that a plain rig lacks, such as
    // the tail.
    const struct {
        int part, links;
    } PARTS[] = {{part::LeftArm, 4}, {part::Neck, 1},  {part::Spine, 4},           {part::RightLeg, 3},
                 {part::Tail, 0},    {part::Pony1, 0}, {part::LeftForearmTwist, 0}};
    for (const auto& [part, links] : PARTS) EXPECT_EQ(GetLinkCount(rig, part), links) << part;
    EXPECT_EQ(GetDigitCount(rig, part::LeftFingers), 1);
    EXPECT_EQ(GetDigitCount(rig, part::LeftToes), 1);
    EXPECT_TRUE(rig.trianglePelvis);
    EXPECT_FALSE(rig.triangleNeck || rig.foreFeet || rig.knuckles || rig.shortThumb || rig.figureMode);
    // Script arrays count from 1. x and y are taken as given, but z was 0 and the root comes out
    // above 80: it sits higher than the point that was named.
    EXPECT_EQ(Run("p = rig.position; p[1] == 10.0 and p[2] == 20.0 and p[3] > 80"), "true");
}

TEST_F(ScriptedCreation, FollowsItsKeywords) {
    const SkeletonRecord& rig = Made(
        "kavel.createNew 100 0 [0, 0, 0] tailLinks:5 prop1Exists:true prop3Exists:true calfTwistLinks:2 "
        "knuckles:true shortThumb:true triangleNeck:true colour:7");
    EXPECT_EQ(GetLinkCount(rig, part::Tail), 5);
    // The keywords count props from 1 and the record from 0, so prop1 and prop3 are entries 0 and
    // 2.
    EXPECT_TRUE(rig.propExists[0] && !rig.propExists[1] && rig.propExists[2]);
    EXPECT_EQ(GetLinkCount(rig, part::LeftCalfTwist), 2);
    EXPECT_TRUE(rig.triangleNeck && rig.knuckles && rig.shortThumb);
    // No keyword asks for fingers, and a plain rig has one; knuckles raise this to five.
    EXPECT_EQ(GetDigitCount(rig, part::LeftFingers), 5) << "knuckles belong to whole hands";

    // When both are asked for, foreFeet wins and knuckles are dropped without an error.
    const SkeletonRecord& beast = Made("kavel.createNew 100 0 [0, 0, 0] foreFeet:true knuckles:true");
    EXPECT_TRUE(beast.foreFeet && !beast.knuckles);
}

TEST_F(ScriptedCreation, RefusesWhatNoRigHas) {
    const std::string LEGS = "The value of legLinks must lie between 3 and 4";
    // Where a row has two keywords, the message names one of them: legLinks in the second row,
    // horseTwistLinks in the fifth. Texts aren't taken for Booleans, not even "no".
    const std::pair<const char*, std::string> CASES[] = {
        {"legLinks:5", LEGS},
        {"legLinks:2 neckLinks:0", LEGS},
        {"toes:0", "The value of toes must lie between 1 and 5"},
        {"ankleAttach:1.01", "The value of ankleAttach must lie between 0 and 1"},
        {"neckLinks:99 horseTwistLinks:11", "The value of horseTwistLinks must lie between 0 and 10"},
        {"arms:\"two\"", "cannot convert two to Boolean"},
        {"triangleNeck:\"no\"", "cannot convert no to Boolean"},
    };
    for (const auto& [keywords, error] : CASES)
        EXPECT_EQ(Run(std::string("kavel.createNew 180 0 [0, 0, 0] ") + keywords), "1: " + error);
    EXPECT_EQ(Run("kavel.createNew -1 0 [0, 0, 0]"), "1: The value of height must be at least 0");
    // The subtree counts the root itself, so 1 means an empty scene.
    EXPECT_EQ(core->Root()->Subtree().size(), 1u) << "nothing was made";
}

// A node of the rig's name that stands in the scene already is not mistaken for it.
TEST_F(ScriptedCreation, GivesTheRootOfItsOwnRig) {
    Run("kavel.createNew 180 0 [0, 0, 0]");
    // The second rig would be called Kavel02, and the box takes this name first. A search by name
    // alone could then return the box, whose controller is of another class.
    AddBox("Kavel02", {0, 0, 0});
    EXPECT_EQ(Run("className (kavel.createNew 180 0 [0, 0, 0]).controller"), "#Vertical_Horizontal_Turn");
}

TEST_F(ScriptedCreation, ComesAndGoesAsAWhole) {
    Run("rig = kavel.createNew 180 0 [0, 0, 0]");
    // The count with the rig in place is kept, so that redo and the undone deletion can be seen to
    // bring back as many nodes as there were.
    const size_t nodes = core->Root()->Subtree().size();
    const auto expectOnlyRoot = [this] { EXPECT_EQ(core->Root()->Subtree().size(), 1u); };
    EXPECT_EQ(Run("undo()"), "true");
    expectOnlyRoot();
    EXPECT_EQ(Run("redo()"), "true");
    EXPECT_EQ(core->Root()->Subtree().size(), nodes);

    // Deleting the root node is enough to remove the rest of the rig.
    EXPECT_EQ(Run("delete (findNode \"Kavel01\")"), "ok");
    expectOnlyRoot();
    EXPECT_EQ(Run("undo()\n(findNode \"Kavel01\").controller.figureMode"), "false");
    EXPECT_EQ(core->Root()->Subtree().size(), nodes);
}

}  // namespace
