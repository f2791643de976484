// Where the animator has the body beside the way that its footsteps give.
#pragma once

#include <map>

#include "kavel/engine/keys/key_records.h"

namespace kavel {

struct HorizontalKeyList;
struct SkeletonRecord;
struct StepEntry;

// Nobody stands on both of these at once.
bool AreOutOfReach(const SkeletonRecord& record, const StepEntry& a, const StepEntry& b);

// Footsteps that get other times, or others behind them, stay where they are, and so does a body that was
// posed beside their way: with another gait that may lead elsewhere. Who follows it goes on as it leads now.
class PosedBody {
  public:
    explicit PosedBody(const SkeletonRecord& record);

    void FollowFootsteps(SkeletonRecord& record) const;

  private:
    std::map<int, HorizontalKeyRecord> keys;  // by time
};

}  // namespace kavel
