/*
 * Checks spinners, buttons, toolbars, text fields and colour swatches by what they show and by the
 * messages they send to their page. The fixture puts one control of each sort on a page whose
 * procedure, Hear, writes the messages it knows into one shared string. A test acts as the user or
 * the program, then calls Heard, which returns that string and empties it, so each check covers
 * just what happened since the last one. The order of the words in the string is therefore part of
 * what is tested.
 */
#include <string>
#include <tuple>

#include "platform/host/base/interval.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"
#include "tests/fixtures/host_test.h"
#include "tests/platform/windows/resource_library.h"

namespace {

// The ids from EDIT to SLIDER run from 1 to 8 and must match the numbers in the page's template.
// HIDDEN is 21 and belongs to no control, so that pressing it must fail.
enum { PAGE = 100, EDIT = 1, SPINNER, BUTTON, TOOLBAR, STATUS, SWATCH, NAME, SLIDER, IN_BAR = 20, HIDDEN };

// Global because Hear is a plain function and cannot reach the fixture. It outlives each test, so
// the fixture clears it.
std::string heard;

// Tells the messages of controls as code.high, each with the control's id. Without a name there is no button
// to press.
LRESULT Hear(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    const char* name = nullptr;
    switch (message) {
        case SPINNER_BUTTON_DOWN: name = "down"; break;
        case SPINNER_CHANGED: name = "changed"; break;
        case SPINNER_BUTTON_UP: name = "up"; break;
        case EDIT_RETURN: name = "return"; break;
        case SWATCH_CHANGED: name = "colour"; break;
        case WM_COMMAND: name = "command"; break;
        case WM_HSCROLL: name = "scroll"; break;
        case WM_INITDIALOG: return 1;
        default: return 0;
    }
    // Returning the name field switches the button on or off by whether there is text. Two bytes
    // are enough: GetDlgItemText gives the number of characters copied, which is 0 for an empty
    // field and 1 for a longer one.
    if (message == EDIT_RETURN && LOWORD(wParam) == NAME) {
        char text[2];
        EnableWindow(GetDlgItem(page, BUTTON), GetDlgItemText(page, NAME, text, sizeof text));
    }
    // A change is told as the bare value, such as "8 ", read through the interface of the spinner
    // whose window comes in lParam.
    if (message == SPINNER_CHANGED) {
        ISpinnerControl* spinner = GetISpinner(reinterpret_cast<HWND>(lParam));
        heard += std::to_string(spinner->IntValue()) + " ";
        ReleaseISpinner(spinner);
        return 1;
    }
    // For WM_HSCROLL the low word is the scroll code and the high word the position, so
    // "scroll5.5" names no control.
    heard += std::string(name) + std::to_string(LOWORD(wParam)) + "." + std::to_string(HIWORD(wParam)) + " ";
    return 1;
}

}  // namespace

class Controls : public HostTest {
  protected:
    Controls() {
        library = LibraryOf(
            "dialog 100 \"Page\" 300x400 page\n"
            "  CustEdit 1\n  SpinnerControl 2\n  CustButton 3 \"Go\"\n  HostToolbar 4\n  HostStatus 5\n"
            "  HostSwatch 6\n  CustEdit 7\n  msctls_trackbar32 8\n");
        page = core->AddPage(library, PAGE, Hear, "Page");
        // Drops whatever the controls sent while the page was being built.
        heard.clear();
    }
    ~Controls() override {
        // A test may have removed the page already, and a second removal does nothing. The page
        // goes before the library that holds its template.
        core->RemovePage(page);
        FreeLibrary(library);
    }
    // Gives what was heard and leaves the string empty for the next check.
    std::string Heard() { return std::exchange(heard, ""); }
    std::string TextOf(int id) {
        char text[100];
        GetDlgItemText(page, id, text, sizeof text);
        return text;
    }

    HMODULE library;
    HWND page;
};

