// Over a gap in its footsteps the body goes on as it did, and its keys lie beside the straight way there, as
// do the one before and the one behind them. Where footsteps carry it again that is no pose: it goes on their
// way.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <utility>

#include "kavel/engine/keys/key_records.h"

class Interval;

namespace kavel {

struct SkeletonRecord;

class FormerGaps {
  public:
    // Before the keys get their new times.
    explicit FormerGaps(const SkeletonRecord& record);

    void ReturnToFootsteps(SkeletonRecord& record) const;

    // Where strides are to be cut out the gait's other keys have never left their way.
    void ReturnAround(SkeletonRecord& record, const Interval& gap) const;

  private:
    // By the former gait transitions that they began with.
    std::set<int> FindClosed(SkeletonRecord& record) const;
    // Both by index: which keys return, and which of these lose what they had aside.
    void ReturnToWay(SkeletonRecord& record, const std::function<bool(int)>& returns,
                     const std::function<bool(int)>& losesAside) const;

    std::set<int> starts;                                        // of what was posed freely
    std::map<std::pair<int, float>, HorizontalKeyRecord> poses;  // by their places in the gait
};

}  // namespace kavel
