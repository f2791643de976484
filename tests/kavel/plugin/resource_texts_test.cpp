/*
 * Checks how texts are fetched by number from the resource library and shown in dialogs and
 * message boxes. The fixture writes a small text file, loads it as that library and clears the log
 * of messages. The tests then look up numbers that are there and numbers that are not, and read
 * the log for what was shown.
 */
#include "kavel/plugin/resource_texts.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <string>

#include "kavel/keytools/resources.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/resources.h"
#include "platform/windows/dialog.h"
#include "platform/windows/module.h"
#include "platform/windows/runtime.h"
#include "platform/windows/user.h"

namespace kavel {
namespace {

struct ResourceTexts : testing::Test {
    ResourceTexts() {
        const std::string path = TemporaryFolder() + "/texts.str";
        std::FILE* file = OpenFile(path.c_str(), "w");
        std::fputs(
            "text 12 \"Title\"\ntext 20 \"Something went wrong\"\n"
            "text 583 \"A title that is longer than the dialog can take\"\ntext 585 \"Choose\"\n",
            file);
        std::fclose(file);
        // The file must be closed by now, so that all its texts are written.
        resourceLibrary = LoadLibraryA(path.c_str());
        User::Reset();
    }
    ~ResourceTexts() override {
        FreeLibrary(resourceLibrary);
        resourceLibrary = nullptr;
    }
};

TEST_F(ResourceTexts, AreFoundByNumber) {
    // Checked here because a constructor can't end a test with ASSERT.
    ASSERT_NE(resourceLibrary, nullptr);
    EXPECT_STREQ(GetString(text::PlayInRealTime), "Something went wrong");
    EXPECT_EQ(GetString(text::SelectVertical), nullptr);
    char buffer[10] = "unchanged";
    EXPECT_EQ(GetStringBuf(text::PlayInRealTime, buffer, sizeof buffer), buffer);
    // Ten bytes hold nine characters and the terminator, so the text is cut after its first word.
    EXPECT_STREQ(buffer, "Something");

    SelectObjectsInTAVO dialog;
    EXPECT_STREQ(dialog.ButtonText(), "Choose");
    // Cut to 31 characters.
    EXPECT_STREQ(dialog.Title(), "A title that is longer than the");
}

TEST_F(ResourceTexts, MessagesShowThemWithTheirIcon) {
    EXPECT_EQ(ShowResourceMessage(text::PlayInRealTime, 1), IDOK);
    EXPECT_EQ(ShowResourceMessage(text::SelectVertical, 0), IDOK) << "shown even without a text";
    ASSERT_EQ(User::log.size(), 2u);
    EXPECT_EQ(User::log[0].title, "Title");
    EXPECT_EQ(User::log[0].text, "Something went wrong");
    EXPECT_EQ(User::log[1].text, "");
}

TEST_F(ResourceTexts, MissingLibraryGivesEmptyTexts) {
    const HMODULE library = resourceLibrary;
    resourceLibrary = nullptr;
    char buffer[10] = "unchanged";
    EXPECT_EQ(GetString(text::PlayInRealTime), nullptr);
    // Without a library the buffer is still emptied, so a caller that ignores the result reads no
    // old text.
    EXPECT_EQ(GetStringBuf(text::PlayInRealTime, buffer, sizeof buffer), nullptr);
    EXPECT_STREQ(buffer, "");
    // Given back so that the fixture's destructor can free it.
    resourceLibrary = library;
}

}  // namespace
}  // namespace kavel
