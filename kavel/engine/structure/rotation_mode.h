// How the keys of a part interpolate: by quaternions or by Euler angles.
#pragma once

#include <optional>

#include "kavel/engine/keys/key_lists.h"

namespace kavel {

struct SkeletonRecord;

// -1 leaves mode or order as it is. Keys get angles and tangents when their part changes to Euler mode, and
// tracks drop their tangents when it leaves it. False for parts without keys of their own.
bool SetPartRotationMode(SkeletonRecord& record, int part, int mode, int order);

// Solving leg keys anew gives them other rotations. As long as this lives, the legs are posed by these alone,
// also an anchored one at its own times. In Euler mode their angles and tangents follow in the end, those of
// a leg whose keys nobody wrote to stay. One may live within another.
class SolvedLegs {
  public:
    explicit SolvedLegs(SkeletonRecord& record);
    ~SolvedLegs();
    SolvedLegs(const SolvedLegs&) = delete;
    SolvedLegs& operator=(const SolvedLegs&) = delete;

  private:
    SkeletonRecord& record;
    std::optional<LimbKeyList> former[2];  // of the legs in Euler mode
    int anchors[2];
};

}  // namespace kavel
