// What the mixer editor shows, and how a mixdown is made. One dialog has both and follows every change at once; the
// other asks before a mixdown.
#include "kavel/mixer/mixer_option_dialogs.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/figure/page_controls.h"
#include "kavel/files/settings_file.h"
#include "kavel/mixer/mixer_commands.h"
#include "kavel/mixer/mixer_main.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

constexpr int kOptionsDialog = 580, kMixdownDialog = 598;
constexpr int kAllOn = 3, kAllOff = 4, kGlobalTimes = 1387, kClipTimes = 1388;
constexpr int kRangeEdit = 1602, kRange = 1603, kKneeEdit = 1605, kKnee = 1606;

// Ties a check box to its option through a member pointer, so the same loops fill the dialog and
// read it. A new box needs a row in the table and a control in the dialog template.
struct ShowBox {
    int id;
    int MixerOptions::*option;
};
constexpr ShowBox kShowBoxes[] = {
    {1590, &MixerOptions::showTgRangebars}, {1591, &MixerOptions::showClipBounds},
    {1593, &MixerOptions::showTransStart},  {1594, &MixerOptions::showClipNames},
    {1595, &MixerOptions::showWgtCurves},   {1596, &MixerOptions::showTimeWarps},
    {1597, &MixerOptions::showClipScale},   {1598, &MixerOptions::showBalance},
    {1599, &MixerOptions::showTransEnd},
};
struct MixdownBox {
    int id;
    int MixdownOptions::*option;
    // This spinner is enabled while the box is checked.
    int spinner;  // that needs it; 0: none
};
constexpr MixdownBox kMixdownBoxes[] = {
    {1592, &MixdownOptions::showMixdownOpts, 0},
    {1600, &MixdownOptions::keyPerFrame, 0},
    {1601, &MixdownOptions::preserveIK, kRange},
    {1604, &MixdownOptions::filterHyperExtLegs, kKnee},
};

// Runs either dialog modally and writes each accepted change straight into the options it was
// given. Copies taken at construction let Cancel put the old values back, so an object should
// serve one run.
class OptionsDialog {
  public:
    // Without an editor only the options of the mixdown, which are the caller's.
    OptionsDialog(MixerMain* editor, MixdownOptions& mixdown) : editor(editor), mixdown(mixdown) {}

    // The object's address travels as the dialog parameter. The call returns after the dialog has
    // ended, so the object outlives its window. The result is 1 after OK and 0 after Cancel.
    int Run(int templateId, HWND owner) {
        return int(DialogBoxParam(resourceLibrary, templateId, owner, Procedure, reinterpret_cast<LPARAM>(this)));
    }

