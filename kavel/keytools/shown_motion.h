// After a command changed much of a rig's motion.
#pragma once

namespace kavel {

class KavMaster;

// Poses the rig anew, with its paths and curves, and redraws the viewports.
void ShowChangedMotion(KavMaster& master);

}  // namespace kavel
