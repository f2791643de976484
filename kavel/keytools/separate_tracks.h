// Whether the links of a part have keys of their own.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

int GetXtrasSeparateTracksState(KavMaster& rig);  // -1 mixed

}  // namespace kavel