  private:
    static LRESULT Procedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_INITDIALOG) {
            SetWindowLong(window, GWL_USERDATA, lParam);
            auto* dialog = reinterpret_cast<OptionsDialog*>(lParam);
            // Set before the controls are filled, because Show works on this handle.
            dialog->window = window;
            PlaceWindowNearCursor(window);
            SetUpSpinner(window, kRange, kRangeEdit, 0, 100, 1, SPINNER_POSITIVE_INT);
            SetUpSpinner(window, kKnee, kKneeEdit, 0, 180, 0.1f, SPINNER_POSITIVE_FLOAT);
            dialog->Show();
            return 1;
        }
        auto* dialog = reinterpret_cast<OptionsDialog*>(GetWindowLong(window, GWL_USERDATA));
        // Windows sends some messages before WM_INITDIALOG, when no object is stored yet; they get
        // the default handling.
        return dialog ? dialog->Handle(message, wParam) : 0;
    }

    void Show() {
        ShowSpinner(window, kRange, mixdown.continuityRange);
        // Kept in radians but shown in degrees: the default of 2.9 appears as about 166.2.
        ShowSpinner(window, kKnee, mixdown.maxKneeAngle * kDegreesPerRadian);
        for (const MixdownBox& box : kMixdownBoxes) {
            CheckDlgButton(window, box.id, mixdown.*box.option != 0);
            if (box.spinner) EnableControl(window, box.spinner, mixdown.*box.option != 0);
        }
        for (const ShowBox& box : kShowBoxes) CheckDlgButton(window, box.id, mixerOptions.*box.option != 0);
        CheckRadioButton(window, kGlobalTimes, kClipTimes, mixerOptions.showGlobal ? kGlobalTimes : kClipTimes);
    }

    LRESULT Handle(unsigned message, WPARAM wParam) {
        switch (message) {
            case WM_COMMAND:
                return Command(LOWORD(wParam));
            case SPINNER_BUTTON_DOWN:
                isHeld = true;
                return 1;
            case SPINNER_BUTTON_UP:
                isHeld = false;
                // A nonzero high word accepts the value. Otherwise the drag was canceled, and Show
                // puts the stored value back into the spinner.
                HIWORD(wParam) ? TakeValue(LOWORD(wParam)) : Show();
                return 1;
            case SPINNER_CHANGED:
                // Values passing by during a drag are ignored, as the release settles them. A
                // change without the button held is taken at once.
                if (!isHeld) TakeValue(LOWORD(wParam));
                return 1;
            case WM_CLOSE:
                // With an editor the changes are already in force, so closing keeps them. The
                // dialog that asks before a mixdown treats closing as a refusal.
                return Command(editor ? IDOK : IDCANCEL);
            default:
                return 0;
        }
    }

    void TakeValue(int id) {
        // The range is a whole number of frames, so the conversion drops any fraction.
        if (id == kRange) mixdown.continuityRange = int(ReadSpinner(window, id));
        if (id == kKnee) mixdown.maxKneeAngle = ReadSpinner(window, id) * kRadiansPerDegree;
    }

    // Takes the number of whichever control sent the command. A number that matches no row or
    // button changes no option, and the dialog is merely filled again.
    LRESULT Command(int id) {
        for (const MixdownBox& box : kMixdownBoxes)
            if (box.id == id) mixdown.*box.option = IsDlgButtonChecked(window, id) != 0;
        for (const ShowBox& box : kShowBoxes) {
            if (box.id == id) mixerOptions.*box.option = IsDlgButtonChecked(window, id) != 0;
            // Acts on the boxes of the show table alone; the mixdown options and the choice of
            // time display stay as they are.
            if (id == kAllOn || id == kAllOff) mixerOptions.*box.option = id == kAllOn;
        }
        if (id == kGlobalTimes || id == kClipTimes) mixerOptions.showGlobal = id == kGlobalTimes;
        if (id == IDCANCEL) {
            mixdown = mixdownBefore;
            mixerOptions = shownBefore;
        }
        if (id == IDOK || id == IDCANCEL) {
            EndDialog(window, id == IDOK);
        } else {
            // Filling everything again also updates what depends on a box: clearing 1601 disables
            // the range spinner.
            Show();
        }
        // Runs after Cancel too, so that the editor returns to the look it had before.
        if (editor) ShowOptions(*editor);
        return 1;
    }

    MixerMain* const editor;
    MixdownOptions& mixdown;
    // Members are initialized in the order of declaration, so this copy must stay below the
    // reference it reads.
    const MixdownOptions mixdownBefore = mixdown;
    const MixerOptions shownBefore = mixerOptions;
    HWND window = nullptr;
    bool isHeld = false;
};

}  // namespace

void ShowOptionsDialog(MixerMain& editor) {
    // Works on the live options, so the file is written on OK alone; after Cancel they are back to
    // their old values.
    if (OptionsDialog(&editor, mixdownOptions).Run(kOptionsDialog, editor.windows.window)) SaveSettingsFile();
}

bool MixdownOptionsDialog(MixerMain& editor) {
    // A copy is edited, and the shared options change on OK. False tells the caller that the user
    // declined.
    MixdownOptions wanted = mixdownOptions;
    if (!OptionsDialog(nullptr, wanted).Run(kMixdownDialog, editor.windows.window)) return false;
    mixdownOptions = wanted;
    SaveSettingsFile();
    return true;
}

}  // namespace kavel
