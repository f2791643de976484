/*
 * Holds one skeleton record, built at first use and shared by all callers.
 */
#include "kavel/files/motion_file.h"

#include "kavel/engine/skeleton_record.h"

namespace kavel {

SkeletonRecord& GetFileFigureRecord() {
    static SkeletonRecord record(true, false);
    return record;
}

}  // namespace kavel
