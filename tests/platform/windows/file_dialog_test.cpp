/*
 * Runs the open and save dialogs without a user: User::ChooseFile prepares the answer, and the
 * next dialog call takes it and fills the record. The fixture supplies a folder with two files and
 * a record whose pointers lead into the fixture itself. Where a test hangs its own panel into the
 * dialog, the hook notes what it hears in a list that is compared at the end.
 */
#include "platform/windows/file_dialog.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>

#include "platform/windows/dialog.h"
#include "platform/windows/user.h"
#include "tests/platform/windows/resource_library.h"

namespace {

// Global because the hook is a plain function without an object of its own; SetUp empties it for
// each test.
std::vector<std::string> heard;

// Notes the start, the notices and the end of a panel. The panel is a child of the dialog, so the
// chosen name is asked of its parent. Returning 0 lets the dialog carry on.
LRESULT Panel(HWND panel, unsigned message, WPARAM, LPARAM lParam) {
    char text[260] = "";
    if (message == WM_INITDIALOG)
        heard.push_back("init " + std::to_string(reinterpret_cast<OPENFILENAME*>(lParam)->lCustData));
    if (message == WM_NOTIFY) {
        auto* notice = reinterpret_cast<OFNOTIFY*>(lParam);
        SendMessage(GetParent(panel), CDM_GETSPEC, sizeof text, reinterpret_cast<LPARAM>(text));
        heard.push_back(std::to_string(notice->hdr.code) + " " + std::to_string(notice->lpOFN->nFilterIndex) +
                        " " + text);
    }
    if (message == WM_DESTROY) heard.push_back("destroy");
    return 0;
}

class FileDialogTest : public testing::Test {
  protected:
    void SetUp() override {
        heard.clear();
        folder = TemporaryFolder() + "/files";
        std::filesystem::create_directories(folder + "/deeper");
        // The loop variable hides the member of the same name; from the next line on, name is the
        // buffer again.
        for (const char* name : {"/a.kav", "/b.kav"}) std::fclose(OpenFile((folder + name).c_str(), "w"));
        // Ends in a backslash, so the tests also cover joining such a folder with a name.
        initial = folder + "\\";
        record.lpstrFile = name;
        record.nMaxFile = sizeof name;
        record.lpstrFileTitle = title;
        record.nMaxFileTitle = sizeof title;
        record.lpstrInitialDir = initial.c_str();
        record.nFilterIndex = 1;
        record.lCustData = 3;
        record.Flags = OFN_EXPLORER;
    }

    // The record points into name, title and initial, so these must keep their place while a
    // dialog uses it.
    OPENFILENAME record = {};
    std::string folder, initial;
    char name[256] = "*.kav", title[256] = "";
};

}  // namespace

// The answer has no extension, so the default one is added, and the backslash becomes a slash.
// Both offsets count from the start of the full path: one to "walk.kav", the other past its dot.
TEST_F(FileDialogTest, FillsTheRecordWithOneFullPath) {
    User::ChooseFile({"deeper\\walk"}, 2);
    record.lpstrDefExt = "kav";
    ASSERT_TRUE(GetSaveFileNameA(&record));
    EXPECT_EQ(name, folder + "/deeper/walk.kav");
    EXPECT_STREQ(title, "walk.kav");
    EXPECT_STREQ(name + record.nFileOffset, "walk.kav");
    EXPECT_STREQ(name + record.nFileExtension, "kav");
    EXPECT_EQ(record.nFilterIndex, 2);

    // The same record again: the name chosen before is proposed and taken.
    User::ChooseFile({});
    ASSERT_TRUE(GetSaveFileNameA(&record));
    EXPECT_EQ(name, folder + "/deeper/walk.kav");

    // Without a default extension the name stays bare, and the extension offset is 0. The folder
    // of the former choice does not count.
    User::ChooseFile({"plain"});
    record.lpstrDefExt = nullptr;
    ASSERT_TRUE(GetSaveFileNameA(&record));
    EXPECT_EQ(name, folder + "/plain") << "counted from the initial folder";
    EXPECT_EQ(record.nFileExtension, 0);
}

