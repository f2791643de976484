// What other plug-ins call to make a rig, and to choose the side of its next footstep.
#include "kavel/footsteps/creation_settings.h"
#include "kavel/plugin/master_interface.h"

namespace kavel {

int GetFSAddSide() {
    return GetFootstepCreationSettings().nextSide;
}

void SetFSAddSide(int side) {
    GetFootstepCreationSettings().nextSide = side;
}

}  // namespace kavel
