// Whether the offset of the whole rig can be folded into its keys.
#pragma once

namespace kavel {

class KavMaster;

bool CanCollapseMoveAll(KavMaster& rig);

}  // namespace kavel