TEST_F(Controls, ASpinnerTellsOfDragsClicksAndTypingButNotOfChangesByProgram) {
    ISpinnerControl* spinner = GetISpinner(GetDlgItem(page, SPINNER));
    ASSERT_TRUE(spinner);
    spinner->AttachEdit(GetDlgItem(page, EDIT), SPINNER_INT);
    spinner->SetRange(0, 10);
    spinner->ShowValue(7);
    EXPECT_EQ(TextOf(EDIT), "7");
    EXPECT_EQ(Heard(), "");
    // Offsets count from the value at the start of the drag: 7 + 1 is 8, 7 + 2 is 9, and 7 + 30 is
    // held at the maximum of 10. The 1 in "up2.1" marks a drag that was completed, the 0 further
    // down one that was cancelled.
    EXPECT_TRUE(HostUser::Spin(page, SPINNER, {1, 2, 30}));
    EXPECT_EQ(Heard(), "down2.0 8 9 10 up2.1 ");
    EXPECT_TRUE(HostUser::Spin(page, SPINNER, {-4}, false));  // the dialog restores the value
    EXPECT_EQ(Heard(), "down2.0 6 up2.0 ");
    // 768 is EN_CHANGE, sent for the edited text. The spinner takes the number before the page
    // hears of the return.
    EXPECT_TRUE(HostUser::TypeValue(page, SPINNER, "3"));
    EXPECT_EQ(Heard(), "command1.768 3 return1.0 ");
    // Text that is no number brings no change message, and the field goes back to the last value,
    // 3.
    EXPECT_TRUE(HostUser::TypeValue(page, SPINNER, "no number"));
    EXPECT_EQ(Heard(), "command1.768 return1.0 ");
    EXPECT_EQ(TextOf(EDIT), "3");
    EXPECT_TRUE(User::Press(page, SPINNER));  // a click in the middle: one step down
    EXPECT_EQ(Heard(), "down2.0 2 up2.1 ");
    // Typing alone leaves the spinner as it was. The new value 4 comes only with the Return key.
    User::Type(page, EDIT, "4");
    EXPECT_EQ(Heard(), "command1.768 ");
    User::Key(VK_RETURN, true);
    User::Key(VK_RETURN, false);
    EXPECT_EQ(Heard(), "4 return1.0 ");
    // The second argument asks for a change message, which the plain ShowValue(7) above did not
    // send.
    spinner->ShowValue(5, 1);
    EXPECT_EQ(Heard(), "5 ");
    // With 0 as the last argument the value stays at 5, even though it lies outside the new range
    // of 20 to 30.
    spinner->SetRange(20, 30, 0);
    EXPECT_EQ(spinner->IntValue(), 5);
    spinner->SetNoValue(true);
    EXPECT_EQ(TextOf(EDIT), "");
    spinner->Disable();
    EXPECT_FALSE(HostUser::Spin(page, SPINNER, {1}));
    EXPECT_EQ(Heard(), "");
    ReleaseISpinner(spinner);
}

TEST_F(Controls, AClickOnASpinnerChangesWhatItShowsHoweverFarADragGoes) {
    ISpinnerControl* spinner = GetISpinner(GetDlgItem(page, SPINNER));
    // A click must always be seen in the field. A whole number goes from 5 to 4 although the step
    // is 0.1, a time of 1600 ticks goes from frame 10 to frame 9, and a float goes by its step
    // from 5 to 4.9.
    for (const auto& [kind, step, before, after] :
         std::initializer_list<std::tuple<int, float, double, const char*>>{
             {SPINNER_POSITIVE_INT, 0.1f, 5, "4"},
             {SPINNER_TIME, 10, 1600, "9"},
             {SPINNER_FLOAT, 0.1f, 5, "4.9"}}) {
        spinner->AttachEdit(GetDlgItem(page, EDIT), kind);
        spinner->SetStep(step);
        spinner->ShowValue(before);
        EXPECT_TRUE(User::Press(page, SPINNER));
        EXPECT_EQ(TextOf(EDIT), after);
    }
    ReleaseISpinner(spinner);
}

