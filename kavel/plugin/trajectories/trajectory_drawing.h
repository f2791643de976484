// Draws the path of a node.
#pragma once

class Box3;
class INode;
class ViewExp;

namespace kavel {

class KavMaster;

int DrawTrajectory(KavMaster& rig, int part, int link, int t, ViewExp* view, unsigned flags, bool hitTest,
                   bool* hit, INode* node);
void AddTrajectoryToBox(KavMaster& rig, int part, int link, Box3& box);

}  // namespace kavel
