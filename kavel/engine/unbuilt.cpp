// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/footstep_phases.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/skeleton_record.h"

namespace kavel {

SkeletonRecord::SkeletonRecord() {
    Unbuilt("SkeletonRecord::SkeletonRecord");
}

SkeletonRecord::~SkeletonRecord() = default;

int FindLimbKeyAtOrBeforeTime(const SkeletonRecord&, int, int) {
    Unbuilt("FindLimbKeyAtOrBeforeTime");
    return 0;
}

int GetNextLimbKeyIndex(const SkeletonRecord&, int, int key) {
    Unbuilt("GetNextLimbKeyIndex");
    return key;
}

bool IsFreeFormAtTime(const SkeletonRecord& record, int) {
    Unbuilt("IsFreeFormAtTime");
    return record.freeForm != 0;
}

}  // namespace kavel
