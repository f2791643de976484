#pragma once

#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/undo/rig_snapshot.h"

namespace kavel {

// What a rig shows at the present time, kept while somebody asks where it is at others. It may have been edited
// without setting keys: these alone couldn't bring it back.
struct PresentPose {
    explicit PresentPose(const KavMaster& master);

    int time;
    const SkeletonRecord* record;  // the layer that was current
    LayersCopy layers;
    PostMatManager sizes;
};

// For a rig that is asked for another time than the one that it was posed at last. True when it shows its pose of
// the present time again, and needn't be posed.
bool ReturnToPresentPose(KavMaster& master, int t);

}  // namespace kavel
