// After a command changed much of a rig's motion.
#pragma once

namespace kavel {

class KavMaster;

// Tells of it, and redraws the viewports.
void ShowChangedMotion(KavMaster& rig);

// Their curves show other angles by now.
void RelabelPartCurves(KavMaster& rig, int part);

}  // namespace kavel
