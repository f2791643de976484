// The pages of the motion panel come and go with the selection and the mode.
#pragma once

#include "platform/host/scene/animatable.h"

namespace kavel {

class KavMaster;

// The pages of the rig's present mode and selection. RefreshPanel brings them about.
void AddMotionPanelRollouts(KavMaster& rig);
// After undo and redo, if the panel is this rig's. With other pages than before, what the user was doing on
// them ends.
void ShowRestoredRig(KavMaster& rig, bool hasOtherPages);

// For a controller that isn't edited any more. It has no rig when the making of that was undone: then the rig
// that the pages are of leaves them.
void EndPanelOf(KavMaster* rig, IObjParam* ip, unsigned flags, Animatable* next);

}  // namespace kavel
