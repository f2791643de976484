// Draws the path of a node.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

int DrawTrajectory(KavMaster& rig, int part, int link, int t, ViewExp* view, unsigned flags, bool hitTest,
                   bool* hit, INode* node);
void AddTrajectoryToBox(KavMaster& rig, int part, int link, Box3& box);

}  // namespace kavel
