// What of the rig is shown: its bones, objects, twist links, footsteps.
#pragma once

namespace kavel {

class KavMaster;

void ApplyBoneObjectDisplay(KavMaster& rig);
void ApplyTwistLinkDisplay(KavMaster& rig);
// The node of the footsteps is hidden with them.
void ShowFootstepsNode(KavMaster& rig);
void SetDisplayFootsteps(KavMaster& rig, int on);
void SetDisplayFootstepNumbers(KavMaster& rig, int on);
bool AreFootstepNumbersShown(const KavMaster& rig);

}  // namespace kavel
