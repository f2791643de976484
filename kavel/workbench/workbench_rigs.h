// The rigs whose curves the workbench shows.
#pragma once

namespace kavel {

class KavMaster;

bool IsWorkbenchOpen();
void AddRigToWorkbench(KavMaster& master, bool quiet);

}  // namespace kavel
