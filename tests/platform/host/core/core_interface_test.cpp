/*
 * Covers the services that the core interface offers to plugins: name patterns, the log, redraw
 * callbacks, prompts and progress, and action tables with their keys. The fixture supplies core,
 * and simulated user input supplies keys and cancelling. Callbacks, dialogs and tables are
 * registered with the host by pointer, so the tests take them out again before the objects end.
 */
#include "platform/host/core/core_interface.h"

#include "platform/host/core/actions.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/progress.h"
#include "platform/host/panels/look.h"
#include "platform/windows/dialog.h"
#include "platform/windows/resources.h"
#include "platform/windows/window.h"
#include "tests/fixtures/host_test.h"
#include "tests/platform/windows/resource_library.h"

using CoreInterface = HostTest;

TEST_F(CoreInterface, NamesMatchPatternsWithStars) {
    struct Case {
        const char *name, *pattern;
        bool ignoreCase, matches;
    };
    // A star may have to pass over an early match: in "aXbX" it runs on to the last X, and in
    // "abcabd" it skips "bc" before "abd" fits. Without a star at the end the whole name must be
    // used up, so "aXbXc" fails on its c.
    for (const Case& c :
         {Case{"Left Hand", "Left*", false, true}, Case{"Left Hand", "left*", false, false},
          Case{"Left Hand", "left*", true, true}, Case{"aXbXc", "*X", false, false},
          Case{"aXbX", "*X", false, true}, Case{"", "*", false, true}, Case{"a", "", false, false},
          Case{"abcabd", "a*abd*", false, true}, Case{"a?", "a?", false, true}}) {
        EXPECT_EQ(core->NameMatches(c.name, c.pattern, c.ignoreCase), c.matches)
            << c.name << " " << c.pattern;
    }
}

TEST_F(CoreInterface, TheLogKeepsWholeTextsAndNoLineOfThemLooksLikeTheProgramsOwn) {
    // The text is long enough to show any cut, and its second line imitates a line of the
    // program's own output.
    std::string text = std::string(5000, 'x') + "\ntavo: done";
    testing::internal::CaptureStderr();
    core->Log(Interface::LOG_WARNING, false, "Kavel", "%s %d", text.c_str(), 7);
    std::string written = testing::internal::GetCapturedStderr();
    ASSERT_EQ(core->LogEntries().size(), 1u);
    EXPECT_EQ(core->LogEntries()[0].text, text + " 7");
    EXPECT_EQ(core->LogEntries()[0].kind, Interface::LOG_WARNING);
    // In the output the second line is indented by two spaces, so it cannot pass for a line of its
    // own. The stored entry keeps the text unchanged.
    EXPECT_NE(written.find("  tavo: done 7\n"), std::string::npos);
    EXPECT_EQ(written.find("\ntavo:"), std::string::npos);
}

TEST_F(CoreInterface, RedrawsQueueAndCallbacksMayDeleteThemselves) {
    // Static, because the member functions of a local class cannot use the automatic variables
    // around it.
    static std::string heard;
    struct Once : RedrawViewsCallback {
        void proc(Interface* ip) override {
            heard += "once ";
            ip->RedrawAll();  // runs afterwards, not inside
            heard += "asked ";
            ip->RemoveRedrawCallback(this);
            // This comes last, as nothing of the object may be touched afterwards.
            delete this;
        }
    };
    struct Always : RedrawViewsCallback {
        void proc(Interface*) override { heard += "drawn "; }
    } always;
    heard.clear();
    core->AddRedrawCallback(new Once);
    core->AddRedrawCallback(&always);
    core->RedrawAll();
    // The first round calls both callbacks. The redraw asked for inside it makes a second round,
    // in which only Always is left.
    EXPECT_EQ(heard, "once asked drawn drawn ");
    heard.clear();
    // Holds are counted: the first release changes nothing, and the second lets the two requests
    // through as a single redraw.
    core->HoldRedraw();
    core->HoldRedraw();
    core->RedrawAll();
    core->Redraw(10);
    core->ReleaseRedraw();
    EXPECT_EQ(heard, "");
    core->ReleaseRedraw();
    EXPECT_EQ(heard, "drawn ");
    core->RemoveRedrawCallback(&always);
}

TEST_F(CoreInterface, PromptsAndProgressStayAnswerable) {
    // Popping with nothing pushed must leave the stack usable for the pushes that follow.
    core->PopPrompt();
    core->PushPrompt("Pick a node");
    core->PushPrompt(std::string(200, 'a').c_str());
    EXPECT_EQ(CurrentPrompt().size(), 180u);
    User::StepClock(10);
    // A shown prompt covers the pushed one for a time of 25. With the clock stepping by 10, a few
    // more looks are enough for the long prompt to return, cut to 180 characters.
    core->ShowPrompt("Nothing there", 25);
    EXPECT_EQ(CurrentPrompt(), "Nothing there");
    for (int i = 0; i < 3; ++i) CurrentPrompt();
    EXPECT_EQ(CurrentPrompt().size(), 180u);
    User::StepClock(0);
    core->PopPrompt();
    EXPECT_EQ(CurrentPrompt(), "Pick a node");

    int calls = 0;
    auto work = [](void* argument) -> unsigned { return ++*static_cast<int*>(argument), 0; };
    EXPECT_TRUE(core->StartProgress("Loading", true, work, &calls));
    // One progress runs at a time. The second start is refused without calling its work, so calls
    // stays at 1 and the title stays "Loading".
    EXPECT_FALSE(core->StartProgress("Another", true, work, &calls));
    EXPECT_EQ(calls, 1);
    core->UpdateProgress(40);
    EXPECT_EQ(CurrentProgress().percent, 40);
    EXPECT_EQ(CurrentProgress().title, "Loading");
    EXPECT_FALSE(core->ProgressCancelled());
    HostUser::CancelProgress();
    EXPECT_TRUE(core->ProgressCancelled());
    core->SetProgressCancelled(0);
    EXPECT_FALSE(core->ProgressCancelled());
    core->EndProgress();
    EXPECT_FALSE(CurrentProgress().shown);

    WindowsMessageFilter filter;
    filter.Run();
    EXPECT_FALSE(filter.Aborted());
    User::Key(VK_ESCAPE, true);
    filter.Run();
    User::Key(VK_ESCAPE, false);
    // The key is up again by now, so the filter has to remember that it saw Escape during Run.
    EXPECT_TRUE(filter.Aborted());
}

