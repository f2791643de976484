// What is drawn in the viewports beside the meshes of a rig: marks of pivots, states of legs, paths.
#pragma once

class Box3;
class INode;
class ViewExp;

namespace kavel {

class KavMaster;

int DrawRigExtras(KavMaster& rig, int t, ViewExp* view, unsigned flags);
int DrawNodeExtras(KavMaster& rig, int part, int link, int t, INode* node, ViewExp* view, unsigned flags,
                   bool hitTest, bool* hit);
int DrawLimbPivotMarker(KavMaster& rig, int part, int t, INode* node, ViewExp* view, unsigned flags);
int DrawLegStateLabel(KavMaster& rig, int part, int link, ViewExp* view,
                      Box3* box);  // with a box: only measures
int GetNodeWorldBox(KavMaster& rig, int part, int link, int t, INode* node, ViewExp* view, Box3& box);

}  // namespace kavel
