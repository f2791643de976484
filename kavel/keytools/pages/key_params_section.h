// The key-info page: how the motion passes through the current key, and the place of the part.
#pragma once

namespace kavel {

class KavMaster;

void UpdateKeyParamsSection(KavMaster& rig);

}  // namespace kavel
