/*
 * Feeds small resource sources to the reader and checks what the lookups return. Good sources go
 * through a library file, as in the program; the bad ones go straight to ReadResources, whose
 * message is compared word for word.
 */
#include "platform/windows/resources.h"

#include <gtest/gtest.h>

#include "tests/platform/windows/resource_library.h"

TEST(Resources, HandOutWhatTheSourceDefines) {
    HMODULE library = LibraryOf(R"(# a comment
text 12 "Kavel"   # another
text 40312 "Motion\t\"%s\"\n\\"
dialog 229 "Title" 380x260 page vscroll
  label "No id"
  radio 1388 "Keep" group default

  button 1 10,20,30,40 hidden disabled
  CustEdit 1170
menu 584
  popup "Options"
    item 0 "Zero"
    line
  item 7 "Seven"
strip 121 124 16x15 24
cursor 242
keys 170
  ctrl+shift+f 40005
  delete 40006
)");
    ASSERT_TRUE(library) << LoadLibraryError();
    char text[32];
    // The raw string above keeps its backslashes, so it is the reader that turns the escapes into
    // single characters; 13 are left.
    EXPECT_EQ(LoadString(library, 40312, text, sizeof text), 13);
    EXPECT_STREQ(text, "Motion\t\"%s\"\n\\");
    // The size includes the closing zero, so three letters fit into four bytes.
    EXPECT_EQ(LoadString(library, 12, text, 4), 3);
    EXPECT_STREQ(text, "Kav");

    const DialogTemplate* dialog = FindDialogTemplate(library, 229);
    ASSERT_TRUE(dialog);
    EXPECT_TRUE(dialog->page && dialog->vscroll && !dialog->hscroll);
    ASSERT_EQ(dialog->controls.size(), 4u);
    const ControlTemplate& radio = dialog->controls[1];
    EXPECT_TRUE(radio.startsGroup && radio.isDefault);
    // No place is given, so the radio button stands one row of 14 below the label and takes the
    // full width of the dialog.
    EXPECT_EQ(radio.y, 14);
    EXPECT_EQ(radio.width, 380);
    EXPECT_TRUE(dialog->controls[2].hidden && dialog->controls[2].disabled);
    // The button above begins at 20 and is 40 high, so the next control starts at 60.
    EXPECT_EQ(dialog->controls[3].y, 60) << "the next free row";

    const MenuTemplate* menu = FindMenuTemplate(library, 584);
    ASSERT_TRUE(menu);
    // Only the popup and item 7 stand at the outer margin; the other two belong to the popup.
    ASSERT_EQ(menu->items.size(), 2u);
    EXPECT_EQ(menu->items[0].items[1].kind, MenuTemplate::Line);
    // The second number of a strip names its mask, which is found under that id like a picture.
    EXPECT_TRUE(FindStripTemplate(library, 124)->isMask);
    EXPECT_TRUE(HasCursor(library, 242));
    const auto keys = AcceleratorsOf(LoadAccelerators(library, 170));
    ASSERT_EQ(keys.size(), 2u);
    EXPECT_EQ(keys[0].fVirt, FVIRTKEY | FCONTROL | FSHIFT);
    // Letters are stored in upper case, as virtual key codes are.
    EXPECT_EQ(keys[0].key, 'F');
    EXPECT_EQ(keys[1].cmd, 40006);
}

TEST(Resources, AMissingTextIsEmptyAndToldOnce) {
    HMODULE library = LibraryOf("text 1 \"\xC3\xA9\xC3\xA9\"\n");
    char text[8] = "before";
    testing::internal::CaptureStderr();
    // Without a library the result is empty too, but nothing is reported: the captured output
    // names text 2 alone, and once for two requests.
    EXPECT_EQ(LoadString(nullptr, 1, text, sizeof text), 0);
    EXPECT_EQ(LoadString(library, 2, text, sizeof text), 0);
    EXPECT_EQ(LoadString(library, 2, text, sizeof text), 0);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "not in the resource library: text 2\n");
    EXPECT_STREQ(text, "");
    // Three bytes are free before the closing zero. The second character would need bytes 3 and 4,
    // so only the first, with two bytes, is copied.
    EXPECT_EQ(LoadString(library, 1, text, 4), 2) << "no half character";
}

TEST(Resources, ABadSourceIsRefusedWithItsLine) {
    // Pairs of a source and its message. Lines count from 1 and empty ones count too, as the first
    // pair shows.
    const std::pair<const char*, const char*> cases[] = {
        {"text 1 \"a\"\n\ntext 1 \"b\"\n", "f:3: text 1 is defined twice"},
        {"dialog 5 \"\" 10x10\n  check 7\n  radio 7\n", "f:3: control 7 stands twice in dialog 5"},
        {"text 1 \"open\n", "f:1: a text without its closing quote"},
        {"text 70000 \"\"\n", "f:1: an id from 0 to 65535 expected"},
        {"dialog 5 \"\" 10x-10\n", "f:1: a size such as 220x80 expected"},
        {"dialog 5 \"\" 10x10\n  button 1 defualt\n", "f:2: not understood: defualt"},
        {"  button 1\n", "f:1: a part without its record"},
        {"menu 1\n  item 1 \"a\"\n    line\n", "f:3: items of one menu stand at one margin"},
        {"keys 1\n  ctrl+nokey 5\n", "f:2: unknown key: nokey"},
        {"picture 1\n", "f:1: unknown kind of record: picture"},
    };
    for (const auto& [source, error] : cases) {
        // New for each pair, so that the ids of one source do not count as duplicates in the next.
        Resources resources;
        EXPECT_EQ(ReadResources(source, "f", resources), error);
    }
}
