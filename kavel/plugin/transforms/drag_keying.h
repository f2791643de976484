// The end of a drag sets the keys.
#pragma once

namespace kavel {

class KavMaster;

void KeyMovedPart(KavMaster& rig, int part, int link, int t);

}  // namespace kavel
