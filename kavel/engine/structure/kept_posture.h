// The posture that the rig shows, put back at the end of a block that uses the record for another one.
#pragma once

#include <memory>

namespace kavel {

struct SkeletonRecord;

class KeptPosture {
  public:
    explicit KeptPosture(SkeletonRecord& record);
    ~KeptPosture();
    KeptPosture(const KeptPosture&) = delete;
    KeptPosture& operator=(const KeptPosture&) = delete;

  private:
    SkeletonRecord& record;
    std::unique_ptr<SkeletonRecord> posture;
};

}  // namespace kavel
