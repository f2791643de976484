// Which parts of a new rig key their rotations as angles.
#pragma once

namespace kavel {

class KavMaster;

void ApplyStoredEulerSettings(KavMaster& master);  // as the settings file says

}  // namespace kavel
