// The stairs that a clip goes up or down. A rig with longer or shorter legs than those of the clip strides as
// far as they reach, but stairs are as high for everyone.
#pragma once

#include <array>
#include <vector>

namespace kavel {

struct SkeletonRecord;

// Measured once, and again when the motion, its figure or the frame rate is another one.
class Stairs {
  public:
    // How much higher than the lowest point of the body each foot stands or will stand, the right one first.
    std::array<float, 2> GetRises(SkeletonRecord& clip, int motionId, int time);

  private:
    struct Source {
        int motionId = 0, ticksPerFrame = 0;
        float legs = 0;
        bool operator==(const Source&) const = default;
    };
    Source source;
    std::vector<std::array<float, 2>> rises;  // by frame
};

}  // namespace kavel
