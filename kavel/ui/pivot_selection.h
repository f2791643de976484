// The points that a hand or foot can be held at, and the mode in which the user clicks one of them.
#pragma once

#include "kavel/engine/keys/key_records.h"

class Box3;
class INode;
class ViewExp;
struct Point3;

namespace kavel {

class KavMaster;
class KavSlaveControl;

// Pivots of a limb by number: seven of the hand or foot itself, then one for each joint of its digits.
constexpr int MAX_PIVOTS = 27;
// In the rig's space. Returns how many there are: digits with keys of their own hold nothing.
int GetPivotPositions(KavMaster& master, int limb, Point3 (&positions)[MAX_PIVOTS]);
int GetCurrentPivotIndex(KavMaster& master, int limb);
int GetPivotIndex(KavMaster& master, int limb, const LimbKeyRecord& key);
// The number of a digit's joint, from the first one on; -1 for one that isn't there.
int GetDigitPivotIndex(KavMaster& master, int limb, int digit, int joint);
// Of the key at the time; without one nothing happens. On demand the limb is keyed anew.
void SetLimbPivotAt(KavMaster& master, int t, int limb, int pivot, bool rekeys);

bool StartPivotSelection(KavMaster& master);  // false when no hand or foot is selected
bool IsPivotSelectionActive();
void EndPivotSelection();  // when that mode is current

// The markers around the hand or foot that is chosen, when it is this controller's. Returns the pivot that
// was hit, or -1.
int DisplayPivotMarkers(KavSlaveControl& control, int t, INode* node, ViewExp* view, bool hitTest);
void GetPivotMarkersBox(KavSlaveControl& control, Box3& box);

}  // namespace kavel
