#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Links with keys of their own.
int GetXtrasSeparateTracksState(KavMaster& rig);  // -1 mixed

}  // namespace kavel
