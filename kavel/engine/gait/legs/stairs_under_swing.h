#pragma once

#include <array>
#include <cmath>

#include "kavel/engine/math/vectors.h"

namespace kavel {

struct SkeletonRecord;

// What a foot climbs or comes down from one level footstep to the next, with that of the other foot between
// them: each tread ends half-way to the next one.
class StairsUnderSwing {
  public:
    // Of a foot that is in the air at that time.
    StairsUnderSwing(const SkeletonRecord& record, int side, int time);

    bool Exist() const { return exists_; }
    bool LeadUp() const { return exists_ && heights_[2] > heights_[0]; }
    bool AreSeveral() const { return heights_[1] != heights_[0] && heights_[1] != heights_[2]; }
    float HeightAt(const Vec& point) const {
        const float place = float(Dot(point - start_, ahead_));
        return heights_[place < ends_[0] ? 0 : place < ends_[1] ? 1 : 2];
    }
    // Ahead, until the ground lies below the point. Infinite where it rises above that.
    float WayToLowerGround(const Vec& point) const {
        const float place = float(Dot(point - start_, ahead_));
        if (point.y >= HeightAt(point)) return 0;
        if (place < ends_[0] && point.y >= heights_[1]) return ends_[0] - place;
        return place < ends_[1] && point.y >= heights_[2] ? ends_[1] - place : INFINITY;
    }
    // From the second tread to the last one.
    float HeightOver(float part) const { return heights_[1] + (heights_[2] - heights_[1]) * part; }
    float WayBeyondFirst(const Vec& point) const { return float(Dot(point - start_, ahead_)) - ends_[0]; }
    const Vec& Ahead() const { return ahead_; }
    float Stride() const { return stride_; }

  private:
    bool exists_ = false;
    std::array<float, 3> heights_ = {};
    std::array<float, 2> ends_ = {};
    Vec start_, ahead_;
    float stride_ = 0;
};

}  // namespace kavel
