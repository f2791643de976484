/*
 * Turns the messages of a spinner into one edit. The three flags are shared by all spinners and
 * last until the edit ends, so two edits can't overlap; CancelSpinnerEdit clears them when no
 * release will come.
 */
#include "kavel/ui/spinner_edit.h"

#include <utility>

#include "kavel/plugin/command_texts.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

bool isDragged = false;
bool hasChanged = false;
bool isStepOpen = false;

void Run(const std::function<void()>& action) {
    if (action) action();
}

}  // namespace

bool IsSpinnerMessage(unsigned message) {
    return message == SPINNER_BUTTON_DOWN || message == SPINNER_CHANGED || message == SPINNER_BUTTON_UP;
}

bool IsSpinnerDragged() {
    return isDragged;
}

void EditBySpinner(unsigned message, WPARAM wParam, const SpinnerEdit& edit) {
    if (message == SPINNER_BUTTON_DOWN) {
        isDragged = true;
        return;
    }
    if (message == SPINNER_CHANGED) {
        if (!std::exchange(hasChanged, true)) {
            isStepOpen = edit.undoText != 0;
            if (isStepOpen) theHold.Begin();
            Run(edit.save);
        }
        Run(edit.change);
        if (isDragged) return;
    }
    // Reached by a release, and by a change without a press, which ends the edit at once. Any
    // message but the three would count as a release too, so callers have to filter with
    // IsSpinnerMessage.
    isDragged = false;
    if (!std::exchange(hasChanged, false)) return;
    const bool isAccepted = message == SPINNER_CHANGED || HIWORD(wParam);
    if (isAccepted) Run(edit.finish);
    if (std::exchange(isStepOpen, false)) isAccepted ? AcceptUndo(edit.undoText) : theHold.Cancel();
    if (!isAccepted) Run(edit.restore);
    Run(edit.show);
}

void CancelSpinnerEdit() {
    isDragged = hasChanged = false;
    if (std::exchange(isStepOpen, false)) theHold.Cancel();
}

}  // namespace kavel
