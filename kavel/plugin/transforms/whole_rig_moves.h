// Moves and turns a rig with all its keys.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void RotateWholeRig(KavMaster& rig, const Quat& rotation);

void MoveWholeRig(KavMaster& rig, const Point3& delta);

}  // namespace kavel
