/*
 * Drives dialogs built from a small text resource as a user would, through the functions of User,
 * and checks the messages that reach the dialog procedure and their order. Procedure records each
 * WM_COMMAND in commands and then asks handle, which a test sets to answer or observe messages.
 * The fixture creates the dialog anew for each test and clears both. The later tests cover modal
 * dialogs, pages inside a parent, and message boxes.
 */
#include "platform/windows/dialog.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "platform/windows/controls.h"
#include "platform/windows/user.h"
#include "tests/platform/windows/resource_library.h"

namespace {

using Commands = std::vector<std::pair<int, int>>;  // id, notification

// What the dialog under test heard, and what it does beyond that.
Commands commands;
// While it is empty, Procedure answers 0 to everything, which means that the message was not
// handled.
std::function<LRESULT(HWND, unsigned, WPARAM, LPARAM)> handle;

// The command is recorded before the handler runs, so it is in the list even when the handler ends
// the dialog.
LRESULT Procedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_COMMAND) commands.push_back({LOWORD(wParam), HIWORD(wParam)});
    return handle ? handle(window, message, wParam, lParam) : 0;
}

// The ids are what the tests use. The group words matter: radio buttons 2 and 3 form one group and
// 4 begins another. The two lists are only 28 high, so that their four rows have to scroll.
constexpr const char* source = R"(dialog 10 "Controls" 200x400
  check 1 "Check"
  radio 2 "A" group
  radio 3 "B"
  radio 4 "C" group
  list 5 0,70,200,28
  multilist 6 0,100,200,28
  droplist 7
  combo 8
  trackbar 9
  listview 11 0,200,200,60
  tabs 12
  button 13 "Grey" disabled
  button 14 "Go" default
  progress 15
dialog 20 "Modal" 100x50
  button 1 "OK" default
dialog 21 "Page" 50x50 page
  button 1 "Inside"
)";

class DialogTest : public testing::Test {
  protected:
    void SetUp() override {
        library = LibraryOf(source);
        ASSERT_TRUE(library) << LoadLibraryError();
        // Creating the dialog already sends messages to Procedure, so a handler left from
        // elsewhere must be gone by then.
        handle = nullptr;
        dialog = CreateDialogParam(library, 10, nullptr, Procedure, 0);
        ASSERT_TRUE(dialog);
        // Drops what was heard during creation, so the tests can compare the whole list.
        commands.clear();
    }
    void TearDown() override {
        DestroyWindow(dialog);
        handle = nullptr;
        FreeLibrary(library);
    }
    HWND Item(int id) { return GetDlgItem(dialog, id); }
    // The message decides the kind of control: LB_ADDSTRING for lists, CB_ADDSTRING for combo
    // boxes.
    void Fill(int id, unsigned message, std::vector<const char*> rows) {
        for (const char* row : rows) SendMessage(Item(id), message, 0, reinterpret_cast<LPARAM>(row));
    }
    std::string TextOf(int id) {
        char text[64];
        GetDlgItemText(dialog, id, text, sizeof text);
        return text;
    }

    HMODULE library = nullptr;
    HWND dialog = nullptr;
};

}  // namespace

TEST_F(DialogTest, ButtonsChangeBeforeTheCommand) {
    // 9 is no state of a button, so the checks below also prove that the handler ran.
    unsigned seen = 9;
    handle = [&](HWND window, unsigned message, WPARAM wParam, LPARAM) {
        if (message == WM_COMMAND && LOWORD(wParam) == 1) seen = IsDlgButtonChecked(window, 1);
        return LRESULT(0);
    };
    CheckDlgButton(dialog, 1, BST_INDETERMINATE);
    EXPECT_TRUE(commands.empty()) << "a change by program is silent";
    EXPECT_TRUE(User::Press(dialog, 1));
    // From the indeterminate state a press leads to checked, and the next one to unchecked. The
    // handler sees the new state already.
    EXPECT_EQ(seen, 1u);
    EXPECT_TRUE(User::Press(dialog, 1));
    EXPECT_EQ(seen, 0u);

    CheckRadioButton(dialog, 2, 3, 2);
    CheckDlgButton(dialog, 4, 1);
    EXPECT_TRUE(User::Press(dialog, 3));
    EXPECT_FALSE(IsDlgButtonChecked(dialog, 2));
    EXPECT_TRUE(IsDlgButtonChecked(dialog, 3));
    EXPECT_TRUE(IsDlgButtonChecked(dialog, 4)) << "of another group";

    // A disabled button and an id that does not exist are refused, and neither adds a command to
    // the list below.
    EXPECT_FALSE(User::Press(dialog, 13));
    EXPECT_FALSE(User::Press(dialog, 99));
    EXPECT_EQ(commands, (Commands{{1, 0}, {1, 0}, {3, 0}}));
}

