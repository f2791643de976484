// The motion panel's two pages for footsteps.
#pragma once

#include "kavel/figure/page_controls.h"

namespace kavel {

LRESULT FootstepCreationRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT FootstepOperationsRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

enum FootstepButton : int {
    // On the page for new footsteps. The first two stay pressed as long as their mode lasts.
    AppendFootsteps = 1079,
    CreateFootsteps = 2048,
    MultipleFootsteps = 2052,
    // On the page for those that there are. Paste stays pressed while the copies float.
    ActivateFootsteps = 1073,
    CopyButton = 2030,
    RemoveFootsteps = 2039,
    FreeFootsteps = 2049,
    PasteFootsteps = 2053
};

struct FootstepToolbar {
    explicit FootstepToolbar(FootstepButton button)
        : isCreation(button == AppendFootsteps || button == CreateFootsteps || button == MultipleFootsteps) {}
    MotionPage Page() const { return isCreation ? PageFootstepCreation : PageFootstepOperations; }
    int Id() const { return isCreation ? 1079 : 1070; }

    bool isCreation;
};

inline void CheckFootstepButton(FootstepButton button, bool on) {
    const FootstepToolbar bar(button);
    ShowToolbarCheck(bar.Page(), bar.Id(), button, on);
}
inline void EnableFootstepButton(FootstepButton button, bool on) {
    const FootstepToolbar bar(button);
    EnableToolbarButton(bar.Page(), bar.Id(), button, on);
}
inline bool IsFootstepButtonChecked(FootstepButton button) {
    const FootstepToolbar bar(button);
    return IsToolbarChecked(bar.Page(), bar.Id(), button);
}

}  // namespace kavel
