// Motion flows from scripts.
#include <cstring>
#include <utility>

#include "tests/kavel/script/rig_script_test.h"

namespace {

using MotionFlowValues = RigScriptTest;

TEST_F(MotionFlowValues, EditClipsTransitionsAndScripts) {
    Use(MakeMovingRig());
    Run("flow = com.motionFlow");
    const std::pair<const char*, const char*> STEPS[] = {
        {"flow", "#Vertical/Horizontal/Turn MotionFlow"},
        {"#[flow.activeScript, flow.startFrame, flow.endFrame]", "#[undefined, 0, 0]"},
        {"walk = newSnippet flow \"walk.kav\" [-5, 2] load:false; run = newSnippet flow \"run.kav\" [5, 2] "
         "load:false; "
         "flow.snippets",
         "#[MoFlowSnippet : #Clip2, MoFlowSnippet : #Clip1]"},
        {"walk.clipName = \"walk\"; walk.start = 10; walk.pos = [12.7, 3.2]; #[walk.start, walk.pos, walk]",
         "#[10, [12.0, 3.0], MoFlowSnippet : #walk]"},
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
        {"deleteTranInfo t 0; deleteTranInfo t 0; t.tranInfos.count", "1"},
        {"s = addScript flow \"steps\"; addSnippet s walk; addSnippet s run; insertSnippet s run 1; "
         "s.snippets",
         "#[MoFlowSnippet : #Clip2, MoFlowSnippet : #walk, MoFlowSnippet : #Clip2]"},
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
    for (const auto& [script, answer] : STEPS)
        EXPECT_EQ(Run(script).substr(0, strlen(answer)), answer) << script;
}

}  // namespace
