// Moves and turns a rig with all its keys.
#pragma once

struct Point3;
struct Quat;

namespace kavel {

class KavMaster;

// In the mode for that. A copy, too, is dragged to its place with all its motion.
bool MovesAsAWhole(const KavMaster& rig);

void RotateWholeRig(KavMaster& rig, const Quat& rotation);

void MoveWholeRig(KavMaster& rig, const Point3& delta);

}  // namespace kavel
