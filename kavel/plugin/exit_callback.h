// Writes the settings when the host ends.
#pragma once

namespace kavel {

void RegisterExitCallback(int force);  // once, or again when force is not 0

}  // namespace kavel
