// Edited poses that have no keys yet.
#pragma once

#include "kavel/plugin/undo/rig_snapshot.h"

namespace kavel {

// An edited pose of the present time that has no keys yet, kept while somebody asks where the rig is at other times:
// the keys couldn't bring it back. The next edit drops it.
struct PresentPose {
    explicit PresentPose(const KavMaster& master);

    int time;
    LayersCopy layers;
};

// For a rig that is asked for another time than the one that it was posed at last. True when it shows its pose of
// the present time again, and needn't be posed.
bool ReturnToPresentPose(KavMaster& master, int t);

}  // namespace kavel
