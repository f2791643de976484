// The motion panel's two pages for footsteps.
#pragma once

#include "kavel/footsteps/resources.h"
#include "kavel/ui/page_controls.h"

namespace kavel {

LRESULT FootstepCreationRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT FootstepOperationsRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

// Works out from a button's id which page and toolbar hold it, so that the helpers below need the
// id alone. The three ids named here belong to the creation page; any other id, even an unknown
// one, counts as an operations button.
struct FootstepToolbar {
    explicit FootstepToolbar(int button)
        : isCreation(button == new_footsteps_page::AppendFootsteps ||
                     button == new_footsteps_page::CreateFootsteps ||
                     button == new_footsteps_page::CreateSeveral) {}
    // Page and Id follow the same flag, so they agree: CreateSeveral gives PageFootstepCreation
    // with new_footsteps_page::Toolbar.
    MotionPage Page() const { return isCreation ? PageFootstepCreation : PageFootstepOperations; }
    int Id() const { return isCreation ? new_footsteps_page::Toolbar : footsteps_page::Toolbar; }

    bool isCreation;
};

inline void CheckFootstepButton(int button, bool on) {
    const FootstepToolbar bar(button);
    ShowToolbarCheck(bar.Page(), bar.Id(), button, on);
}
inline void EnableFootstepButton(int button, bool on) {
    const FootstepToolbar bar(button);
    EnableToolbarButton(bar.Page(), bar.Id(), button, on);
}
inline bool IsFootstepButtonChecked(int button) {
    const FootstepToolbar bar(button);
    return IsToolbarChecked(bar.Page(), bar.Id(), button);
}

}  // namespace kavel
