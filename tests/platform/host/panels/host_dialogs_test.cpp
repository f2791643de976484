/*
 * Runs the host's ready-made dialogs: choosing nodes by name, message boxes with a tick for not
 * showing them again, and the lists of lately used folders and file filters. The user's answer is
 * always prepared before the call that opens the dialog, because the call returns only with the
 * result. Without a prepared answer, choosing is cancelled and a message box gives its default
 * button.
 */
#include "platform/host/panels/host_dialogs.h"

#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window.h"
#include "tests/fixtures/host_test.h"

using HostDialogs = SceneTest;

TEST_F(HostDialogs, SelectByNameOffersWhatTheFilterTakes) {
    // UseResult sends the chosen nodes to Result in place of selecting them in the scene. Of the
    // four names picked below, Filter refuses Ball, and the hidden Elbow is not offered, which
    // leaves Shoulder and Hand.
    struct Chooser : HitByNameDlgCallback {
        bool UseFilter() override { return true; }
        bool Filter(INode* node) override { return std::string(node->Name()) != "Ball"; }
        bool UseResult() override { return true; }
        void Result(INodeTab& nodes) override {
            for (INode* node : nodes) chosen += std::string(node->Name()) + " ";
        }
        bool ShowHiddenAndFrozen() override { return false; }
        std::string chosen;
    } chooser;
    elbow->SetHidden(true);
    EXPECT_FALSE(core->SelectByName(&chooser));  // unprepared: cancelled
    HostUser::PickNodes({"Hand", "Ball", "Elbow", "Shoulder"});
    EXPECT_TRUE(core->SelectByName(&chooser));
    // The nodes come in the dialog's order, not in the order they were picked.
    EXPECT_EQ(chooser.chosen, "Shoulder Hand ");
    EXPECT_EQ(core->SelectedCount(), 0);

    // The plain callback leaves the work to the host, which selects the node itself.
    HitByNameDlgCallback plain;
    HostUser::PickNodes({"Ball"});
    EXPECT_TRUE(core->SelectByName(&plain));
    EXPECT_TRUE(ball->Selected());
}

TEST_F(HostDialogs, AHookReadsTheNameFieldAndTheCheckBox) {
    struct NameHook : MixerUICallback {
        // Reads both controls at every message, so after the dialog has closed the members hold
        // the last state seen. On WM_INITDIALOG the name is set first and then read back, which
        // gives "Mixer 1" if the user types nothing.
        int Hook(HWND window, unsigned message, WPARAM, LPARAM, DialogResizer*) override {
            char text[50];
            if (message == WM_INITDIALOG) SetDlgItemText(window, editId, "Mixer 1");
            GetDlgItemText(window, editId, text, sizeof text);
            name = text;
            checked = IsDlgButtonChecked(window, checkId) == 1;
            return 1;
        }
        std::string name;
        bool checked = false;
    } hook;
    HitByNameDlgCallback chooser;
    HostUser::PickNodes({"Ball"});
    core->SelectByName(&chooser, &hook);
    EXPECT_EQ(hook.name, "Mixer 1");
    HostUser::PickNodes({"Ball"}, "Props", true);
    core->SelectByName(&chooser, &hook);
    EXPECT_EQ(hook.name, "Props");
    EXPECT_TRUE(hook.checked);
}

TEST_F(HostDialogs, MessageBoxesRememberTheTickUntilTheNextAnswer) {
    unsigned state = 0;
    // The second button of a Yes/No box is No, so an unanswered box gives IDNO.
    constexpr unsigned YES_NO_DEFAULT_NO = MB_YESNO | MB_DEFBUTTON2;
    EXPECT_EQ(TavoMsgBox(nullptr, "Replace?", "Kavel", YES_NO_DEFAULT_NO, BOX_DO_NOT_SHOW_AGAIN, &state),
              IDNO);
    EXPECT_EQ(state & BOX_STATE_SHOW_AGAIN, BOX_STATE_SHOW_AGAIN);
    HostUser::AnswerOnce(IDYES, true);
    EXPECT_EQ(TavoMsgBox(nullptr, "Replace?", "Kavel", YES_NO_DEFAULT_NO, BOX_DO_NOT_SHOW_AGAIN, &state),
              IDYES);
    // The tick clears the bit that the first call had set.
    EXPECT_EQ(state & BOX_STATE_SHOW_AGAIN, 0u);
}

TEST_F(HostDialogs, FoldersUsedLatelyAreKeptForEachTitle) {
    HWND window = CreateWindow("TavoMain", "", WS_POPUP, 0, 0, 100, 100, nullptr, 0, nullptr);
    HWND combo = CreateWindow("ComboBox", "", WS_CHILD, 0, 0, 100, 20, window, 1095, nullptr);
    bmmHistoryList list;
    list.SetTitle("KavKavHistory");
    // 1095 is the id the combo box was created with, by which the list finds it in the window.
    list.SetDlgInfo(nullptr, window, 1095);
    list.NewPath("C:\\walks\\");
    list.NewPath("/runs");
    // The same folder as the first one, but for the slashes and the one at its end. It counts once
    // and moves to the front, so two entries remain.
    list.NewPath("C:/walks");
    list.SaveList();
    EXPECT_EQ(SendMessage(combo, CB_GETCOUNT, 0, 0), 2);

    bmmHistoryList other;
    // Another title has its own list, so it starts with no folder and its saving leaves the first
    // list alone.
    other.SetTitle("FigKavHistory");
    other.LoadDefaults();
    EXPECT_STREQ(other.InitialFolder, "");
    other.NewPath("/figures");
    other.SaveList();
    bmmHistoryList again;
    again.SetTitle("KavKavHistory");
    again.LoadDefaults();
    EXPECT_EQ(again.Folders(), (std::vector<std::string>{"C:/walks", "/runs"}));
    EXPECT_STREQ(again.InitialFolder, "C:/walks");
    DestroyWindow(window);

    FilterList filters;
    filters.Append("Motion", "*.kav");
    // The text holds zeros inside, so it is compared by length: 7 for "Motion" with its zero, 6
    // for the pattern with its zero, and 1 for the closing zero.
    EXPECT_EQ(std::string(filters.Text(), 14), std::string("Motion\0*.kav\0\0", 14));
}
