// The motion panel's two pages for footsteps.
#pragma once

#include "kavel/figure/page_controls.h"

namespace kavel {

// Buttons that stay pressed as long as their mode lasts.
enum FootstepButton : int { AppendFootsteps = 1079, CreateFootsteps = 2048, PasteFootsteps = 2053 };

inline void CheckFootstepButton(FootstepButton button, bool on) {
    constexpr int CREATION_TOOLBAR = 1079, OPERATIONS_TOOLBAR = 1070;
    if (button == PasteFootsteps)
        ShowToolbarCheck(PageFootstepOperations, OPERATIONS_TOOLBAR, button, on);
    else
        ShowToolbarCheck(PageFootstepCreation, CREATION_TOOLBAR, button, on);
}

}  // namespace kavel
