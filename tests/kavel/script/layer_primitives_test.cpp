// Scripts stack layers of animation on a rig; 0 is its own motion.
#include <string>
#include <vector>

#include "kavel/engine/keys/part_ids.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/rig_image.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

using ScriptedLayers = RigScriptTest;

TEST_F(ScriptedLayers, ComeAndGo) {
    Use(MakeMovingRig());
    const std::pair<const char*, const char*> STEPS[] = {
        {"kavel.numLayers com", "0"},
        {"kavel.createLayer com 2 \"nod\"", "1: There is nothing with the number 2"},
        {"kavel.createLayer com 1 \"nod\"", "ok"},
        {"kavel.createLayer com 1 \"bow\"", "ok"},
        {"kavel.getLayerName com 2", "nod"},
        {"kavel.getCurrentLayer com", "1"},
        {"kavel.setLayerActive com 1 false", "ok"},
        {"kavel.collapseAtLayer com 1", "false"},
        {"kavel.setLayerActive com 1 true", "ok"},
        {"kavel.collapseAtLayer com 2", "1: No layer lies above the one with the number 2"},
        {"kavel.collapseAtLayer com 1", "true"},
        {"kavel.deleteLayer com 0", "1: There is nothing with the number 0"},
        {"kavel.setCurrentLayer com 0; com.figureMode = true; kavel.setCurrentLayer com 0", "ok"},
        {"kavel.setCurrentLayer com 1",
         "1: The rig's mode doesn't allow this. Leave this mode first: figureMode"},
        {"kavel.createLayer com 1 \"bow\"",
         "1: The rig's mode doesn't allow this. Leave this mode first: figureMode"},
        {"kavel.deleteLayer com 1",
         "1: The rig's mode doesn't allow this. Leave this mode first: figureMode"},
        {"com.figureMode = false; kavel.setCurrentLayer com 0", "ok"},
        {"kavel.getCurrentLayer com", "0"},
        {"kavel.deleteLayer com 1", "ok"},
        {"kavel.numLayers com", "0"},
        {"kavel.getLimbRetargetState rig", "undefined"},
        {"kavel.getLimbRetargetState (kavel.getNode com #lfingers)", "false"},
        {"kavel.getRetargetRefKav com", "undefined"},
    };
    for (const auto& [script, answer] : STEPS) EXPECT_EQ(Run(script), answer) << script;
}

TEST_F(ScriptedLayers, HaveTheirPreferredClips) {
    Use(MakeRig());
    Run("kavel.addPrefClip com \"A\" 10; kavel.addPrefClip com \"B\" 20; kavel.addPrefClip com \"C\" 30");
    EXPECT_EQ(Run("kavel.deletePrefClip com \"B\""), "true");
    EXPECT_EQ(Run("(kavel.getPrefClip com 1) + (kavel.getPrefClipProb com 1)"), "C30");
    EXPECT_EQ(Run("kavel.isPrefClip com \"c\""), "false");
    EXPECT_EQ(Run("kavel.getPrefClip com 2"), "");
    Run("kavel.createLayer com 1 \"nod\"");
    EXPECT_EQ(Run("kavel.numPrefClips com"), "0") << "each layer has its own";
}

// A layer lowers the hips, while the feet go where they went, or where another figure's feet go.
const std::string kRetargeting = R"(
function lower which {
    kavel.createLayer which 1 "low"
    body = which.rootNode
    p = body.position
    kavel.setTransform body #pos [p[1], p[2], p[3] - 8] true
    for leg in #[#lleg, #rleg] { kavel.setLimbRetargetState (kavel.getNode which leg) true }
}
function follow which other {
    lower which
    kavel.setRetargetRefKav which other.rootNode
    kavel.RetargetToReferenceKavel which false
}
)";

std::string Find(KavMaster& rig) {
    return "(findNode \"" + std::string(rig.GetRootName()) + "\").controller";
}

std::vector<Point3> FindWay(KavMaster& rig, int leg) {
    std::vector<Point3> way;
    for (int frame = 0; frame < 120; frame += 3)
        way.push_back(rig.GetNode(leg, 2)->WorldMatrix(frame * 160).Translation());
    return way;
}

// The other figure walks as the first one does, on a layer of its own.
TEST_F(ScriptedLayers, LeaveRetargetedFeetWhereTheMotionBelowHasThem) {
    KavMaster &follower = MakeWalkingRig(6), &rig = Use(MakeWalkingRig(6));
    Run(kRetargeting + "second = " + Find(follower) +
        "\nsteps = (kavel.getNode com #footprints).controller\n"
        "lower com; kavel.RetargetToBaseLayer com false; kavel.setCurrentLayer com 0\n"
        "follow second com");
    ASSERT_EQ(Run("kavel.getLimbRetargetState (kavel.getNode second #lleg)"), "true");
    for (const char* edit :
         {"(kavel.getKey steps 3).transform = matrix3 [1, 0, 0] [0, 1, 0] [0, 0, 1] [90, 30, 0]",
          "(kavel.getKey steps 4).time = 50f", "delete (kavel.getKey steps 5)"}) {
        SCOPED_TRACE(edit);
        ExpectStepUndoable(rig, [&] { Run(edit); });
        const std::vector<Point3> followed = FindWay(follower, part::LeftLeg);
        Run("kavel.RetargetToReferenceKavel second false");
        const std::vector<Point3> retargeted = FindWay(follower, part::LeftLeg);
        for (std::size_t i = 0; i < followed.size(); ++i)
            EXPECT_LT(Length(followed[i] - retargeted[i]), 0.01f) << "the other figure at " << 3 * i;
        for (const int leg : {part::LeftLeg, part::RightLeg}) {
            const std::vector<Point3> base = FindWay(rig, leg);
            rig.SetCurrentLayer(1);
            const std::vector<Point3> lowered = FindWay(rig, leg);
            rig.SetCurrentLayer(0);
            for (std::size_t i = 0; i < base.size(); ++i)
                EXPECT_LT(Length(lowered[i] - base[i]), 1) << leg << " at " << 3 * i;
        }
    }
}

TEST_F(ScriptedLayers, AreUndoneWithTheFigureThatTheyFollowOverOthers) {
    KavMaster &third = MakeWalkingRig(6), &second = MakeWalkingRig(6);
    Use(MakeWalkingRig(6));
    Run(kRetargeting + "second = " + Find(second) + "\nfollow second com\nfollow " + Find(third) + " second");
    const std::vector<Point3> before = FindWay(third, part::RightLeg);
    Run("(kavel.getKey (kavel.getNode com #footprints).controller 3).transform = "
        "matrix3 [1, 0, 0] [0, 1, 0] [0, 0, 1] [90, 30, 0]");
    EXPECT_NE(FindWay(third, part::RightLeg), before);
    theHold.Undo();
    EXPECT_EQ(FindWay(third, part::RightLeg), before);
}

}  // namespace
