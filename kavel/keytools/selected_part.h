#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The motion panel.
int UpdateSelectedPart(KavMaster& rig);  // the kind of what is selected

}  // namespace kavel
