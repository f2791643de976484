/*
 * Brings the open pages of the motion panel in line with a rig, all together or by groups of
 * buttons.
 */
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The motion panel.
void RefreshRollouts(KavMaster& rig, bool full, bool refreshKeyInfo);
void UpdateFootstepCreationButtons(KavMaster& rig);
void UpdateFootstepSelectionButtons(KavMaster& rig);
void UpdateKeyInfoFootstepButton(KavMaster& rig);

}  // namespace kavel
