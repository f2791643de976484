/*
 * Sets the checked look of one footstep button on the motion panel. PasteFootsteps is looked for
 * on the operations page and other buttons on the creation page; nothing happens while the page,
 * toolbar or button is absent.
 */
#include "kavel/footsteps/footstep_pages.h"

#include "kavel/figure/motion_panel.h"
#include "platform/host/panels/buttons.h"
#include "platform/windows/window.h"

namespace kavel {

void CheckFootstepButton(FootstepButton button, bool on) {
    constexpr int CREATION_TOOLBAR = 1079, OPERATIONS_TOOLBAR = 1070;
    const bool isOperation = button == PasteFootsteps;
    const HWND page = GetMotionPanel().pages[isOperation ? PageFootstepOperations : PageFootstepCreation].window;
    if (!page) return;
    ICustToolbar* toolbar = GetICustToolbar(GetDlgItem(page, isOperation ? OPERATIONS_TOOLBAR : CREATION_TOOLBAR));
    if (!toolbar) return;
    if (ICustButton* control = toolbar->Button(button)) {
        control->SetChecked(on);
        ReleaseICustButton(control);
    }
    ReleaseICustToolbar(toolbar);
}

}  // namespace kavel
