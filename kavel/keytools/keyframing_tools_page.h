#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The keyframing-tools page, and which of its buttons work.
void UpdateKeyframingToolsRollout(KavMaster& rig);
void UpdateKeyframingButtonsEnable(KavMaster& rig);

}  // namespace kavel
