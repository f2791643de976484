#include "kavel/engine/structure/kept_posture.h"

#include <utility>
#include <vector>

#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

// Used again by later blocks; those that lie in each other have one each.
static std::vector<std::unique_ptr<SkeletonRecord>>& SpareRecords() {
    static std::vector<std::unique_ptr<SkeletonRecord>> records;
    return records;
}

KeptPosture::KeptPosture(SkeletonRecord& record) : record(record) {
    if (SpareRecords().empty()) SpareRecords().push_back(std::make_unique<SkeletonRecord>(true, false));
    posture = std::move(SpareRecords().back());
    SpareRecords().pop_back();
    CopyStructureAndPosture(*posture, record, true);
}

KeptPosture::~KeptPosture() {
    CopyStructureAndPosture(record, *posture, true);
    SpareRecords().push_back(std::move(posture));
}

}  // namespace kavel
