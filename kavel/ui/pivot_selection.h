// The points that a hand or foot can be held at, and the mode in which the user clicks one of them.
#pragma once

class Box3;
class INode;
class ViewExp;

namespace kavel {

class KavSlaveControl;

void LeavePivotSelection();  // when that mode is current

// The markers around the hand or foot that is chosen, when it is this controller's. Returns the pivot that was
// hit, or -1.
int DisplayPivotMarkers(KavSlaveControl& control, int t, INode* node, ViewExp* view, bool hitTest);
void GetPivotMarkersBox(KavSlaveControl& control, Box3& box);

}  // namespace kavel
