// Footsteps make motion from the rig's keys. Whoever adds to that, as extra tracks do, sets here how it is taken
// off meanwhile: else it would become part of the keys.
#pragma once

#include <memory>

namespace kavel {

struct SkeletonRecord;

class OnOwnFigure {
  public:
    explicit OnOwnFigure(SkeletonRecord& record) : scope(takeOff ? takeOff(record) : nullptr) {}

    // Until the result dies. Null when nothing is added.
    static inline std::shared_ptr<void> (*takeOff)(SkeletonRecord& record) = nullptr;

  private:
    std::shared_ptr<void> scope;
};

}  // namespace kavel
