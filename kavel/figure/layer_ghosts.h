// Stick figures of the layers below and above, drawn beside the rig.
#pragma once

class Box3;
class INode;
class ViewExp;

namespace kavel {

class KavMaster;

int DrawLayerGhosts(KavMaster& rig, int t, ViewExp* view, unsigned flags);
void GetLayerGhostsBox(KavMaster& rig, int t, INode* node, ViewExp* view, Box3& box);

}  // namespace kavel
