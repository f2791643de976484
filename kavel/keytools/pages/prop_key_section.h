// The key-info page: what a prop hangs from.
#pragma once

namespace kavel {

class KavMaster;

void UpdatePropKeySection(KavMaster& rig);

}  // namespace kavel
