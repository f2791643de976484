// Clips find the tracks that they move by name. When an object of a mixer is renamed, they get map files that
// know the new names.
#pragma once

#include <string>

namespace kavel {

class MasterTavoClip;

void RepairClipMapsOfAllMixers();  // the user is asked, unless the settings say what to do

// For tracks whose names have changed since, as when a controller was put into a list: a map, made from the
// given one or for files without any, that leads to where they are now. False: none has another name.
bool WriteMapOfFormerNames(MasterTavoClip& master, const std::string& formerMap, const std::string& path);

}  // namespace kavel
