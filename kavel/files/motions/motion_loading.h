// Loads a motion file into a rig.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/host_objects/track_choices.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/plugin/modes/mode_switches.h"

namespace kavel {

class KavMaster;

struct MotionLoad {
    MotionLoadOptions options = {};
    bool hasHostObjects =
        true;  // else nothing of the host's: neither objects nor extra tracks, nor what limbs follow
    bool scaleStrides = modeSwitches.ScaleStrideMode != 0;  // the rig covers more ground on longer legs
    bool scalesStart =
        false;  // as far from the scene's origin as the rig is large; else it begins where it did
    int layer = kAllLayers;  // or the one that a layer file goes into
    int promptMode = AskUser;
    std::optional<bool> convertsFrameRate =
        {};                  // of a file that was made at another one; else the user is asked
    bool waitCursor = true;  // and all that shows the rig is brought up to date
    bool undo = true;
};

bool LoadMotionFile(KavMaster& rig, const char* path, const MotionLoad& load);
// Of host objects and extra tracks only those listed; null stands for all.
bool LoadMotionForScripts(KavMaster& rig, const char* path, const MotionLoad& load,
                          const std::vector<std::string>* hostObjects,
                          const std::vector<NamedTrack>* extraTracks);

}  // namespace kavel
