// Moves and turns a rig with all its keys.
#pragma once

struct Point3;
struct Quat;

namespace kavel {

class KavMaster;

void RotateWholeRig(KavMaster& rig, const Quat& rotation);

void MoveWholeRig(KavMaster& rig, const Point3& delta);

}  // namespace kavel
