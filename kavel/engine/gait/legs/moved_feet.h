// Feet in the air that are moved from where they were keyed.
#pragma once

#include <array>

#include "kavel/engine/math/values.h"

namespace kavel {

struct LimbRecord;
struct SkeletonRecord;

// The leg as it is at a time, with nothing that holds its foot.
void PoseFreeLeg(SkeletonRecord& record, LimbRecord& leg, int time);

// Moves the foot of a key in the world, for as long as its footsteps are where they are: the place that the
// key was made for stays. A foot that an object holds stays there.
void MoveSwingingFoot(SkeletonRecord& record, int side, int key, const Vec& way);

// Legs that begin where the figure has them, as long as this lives, and not where extra tracks move that.
class LegsOnTheirHips {
  public:
    explicit LegsOnTheirHips(SkeletonRecord& record);
    ~LegsOnTheirHips();
    LegsOnTheirHips(const LegsOnTheirHips&) = delete;
    LegsOnTheirHips& operator=(const LegsOnTheirHips&) = delete;

  private:
    SkeletonRecord& record;
    const std::array<Point, 2> offsets;
};

}  // namespace kavel
