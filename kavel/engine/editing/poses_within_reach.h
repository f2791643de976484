// A body that was posed beside its way, when other feet carry it there than did before.
#pragma once

#include <map>

namespace kavel {

struct SkeletonRecord;

// Who leans over one foot can't lean as far when the other one stands behind him: he would sink to his knees.
class PosesWithinReach {
  public:
    explicit PosesWithinReach(const SkeletonRecord& record);  // before it gets other motion

    // Poses come so near to the way of the footsteps that the body is about as high as it was.
    void Keep(SkeletonRecord& record) const;

  private:
    struct Height {
        float reached, wanted;  // over the ground
    };

    std::map<int, Height> heights;  // by the times of the body's keys
};

}  // namespace kavel
