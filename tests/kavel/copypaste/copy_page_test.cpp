// The copy and paste page, as its user works with it.
#include "kavel/copypaste/copy_page.h"

#include <string>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/copypaste/copy_pictures.h"
#include "kavel/copypaste/resources.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/bitmap.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Opens the copy and paste page as a real dialog and works it through window messages, then checks
// the texts, buttons and picture it shows along with the collections behind it. Press() stands for
// a click and Type() for an edit in one of the name boxes; Shown(), IsEnabled() and ShowsPicture()
// read the result. The options, the current copy type and the motion panel are global, so the
// fixture sets them before the page is made and clears the options and the panel afterwards.
class CopyPasteEditing : public RigTest {
  protected:
    // The members below are initialized before this body runs, so rig can already be given to the
    // panel and to the dialog. The panel has to know its rig before the page is created.
    CopyPasteEditing() {
        copyPasteOptions = {};
        GetCopyCollections().currentCopyType = PostureCopy;
        GetMotionPanel().panelInterface = core;
        GetMotionPanel().panelMaster = &rig;
        page = CreateDialogParam(resourceLibrary, copy_page::Dialog, core->MainWindow(), CopyPasteRolloutProc,
                                 reinterpret_cast<LPARAM>(&rig));
    }
    // The page goes first, while the rig and the panel it works with are still set. The panel is
    // cleared only after the rig has ended its editing.
    ~CopyPasteEditing() override {
        DestroyWindow(page);
        constexpr unsigned REMOVE_PAGES = 1;
        rig.EndEditParams(core, REMOVE_PAGES, nullptr);  // those of the modes that were entered
        GetMotionPanel() = {};
        copyPasteOptions = {};
    }
    // SendMessage() returns when the page has handled the click. What the page posted meanwhile is
    // handled by ProcessMessages(), so checks after this see the finished state.
    void Press(int control) {
        SendMessage(page, WM_COMMAND, WPARAM(control), 0);
        ProcessMessages();
    }
    // Both the toolbar and the button have to be released, so the state is read into a variable
    // first.
    bool IsEnabled(int toolbar, int id) {
        ICustToolbar* bar = GetICustToolbar(GetDlgItem(page, toolbar));
        ICustButton* button = bar->Button(id);
        const bool isEnabled = button->IsEnabled();
        ReleaseICustButton(button);
        ReleaseICustToolbar(bar);
        return isEnabled;
    }
    std::string Shown(int list) {
        char text[300] = "";
        GetWindowText(GetDlgItem(page, list), text, sizeof text);
        return text;
    }
    // A combo box sends CBN_EDITUPDATE when a user types but not when its text is set by code, so
    // the message is sent by hand. Each call replaces the whole text and stands for one moment of
    // typing.
    void Type(int list, const char* text) {
        SetWindowText(GetDlgItem(page, list), text);
        SendMessage(page, WM_COMMAND, MAKEWPARAM(list, CBN_EDITUPDATE), 0);
    }
    bool ShowsPicture() {
        ICustImage* image = GetICustImage(GetDlgItem(page, copy_page::Picture));
        const bool isShown = image->ImageIndex() >= 0;
        ReleaseICustImage(image);
        return isShown;
    }
    int PageHeight() {
        RECT area;
        GetWindowRect(page, &area);
        return area.bottom - area.top;
    }

    KavMaster& rig = MakeMovingRig();
    HWND page = nullptr;
};

TEST_F(CopyPasteEditing, OnlyCancelTakesOptionsBack) {
    for (const bool cancels : {true, false}) {
        const int before = copyPasteOptions.keepCollectionsOnOpen;
        // Prepared before the press that opens the dialog, because the option is compared as soon
        // as that press returns.
        User::InDialog(copy_options::Dialog, [cancels](HWND dialog) {
            User::Press(dialog, copy_options::KeepOnOpen);
            if (cancels)
                User::Press(dialog, IDCANCEL);
            else
                User::Close(dialog);
        });
        Press(copy_page::Options);
        // The box is toggled in both rounds, so the option may equal its old value only in the
        // round that cancels.
        EXPECT_EQ(copyPasteOptions.keepCollectionsOnOpen == before, cancels);
    }
}