TEST_F(DialogTest, ListsSelectByRow) {
    Fill(5, LB_ADDSTRING, {"a", "b", "c", "d"});
    Fill(6, LB_ADDSTRING, {"a", "b", "c", "d"});
    // Selecting by message is silent, so the commands checked below come from the user's selection
    // alone.
    SendMessage(Item(5), LB_SETCURSEL, 1, 0);
    EXPECT_TRUE(User::Select(dialog, 5, {3}));
    EXPECT_EQ(SendMessage(Item(5), LB_GETCURSEL, 0, 0), 3);
    // Two rows fit into the list, so with four rows the first visible one can be at most 4 - 2 =
    // 2.
    EXPECT_EQ(SendMessage(Item(5), LB_GETTOPINDEX, 0, 0), 2) << "kept in range";
    EXPECT_EQ(commands, (Commands{{5, LBN_SETFOCUS}, {5, LBN_SELCHANGE}}));
    // The rows count from 0 to 3, so 4 is refused.
    EXPECT_FALSE(User::Select(dialog, 5, {4}));
    EXPECT_TRUE(User::DoubleClick(dialog, 5, 0));
    EXPECT_EQ(commands.back(), (std::pair<int, int>{5, LBN_DBLCLK}));

    // Row -1 addresses all rows at once.
    SendMessage(Item(6), LB_SETSEL, 1, -1);
    EXPECT_EQ(SendMessage(Item(6), LB_GETSELCOUNT, 0, 0), 4);
    // The user's selection replaces the former one, so of four rows two remain, and they are
    // reported in ascending order whatever the order given here.
    EXPECT_TRUE(User::Select(dialog, 6, {3, 1}));
    int rows[4];
    ASSERT_EQ(SendMessage(Item(6), LB_GETSELITEMS, 4, reinterpret_cast<LPARAM>(rows)), 2);
    EXPECT_EQ(rows[0], 1);
    EXPECT_EQ(rows[1], 3);
    EXPECT_TRUE(User::Select(dialog, 6, {}));
    EXPECT_EQ(SendMessage(Item(6), LB_GETSELCOUNT, 0, 0), 0);
}

