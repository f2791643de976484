// The motion panel's two pages for footsteps.
#pragma once

namespace kavel {

// Buttons that stay pressed as long as their mode lasts. While their page is closed nothing happens.
enum FootstepButton : int { AppendFootsteps = 1079, CreateFootsteps = 2048, PasteFootsteps = 2053 };
void CheckFootstepButton(FootstepButton button, bool on);

}  // namespace kavel