TEST_F(FileDialogTest, SeveralNamesFollowTheirFolder) {
    record.Flags |= OFN_ALLOWMULTISELECT;
    User::ChooseFile({folder + "/a.kav", folder + "/b.kav"});
    ASSERT_TRUE(GetOpenFileNameA(&record));
    // The folder and each name end with a zero, and one more zero ends the list. That last one is
    // the terminator of c_str, hence size + 1 in the comparison.
    const std::string expected = folder + '\0' + "a.kav" + '\0' + "b.kav" + '\0';
    EXPECT_EQ(std::memcmp(name, expected.c_str(), expected.size() + 1), 0);
    EXPECT_STREQ(name + record.nFileOffset, "a.kav");
    User::ChooseFile({"a.kav"});
    ASSERT_TRUE(GetOpenFileNameA(&record));
    EXPECT_EQ(name, folder + "/a.kav") << "one name is one full path";
}

// Refused answers look like a cancel: the call returns false, the error stays 0 and the proposed
// name is untouched. A buffer too small for the path also leaves the name alone, but does report
// an error.
TEST_F(FileDialogTest, ACancelLeavesTheRecordAlone) {
    EXPECT_FALSE(GetOpenFileNameA(&record)) << "unprepared";
    record.Flags |= OFN_FILEMUSTEXIST;
    User::ChooseFile({"missing.kav"});
    EXPECT_FALSE(GetOpenFileNameA(&record));
    User::ChooseFile({"a.kav", "b.kav"});
    EXPECT_FALSE(GetOpenFileNameA(&record)) << "it takes one name only";
    EXPECT_EQ(CommDlgExtendedError(), 0u);
    EXPECT_STREQ(name, "*.kav");
    User::ChooseFile({"a.kav"});
    record.nMaxFile = 10;
    EXPECT_FALSE(GetOpenFileNameA(&record));
    EXPECT_NE(CommDlgExtendedError(), 0u);
    EXPECT_STREQ(name, "*.kav");
}

TEST_F(FileDialogTest, ThePanelFollowsTheCourseOfTheDialog) {
    record.hInstance = LibraryOf("dialog 344 \"\" 200x100\n  check 5 \"Option\"\n  button 6 \"Elsewhere\"\n");
    record.lpTemplateName = 344;
    record.lpfnHook = Panel;
    record.Flags |= OFN_ENABLEHOOK | OFN_ENABLETEMPLATE;
    // The function runs while the dialog is open. It changes the folder, so the relative name
    // a.kav is then found in "deeper"; the file need not exist, as OFN_FILEMUSTEXIST is not set.
    User::ChooseFile({"a.kav"}, 2, [&](HWND panel) {
        EXPECT_TRUE(User::Press(panel, 5));
        SetDialogFolder(GetParent(panel), folder + "/deeper");
    });
    ASSERT_TRUE(GetOpenFileNameA(&record));
    EXPECT_EQ(name, folder + "/deeper/a.kav");
    // The first notice still carries filter 1 and the proposed pattern; the later two carry the
    // prepared filter and name.
    EXPECT_EQ(heard, (std::vector<std::string>{"init 3", "-601 1 *.kav", "-602 2 a.kav", "-606 2 a.kav",
                                               "destroy"}));

    heard.clear();
    User::ChooseFile({"b.kav"}, 1, [](HWND panel) { User::Press(GetParent(panel), IDCANCEL); });
    EXPECT_FALSE(GetOpenFileNameA(&record));
    EXPECT_EQ(heard.back(), "destroy") << "also after a cancel";

    // The library has no dialog 345, which is an error and not a cancel.
    record.lpTemplateName = 345;
    EXPECT_FALSE(GetOpenFileNameA(&record));
    EXPECT_NE(CommDlgExtendedError(), 0u);
}
