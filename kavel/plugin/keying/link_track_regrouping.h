// Keys of single links that belong together become one key.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void RegroupLinkTrackKeys(KavMaster& rig, bool selectedOnly);

}  // namespace kavel
