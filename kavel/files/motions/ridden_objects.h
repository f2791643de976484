// What carries a figure on both its feet, as a board does, goes its whole way also under a smaller figure,
// whose own way was scaled. The body goes along: it stays over the same place of the board, lower on shorter
// legs.
#pragma once

#include <vector>

namespace kavel {

class KavMaster;
struct SkeletonRecord;

class RiddenObjects {
  public:
    explicit RiddenObjects(const SkeletonRecord& record);  // as the file has it

    // After the motion was fitted, once the feet follow. isPathScaled: the way over the ground, too.
    void CarryBody(KavMaster& master, const SkeletonRecord& maker, bool isPathScaled) const;

  private:
    std::vector<float> heights_;  // of the body, by key
};

}  // namespace kavel
