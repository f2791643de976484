// What the user does with footsteps that exist. New ones only have a place and a time; they become active
// when the rig's motion is made from them.
#pragma once

namespace kavel {

class KavMaster;

enum FootstepDeletion : int { SelectedFootsteps = 1, AllFootsteps = 2 };
// While some footsteps have no motion yet, these are removed. Else the leg keys of the deleted ones are
// freed, and the footsteps that the motion then still has are found in it.
void DeleteFootsteps(KavMaster& master, int flags);
int DeleteFootstep(KavMaster& master, int footstep);  // 0, or the id of the text that tells why it stays
void DeactivateFootsteps(KavMaster& master);          // from the first selected one to the last

// Turns and stretches of the path where several footsteps in a row are selected. Save the footsteps first
// (SaveFootstepComOffsets): each change starts from there, so that a drag can go to and fro.
void BendSelectedFootsteps(KavMaster& master, float angle);
void ScaleSelectedFootsteps(KavMaster& master, float factor);
void FinishFootstepShaping(KavMaster& master);  // the rig follows
bool HasSelectedFootsteps(const KavMaster& master);

}  // namespace kavel
