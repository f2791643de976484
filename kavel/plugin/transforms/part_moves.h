// Moves a part: works out what its limb, its chain or the whole body does.
#pragma once

#include "kavel/plugin/modes/mode_switches.h"

struct PartTransformRecord;

namespace kavel {

class KavMaster;

// False when nothing moves.
bool SolveMoveAbsolute(KavMaster& rig, int part, int link, int t, PartTransformRecord& record);
struct RelativeMove {
    bool drag = false;
    bool movesRig = modeSwitches.moveAllMode;  // the part takes the whole rig along
};
bool SolveMoveRelative(KavMaster& rig, int part, int link, int t, PartTransformRecord& record,
                       const RelativeMove& how = {});
void MovePartByDelta(KavMaster& rig, int part, int link, float x, float y, float z);

}  // namespace kavel
