#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Telling the host and the open pages what changed.
void NotifyAllControllersChanged(KavMaster& rig);
void NotifyControllersStructureChanged(KavMaster& rig);
void NotifyPartControllerChanged(KavMaster& rig, int part);
void UpdateAfterMotionChange(KavMaster& rig, int redraw);
void FinishControllerMouseCycles(KavMaster& rig);
void EnterFreeForm(KavMaster& rig);
void LeaveFreeFormWithoutKeys(KavMaster& rig);
void RefreshKeyInfo(KavMaster& rig, int part, int link);
void RefreshPartKeyInfo(KavMaster& rig, int part, int mode);
void RefreshAllKeyInfo(KavMaster& rig);
void CloseKeyInfoDialogs(KavMaster& rig);

}  // namespace kavel
