// The interfaces that every controller of a rig hands out for its master.
#pragma once

namespace kavel {

class KavMaster;

constexpr unsigned long MASTER_INTERFACE = 0x1010;  // the master itself

// Null for other ids and without a master.
void* GetMasterInterface(KavMaster* master, unsigned long id);

bool IsMasterInterface(unsigned long id);

}  // namespace kavel
