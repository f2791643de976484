// Moves a part: works out what its limb, its chain or the whole body does.
#pragma once

#include "kavel/plugin/modes/mode_switches.h"

struct PartTransformRecord;

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// Which link brings a node to a place. A forearm or calf that is dragged takes the hand or foot along; the
// place of its node is the elbow or knee, which goes with the link above.
int GetLinkToPlace(const SkeletonRecord& record, int part, int link);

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
