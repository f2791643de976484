// Writes the settings when the host ends.
#pragma once

namespace kavel {

void RegisterExitCallback();  // once

}  // namespace kavel
