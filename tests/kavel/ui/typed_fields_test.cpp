// What is typed into a field without Return is taken when the user goes on elsewhere, once, for the rig that
// was shown.
#include <functional>
#include <string>

#include "kavel/copypaste/resources.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/resources.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/twist_poses.h"
#include "kavel/ui/resources.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

// Types into fields of the panel without Return and checks that leaving the field takes the text
// over as a single undo step, for the rig that was shown. Each field is tried with each way of
// leaving it. Names in the list of twist poses are the exception: they change while typing and
// make no step. The second rig is there to show text that ends up in the wrong place.
class TypedFields : public PanelTest {
  protected:
    // As the host hears it from a keyboard.
    static void Type(HWND page, int field, const std::string& text) {
        ASSERT_TRUE(User::Type(page, field, text.substr(0, 1)));
        for (size_t i = 1; i < text.size(); ++i) {
            // The remaining characters go to whatever window has the focus, so a field that loses
            // it midway doesn't get the whole text.
            SendMessage(GetFocus(), WM_CHAR, WPARAM(text[i]), 0);
            ProcessMessages();
        }
    }

    KavMaster& rig = MakeMovingRig();
    KavMaster& other = MakeMovingRig();
};

TEST_F(TypedFields, AreTakenWhenTheFocusGoes) {
    const struct {
        MotionPage page;
        int field;
        std::string text;
        std::function<std::string(KavMaster&)> read;
    } fields[] = {
        {PageMain, main_page::NameField, "Dragon",
         [](KavMaster& rig) { return std::string(rig.GetRootName()); }},
        {PageLayers, layers_page::LayerName, "Base",
         [](KavMaster& rig) { return std::string(rig.records.record->layerName); }},
        {PageTwistPoses, twist_poses_page::TwistEdit, "40",
         [](KavMaster& rig) { return std::to_string(int(rig.GetTwistPoseTwist(part::LeftArm, 0))); }},
    };
    const struct {
        const char* where;
        std::function<void()> go;
        int steps;  // of its own
    } ways[] = {
        {"the other rig", [&] { HostUser::Click(other.GetNode(part::LeftArm, 1)); }, 1},
        {"nothing", [] { HostUser::Click(nullptr); }, 1},
        {"a toolbar", [] { Press(main_page::Trajectories); }, 0},
        {"another panel", [] { HostUser::ShowTask(TASK_NONE); }, 0},
        {"Return", [] { User::Key(VK_RETURN, true); }, 0},
    };
    for (const auto& field : fields)
        for (const auto& [where, go, ownSteps] : ways) {
            SCOPED_TRACE(field.text + ", then " + where);
            Open(rig, part::LeftArm, 1);
            const std::string before = field.read(rig), others = field.read(other);
            const unsigned steps = theHold.StepsMade();
            Type(OpenPage(field.page), field.field, field.text);
            go();
            EXPECT_EQ(field.read(rig), field.text);
            EXPECT_EQ(field.read(other), others);
            // One step for the text, plus that of the way itself: a click on the other rig makes
            // two in all, a toolbar button one.
            EXPECT_EQ(theHold.StepsMade(), steps + 1 + ownSteps);
            // The way's own step came after that of the text, so it is undone first, and the text
            // must survive this. Only the next undo takes the text back.
            for (int i = 0; i < ownSteps; ++i) Undo();
            EXPECT_EQ(field.read(rig), field.text);
            Undo();
            EXPECT_EQ(field.read(rig), before);
            Redo();
            EXPECT_EQ(field.read(rig), field.text);
            // Both rigs serve all rounds, so the next one must find the old text again.
            Undo();
        }
}

TEST_F(TypedFields, RenameTwistPosesAtOnceWithoutAStep) {
    Open(rig, part::LeftArm, 1);
    const std::string others = other.GetTwistPoseName(part::LeftArm, 0);
    const unsigned steps = theHold.StepsMade();
    // Long enough to show that a name isn't cut short.
    const std::string name(200, 'F');
    Type(OpenPage(PageTwistPoses), twist_poses_page::PoseList, name);
    EXPECT_EQ(rig.GetTwistPoseName(part::LeftArm, 0), name);
    HostUser::Click(other.GetNode(part::LeftArm, 1));
    EXPECT_EQ(rig.GetTwistPoseName(part::LeftArm, 0), name);
    EXPECT_EQ(other.GetTwistPoseName(part::LeftArm, 0), others);
    // The one step comes from selecting the other rig. None of the 200 characters made any.
    EXPECT_EQ(theHold.StepsMade(), steps + 1) << "the click";
}

}  // namespace
}  // namespace kavel
