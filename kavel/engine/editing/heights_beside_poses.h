// Footsteps that get other times may bring the body's height keys nearer to an animator's crouch, or past it.
// From there the body goes over into its gait at a pace.
#pragma once

#include <map>
#include <optional>
#include <utility>

#include "kavel/engine/gait/values_by_time.h"

namespace kavel {

struct Key;
struct VerticalKeyList;

class HeightsBesidePoses {
  public:
    explicit HeightsBesidePoses(const VerticalKeyList& former);

    // Once the keys have their new times.
    void LeadOverToPoses(VerticalKeyList& list) const;

  private:
    void DropPosesBesideEdges(VerticalKeyList& list) const;
    void RiseFromPose(VerticalKeyList& list, int pose) const;
    std::optional<int> FindFormerTime(const Key& key) const;

    ValuesByTime<float> heights;                 // in leg lengths
    std::map<std::pair<int, float>, int> times;  // by their places in the gait
};

}  // namespace kavel
