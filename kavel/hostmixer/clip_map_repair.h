// Clips find the tracks that they move by name. When an object of a mixer is renamed, they get map files that
// know the new names.
#pragma once

namespace kavel {

void RepairClipMapsOfAllMixers();  // the user is asked, unless the settings say what to do

}  // namespace kavel
