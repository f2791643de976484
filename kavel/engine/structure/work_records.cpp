/*
 * Hands out one skeleton record per purpose, made at its first request and kept until the program
 * ends, with its former contents.
 */
#include "kavel/engine/structure/work_records.h"

#include <array>
#include <memory>

#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

SkeletonRecord& GetWorkRecord(WorkRecord purpose) {
    static std::array<std::unique_ptr<SkeletonRecord>, size_t(WorkRecord::Count)> records;
    auto& record = records.at(size_t(purpose));
    if (!record) record = std::make_unique<SkeletonRecord>(true, false);
    return *record;
}

}  // namespace kavel
