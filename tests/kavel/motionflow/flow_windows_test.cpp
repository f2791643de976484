// The windows of a motion flow in the hands of their user.
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/motionflow/clip_dialog.h"
#include "kavel/motionflow/graph_dialog.h"
#include "kavel/motionflow/graph_settings.h"
#include "kavel/motionflow/graph_shapes.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/script_page.h"
#include "kavel/motionflow/transition_editor.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/panel_test.h"

namespace {

using namespace kavel;

// Walks through the page, the graph and the dialogs of a motion flow by pressing buttons and
// clicking on clips, as a user would. The fixture gives the flow of a walking rig three clips, all
// copies of its motion, lays them out apart in the graph and opens the page. The test links them
// there, defines a script by clicking, and opens the editors on it. It checks that windows appear
// and how long the script is, and saves pictures on the way for somebody to look at.
class FlowWindows : public PanelTest {
  protected:
    FlowWindows() : rig(MakeWalkingRig(8)), flow(*rig.sources.moflow) {
        for (const char* name : {"turn", "run", "walk"}) {
            OwnedMotion motion(new SkeletonRecord(true, false));
            CopyAllLayers(*motion, *rig.records.record);
            Snippet& clip = *flow.AddSnippetFromRecord("walk.kav", std::move(motion), 0, 0);
            clip.clipName = name;
            clip.end = GetMotionEndTime(*clip.motion);
            clip.loaded = 1;
        }
        flow.GetSnippet(0)->SetPos(60, 60);
        flow.GetSnippet(1)->SetPos(300, 80);
        flow.GetSnippet(2)->SetPos(160, 200);
        rig.EnterMotionFlowMode();
        Open(rig);
        page = OpenPage(PageMotionFlow);
        // What was done to set up the flow is no step that the test could undo.
        theHold.ClearUndo();
    }
    // These settings are shared by the whole program and would otherwise reach the next test.
    ~FlowWindows() override { moflowGraphSettings = {}; }

    HWND View() { return GetGraphWindow().view; }
    // Presses at the first point and lets go at the last. One point makes a click, two make a drag
    // from clip to clip; an empty way isn't allowed.
    void Mouse(std::vector<POINT> way) {
        User::Mouse(View(), WM_LBUTTONDOWN, way.front().x, way.front().y);
        for (POINT point : way) User::Mouse(View(), WM_MOUSEMOVE, point.x, point.y);
        User::Mouse(View(), WM_LBUTTONUP, way.back().x, way.back().y);
    }
    POINT Centre(int clip) { return GetClipCentre(*flow.GetSnippet(clip)); }
    void Save(HWND window, const char* name) {
        // Pictures are written only if PICTURES names a folder. Otherwise the steps run just the
        // same.
        if (const char* folder = std::getenv("PICTURES"))
            User::SavePicture(window, folder + ("/" + std::string(name)) + ".png");
    }

    KavMaster& rig;
    MoFlow& flow;
    HWND page = nullptr;
};

TEST_F(FlowWindows, BuildAScriptFromClips) {
    ASSERT_TRUE(page);
    Save(page, "page_empty");
    ASSERT_TRUE(User::Press(page, ShowGraph));
    ASSERT_TRUE(View());
    const HWND graph = GetGraphWindow().window;
    ASSERT_TRUE(User::Press(graph, 2066));
    Mouse({Centre(0), Centre(1)});
    Mouse({Centre(1), Centre(0)});
    Mouse({Centre(1), Centre(2)});
    Mouse({Centre(2)});
    Save(graph, "graph_linked");
    ASSERT_TRUE(User::Press(page, DefineScript));
    // The last clip is clicked twice and counts twice, which makes four items out of three clips.
    for (int clip : {0, 1, 2, 2}) Mouse({Centre(clip)});
    Save(page, "page_defining");
    Save(graph, "graph_defining");
    ASSERT_TRUE(User::Press(page, DefineScript));
    ASSERT_EQ(flow.activeScript->items.size(), 4u);
    ASSERT_TRUE(User::Select(page, ItemList, {1}));
    Save(page, "page_selected");
    ASSERT_TRUE(User::Press(page, 2090));
    const HWND editor = GetTransitionEditor().window;
    ASSERT_TRUE(editor);
    Save(editor, "transition");
    // Five frames, or 800 ticks, into the third item of the script.
    core->SetTime(flow.activeScript->items[2].startTime + 5 * 160);
    Save(editor, "transition_ghosts");
    ASSERT_TRUE(User::Press(page, 2077));
    Save(GetClipDialog().window, "clip");
    // Handed over before the presses that follow, since it is to run while the dialog is open.
    User::InDialog(343, [&](HWND dialog) { Save(dialog, "search"); });
    User::Press(editor, 1289);
    User::Press(GetDlgItem(editor, 1289), 1229);
    User::InDialog(251, [&](HWND dialog) { Save(dialog, "define"); });
    User::Press(page, DefineScript);
    User::Press(graph, 2139);
    Save(graph, "graph_costs");
}

}  // namespace
