/*
 * Makes the edit field, spinner and curve button of one row as child windows of the pane, and then
 * shows, moves and destroys the three together. The spinner drives the edit field, and the button
 * works as a check button. Show and Place remember what was last asked for, so layout code can
 * call them as often as it likes.
 */
#include "kavel/mixer/window/row_controls.h"

#include <utility>

#include "kavel/mixer/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr COLORREF kCurveColour = 0x5252E8;

}  // namespace

RowControls::RowControls(HWND parent, int buttonText, int tooltip) {
    const HMODULE module = HMODULE(GetWindowLong(parent, GWL_HINSTANCE));
    constexpr unsigned kVisible = WS_CHILD | WS_VISIBLE;
    const auto make = [&](const char* kind, const char* text, unsigned style, int width) {
        return CreateWindow(kind, text, style, 0, 0, width, 10, parent, 0, module);
    };
    // The edit field comes first because the spinner is attached to it below.
    editWindow = make("CustEdit", "", kVisible | WS_TABSTOP, 22);
    spinnerWindow = make("SpinnerControl", "", kVisible, 7);
    buttonWindow = make("CustButton", LoadResourceCStr(text::WeightLetter).Data(), kVisible | WS_TABSTOP, 10);
    spinner = HeldControl<ISpinnerControl>(spinnerWindow);
    // The held control may be empty, and ShowWeight tests for that as well.
    if (spinner) {
        spinner->SetStep(0.01f);
        spinner->AttachEdit(editWindow, SPINNER_FLOAT);
        spinner->ShowValue(0);
        spinner->SetRange(0, 1, 0);
    }
    button = HeldControl<ICustButton>(buttonWindow);
    if (button) {
        button->SetText(LoadResourceCStr(buttonText).Data());
        button->SetKind(BUTTON_CHECK);
        button->SetHighlight(kCurveColour);
        button->SetTooltip(LoadResourceCStr(tooltip).Data());
    }
}

RowControls::~RowControls() {
    for (HWND window : {spinnerWindow, editWindow, buttonWindow}) DestroyWindow(window);
}

void RowControls::Show(bool on) {
    // Matches the windows' creation as visible: a first Show(true) does nothing.
    if (std::exchange(shown, on) == on) return;
    for (HWND window : {spinnerWindow, editWindow, buttonWindow}) ShowWindow(window, on ? SW_SHOW : SW_HIDE);
}

void RowControls::Place(int y) {
    // Columns and sizes are fixed, so the height in the pane is all that is compared.
    if (std::exchange(placedAt, y) == y) return;
    constexpr int kHeight = 15;
    MoveWindow(editWindow, 9, y, 35, kHeight, 1);
    MoveWindow(spinnerWindow, 46, y, 12, kHeight, 1);
    MoveWindow(buttonWindow, 62, y, 15, kHeight, 1);
}

}  // namespace kavel
