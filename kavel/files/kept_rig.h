// A rig as it was before a file was read into it. It is put back, with all its layers, unless it is
// forgotten.
#pragma once

#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/present_pose.h"

namespace kavel {

class KeptRig {
  public:
    explicit KeptRig(SkeletonRecord& record) : record(record), flow(record) { CopyAllLayers(copy, record); }
    ~KeptRig() {
        if (!forgotten) {
            CopyAllLayers(record, GetNearestLayer(copy, record.layerNumber));
            static_cast<FlowState&>(record) = flow;
        }
        DeleteOtherLayers(copy);
    }
    KeptRig(const KeptRig&) = delete;
    KeptRig& operator=(const KeptRig&) = delete;

    void Forget() { forgotten = true; }

  private:
    SkeletonRecord& record;
    const FlowState flow;
    SkeletonRecord copy;  // the base layer
    bool forgotten = false;
};

// A rig is only looked at, at other times: then it stands as before, also in a pose that has no keys.
class KeptPose {
  public:
    explicit KeptPose(KavMaster& master) : master(master), record(*master.records.record), shown(master) {}
    ~KeptPose() { shown.PutBack(master); }
    KeptPose(const KeptPose&) = delete;
    KeptPose& operator=(const KeptPose&) = delete;

  private:
    KavMaster& master;
    const KeptRig record;
    const ShownState shown;
};

}  // namespace kavel
