// Masters without a scene, as work areas of the copy and motion tools.
#pragma once

namespace kavel {

class KavMaster;

constexpr int kScratchMasters = 14;

KavMaster& ScratchMaster(int i);  // made on first use
void DeleteScratchMasters();      // before the library goes

}  // namespace kavel
