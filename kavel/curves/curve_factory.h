// Chooses the curve of a track.
#pragma once

namespace kavel {

class KavSlaveControl;

// For what the workbench shows. The track's handler takes it in place of the one it had; some tracks get
// none.
void CreateCurve(KavSlaveControl& track);

}  // namespace kavel
