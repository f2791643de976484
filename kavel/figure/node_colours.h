// Wire colours by which the parts of a rig are told apart. 0x00BBGGRR.
#pragma once

#include <cstdint>
#include <optional>

namespace kavel {

struct SkeletonRecord;

// Nothing where the host's own colour stays.
std::optional<uint32_t> GetWireColour(const SkeletonRecord& record, int part, int link, bool isOnlyRig);

}  // namespace kavel
