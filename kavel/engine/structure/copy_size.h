// How much memory copies of a rig take.
#pragma once

#include <cstddef>

namespace kavel {

struct SkeletonRecord;

// The memory, in bytes, that a copy of a rig's layers takes beside the rig: the keys that both have count once.
std::size_t GetSizeOfCopy(const SkeletonRecord& copy, const SkeletonRecord& record);

}  // namespace kavel