TEST_F(DialogTest, ComboBoxesTellOfTheirListAndTyping) {
    Fill(8, CB_ADDSTRING, {"old"});
    std::string updated;
    handle = [&](HWND, unsigned message, WPARAM wParam, LPARAM) {
        // Adds the row while the list is opening. Row 1 exists only from then on, so the selection
        // below works only if the list is opened before the row is looked up.
        if (message == WM_COMMAND && HIWORD(wParam) == CBN_DROPDOWN) Fill(8, CB_ADDSTRING, {"new"});
        if (message == WM_COMMAND && HIWORD(wParam) == CBN_EDITUPDATE) updated = TextOf(8);
        return LRESULT(0);
    };
    EXPECT_TRUE(User::Select(dialog, 8, {1})) << "a row added while the list opened";
    EXPECT_EQ(TextOf(8), "new");
    EXPECT_EQ(commands,
              (Commands{{8, CBN_SETFOCUS}, {8, CBN_DROPDOWN}, {8, CBN_SELCHANGE}, {8, CBN_CLOSEUP}}));

    commands.clear();
    // Two bytes in UTF-8 but one character, so there is one pair of notifications.
    EXPECT_TRUE(User::Type(dialog, 8, "\xC3\xA9"));
    EXPECT_EQ(TextOf(8), "\xC3\xA9");
    // The text is already changed when CBN_EDITUPDATE arrives.
    EXPECT_EQ(updated, "\xC3\xA9");
    EXPECT_EQ(commands, (Commands{{8, CBN_EDITUPDATE}, {8, CBN_EDITCHANGE}}));
    // Typed text belongs to no row, so the selection is gone.
    EXPECT_EQ(SendMessage(Item(8), CB_GETCURSEL, 0, 0), -1);
    EXPECT_FALSE(User::Type(dialog, 7, "no edit field"));

    // The procedure of the edit field can be replaced.
    static WNDPROC before;
    static int characters;
    // Statics keep their value when the test is repeated in one process.
    characters = 0;
    before = reinterpret_cast<WNDPROC>(
        SetWindowLong(GetWindow(Item(8), GW_CHILD), GWL_WNDPROC,
                      reinterpret_cast<std::intptr_t>(
                          +[](HWND window, unsigned message, WPARAM wParam, LPARAM lParam) -> LRESULT {
                              characters += message == WM_CHAR;
                              // The former procedure still has to get every message, or the
                              // characters would not reach the text.
                              return CallWindowProc(before, window, message, wParam, lParam);
                          })));
    User::Type(dialog, 8, "ab");
    EXPECT_EQ(characters, 2);
    // Typing replaces the former text instead of adding to it.
    EXPECT_EQ(TextOf(8), "ab");
}

TEST_F(DialogTest, ListViewsTellOfEveryChangeAndEditLabels) {
    std::vector<int> codes;
    std::string given;
    handle = [&](HWND, unsigned message, WPARAM, LPARAM lParam) {
        if (message != WM_NOTIFY) return LRESULT(0);
        auto* notice = reinterpret_cast<NMLVDISPINFO*>(lParam);
        codes.push_back(notice->hdr.code);
        // A nonzero answer to LVN_BEGINLABELEDIT forbids the edit, so row 0 cannot be renamed and
        // row 1 can.
        if (notice->hdr.code == LVN_BEGINLABELEDIT) return LRESULT(notice->item.iItem == 0);
        if (notice->hdr.code == LVN_ENDLABELEDIT) given = notice->item.pszText;
        // A nonzero answer to LVN_ENDLABELEDIT accepts the new text; with 0 the row would keep its
        // old one.
        return LRESULT(notice->hdr.code == LVN_ENDLABELEDIT);
    };
    HWND list = Item(11);
    char text[32] = "row";
    for (int i = 0; i < 2; ++i) {
        // The last field is the row's own value, 50 for the first and 51 for the second, by which
        // the row is known again below.
        LVITEM item = {LVIF_TEXT | LVIF_PARAM, i, 0, 0, 0, text, 0, 50 + i};
        EXPECT_EQ(SendMessage(list, LVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item)), i);
    }
    EXPECT_TRUE(codes.empty());
    LVITEM selected = {LVIF_STATE, 0, 0, LVIS_SELECTED, LVIS_SELECTED, nullptr, 0, 0};
    SendMessage(list, LVM_SETITEMSTATE, 0, reinterpret_cast<LPARAM>(&selected));
    // Unlike check boxes and lists, a list view also tells of a selection made by the program.
    EXPECT_EQ(codes, (std::vector<int>{LVN_ITEMCHANGED}));

    EXPECT_FALSE(User::EditLabel(dialog, 11, 0, "refused"));
    EXPECT_TRUE(User::EditLabel(dialog, 11, 1, "named"));
    EXPECT_EQ(given, "named");
    LVITEM read = {LVIF_TEXT | LVIF_STATE | LVIF_PARAM, 1, 0, 0, LVIS_SELECTED, text, sizeof text, 0};
    SendMessage(list, LVM_GETITEM, 0, reinterpret_cast<LPARAM>(&read));
    EXPECT_STREQ(text, "named");
    // Row 0 was selected before, so editing the label has selected row 1.
    EXPECT_EQ(read.state, LVIS_SELECTED);
    EXPECT_EQ(read.lParam, 51);
    // The edit field exists only while a label is being edited.
    EXPECT_FALSE(SendMessage(list, LVM_GETEDITCONTROL, 0, 0));
}

