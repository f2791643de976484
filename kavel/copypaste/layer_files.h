// The save dialog of one animation layer's file.
#pragma once

namespace kavel {

class KavMaster;

void SaveLayerFileDlg(KavMaster& rig, int layer);

}  // namespace kavel
