// Turns a part.
#pragma once

struct PartTransformRecord;

namespace kavel {

class KavMaster;

void RotatePart(KavMaster& rig, int part, int link, int t, PartTransformRecord& request, bool drag);
// Acts only on part::Turn, and only when the rotation has a z component.
void SetTurnFromRotation(KavMaster& rig, int part, int link, int t, PartTransformRecord& request);

}  // namespace kavel
