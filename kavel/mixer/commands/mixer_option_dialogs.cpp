// What the mixer editor shows, and how a mixdown is made. One dialog has both and follows every change at
// once; the other asks before a mixdown.
#include "kavel/mixer/commands/mixer_option_dialogs.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/files/settings_file.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Ids of the two buttons that set every option in kShowBoxes at once. Command compares them with
// the id that WM_COMMAND brings.
constexpr int kAllOn = 3, kAllOff = 4;

// Ties a check box to its field through a member pointer, so Show and Command can run over one
// table. A new box needs only a new row here.
struct ShowBox {
    int id;
    int MixerOptions::*option;
};
constexpr ShowBox kShowBoxes[] = {
    {mixer_options_dialog::RangeBars, &MixerOptions::showTgRangebars},
    {mixer_options_dialog::ClipBounds, &MixerOptions::showClipBounds},
    {mixer_options_dialog::TransitionStarts, &MixerOptions::showTransStart},
    {mixer_options_dialog::ClipNames, &MixerOptions::showClipNames},
    {mixer_options_dialog::WeightCurves, &MixerOptions::showWgtCurves},
    {mixer_options_dialog::TimeWarps, &MixerOptions::showTimeWarps},
    {mixer_options_dialog::ClipSpeed, &MixerOptions::showClipScale},
    {mixer_options_dialog::Balance, &MixerOptions::showBalance},
    {mixer_options_dialog::TransitionEnds, &MixerOptions::showTransEnd},
};
// The same for the options of a mixdown. The spinner is enabled only while its box is on.
struct MixdownBox {
    int id;
    int MixdownOptions::*option;
    int spinner;  // that needs it; 0: none
};
constexpr MixdownBox kMixdownBoxes[] = {
    {mixer_options_dialog::AskBeforeMixdown, &MixdownOptions::showMixdownOpts, 0},
    {mixer_options_dialog::KeyEveryFrame, &MixdownOptions::keyPerFrame, 0},
    {mixer_options_dialog::KeepFeetInPlace, &MixdownOptions::preserveIK, mixer_options_dialog::RangeSpinner},
    {mixer_options_dialog::BendStraightKnees, &MixdownOptions::filterHyperExtLegs,
     mixer_options_dialog::KneeSpinner},
};

// Works directly on mixerOptions and on the caller's mixdown options, so each change counts at
// once. Cancelling therefore has to write back the copies that were taken when the object was
// made. Run blocks until the dialog ends, which lets the object live on the caller's stack.
class OptionsDialog {
  public:
    // Without an editor only the options of the mixdown, which are the caller's.
    OptionsDialog(MixerMain* editor, MixdownOptions& mixdown) : editor(editor), mixdown(mixdown) {}

    int Run(int templateId, HWND owner) {
        return int(
            DialogBoxParam(resourceLibrary, templateId, owner, Procedure, reinterpret_cast<LPARAM>(this)));
    }

