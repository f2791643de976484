#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Animation layers and their files.
void SaveLayerFileDlg(KavMaster& rig, int layer);

}  // namespace kavel
