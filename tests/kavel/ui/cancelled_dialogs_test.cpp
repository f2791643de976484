// Dialogs that open from the pages, when the user has second thoughts.
#include <cstring>
#include <vector>

#include "kavel/copypaste/resources.h"
#include "kavel/figure/resources.h"
#include "kavel/mocap/resources.h"
#include "kavel/ui/resources.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/panel_test.h"

namespace {

using namespace kavel;

// Presses the choices of a dialog, cancels it, opens it again and expects the checks of the first
// time. ButtonsOf gathers the buttons and ChecksIn reads their states in the same order, so two
// lists can be compared as they are. What to do in a dialog is given to User::InDialog before the
// press that opens it.
std::vector<HWND> ButtonsOf(HWND dialog) {
    std::vector<HWND> buttons;
    EnumChildWindows(
        dialog,
        [](HWND control, LPARAM found) {
            // The callback can capture nothing, so the list comes in as the parameter. Returning 1
            // keeps the enumeration going.
            char kind[20];
            GetClassName(control, kind, sizeof kind);
            if (!strcmp(kind, "Button")) reinterpret_cast<std::vector<HWND>*>(found)->push_back(control);
            return 1;
        },
        reinterpret_cast<LPARAM>(&buttons));
    return buttons;
}

// Push buttons are in the list as well and count as unchecked.
std::vector<int> ChecksIn(HWND dialog) {
    std::vector<int> checks;
    for (HWND button : ButtonsOf(dialog)) checks.push_back(IsDlgButtonChecked(dialog, GetDlgCtrlID(button)));
    return checks;
}

using CancelledDialogs = PanelTest;

TEST_F(CancelledDialogs, ForgetWhatWasChosen) {
    Open(MakeWalkingRig());
    const struct {
        MotionPage page;
        int button, dialog;
    } CASES[] = {{PageMain, main_page::Convert, to_free_form_dialog::Dialog},
                 {PageMain, main_page::Preferences, display_preferences::Dialog},
                 {PageCopyPaste, copy_page::Options, copy_options::Dialog},
                 {PageMotionCapture, capture_page::ConvertSeveral, batch_dialog::Dialog}};
    for (const auto& [page, button, dialog] : CASES) {
        std::vector<int> offered, again;
        User::InDialog(dialog, [&](HWND window) {
            offered = ChecksIn(window);
            for (HWND choice : ButtonsOf(window)) {
                char text[40];
                GetWindowText(choice, text, sizeof text);
                const int id = GetDlgCtrlID(choice);
                // OK and Cancel would close the dialog too early, and a button with dots in its
                // text leads to another one.
                if (id != IDOK && id != IDCANCEL && !strstr(text, "...")) User::Press(window, id);
            }
            // If no press had changed a check, finding the old ones again would prove nothing.
            EXPECT_NE(ChecksIn(window), offered) << dialog;
            User::Press(window, IDCANCEL);
        });
        OpenPage(page);
        ASSERT_TRUE(Press(button, page)) << dialog;
        User::InDialog(dialog, [&](HWND window) { again = ChecksIn(window); });
        ASSERT_TRUE(Press(button, page)) << dialog;
        EXPECT_EQ(again, offered) << dialog;
    }
}

}  // namespace
