#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Moving.
int SolveMoveAbsolute(KavMaster& rig, int part, int link, int t, PartTransformRecord& record, int commit,
                      bool check);
int SolveMoveRelative(KavMaster& rig, int part, int link, int t, PartTransformRecord& record, int commit,
                      bool drag);
void MovePartByDelta(KavMaster& rig, int part, int link, float x, float y, float z);

}  // namespace kavel
