// Motion files are also read by rigs that are built otherwise and stand elsewhere. While such a file is
// written, the motion has what these need; then it is as it was.
#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/shared_list.h"
#include "kavel/engine/structure/kept_posture.h"

namespace kavel {

struct ChainRecord;
struct LimbRecord;
struct SkeletonRecord;

// Rigs whose chains or legs have other numbers of links read whole poses from the keys, also from those of
// single links.
class WithWholeKeys {
  public:
    explicit WithWholeKeys(SkeletonRecord& record);
    ~WithWholeKeys();
    WithWholeKeys(const WithWholeKeys&) = delete;
    WithWholeKeys& operator=(const WithWholeKeys&) = delete;

  private:
    SkeletonRecord& record;
    const SharedList<HeadKeyRecord> head;
    std::vector<std::pair<ChainRecord*, SharedList<ChainKeyRecord>>> chains;
    std::vector<std::pair<LimbRecord*, SharedList<LimbKeyRecord>>> legs;
};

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
