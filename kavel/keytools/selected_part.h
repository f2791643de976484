// The part that the pages show.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

int UpdateSelectedPart(KavMaster& rig);  // the kind of what is selected

}  // namespace kavel
