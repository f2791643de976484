// For primitives whose rig operation works at the host's time: scripts mean theirs.
#pragma once

#include "platform/host/core/core_interface.h"
#include "platform/host/script/script_thread.h"

namespace kavel {

class AtScriptTime {
  public:
    AtScriptTime() : former(GetCOREInterface()->GetTime()) { GetCOREInterface()->SetTime(script_time(), 0); }
    ~AtScriptTime() { GetCOREInterface()->SetTime(former, 0); }
    AtScriptTime(const AtScriptTime&) = delete;
    AtScriptTime& operator=(const AtScriptTime&) = delete;

  private:
    int former;
};

}  // namespace kavel
