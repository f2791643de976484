// What is put aside while a rig makes motion from its keys and footsteps.
#pragma once

#include <memory>

namespace kavel {

struct SkeletonRecord;

// In figure mode: the figure that is being shaped. It comes back as it was, whatever pose the rig took
// meanwhile.
class KeptFigure {
  public:
    explicit KeptFigure(SkeletonRecord& record);
    ~KeptFigure();
    KeptFigure(const KeptFigure&) = delete;
    KeptFigure& operator=(const KeptFigure&) = delete;

  private:
    SkeletonRecord& record;
    std::unique_ptr<SkeletonRecord> figure;
};

// Also what others add to the keys, as extra tracks do: they set here how it is taken off. Else it would
// become part of the keys.
class OnOwnFigure {
  public:
    explicit OnOwnFigure(SkeletonRecord& record)
        : figure(record), scope(takeOff ? takeOff(record) : nullptr) {}

    // Until the result dies. Null when nothing is added.
    static inline std::shared_ptr<void> (*takeOff)(SkeletonRecord& record) = nullptr;

  private:
    KeptFigure figure;
    std::shared_ptr<void> scope;
};

}  // namespace kavel
