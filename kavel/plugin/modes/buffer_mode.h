// Buffer mode: copied footsteps are edited before they are pasted.
#pragma once

namespace kavel {

class KavMaster;

void EnterBufferMode(KavMaster& rig);
void ExitBufferMode(KavMaster& rig);

}  // namespace kavel
