#include "kavel/engine/part_accessors.h"

#include "kavel/core/part_ids.h"
#include "kavel/engine/skeleton_record.h"

namespace kavel {

int GetLimbPartId(const SkeletonRecord& record, const LimbRecord& limb) {
    if (&limb == &record.legs[0]) return part::RightLeg;
    if (&limb == &record.legs[1]) return part::LeftLeg;
    if (&limb == &record.arms[0]) return part::RightArm;
    if (&limb == &record.arms[1]) return part::LeftArm;
    return -1;
}

}  // namespace kavel
