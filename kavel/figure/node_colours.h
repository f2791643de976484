// Wire colours by which the parts of a rig are told apart. 0x00BBGGRR.
#pragma once

#include <cstdint>
#include <optional>

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// Nothing where the host's own colour stays.
std::optional<uint32_t> GetWireColour(const SkeletonRecord& record, int part, int link, bool isOnlyRig);

// Creation: the record from the structure settings, then the nodes from the record.
void ShadeXtraNodes(KavMaster& rig, int xtraId);

}  // namespace kavel
