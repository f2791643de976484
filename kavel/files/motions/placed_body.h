// Where the body of a motion is, for rigs that read it from a file and stand elsewhere.
#pragma once

#include <optional>

#include "kavel/engine/structure/kept_posture.h"

namespace kavel {

struct SkeletonRecord;

// Motion files hold no posture beside the keys. Where limbs hold a place, or the body has a way, another rig
// has to know how the body stands to these: its feet would point backwards. As long as this lives, the motion
// has keys that tell it.
class WithPlacedBody {
  public:
    explicit WithPlacedBody(SkeletonRecord& record);
    ~WithPlacedBody();
    WithPlacedBody(const WithPlacedBody&) = delete;
    WithPlacedBody& operator=(const WithPlacedBody&) = delete;

  private:
    SkeletonRecord& record;
    bool addsTurn = false, addsHeight = false, addsPlace = false;
    std::optional<KeptPosture> shown;
};

}  // namespace kavel
