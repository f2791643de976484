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
    const Vec& target = record.headTargetPoint;
    const Vec up = {0, 0, 1};
    const Vec direction = Unit(target - LoadVec(head.m[3]));
    Vec side = Cross(up, direction);
    if (Length(side) < 0.0001) return false;
    side = Unit(side);
    const Vec top = Cross(direction, side);
    const auto row = [](const Vec& v) { return Point3(v.x, v.y, v.z); };
    SetLinkTransform(record, part::Head, 0, Matrix3(row(top), row(direction), row(side), head.Translation()));
    return true;
}

// Layers turn the head themselves, whatever the base looks at.
bool HasHeadTarget(const SkeletonRecord& record) {
    const Vec& target = record.headTargetPoint;
    return !record.layerBelow && !record.layerAbove && (target.x != 0 || target.y != 0 || target.z != 0);
}

}  // namespace

void TurnHeadToTarget(SkeletonRecord& record) {
    if (!HasHeadTarget(record) || !(record.headCurrent.headBlend > 0)) return;
    RunForwardKinematics(record, false);
    Rotation& rotation = record.headCurrent.rotation;
    const Rotation keyed = rotation;
    if (AimHead(record)) rotation = SlerpAligned(keyed, rotation, record.headCurrent.headBlend);
}

Rotation GetHeadWithoutTarget(SkeletonRecord& record) {
    const HeadKeyRecord shown = record.headCurrent;
    const float blend = shown.headBlend;
    if (!HasHeadTarget(record) || !(blend > 0 && blend < 1)) return shown.rotation;
    RunForwardKinematics(record, false);
    Rotation rotation = shown.rotation;
    if (AimHead(record))
        rotation = SlerpAligned(shown.rotation, record.headCurrent.rotation, -blend / (1 - blend));
    record.headCurrent = shown;
    return rotation;
}

}  // namespace kavel
