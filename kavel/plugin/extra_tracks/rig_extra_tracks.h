#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Extra tracks of the nodes.
void ClearAllSubAnimKeys(KavMaster& rig);

}  // namespace kavel