  private:
    static LRESULT Procedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
        // The object arrives with this message and is kept in the window's user data. Its window
        // must be set before Show, which addresses the controls through it.
        if (message == WM_INITDIALOG) {
            SetWindowLong(window, GWL_USERDATA, lParam);
            auto* dialog = reinterpret_cast<OptionsDialog*>(lParam);
            dialog->window = window;
            PlaceWindowNearCursor(window);
            SetUpSpinner(window, mixer_options_dialog::RangeSpinner, mixer_options_dialog::RangeEdit, 0, 100,
                         1, SPINNER_POSITIVE_INT);
            SetUpSpinner(window, mixer_options_dialog::KneeSpinner, mixer_options_dialog::KneeEdit, 0, 180,
                         0.1f, SPINNER_POSITIVE_FLOAT);
            dialog->Show();
            return 1;
        }
        auto* dialog = reinterpret_cast<OptionsDialog*>(GetWindowLong(window, GWL_USERDATA));
        // Windows sends some messages, such as WM_SETFONT, before WM_INITDIALOG. They find no
        // object yet and go unhandled.
        return dialog ? dialog->Handle(message, wParam) : 0;
    }

    void Show() {
        ShowSpinner(window, mixer_options_dialog::RangeSpinner, mixdown.continuityRange);
        // The angle is stored in radians and edited in degrees: a quarter turn, about 1.571, is
        // shown as 90. TakeValue converts it back.
        ShowSpinner(window, mixer_options_dialog::KneeSpinner, mixdown.maxKneeAngle * kDegreesPerRadian);
        for (const MixdownBox& box : kMixdownBoxes) {
            CheckDlgButton(window, box.id, mixdown.*box.option != 0);
            if (box.spinner) EnableControl(window, box.spinner, mixdown.*box.option != 0);
        }
        for (const ShowBox& box : kShowBoxes) CheckDlgButton(window, box.id, mixerOptions.*box.option != 0);
        CheckRadioButton(
            window, mixer_options_dialog::GlobalTimes, mixer_options_dialog::ClipTimes,
            mixerOptions.showGlobal ? mixer_options_dialog::GlobalTimes : mixer_options_dialog::ClipTimes);
    }

    LRESULT Handle(unsigned message, WPARAM wParam) {
        switch (message) {
            case WM_COMMAND:
                return HIWORD(wParam) == EDIT_CHANGED
                           ? 0
                           : Command(LOWORD(wParam));  // it would show the old text again
            // With an editor the changes have already taken effect, so closing keeps them as OK
            // does. Without one, closing counts as a refusal and no option is kept.
            case WM_CLOSE: return Command(editor ? IDOK : IDCANCEL);
            default:
                if (!IsSpinnerMessage(message)) return 0;
                EditBySpinner(message, wParam,
                              {.finish = [&] { TakeValue(LOWORD(wParam)); }, .show = [&] { Show(); }});
                return 1;
        }
    }

    // Called when an edit by spinner finishes. Reading the value here and not on every change
    // leaves half-typed text alone.
    void TakeValue(int id) {
        if (id == mixer_options_dialog::RangeSpinner) mixdown.continuityRange = int(ReadSpinner(window, id));
        if (id == mixer_options_dialog::KneeSpinner)
            mixdown.maxKneeAngle = ReadSpinner(window, id) * kRadiansPerDegree;
    }

    // Takes the state of the one control that sent the command, then either ends the dialog or
    // shows all controls again, since one box can enable a spinner and one button can change nine
    // boxes.
    LRESULT Command(int id) {
        for (const MixdownBox& box : kMixdownBoxes)
            if (box.id == id) mixdown.*box.option = IsDlgButtonChecked(window, id) != 0;
        for (const ShowBox& box : kShowBoxes) {
            if (box.id == id) mixerOptions.*box.option = IsDlgButtonChecked(window, id) != 0;
            // The comparison gives the value itself: 1 for kAllOn and 0 for kAllOff.
            if (id == kAllOn || id == kAllOff) mixerOptions.*box.option = id == kAllOn;
        }
        if (id == mixer_options_dialog::GlobalTimes || id == mixer_options_dialog::ClipTimes)
            mixerOptions.showGlobal = id == mixer_options_dialog::GlobalTimes;
        if (id == IDCANCEL) {
            // mixdown is a reference, so this puts the old values back into the caller's options
            // and not into a copy.
            mixdown = mixdownBefore;
            mixerOptions = shownBefore;
        }
        if (id == IDOK || id == IDCANCEL) {
            EndDialog(window, id == IDOK);
        } else {
            Show();
        }
        // Comes after the cancel branch, so the editor also shows the options that were just put
        // back.
        if (editor) ShowOptions(*editor);
        return 1;
    }

    MixerMain* const editor;
    MixdownOptions& mixdown;
    // Initialised from the reference above it. Members are initialised in the order of
    // declaration, so these copies must stay below mixdown.
    const MixdownOptions mixdownBefore = mixdown;
    const MixerOptions shownBefore = mixerOptions;
    HWND window = nullptr;
};

}  // namespace

// The dialog edits the global options in place, so only saving depends on the result: after a
// cancel they hold their old values again.
void ShowOptionsDialog(MixerMain& editor) {
    if (OptionsDialog(&editor, mixdownOptions).Run(mixer_options_dialog::Dialog, editor.windows.window))
        SaveSettingsFile();
}

bool MixdownOptionsDialog(MixerMain& editor) {
    // The dialog works on a copy, and the global options change only once it was accepted.
    MixdownOptions wanted = mixdownOptions;
    if (!OptionsDialog(nullptr, wanted).Run(mixdown_dialog::Dialog, editor.windows.window)) return false;
    mixdownOptions = wanted;
    SaveSettingsFile();
    return true;
}

}  // namespace kavel