TEST_F(CopyPasteEditing, CopiesNamesAndPastes) {
    ASSERT_TRUE(page);
    EXPECT_FALSE(IsEnabled(copy_page::CopyToolbar, copy_page::Copy)) << "there is no collection";
    EXPECT_FALSE(ShowsPicture());
    Press(copy_page::NewCollection);
    EXPECT_EQ(Shown(copy_page::CollectionNames), "Collection01");
    EXPECT_FALSE(IsEnabled(copy_page::CopyToolbar, copy_page::Paste));

    core->Select(rig.GetNode(part::LeftArm, 1));
    Press(copy_page::Copy);
    EXPECT_EQ(Shown(copy_page::CopyNames), "LeftArm01");
    EXPECT_TRUE(ShowsPicture());
    ASSERT_TRUE(GetCurrentCopy()->thumbnail);
    EXPECT_TRUE(IsEnabled(copy_page::CopyToolbar, copy_page::Paste));
    EXPECT_FALSE(IsEnabled(copy_page::BodyToolbar, copy_page::WithHeight)) << "the body isn't in the copy";
    Press(copy_page::Copy);
    EXPECT_EQ(Shown(copy_page::CopyNames), "LeftArm02");

    // What is typed may be the name of another copy for a moment. However many letters, a new name is one
    // step.
    CopyInfo* edited = GetCurrentCopy();
    const unsigned steps = theHold.StepsMade();
    const std::string longest(kLongestCopyName, 'A');
    for (const char* text : {"LeftArm0", "LeftArm01", "LeftArm01b", longest.c_str()})
        Type(copy_page::CopyNames, text);
    EXPECT_EQ(GetCurrentCopy(), edited);
    EXPECT_EQ(edited->name, longest);
    // The row of A's sorts before LeftArm01, so the other copy is now at index 1. It kept its name
    // although the same text was typed for a moment.
    EXPECT_EQ(GetActiveCollection()->copies[PostureCopy][1]->name, "LeftArm01");
    for (const char* text : {"W", "Wa", "Walk"}) Type(copy_page::CollectionNames, text);
    // Four texts for the copy and three for the collection make two steps, one for each name.
    EXPECT_EQ(theHold.StepsMade(), steps + 2);
    // The collection was renamed last, so its name goes back first.
    theHold.Undo();
    EXPECT_EQ(GetActiveCollection()->name, "Collection01");
    theHold.Undo();
    EXPECT_EQ(edited->name, "LeftArm02");
    theHold.Redo();
    EXPECT_EQ(edited->name, longest);

    const Point3 before = PlaceOf(rig.GetNode(part::LeftArm, 2));
    core->SetTime(TicksPerSecond / 2);
    // Makes sure that the arm has moved away from where it was copied, so that there is something
    // to paste.
    EXPECT_GT(Length(PlaceOf(rig.GetNode(part::LeftArm, 2)) - before), 1);
    Press(copy_page::Paste);
    Press(copy_page::DeleteCopy);
    EXPECT_EQ(Shown(copy_page::CopyNames), "LeftArm01");
    // Neither pasting nor deleting moves the time.
    EXPECT_EQ(core->GetTime(), TicksPerSecond / 2);
}

TEST_F(CopyPasteEditing, SavesCollectionsOfAnyName) {
    Press(copy_page::NewCollection);
    User::ChooseFile({TemporaryFolder() + "/first.cpy"});
    Press(copy_page::SaveCollection);
    // The slash and the question mark can't stand in a Windows file name, so each becomes an
    // underscore in the proposed one.
    Type(copy_page::CollectionNames, "Walk/Run?");
    User::ChooseFile({});  // as proposed, in the same folder
    Press(copy_page::SaveCollection);
    EXPECT_TRUE(FileExists(TemporaryFolder() + "/Walk_Run_.cpy"));
}

TEST_F(CopyPasteEditing, ShowsWhatEachKindOfCopyOffers) {
    Press(copy_page::NewCollection);
    Press(copy_page::PoseType);
    Press(copy_page::Copy);
    EXPECT_EQ(Shown(copy_page::CopyNames), "Pose01");
    EXPECT_TRUE(IsEnabled(copy_page::BodyToolbar, copy_page::WithHeight));
    // Smooth needs both a pose and animating turned on: it is off here, on after SetAnimating(1),
    // and off again for tracks although animating is still on.
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(page, copy_page::Smooth)));
    SetAnimating(1);
    ProcessMessages();
    EXPECT_TRUE(IsWindowEnabled(GetDlgItem(page, copy_page::Smooth)));
    Press(copy_page::TrackType);
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(page, copy_page::Smooth)));
    SetAnimating(0);
    EXPECT_EQ(Shown(copy_page::CopyNames), "");
    // Tracks are the current type at this point, so entering figure mode has to switch the page to
    // another one.
    EnterFigureMode(rig);
    UpdateCopyPasteRollout(rig);
    EXPECT_EQ(GetCopyCollections().currentCopyType, PostureCopy) << "a figure has no tracks";
    ExitFigureMode(rig, true);
}

TEST_F(CopyPasteEditing, IsShorterWithoutPictures) {
    ApplyThumbnailLayout(page);
    const int height = PageHeight();
    EXPECT_EQ(height, 452);
    // Folding takes 116 off the height, from 452 to 336, and the next press gives it back.
    // Applying the layout again must not take it off twice, which would end at 220.
    for (int expected : {336, 452, 336}) {
        Press(copy_page::Fold);
        EXPECT_EQ(PageHeight(), expected);
        ApplyThumbnailLayout(page);
        EXPECT_EQ(PageHeight(), expected);
    }
}

}  // namespace
}  // namespace kavel
