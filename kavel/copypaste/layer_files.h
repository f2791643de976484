// The save dialog of one animation layer's file.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void SaveLayerFileDlg(KavMaster& rig, int layer);

}  // namespace kavel
