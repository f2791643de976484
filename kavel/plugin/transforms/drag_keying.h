// The end of a drag sets the keys.
#pragma once

namespace kavel {

class KavMaster;

void HearOfDrag(KavMaster& rig, int message);  // its controllers are told when a drag begins or ends
void KeyMovedPart(KavMaster& rig, int part, int t);

// Each step of a drag keys the leg anew. Who follows it up in the end has to know how the feet stood before.
void KeepFeetOfDrag(KavMaster& rig, int t);  // before a step keys a leg; the first one counts

}  // namespace kavel
