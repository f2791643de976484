// The rigs whose curves the workbench shows.
#pragma once

namespace kavel {

class KavMaster;

bool IsWorkbenchOpen();
void AddRigToWorkbench(KavMaster& master, bool quiet);
void RefreshWorkbenchCurves();  // the rigs show another motion

void UpdateWorkbenchButtons();  // its toolbar shows the modes
void RebuildAllRigCurves();     // the extra tracks count from now on, or no longer

}  // namespace kavel
