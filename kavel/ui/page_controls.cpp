/*
 * Finds a control by its id on a page and reads or changes it, doing nothing when the page is
 * closed or the control is absent. ControlOf does the lookup; WithSpinner and WithToolbarButton
 * build on it and run an action on what they find, and the functions for spinners and toolbar
 * buttons are thin calls of these. Readers start from a default, so an absent control reads as 0
 * or false.
 */
#include "kavel/ui/page_controls.h"

#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

HWND ControlOf(PageWindow page, int control) {
    return page.window ? GetDlgItem(page.window, control) : nullptr;
}

template <class Action>
void WithSpinner(PageWindow page, int control, Action action) {
    const HeldControl<ISpinnerControl> spinner(ControlOf(page, control));
    if (!spinner) return;
    action(*spinner);
}

}  // namespace

void WithToolbarButton(PageWindow page, int toolbar, int id,
                       const std::function<void(ICustButton&)>& action) {
    const HeldControl<ICustToolbar> bar(ControlOf(page, toolbar));
    if (!bar) return;
    // The bar stays in scope until the action is done, so the toolbar is held for as long as its
    // button is used.
    if (const HeldControl<ICustButton> button{bar->Button(id)}) action(*button);
}

void ShowCheck(PageWindow page, int control, int state) {
    if (HWND window = ControlOf(page, control)) SendMessage(window, BM_SETCHECK, state, 0);
}

void ShowToolbarCheck(PageWindow page, int toolbar, int button, bool on) {
    WithToolbarButton(page, toolbar, button, [on](ICustButton& check) { check.SetChecked(on); });
}

bool IsToolbarChecked(PageWindow page, int toolbar, int button) {
    bool isChecked = false;
    WithToolbarButton(page, toolbar, button, [&](ICustButton& check) { isChecked = check.Checked(); });
    return isChecked;
}

void EnableToolbarButton(PageWindow page, int toolbar, int button, bool on) {
    WithToolbarButton(page, toolbar, button,
                      [on](ICustButton& custom) { SetCustomControlEnabled(&custom, on); });
}

void HighlightToolbarButton(PageWindow page, int toolbar, int button, unsigned colour) {
    WithToolbarButton(page, toolbar, button, [colour](ICustButton& check) { check.SetHighlight(colour); });
}

void ShowText(PageWindow page, int control, const char* text) {
    if (HWND window = ControlOf(page, control)) SetWindowText(window, text);
}

void ShowSpinner(PageWindow page, int control, double value) {
    WithSpinner(page, control, [value](ISpinnerControl& spinner) { spinner.ShowValue(value); });
}

void ShowNoValue(PageWindow page, int control) {
    WithSpinner(page, control, [](ISpinnerControl& spinner) { spinner.SetNoValue(true); });
}

// A caller can't tell an absent spinner from one at 0, so where that matters it has to check the
// page first.
float ReadSpinner(PageWindow page, int control) {
    float value = 0;
    WithSpinner(page, control, [&value](ISpinnerControl& spinner) { value = spinner.FloatValue(); });
    return value;
}

int ReadWholeSpinner(PageWindow page, int control) {
    int value = 0;
    WithSpinner(page, control, [&value](ISpinnerControl& spinner) { value = spinner.IntValue(); });
    return value;
}

// The value is kept at button down and put back when the button-up message has a zero high word:
// dragged from 5 to 8 and given up, the spinner shows 5 again. The kept value is one static for
// all dialogs, which works as long as drags don't overlap.
void RestoreAfterCancelledDrag(HWND dialog, unsigned message, WPARAM wParam) {
    static float former = 0;
    if (message == SPINNER_BUTTON_DOWN) former = ReadSpinner(dialog, LOWORD(wParam));
    if (message == SPINNER_BUTTON_UP && !HIWORD(wParam)) ShowSpinner(dialog, LOWORD(wParam), former);
}

void EnableControl(PageWindow page, int control, bool on) {
    if (HWND window = ControlOf(page, control)) EnableWindow(window, on);
}

}  // namespace kavel
