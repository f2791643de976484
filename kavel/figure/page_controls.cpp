/*
 * Finds a control on a page of the motion panel by its id and writes a state or value to it. The
 * functions look it up through ControlOf, which gives null for a page without a window; those for
 * toolbars pass a small action to WithToolbarButton. Nothing is kept between calls, so pages may
 * come and go.
 */
#include "kavel/figure/page_controls.h"

#include "kavel/core/window_helpers.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

HWND ControlOf(MotionPage page, int control) {
    HWND window = GetMotionPanel().pages[page].window;
    return window ? GetDlgItem(window, control) : nullptr;
}

// The button is valid just during the action and is released before its toolbar. The toolbar is
// released even if it has no such button.
template <class Action>
void WithToolbarButton(MotionPage page, int toolbar, int id, Action action) {
    ICustToolbar* bar = GetICustToolbar(ControlOf(page, toolbar));
    if (!bar) return;
    if (ICustButton* button = bar->Button(id)) {
        action(*button);
        ReleaseICustButton(button);
    }
    ReleaseICustToolbar(bar);
}

}  // namespace

void ShowCheck(MotionPage page, int control, bool on) {
    if (HWND window = ControlOf(page, control)) SendMessage(window, BM_SETCHECK, on, 0);
}

void ShowToolbarCheck(MotionPage page, int toolbar, int button, bool on) {
    WithToolbarButton(page, toolbar, button, [on](ICustButton& check) { check.SetChecked(on); });
}

void EnableToolbarButton(MotionPage page, int toolbar, int button, bool on) {
    WithToolbarButton(page, toolbar, button, [on](ICustButton& custom) { SetCustomControlEnabled(&custom, on); });
}

void HighlightToolbarButton(MotionPage page, int toolbar, int button, unsigned colour) {
    WithToolbarButton(page, toolbar, button, [colour](ICustButton& check) { check.SetHighlight(colour); });
}

void ShowToolbarFlyoff(MotionPage page, int toolbar, int button, int entry) {
    WithToolbarButton(page, toolbar, button, [entry](ICustButton& flyoff) { flyoff.SetFlyoffEntry(entry); });
}

void ShowText(MotionPage page, int control, const char* text) {
    if (HWND window = ControlOf(page, control)) SetWindowText(window, text);
}

void ShowSpinner(MotionPage page, int control, double value) {
    // What Take hands out must be given back with Release, which is why both stand in the same
    // branch.
    if (auto* spinner = Take<ISpinnerControl>(ControlOf(page, control))) {
        spinner->ShowValue(value);
        Release(spinner);
    }
}

}  // namespace kavel
