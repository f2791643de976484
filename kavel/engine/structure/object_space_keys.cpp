#include "kavel/engine/structure/object_space_keys.h"

#include <algorithm>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

template <class Test>
bool AnyKey(const SkeletonRecord& record, int part, Test test) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, part);
    return limb && std::any_of(limb->keys.records.begin(), limb->keys.records.end(), test);
}

}  // namespace

void ClearLimbObjectSpaceKeys(SkeletonRecord& record, int part) {
    LimbRecord* limb = GetLimbRecordOfPart(record, part);
    if (!limb) return;
    limb->limbMatrix = Matrix();
    for (LimbKeyRecord& key : limb->keys.records) {
        if (key.ikSpace != kObjectSpace) continue;
        key.ikBlend = 0;
        key.ikSpace = 0;
    }
}

bool LimbHasObjectSpaceKeys(const SkeletonRecord& record, int part) {
    return AnyKey(record, part, [](const LimbKeyRecord& key) { return key.ikSpace == kObjectSpace; });
}

bool LimbHasPivotObjectKeys(const SkeletonRecord& record, int part) {
    return AnyKey(record, part,
                  [](const LimbKeyRecord& key) { return key.ikSpace == kObjectSpace && key.digitPivot; });
}

void ClearHeadTargetBlends(SkeletonRecord& record) {
    for (HeadKeyRecord& key : record.headKeys.records) key.headBlend = 0;
}

}  // namespace kavel