namespace {

constexpr uint32_t TABLE = 0x1111;
// Negative, to show that such an id survives both running and the trip through its persistent
// text.
constexpr int ODD_ID = -25413;

class Table : public ActionTable {
  public:
    Table(HMODULE library, const std::vector<ActionDescription>& actions)
        : ActionTable(TABLE, 0x2222, "Test", LoadAccelerators(library, 9), int(actions.size()),
                      actions.data(), library) {}
    // Action 3 is in the table but switched off, unlike 4, which is not there at all.
    bool IsEnabled(int id) override { return id != 3; }
};

// Makes the table reachable through the class directory for as long as this object lives. The
// table is not owned and must outlive it, so declare the table first.
class TableOwner : public ClassDesc {
  public:
    explicit TableOwner(ActionTable* table) : table(table) { ClassDirectory::Get().Add(this); }
    ~TableOwner() override { ClassDirectory::Get().Remove(this); }
    ReferenceTarget* Create(int) override { return nullptr; }
    const char* ClassName() override { return "Table owner"; }
    unsigned SuperClassID() override { return SUPER_CLASS_SYSTEM; }
    Class_ID ClassID() override { return Class_ID(7, 7); }
    int ActionTableCount() override { return 1; }
    ActionTable* ActionTableAt(int) override { return table; }

  private:
    ActionTable* table;
};

struct Runner : ActionCallback {
    int ExecuteAction(int id) override {
        ran.push_back(id);
        // Returning 0 for action 2 means that it was not handled, although the call itself is
        // recorded.
        return id != 2;
    }
    std::vector<int> ran;
};

}  // namespace

TEST_F(CoreInterface, ActionsRunThroughTheNewestCallbackAlsoFromTheirKeys) {
    // The numbers have to agree with their users: accelerator table 9 is loaded by Table, its
    // Ctrl+W names action 5, dialog 8 is created below, and texts 50 and 51 belong to ODD_ID.
    HMODULE library =
        LibraryOf("text 50 \"Walks\"\ntext 51 \"Walk\"\nkeys 9\n  ctrl+w 5\ndialog 8 \"\" 90x90\n");
    Table table(library, {{ODD_ID, 50, 51, 0}, {2, 0, 0, 0}, {3, 0, 0, 0}, {5, 0, 0, 0}});
    TableOwner owner(&table);
    Runner older, newer;
    ActionManager* actions = core->Actions();
    // No callback is active yet, so the action has nobody to run it.
    EXPECT_FALSE(HostUser::RunAction(TABLE, ODD_ID));
    actions->Activate(&older, TABLE);
    actions->Activate(&newer, TABLE);
    EXPECT_EQ(table.Callback(), &newer);
    EXPECT_TRUE(HostUser::RunAction(TABLE, ODD_ID));
    EXPECT_FALSE(HostUser::RunAction(TABLE, 2));  // not handled
    EXPECT_FALSE(HostUser::RunAction(TABLE, 3));  // not enabled
    EXPECT_FALSE(HostUser::RunAction(TABLE, 4));  // no action
    // Action 2 reached the callback and was turned down there; 3 and 4 were stopped before it.
    EXPECT_EQ(newer.ran, (std::vector<int>{ODD_ID, 2}));
    actions->Deactivate(&newer, TABLE);

    auto press = [] {
        User::Key(VK_CONTROL, true);
        User::Key('W', true);
        User::Key('W', false);
        User::Key(VK_CONTROL, false);
    };
    press();
    DisableAccelerators();
    press();
    EnableAccelerators();
    User::Key('W', true);
    User::Key('W', false);
    // Only the first press counts: the second fell while accelerators were off, and the third was
    // W without Ctrl. It went to older because newer had been deactivated.
    EXPECT_EQ(older.ran, std::vector<int>{5});

    // A modeless dialog keeps its keys until the host is told about it.
    HWND dialog = CreateDialogParam(
        library, 8, core->MainWindow(), [](HWND, unsigned, WPARAM, LPARAM) -> LRESULT { return 0; }, 0);
    SetFocus(dialog);
    press();
    EXPECT_EQ(older.ran.size(), 1u);
    core->AddDialogWindow(dialog);
    press();
    EXPECT_EQ(older.ran.size(), 2u);
    core->RemoveDialogWindow(dialog);
    DestroyWindow(dialog);
    // This callback lives on the stack, so it must be out of the manager before the test ends.
    actions->Deactivate(&older, TABLE);

    CStr text;
    EXPECT_TRUE(table.GetDescriptionText(ODD_ID, text));
    EXPECT_STREQ(text.Data(), "Walks");
    EXPECT_TRUE(table.GetButtonText(ODD_ID, text));
    EXPECT_STREQ(text.Data(), "Walk");
    table.WritePersistentActionId(ODD_ID, text);
    EXPECT_EQ(table.ReadPersistentActionId(text), ODD_ID);
    FreeLibrary(library);
}
