// The page with the tools for keys.
#pragma once

namespace kavel {

class KavMaster;

void UpdateKeyframingToolsRollout(KavMaster& rig);

}  // namespace kavel
