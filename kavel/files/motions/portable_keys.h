// Motion files are also read by rigs that stand elsewhere. While such a file is written, the motion has what these
// need; then it is as it was.
#pragma once

#include <optional>

#include "kavel/engine/structure/kept_posture.h"

namespace kavel {

struct SkeletonRecord;

// Motion files hold no posture beside the keys. Where limbs hold a place, or the body has a way, another rig
// has to know how the body stands to these: its feet would point backwards.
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
