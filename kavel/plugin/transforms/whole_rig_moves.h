#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Rotating.
void RotateWholeRig(KavMaster& rig, const Quat& rotation);

// Moving.
void MoveWholeRig(KavMaster& rig, const Point3& delta);

}  // namespace kavel
