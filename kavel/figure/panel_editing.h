// The pages of the motion panel come and go with the selection and the mode.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The pages of the rig's present mode and selection. RefreshPanel brings them about.
void AddMotionPanelRollouts(KavMaster& rig);
// After undo and redo: ends what the user was doing with the panel, if it is this rig's.
void RebuildMotionPanel(KavMaster& rig);

}  // namespace kavel
