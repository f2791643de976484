// Scripts stack layers of animation on a rig; 0 is its own motion.
#include <utility>

#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

using ScriptedLayers = RigScriptTest;

// All steps act on one rig in the order written, so an answer depends on the layers that the steps
// before it left behind. A step added in the middle shifts the numbers after it.
TEST_F(ScriptedLayers, ComeAndGo) {
    Use(MakeMovingRig());
    // Layers number from 1. With none, 2 is refused; "nod" goes in as 1, then "bow" goes in at 1
    // and pushes "nod" up to 2, while 1 is the current layer. Collapsing at 1 fails while that
    // layer is inactive, and at 2 because nothing lies above. Once it works, one layer is left, so
    // deleting 1 later brings the count to 0. In figure mode, choosing layer 0 again still passes.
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
    // Preferred clips count from 0: with B gone, A is 0 and C is 1, so its name and probability
    // join to "C30". Names are matched by case, and a number past the end gives an empty string.
    EXPECT_EQ(Run("(kavel.getPrefClip com 1) + (kavel.getPrefClipProb com 1)"), "C30");
    EXPECT_EQ(Run("kavel.isPrefClip com \"c\""), "false");
    EXPECT_EQ(Run("kavel.getPrefClip com 2"), "");
    Run("kavel.createLayer com 1 \"nod\"");
    EXPECT_EQ(Run("kavel.numPrefClips com"), "0") << "each layer has its own";
}

}  // namespace
