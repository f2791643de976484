// Repairs of a leg's keys. Both act on the calf's track alone, and leave a leg whose links have keys of their
// own as it is. Marks come from the detectors of analyses.h.
#pragma once

#include "kavel/workbench/analyses.h"
#include "kavel/workbench/filters.h"

namespace kavel {

// Takes out the keys between which a knee bends and straightens.
class KneeWobbleFilter : public BaseFilter {
  public:
    explicit KneeWobbleFilter(const KneeWobbleLimits& limits) : limits(limits) {}
    bool Fix(KavSlaveControl& track, const std::vector<int>& marks) override;
    bool Filter(KavSlaveControl& track, const Interval& range) override;
    bool FilterTrack(KavSlaveControl& track, bool selectedOnly) override;

  private:
    KneeWobbleLimits limits;
};

// Bends a knee that a held foot pulls straight back to the limit.
class KneeExtensionFilter : public BaseFilter {
  public:
    explicit KneeExtensionFilter(const KneeExtensionLimits& limits) : limits(limits) {}
    bool Fix(KavSlaveControl& track, const std::vector<int>& marks) override;
    bool Filter(KavSlaveControl& track, const Interval& range) override;
    bool FilterTrack(KavSlaveControl& track, bool selectedOnly) override;

  private:
    KneeExtensionLimits limits;
};

}  // namespace kavel
