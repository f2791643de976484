// What the user changes with a spinner. A drag, from press to release, is one undo step, and so is a number
// that is typed. A drag that is given up leaves no step, and everything as it was before.
#pragma once

#include <functional>

#include "platform/windows/handles.h"

namespace kavel {

bool IsSpinnerMessage(unsigned message);
bool IsSpinnerDragged();  // only one can be at a time

// In the order in which they run. Any may be missing.
struct SpinnerEdit {
    std::function<void()> save = {};  // before the first change: puts the undo record, or keeps what has none
    std::function<void()> change = {};   // takes the value, also while the user drags
    std::function<void()> finish = {};   // takes what is worth the time only once
    int undoText = 0;                    // of the step; 0: there is none
    std::function<void()> restore = {};  // brings back what has no undo record, when the drag was given up
    std::function<void()> show = {};     // what came out of it, in any case
};

void EditBySpinner(unsigned message, WPARAM wParam, const SpinnerEdit& edit);
void CancelSpinnerEdit();  // what is dragged has gone meanwhile

}  // namespace kavel
