/*
 * Declares what refreshes the key-info page and tells whether its actions are enabled.
 */
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The key-info page.
void UpdateKeyInfoRollout(KavMaster& rig);
void RefreshKeyInfoUI(KavMaster& rig);
int IsKeyActionEnabled(KavMaster& rig, int action);
void UpdateKeyTimeSpinner(KavMaster& rig);

}  // namespace kavel
