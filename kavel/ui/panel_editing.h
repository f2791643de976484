// The pages of the motion panel come and go with the selection and the mode.
#pragma once

namespace kavel {

class KavMaster;

// The pages of the rig's present mode and selection. RefreshPanel brings them about.
void AddMotionPanelRollouts(KavMaster& rig);
// After undo and redo, if the panel is this rig's. With other pages than before, what the user was doing on
// them ends.
void ShowRestoredRig(KavMaster& rig, bool hasOtherPages);

}  // namespace kavel
