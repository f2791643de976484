// A layer that is switched off is posed as the one below it. While one of these lives, it shows its own pose.
#pragma once

#include <utility>

#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

class SwitchedOnLayer {
  public:
    explicit SwitchedOnLayer(SkeletonRecord& layer)
        : layer(layer), wasActive(std::exchange(layer.layerActive, 1)) {}
    ~SwitchedOnLayer() { layer.layerActive = wasActive; }
    SwitchedOnLayer(const SwitchedOnLayer&) = delete;
    SwitchedOnLayer& operator=(const SwitchedOnLayer&) = delete;

  private:
    SkeletonRecord& layer;
    const int wasActive;
};

}  // namespace kavel
