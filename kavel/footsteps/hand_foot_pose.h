// The pose of a hand or foot.
#pragma once

namespace kavel {

struct HandFootPose;

// The angles and the orientation say the same; each function makes one follow the other.
void UpdateAnglesFromQuat(HandFootPose& pose);
void UpdateQuatFromAngles(HandFootPose& pose);

}  // namespace kavel