TEST_F(Controls, SpinnerKindsShowTheirValuesAsTheUserReadsThem) {
    struct Case {
        int kind;
        double value;
        const char* text;
    };
    for (const Case& c : {Case{SPINNER_FLOAT, 0.25, "0.25"}, Case{SPINNER_FLOAT, 2, "2.0"},
                          Case{SPINNER_POSITIVE_FLOAT, -3, "0.0"}, Case{SPINNER_TIME, 1600, "10"},
                          Case{SPINNER_INT, 1234567, "1234567"}}) {
        ISpinnerControl* spinner = GetISpinner(GetDlgItem(page, SPINNER));
        // Wide enough that only the kind of the spinner can limit a value, as it does with -3.
        spinner->SetRange(-1e30, 1e30);
        spinner->AttachEdit(GetDlgItem(page, EDIT), c.kind);
        spinner->ShowValue(c.value);
        EXPECT_EQ(TextOf(EDIT), c.text);
        // Typing the shown text back must give the same value. For the positive float, -3 is shown
        // as "0.0", so the expected value is the greater of -3 and 0.
        HostUser::TypeValue(page, SPINNER, c.text);
        EXPECT_EQ(spinner->FloatValue(),
                  float(std::max(c.value, c.kind == SPINNER_POSITIVE_FLOAT ? 0 : -1e30)));
        ReleaseISpinner(spinner);
    }
}

TEST_F(Controls, SpinnersFollowTheFrameRate) {
    ISpinnerControl* spinner = GetISpinner(GetDlgItem(page, SPINNER));
    spinner->AttachEdit(GetDlgItem(page, EDIT), SPINNER_TIME);
    // One second holds as many frames as the frame rate, so the field must read "25" and then "30"
    // without the value being shown again.
    spinner->ShowValue(TicksPerSecond);
    for (const int rate : {25, 30}) {
        SetFrameRate(rate);
        EXPECT_EQ(TextOf(EDIT), std::to_string(rate));
    }
    ReleaseISpinner(spinner);
}

TEST_F(Controls, ButtonsToggleAndThenTellAlsoFromTheirToolbar) {
    ICustButton* button = GetICustButton(GetDlgItem(page, BUTTON));
    button->SetKind(BUTTON_CHECK);
    button->SetTooltip("Starts");
    EXPECT_TRUE(User::Press(page, BUTTON));
    EXPECT_TRUE(button->Checked());
    EXPECT_EQ(Heard(), "command3.0 ");
    EXPECT_EQ(User::Tooltip(page, BUTTON), "Starts");
    HostUser::RightClick(page, BUTTON);
    EXPECT_EQ(Heard(), "");
    // Right clicks and releases are told only after they have been asked for. The right click then
    // brings 8183, and the press brings 8174 in place of the plain 0.
    button->ReportRightClick(true);
    button->ReportRelease(true);
    HostUser::RightClick(page, BUTTON);
    User::Press(page, BUTTON);
    EXPECT_EQ(Heard(), "command3.8183 command3.8174 ");
    ReleaseICustButton(button);

    ICustToolbar* toolbar = GetICustToolbar(GetDlgItem(page, TOOLBAR));
    for (int id : {TOOLBAR, IN_BAR}) toolbar->AddButton(BUTTON_CHECK, id, 0, 0, 1, 1, 16, 15, 24, 23);
    ICustButton* inBar = toolbar->Button(IN_BAR);
    // Two entries, of which the first is empty, so 1 is the last index that can be picked and 2 is
    // refused.
    inBar->SetFlyoff({{}, {{4, 5, 6, 7}, {0, 0}}}, core->FlyoffTime(), 0);
    EXPECT_TRUE(User::Press(page, IN_BAR));
    EXPECT_TRUE(User::Press(page, TOOLBAR));  // a toolbar and its button may share an id
    EXPECT_TRUE(HostUser::PickFlyoff(page, IN_BAR, 1));
    EXPECT_EQ(Heard(), "command20.0 command4.0 command20.8187 ");
    EXPECT_TRUE(inBar->Checked());
    EXPECT_EQ(inBar->FlyoffEntry(), 1);
    EXPECT_FALSE(HostUser::PickFlyoff(page, IN_BAR, 2));
    inBar->Disable();
    EXPECT_FALSE(User::Press(page, IN_BAR));
    EXPECT_FALSE(User::Press(page, HIDDEN));
    EXPECT_EQ(Heard(), "");

    // An interface outlives its window.
    core->RemovePage(page);
    // The window is gone by now, so these calls must do nothing, but both interfaces still have to
    // be released.
    inBar->SetChecked(false);
    inBar->Click();
    EXPECT_FALSE(inBar->IsEnabled());
    ReleaseICustButton(inBar);
    ReleaseICustToolbar(toolbar);
    EXPECT_EQ(GetICustToolbar(GetDlgItem(page, TOOLBAR)), nullptr);
}

