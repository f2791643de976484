// After a command changed much of a rig's motion.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

class KavMaster;

// Poses the rig anew, with its paths and curves, and redraws the viewports.
void ShowChangedMotion(KavMaster& master);

// Links with keys of their own.
void InvalidatePartCurves(KavMaster& rig, int part, bool relabel);

}  // namespace kavel
