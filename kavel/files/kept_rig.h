// A rig as it was before a file was read into it. It is put back, with all its layers, unless it is
// forgotten.
#pragma once

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"

namespace kavel {

class KeptRig {
  public:
    explicit KeptRig(SkeletonRecord& record) : record(record), flow(record) { CopyAllLayers(copy, record); }
    ~KeptRig() {
        if (!forgotten) {
            CopyAllLayers(record, Counterpart());
            static_cast<FlowState&>(record) = flow;
        }
        DeleteOtherLayers(copy);
    }
    KeptRig(const KeptRig&) = delete;
    KeptRig& operator=(const KeptRig&) = delete;

    void Forget() { forgotten = true; }

  private:
    const SkeletonRecord& Counterpart() const {
        const SkeletonRecord* layer = &copy;
        while (layer->layerAbove && layer->layerNumber != record.layerNumber) layer = layer->layerAbove;
        return *layer;
    }

    SkeletonRecord& record;
    const FlowState flow;
    SkeletonRecord copy;  // the base layer
    bool forgotten = false;
};

}  // namespace kavel
