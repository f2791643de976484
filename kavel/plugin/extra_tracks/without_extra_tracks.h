// The rig's own motion on its own figure, as long as this lives: what samples or writes its keys would otherwise
// count the extra tracks twice.
#pragma once

#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"

namespace kavel {

class WithoutExtraTracks {
  public:
    explicit WithoutExtraTracks(KavMaster& master) : master(master), before(master.evaluation.extraTrackEnable) {
        SaveUndo(master, 0);  // first of all: what follows drops a pose without keys
        master.evaluation.extraTrackEnable = 0;
        if (master.evaluation.subAnimsScaled)
            RestoreLinkDimensions(*master.evaluation.postMatrices, *master.records.record, master);
        ForgetPose(master);
    }
    ~WithoutExtraTracks() {
        master.evaluation.extraTrackEnable = before;
        ForgetPose(master);
    }
    WithoutExtraTracks(const WithoutExtraTracks&) = delete;
    WithoutExtraTracks& operator=(const WithoutExtraTracks&) = delete;

  private:
    KavMaster& master;
    int before;
};

}  // namespace kavel
