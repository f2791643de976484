#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Free-form keys on another stretch of time.
void RescaleFreeFormKeyTimes(KavMaster& rig, int from0, int from1, int to0, int to1);

// Queries about keys and footsteps, and ranges of time.
float GetLowestToeHeight(KavMaster& rig);
void RescaleFigure(KavMaster& rig, float scale);

}  // namespace kavel
