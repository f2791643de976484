// How the mix of a rig keeps its balance. The small window stays with the mixer that it was opened for.
#include "kavel/mixer/commands/balance_dialog.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Ties the two controls of a value to the mixer member that they edit, so that the same loops
// show, set up and read each value.
struct Field {
    int spinner, edit;
    float BaseMixer::*value;
};
constexpr Field kFields[] = {
    {balance_dialog::LateralRatioSpinner, balance_dialog::LateralRatioEdit, &BaseMixer::balanceLateralRatio},
    {balance_dialog::PropagationSpinner, balance_dialog::PropagationEdit, &BaseMixer::balancePropagation}};

// A rig's mixer, as long as the editor shows it.
BaseMixer* MixerOf(HWND dialog) {
    // The window keeps the mixer's id and not its address. A mixer that the editor no longer has
    // is simply not found, and callers get null instead of a dangling pointer.
    const int id = int(GetWindowLong(dialog, GWL_USERDATA));
    BaseMixer* found = nullptr;
    GetMixerMain().ForEachMixer([&](BaseMixer& mixer) {
        if (mixer.id == id) found = &mixer;
    });
    return found;
}

void ShowValues(HWND dialog, const BaseMixer& mixer) {
    for (const Field& field : kFields) ShowSpinner(dialog, field.spinner, mixer.*field.value);
}

void TakeValue(HWND dialog, BaseMixer& mixer, const Field& field) {
    const float value = ReadSpinner(dialog, field.spinner);
    // The spinner also reports when nothing has changed; an equal value leaves before the hold
    // begins, so no empty undo step arises.
    if (value == mixer.*field.value) return;
    theHold.Begin();
    // Has to come before the assignment, or undo would keep the new value instead of the old one.
    mixer.PutUndo();
    mixer.*field.value = value;
    mixer.SetDirty(false);
    AcceptUndo(text::ChangeBalance);
    RedrawNow();
}

LRESULT BalanceDialogProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // Only this message has the mixer in lParam. Later ones find it through the id stored
        // here, which must be set before any spinner message asks MixerOf.
        const auto& mixer = *reinterpret_cast<const BaseMixer*>(lParam);
        SetWindowLong(dialog, GWL_USERDATA, mixer.id);
        PlaceWindowNearCursor(dialog);
        for (const Field& field : kFields) SetUpWeightSpinner(dialog, field.spinner, field.edit);
        ShowValues(dialog, mixer);
        // Registers the modeless window with the host; WM_DESTROY has to undo this.
        GetCOREInterface()->AddDialogWindow(dialog);
        return 1;
    }
    switch (message) {
        case SPINNER_CHANGED:
        case SPINNER_BUTTON_DOWN:
        case SPINNER_BUTTON_UP:
            // The low word of wParam is the id of the spinner. For the field that doesn't match,
            // or once the mixer is gone, the pointer is null and nothing is edited.
            for (const Field& field : kFields)
                if (BaseMixer* mixer = LOWORD(wParam) == field.spinner ? MixerOf(dialog) : nullptr)
                    EditBySpinner(message, wParam,
                                  {.finish = [&] { TakeValue(dialog, *mixer, field); },
                                   .show = [&] { ShowValues(dialog, *mixer); }});
            return 1;
        case WM_SYSCOMMAND:
            // Other system commands, such as moving the window, return 0 and so get their default
            // handling.
            if (wParam != SC_CLOSE) return 0;
            [[fallthrough]];
        case WM_CLOSE: DestroyWindow(dialog); return 1;
        // Reached however the window is closed. Clearing the handle here is what lets
        // OpenBalanceDialog create a window again.
        case WM_DESTROY:
            GetCOREInterface()->RemoveDialogWindow(dialog);
            GetMixerMain().windows.balanceDialog = nullptr;
            return 1;
        default: return 0;
    }
}

}  // namespace

// Does nothing while a window is open, unless exactly one mixer is selected, or when that is a
// Tavo mixer. The mixer's address only has to last until WM_INITDIALOG, which arrives before
// CreateDialogParam returns.
void OpenBalanceDialog(MixerMain& editor) {
    BaseMixer* mixer = GetSingleSelectedMixer(editor);
    if (editor.windows.balanceDialog || !mixer || mixer->IsTavoMixer()) return;
    editor.windows.balanceDialog =
        CreateDialogParam(resourceLibrary, balance_dialog::Dialog, editor.windows.window, BalanceDialogProc,
                          reinterpret_cast<LPARAM>(mixer));
    UpdateBalanceDialog(editor);
}

// Once something else is selected, it can't be told whose balance it is; the user opens it anew.
void UpdateBalanceDialog(MixerMain& editor) {
    const HWND dialog = editor.windows.balanceDialog;
    if (!dialog) return;
    const BaseMixer* mixer = MixerOf(dialog);
    if (mixer && GetSingleSelectingMixer(editor) == mixer) {
        ShowValues(dialog, *mixer);
        return;
    }
    // Values and spinners are turned off together, so that no edit reaches a mixer that the
    // selection no longer points to.
    for (const Field& field : kFields) {
        ShowNoValue(dialog, field.spinner);
        EnableControl(dialog, field.spinner, false);
    }
    SetWindowText(dialog, LoadResourceCStr(text::SelectOneMixerForBalance).Data());
}

// Leaves the handle alone, since WM_DESTROY clears it.
void CloseBalanceDialog(MixerMain& editor, bool post) {
    if (editor.windows.balanceDialog) CloseDialog(editor.windows.balanceDialog, post);
}

}  // namespace kavel
