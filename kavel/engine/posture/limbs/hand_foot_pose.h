// The pose of a hand or foot.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct HandFootPose;
struct LimbKeyList;
struct LimbKeyRecord;
struct LimbRecord;

// The angles and the orientation say the same; each function makes one follow the other.
void UpdateAnglesFromQuat(HandFootPose& pose);
void UpdateQuatFromAngles(HandFootPose& pose);

// The current pose of a limb, with the matrix of its hand or foot: from the angles the orientation, and from
// that the rotation relative to a frame.
void SetHandFootPoseFromMatrix(LimbRecord& limb, const Matrix& frame);
enum class HandFootKind { RightFoot, LeftFoot, RightHand, LeftHand };
void SetHandFootKind(LimbRecord& limb, HandFootKind kind);
void ResetFootRelativeRotation(LimbRecord& limb);

// Digits.
void ResetLimbDigits(LimbRecord& limb);
void CurlDigits(LimbRecord& limb, float curl, float spread);
void SpreadDigits(LimbRecord& limb, float spread);
void CopyPoseDigits(HandFootPose& destination, const HandFootPose& source);
void CopyDigitsToAllKeys(LimbKeyList& list, const LimbKeyRecord& source);

// Rotation and angles between two keys.
void InterpolatePoseKeys(const LimbKeyList& list, float t, int from, int to, HandFootPose& out);

}  // namespace kavel
