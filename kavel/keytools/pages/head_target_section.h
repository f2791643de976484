// The key-info page: what the head looks at.
#pragma once

namespace kavel {

class KavMaster;

void UpdateHeadTargetRollout(KavMaster& rig);

}  // namespace kavel