TEST_F(Controls, AFieldGivesWhatWasTypedBeforeTheUserActsElsewhereAndEscapeDropsIt) {
    User::Type(page, NAME, "A");
    // Using the slider takes the typed text first, so "return7.0" stands before the scroll
    // messages. Their codes are 5 for the thumb being dragged, 4 for its final position and 8 for
    // the end.
    EXPECT_TRUE(User::Slide(page, SLIDER, 5));
    EXPECT_EQ(Heard(), "command7.768 return7.0 scroll5.5 scroll4.5 scroll8.0 ");
    User::Type(page, NAME, "B");
    // Escape brings back "A" without a return message. "command2.0" is IDCANCEL from the key, not
    // the spinner, which has the same id.
    User::Key(VK_ESCAPE, true);
    User::Key(VK_ESCAPE, false);
    EXPECT_EQ(TextOf(NAME), "A");
    EXPECT_TRUE(User::Press(page, BUTTON));
    EXPECT_EQ(Heard(), "command7.768 command2.0 command3.0 ");
    // The press first makes the empty field return. Hear then disables the button, so the press
    // itself fails.
    User::Type(page, NAME, "");
    EXPECT_FALSE(User::Press(page, BUTTON));
    EXPECT_EQ(Heard(), "command7.768 return7.0 ");
}

TEST_F(Controls, FieldsAndSwatchesTellOfTheUserAlone) {
    ICustEdit* edit = GetICustEdit(GetDlgItem(page, NAME));
    edit->SetText("Anna");
    EXPECT_EQ(Heard(), "");
    HostUser::Return(page, NAME, "Bert");
    EXPECT_EQ(Heard(), "command7.768 return7.0 ");
    edit->ReportReturn(true);
    User::Type(page, NAME, "Zoë");
    // "Zoë" needs four bytes in UTF-8 and one more for the end, so the last letter does not fit
    // and must not be cut in half.
    char text[4];
    edit->GetText(text, sizeof text);
    EXPECT_STREQ(text, "Zo");    // whole characters only
    User::Key(VK_DELETE, true);  // typed, no shortcut
    User::Key(VK_DELETE, false);
    ReleaseICustEdit(edit);
    Heard();

    IColourSwatch* swatch = Take<IColourSwatch>(GetDlgItem(page, SWATCH));
    // The answer is prepared before the press that opens the picker. When accepted, the last
    // colour, 0x20, stays. When cancelled below, 0x30 is dropped and the swatch has 0x20 again.
    HostUser::PickColour({0x10, 0x20}, true);
    User::Press(page, SWATCH);
    EXPECT_EQ(Heard(), "command7.768 return7.0 colour6.0 colour6.1 ") << "what was typed is taken first";
    EXPECT_EQ(swatch->Colour(), 0x20u);
    HostUser::PickColour({0x30}, false);
    User::Press(page, SWATCH);
    EXPECT_EQ(swatch->Colour(), 0x20u);
    Release(swatch);
}

TEST(Look, ColoursTurnIntoHueSaturationAndValueAndBack) {
    EXPECT_EQ(HSVtoRGB(0, 255, 255), RGB(255, 0, 0));
    EXPECT_EQ(HSVtoRGB(128, 255, 255), RGB(0, 255, 255));
    EXPECT_EQ(HSVtoRGB(77, 0, 90), RGB(90, 90, 90));
    int hue, saturation, value;
    RGBtoHSV(RGB(0, 255, 0), &hue, &saturation, &value);
    // Hue runs around the circle in 0 to 255, so green lies at a third, 255 / 3 = 85, and blue at
    // two thirds, 170.
    EXPECT_EQ(hue, 85);
    RGBtoHSV(RGB(0, 0, 200), &hue, &saturation, &value);
    EXPECT_EQ(hue, 170);
    for (int h = 0; h < 256; h += 5) {
        RGBtoHSV(HSVtoRGB(h, 255, 255), &hue, &saturation, &value);
        // Both ways round to whole numbers, so the hue may be off by one.
        EXPECT_NEAR(hue, h, 1);
        EXPECT_EQ(value, 255);
    }
}
