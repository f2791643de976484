// What the user changes with a spinner. A drag, from press to release, is one undo step, and so is a number
// that is typed. A drag that is given up leaves no step, and everything as it was before.
#pragma once

#include <functional>

#include "platform/windows/handles.h"

namespace kavel {

bool IsSpinnerMessage(unsigned message);
bool IsSpinnerDragged();  // only one can be at a time

// In the order in which they run. All but one may be missing.
struct SpinnerEdit {
    std::function<void()> save =
        {};  // puts the undo record, before the first change; without it there is no step
    std::function<void()> change = {};  // takes the value, also while the user drags
    std::function<void()> finish = {};  // takes what is worth the time only once, still within the step
    int undoText = 0;
    std::function<void()> show = {};  // what came out of it, also when the drag was given up
};

void EditBySpinner(unsigned message, WPARAM wParam, const SpinnerEdit& edit);
void CancelSpinnerEdit();  // what is dragged has gone meanwhile

}  // namespace kavel