TEST_F(DialogTest, BarsAndTabsFollowTheUser) {
    std::vector<LRESULT> positions;
    handle = [&](HWND, unsigned message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_HSCROLL && LOWORD(wParam) == SB_THUMBTRACK)
            positions.push_back(SendMessage(reinterpret_cast<HWND>(lParam), TBM_GETPOS, 0, 0));
        if (message == WM_NOTIFY) positions.push_back(SendMessage(Item(12), TCM_GETCURSEL, 0, 0));
        return LRESULT(0);
    };
    SendMessage(Item(9), TBM_SETRANGEMIN, 1, 10);
    SendMessage(Item(9), TBM_SETRANGEMAX, 1, 60);
    EXPECT_TRUE(User::Slide(dialog, 9, 42));
    // Beyond the end of the range from 10 to 60, so the handler sees 60.
    EXPECT_TRUE(User::Slide(dialog, 9, 99));
    for (const char* name : {"A", "B", "C"}) {
        TCITEM tab = {TCIF_TEXT, name};
        // Index 9 lies past the end, so each tab is appended and C gets index 2.
        SendMessage(Item(12), TCM_INSERTITEM, 9, reinterpret_cast<LPARAM>(&tab));
    }
    EXPECT_TRUE(User::Select(dialog, 12, {2}));
    EXPECT_EQ(positions, (std::vector<LRESULT>{42, 60, 2}));
    SendMessage(Item(15), PBM_SETPOS, 70, 0);
    EXPECT_EQ(SendMessage(Item(15), PBM_GETPOS, 0, 0), 70);
}

TEST_F(DialogTest, EnterAndEscapeAreTheDialogsUnlessAControlWantsThem) {
    // Typing puts the focus into the combo box, to which the keys below go.
    User::Type(dialog, 8, "x");
    commands.clear();
    User::Key(VK_RETURN, true);
    User::Key(VK_ESCAPE, true);
    // Enter presses the default button 14. Escape sends IDCANCEL although the dialog has no such
    // button.
    EXPECT_EQ(commands, (Commands{{14, 0}, {IDCANCEL, 0}}));
    // The focused control now asks for all keys, so Enter goes to it and the dialog's default
    // button hears nothing.
    SetWindowLong(GetFocus(), GWL_WNDPROC,
                  reinterpret_cast<std::intptr_t>(+[](HWND, unsigned message, WPARAM, LPARAM) -> LRESULT {
                      return message == WM_GETDLGCODE ? DLGC_WANTALLKEYS : 0;
                  }));
    User::Key(VK_RETURN, true);
    EXPECT_EQ(commands.size(), 2u);
}

TEST_F(DialogTest, ModalDialogsEndHoweverTheyAreTreated) {
    User::Reset();
    auto show = [&] { return DialogBoxParam(library, 20, dialog, Procedure, 7); };
    // A template that the library does not hold gives -1 and opens nothing, so it does not count
    // in the log below.
    EXPECT_EQ(DialogBoxParam(library, 999, dialog, Procedure, 0), -1);
    EXPECT_EQ(show(), 0) << "it survives its close box and is ended";

    handle = [](HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_INITDIALOG) {
            EXPECT_EQ(lParam, 7);
        }
        // OK ends the dialog with -1 and any other command with 5, so the result tells which one
        // arrived.
        if (message == WM_COMMAND) EndDialog(window, LOWORD(wParam) == IDOK ? -1 : 5);
        return LRESULT(message == WM_COMMAND);
    };
    EXPECT_EQ(show(), 5) << "Cancel, since nobody handles the close";
    // Prepares what is to happen inside the next dialog 20, since the call that shows it returns
    // only after the dialog has ended.
    User::InDialog(20, [&](HWND window) {
        EXPECT_FALSE(User::Press(dialog, 1)) << "the owner waits";
        EXPECT_TRUE(User::Press(window, IDOK));
        // EndDialog only marks the dialog as ended; the window is still there until the call
        // returns.
        EXPECT_TRUE(IsWindow(window));
    });
    EXPECT_EQ(show(), -1);
    // The owner is enabled again once the dialog is gone.
    EXPECT_TRUE(User::Press(dialog, 1));

    handle = [](HWND window, unsigned message, WPARAM, LPARAM) {
        return LRESULT(message == WM_CLOSE && DestroyWindow(window));
    };
    EXPECT_EQ(show(), 0) << "destroyed, as by Cancel";
    EXPECT_FALSE(User::Find(20));
    // One entry for each of the four calls of show; the third was ended with -1.
    ASSERT_EQ(User::log.size(), 4u);
    EXPECT_EQ(User::log[2].answer, -1);
}

