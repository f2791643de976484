// Which rig a command acts on: the one whose nodes the host has selected.
#pragma once

namespace kavel {

class KavMaster;

KavMaster* GetSelectedMaster();  // null unless all selected nodes belong to one rig

enum SelectionKind { NoRigNodes = 0, BodyNodes = 1, FootstepNodes = 2 };
// NoRigNodes also for a mixed selection. comSelected: the centre of mass is among the nodes, whatever else
// is.
int GetSelectionKind(int* comSelected);

void DropOwnCommandMode();  // before the panel goes that a mode belongs to

// The Delete key.
void SetFootstepDeleteUser(KavMaster& rig, int mode);
void UpdateMoFlowDeleteUser(KavMaster& rig);

}  // namespace kavel
