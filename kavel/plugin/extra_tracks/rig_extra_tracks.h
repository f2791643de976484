// The extra tracks of all of a rig's nodes.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void ClearAllSubAnimKeys(KavMaster& rig);

}  // namespace kavel
