#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Keys of single links that belong together become one key.
void RegroupLinkTrackKeys(KavMaster& rig, bool selectedOnly);

}  // namespace kavel
