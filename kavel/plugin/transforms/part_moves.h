// Moves a part: works out what its limb, its chain or the whole body does.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

int SolveMoveAbsolute(KavMaster& rig, int part, int link, int t, PartTransformRecord& record, int commit,
                      bool check);
int SolveMoveRelative(KavMaster& rig, int part, int link, int t, PartTransformRecord& record, int commit,
                      bool drag);
void MovePartByDelta(KavMaster& rig, int part, int link, float x, float y, float z);

}  // namespace kavel
