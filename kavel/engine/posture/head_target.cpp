#include "kavel/engine/posture/head_target.h"

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"

namespace kavel {
namespace {

// Turns the head's node so that its y axis points at the target, with x as far up as that allows. False when
// the target lies straight above or below.
bool AimHead(SkeletonRecord& record) {
    Matrix3 head;
    GetLinkTransform(record, part::Head, 0, head);
    const float* target = record.headTargetPoint;
    const float up[3] = {0, 0, 1};
    float direction[3], side[3], top[3];
    VecSubtract(target, head.m[3], direction);
    VecNormalize(direction);
    VecCross(up, direction, side);
    if (VecNormalizeTo(side, side) < 0.0001) return false;
    VecCross(direction, side, top);
    const auto row = [](const float v[3]) { return Point3(v[0], v[1], v[2]); };
    SetLinkTransform(record, part::Head, 0, Matrix3(row(top), row(direction), row(side), head.Translation()));
    return true;
}

bool HasHeadTarget(const SkeletonRecord& record) {
    const float* target = record.headTargetPoint;
    return target[0] != 0 || target[1] != 0 || target[2] != 0;
}

}  // namespace

void TurnHeadToTarget(SkeletonRecord& record) {
    if (!HasHeadTarget(record) || !(record.headCurrent.headBlend > 0)) return;
    RunForwardKinematics(record, true);
    Rotation& rotation = record.headCurrent.rotation;
    const Rotation keyed = rotation;
    if (AimHead(record)) SlerpAligned(record.headCurrent.headBlend, keyed, rotation, rotation);
}

Rotation GetHeadWithoutTarget(SkeletonRecord& record) {
    const HeadKeyRecord shown = record.headCurrent;
    const float blend = shown.headBlend;
    if (record.layerBelow || !HasHeadTarget(record) || !(blend > 0 && blend < 1)) return shown.rotation;
    RunForwardKinematics(record, true);
    Rotation rotation = shown.rotation;
    if (AimHead(record))
        SlerpAligned(-blend / (1 - blend), shown.rotation, record.headCurrent.rotation, rotation);
    record.headCurrent = shown;
    return rotation;
}

}  // namespace kavel
