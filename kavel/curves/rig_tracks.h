// The tracks of a rig in the order in which lists show them.
#pragma once

#include <vector>

#include "kavel/core/part_ids.h"

namespace kavel {

class KavMaster;
class KavSlaveControl;

// All Xtras follow, in their order.
inline constexpr int RIG_TRACK_ORDER[] = {
    part::Turn,     part::Horizontal, part::Vertical,  part::Pelvis,      part::LeftLeg,      part::RightLeg,
    part::LeftToes, part::RightToes,  part::Spine,     part::Neck,        part::Head,         part::RightArm,
    part::LeftArm,  part::LeftFingers, part::RightFingers, part::Tail,    part::Pony1,        part::Pony2,
    part::Prop1,    part::Prop2,      part::Prop3,
};

// The node controllers of a rig in that order, link by link.
std::vector<KavSlaveControl*> CollectRigPartControllers(KavMaster& master, bool selectedOnly = false);

}  // namespace kavel