TEST_F(DialogTest, PagesLieInTheirParentAndAreActivatedWithIt) {
    handle = nullptr;
    // Static so that the procedure can reach it without a capture and pass as a plain function
    // pointer.
    static std::vector<std::pair<std::string, int>> active;
    active.clear();
    auto procedure = [](HWND window, unsigned message, WPARAM wParam, LPARAM) -> LRESULT {
        if (message != WM_ACTIVATE) return 0;
        char title[16];
        GetWindowText(window, title, sizeof title);
        // The low value is 0 when the window loses the activation, 1 when it gains it otherwise
        // and 2 when it gains it by a click.
        active.push_back({title, static_cast<int>(wParam)});
        return 0;
    };
    HWND first = CreateDialogParam(library, 21, dialog, procedure, 0);
    HWND floating = CreateDialogParam(library, 20, dialog, procedure, 0);
    EXPECT_EQ(GetParent(first), dialog);
    EXPECT_EQ(User::Find(21), first);
    User::Press(first, 1);
    User::Press(dialog, 1);
    User::Press(first, 1);
    const HWND focus = GetFocus();
    // The page owns this dialog. When it ends, the page is active again with 1, since no click
    // brought it back, and the focus returns to the control that had it.
    DialogBoxParam(library, 20, first, procedure, 0);
    EXPECT_EQ(GetFocus(), focus);
    DestroyWindow(first);
    EXPECT_EQ(active, (std::vector<std::pair<std::string, int>>{{"Modal", 1},
                                                                {"Modal", 0},
                                                                {"Page", 2},
                                                                {"Page", 0},
                                                                {"Page", 2},
                                                                {"Page", 0},
                                                                {"Modal", 1},
                                                                {"Modal", 0},
                                                                {"Page", 1},
                                                                {"Page", 0}}));
    // The floating dialog is owned by this one and not its child, and still has to go with it.
    DestroyWindow(dialog);
    EXPECT_FALSE(IsWindow(floating)) << "it dies with its owner";
}

TEST(MessageBox, AnswersAsPreparedOrByItsDefaultButton) {
    struct {
        unsigned flags;
        // A prepared value of 0 means that no answer is prepared, and the box takes its default
        // button, the second one under MB_DEFBUTTON2.
        int prepared, answer;
    } cases[] = {{MB_OK, 0, IDOK},
                 {MB_OKCANCEL, IDCANCEL, IDCANCEL},
                 {MB_YESNO, 0, IDYES},
                 {MB_YESNO | MB_ICONEXCLAMATION | MB_DEFBUTTON2, 0, IDNO},
                 {MB_YESNOCANCEL, IDCANCEL, IDCANCEL},
                 {MB_YESNO, IDOK, IDYES}};  // it has no such button
    for (const auto& each : cases) {
        // Clears the log and any answer left over, so the cases do not depend on each other.
        User::Reset();
        if (each.prepared) User::AnswerBox(each.prepared);
        EXPECT_EQ(MessageBox(nullptr, "text", nullptr, each.flags), each.answer);
        ASSERT_EQ(User::log.size(), 1u);
        EXPECT_EQ(User::log[0].text, "text");
    }
}
