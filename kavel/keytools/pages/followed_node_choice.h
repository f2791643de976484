// The object that a hand or foot follows.
#pragma once

namespace kavel {

class KavMaster;

void SetIKObjectFromParts(KavMaster& rig, int limb, int objectPart, int objectLink);
void UpdateIKObjectMatrixForPart(KavMaster& rig, int part, int t);

}  // namespace kavel
