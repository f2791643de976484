// The buttons of the main page that show which modes are on.
#pragma once

namespace kavel {

void UpdateModeButtons();

}  // namespace kavel
