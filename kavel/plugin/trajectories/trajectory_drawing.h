#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Paths of the nodes through the animation, for every frame.
int DrawTrajectory(KavMaster& rig, int part, int link, int t, ViewExp* view, unsigned flags, bool hitTest,
                   bool* hit, INode* node);
void AddTrajectoryToBox(KavMaster& rig, int part, int link, Box3& box);

}  // namespace kavel
