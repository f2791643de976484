// The points that a hand or foot can be held at, and the mode in which the user clicks one of them.
#pragma once

class Box3;
class INode;
class ViewExp;
struct Point3;

namespace kavel {

class KavMaster;
class KavSlaveControl;

// Pivots of a limb by number: seven of the hand or foot itself, then one for each joint of its digits.
constexpr int MAX_PIVOTS = 27;
int GetPivotPositions(KavMaster& master, int limb, Point3 (&positions)[MAX_PIVOTS]);  // returns how many
int GetCurrentPivotIndex(KavMaster& master, int limb);
// Of the key at the current time; without one nothing happens. On demand the limb is keyed anew.
void SetLimbPivotAtCurrentTime(KavMaster& master, int limb, int pivot, bool rekeys);

void EnterPivotSelection(KavMaster& master);
void LeavePivotSelection();  // when that mode is current

// The markers around the hand or foot that is chosen, when it is this controller's. Returns the pivot that was
// hit, or -1.
int DisplayPivotMarkers(KavSlaveControl& control, int t, INode* node, ViewExp* view, bool hitTest);
void GetPivotMarkersBox(KavSlaveControl& control, Box3& box);

}  // namespace kavel
