// The stairs that a clip goes up or down. A rig with longer or shorter legs than those of the clip strides as
// far as they reach, but stairs are as high for everyone.
#pragma once

#include <array>
#include <map>
#include <vector>

namespace kavel {

struct SkeletonRecord;

class Stairs {
  public:
    // How much higher than the lower foot each of them stands or will stand, the right one first.
    std::array<float, 2> GetRises(SkeletonRecord& clip, int time);

  private:
    std::map<const SkeletonRecord*, std::vector<std::array<float, 2>>> clips;  // by frame
};

}  // namespace kavel
